// The page of twist poses.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

void UpdateTwistPoseRollout(KavMaster& rig);

}  // namespace kavel
