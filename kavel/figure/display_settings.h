#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// What of the rig is shown.
void ApplyBoneObjectDisplay(KavMaster& rig);
void ApplyTwistLinkDisplay(KavMaster& rig);
void SetDisplayFootsteps(KavMaster& rig, int on);
void SetDisplayFootstepNumbers(KavMaster& rig, int on);

}  // namespace kavel
