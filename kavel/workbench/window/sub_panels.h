// The parts of the analyse, fix and filter pages that show what belongs to the chosen analysis, fixer or
// filter. Each is a dialog inside its page, of which one is shown at a time.
#pragma once

namespace kavel {

void CreateWorkbenchSubPanels();  // inside the open pages
void PlaceSubPanels(int page);    // WorkbenchPage

void ShowAnalyseSubPanel();
void ShowFixSubPanel();
void ShowFilterSubPanel();
void FollowExtraTracks();  // undo, scripts and other dialogs switch them too

int NormaliseSmoothingWidth(int width);  // odd, from 3 to 255

}  // namespace kavel
