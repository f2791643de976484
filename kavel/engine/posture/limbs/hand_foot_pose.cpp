/*
 * Keeps the descriptions of a hand's or foot's turn in step and sets its digits. A pose has angles
 * measured from a level foot, an orientation that says the same as a quaternion, and a rotation
 * relative to a frame; SetHandFootPoseFromMatrix makes the latter two from the angles. When digits
 * are curled, a foot's links take a bend angle, a hand's take Euler angles and a rotation made
 * from them.
 */
#include "kavel/engine/posture/limbs/hand_foot_pose.h"

#include <algorithm>

#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/rig/limb_record.h"

namespace kavel {
namespace {

// A foot that stands level: its own x axis points down to the sole.
constexpr Rotation kLevel = {0, 0, 0.70710678f, 0.70710678f};

int DigitCount(const LimbRecord& limb) {
    return std::clamp(limb.hand.digitCount, 0, kMaxDigits);
}

// The spread of each digit as a share of the whole, by the number of digits.
constexpr float kSpread[kMaxDigits + 1][kMaxDigits] = {
    {}, {0}, {1, 0}, {1, 0.5f, -0.5f}, {1, 0.5f, 0, -0.5f}, {1, 0.5f, 0, -0.5f, -1},
};

}  // namespace

// The level turn is taken off first, so a level foot has angles of zero. The first angle changes
// sign here and in UpdateQuatFromAngles; change one only with the other.
void UpdateAnglesFromQuat(HandFootPose& pose) {
    static const Matrix fromLevel = [] { return InverseRigid(QuatToMatrix(kLevel)); }();
    const Matrix turn = QuatToMatrix(pose.orientation) * fromLevel;
    MatrixToEulerReversed(&pose.angles[0], &pose.angles[1], &pose.angles[2], turn);
    pose.angles[0] = -pose.angles[0];
}

void UpdateQuatFromAngles(HandFootPose& pose) {
    const Matrix turn = EulerToMatrixReversed(-pose.angles[0], pose.angles[1], pose.angles[2]);
    pose.orientation = MatrixMultiplyQuat(turn, kLevel);
}

void SetHandFootPoseFromMatrix(LimbRecord& limb, const Matrix& frame) {
    HandFootPose& pose = limb.current.pose;
    UpdateQuatFromAngles(pose);
    SetTurn(limb.hand.worldMatrix, QuatToMatrix(pose.orientation));
    const Matrix toFrame = InverseRigid(frame);
    pose.rotation = MatrixMultiplyQuat(toFrame, pose.orientation);
}

void SetHandFootKind(LimbRecord& limb, HandFootKind kind) {
    const bool isFoot = kind == HandFootKind::RightFoot || kind == HandFootKind::LeftFoot;
    limb.hand.side = kind == HandFootKind::LeftFoot || kind == HandFootKind::LeftHand;
    limb.hand.kind = isFoot;
    limb.baseWorld = Matrix();
    limb.current.pose.rotation = isFoot ? kLevel : Rotation();
}

void ResetFootRelativeRotation(LimbRecord& limb) {
    limb.current.pose.rotation = kLevel;
}

void ResetLimbDigits(LimbRecord& limb) {
    std::fill_n(limb.current.pose.digits, DigitCount(limb), DigitRecord());
}

void CurlDigits(LimbRecord& limb, float curl, float spread) {
    // The first digit's links share out the curl: 1.5 over 3 links gives 0.5 each. A hand starts
    // at link 1, so two of its three links bend, by 1 in all.
    const int links = limb.hand.digits[0].linkCount;
    if (DigitCount(limb) == 0) return;
    const float bend = links ? curl / links : 0;
    for (int d = 0; d < DigitCount(limb); ++d) {
        DigitRecord& digit = limb.current.pose.digits[d];
        for (int l = limb.hand.kind ? 0 : 1; l < std::min(limb.hand.digits[d].linkCount, kMaxDigitLinks);
             ++l) {
            if (limb.hand.kind) {
                digit.SetBendAngle(l, bend);
            } else {
                digit.links[l].angles = {0, 0, bend};
                digit.links[l].rotation = EulerToQuat(digit.links[l].angles);
            }
        }
    }
    // Comes last, as it makes the first link's rotation from its angles, after a foot's bends have
    // been set.
    SpreadDigits(limb, spread);
}

// Three digits and a spread of 0.2 get 0.2, 0.1 and -0.1; a single digit gets 0. A count outside
// the table changes nothing. The first link's other angles stay.
void SpreadDigits(LimbRecord& limb, float spread) {
    const int count = limb.hand.digitCount;
    if (count < 1 || count > kMaxDigits) return;
    for (int d = 0; d < count; ++d) {
        DigitRecord::Link& link = limb.current.pose.digits[d].links[0];
        link.angles[1] = spread * kSpread[count][d];
        link.rotation = EulerToQuat(link.angles);
    }
}

void CopyPoseDigits(HandFootPose& destination, const HandFootPose& source) {
    std::copy_n(source.digits, kMaxDigits, destination.digits);
}

void CopyDigitsToAllKeys(LimbKeyList& list, const LimbKeyRecord& source) {
    for (LimbKeyRecord& key : list.records.EditAll()) CopyPoseDigits(key.pose, source.pose);
}

// Orientation and digits of out are left as they were, so a caller that needs the orientation has
// to make it from the angles.
void InterpolatePoseKeys(const LimbKeyList& list, float t, int from, int to, HandFootPose& out) {
    const HandFootPose &a = list.records[from].pose, &b = list.records[to].pose;
    out.rotation = SlerpAligned(a.rotation, b.rotation, t);
    for (int i = 0; i < 3; ++i) out.angles[i] = float(LerpAngle(a.angles[i], b.angles[i], t));
}

}  // namespace kavel
