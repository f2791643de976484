/*
 * Gives a leg new keys at the end of a motion when the time between its last footstep and the end
 * has changed. FindNewTimes compares the saved gait transitions with the present ones and picks a
 * range for each leg. EndLegsAsNew merges the gait's keys into that range, generating the gait
 * first if the caller brought none, and then lets the leg keep those of its own that are to stay.
 */
#include "kavel/engine/editing/legs_at_end.h"

#include <algorithm>
#include <array>
#include <climits>
#include <cstdlib>
#include <vector>

#include "kavel/engine/editing/merged_keys.h"
#include "kavel/engine/editing/merged_leg_keys.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/gait/key_posers.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/work_records.h"

namespace kavel {
namespace {

// How long before the end a foot leaves its last footstep. None: it stands there.
int GetTimeAway(const std::vector<GaitTransition>& transitions, int side) {
    const auto stands = [side](const GaitTransition& transition) { return transition.support >> side & 1; };
    // The search runs backwards, and base() gives the transition behind the last one that has the
    // foot down. With transitions at 0, 20, 30 and 50 and the foot down in the first two, that is
    // the one at 30, so the foot is away for 20.
    const auto lifted = std::ranges::find_if(transitions.rbegin(), transitions.rend(), stands).base();
    return lifted == transitions.end() ? 0 : transitions.back().time - lifted->time;
}

// When a leg is to get its gait's keys; not active: it keeps its own.
FootstepChangeRange FindNewTimes(const SkeletonRecord& record, int side) {
    const FootprintTrack& footsteps = record.footsteps;
    const KeyTrack& track = *record.legs[side].keys.track;
    if (footsteps.sideLists[side].empty() || track.keys.empty()) return {};
    const StepEntry& last = footsteps.sideLists[side].back();
    const int was = GetTimeAway(footsteps.savedTransitions, side),
              is = GetTimeAway(footsteps.transitions, side);
    // A foot that stood at the end before, too, has nothing to change.
    if (is == 0) return {.start = last.start, .end = last.End(), .active = was > 0};
    // Footsteps that were made at another frame rate may only have been put on whole frames.
    if (std::abs(is - was) < KavGetTicksPerFrame()) return {};
    const auto behind = track.keys.begin() + track.FindKeyAfterTime(last.End());
    const bool isLocked = adaptLocks[side == 0 ? AdaptLockRightLeg : AdaptLockLeftLeg];
    // With no keys behind the last footstep this holds as well, while a single recorded one there
    // keeps the leg as it is.
    const bool mayGo =
        !isLocked && std::all_of(behind, track.keys.end(), [](const Key& key) { return !IsNobodys(key); });
    return {.start = last.End() + 1, .end = INT_MAX, .active = mayGo};
}

const SkeletonRecord& GenerateGaitOf(const SkeletonRecord& record) {
    // The work record is shared, so the result lasts only until its next use.
    SkeletonRecord& gait = GetWorkRecord(WorkRecord::FootstepKeys);
    CopyStructureAndPosture(gait, record, true);
    gait.footsteps.CopyFrom(record.footsteps);
    ClearAllKeyLists(gait);
    GenerateFootstepAnimation(gait);
    return gait;
}

}  // namespace

void EndLegsAsNew(SkeletonRecord& record, const SkeletonRecord* gait) {
    const std::array<FootstepChangeRange, 2> changed = {FindNewTimes(record, 0), FindNewTimes(record, 1)};
    if (!changed[0].active && !changed[1].active) return;
    if (!gait) gait = &GenerateGaitOf(record);
    for (int side = 0; side < 2; ++side) {
        if (!changed[side].active) continue;
        LimbKeyList& keys = record.legs[side].keys;
        // Merging writes into the leg's list, so its old keys are read from a copy.
        const LimbKeyList former(keys);
        const NewRange range{changed[side], record.footsteps};
        MergeKeys(keys, former, gait->legs[side].keys, range);
        KeepOwnLegKeys(keys, former, range, side);
    }
}

}  // namespace kavel
