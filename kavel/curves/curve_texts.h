// Texts on curves and in the lists beside them.
#pragma once

#include <vector>

#include "platform/windows/handles.h"

namespace kavel {

void DrawCurveLabelText(HDC dc, int x, int y, const char* text);  // black, on what is there

// More than one track is selected in the current track view. Without track views: true.
bool IsMultiTrackSelection();

// The width that a list box has to scroll to, so that its widest line can be read; 0 without any text. Tab
// stops are used when there are some, and without them when they are asked for.
int FitListBoxHorizontalExtent(HWND listBox, bool tabbed, const std::vector<int>& tabStops);

}  // namespace kavel
