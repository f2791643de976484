#include "kavel/engine/editing/motion_ranges.h"

#include <algorithm>

#include "kavel/engine/editing/changed_keys.h"
#include "kavel/engine/editing/footstep_update.h"
#include "kavel/engine/editing/renewal/merged_keys.h"
#include "kavel/engine/editing/renewal/paired_key_lists.h"
#include "kavel/engine/gait/body/footstep_com_keys.h"
#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/gait/footstep_keys.h"
#include "kavel/engine/gait/footstep_times.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/gait/legs/leg_generation.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/posture/limbs/hand_foot_pose.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/engine/structure/limb_key_splicing.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/engine/structure/part_keys.h"
#include "kavel/engine/structure/work_records.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// From the body's place in one motion to that in the other.
Point GetOffsetBetween(SkeletonRecord& from, int fromTime, SkeletonRecord& to, int toTime) {
    EvaluateComTracks(from, fromTime);
    const Point start = Vec(from.comMatrix.origin);
    EvaluateComTracks(to, toTime);
    return to.comMatrix.origin - start;
}

// Where a foot has lost the footstep on which it began, it would stand on its next one from the start, and
// the body would bend down to that. One that comes down a moment later stands all the time.
void BeginWithFeetInAir(SkeletonRecord& record) {
    const int start = record.footsteps.GetStartTime();
    for (int side = 0; side < 2; ++side) {
        LimbRecord& leg = record.legs[side];
        const bool stands = LandsAMomentLater(record.footsteps, side);
        while (stands && leg.keys.records.size() > 1 && leg.keys.records[0].footstepPhase == InAir)
            leg.keys.DeleteKey(0);
        if (stands || leg.keys.records.empty() || leg.keys.track->keys[0].time <= start) continue;
        EvaluateLegsAndComHeight(record, start, FootHold::AsKeyed);
        SetDefaultLegPose(leg);
        ResetFootRelativeRotation(leg);
        leg.current.footstepPhase = InAir;
        FreeLimbKey(leg.current);
        leg.keys.InsertKeyAtTime(leg.current, start);
        if (!record.footsteps.sideLists[side].empty()) StoreLegKeyOnFootsteps(record, side, 0);
    }
}

// A foot that stood on a footstep which isn't there any more would be held beside its way.
void SwingPastLostFootsteps(SkeletonRecord& record) {
    for (int side = 0; side < 2; ++side) {
        LimbKeyList& keys = record.legs[side].keys;
        for (int k = int(keys.records.size()) - 1; k >= 0 && keys.records.size() > 1; --k) {
            const int time = keys.track->keys[k].time;
            if (keys.records[k].footstepPhase < InAir && record.footsteps.GetPhaseAt(side, time) == InAir &&
                !record.footsteps.IsInFreeFormPeriod(time))
                keys.DeleteKey(k);
        }
    }
}

// Keys may hold a foot beside footsteps, as that of somebody who falls or sits there: visit(side, key).
template <typename Visit>
void ForHeldFeet(const SkeletonRecord& record, int from, int to, const Visit& visit) {
    for (int side = 0; side < 2; ++side) {
        const LimbRecord& leg = record.legs[side];
        for (int k = 0; k < int(leg.keys.records.size()); ++k) {
            const int time = leg.keys.track->keys[k].time;
            const LimbKeyRecord& key = leg.keys.records[k];
            if (from <= time && time <= to && record.footsteps.IsInFreeFormPeriod(time) && IsHeld(key) &&
                !IsHeldByIKObject(leg, key))
                visit(side, k);
        }
    }
}

// Such feet are filed by the footsteps around them. Where other ones come next they stay where they are.
void KeepHeldFeet(SkeletonRecord& record, int until) {
    ForHeldFeet(record, 0, until - 1,
                [&](int side, int k) { StoreEditedLimbKey(record, record.legs[side], k); });
}

// The key that next has the foot on the ground behind another one; -1: none.
int FindNextOnGround(const LimbKeyList& keys, int k) {
    for (; k < int(keys.records.size()); ++k)
        if (keys.records[k].footstepPhase < InAir) return k;
    return -1;
}

