#include "kavel/engine/editing/new_footsteps.h"

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "kavel/engine/editing/footstep_reshaping.h"
#include "kavel/engine/editing/footstep_update.h"
#include "kavel/engine/editing/renewal/continued_motion.h"
#include "kavel/engine/editing/renewal/regenerated_motion.h"
#include "kavel/engine/gait/body/walks_in_air.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/gait/footstep_key_places.h"
#include "kavel/engine/gait/footsteps_from_keys.h"
#include "kavel/engine/gait/generated_angles.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/gait/legs/leg_generation.h"
#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/keyed_footsteps.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/figure_pose.h"
#include "kavel/engine/structure/kept_posture.h"
#include "kavel/engine/structure/limb_key_upkeep.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/engine/structure/part_keys.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

std::array<LimbKeyList, 2> GetLegKeys(const SkeletonRecord& record) {
    std::array<LimbKeyList, 2> keys;
    for (int side = 0; side < 2; ++side) keys[side].Assign(record.legs[side].keys);
    return keys;
}

void KeyPartsAt(SkeletonRecord& record, int time, const BringObjects& bringObjectsTo,
                bool (*isWanted)(SkeletonRecord&, int part)) {
    bringObjectsTo(time);
    EvaluatePosture(record, time);
    RunForwardKinematics(record, true);
    for (int part = -1; NextPartId(record, part);) {
        const KeyTrack* track = GetPartKeyTrack(record, part);
        if (!track || track->keys.empty() || track->HasKeyAtTime(time) || !isWanted(record, part)) continue;
        SetPartKeyAtTime(record, part, time, SetKeyOnly, GetPartAllLinkTracksMask(record, part));
    }
}

// So that every part moves as before up to the time when keys behind it go.
void KeyAllPartsAt(SkeletonRecord& record, int time, const BringObjects& bringObjectsTo) {
    KeyPartsAt(record, time, bringObjectsTo, [](SkeletonRecord&, int) { return true; });
}

// Hands that hold on do so up to the new footsteps, which bring swings of their own.
void KeyHeldHands(SkeletonRecord& record, int time, const BringObjects& bringObjectsTo) {
    const KeptPosture shown(record);
    KeyPartsAt(record, time, bringObjectsTo, [](SkeletonRecord& record, int part) {
        return IsLimbPartId(part) && !IsLegGroupPartId(part) &&
               HoldsPlace(GetLimbRecordOfPart(record, part)->current);
    });
}

// Of the footsteps from a to b, behind which others have motion: it is made anew there and joined to theirs.
NewKeys GenerateBesideActive(SkeletonRecord& record, int a, int b, const BringObjects& bringObjectsTo) {
    const QuaternionsOnly quaternions(record);
    const FootstepSpan span = GetSpanToRenew(record, a, b);
    KeyHeldHands(record, span.start - GetTicksPerFrame(), bringObjectsTo);
    RenewMotion(record, span);
    RenewLostSwings(record);
    return {span.start, span.end};
}

// Footsteps in a row without motion, from the first to the last one.
std::vector<std::pair<int, int>> FindRowsWithoutMotion(const FootprintTrack& track) {
    std::vector<std::pair<int, int>> rows;
    for (int i = 0; i < track.count; ++i) {
        if (track.activeSteps.Test(i)) continue;
        if (rows.empty() || rows.back().second != i - 1) rows.push_back({i, i});
        rows.back().second = i;
    }
    return rows;
}

// In place of whatever the rig did from there on.
NewKeys GenerateFirstMotion(SkeletonRecord& record) {
    const QuaternionsOnly quaternions(record);
    const int start = record.footsteps.GetStartTime();
    RebuildMotionFromFootsteps(record, start);
    return {start};
}

FootprintTrack Without(FootprintTrack track, const BitArray& doomed) {
    for (int i = track.count - 1; i >= 0; --i)
        if (doomed.Test(i)) track.DeleteStep(i);
    return track;
}

// Over a long stand that goes nobody could jump to the next footsteps: what is posed there stays.
void PoseGapsTooLongToJump(SkeletonRecord& record, const BitArray& doomed) {
    FootprintTrack& track = record.footsteps;
    const FootprintTrack left = Without(track, doomed);
    for (int i = 0, kept = 0; i < left.count; ++i, ++kept) {
        while (doomed.Test(kept)) ++kept;
        int start = 0, end = 0, next = 0;
        if (!left.GetFreeFormPeriod(i, &start, &end, &next)) continue;
        if (!IsTooLongToJump(record, end - start)) continue;
        for (int k = 0; k < track.count; ++k) {
            if (!doomed.Test(k) || track.EntryOf(k).start >= end || track.EntryOf(k).End() <= start) continue;
            track.freeFormStart[kept] = start;
            track.freeFormEnd[kept] = end;
        }
    }
}

void FreeLegKeys(SkeletonRecord& record, int footstep) {
    const StepEntry& step = record.footsteps.EntryOf(footstep);
    LimbKeyList& keys = record.legs[int(record.footsteps.sides[footstep])].keys;
    for (size_t i = 0; i < keys.records.size(); ++i) {
        const int time = keys.track->keys[i].time;
        if (time < step.start || time > step.End()) continue;
        LimbKeyRecord& key = keys.records.Edit(i);
        key.footstepPhase = InAir;
        key.ikBlend = 0;
        key.ikSpace = 0;
        // Nobody was recorded to stand there any more: it is new when the gap closes.
        keys.track->keys.Set(i, &Key::posedBy, std::max(keys.track->keys[i].posedBy, PosedBy::Gait));
    }
}

