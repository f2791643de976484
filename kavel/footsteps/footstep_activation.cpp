// Footsteps get motion, lose it, and go.
#include <algorithm>
#include <array>
#include <climits>
#include <utility>
#include <vector>

#include "kavel/engine/editing/continued_motion.h"
#include "kavel/engine/editing/regenerated_motion.h"
#include "kavel/engine/gait/body/footstep_com_keys.h"
#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/gait/body/walks_in_air.h"
#include "kavel/engine/gait/footstep_key_places.h"
#include "kavel/engine/gait/footstep_times.h"
#include "kavel/engine/gait/footstep_update.h"
#include "kavel/engine/gait/footsteps_from_keys.h"
#include "kavel/engine/gait/generated_angles.h"
#include "kavel/engine/gait/legs/feet_between_poses.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/gait/legs/leg_generation.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/rig/airborne_period.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/engine/structure/limb_key_upkeep.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/engine/structure/part_keys.h"
#include "kavel/engine/structure/work_records.h"
#include "kavel/files/motions/former_figure.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/footsteps/footstep_activation.h"
#include "kavel/footsteps/footstep_commands.h"
#include "kavel/footsteps/footstep_copy.h"
#include "kavel/footsteps/footstep_pages.h"
#include "kavel/footsteps/kept_poses.h"
#include "kavel/footsteps/resources.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/mode_buttons.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/ui/panel_refresh.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

std::array<LimbKeyList, 2> GetLegKeys(const SkeletonRecord& record) {
    std::array<LimbKeyList, 2> keys;
    for (int side = 0; side < 2; ++side) keys[side].Assign(record.legs[side].keys);
    return keys;
}

