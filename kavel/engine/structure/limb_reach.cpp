#include "kavel/engine/structure/limb_reach.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// Whether the same angles bring the hand, or the sole, of both to the same place.
bool ReachAlike(const LimbRecord& limb, const LimbRecord& other) {
    const auto isSame = [&limb](float size, float otherSize) {
        constexpr float kSameSize = 0.0001f;
        return std::abs(size - otherSize) <= kSameSize * limb.totalLength;
    };
    const int links = limb.hasExtraLink ? 3 : 2;
    return std::equal(limb.linkLength, limb.linkLength + links, other.linkLength, isSame) &&
           (!IsLegLimb(limb) || isSame(limb.hand.size[AnkleHeight], other.hand.size[AnkleHeight]));
}

// In its place, be it on the ground.
bool HoldsEnd(const LimbRecord& limb, const LimbKeyRecord& pose) {
    return pose.ikBlend > 0 || pose.ikSpace != 0 || (IsLegLimb(limb) && pose.footstepPhase < InAir);
}

// Poses of the other limb with which the first one has its hand or foot in the same place, turned as there.
class ReachOfOther {
  public:
    ReachOfOther(const LimbRecord& limb, const LimbRecord& other);
    LimbKeyRecord Fit(const LimbKeyRecord& pose);

  private:
    void StandOnSole();
    void StretchAsOther();
    void TurnHandBack();

    LimbRecord limb, other;  // without keys
};

ReachOfOther::ReachOfOther(const LimbRecord& limb, const LimbRecord& other) {
    CopyLimbStructure(this->limb, limb);
    CopyLimbStructure(this->other, other);
}

LimbKeyRecord ReachOfOther::Fit(const LimbKeyRecord& pose) {
    other.current = pose;
    LimbForwardKinematics(other);
    limb.current = other.current;
    if (IsLegLimb(limb)) StandOnSole();
    if (!HoldsEnd(limb, pose)) StretchAsOther();
    SolveLimbIK(limb);
    if (!IsLegLimb(limb)) TurnHandBack();
    return limb.current;
}

// Where only one of them reaches, or hardly the other one: straight legs stay straight, and come back as they
// were.
void ReachOfOther::StretchAsOther() {
    constexpr float kStretched = 0.999f;
    const float own = GetStraightLength(limb), others = GetStraightLength(other);
    const float both = kStretched * std::min(own, others), reach = float(Length(limb.current.endPosition));
    if (reach > both)
        limb.current.endPosition *= (both + (reach - both) * (own - both) / (others - both)) / reach;
}

// The ankle is higher above a thicker one. The foot's x axis leads down to it.
void ReachOfOther::StandOnSole() {
    const float higher = limb.hand.size[AnkleHeight] - other.hand.size[AnkleHeight];
    Matrix toLeg = InverseRigid(other.baseInBody);
    toLeg.origin = Vec();
    limb.current.endPosition -= toLeg * (QuatToMatrix(limb.current.pose.rotation).x * higher);
}

// The forearm that carries it lies otherwise.
void ReachOfOther::TurnHandBack() {
    constexpr int kForearm = 1;
    for (LimbRecord* arm : {&limb, &other}) BuildLimbLinkMatrix(*arm, kForearm);
    Rotation& hand = limb.current.pose.rotation;
    hand = MatrixToQuat(InverseRigid(limb.links[kForearm].local) * other.links[kForearm].local *
                        QuatToMatrix(hand));
}

}  // namespace

bool FitKeysToOtherSide(LimbRecord& limb, const LimbRecord& other) {
    if (ReachAlike(limb, other)) return false;
    ReachOfOther reach(limb, other);
    bool isAnyFitted = false;
    for (LimbKeyRecord& key : limb.keys.records.EditAll()) {
        if (!IsLegLimb(limb) && !HoldsEnd(limb, key)) continue;
        key = reach.Fit(key);
        isAnyFitted = true;
    }
    return isAnyFitted;
}

void FitPostureToOtherSide(SkeletonRecord& posture, const SkeletonRecord& rig) {
    const auto fit = [](auto& posed, const auto& limbs) {
        for (int i = 0; i < 2; ++i)
            if (!ReachAlike(limbs[!i], limbs[i]) &&
                (IsLegLimb(limbs[i]) || HoldsEnd(limbs[i], posed[i].current)))
                posed[i].current = ReachOfOther(limbs[!i], limbs[i]).Fit(posed[i].current);
    };
    fit(posture.legs, rig.legs);
    fit(posture.arms, rig.arms);
}

}  // namespace kavel
