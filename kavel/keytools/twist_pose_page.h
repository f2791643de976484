#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Twist poses.
void UpdateTwistPoseRollout(KavMaster& rig);

}  // namespace kavel
