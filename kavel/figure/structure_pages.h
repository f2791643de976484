// The pages on which a rig's structure is set: before it is made, and in figure mode.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

LRESULT CreateStructureRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT FigureStructureRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam);

}  // namespace kavel
