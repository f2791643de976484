// The dialogs that open motions, footsteps, captures and layers.
#pragma once

#include <string>

#include "kavel/files/dialogs/motion_open_panel.h"

namespace kavel {

class KavMaster;

// Shows the dialog, and a file that is there already in it. Empty when the user cancels: the structure and
// the feet's height are then chosen as before.
std::string ChooseMotionFile(const MotionOpenPanel& panel, bool footstepsToo, int historyKind,
                             const std::string& present = "");
int OpenCaptureFileDialog(KavMaster& rig);
void LoadLayerFileDlg(KavMaster& rig, int layer);

}  // namespace kavel
