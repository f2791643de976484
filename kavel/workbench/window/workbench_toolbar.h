// The row of buttons and lists above the curves: what they show, and from where.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

LRESULT WorkbenchToolbarProc(HWND toolbar, unsigned message, WPARAM wParam, LPARAM lParam);
void PlaceWorkbenchToolbar(int x, int width, int height);  // what doesn't fit there is hidden
void ShowRotationOrder();        // it can be chosen while no shown track has angles of its own
void RefreshWorkbenchToolbar();  // shows the modes, and what the first shown track is measured from

}  // namespace kavel
