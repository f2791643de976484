/*
 * Deals with leg keys that were moved in time to where their foot does something else than in
 * their pose. One entry point puts back keys at the edges of footsteps, and gives a strayed key
 * the pose of an unmoved key at the same time. The other takes the strayed keys out, lets the
 * remaining ones and the footsteps settle, and then keys the foot again at those times from the
 * motion that results. Both work on the footsteps that FindStepsOfMovedKeys returns, and stop
 * where it returns none.
 */
#include "kavel/engine/gait/legs/strayed_leg_keys.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "kavel/engine/gait/key_setting.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/gait/legs/leg_generation.h"
#include "kavel/engine/gait/legs/leg_key_timing.h"
#include "kavel/engine/keys/footstep_periods.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/base/interval.h"

namespace kavel {
namespace {

// Moved to where the foot doesn't do what it does in that key.
bool IsStrayed(const LimbKeyList& list, int k, const StepList& steps) {
    const Key& key = list.track->keys[k];
    if (!IsMovedInTime(key)) return false;
    // A key off the footsteps strays only if its foot is free in the air and would now have to
    // stand or leave.
    if (key.footstepPeriodKind != OnFootstep)
        return list.records[k].footstepPhase == InAir && !IsHeld(list.records[k]) &&
               StandsOrLeavesAt(steps, key.time);
    if (key.footstepIndex < 0 || key.footstepIndex >= int(steps.size())) return false;
    const StepEntry& step = steps[key.footstepIndex];
    // An edge key strays as soon as it is off its edge: with a footstep from 100 to 200, a landing
    // key at 101 does.
    if (IsFootstepEdge(key)) return key.time != (key.footstepFraction <= 0 ? step.start : step.End());
    // A key within the footstep already strays on the edges: at 100 and 200, but not from 101 to
    // 199.
    return key.time <= step.start || key.time >= step.End();
}

// The foot still comes down, or is lifted, when it did.
void LeaveEdgesOfFootsteps(LimbKeyList& list, const StepList& steps) {
    const SharedList<Key>& keys = list.track->keys;
    // The count is taken before the loop, so the copies added at the end aren't visited
    // themselves.
    for (int k = 0, count = int(keys.size()); k < count; ++k) {
        if (!IsFootstepEdge(keys[k]) || !IsStrayed(list, k, steps)) continue;
        Key edge = keys[k];
        edge.time = GetFormerTime(edge);
        const auto isThere = [&edge](const Key& key) { return key.time == edge.time && !IsMovedInTime(key); };
        // An unmoved key that is already there does the same, and a second one isn't added.
        if (std::ranges::any_of(keys, isThere)) continue;
        std::fill_n(edge.linkTimes, kMaxLinkTracks, edge.time);
        // The selection stays with the key that was moved.
        edge.selected = false;
        edge.linkSelected.ClearAll();
        const LimbKeyRecord pose = list.records[k];
        // Pose and key are added in pairs, because both lists share one index. They go to the end
        // and not to their place in time, so the order of the list isn't that of time here.
        list.records.push_back(pose);
        list.track->keys.push_back(edge);
    }
}

// A landing or lift-off that comes to the time of a pose in its swing leaves that its part of the swing.
void MakeRoomForPoses(LimbKeyList& list, const StepList& steps) {
    const SharedList<Key>& keys = list.track->keys;
    for (int i = 0; i < int(keys.size()); ++i) {
        const Key& pose = keys[i];
        const int last = pose.footstepIndex, next = last + 1;
        if (pose.footstepPeriodKind != AfterFootstep || IsMovedInTime(pose) || next >= int(steps.size()))
            continue;
        const Interval swing(steps[last].End(), steps[next].start);
        // Only poses that now coincide with an end of their swing have to give way.
        if (pose.time != swing.Start() && pose.time != swing.End()) continue;
        // The recorded fraction is applied to the swing as it is now: in one from 100 to 140, a
        // pose at 100 with a fraction of 0.25 goes to 110.
        const double part = pose.footstepFraction * double(swing.End() - swing.Start());
        list.track->SetKeyTime(i, swing.Start() + int(part + 0.5));
    }
}

// As the keys around its time have it.
void KeyFootBetweenKeys(SkeletonRecord& record, int side, int time, bool stands) {
    LimbRecord& leg = record.legs[side];
    LimbKeyList& list = leg.keys;
    const int part = GetLimbPartId(record, leg);
    // The motion at that time becomes the leg's current pose, which is then keyed. What holds the
    // foot has to be cleared in between, or a key in the air would keep it.
    EvaluatePosture(record, time, 1);
    if (!stands) leg.current.ikBlend = 0, leg.current.ikSpace = leg.current.ikJoinedPivot = 0;
    SetPartKeyAtTime(record, part, time, SetKeyOnly, GetPartAllLinkTracksMask(record, part));
    const int k = list.track->FindKeyAtOrBeforeTime(time);
    list.records.Edit(k).footstepPhase = stands ? OnGround : InAir;
    StoreLegKeyOnFootsteps(record, side, k);
}

}  // namespace

void KeepKeysUnderStrayedOnes(SkeletonRecord& record, int part) {
    if (record.freeForm || record.layerBelow || !IsLegGroupPartId(part)) return;
    LimbRecord& leg = *GetLimbRecordOfPart(record, part);
    LimbKeyList& list = leg.keys;
    const std::optional<StepList> steps = FindStepsOfMovedKeys(record, int(&leg - record.legs));
    if (!steps) return;
    // The edges come first: the loop below may find these keys under the strayed ones, and the
    // count is read after they were added.
    LeaveEdgesOfFootsteps(list, *steps);
    MakeRoomForPoses(list, *steps);
    const SharedList<Key>& keys = list.track->keys;
    const int count = int(keys.size());
    for (int k = 0; k < count; ++k) {
        if (!IsStrayed(list, k, *steps)) continue;
        // It looks through the whole list, since the keys just added lie at its end.
        for (int under = 0; under < count; ++under) {
            if (keys[under].time != keys[k].time || IsMovedInTime(keys[under])) continue;
            const LimbKeyRecord pose = list.records[under];
            Key key = keys[under];
            // The pose and timing come from the key underneath, but what was selected stays
            // selected.
            key.selected = keys[k].selected;
            key.linkSelected = keys[k].linkSelected;
            list.records.Edit(k) = pose;
            list.track->keys.Edit(k) = key;
            break;
        }
    }
}

void AdaptStrayedLegKeys(SkeletonRecord& record) {
    // A copy, whose lists are replaced by the steps found for the moved keys. The later steps here
    // compare with these and not with the lists in the record.
    FootprintTrack footsteps = record.footsteps;
    std::vector<Key> strayed[2];
    for (int side = 0; side < 2; ++side) {
        std::optional<StepList> steps = FindStepsOfMovedKeys(record, side);
        if (!steps) return;
        const LimbKeyList& list = record.legs[side].keys;
        // A leg with an IK object matrix gives no strayed keys, but its remaining keys are still
        // retimed below.
        for (int k = 0; k < list.track->GetNumKeys() && !HasLimbIKObjectMatrix(record.legs[side]); ++k)
            if (IsStrayed(list, k, *steps)) strayed[side].push_back(list.track->keys[k]);
        LeaveTimeToSwing(record, side, *steps);
        footsteps.sideLists[side] = *steps;
    }
    bool swings = false;
    for (int side = 0; side < 2; ++side) {
        LimbKeyList& list = record.legs[side].keys;
        for (const Key& key : strayed[side]) {
            // Looked up by time, because each deletion can shift the indices after it.
            list.DeleteKey(list.track->FindKeyAtOrBeforeTime(key.time));
            swings |= !StandsOrLeavesAt(footsteps.sideLists[side], key.time);
        }
        RetimeLegKeysToMovedOnes(record, side, footsteps);
    }
    if (swings) RenewLostSwings(record);  // without poses of its own one has none to give them
    // A loop of its own: the new poses are read from the motion, so first both legs have to be
    // retimed and lost swings renewed.
    for (int side = 0; side < 2; ++side) {
        LimbKeyList& list = record.legs[side].keys;
        for (const Key& key : strayed[side]) {
            KeyFootBetweenKeys(record, side, key.time, StandsOrLeavesAt(footsteps.sideLists[side], key.time));
            // Only the timing and selection are put back; the pose stays the one just keyed. The
            // key therefore still counts as moved, and the loop below records it on the new
            // footsteps.
            list.track->keys.Edit(list.track->FindKeyAtOrBeforeTime(key.time)) = key;  // it is still selected
        }
        for (Key& key : list.track->keys.EditAll())
            if (IsMovedInTime(key) && key.footstepPeriodKind != InFreeFormPeriod)
                RecordLegKeyTiming(footsteps, side, key, list.track->GetLastKeyTime());
    }
}

}  // namespace kavel
