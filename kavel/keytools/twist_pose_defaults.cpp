/*
 * Keeps one set of twist poses and biases for the whole process, from which a rig can take its
 * start. The fixed numbers become named poses on first use, once as the built-in tables and once
 * as the last used ones. TakeLastTwistPoses copies the last used tables and the biases into a
 * record. In each pair of tables, index 0 is for arms and 1 for legs.
 */
#include "kavel/keytools/twist_pose_defaults.h"

#include <cstdio>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// Both vectors have unit length and stand at right angles to each other; a new entry should keep
// to that.
struct BuiltInPose {
    Rotation limbRotation;
    float axis[3];
    float direction[3];
};

// Must match the number of entries: with a larger value the missing poses would silently be all
// zeros.
constexpr int POSES = 6;

// Arm or leg straight down, forward, to the side, up and across the body.
const BuiltInPose BUILT_IN_POSES[2][POSES] = {
    {
        {{-0.004342f, -0.00904f, -0.014528f, -0.999844f},
         {-0.028972f, -0.018203f, -0.999414f},
         {-0.99954f, -0.008421f, 0.029129f}},
        {{0.306306f, 0.285922f, -0.628247f, 0.655539f},
         {0.99884f, 0.010006f, -0.04711f},
         {-0.022966f, -0.760849f, -0.648522f}},
        {{-0.604889f, 0.099517f, 0.67261f, -0.41449f},
         {0.437187f, 0.896206f, -0.075384f},
         {0.636588f, -0.367568f, -0.677974f}},
        {{-0.202303f, -0.721503f, -0.03761f, -0.66113f},
         {0.242194f, -0.969231f, 0.043962f},
         {-0.915318f, -0.213225f, 0.341656f}},
        {{-0.105683f, 0.335716f, 0.702526f, 0.618533f},
         {-0.94003f, -0.266812f, 0.212496f},
         {0.009423f, 0.602436f, 0.798112f}},
        {{0.017896f, 0.466863f, -0.884082f, 0.010833f},
         {0.035866f, 0.021528f, 0.999125f},
         {0.563844f, -0.825878f, -0.002445f}},
    },
    {
        {{0, 0, -0.020622f, 0.999787f}, {-0.041236f, 0, -0.999149f}, {0.999149f, 0, -0.041236f}},
        {{0.036782f, 0.0198f, 0.67847f, 0.733439f},
         {0.993777f, 0.078954f, -0.078572f},
         {0.07665f, 0.027087f, 0.99669f}},
        {{0.183027f, 0.681963f, -0.186833f, -0.683024f},
         {0.005588f, -0.999984f, -4e-05f},
         {0.863189f, 0.004803f, 0.504858f}},
        {{0, 0, -0.697373f, 0.716708f}, {-0.999626f, 0, -0.027341f}, {0.027341f, 0, -0.999626f}},
        {{0.000156f, 0.008472f, 0.999794f, -0.018419f},
         {-0.036833f, 0, 0.999321f},
         {-0.999178f, -0.016947f, -0.036828f}},
        {{0.351327f, 0.624934f, 0.37643f, 0.586794f},
         {0.002661f, 0.997915f, 0.064484f},
         {0.46974f, -0.058174f, 0.880886f}},
    },
};

TwistPoseDefaults BuiltIn() {
    TwistPoseDefaults defaults;
    for (int limbs = 0; limbs < 2; ++limbs) {
        TwistPoseTable& table = defaults.builtIn[limbs];
        for (const BuiltInPose& pose : BUILT_IN_POSES[limbs]) {
            TwistPose& entry = table.poses.emplace_back();
            // The size already includes the new entry, so names run from pose1 to pose6, in each
            // table anew. Twist and bias aren't set here and keep the defaults of TwistPose.
            std::snprintf(entry.name, sizeof entry.name, "pose%d", static_cast<int>(table.poses.size()));
            entry.limbRotation = pose.limbRotation;
            entry.axis = LoadVec(pose.axis);
            entry.direction = LoadVec(pose.direction);
        }
        table.current = 0;
        // A copy, so changes to the last used poses leave the built-in ones as they are.
        defaults.lastUsed[limbs] = table;
    }
    return defaults;
}

}  // namespace

// Returned by reference because callers also write the last used poses into it.
TwistPoseDefaults& GetTwistPoseDefaults() {
    static TwistPoseDefaults defaults = BuiltIn();
    return defaults;
}

void TakeLastTwistPoses(SkeletonRecord& record) {
    const TwistPoseDefaults& defaults = GetTwistPoseDefaults();
    for (int limbs = 0; limbs < 2; ++limbs) record.twistPoses[limbs] = defaults.lastUsed[limbs];
    // In the order of the biases: forearm, calf, horse link. The right part's id follows the left
    // one's, so adding side 0 or 1 reaches both.
    constexpr int LEFT_PARTS[] = {part::LeftForearmTwist, part::LeftCalfTwist, part::LeftHorseTwist};
    for (int i = 0; i < 3; ++i) {
        for (int side = 0; side < 2; ++side) SetTwistBias(record, LEFT_PARTS[i] + side, defaults.biases[i]);
    }
}

}  // namespace kavel
