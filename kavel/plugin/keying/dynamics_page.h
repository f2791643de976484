// The page with what shapes the motion on footsteps: how bodies fly, and which keys stay as they are.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

LRESULT DynamicsRolloutDlgProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam);

}  // namespace kavel
