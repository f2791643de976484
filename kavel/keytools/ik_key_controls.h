#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// IK objects and kinds of IK keys.
void InitIKKeyRollout(HWND window);
void UpdateIKKeyRollout(KavMaster& rig);
void RefreshIKKeyControls(KavMaster& rig);
void OnIKSpinnerChanged(KavMaster& rig, int control);

// The key-info page.
bool CanSetIKKeysOnSelection(KavMaster& rig, bool& anyLimbKeys);

}  // namespace kavel
