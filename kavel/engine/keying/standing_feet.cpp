/*
 * Carries a change of a standing foot on to the later keys of the same stance. The constructor
 * notes where both feet are before the legs are keyed; StayUntilLifted poses the record at the
 * same time again and compares. Where a foot turned or moved far enough, the planted keys that
 * follow are turned and adapted, then the keys in the air, and at last the swing up to the landing
 * is lifted anew.
 */
#include "kavel/engine/keying/standing_feet.h"

#include <cmath>

#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/gait/legs/swinging_foot_lift.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/rotation_mode.h"

namespace kavel {
namespace {

std::array<Matrix, 2> GetFeet(SkeletonRecord& record, int time) {
    EvaluatePosture(record, time);
    RunForwardKinematics(record, true);
    return {record.legs[0].hand.worldMatrix, record.legs[1].hand.worldMatrix};
}

// The angle about the vertical axis, from x and z alone: toes along z give 0, along x a quarter
// turn.
float HeadingOf(const Matrix& foot) {
    const Vec toes = foot.y;
    return float(SafeAtan2(toes.x, toes.z));
}

// Where it was keyed to point, however it rolled since then.
void TurnKeyedFoot(SkeletonRecord& record, int side, int k, const Matrix& turn) {
    const LimbRecord& leg = record.legs[side];
    const int time = leg.keys.track->keys[k].time;
    // Works on a copy in world space, where the turn applies. Only the footstep rotation goes back
    // into the list, so the rest of the stored key stays as it was.
    LimbKeyRecord key = leg.keys.records[k];
    FootstepKeyToWorld(key, record.footsteps, side, leg.totalLength, time);
    key.pose.orientation = MatrixMultiplyQuat(turn, key.pose.orientation);
    FootstepKeyFromWorld(key, record.footsteps, side, leg.totalLength, time);
    record.legs[side].keys.records.Edit(k).pose.footstepRotation = key.pose.footstepRotation;
}

// One foot below InAir is enough; StayUntilLifted still looks at both.
bool Stands(const SkeletonRecord& record, int time) {
    return !record.layerBelow && record.footsteps.count > 0 && !IsFreeFormAtTime(record, time) &&
           (record.footsteps.GetPhaseAt(0, time) < InAir || record.footsteps.GetPhaseAt(1, time) < InAir);
}

}  // namespace

// Without a standing foot no matrices are taken, and StayUntilLifted returns before it would read
// them.
StandingFeet::StandingFeet(SkeletonRecord& record, int time) : time(time), stands(Stands(record, time)) {
    if (stands) feet = GetFeet(record, time);
}

void StandingFeet::StayUntilLifted(SkeletonRecord& record) const {
    constexpr float kTurned = 0.05f, kMoved = 0.01f;  // radians; leg lengths
    if (!stands) return;
    const std::array<Matrix, 2> now = GetFeet(record, time);
    const SolvedLegs legs(record);
    for (int side = 0; side < 2; ++side) {
        LimbRecord& leg = record.legs[side];
        LimbKeyList& list = leg.keys;
        // The shortest way round matters near half a turn: headings of 3.1 and -3.1 are about 0.08
        // apart, not 6.2.
        const float turn = ShortestAngleBetween(HeadingOf(now[side]), HeadingOf(feet[side]));
        const bool isTurned = std::abs(turn) >= kTurned;
        const int edited = list.track->FindKeyAtOrBeforeTime(time);
        const bool isMoved = !StaysPlanted(leg, edited) &&  // else it goes back
                             Distance(now[side].origin, feet[side].origin) > kMoved * leg.totalLength;
        // The key found above may lie before the time; only one exactly at it counts as edited.
        if ((!isTurned && !isMoved) || !list.track->HasKeyAtTime(time) || HasLimbIKObjectMatrix(leg))
            continue;
        const Matrix turned = AffineRotationY(turn);
        const int count = int(list.records.size());
        const auto phaseOf = [&](int k) { return list.records[k].footstepPhase; };
        const int next = edited + 1;
        int k = next;
        for (; k < count && StaysPlanted(leg, k) && (phaseOf(k) == OnGround || phaseOf(k) == LiftOff); ++k) {
            // The turn comes first, so that the adaptation works with the new rotation.
            if (isTurned) TurnKeyedFoot(record, side, k, turned);
            AdaptLegKeyToFootsteps(record, side, k);
        }
        if (k == next) continue;
        const int lifted = list.track->keys[k - 1].time;
        // With planted keys at 5 and 10, keys in the air at 15 and 20 and the next on the ground
        // at 25, the swing goes from 10 to 25. Without a landing key it lasts to the end of the
        // motion.
        for (; k < count && phaseOf(k) >= InAir; ++k) AdaptLegKeyToFootsteps(record, side, k);
        const int landing = k < count ? list.track->keys[k].time : record.motionEndFrame;
        LiftSwingingFeet(record, lifted, landing, Swings::Edited);
    }
}

}  // namespace kavel
