#include "kavel/engine/editing/footstep_changes.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <ranges>
#include <utility>
#include <vector>

#include "kavel/engine/editing/former_gaps.h"
#include "kavel/engine/editing/posed_body.h"
#include "kavel/engine/editing/poses_between_footsteps.h"
#include "kavel/engine/editing/regenerated_motion.h"
#include "kavel/engine/editing/renewed_ways.h"
#include "kavel/engine/editing/walks_over_gaps.h"
#include "kavel/engine/gait/body/footstep_com_keys.h"
#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/gait/body/walks_in_air.h"
#include "kavel/engine/gait/cut_strides.h"
#include "kavel/engine/gait/footstep_key_places.h"
#include "kavel/engine/gait/footstep_times.h"
#include "kavel/engine/gait/footstep_update.h"
#include "kavel/engine/gait/generated_angles.h"
#include "kavel/engine/gait/key_posers.h"
#include "kavel/engine/gait/keys_beside_poses.h"
#include "kavel/engine/gait/legs/feet_on_footsteps.h"
#include "kavel/engine/gait/legs/leg_generation.h"
#include "kavel/engine/gait/legs/swing_ways.h"
#include "kavel/engine/gait/own_figure.h"
#include "kavel/engine/keys/footstep_periods.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/part_keys.h"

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

void MoveKeys(SkeletonRecord& record, const FootstepChanges& changes) {
    ApplyKeyFootstepPhases(record, changes.newTimes);
    if (record.footsteps.count == 0) RescaleKeyTimesToTicksPerFrame(record);
    DeleteInvalidKeys(record);
}

// A foot that came down a moment after the start may do so later now, with no key of its way there.
bool LacksFirstWay(const SkeletonRecord& record) {
    const FootprintTrack& track = record.footsteps;
    for (int side = 0; side < 2; ++side) {
        const SharedList<Key>& keys = record.legs[side].keys.track->keys;
        if (track.sideLists[side].empty() || keys.empty() || LandsAMomentLater(track, side)) continue;
        if (keys[0].time >= track.sideLists[side].front().start) return true;
    }
    return false;
}

// A recorded foot that comes down for the first time much sooner than it did went over footsteps that are
// gone.
void LeaveFormerFirstWays(SkeletonRecord& record) {
    constexpr double kMuchSooner = 0.55;
    constexpr int kStep = 8 * kGaitFrame;
    for (int side = 0; side < 2; ++side) {
        LimbKeyList& leg = record.legs[side].keys;
        const StepList& steps = record.footsteps.sideLists[side];
        const SharedList<Key>& keys = leg.track->keys;
        const auto landing = std::ranges::find(keys, int(OnFootstep), &Key::footstepPeriodKind);
        if (steps.empty() || landing == keys.end()) continue;
        const int first = leg.track->GetFirstKeyTime(), was = (*landing).time - first,
                  is = steps[0].start - first;
        if (is >= kMuchSooner * was || was - is < kStep || !IsRecorded(*leg.track, {first, first + was}))
            continue;
        for (int k = leg.track->FindKeyAtOrAfterTime(first + was) - 1; k > 0; --k)
            if (keys[k].posedBy != PosedBy::Animator) leg.DeleteKey(k);
    }
}

// Takes the motion around the footsteps from a new one.
void RegenerateMotionAround(SkeletonRecord& record, const FootstepChanges& changes) {
    int from = 0, to = 0;
    GetFootstepRangeTimes(record, changes.first, std::min(changes.last, record.footsteps.count - 1), &from,
                          &to);
    RegenerateMotion(record, from, to, changes.endChanged ? TakenKeys::MissingToEnd : TakenKeys::Missing);
}

