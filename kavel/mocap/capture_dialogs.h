// Small dialogs of the motion-capture page.
#pragma once

namespace kavel {

class MocapImport;

void ShowMarkerDisplayDialog(MocapImport& import);
void ShowNameFilesDialog(MocapImport& import);

// Which captures are converted together, and where to. False when the user cancels.
struct BatchRun;
bool AskForBatch(MocapImport& import, BatchRun& batch);

}  // namespace kavel