// Of the footsteps from a to b, behind which others have motion: it is made anew there and joined to theirs.
NewKeys GenerateBesideActive(KavMaster& master, int a, int b) {
    SkeletonRecord& record = *master.records.record;
    const QuaternionsOnly quaternions(record);
    const FootstepSpan span = GetSpanToRenew(record, a, b);
    KeyHeldHands(master, span.start - KavGetTicksPerFrame());
    KeyHeldHands(master, span.end + KavGetTicksPerFrame());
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
NewKeys GenerateFirstMotion(KavMaster& master) {
    SkeletonRecord& record = *master.records.record;
    const QuaternionsOnly quaternions(record);
    int from = 0, to = 0;
    record.footsteps.StoreEndTime(record);
    GetFootstepRangeTimes(record, 0, record.footsteps.count - 1, &from, &to);
    const LastPoses kept(master, from);
    SkeletonRecord& scratch = GetWorkRecord(WorkRecord::FootstepKeys);
    CopyStructureAndPosture(scratch, record, true);
    RebuildMotionFromFootsteps(record, scratch, from);
    return {from};
}

// Over a long stand that goes nobody could jump to the next footsteps: what is posed there stays.
void PoseGapsTooLongToJump(SkeletonRecord& record, const BitArray& doomed) {
    FootprintTrack& track = record.footsteps;
    FootprintTrack left = track;
    std::vector<int> kept;
    for (int i = track.count - 1; i >= 0; --i)
        doomed.Test(i) ? void(left.DeleteStep(i)) : void(kept.insert(kept.begin(), i));
    for (int i = 0; i < left.count; ++i) {
        int start = 0, end = 0, next = 0;
        if (!left.GetFreeFormPeriod(i, &start, &end, &next)) continue;
        if (!IsTooLongToJump(record, end - start)) continue;
        for (int k = 0; k < track.count; ++k) {
            if (!doomed.Test(k) || track.EntryOf(k).start >= end || track.EntryOf(k).End() <= start) continue;
            track.freeFormStart[kept[i]] = start;
            track.freeFormEnd[kept[i]] = end;
        }
    }
}

void FreeLegKeys(SkeletonRecord& record, int footstep) {
    constexpr float kSamePlace = 0.01f;  // in leg lengths
    const StepEntry& step = record.footsteps.EntryOf(footstep);
    LimbRecord& leg = record.legs[int(record.footsteps.sides[footstep])];
    LimbKeyList& keys = leg.keys;
    const float near = kSamePlace * leg.totalLength;
    const std::vector<Interval> posed = record.footsteps.GetStoredFreeFormPeriods();
    for (size_t i = 0; i < keys.records.size(); ++i) {
        const int time = keys.track->keys[i].time;
        if (time < step.start || time > step.End()) continue;
        keys.records.Edit(i).footstepPhase = InAir;
        const auto isWithin = [time](const Interval& period) {
            return period.Start() < time && time <= period.End();
        };
        if (std::ranges::any_of(posed, isWithin)) {
            // Without its footstep the foot stays in one place only as the keys tell.
            if (time > step.start && i > 0 &&
                Distance(keys.records[i].firstPivot, keys.records[i - 1].firstPivot) < near)
                keys.records.Edit(i).ikJoinedPivot = 1;
            continue;
        }
        keys.records.Edit(i).ikBlend = 0;
        keys.records.Edit(i).ikSpace = 0;
    }
}

std::vector<StepEntry> StandsOn(const FootprintTrack& track, const BitArray& footsteps) {
    std::vector<StepEntry> stands;
    for (int i = 0; i < track.count; ++i)
        if (footsteps.Test(i)) stands.push_back(track.EntryOf(i));
    return stands;
}

// The body takes off and lands between the flight and its next key. One at the edge of a footstep that is
// gone would leave it a few frames.
void MakeRoomBesideFlights(SkeletonRecord& record, const std::vector<StepEntry>& formerStands) {
    VerticalKeyList& keys = record.verticalKeys;
    const auto isLeftOver = [&](int k) {
        if (k <= 0 || k + 1 >= keys.track->GetNumKeys()) return false;
        if (keys.track->keys[k].posedBy == PosedBy::Animator) return false;
        for (int phase : keys.records[k].phase)
            if (phase == TouchDown || phase == LiftOff) return false;
        const int time = keys.track->keys[k].time;
        return std::ranges::any_of(formerStands, [time](const StepEntry& stand) {
            return time == stand.start || time == stand.End();
        });
    };
    const std::vector<AirbornePeriod> flights = FindAirbornePeriods(record);
    for (auto flight = flights.rbegin(); flight != flights.rend(); ++flight)
        for (int k : {flight->landingKey + 1, flight->firstAirKey - 1})
            if (isLeftOver(k)) keys.DeleteKey(k);
}

// The text of the refusal, 0 when the footsteps can go.
int FindDeletionRefusal(const KavMaster& master, const BitArray& doomed) {
    const FootprintTrack& track = master.records.record->footsteps;
    int first = 0, last = 0;
    if (master.footsteps.footstepsChanged) return text::DropPastedFootstepsFirst;
    if (!track.GetInactiveRange(&first, &last)) return 0;
    bool allInactive = true, someActive = false;
    for (int i = 0; i < track.count; ++i) {
        if (i >= first && i <= last) allInactive &= doomed.Test(i);
        someActive |= doomed.Test(i) && track.activeSteps.Test(i);
    }
    return allInactive || someActive ? text::WhichFootstepsCanGo : 0;
}

// Footsteps that are found anew where they were lie as they did, also on a slope.
void KeepPlaces(FootprintTrack& found, const FootprintTrack& former) {
    for (int i = 0; i < found.count; ++i) {
        const StepEntry& step = found.EntryOf(i);
        const int side = found.sides[i], middle = step.start + (step.End() - step.start) / 2;
        if (former.GetPhaseAt(side, middle) >= InAir) continue;
        LayFootstepAs(found, i, former, former.GetFootstepIndexAt(side, middle));
    }
}

// The motion begins with the first footstep that is left, and ends with the last one. From beyond these the
// body would fly there, and crouch as it lands.
void EndMotionWithFootsteps(KavMaster& master, const BitArray& doomed) {
    SkeletonRecord& record = *master.records.record;
    const FootprintTrack& track = record.footsteps;
    int start = INT_MAX, end = 0;
    for (int i = 0; i < track.count; ++i) {
        if (doomed.Test(i)) continue;
        start = std::min(start, track.EntryOf(i).start);
        end = std::max(end, track.EntryOf(i).End());
    }
    if (start >= end) return;
    if (start > track.GetStartTime()) KeyAllPartsAt(master, start);
    if (end < track.GetEndTime()) KeyAllPartsAt(master, end);
    DeleteKeysOutside(record, start, end);
}

void RemoveFootsteps(KavMaster& master, const BitArray& doomed) {
    SkeletonRecord& record = *master.records.record;
    const OnFormerFigure figure(record, master.figure.former.get());
    FootprintTrack& track = record.footsteps;
    SnapFootstepsAndKeys(record);
    const bool haveMotion = !track.HasInactiveFootsteps();
    const std::vector<StepEntry> formerStands = StandsOn(track, doomed);
    // Without footsteps left the motion stays as it is shown.
    const int left = track.count - int(formerStands.size());
    if (haveMotion && left > 1) LowerFeetOverGaps(record, 0, record.motionEndFrame);
    const std::array<LimbKeyList, 2> formerLegs = GetLegKeys(record);
    if (haveMotion) PoseGapsTooLongToJump(record, doomed);
    // One footstep makes no walk: the motion goes on without.
    if (haveMotion && left > 1) EndMotionWithFootsteps(master, doomed);
    for (int i = track.count - 1; i >= 0; --i) {
        if (!doomed.Test(i)) continue;
        track.Select(i, false);
        haveMotion ? FreeLegKeys(record, i) : void(track.DeleteStep(i));
    }
    if (!haveMotion) {
        track.Rebuild();
        track.StoreEndTime(record);
        return;
    }
    const FootprintTrack former = track;
    UpdateAnimationAfterFootstepEdit(record, GetMocapImport(), true);
    LowerFeetOverGaps(record, 0, record.motionEndFrame);
    KeepPlaces(track, former);
    if (!record.freeForm) {
        for (int side = 0; side < 2; ++side)
            if (track.sideLists[side].empty()) LetGoOfFootsteps(record.legs[side], INT_MIN);
        MakeRoomBesideFlights(record, formerStands);
        FlyEvenly(record, [&formerStands](const AirbornePeriod& flight) {
            return std::ranges::any_of(formerStands, [&flight](const StepEntry& stand) {
                return stand.start < flight.landingTime && flight.liftOffTime < stand.End();
            });
        });
        for (int time : {track.GetStartTime(), track.GetEndTime()}) KeyAllPartsAt(master, time);
    }
    DeleteInvalidKeys(record);
    RecordKeyFootstepPhases(record);
    // The keys at the new ends belong to the footsteps, too, and the next edit starts from there.
    if (record.freeForm) return;
    RefitComKeysToFootsteps(record);
    UpdateVerticalKeyHeights(record);
    UpdateLegKeysFromFootsteps(record, 0, record.motionEndFrame);
    KeepKeyedFeet(record, formerLegs, former);
    UpdateFootstepMotion(record, 0, track.count - 1);
}

void DeleteFromRig(KavMaster& master, const BitArray& doomed) {
    SkeletonRecord& record = *master.records.record;
    {
        const WaitCursor wait;
        const RigEdit edit(master, text::DeleteFootstepsUndo);
        RemoveFootsteps(master, doomed);
        ContinueWithOtherFoot(record.footsteps);
    }
    TellRigChanged(master, RigChange::Motion);
    if (IObjParam* panel = GetMotionPanel().panelInterface) panel->Redraw(panel->GetTime());
}

}  // namespace