// The body may still be as high over its footsteps as it was, if that was no flight, and is meant to be as
// high as before. A key that now lies higher comes down with the next update, since a foot would hang above
// its footstep. A recorded body is as high as it was over a foot that rolls over its toes, also where it had
// no such foot before.
void StoreHeightsWithinReach(SkeletonRecord& record) {
    constexpr float kOnTiptoe = 1.05f, kOverToes = 1.35f;
    SharedList<VerticalKeyRecord>& keys = record.verticalKeys.records;
    const KeyTrack& track = *record.verticalKeys.track;
    const auto isPosed = [&record](int time) {
        const KeyTrack& path = *record.horizontalKeys.track;
        return path.HasKeyAtTime(time) &&
               path.keys[path.FindKeyAtOrBeforeTime(time)].posedBy == PosedBy::Animator;
    };
    // The longer a foot has stood, the farther it has rolled.
    const auto getHighestOverFeet = [&footsteps = record.footsteps](int time) {
        float rolled = 0;
        for (int side = 0; side < 2; ++side) {
            if (footsteps.sideLists[side].empty() || footsteps.GetPhaseAt(side, time) >= InAir) continue;
            const StepEntry& step = footsteps.EntryOf(footsteps.GetFootstepIndexAt(side, time));
            rolled = std::max(rolled, 2 * float(time - step.start) / float(std::max(step.duration, 1)));
        }
        return std::lerp(1.0f, kOverToes, std::min(rolled, 1.0f));
    };
    std::vector<float> highest;
    for (std::size_t i = 0; i < keys.size(); ++i) {
        const float former = std::max(keys[i].heightFraction, 1.0f);
        const bool isPose = track.keys[i].posedBy == PosedBy::Animator || isPosed(track.keys[i].time);
        const bool isRecorded = IsNobodys(track.keys[i]);
        highest.push_back(isPose       ? former
                          : isRecorded ? std::max(former, getHighestOverFeet(track.keys[i].time))
                                       : std::min(former, kOnTiptoe));
    }
    const std::vector<float> wanted = GetWantedHeights(record);
    StoreVerticalKeyHeights(record);
    for (std::size_t i = 0; i < keys.size(); ++i) {
        VerticalKeyRecord& key = keys.Edit(i);
        key.legFraction = wanted[i];
        if (key.phase[0] < InAir || key.phase[1] < InAir)
            key.heightFraction = std::min(key.heightFraction, highest[i]);
    }
}

// Where the last footsteps were deleted the body ends ahead of its feet, mostly in mid-stride. When the edit
// leaves it the time to come to rest there, or another foot on the ground, it stands over them.
class UnfinishedStride {
  public:
    explicit UnfinishedStride(const SkeletonRecord& record) : stood(StandingAtEnd(record)) {
        const HorizontalKeyList& path = record.horizontalKeys;
        if (record.footsteps.count == 0 || path.records.empty()) return;
        const int last = int(path.records.size()) - 1;
        const HorizontalKeyRecord& end = path.records[last];
        isAhead = std::cos(end.polarAngle) * end.polarDistance > kAhead;
        const int before = path.track->FindKeyAtOrBeforeTime(StartOfFootstep(record, 1));
        if (before < 1 || before >= last) return;
        stride = Length(VelocityTo(path, before));
        goesOn = stride > 0 && IsStriding(path);
    }

    void ComeToRest(SkeletonRecord& record) const {
        const HorizontalKeyList& path = record.horizontalKeys;
        if (!(goesOn || isAhead) || path.records.size() < 2 || adaptLocks[AdaptLockHorizontal]) return;
        const std::array<bool, 2> stands = StandingAtEnd(record);
        const bool isHeldBack = (stands[0] && !stood[0]) || (stands[1] && !stood[1]);
        if (!isHeldBack && (!goesOn || IsStriding(path))) return;
        PlaceOverFootsteps(record, StartOfFootstep(record, 2));  // where it comes to the two it stands on
    }

  private:
    static constexpr float kAhead = 0.2f;  // in leg lengths: farther than people pose it

    static int StartOfFootstep(const SkeletonRecord& record, int fromEnd) {
        return record.footsteps.EntryOf(std::max(record.footsteps.count - fromEnd, 0)).start;
    }
    // As the body's keys have it, which follow their footsteps.
    static std::array<bool, 2> StandingAtEnd(const SkeletonRecord& record) {
        const SharedList<VerticalKeyRecord>& keys = record.verticalKeys.records;
        if (keys.empty()) return {};
        const VerticalKeyRecord& last = keys[keys.size() - 1];
        return {last.phase[0] < InAir, last.phase[1] < InAir};
    }
    static Vec VelocityTo(const HorizontalKeyList& path, int key) {
        Vec way = path.records[key].position - path.records[key - 1].position;
        way.y = 0;
        const int time = path.track->keys[key].time - path.track->keys[key - 1].time;
        return way * (1.0f / float(std::max(time, 1)));  // an edit that is refused may have them out of order
    }
    bool IsStriding(const HorizontalKeyList& path) const {
        return Length(VelocityTo(path, int(path.records.size()) - 1)) > stride / 2;
    }

    std::array<bool, 2> stood;
    bool goesOn = false, isAhead = false;
    double stride = 0;  // way per tick, up to the last footstep
};

