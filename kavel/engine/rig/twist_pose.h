// Reference poses that twist the upper arm or the thigh. How these links lie doesn't tell how far a mesh on
// them should turn; the poses nearest to the limb do.
#pragma once

#include <string>
#include <vector>

#include "kavel/engine/math/values.h"

namespace kavel {

struct TwistPose {
    Rotation limbRotation;  // the limb's upper rotation when the pose was set
    char name[256] = "";
    Vec axis = {0, 0, 0};       // x axis of the upper link in the turn frame, mirrored to the right
    Vec direction = {0, 0, 0};  // its y axis
    float twist = 0;            // degrees
    float bias = 0.5f;
};

// The operations answer false, and change nothing, for a pose that isn't there.
struct TwistPoseTable {
    std::vector<TwistPose> poses;
    int current = -1;

    bool Has(int index) const { return index >= 0 && index < static_cast<int>(poses.size()); }
    bool Add();  // becomes the current one; false when all numbers for names are taken
    bool SetPoseData(int index, const Rotation& limbRotation, const Vec& axis, const Vec& direction,
                     float bias);
    bool Delete(int index);
    bool SetName(int index, const char* name);  // up to 255 characters
    std::string MakeUniqueName() const;         // empty when all numbers are taken
};

}  // namespace kavel
