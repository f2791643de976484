/*
 * Gives footsteps new times and brings the whole motion after them. StandLeastTime and
 * StandWithinReach work out new times on copies of the step lists and hand them to RetimeSteps,
 * which writes them to the track, moves the leg keys, and runs FollowRetimedSteps and
 * SettleFootstepMotion. The body's height depends on the feet and the feet's reach on the body, so
 * StandWithinReach repeats this a few times. Measuring reach evaluates postures, so the record's
 * current posture changes on the way.
 */
#include "kavel/engine/gait/retimed_stands.h"

#include <algorithm>
#include <array>
#include <climits>
#include <optional>
#include <vector>

#include "kavel/engine/gait/body/footstep_com_keys.h"
#include "kavel/engine/gait/body/retimed_flights.h"
#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/gait/footstep_keys.h"
#include "kavel/engine/gait/footstep_update.h"
#include "kavel/engine/gait/legs/feet_between_poses.h"
#include "kavel/engine/gait/legs/foot_depth.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/gait/legs/leg_key_timing.h"
#include "kavel/engine/gait/own_figure.h"
#include "kavel/engine/gait/values_by_time.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// Compares times only, not which footstep the entries belong to.
bool HaveSameTimes(const StepEntry& a, const StepEntry& b) {
    return a.start == b.start && a.duration == b.duration;
}

// How far legs were keyed to be stretched. The body has gone on when a foot leaves later: it rolls over its
// toes for that, and doesn't count as keyed so far away.
class KeyedStretches {
  public:
    explicit KeyedStretches(const SkeletonRecord& record) {
        for (int side = 0; side < 2; ++side)
            for (const LimbKeyRecord& key : record.legs[side].keys.records)
                positions[side].push_back(key.keyedPosition);
    }

    // Keys are matched by index, so none may be inserted or deleted since the constructor ran.
    // Only growth is undone: a held key stored at length 0.9 that is now 1.1 gets its former
    // position back, while one that is now 0.8 keeps the new one. A stored length of zero is
    // passed over.
    void Restore(SkeletonRecord& record) const {
        for (int side = 0; side < 2; ++side)
            for (size_t k = 0; k < positions[side].size(); ++k) {
                const LimbKeyRecord& key = record.legs[side].keys.records[k];
                const Point& keyed = positions[side][k];
                if (IsHeld(key) && Length(keyed) > 0 && Length(key.keyedPosition) > Length(keyed))
                    record.legs[side].keys.records.Edit(k).keyedPosition = keyed;
            }
    }

  private:
    std::array<std::vector<Point>, 2> positions;
};

// With the feet's keys, between two times. False when they had these already.
bool RetimeSteps(SkeletonRecord& record, const std::array<StepList, 2>& steps, int from, int to) {
    FootprintTrack& track = record.footsteps;
    if (std::ranges::equal(steps[0], track.sideLists[0], HaveSameTimes) &&
        std::ranges::equal(steps[1], track.sideLists[1], HaveSameTimes))
        return false;
    // This has to come before the copy below, while the track still holds the steps that the leg
    // keys were timed to. RetimeLegKeysToFootsteps needs the new steps in place.
    RecordLegKeyTiming(record);
    std::ranges::copy(steps, track.sideLists);
    track.SortByStartTime(true);
    track.StoreFreeFormPeriods();
    RetimeLegKeysToFootsteps(record);
    track.Rebuild();
    // New keys begin at the height that the body has when it needn't come down.
    ReapplyVerticalKeyHeights(record, from, to, HeightOf::LegLengths);
    FollowRetimedSteps(record);
    SettleFootstepMotion(record, from, to);
    return true;
}

// Steps near a time that was cut out. The body hurries on there: feet stand as long as their legs reach.
class StepsWithinReach {
  public:
    // The record's own lists stay untouched until Apply. Legs with an IK object keep their steps
    // as they are. All stands of a side are trimmed before its swings are looked at, because the
    // time for a swing is measured between the trimmed stands.
    StepsWithinReach(SkeletonRecord& record, int seam)
        : record(record), from(seam - kAround), to(seam + kAround), length(GetLegLength(record)) {
        for (int side = 0; side < 2; ++side) {
            steps[side] = record.footsteps.sideLists[side];
            if (HasLimbIKObjectMatrix(record.legs[side])) continue;
            for (size_t i = 0; i < steps[side].size(); ++i)
                if (IsNear(steps[side][i].start, steps[side][i].End())) StandWhileNear(side, i);
            for (size_t i = 0; i + 1 < steps[side].size(); ++i)
                if (IsNear(steps[side][i].End(), steps[side][i + 1].start)) LeaveTimeToSwing(side, i);
        }
    }

