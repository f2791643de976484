// Twist poses for the next rig.
#pragma once

#include "kavel/engine/rig/twist_pose.h"

namespace kavel {

struct SkeletonRecord;

constexpr float kTwistBiases[3] = {0.5f, 0.5f, 0.5f};  // forearm, calf, horse link, for both sides

struct TwistPoseDefaults {
    TwistPoseTable builtIn[2];  // arms, legs
    TwistPoseTable lastUsed[2];
    float biases[3] = {kTwistBiases[0], kTwistBiases[1], kTwistBiases[2]};
};

TwistPoseDefaults& GetTwistPoseDefaults();  // made on first use; then the built-in poses are the last used
void TakeLastTwistPoses(SkeletonRecord& record);

}  // namespace kavel
