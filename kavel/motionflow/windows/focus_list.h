// The list in which the user says what stays in place during a transition.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

// What is found out without the user, from when each foot begins to stand; -1: not before the end.
int FindAutomaticFocus(int start, int end, const int plantStart[2]);

void FillFocusList(HWND list, int focus, int automatic);  // 0: not known yet
int ReadFocusList(HWND list);

}  // namespace kavel
