// The motion panel's page for the scripts of a motion flow.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

LRESULT MotionFlowRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam);

}  // namespace kavel
