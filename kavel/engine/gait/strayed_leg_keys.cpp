/*
 * Sorts out leg keys that were moved in time onto or past the keys of footsteps. A moved key
 * strays when it leaves its footstep, or when it belongs to the air and comes between keys of one
 * footstep. One entry point works on a single leg: it puts back landings and lift-offs, shifts
 * poses out of their way, and lets a key that was covered win over the moved one. The other takes
 * the strayed keys out of both legs and sets them again with the pose that the remaining keys give
 * at their times.
 */
#include "kavel/engine/gait/strayed_leg_keys.h"

#include <algorithm>
#include <vector>

#include "kavel/engine/gait/footstep_leg_keys.h"
#include "kavel/engine/gait/key_setting.h"
#include "kavel/engine/gait/leg_key_timing.h"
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

bool IsOnFootstep(const Key& key) {
    return key.footstepPeriodKind == OnFootstep;
}

bool IsInAir(const LimbKeyRecord& key) {
    return key.footstepPhase == InAir && !IsHeld(key);
}

// Whether a time lies between keys of one footstep.
bool IsStanding(const SharedList<Key>& keys, int time) {
    // The whole list is searched for the nearest neighbours, so its order doesn't matter. With
    // keys of footstep 3 at 100 and 160, a time of 130 is standing; between 160 and a key of
    // footstep 4 at 200 it is not. A key at the time itself doesn't count, as it may be the one in
    // question.
    const Key *last = nullptr, *next = nullptr;
    for (const Key& key : keys) {
        if (!IsOnFootstep(key) || key.time == time) continue;
        if (key.time < time && (!last || key.time > last->time)) last = &key;
        if (key.time > time && (!next || key.time < next->time)) next = &key;
    }
    return last && next && last->footstepIndex == next->footstepIndex;
}

bool IsEdge(const Key& key) {
    return IsOnFootstep(key) && (key.footstepFraction <= 0 || key.footstepFraction >= 1);
}

// A key of a footstep that passed all that came before or behind it there, or one of another footstep. Keys
// that were moved as well are no measure: all of them may be turned round.
bool HasLeftItsFootstep(const SharedList<Key>& keys, const Key& key) {
    // The two has-flags are needed because isBefore and isBehind stay true when there is nothing
    // to compare with. If a key of fraction 0.5 lies between unmoved ones of 0 at 100 and 1 at
    // 160, it has left at 165 but not at 150. To reach the same time counts as passing.
    bool hasBefore = false, hasBehind = false, isBefore = true, isBehind = true;
    for (const Key& other : keys) {
        if (!IsOnFootstep(other) || IsMovedInTime(other)) continue;
        if (other.footstepIndex != key.footstepIndex) {
            if (other.footstepIndex < key.footstepIndex ? other.time >= key.time : other.time <= key.time)
                return true;
        } else if (other.footstepFraction < key.footstepFraction) {
            hasBefore = true;
            isBefore &= other.time >= key.time;
        } else if (other.footstepFraction > key.footstepFraction) {
            hasBehind = true;
            isBehind &= other.time <= key.time;
        }
    }
    return (hasBefore && isBefore) || (hasBehind && isBehind);
}

bool IsStrayed(const LimbKeyList& list, int k) {
    const SharedList<Key>& keys = list.track->keys;
    if (!IsMovedInTime(keys[k])) return false;
    if (IsInAir(list.records[k])) return IsStanding(keys, keys[k].time);
    return IsOnFootstep(keys[k]) && HasLeftItsFootstep(keys, keys[k]);
}

// The foot still comes down, or is lifted, when it did.
void LeaveEdgesOfFootsteps(LimbKeyList& list) {
    const SharedList<Key>& keys = list.track->keys;
    // The count is taken first, so that the keys appended below aren't visited themselves.
    for (int k = 0, count = int(keys.size()); k < count; ++k) {
        if (!IsEdge(keys[k]) || !IsStrayed(list, k)) continue;
        Key edge = keys[k];
        // For a period from 100 with a length of 60 this gives 100 for the landing and 160 for the
        // lift-off. The time comes from the stored period, as the key's own time is the moved one.
        edge.time = edge.footstepPeriodStart + (edge.footstepFraction <= 0 ? 0 : edge.footstepPeriodLength);
        const auto isThere = [&edge](const Key& key) { return key.time == edge.time && !IsMovedInTime(key); };
        if (std::ranges::any_of(keys, isThere)) continue;
        std::fill_n(edge.linkTimes, kMaxLinkTracks, edge.time);
        edge.selected = false;
        edge.linkSelected.ClearAll();
        const LimbKeyRecord pose = list.records[k];
        // Records and keys are paired by index, so both lists have to grow together.
        list.records.push_back(pose);
        list.track->keys.push_back(edge);
    }
}

