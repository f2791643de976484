// Reference poses that twist the upper arm or the thigh.
#pragma once

#include <vector>

#include "kavel/core/values.h"

namespace kavel {

struct TwistPose {
    Rotation limbRotation;  // the limb's upper rotation when the pose was set
    char name[256] = "";
    float axis[3] = {0, 0, 0};       // x axis of the upper link in the turn frame, mirrored to the right
    float direction[3] = {0, 0, 0};  // its y axis
    float twist = 0;                 // degrees
    float bias = 0.5f;
};

struct TwistPoseTable {
    std::vector<TwistPose> poses;
    int current = -1;
};

}  // namespace kavel
