// The page with what shapes the motion on footsteps: how bodies fly, and which keys stay as they are.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

class KavMaster;

LRESULT DynamicsRolloutDlgProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam);

// Controls of the motion panel that follow the rig.
void UpdateDynamicsRollout(KavMaster& rig);

}  // namespace kavel
