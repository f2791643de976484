// The pages on which a rig's structure is set: before it is made, and in figure mode.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

class KavMaster;

LRESULT CreateStructureRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT FigureStructureRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam);

// The parts of the page that is open, also while they are closed; null without a page.
HWND GetTwistLinksPanel();
HWND GetXtrasPanel();
int GetStructurePanelOffset(HWND panel);  // how far down the page it lies

// The structure page.
void LoadStructureParamsFromRig(KavMaster& rig);
void SetStructureControlsFromParams(KavMaster& rig, HWND window);
void RefreshStructureRollout(KavMaster& rig);
void UpdateStructureControlsIfOpen(KavMaster& rig, HWND window);

}  // namespace kavel
