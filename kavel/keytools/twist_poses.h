#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Twist poses.
TwistPoseTable* GetTwistPoseTable(KavMaster& rig, int part);
int GetCurrentTwistPoseIndex(KavMaster& rig, int part);
bool SetCurrentTwistPose(KavMaster& rig, int part, int index);
void SaveTwistPosesToGlobals(KavMaster& rig);  // for the next rig

}  // namespace kavel
