// The dialog that repeats the last move on many keys.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

class KavMaster;

inline HWND multipleKeysDialog = nullptr;  // null while it is closed

LRESULT SetMultipleKeysDlgProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam);
void CloseMultipleKeysDialog();  // when it is open

// The set-multiple-keys dialog.
void ScaleTailKeys(KavMaster& rig, float factor, int component);

// Controls of the motion panel that follow the rig.
void UpdateTailKeySpinners(KavMaster& rig);

}  // namespace kavel
