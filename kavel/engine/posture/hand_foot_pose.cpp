/*
 * Keeps the forms in which a hand or foot holds its turn in step: the angles, the orientation in
 * the world, and the rotation relative to a frame that the caller gives. The angles are measured
 * from a level foot, so zero angles stand for kLevel and not for the identity.
 * SetHandFootPoseFromMatrix starts from the angles and derives the other two from them. The digit
 * functions change link angles and then rebuild the quaternions, so that the two agree.
 */
#include "kavel/engine/posture/hand_foot_pose.h"

#include <algorithm>

#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/rig/limb_record.h"

namespace kavel {
namespace {

// A foot that stands level: its own x axis points down to the sole.
constexpr Rotation kLevel = {{0, 0, 0.70710678f, 0.70710678f}};

int DigitCount(const LimbRecord& limb) {
    return std::clamp(limb.hand.digitCount, 0, kMaxDigits);
}

// The spread of each digit as a share of the whole, by the number of digits.
constexpr float kSpread[kMaxDigits + 1][kMaxDigits] = {
    {}, {0}, {1, 0}, {1, 0.5f, -0.5f}, {1, 0.5f, 0, -0.5f}, {1, 0.5f, 0, -0.5f, -1},
};

}  // namespace

// Takes the level foot out of the orientation before it reads the angles, which undoes
// UpdateQuatFromAngles. Both negate the first angle; a change of sign in one alone would break the
// round trip.
void UpdateAnglesFromQuat(HandFootPose& pose) {
    static const Matrix fromLevel = [] {
        Matrix level;
        MatrixSetRotationFromQuat(kLevel, level);
        MatrixInvertRigid(level, level);
        return level;
    }();
    Matrix turn;
    MatrixSetRotationFromQuat(pose.orientation, turn);
    MatrixMultiply(turn, fromLevel, turn);
    MatrixToEulerReversed(&pose.angles[0], &pose.angles[1], &pose.angles[2], turn);
    pose.angles[0] = -pose.angles[0];
}

void UpdateQuatFromAngles(HandFootPose& pose) {
    Matrix turn;
    EulerToMatrixReversed(-pose.angles[0], pose.angles[1], pose.angles[2], turn);
    MatrixMultiplyQuat(turn, kLevel, pose.orientation);
}

// Replaces the whole world matrix, so a place it held before is lost. pose.rotation stays as it
// was, since it depends on a frame that is not given here.
void SetHandFootAngles(LimbRecord& limb, float heading, float lean, float pitch) {
    limb.current.pose.angles = {{heading, lean, pitch}};
    UpdateQuatFromAngles(limb.current.pose);
    limb.hand.worldMatrix = Matrix();
    MatrixSetRotationFromQuat(limb.current.pose.orientation, limb.hand.worldMatrix);
}

void SetHandFootPoseFromMatrix(LimbRecord& limb, const float frame[16]) {
    HandFootPose& pose = limb.current.pose;
    UpdateQuatFromAngles(pose);
    MatrixSetRotationFromQuat(pose.orientation, limb.hand.worldMatrix);
    Matrix toFrame;
    // The inverse of the frame carries the orientation from the world into the frame. A rigid
    // inverse holds only for a frame without scale.
    MatrixInvertRigid(toFrame, frame);
    MatrixMultiplyQuat(toFrame, pose.orientation, pose.rotation);
}

void SetHandFootKind(LimbRecord& limb, HandFootKind kind) {
    const bool isFoot = kind == HandFootKind::RightFoot || kind == HandFootKind::LeftFoot;
    limb.hand.side = kind == HandFootKind::LeftFoot || kind == HandFootKind::LeftHand;
    limb.hand.kind = isFoot;
    limb.linkWorld[4] = Matrix();
    limb.current.pose.rotation = isFoot ? kLevel : Rotation();
}

void ResetFootRelativeRotation(LimbRecord& limb) {
    limb.current.pose.rotation = kLevel;
}

void ResetLimbDigits(LimbRecord& limb) {
    std::fill_n(limb.current.pose.digits, DigitCount(limb), DigitRecord());
}

void CurlDigits(LimbRecord& limb, float curl, float spread) {
    const int links = limb.hand.digits[0].linkCount;
    if (DigitCount(limb) == 0) return;
    // The link count of the first digit sets the bend for all digits: a curl of 90 over three
    // links gives 30 for each link. Without links the bend is 0, which avoids a division by zero.
    const float bend = links ? curl / links : 0;
    for (int d = 0; d < DigitCount(limb); ++d) {
        DigitRecord& digit = limb.current.pose.digits[d];
        // A hand's first link is passed over here and keeps its bend; a foot's digits bend from
        // the first link on.
        for (int l = limb.hand.kind ? 0 : 1; l < std::min(limb.hand.digits[d].linkCount, kMaxDigitLinks);
             ++l) {
            if (limb.hand.kind) {
                digit.SetBendAngle(l, bend);
            } else {
                digit.links[l].angles = {{0, 0, bend}};
                EulerToQuat(digit.links[l].angles, digit.links[l].rotation);
            }
        }
    }
    SpreadDigits(limb, spread);
}

void SpreadDigits(LimbRecord& limb, float spread) {
    // The count is not clamped here, because it also picks the row of kSpread: a count above
    // kMaxDigits changes nothing.
    const int count = limb.hand.digitCount;
    if (count < 1 || count > kMaxDigits) return;
    for (int d = 0; d < count; ++d) {
        DigitRecord::Link& link = limb.current.pose.digits[d].links[0];
        // Only the second angle is replaced, so the others of the first link survive. Four digits
        // with a spread of 20 get 20, 10, 0 and -10.
        link.angles[1] = spread * kSpread[count][d];
        EulerToQuat(link.angles, link.rotation);
    }
}

void CopyPoseDigits(HandFootPose& destination, const HandFootPose& source) {
    std::copy_n(source.digits, kMaxDigits, destination.digits);
}

void CopyDigitsToAllKeys(LimbKeyList& list, const LimbKeyRecord& source) {
    for (LimbKeyRecord& key : list.records.EditAll()) CopyPoseDigits(key.pose, source.pose);
}

// Fills only the rotation and the angles of out. Each is blended from its own key values, and the
// orientation and digits stay as the caller left them.
void InterpolatePoseKeys(const LimbKeyList& list, float t, int from, int to, HandFootPose& out) {
    const HandFootPose &a = list.records[from].pose, &b = list.records[to].pose;
    SlerpAligned(t, a.rotation, b.rotation, out.rotation);
    for (int i = 0; i < 3; ++i) out.angles[i] = float(LerpAngle(a.angles[i], b.angles[i], t));
}

}  // namespace kavel