    bool Apply() { return RetimeSteps(record, steps, from, to); }  // false: they were so already

  private:
    static constexpr int kAround = 30 * kGaitFrame;

    bool IsNear(int start, int end) const { return end >= from && start <= to; }

    // True if the leg can't reach its footstep at that time, or reaches it only because the body
    // was lowered by more than a tenth of the leg length.
    bool IsTooFar(int side, int time) {
        constexpr float kHovers = 0.02f, kLunge = 0.1f;  // in leg lengths
        if (GetHeightOfShortLeg(record, side, time) > kHovers * length) return true;
        // The body may have come down for a foot that is far away.
        const float lunge = GetLoweringAt(record, time) - kLunge;
        // The lowering beyond the allowed tenth is added back to the leg's vertical way. With leg
        // lengths of 1 and the body lowered by 0.25, lunge is 0.15; a foot 0.9 straight below its
        // base then counts as 1.05 away, which is too far.
        if (lunge <= 0) return false;
        const LimbRecord& leg = record.legs[side];
        EvaluatePosture(record, time, 1);
        RunForwardKinematics(record, true);
        const Vec toFoot = leg.hand.worldMatrix.origin - leg.baseWorld.origin;
        return Length(toFoot - Vec{0, lunge * length, 0}) > leg.totalLength;
    }

    // Horizontal distance only, so that the body's height has no say in which time is nearest.
    double WayToBody(int footstep, int time) {
        EvaluatePosture(record, time, 0);
        Vec way = record.comMatrix.origin - record.footsteps.positions[footstep];
        way.y = 0;
        return Length(way);
    }

    // Cuts whole frames off the start, then off the end, while the foot is out of reach there and
    // the stand is longer than two frames.
    void StandWhileNear(int side, size_t i) {
        StepList& list = steps[side];
        int start = list[i].start, end = list[i].End();
        while (end - start > shortest && IsTooFar(side, start)) start += frame;
        while (end - start > shortest && IsTooFar(side, end)) end -= frame;
        const int stand = end - start;
        // What is left of a footstep may lie before the body comes there, or behind that.
        if (i > 0 && i + 1 < list.size() && (IsTooFar(side, start) || IsTooFar(side, end))) {
            // The rest keeps its length and slides through the gap between its neighbours, to
            // where its middle is nearest to the body. With the step before ending at frame 10,
            // the next starting at frame 20 and a stand of 2, starts 11 to 17 are tried. The
            // current place wins unless another is strictly nearer.
            double nearest = WayToBody(list[i].step, start + stand / 2);
            for (int t = list[i - 1].End() + frame; t + stand < list[i + 1].start; t += frame) {
                const double way = WayToBody(list[i].step, t + stand / 2);
                if (way < nearest) nearest = way, start = t;
            }
        }
        list[i].start = start;
        list[i].duration = stand;
    }

    // Nobody kicks his foot forward within a frame or two.
    void LeaveTimeToSwing(int side, size_t i) {
        constexpr float kFastest = 0.2f;  // leg lengths in a thirtieth of a second
        StepEntry &last = steps[side][i], &next = steps[side][i + 1];
        const auto& places = record.footsteps.positions;
        const double way = Distance(places[last.step], places[next.step]);
        // A footstep one leg length away needs 1 / 0.2 = 5 gait frames of swing.
        const int swing = int(way / (kFastest * length) * kGaitFrame);
        // Both stands give up a frame per round, as far as they are longer than two frames. If
        // neither is, the swing stays as short as it is.
        while (next.start - last.End() < swing && std::max(last.duration, next.duration) > shortest) {
            if (last.duration > shortest) last.duration -= frame;
            // Start and duration change together, so the end of the next stand stays in place.
            if (next.duration > shortest) next.start += frame, next.duration -= frame;
        }
    }

    SkeletonRecord& record;
    const int from, to;
    const float length;
    const int frame = GetTicksPerFrame(), shortest = 2 * frame;
    std::array<StepList, 2> steps;
};

}  // namespace