// The body or a leg, whose keys would not stay if all motion were made anew.
bool IsPartLocked() {
    return std::ranges::any_of(std::array{AdaptLockHorizontal, AdaptLockVertical, AdaptLockTurn,
                                          AdaptLockLeftLeg, AdaptLockRightLeg},
                               [](AdaptLock lock) { return adaptLocks[lock] != 0; });
}

// The only key of the body's way between the time when it begins to stand on its last foot and the end. -1:
// there are others, or none.
int FindKeyOverLastFoot(const HorizontalKeyList& path, int stand) {
    const int key = int(path.records.size()) - 2;
    return key > 0 && path.track->FindKeyAfterTime(stand) == key ? key : -1;
}

// However long somebody stands on his last foot now, he comes over it as soon as in a new gait.
void MoveKeyOverLastFoot(SkeletonRecord& record) {
    const std::vector<GaitTransition>& transitions = record.footsteps.transitions;
    if (transitions.size() < 2 || adaptLocks[AdaptLockHorizontal] || adaptLocks[AdaptLockTime]) return;
    UpdateFootstepMotionInScratch(record);
    const int stand = transitions[transitions.size() - 2].time;
    const HorizontalKeyList& gait = record.scratch->horizontalKeys;
    HorizontalKeyList& path = record.horizontalKeys;
    const int key = FindKeyOverLastFoot(path, stand), inGait = FindKeyOverLastFoot(gait, stand);
    if (key < 0 || inGait < 0 || path.records[key].polarDistance > 0 ||
        path.track->GetLastKeyTime() != gait.track->GetLastKeyTime())
        return;
    path.track->keys.Edit(key).time = gait.track->keys[inGait].time;
}

// Who stood on both feet until the end, or hardly on the last one, had no such key, and needs one now.
bool NeedsKeyOverLastFoot(SkeletonRecord& record) {
    const auto getStand = [](const std::vector<GaitTransition>& transitions) {
        const size_t count = transitions.size();
        return count < 2 ? Interval(0, 0)
                         : Interval(transitions[count - 2].time, transitions[count - 1].time);
    };
    const Interval stand = getStand(record.footsteps.transitions);
    const KeyTrack& path = *record.horizontalKeys.track;
    if (stand.Length() <= getStand(record.footsteps.savedTransitions).Length() || IsPartLocked() ||
        path.keys.empty() || path.FindKeyAfterTime(stand.Start()) != path.GetNumKeys() - 1 ||
        path.keys.back().posedBy != PosedBy::Gait)
        return false;
    UpdateFootstepMotionInScratch(record);
    return FindKeyOverLastFoot(record.scratch->horizontalKeys, stand.Start()) >= 0;
}

// A foot whose way lost its keys with strides that were cut out is lifted over the ground there once it
// follows its footsteps. That is no swing yet.
void LeaveLiftsOver(SkeletonRecord& record, const CutGap& gap) {
    for (int side = 0; side < 2; ++side) {
        LimbKeyList& leg = record.legs[side].keys;
        const StepList& steps = record.footsteps.sideLists[side];
        const int next = gap.nextSteps[side];
        if (next == 0 || next >= int(steps.size())) continue;
        const int first = leg.track->FindKeyAfterTime(steps[next - 1].End()),
                  end = leg.track->FindKeyAtOrAfterTime(steps[next].start);
        const auto isLift = [&leg](int k) { return leg.track->keys[k].posedBy == PosedBy::Gait; };
        if (std::ranges::all_of(std::views::iota(std::min(first, end), end), isLift))
            for (int k = end - 1; k >= first; --k) leg.DeleteKey(k);
    }
}

// Where swings to these footsteps have lost their keys.
void SwingAnew(SkeletonRecord& record, const FootstepRow& footsteps) {
    const FootstepSpan span = GetSpanToRenew(record, footsteps.first, footsteps.last);
    {
        const QuaternionsOnly quaternions(record);
        RenewLostSwings(record);
    }
    TakeGeneratedLegAngles(record, {span.start, std::min(span.end, record.motionEndFrame - 1)});
}

void FinishRegeneratedMotion(SkeletonRecord& record, bool bodyStays, const PosedBody& posed) {
    record.footsteps.Rebuild();
    RecordKeyFootstepPhases(record);
    ClearHorizontalKeyMarks(record.horizontalKeys);
    record.footsteps.StoreEndTime(record);
    bodyStays ? RefitComKeysToFootsteps(record) : posed.FollowFootsteps(record);
    SampleLegsOverTransitions(record, record.footsteps.GetStartTime());
    StoreHeightsWithinReach(record);
}

}  // namespace