// Copied ones stay beside the body as in the source, and as high as there over the footstep that they come
// to.
void HoldCopiedFeet(SkeletonRecord& record, SkeletonRecord& source, int from) {
    ForHeldFeet(record, from, from + source.footsteps.GetEndTime(), [&](int side, int k) {
        LimbRecord& leg = record.legs[side];
        const LimbKeyList& copied = source.legs[side].keys;
        const int time = leg.keys.track->keys[k].time;
        if (!copied.track->HasKeyAtTime(time - from)) return;
        const int same = copied.track->FindKeyAtOrBeforeTime(time - from);
        Vec way = GetOffsetBetween(source, time - from, record, time);
        const int landing = FindNextOnGround(leg.keys, k), was = FindNextOnGround(copied, same);
        way.y = landing < 0 || was < 0
                    ? 0
                    : leg.keys.records[landing].firstPivot.y - copied.records[was].firstPivot.y;
        leg.keys.records.Edit(k).firstPivot = copied.records[same].firstPivot + way;
        StoreEditedLimbKey(record, leg, k);
        AdaptLegKeyToFootsteps(record, side, k);
    });
}

// Who landed on both feet may land on one of them now, and has no key there: he would fly on. He is as high
// as between the keys beside it, and at the end as high as before.
void KeyLostLandings(SkeletonRecord& record) {
    VerticalKeyList& keys = record.verticalKeys;
    const KeyTrack former = *keys.track;
    if (!SetVerticalKeysAtStepBoundaries(record)) return;
    const int last = int(keys.records.size()) - 1;
    for (int k = 1; k <= last; ++k)
        if (!former.HasKeyAtTime(keys.track->keys[k].time))
            for (const auto height : {&VerticalKeyRecord::heightFraction, &VerticalKeyRecord::legFraction})
                keys.records.Edit(k).*height =
                    std::max(keys.records[k - 1].*height, keys.records[k < last ? k + 1 : k - 1].*height);
}

// Copies bring the keys of strides that began before them. Where the motion begins now, the body sets off on
// its path like any other: it would do so within a frame.
void KeyPlaceAtStart(SkeletonRecord& record) {
    HorizontalKeyList& list = record.horizontalKeys;
    const int start = record.footsteps.GetStartTime();
    if (!list.records.empty() && list.track->keys.front().time > start)
        list.InsertKeyAtTime(list.records.front(), start);
}

// The keys follow footsteps that were put in place of others between two times.
void FitKeysToNewFootsteps(SkeletonRecord& record, int from, int to) {
    FootprintTrack& footsteps = record.footsteps;
    footsteps.StoreEndTime(record);
    footsteps.Rebuild();
    DeleteInvalidKeys(record);
    RebuildFootstepMatrices(footsteps);
    footsteps.activeSteps.SetAll();
    SwingPastLostFootsteps(record);
    KeyLostLandings(record);
    UpdateKeyFootstepPhases(record);  // copied keys know what the feet did where they come from
    KeepHeldFeet(record, from);
    BeginWithFeetInAir(record);
    KeyPlaceAtStart(record);
    JoinBesidePath(record.horizontalKeys, from, to);
    UpdateFootstepMotion(record);
    RenewLostSwings(record);
    RefreshEulerParts(record, {from, INT_MAX, true});
}

// As the last one ends the body is on its way to the next footstep, which isn't copied. On a path that ends
// there it would wait for the foot to leave.
void GoOnToEnd(const SkeletonRecord& from, SkeletonRecord& to, int start) {
    HorizontalKeyList& path = to.horizontalKeys;
    const SharedList<Key>& keys = path.track->keys;
    const int end = to.footsteps.GetEndTime();
    if (path.records.empty() || keys.back().time >= end) return;
    HorizontalKeyRecord key = path.records.back();
    key.position = GetHorizontalPositionAtTime(from.horizontalKeys, start + end);
    path.InsertKeyAtTime(key, end);
    BuildFootstepMotionInScratch(to);
    const int landing = to.footsteps.EntryOf(to.footsteps.count - 1).start;
    for (int k = path.track->FindKeyAfterTime(landing); k < int(keys.size()); ++k)
        StoreHorizontalKeyPolar(path.records.Edit(k), keys[k].time, to.scratch->horizontalKeys,
                                GetLegLength(to), to.scratch->turnKeys);
    // Ahead of the foot it is as high as it was, too.
    UpdateVerticalKeyHeights(to, to.verticalKeys.track->FindKeyAfterTime(landing));
}

}  // namespace

