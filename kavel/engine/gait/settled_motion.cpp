/*
 * Brings the body's heights and the legs back in line with the footsteps after an edit.
 * SettleFootstepMotion widens the time range, sets or stores the vertical heights, adapts the legs
 * and lifts swinging feet, and then refreshes the body's angles. If the rig is in Euler mode,
 * heights and legs are fitted again, since the body's way between keys differs there. Heights come
 * before legs throughout, because legs are fitted to where the body is.
 */
#include "kavel/engine/gait/settled_motion.h"

#include <algorithm>

#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/gait/legs/feet_between_poses.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/gait/legs/swinging_foot_lift.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/engine/structure/rotation_mode.h"

namespace kavel {

namespace {

// The range lookup needs at least one key, hence the early return.
void StoreVerticalKeyHeightsBetween(SkeletonRecord& record, int from, int to) {
    if (record.verticalKeys.records.empty()) return;
    int first = 0, last = 0;
    record.verticalKeys.track->GetKeyRangeForTimes(from, to, &first, &last);
    StoreVerticalKeyHeights(record, first, last);
}

}  // namespace

bool FollowsFootsteps(const SkeletonRecord& record) {
    return !record.freeForm && !record.figureMode && !record.footsteps.HasInactiveFootsteps();
}

// Legs that follow their footsteps between two times, and don't swing through the ground.
static void KeepSwingingFeetUp(SkeletonRecord& record, int from, int to, const Interval& edited) {
    // A key that lifts a foot changes the swing around it, so that others may be lifted too far.
    constexpr int kMostTimes = 3;
    // Built once before the first round, so that each round is given the same starting state.
    const LiftedFeet lifted(record);
    for (int i = 0; i < kMostTimes; ++i) {
        AdaptMotionToFootsteps(record, from, to);
        // A lift changes leg keys, so the legs are adapted again; a round that lifts nothing ends
        // the loop.
        if (!LiftSwingingFeet(record, from, to, Swings::Edited, edited, lifted)) break;
    }
}

void SettleFootstepMotion(SkeletonRecord& record, int from, int to, const Interval& edited) {
    constexpr int kBeside = 30 * kGaitFrame;  // where the body comes down step by step, and legs follow
    from = std::max(from - kBeside, 0);
    // The same as the smaller of to + kBeside and the motion's end, but a `to` of INT_MAX can't
    // overflow.
    to = std::min(to, record.motionEndFrame - kBeside) + kBeside;
    {
        // The block ends the guards before RefreshTurnAngles, which depends on the rig's Euler
        // mode.
        const SolvedLegs legs(record);
        const QuaternionsOnly quaternions(record);
        const bool followsHeights = !adaptLocks[AdaptLockVertical];
        if (followsHeights) ReapplyVerticalKeyHeights(record, from, to, HeightOf::LegLengthsWithinReach);
        GetWidenedKeyRange(record, from, to, &from, &to);
        // With the vertical lock on, keys keep their heights, and these are stored for the widened
        // range instead of being computed from the legs.
        if (!followsHeights) StoreVerticalKeyHeightsBetween(record, from, to);
        KeepSwingingFeetUp(record, from, to, edited);
    }
    RefreshTurnAngles(record, from, to);
    if (!record.turnKeys.eulerMode) return;
    const SolvedLegs legs(record);
    LiftSwingingFeet(record, from, to, Swings::Edited, edited, {});  // again, on the body's new way
}

// The whole range counts as edited, before it is widened.
void SettleFootstepMotion(SkeletonRecord& record, int from, int to) {
    SettleFootstepMotion(record, from, to, {from, to});
}

void RefreshTurnAngles(SkeletonRecord& record, int from, int to) {
    RefreshEulerPart(record, part::Turn, kNoNewKeys);
    if (record.turnKeys.eulerMode) FollowBodysAngles(record, from, to);
}

// In free form or with the vertical lock on, the heights stay and only the legs are adapted.
void FollowBodysAngles(SkeletonRecord& record, int from, int to) {
    const bool followsHeights =
        record.turnKeys.eulerMode && !record.freeForm && !adaptLocks[AdaptLockVertical];
    const SolvedLegs legs(record);
    if (followsHeights) {
        ReapplyVerticalKeyHeights(record, from, to, HeightOf::LegLengthsWithinReach);
    }
    AdaptLegKeysToFootsteps(record, from, to);
}

}  // namespace kavel