// Returns the time, on the new footsteps, at which the two versions begin to differ. Nothing is
// returned if a side has no steps, if the end didn't come earlier, or if the sides disagree by how
// much.
std::optional<int> FindClosedUpTime(const FootprintTrack& former, const FootprintTrack& now) {
    int gone = 0, seam = INT_MAX;
    bool isWholeMoved = true;
    for (int side = 0; side < 2; ++side) {
        const StepList &before = former.sideLists[side], &after = now.sideLists[side];
        if (before.empty() || after.empty()) return {};
        const int earlier = before.back().End() - after.back().End();
        if (earlier <= 0 || (side == 1 && earlier != gone)) return {};
        gone = earlier;
        // If the first steps moved by the same amount too, everything was shifted and no time was
        // cut out between steps.
        isWholeMoved &= before.front().start - after.front().start == gone;
        const auto [was, is] = std::ranges::mismatch(before, after, HaveSameTimes);
        if (was == before.end() || is == after.end()) continue;
        // Steps 0-10, 20-30, 40-50 that became 0-10, 20-25, 35-45 end 5 earlier. The second step
        // differs first; its start is the same, so its new end, 25, is the seam. The earlier seam
        // of both sides counts.
        seam = std::min(seam, was->start != is->start ? is->start : is->End());
    }
    if (isWholeMoved) return {};
    // Without a differing pair, one list merely goes on after the other has ended, so the cut is
    // at the end.
    return seam == INT_MAX ? now.GetEndTime() : seam;
}

void FollowRetimedSteps(SkeletonRecord& record) {
    record.footsteps.StoreEndTime(record);
    // A key may lie beside the footstep that it was on, and the body leaves the ground at another time.
    const KeysSetForFlights flights(record);
    SetVerticalKeysAtStepBoundaries(record);
    // DeleteWithoutFlight judges keys by their locks and phases, so these must fit the new steps
    // by then.
    UpdateKeyFootstepPhases(record);
    flights.DeleteWithoutFlight(record);
    LowerFeetOverGaps(record, 0, record.motionEndFrame);
    // Taken directly before the leg keys are updated and put back directly after, so that the
    // indices still match.
    const KeyedStretches keyed(record);
    UpdateLegKeysFromFootsteps(record, 0, record.motionEndFrame);
    keyed.Restore(record);
    RefitComKeysToFootsteps(record);
    RecomputeFootstepMotion(record, false, 0, record.motionEndFrame);  // else the next edit would
}

void StandLeastTime(SkeletonRecord& record) {
    if (record.freeForm || record.footsteps.count == 0) return;
    const int frame = GetTicksPerFrame(), least = 2 * frame;
    std::array<StepList, 2> steps = {record.footsteps.sideLists[0], record.footsteps.sideLists[1]};
    int from = INT_MAX, to = 0;
    for (StepList& side : steps)
        for (size_t i = 0; i < side.size(); ++i) {
            StepEntry& step = side[i];
            if (step.duration >= least) continue;
            // A frame is left free on each side for the foot to be off the ground. In frames: a
            // step at 11 lasting 1, between one ending at 5 and one starting at 12, has room from
            // 6 to 11 and becomes 9 to 11. Without room for two frames the step is left alone.
            const int earliest = i > 0 ? side[i - 1].End() + frame : 0,
                      latest =
                          i + 1 < side.size() ? side[i + 1].start - frame : record.footsteps.GetEndTime();
            if (latest - earliest < least) continue;
            step.start = std::clamp(step.start, earliest, latest - least);
            step.duration = least;
            from = std::min(from, step.start);
            to = std::max(to, step.End());
        }
    // Still INT_MAX and 0 if no step was lengthened.
    if (from > to) return;
    const OnOwnFigure own(record);
    RetimeSteps(record, steps, from, to);
}

void StandWithinReach(SkeletonRecord& record, const FootprintTrack& former) {
    constexpr int kMostTimes = 3;  // the body's height follows its feet, and they follow that
    if (record.freeForm || record.footsteps.count == 0) return;
    const std::optional<int> seam = FindClosedUpTime(former, record.footsteps);
    if (!seam) return;
    const OnOwnFigure own(record);
    // Each round measures reach on the motion that the last one left, around the same seam. It
    // ends early when the steps come out unchanged.
    for (int i = 0; i < kMostTimes && StepsWithinReach(record, *seam).Apply(); ++i) continue;
}

}  // namespace kavel
