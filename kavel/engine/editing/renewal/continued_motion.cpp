/*
 * Makes motion for a record's footsteps in a shared work record, then splices it into the record
 * from a given time on. The scratch copy gets the structure, posture and footsteps but no keys, so
 * what is generated there depends on nothing keyed before. Each key list is cut at the time and
 * continued with the scratch keys. Afterwards the footsteps are rebuilt and the motion is updated
 * from the step at the splice to the last one.
 */
#include "kavel/engine/editing/renewal/continued_motion.h"

#include <algorithm>

#include "kavel/engine/editing/footstep_update.h"
#include "kavel/engine/editing/renewal/paired_key_lists.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/engine/structure/work_records.h"

namespace kavel {
namespace {

// The source's keys take the place of the list's from a time on. A key of the list at the time itself stays
// when the source has none there.
template <typename List>
void ReplaceKeysFromTime(List& list, const List& source, int time) {
    // With list keys at 0, 10, 20, source keys at 15, 25 and time 10, the key at 10 stays and the
    // result is 0, 10, 15, 25. Had the source a key at 10, that one would replace it.
    const bool isKept = list.track->HasKeyAtTime(time) && !source.track->HasKeyAtTime(time);
    list.TruncateKeys(list.track->FindKeyAtOrAfterTime(time) + isKept);
    for (int i = source.track->FindKeyAtOrAfterTime(time); i < source.track->GetNumKeys(); ++i)
        list.AppendKey(source, i, source.track->keys[i].time);
}

void ReplaceMotionFromTime(SkeletonRecord& destination, const SkeletonRecord& source, int time) {
    const auto replace = [time](auto& list, const auto& keys) { ReplaceKeysFromTime(list, keys, time); };
    replace(destination.horizontalKeys, source.horizontalKeys);
    replace(destination.verticalKeys, source.verticalKeys);
    for (int i = 0; i < 2; ++i) replace(destination.legs[i].keys, source.legs[i].keys);
    for (int i = 0; i < destination.armCount; ++i) replace(destination.arms[i].keys, source.arms[i].keys);
    ForEachBodyList(destination, source, source, replace);
}

// The arms go over from where they were into their new swing.
void BeginWithFormerArms(SkeletonRecord& former, SkeletonRecord& next, int time) {
    // Evaluating leaves each arm's pose at the time in its current member, which is read below.
    // Arms that had no key before the time keep their generated start.
    EvaluatePosture(former, time);
    for (int i = 0; i < former.armCount; ++i) {
        const LimbRecord& arm = former.arms[i];
        LimbKeyList& keys = next.arms[i].keys;
        if (arm.keys.records.empty() || arm.keys.track->keys[0].time >= time ||
            !keys.track->HasKeyAtTime(time))
            continue;
        LimbKeyRecord pose = arm.current;
        FreeLimbKey(pose);
        // A key at exactly this time was checked for above, so the search finds that one. Only its
        // pose changes, not its time.
        keys.records.Edit(keys.track->FindKeyAtOrBeforeTime(time)) = pose;
    }
}

}  // namespace

void RebuildMotionFromFootsteps(SkeletonRecord& record, int time) {
    FootprintTrack& footsteps = record.footsteps;
    footsteps.StoreEndTime(record);
    SkeletonRecord& scratch = GetWorkRecord(WorkRecord::FootstepKeys);
    CopyStructureAndPosture(scratch, record, true);
    scratch.footsteps.CopyFrom(footsteps);
    ClearAllKeyLists(scratch);
    GenerateFootstepAnimation(scratch);

    // Must come before the replacement, which cuts off the former arm keys that the evaluation
    // reads.
    BeginWithFormerArms(record, scratch, time);
    ReplaceMotionFromTime(record, scratch, time);
    footsteps.Rebuild();
    // The earlier step of the two sides wins: with 4 and 5, updating begins at 4, so neither leg
    // is left out.
    int first = footsteps.count;
    for (int side = 0; side < 2; ++side) {
        int slot = 0, step = 0, support = 0;
        footsteps.FindSegmentAt(time, side, &slot, &step, &support);
        first = std::min(first, step);
    }
    footsteps.activeSteps.SetAll();
    UpdateFootstepMotion(record, first, footsteps.count - 1);
    RefreshEulerParts(record, {time});
}

}  // namespace kavel