// The body takes off over the gap, and lands behind it, between the keys of the footsteps that are left. A
// gap that nobody could jump over is posed freely, with all its keys.
void DropHeightsOf(SkeletonRecord& record, int footstep) {
    const StepEntry& step = record.footsteps.EntryOf(footstep);
    const int other = 1 - int(record.footsteps.sides[footstep]);
    VerticalKeyList& heights = record.verticalKeys;
    const SharedList<Key>& keys = heights.track->keys;
    if (keys.empty() || step.start < keys[0].time || step.End() > heights.track->GetLastKeyTime()) return;
    for (const Interval& posed : record.footsteps.GetStoredFreeFormPeriods())
        if (step.start < posed.End() && posed.Start() < step.End()) return;
    for (int k = int(keys.size()) - 1; k >= 0; --k) {
        if (keys[k].posedBy != PosedBy::Gait) continue;
        if (keys[k].time != step.start && keys[k].time != step.End()) continue;
        const int phase = heights.records[k].phase[other];
        if (phase != TouchDown && phase != LiftOff) heights.DeleteKey(k);
    }
}

// The motion begins with the first footstep that is left, ends with the last one, and has no heights of those
// between that go.
void CutMotionToFootsteps(SkeletonRecord& record, const BitArray& doomed,
                          const BringObjects& bringObjectsTo) {
    const FootprintTrack left = Without(record.footsteps, doomed);
    if (left.count < 2) return;  // no walk: the motion goes on without
    const int start = left.GetStartTime(), end = left.GetEndTime();
    if (start > record.footsteps.GetStartTime()) KeyAllPartsAt(record, start, bringObjectsTo);
    if (end < record.footsteps.GetEndTime()) KeyAllPartsAt(record, end, bringObjectsTo);
    DeleteKeysOutside(record, start, end);
    for (int i = 0; i < record.footsteps.count; ++i)
        if (doomed.Test(i)) DropHeightsOf(record, i);
}

void MakeWalk(SkeletonRecord& record) {
    ClearAllKeyLists(record);
    GenerateFootstepAnimation(record);
}

}  // namespace

void MakeMotionForNewFootsteps(SkeletonRecord& record, const BringObjects& bringObjectsTo) {
    FootprintTrack& track = record.footsteps;
    // A figure that was posed freely until now gets all of its motion from the footsteps.
    const bool wasFreeForm = record.freeForm;
    record.freeForm = track.allFreeForm = 0;
    SnapFootstepsAndKeys(record);

    record.verticalCurrent.dynamicsBlend = record.dynamicsType == 0 ? 1 : 0;
    for (int part : kLimbs) FreeLimbKey(GetLimbRecordOfPart(record, part)->current);
    if (!wasFreeForm) {  // footsteps that were edited meanwhile
        const WithoutNewFootsteps own(record);
        UpdateFootstepMotion(record);
    }
    {  // new ones close gaps, and turn those beside them: feet stay where they were keyed
        const QuaternionsOnly quaternions(record);
        const FootprintTrack former = GetKeyedFootsteps(record);
        EndWalksInAir(record);
        KeepKeyedFeet(record, GetLegKeys(record), former);
    }
    if (wasFreeForm || record.horizontalKeys.records.empty())
        TakeGeneratedAngles(record, GenerateFirstMotion(record));
    for (const auto& [first, last] : FindRowsWithoutMotion(track))
        TakeGeneratedAngles(record, GenerateBesideActive(record, first, last, bringObjectsTo));
}

void WalkOnReadFootsteps(SkeletonRecord& record, bool adapt) {
    {
        const QuaternionsOnly quaternions(record);
        RestoreFigurePose(record);  // knees would begin as they were at the time seen last
        MakeWalk(record);
        SaveFootstepComOffsets(record);
        // Legs that reached for the strides of another figure would swing as widely in the new ones.
        if (AdaptToProportionChange(record, adapt))
            MakeWalk(record);
        else
            RebuildFootstepMatrices(record.footsteps);
    }
    TakeGeneratedAngles(record, GenerateFirstMotion(record));
}

void RemoveFootsteps(SkeletonRecord& record, const BitArray& doomed, const FootstepSearchSettings& search,
                     const BringObjects& bringObjectsTo) {
    FootprintTrack& track = record.footsteps;
    SnapFootstepsAndKeys(record);
    if (track.HasInactiveFootsteps()) {  // only those can go, and nobody walks on them yet
        track = Without(track, doomed);
        track.Rebuild();
        track.StoreEndTime(record);
        return;
    }
    PoseGapsTooLongToJump(record, doomed);
    CutMotionToFootsteps(record, doomed, bringObjectsTo);
    for (int i = 0; i < track.count; ++i)
        if (doomed.Test(i)) FreeLegKeys(record, i);
    // Feet have let go of them: footsteps are where they still stand.
    UpdateAnimationAfterFootstepEdit(record, search, true);
    DeleteInvalidKeys(record);
    UpdateFootstepMotion(record);
}

}  // namespace kavel
