/*
 * Lets one limb take over poses of another whose links are longer or shorter. Fit finds where the
 * other's end comes with forward kinematics, scales that place by growth, and solves the limb's
 * own angles for it. Where ReachAlike holds, the angles can be used as they are.
 */
#include "kavel/copypaste/limb_reach.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/rig/skeleton_copies.h"

namespace kavel {

bool ReachAlike(const LimbRecord& limb, const LimbRecord& other) {
    const auto isSame = [&limb](float size, float otherSize) {
        // Relative to the limb's length: at 100, sizes may differ by 0.01.
        constexpr float kSameSize = 0.0001f;
        return std::abs(size - otherSize) <= kSameSize * limb.totalLength;
    };
    const int links = limb.hasExtraLink ? 3 : 2;
    return limb.hasExtraLink == other.hasExtraLink &&
           std::equal(limb.linkLength, limb.linkLength + links, other.linkLength, isSame) &&
           (!IsLegLimb(limb) || isSame(limb.hand.size[AnkleHeight], other.hand.size[AnkleHeight]));
}

ReachOfOther::ReachOfOther(const LimbRecord& limb, const LimbRecord& other, float growth) : growth(growth) {
    CopyLimbStructure(this->limb, limb);
    CopyLimbStructure(this->other, other);
}

LimbKeyRecord ReachOfOther::Fit(const LimbKeyRecord& pose) {
    other.current = pose;
    LimbForwardKinematics(other);
    limb.current = other.current;
    limb.current.endPosition *= growth;
    if (IsLegLimb(limb)) StandOnSole();
    if (limb.hasExtraLink && !other.hasExtraLink) ResetHorseDirection(limb);
    SolveLimbIK(limb);
    if (!IsLegLimb(limb)) TurnHandBack();
    return limb.current;
}

// The ankle is higher above a thicker one. The foot's x axis leads down to it.
void ReachOfOther::StandOnSole() {
    // With ankles 12 and 10 high and a growth of 1.1 this is 1, and the ankle goes up by 1.
    const float higher = limb.hand.size[AnkleHeight] - other.hand.size[AnkleHeight] * growth;
    Matrix toLeg = InverseRigid(limb.baseInBody);
    // It turns a direction, so the origin is dropped.
    toLeg.origin = Vec();
    limb.current.endPosition -= toLeg * (QuatToMatrix(limb.current.pose.rotation).x * higher);
}

// The forearm that carries it lies otherwise.
void ReachOfOther::TurnHandBack() {
    // Comes after SolveLimbIK, which gives the new forearm. Undoing that one's turn and applying
    // the other's keeps the hand turned as there.
    constexpr int kForearm = 1;
    for (LimbRecord* arm : {&limb, &other}) BuildLimbLinkMatrix(*arm, kForearm);
    Rotation& hand = limb.current.pose.rotation;
    hand = MatrixToQuat(InverseRigid(limb.links[kForearm].local) * other.links[kForearm].local *
                        QuatToMatrix(hand));
}

}  // namespace kavel