void KavMaster::NewFootprintKeys() {
    if (!records.record || !records.record->footsteps.HasInactiveFootsteps()) return;
    SkeletonRecord& record = *records.record;
    FootprintTrack& track = record.footsteps;
    const WaitCursor wait;
    SaveUndo(*this, 0);
    // A figure that was posed freely until now gets all of its motion from the footsteps.
    const bool wasFreeForm = record.freeForm;
    record.freeForm = track.allFreeForm = 0;
    SnapFootstepsAndKeys(record);

    record.verticalCurrent.dynamicsBlend = record.dynamicsType == 0 ? 1 : 0;
    for (int part : kLimbs) FreeLimbKey(GetLimbRecordOfPart(record, part)->current);
    if (!wasFreeForm) {  // footsteps that were edited meanwhile
        const WithoutNewFootsteps own(record);
        UpdateFootstepMotion(record, -1, -1);
    }
    {
        const QuaternionsOnly quaternions(record);
        const FootprintTrack former = GetKeyedFootsteps(record);
        EndWalksInAir(record);
        KeepKeyedFeet(record, GetLegKeys(record), former);
    }
    if (wasFreeForm || record.horizontalKeys.records.empty())
        TakeGeneratedAngles(record, GenerateFirstMotion(*this));
    for (const auto& [first, last] : FindRowsWithoutMotion(track))
        TakeGeneratedAngles(record, GenerateBesideActive(*this, first, last));
    TellRigChanged(*this, RigChange::Motion);
}

