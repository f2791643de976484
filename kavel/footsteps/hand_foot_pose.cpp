#include "kavel/footsteps/hand_foot_pose.h"

#include "kavel/core/key_records.h"
#include "kavel/core/matrices.h"

namespace kavel {
namespace {

// A foot that stands level: its own x axis points down to the sole.
constexpr float kLevel[4] = {0, 0, 0.70710678f, 0.70710678f};

}  // namespace

void UpdateAnglesFromQuat(HandFootPose& pose) {
    Matrix level, turn;
    MatrixSetRotationFromQuat(kLevel, level);
    MatrixSetRotationFromQuat(pose.orientation, turn);
    MatrixInvertRigid(level, level);
    MatrixMultiply(turn, level, turn);
    MatrixToEulerReversed(&pose.angles[0], &pose.angles[1], &pose.angles[2], turn);
    pose.angles[0] = -pose.angles[0];
}

void UpdateQuatFromAngles(HandFootPose& pose) {
    Matrix turn;
    EulerToMatrixReversed(-pose.angles[0], pose.angles[1], pose.angles[2], turn);
    MatrixMultiplyQuat(turn, kLevel, pose.orientation);
}

}  // namespace kavel
