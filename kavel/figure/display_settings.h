// What of the rig is shown: its bones, objects, twist links, footsteps.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

void ApplyBoneObjectDisplay(KavMaster& rig);
void ApplyTwistLinkDisplay(KavMaster& rig);
void SetDisplayFootsteps(KavMaster& rig, int on);
void SetDisplayFootstepNumbers(KavMaster& rig, int on);

}  // namespace kavel
