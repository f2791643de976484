// The dialogs that open motions, footsteps, captures and layers.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

int OpenMotionFile(KavMaster& rig, bool waitCursor, bool load, bool undo, bool footstepsToo,
                   bool resetPlacement, int historyKind, bool useHistory);
int OpenCaptureFileDialog(KavMaster& rig, bool waitCursor);
void LoadLayerFileDlg(KavMaster& rig, int layer);

}  // namespace kavel
