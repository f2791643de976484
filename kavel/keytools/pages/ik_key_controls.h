// The key-info page: how a key holds its limb.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

class KavMaster;

void InitIKKeyRollout(HWND window);
void UpdateIKKeyRollout(KavMaster& rig);
void RefreshIKKeyControls(KavMaster& rig);
void OnIKSpinnerChanged(KavMaster& rig, int control);

bool CanSetIKKeysOnSelection(KavMaster& rig, bool& anyLimbKeys);

}  // namespace kavel
