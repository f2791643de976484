#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// IK objects and kinds of IK keys.
void SetIKKeyKindAtTime(KavMaster& rig, int t, int kind, int part, int link);
void SetIKSpaceOrJoinOnSelection(KavMaster& rig, int control, int value);
void SetIKBlendOrTensionOnSelection(KavMaster& rig, int control, float value);
void OnIKSpinnerReleased(KavMaster& rig, int control);

}  // namespace kavel
