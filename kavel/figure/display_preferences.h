// The dialog of display options.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

LRESULT DisplayPrefsDlgProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam);

}  // namespace kavel