// A landing or lift-off that comes to the time of a pose in its swing leaves that its part of the swing.
void MakeRoomForPoses(LimbKeyList& list) {
    const SharedList<Key>& keys = list.track->keys;
    for (int k = 0; k < int(keys.size()); ++k) {
        const Key& edge = keys[k];
        if (!IsEdge(edge) || !IsMovedInTime(edge) || IsStrayed(list, k)) continue;
        const bool lands = edge.footstepFraction <= 0;
        for (int i = 0; i < int(keys.size()); ++i) {
            const Key& pose = keys[i];
            const int start = pose.footstepPeriodStart, end = start + pose.footstepPeriodLength;
            const bool isOfSwing = pose.footstepPeriodKind == AfterFootstep &&
                                   pose.footstepIndex == edge.footstepIndex - (lands ? 1 : 0);
            if (pose.time != edge.time || !isOfSwing || IsMovedInTime(pose)) continue;
            const Interval swing = lands ? Interval(start, edge.time) : Interval(edge.time, end);
            // The pose keeps its fraction of a swing that has become shorter. In a swing from 100
            // to 140 with a pose of fraction 0.5 at 120, a landing moved to 120 leaves 100 to 120,
            // and the pose goes to 110. A lift-off moved to 120 sends it to 130.
            const double part = pose.footstepFraction * double(swing.End() - swing.Start());
            list.track->SetKeyTime(i, swing.Start() + int(part + 0.5));
        }
    }
}

// As the keys around its time have it.
void KeyFootBetweenKeys(SkeletonRecord& record, int side, int time) {
    LimbRecord& leg = record.legs[side];
    LimbKeyList& list = leg.keys;
    const int part = GetLimbPartId(record, leg);
    // This is asked before the key is set, and decides both the IK values and the phase that the
    // key gets. In the air the foot mustn't keep the hold that the evaluated posture may have
    // given it.
    const bool stands = IsStanding(list.track->keys, time);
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
    LimbKeyList& list = GetLimbRecordOfPart(record, part)->keys;
    // The order matters: the edges put back here may be the very keys that the loop finds under
    // moved ones, and poses that get room no longer share a time with a moved edge.
    LeaveEdgesOfFootsteps(list);
    MakeRoomForPoses(list);
    const SharedList<Key>& keys = list.track->keys;
    const int count = int(keys.size());
    for (int k = 0; k < count; ++k) {
        if (!IsMovedInTime(keys[k])) continue;
        for (int under = 0; under < count; ++under) {
            if (keys[under].time != keys[k].time || IsMovedInTime(keys[under])) continue;
            // A pose in the air gives way to any unmoved footstep key at its time. Other moved
            // keys give way only if they have strayed; else they stay as they are.
            const bool isLanding = IsInAir(list.records[k]) && IsOnFootstep(keys[under]);
            if (!isLanding && !IsStrayed(list, k)) continue;
            const LimbKeyRecord pose = list.records[under];
            Key key = keys[under];
            // The moved key becomes a copy of the one under it but keeps its own selection, so
            // what was selected before still is.
            key.selected = keys[k].selected;
            key.linkSelected = keys[k].linkSelected;
            list.records.Edit(k) = pose;
            list.track->keys.Edit(k) = key;
            break;
        }
    }
}

void AdaptStrayedLegKeys(SkeletonRecord& record) {
    for (int side = 0; side < 2; ++side) {
        LimbRecord& leg = record.legs[side];
        LimbKeyList& list = leg.keys;
        if (HasLimbIKObjectMatrix(leg)) continue;
        // The strayed keys are copied before any is deleted, because a deletion shifts the indices
        // and changes what the others are compared with. All of them are gone before the first is
        // set again, so none shapes the posture of another from its old pose.
        std::vector<Key> strayed;
        for (int k = 0; k < int(list.records.size()); ++k)
            if (IsStrayed(list, k)) strayed.push_back(list.track->keys[k]);
        for (const Key& key : strayed) list.DeleteKey(list.track->FindKeyAtOrBeforeTime(key.time));
        for (const Key& key : strayed) {
            KeyFootBetweenKeys(record, side, key.time);
            Key& adapted = list.track->keys.Edit(list.track->FindKeyAtOrBeforeTime(key.time));
            // Only the key's entry in the track is put back. The pose in the record stays the one
            // just evaluated, and the timing on footsteps is then recorded anew.
            adapted = key;  // it is still selected
            RecordLegKeyTiming(record.footsteps, side, adapted, list.track->GetLastKeyTime());
        }
    }
}

}  // namespace kavel
