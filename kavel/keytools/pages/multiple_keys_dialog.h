// The dialog that repeats the last move on many keys.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

class KavMaster;

inline HWND multipleKeysDialog = nullptr;  // null while it is closed

LRESULT SetMultipleKeysDlgProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam);
void CloseMultipleKeysDialog();  // when it is open
void CloseMultipleKeysDialogOf(const KavMaster& rig);
void TakeOverMultipleKeysDialog(KavMaster& rig);  // it is for the rig that the panel shows

// The set-multiple-keys dialog.
void ScaleTailKeys(KavMaster& rig, float factor, int component);

// Can be used while keys of the tail are selected.
void UpdateTailKeySpinners(KavMaster& rig);

}  // namespace kavel
