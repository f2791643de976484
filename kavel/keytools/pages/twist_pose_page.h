// The page of twist poses.
#pragma once

namespace kavel {

class KavMaster;

void UpdateTwistPoseRollout(KavMaster& rig);

}  // namespace kavel
