#include "kavel/engine/editing/continued_motion.h"

#include <algorithm>
#include <climits>
#include <optional>

#include "kavel/engine/editing/merged_keys.h"
#include "kavel/engine/editing/merged_leg_keys.h"
#include "kavel/engine/editing/paired_key_lists.h"
#include "kavel/engine/gait/body/footstep_com_keys.h"
#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/gait/footstep_keys.h"
#include "kavel/engine/gait/footstep_update.h"
#include "kavel/engine/gait/key_posers.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/gait/legs/leg_generation.h"
#include "kavel/engine/gait/legs/swinging_foot_lift.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/posture/airborne_dynamics.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/engine/structure/object_space_keys.h"

namespace kavel {
namespace {

// The source's keys take the place of the list's from a time on. A key of the list at the time itself stays
// when the source has none there, or when it is posed freely up to then or has a key in every frame: the part
// would jump in one. So it would to one a moment behind such a pose. Where the list leaves a gap from an
// earlier time on, the source's keys fill that, too.
template <typename List>
void ReplaceKeysFromTime(List& list, const List& source, int time, int earliest, bool isPosed = false) {
    int kept = list.track->FindKeyAtOrAfterTime(time);
    const bool isDense = kept > 0 && time - list.track->keys[kept - 1].time <= KavGetTicksPerFrame();
    if (list.track->HasKeyAtTime(time) && (isPosed || isDense || !source.track->HasKeyAtTime(time))) ++kept;
    list.TruncateKeys(kept);
    const int beside = isPosed ? kBeside : 1;
    const int from = kept > 0 ? std::max(earliest, list.track->keys[kept - 1].time + beside) : time;
    for (int i = source.track->FindKeyAtOrAfterTime(from); i < source.track->GetNumKeys(); ++i)
        list.AppendKey(source, i, source.track->keys[i].time);
}

// Who is posed up to a footstep lands in the pose that he had there. A gait that keys none then would have
// him get up, or unbend, on his way to its next key.
template <typename List>
void KeepLandings(List& out, const List& former, const NewRange& range) {
    for (int i = 0; i < int(former.records.size()); ++i) {
        const int time = former.track->keys[i].time;
        if (range.Contains(time) && range.footsteps.IsInFreeFormPeriod(time - KavGetTicksPerFrame()) &&
            !out.track->HasKeyAtTime(time))
            InsertKeyOf(out, former, i);
    }
}

// A foot in the air at that time ends its swing when it comes to a footstep that had motion before.
int GetLandingOnFormerStep(const FootprintTrack& footsteps, int side, int time) {
    for (const StepEntry& step : footsteps.sideLists[side])
        if (step.start > time && footsteps.activeSteps.Test(step.step)) return step.start;
    return time;
}

// A foot that stands at that time does so since then.
int GetTouchDown(const FootprintTrack& footsteps, int side, int time) {
    for (const StepEntry& step : footsteps.sideLists[side])
        if (step.start <= time && time <= step.End()) return step.start;
    return time;
}

// Somebody who is posed up to a footstep lands there as he was. Without a key on the ground he would fly on
// to the next one.
void LandAsPosed(VerticalKeyList& list, const VerticalKeyList& source, int landing) {
    const int posed = list.track->FindKeyAtOrBeforeTime(landing);
    if (posed < 0 || list.track->keys[posed].time == landing || !source.track->HasKeyAtTime(landing)) return;
    VerticalKeyRecord key = source.records[source.track->FindKeyAtOrBeforeTime(landing)];
    for (const auto height : {&VerticalKeyRecord::comHeight, &VerticalKeyRecord::height,
                              &VerticalKeyRecord::legFraction, &VerticalKeyRecord::heightFraction})
        key.*height = list.records[posed].*height;
    list.InsertKeyAtTime(key, landing);
}

void ReplaceMotionFromTime(SkeletonRecord& destination, const SkeletonRecord& source, int time) {
    const bool isPosed = destination.footsteps.IsInFreeFormPeriod(time - KavGetTicksPerFrame());
    const auto replace = [=](auto& list, const auto& keys) {
        ReplaceKeysFromTime(list, keys, time, time, isPosed);
    };
    replace(destination.horizontalKeys, source.horizontalKeys);
    ClearHorizontalKeyMarks(destination.horizontalKeys);
    // A recorded body was as high there as its legs have it, which no gait knows.
    VerticalKeyList& heights = destination.verticalKeys;
    const int key = heights.track->FindKeyAtOrBeforeTime(time);
    const bool isRecorded = heights.track->HasKeyAtTime(time) && IsNobodys(heights.track->keys[key]);
    const int above = isRecorded ? time + 1 : time;
    ReplaceKeysFromTime(heights, source.verticalKeys, above, above, isPosed);
    if (isPosed) LandAsPosed(destination.verticalKeys, source.verticalKeys, time);
    for (int i = 0; i < 2; ++i) {
        const int landing = GetLandingOnFormerStep(destination.footsteps, i, time);
        // At another frame rate a foot is flat a little earlier or later. Neither of these keys may be lost.
        // One that swings to a former footstep goes there on its own way.
        const int touchDown = landing > time ? landing : GetTouchDown(destination.footsteps, i, time);
        ReplaceKeysFromTime(destination.legs[i].keys, source.legs[i].keys, landing, touchDown);
    }
    for (int i = 0; i < destination.armCount; ++i) replace(destination.arms[i].keys, source.arms[i].keys);
    ForEachBodyList(destination, source, source, replace);
}

// The last key that holds the hand while the rig walks on footsteps that have motion; -1: none does from that
// time on.
int GetEndOfHold(const FootprintTrack& footsteps, const LimbKeyList& arm, int time) {
    int formerEnd = -1, end = -1;
    for (int i = 0; i < footsteps.count; ++i)
        if (footsteps.activeSteps.Test(i)) formerEnd = std::max(formerEnd, footsteps.EntryOf(i).End());
    for (int k = 0; k < int(arm.records.size()); ++k) {
        const int keyed = arm.track->keys[k].time;
        if (keyed >= time && keyed <= formerEnd && arm.records[k].ikBlend > 0) end = keyed;
    }
    return end;
}

// The arms go over from where they were into their new swing. Hands hold on first for as long as they were
// keyed to.
template <typename KeepOwn>
void BeginWithFormerArms(SkeletonRecord& former, SkeletonRecord& next, const KeepOwn& keepOwn, int time) {
    EvaluatePosture(former, time, 1);
    for (int i = 0; i < former.armCount; ++i) {
        const LimbRecord& arm = former.arms[i];
        LimbKeyList& keys = next.arms[i].keys;
        if (const int end = GetEndOfHold(former.footsteps, arm.keys, time); end >= 0) {
            LimbKeyList kept;
            kept.Assign(arm.keys);
            ReplaceKeysFromTime(kept, keys, end + 1, end + 1);
            keys.Assign(kept);
            keepOwn(keys, arm.keys, end + 1);
            continue;
        }
        if (!arm.keys.records.empty() && arm.keys.track->keys[0].time < time &&
            keys.track->HasKeyAtTime(time)) {
            LimbKeyRecord pose = arm.current;
            FreeLimbKey(pose);
            keys.records.Edit(keys.track->FindKeyAtOrBeforeTime(time)) = pose;
        }
        keepOwn(keys, arm.keys, time);
    }
}

// A foot that no footstep awaited was keyed as far as it went. It goes on from there to the new one.
void KeepUnfinishedSwings(SkeletonRecord& record, int formerEnd) {
    const FootprintTrack& footsteps = record.footsteps;
    for (int side = 0; side < 2; ++side) {
        const SharedList<Key>& keys = record.legs[side].keys.track->keys;
        for (int k = 0; k < int(keys.size()); ++k) {
            if (footsteps.GetPhaseAt(side, keys[k].time) < InAir) continue;
            int liftOff = 0, touchDown = 0, previous = 0, next = 0;
            footsteps.GetSurroundingSteps(side, keys[k].time, &liftOff, &touchDown, &previous, &next);
            const bool isOwn = keys[k].posedBy == PosedBy::Animator && !footsteps.activeSteps.Test(next);
            if (isOwn || (keys[k].time <= formerEnd && touchDown > formerEnd))
                StoreLegKeyOnFootsteps(record, side, k);
        }
    }
}

// A foot that was in the air at the end may now stand there until the other one goes on.
void ForgetSwingsOfStandingFeet(SkeletonRecord& record) {
    for (int side = 0; side < 2; ++side) {
        LimbKeyList& keys = record.legs[side].keys;
        const FootprintTrack& footsteps = record.footsteps;
        if (footsteps.sideLists[side].empty()) continue;
        const auto stands = [&](int k) {
            return footsteps.GetPhaseAt(side, keys.track->keys[k].time) < InAir;
        };
        for (int k = int(keys.records.size()) - 1; k > 0; --k) {
            if (keys.records[k].footstepPhase != InAir || !stands(k) ||
                keys.track->keys[k].posedBy == PosedBy::Animator)
                continue;
            const bool wasLifted = keys.records[k - 1].footstepPhase == LiftOff &&
                                   footsteps.GetPhaseAt(side, keys.track->keys[k - 1].time) != LiftOff &&
                                   keys.track->keys[k - 1].posedBy != PosedBy::Animator;
            keys.DeleteKey(k);
            if (wasLifted && k > 1) keys.DeleteKey(--k);
        }
    }
}

// Whether the animator poses the body freely between footsteps after a time.
bool HasPosesBehind(const SkeletonRecord& record, int time) {
    return std::ranges::any_of(record.verticalKeys.track->keys, [&](const Key& key) {
        return key.time > time && record.footsteps.IsInFreeFormPeriod(key.time);
    });
}

}  // namespace

void RebuildMotionFromFootsteps(SkeletonRecord& record, SkeletonRecord& scratch, int time, KeptPoses kept) {
    FootprintTrack& footsteps = record.footsteps;
    footsteps.StoreEndTime(record);
    // A figure that was posed freely until now gets all of its motion from the footsteps.
    const bool hadMotion = footsteps.activeSteps.AnySet();
    const FormerWalk walk(record);
    scratch.footsteps.CopyFrom(footsteps);
    ClearAllKeyLists(scratch);
    GenerateFootstepAnimation(scratch);

    const auto keepOwn = [&](auto& next, const auto& keys, int from) {
        const FootstepChangeRange range{.start = from, .end = INT_MAX, .active = 1};
        if (hadMotion) KeepOwnKeys(next, keys, walk, {range, footsteps});
    };
    // What the animator poses freely between footsteps stays.
    const FootstepChangeRange range{.start = time, .end = INT_MAX, .active = 1};
    const auto keepPosed = [&](auto& next, const auto& keys) {
        std::decay_t<decltype(next)> merged;
        MergeKeys(merged, keys, next, {range, footsteps});
        next.Assign(merged);
    };
    const auto keepPoses = [&](auto& next, const auto& keys) {
        keepPosed(next, keys);
        KeepLandings(next, keys, {range, footsteps});
    };
    if ((hadMotion || kept == KeptPoses::All) && HasPosesBehind(record, time)) {
        for (int i = 0; i < 2; ++i) keepPosed(scratch.legs[i].keys, record.legs[i].keys);
        keepPosed(scratch.horizontalKeys, record.horizontalKeys);
        keepPosed(scratch.verticalKeys, record.verticalKeys);
        ForEachMovingList(scratch, record, record, keepPoses);
        for (int i = 0; i < record.armCount; ++i) keepPoses(scratch.arms[i].keys, record.arms[i].keys);
    }
    ForEachMovingList(scratch, record, record,
                      [&](auto& next, const auto& keys) { keepOwn(next, keys, time); });
    for (int i = 0; i < 2 && hadMotion; ++i)
        KeepOwnLegKeys(scratch.legs[i].keys, record.legs[i].keys, {range, footsteps}, i);
    KeepAppendages(scratch, record);
    BeginWithFormerArms(record, scratch, keepOwn, time);
    ForgetSwingsOfStandingFeet(record);
    ReplaceMotionFromTime(record, scratch, time);
    footsteps.Rebuild();
    UpdateKeyFootstepPhases(record);  // the foot may stand longer than it did when they were set
    KeepUnfinishedSwings(record, time);
    BuildAirbornePeriods(record);
    int first = footsteps.count;
    for (int side = 0; side < 2; ++side) {
        int slot = 0, step = 0, support = 0;
        footsteps.FindSegmentAt(time, side, &slot, &step, &support);
        first = std::min(first, step);
    }
    footsteps.activeSteps.SetAll();
    if (!footsteps.IsInFreeFormPeriod(time - KavGetTicksPerFrame()))  // nobody walked there
        GoOnFromRecording(record, time);
    const KeyTrack& path = *record.horizontalKeys.track;
    if (!IsKeyedFrameByFrame(path, path.FindKeyAtOrBeforeTime(time))) RefitComKeysToFootsteps(record);
    JoinBesidePoses(record.horizontalKeys, footsteps, time, INT_MAX);
    UpdateFootstepMotion(record, first, footsteps.count - 1);
    RenewLostSwings(record);
    RefreshEulerParts(record, {time});
    StandStillBesideFreeForm(record, time);
    BuildAirbornePeriods(record);
    AdaptMotionToFootsteps(record, 0, footsteps.GetEndTime());
    LiftSwingingFeet(record, 0, footsteps.GetEndTime(), Swings::Edited);
}

}  // namespace kavel
