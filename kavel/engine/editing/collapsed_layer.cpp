/*
 * Prepares a motion on footsteps for the keys of a collapsed layer and fits it to them afterwards.
 * StandUntil comes first and lengthens the last stand; FollowCollapsedLayer then finds the
 * footsteps anew from the legs' keys. Both leave free-form motions alone.
 */
#include "kavel/engine/editing/collapsed_layer.h"

#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/gait/footstep_keys.h"
#include "kavel/engine/gait/footsteps_from_keys.h"
#include "kavel/engine/posture/limbs/hand_foot_pose.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

void StandUntil(SkeletonRecord& record, int time) {
    FootprintTrack& track = record.footsteps;
    const int end = track.GetEndTime();
    if (record.freeForm || track.count == 0 || track.HasInactiveFootsteps() || time <= end) return;
    for (int side = 0; side < 2; ++side) {
        StepList& steps = track.sideLists[side];
        // Only feet that stand at the former end stand on. It was read before the loop, so a foot
        // that was just lengthened doesn't shut out the other.
        if (steps.empty() || steps.back().End() < end) continue;
        // A last footstep from 80 to 100 gets a duration of 70 when the time is 150.
        steps.back().duration = time - steps.back().start;
        LimbKeyList& keys = record.legs[side].keys;
        if (keys.records.empty()) continue;
        // Copied, since the insertion changes the list it comes from. The same pose at both times
        // keeps the foot still in between.
        const LimbKeyRecord last = keys.records[keys.records.size() - 1];
        keys.InsertKeyAtTime(last, time);
    }
    track.Rebuild();
    track.StoreEndTime(record);
    UpdateKeyFootstepPhases(record);
}

void FollowCollapsedLayer(SkeletonRecord& record, const FootstepSearchSettings& search) {
    if (record.freeForm) return;
    for (LimbRecord& leg : record.legs)
        for (LimbKeyRecord& key : leg.keys.records.EditAll()) UpdateAnglesFromQuat(key.pose);
    UpdateKeyFootstepPhases(record);  // keys of a layer know of no footsteps
    UpdateVerticalKeysAndLegReach(record, 0, record.motionEndFrame);
    UpdateAnimationAfterFootstepEdit(record, search, true);
    RecomputeFootstepMotion(record, false, 0, record.motionEndFrame);
}

}  // namespace kavel
