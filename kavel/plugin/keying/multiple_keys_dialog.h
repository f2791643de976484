// The dialog that repeats the last move on many keys.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

inline HWND multipleKeysDialog = nullptr;  // null while it is closed

LRESULT SetMultipleKeysDlgProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam);
void CloseMultipleKeysDialog();  // when it is open

}  // namespace kavel