void ExtractMotionRange(const SkeletonRecord& source, SkeletonRecord& destination, int a, int b) {
    int from = a, to = b, starts[2], ends[2];
    if (!source.freeForm) {
        const FootprintTrack& footsteps = source.footsteps;
        a = std::max(a, 0);
        b = std::min(b, footsteps.count - 1);
        if (a > b) return;
        footsteps.ExtractRange(destination.footsteps, a, b, starts, ends);
        from = footsteps.EntryOf(a).start;
        to = GetLatestEnd(footsteps, a, b);
    }
    const auto extract = [from, to](auto& list, const auto& keys) { list.ExtractKeys(keys, from, to); };
    extract(destination.horizontalKeys, source.horizontalKeys);
    extract(destination.verticalKeys, source.verticalKeys);
    ForEachBodyList(destination, source, source, extract);
    for (int i = 0; i < source.legCount; ++i) {
        const LimbKeyList& keys = source.legs[i].keys;
        if (source.freeForm) {
            extract(destination.legs[i].keys, keys);
            continue;
        }
        // A foot without copied footsteps takes none of its keys on the ground along.
        const bool stands = !destination.footsteps.sideLists[i].empty();
        ExtractLimbKeysInRange(keys, destination.legs[i].keys, from, stands ? starts[i] : ends[i] + 1,
                               ends[i]);
    }
    for (int i = 0; i < source.armCount; ++i) extract(destination.arms[i].keys, source.arms[i].keys);
}

void CopyFootsteps(const SkeletonRecord& from, SkeletonRecord& to, int first, int last) {
    CopyStructureAndPosture(to, from, true);
    to.freeForm = to.footsteps.allFreeForm = 0;
    ExtractMotionRange(from, to, first, last);
    to.footsteps.activeSteps.SetAll();
    for (int i = 0; i < to.footsteps.count; ++i)
        if (!from.footsteps.activeSteps.Test(first + i)) to.footsteps.activeSteps.Clear(i);
    to.footsteps.StoreEndTime(to);
    GoOnToEnd(from, to, from.footsteps.EntryOf(first).start);
}

// The heights of a flight lead to where it lands now: the body would drop there in a frame, or jump up.
static void LeadFlightTo(VerticalKeyList& list, int landing, const VerticalKeyRecord& former) {
    if (landing < 1 || landing >= int(list.records.size()) || IsInFlight(former)) return;
    int liftOff = landing - 1;
    while (liftOff > 0 && IsInFlight(list.records[liftOff])) --liftOff;
    const SharedList<Key>& keys = list.track->keys;
    const float duration = float(keys[landing].time - keys[liftOff].time);
    for (const auto height :
         {&VerticalKeyRecord::comHeight, &VerticalKeyRecord::height, &VerticalKeyRecord::legFraction}) {
        const float way = list.records[landing].*height - former.*height;
        for (int k = liftOff + 1; k < landing; ++k)
            list.records.Edit(k).*height += way * float(keys[k].time - keys[liftOff].time) / duration;
    }
}

// An animator's poses on one side of the seam stay, and arms have time to go over into the gait on the other
// side, or out of it: they would fall, or fly up, in a frame.
static void GoOverSeam(LimbKeyList& arm, int seam) {
    const SharedList<Key>& keys = arm.track->keys;
    const auto isPose = [&](int k) { return keys[k].posedBy == PosedBy::Animator; };
    const auto isGaitBeside = [&](int k, int pose) {
        return !isPose(k) && std::abs(keys[k].time - keys[pose].time) <= kLeadOver;
    };
    if (seam < 1 || seam >= int(keys.size())) return;
    if (isPose(seam)) {
        for (int k = seam - 1; k > 0 && isGaitBeside(k, seam); --k)
            if (arm.DeleteKeyLinks(k, keys[seam].linkTracks)) --seam;
    } else if (isPose(seam - 1)) {
        for (int k = seam; k + 1 < int(keys.size()) && isGaitBeside(k, seam - 1);)
            if (!arm.DeleteKeyLinks(k, keys[seam - 1].linkTracks)) ++k;
        // Without another key to go on to, it comes later.
        if (seam + 1 == int(keys.size()) && isGaitBeside(seam, seam - 1))
            arm.track->SetKeyTime(seam, keys[seam - 1].time + kLeadOver);
    }
}