void DeleteFootsteps(KavMaster& master, int flags) {
    if (!master.records.record) return;
    const FootprintTrack& track = master.records.record->footsteps;
    const bool all = flags & AllFootsteps;
    BitArray doomed(track.count);
    for (int i = 0; i < track.count; ++i)
        if (all || track.IsSelected(i)) doomed.Set(i);
    const int refusal =
        all || doomed.AnySet() ? FindDeletionRefusal(master, doomed) : text::SelectFootstepsFirst;
    if (refusal)
        ShowResourceMessage(refusal, AS_INFORMATION);
    else
        DeleteFromRig(master, doomed);
}

int DeleteFootstep(KavMaster& master, int footstep) {
    BitArray doomed(master.records.record->footsteps.count);
    doomed.Set(footstep);
    const int refusal = FindDeletionRefusal(master, doomed);
    if (!refusal) DeleteFromRig(master, doomed);
    return refusal;
}

void DeactivateFootsteps(KavMaster& master) {
    if (!master.records.record) return;
    SkeletonRecord& record = *master.records.record;
    int first = 0, last = 0;
    if (!record.footsteps.GetSelectedSpan(&first, &last)) return;
    const RigEdit edit(master, text::DeactivateFootstepsUndo);
    for (int i = first; i <= last; ++i) record.footsteps.activeSteps.Clear(i);
    for (int part = -1; NextPartId(record, part);) {
        if (IsDigitPartId(part) || part == part::Head) continue;
        KeyTrack* track = GetPartKeyTrack(record, part);
        if (!track) continue;
        track->SetSelection(BitArray(track->GetNumKeys()));
        track->ClearLinkTrackSelection(-1);
    }
    TellRigChanged(master, RigChange::Motion);
    GetCOREInterface()->Redraw(GetCOREInterface()->GetTime());
}

void ApplyPendingFootstepChanges(KavMaster& rig) {
    if (!rig.footsteps.footstepsChanged) return;
    rig.footsteps.footstepsChanged = 0;
    GetFootstepCopy().pasteState = 0;
    GetFootstepCopy().placementBoxStale = 1;
    CheckFootstepButton(footsteps_page::PasteFootsteps, false);
    UpdateFootstepCreationButtons(rig);
    UpdateFootstepSelectionButtons(rig);
    UpdateModeButtons();
}

}  // namespace kavel
