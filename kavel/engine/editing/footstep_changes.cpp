#include "kavel/engine/editing/footstep_changes.h"

#include <algorithm>

#include "kavel/engine/editing/motion_ranges.h"
#include "kavel/engine/gait/feet_on_footsteps.h"
#include "kavel/engine/gait/footstep_com_keys.h"
#include "kavel/engine/gait/footstep_key_places.h"
#include "kavel/engine/gait/footstep_times.h"
#include "kavel/engine/gait/footstep_update.h"
#include "kavel/engine/gait/own_figure.h"
#include "kavel/engine/gait/vertical_key_heights.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/engine/structure/part_keys.h"
#include "kavel/engine/structure/work_records.h"

namespace kavel {
namespace {

bool AreKeysInOrder(const SkeletonRecord& record) {
    int part = 0, key = 0;
    return !FindUnorderedKeys(record, &part, &key);
}

// Footsteps that were made at another frame rate are put on whole frames as soon as one of them is retimed.
bool HadTimesBetweenFrames(const FootprintTrack& track) {
    return std::ranges::any_of(track.savedTransitions, [](const GaitTransition& transition) {
        return transition.time % KavGetTicksPerFrame() != 0;
    });
}

void MoveKeys(SkeletonRecord& record, bool keysStay) {
    if (!keysStay) ApplyKeyFootstepPhases(record);
    if (record.footsteps.count == 0) RescaleKeyTimesToTicksPerFrame(record);
    DeleteInvalidKeys(record);
}

// Takes the motion around the footsteps from a new one.
void RegenerateMotion(SkeletonRecord& record, const FootstepChanges& changes) {
    SkeletonRecord& merged = GetWorkRecord(WorkRecord::FootstepMerge);
    SkeletonRecord& regenerated = GetWorkRecord(WorkRecord::FootstepKeys);
    const int last = std::min(changes.last, record.footsteps.count - 1);
    FootstepChangeRange range;
    GetFootstepRangeTimes(record, changes.first, last, &range.start, &range.end);
    range.active = 1;
    CopyStructureAndPosture(merged, record, true);
    CopyStructureAndPosture(regenerated, record, true);
    ClearAllKeyLists(merged);
    merged.changeRange = range;
    MergeRegeneratedMotion(record, regenerated, merged, changes.keysStay, changes.endChanged);
    CopySkeletonRecord(record, merged);
}

// The body may still be as high over its footsteps as it was, if that was no flight. A key that now lies
// higher comes down with the next update, since a foot would hang above its footstep.
void StoreHeightsWithinReach(SkeletonRecord& record) {
    constexpr float kOnTiptoe = 1.05f;
    SharedList<VerticalKeyRecord>& keys = record.verticalKeys.records;
    std::vector<float> highest;
    for (const VerticalKeyRecord& key : keys)
        highest.push_back(std::clamp(key.heightFraction, 1.0f, kOnTiptoe));
    UpdateVerticalKeyHeights(record);
    for (std::size_t i = 0; i < keys.size(); ++i)
        if (keys[i].phase[0] < InAir || keys[i].phase[1] < InAir)
            keys.Edit(i).heightFraction = std::min(keys[i].heightFraction, highest[i]);
}

void FinishRegeneratedMotion(SkeletonRecord& record, bool bodyStays) {
    record.footsteps.Rebuild();
    RecordKeyFootstepPhases(record);
    ClearHorizontalKeyMarks(record.horizontalKeys);
    record.footsteps.StoreEndTime(record);
    bodyStays ? RefitComKeysToFootsteps(record) : ReapplyComKeysToFootsteps(record);
    SampleLegsOverTransitions(record, record.footsteps.GetStartTime());
    StoreHeightsWithinReach(record);
}

}  // namespace

bool ApplyFootstepChanges(SkeletonRecord& record, const FootstepChanges& changes) {
    if (record.freeForm || record.footsteps.allFreeForm) return true;
    const OnOwnFigure own(record);
    const bool isWholeTrackMoved = HadTimesBetweenFrames(record.footsteps);
    record.footsteps.StoreEndTime(record);
    MoveKeys(record, changes.regenerates && changes.keysStay);
    if (changes.regenerates && record.footsteps.count > 0) RegenerateMotion(record, changes);
    if (!AreKeysInOrder(record)) return false;
    if (changes.regenerates)
        FinishRegeneratedMotion(record, changes.bodyStays);
    else if (changes.bodyStays)
        RefitComKeysToFootsteps(record);
    // With another gait the body also comes to the next footsteps on another way.
    const int next = isWholeTrackMoved ? record.footsteps.count : 2;
    UpdateFootstepMotion(record, std::max(changes.first - next, 0),
                         std::min(changes.last + next, record.footsteps.count - 1));
    // Else other parts than the legs and the body, whose angles follow, keep their keys.
    if (changes.regenerates && changes.keysStay) RefreshEulerParts(record, NewKeys());
    return true;
}

}  // namespace kavel