bool InsertMotionAtFootstep(SkeletonRecord& source, SkeletonRecord& destination, int footstep) {
    if (footstep < 0 || footstep >= destination.footsteps.count) return false;
    FootprintTrack footsteps;
    int starts[2];
    if (!source.footsteps.SpliceRange(destination.footsteps, footstep, footsteps, starts)) return false;
    const int time = std::min(destination.footsteps.EntryOf(footstep).start, destination.motionEndFrame);
    const Point offset = GetOffsetBetween(source, 0, destination, time);
    destination.footsteps.CopyFrom(footsteps);

    // Both motions have a key where they are joined. A former one less than a frame before it, as it is after
    // footsteps that were made at another frame rate, would make the part jump in that frame. Without a key
    // there it stays: it may be the one that lets a foot go.
    const auto makeRoom = [time](auto& list, const auto& inserted) {
        if (inserted.records.empty()) return;
        const int joint = time + inserted.track->keys[0].time;
        const auto isNear = [time, joint](const Key& key) {
            return key.time < time && joint - key.time < GetTicksPerFrame();
        };
        for (int k = list.track->FindKeyAtOrAfterTime(time) - 1; k > 0 && isNear(list.track->keys[k]); --k)
            list.DeleteKey(k);
    };
    makeRoom(destination.horizontalKeys, source.horizontalKeys);
    makeRoom(destination.verticalKeys, source.verticalKeys);
    ForEachBodyList(destination, source, destination, makeRoom);
    for (int i = 0; i < source.legCount; ++i) makeRoom(destination.legs[i].keys, source.legs[i].keys);
    for (int i = 0; i < source.armCount; ++i) makeRoom(destination.arms[i].keys, source.arms[i].keys);

    const auto insert = [time](auto& list, const auto& keys) { list.InsertKeysAt(keys, time); };
    InsertHorizontalKeysAt(source.horizontalKeys, destination.horizontalKeys, time, offset);
    const VerticalKeyList heights = destination.verticalKeys;
    InsertVerticalKeysAt(source.verticalKeys, destination.verticalKeys, time);
    const bool isFlight = !destination.footsteps.IsInFreeFormPeriod(time - GetTicksPerFrame());
    if (isFlight && heights.track->HasKeyAtTime(time)) {
        const int landing = destination.verticalKeys.track->FindKeyAtOrBeforeTime(time);
        LeadFlightTo(destination.verticalKeys, landing,
                     heights.records[heights.track->FindKeyAtOrBeforeTime(time)]);
    }
    ForEachBodyList(destination, source, destination, insert);
    for (int i = 0; i < source.legCount; ++i)
        SpliceLimbKeysAt(source.legs[i].keys, destination.legs[i].keys, time);
    for (int i = 0; i < source.armCount; ++i) {
        LimbKeyList& arm = destination.arms[i].keys;
        GoOverSeam(arm, arm.InsertKeysAt(source.arms[i].keys, time));
    }

    FitKeysToNewFootsteps(destination, time, time + source.footsteps.GetEndTime());
    HoldCopiedFeet(destination, source, time);
    EvaluatePosture(destination, time);
    return true;
}

void AppendMotion(SkeletonRecord& first, SkeletonRecord& second, SkeletonRecord& out) {
    SkeletonRecord& joined = GetWorkRecord(WorkRecord::MotionJoining);
    CopyFigureWithMotion(joined, first);
    const Point offset = GetOffsetBetween(second, 0, first, first.motionEndFrame);

    const auto append = [](auto& list, const auto& keys) { list.AppendKeys(keys); };
    AppendHorizontalKeys(joined.horizontalKeys, second.horizontalKeys, offset);
    append(joined.verticalKeys, second.verticalKeys);
    ForEachBodyList(joined, second, first, append);
    for (int i = 0; i < second.legCount; ++i)
        AppendLimbKeysShifted(joined.legs[i].keys, second.legs[i].keys, offset);
    for (int i = 0; i < second.armCount; ++i) append(joined.arms[i].keys, second.arms[i].keys);

    CopyFigureWithMotion(out, joined);
}

}  // namespace kavel