bool ApplyFootstepChanges(SkeletonRecord& record, const FootstepChanges& changes) {
    if (record.freeForm || record.footsteps.allFreeForm) return true;
    const bool isWholeTrackMoved = HadTimesBetweenFrames(record.footsteps);
    record.footsteps.StoreEndTime(record);
    const UnfinishedStride last(record);
    const FormerGaps gaps(record);
    std::optional<SwingWays> ways;
    if (!changes.bodyStays && !adaptLocks[AdaptLockTime] && FollowsFootsteps(record))
        ways = SwingWays::ToEdited(record, {changes.first, changes.last});
    const std::optional<CutGap> cut = changes.bodyStays ? std::nullopt : FindCutStrides(record);
    const bool isCut = cut.has_value();
    if (cut) {
        if (!cut->isRecorded) gaps.ReturnAround(record, cut->was);
        CutStrides(record, *cut, changes.former ? *changes.former : record.footsteps);
    } else {
        if (!changes.bodyStays && !IsPartLocked()) DropPosesWithoutTime(record);
        if (!changes.bodyStays && !adaptLocks[AdaptLockTime]) LeaveFormerFirstWays(record);
        MoveKeys(record, changes);
    }
    const bool regenerates =
        changes.regenerates || LacksFirstWay(record) || (!changes.bodyStays && NeedsKeyOverLastFoot(record));
    if (!changes.bodyStays) EndWalksInAir(record);
    const OnOwnFigure own(record);  // held feet are solved for it, once they have their footsteps again
    if (!changes.bodyStays) last.ComeToRest(record);
    if (!changes.bodyStays) MoveKeyOverLastFoot(record);
    if (!changes.bodyStays && !isCut) gaps.ReturnToFootsteps(record);
    if (isCut) ReapplyComKeysToFootsteps(record);
    const PosedBody posed(record);
    if (regenerates && record.footsteps.count > 0) RegenerateMotionAround(record, changes);
    if (!AreKeysInOrder(record)) return false;
    if (regenerates)
        FinishRegeneratedMotion(record, changes.bodyStays, posed);
    else if (changes.bodyStays)
        RefitComKeysToFootsteps(record);
    // With another gait the body also comes to the next footsteps on another way.
    const int next = isWholeTrackMoved ? record.footsteps.count : 2;
    if (!changes.bodyStays && !IsPartLocked() && FollowsFootsteps(record)) {
        int start = 0, end = 0;
        GetFootstepSpanTimes(record, changes.first, changes.last, &start, &end);
        FollowPosesWithin(record, {start - kBesidePose, end + kBesidePose});
    }
    if (changes.bodyStays)
        UpdateFootstepMotion(record, -1, -1);
    else
        UpdateFootstepMotion(record, std::max(changes.first - next, 0),
                             std::min(changes.last + next, record.footsteps.count - 1));
    const bool isBodyOnItsWay = isCut || changes.newTimes || IsPartLocked();
    if (cut) {
        LeaveLiftsOver(record, *cut);
        SwingAnew(record, {changes.first, changes.last});
        if (ways) ways->KeepPosesBefore(record, cut->nextSteps);
    }
    if (ways) RenewWaysAstray(record, *ways, !isBodyOnItsWay);
    int from = 0, to = record.motionEndFrame;
    if (!isWholeTrackMoved) GetFootstepSpanTimes(record, changes.first, changes.last, &from, &to);
    StandStillBesideFreeForm(record, from, to);
    return true;
}

void FollowMovedFootsteps(SkeletonRecord& record, int first, int last) {
    if (!FollowsFootsteps(record)) return;
    const SwingWays ways = SwingWays::ToEdited(record, {first, last});
    const std::array<std::vector<Vec>, 2> formerLandings = GetLandings(record);
    std::optional<WalksOverGaps> walks;
    if (!IsPartLocked() && !adaptLocks[AdaptLockFreeForm]) walks.emplace(record, first, last);
    UpdateFootstepMotion(record, first, last);
    if (walks) walks->GoToFootsteps(record);
    RenewWaysAstray(record, ways, false);
    if (!IsPartLocked()) RenewMotionOfGaits(record, first, last, formerLandings);
}

void SwingToRetimedFootsteps(SkeletonRecord& record, const FootprintTrack& former,
                             const std::array<std::vector<int>, 2>& draggedTo) {
    if (!FollowsFootsteps(record)) return;
    const std::optional<NewWays> astray =
        SwingWays::ToRetimed(record, former, draggedTo).LeaveWaysAstray(record);
    if (!astray) return;
    SwingAnew(record, astray->footsteps);
}

}  // namespace kavel
