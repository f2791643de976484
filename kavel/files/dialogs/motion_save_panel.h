// The panel below the dialog that saves motion: which stretch of it, and what travels along
// (motion_save_options.h). With its end the rig's table of host objects holds just that.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

class KavMaster;

// An upper layer takes nothing of the host's along.
void SetMotionSaveRig(KavMaster& master, bool isUpperLayer);
LRESULT MotionSaveHookProc(HWND panel, unsigned message, WPARAM wParam, LPARAM lParam);

}  // namespace kavel
