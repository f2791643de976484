/*
 * Finds short swings between two footsteps of a foot, tries a fixed set of changes on the keys of
 * each, and keeps the cheapest. The trials are written into the record itself and judged by posing
 * the leg through the swing, so the former keys are copied first and the best change is applied
 * once more at the end. A swing whose knee turns slowly enough stays as it was. The same search
 * widens a time range that would cut through such a swing.
 */
#include "kavel/engine/gait/legs/quick_swings.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "kavel/engine/gait/key_posers.h"
#include "kavel/engine/gait/legs/foot_depth.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/gait/legs/moved_feet.h"
#include "kavel/engine/gait/legs/swing_ways.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/body_on_legs.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// One swing of one leg. It keeps the indices of its first and last key from construction on, so no
// key may be added or removed in that list while it lives.
class QuickSwing {
  public:
    QuickSwing(SkeletonRecord& record, int side, int liftOff, int touchDown)
        : record(record),
          leg(record.legs[side]),
          keys(leg.keys),
          side(side),
          liftOff(liftOff),
          touchDown(touchDown),
          first(keys.track->FindKeyAtOrBeforeTime(liftOff)),
          last(keys.track->FindKeyAtOrBeforeTime(touchDown)) {}

    void Ease() {
        constexpr double kFastest = 0.43;  // gaits that have their time turn no knee so fast
        if (!IsBetweenFootsteps()) return;
        const Motion former = Measure();
        if (former.turn <= kFastest) return;
        for (int k = first; k <= last; ++k) formerKeys.push_back(keys.records[k]);
        Change best;
        // The default change does nothing, so a trial has to be strictly cheaper than the swing as
        // it was.
        double least = GetCost(former, best);
        for (const float share : {0.0f, 0.5f, 1.0f})
            for (const float ahead : {0.0f, -0.1f, 0.1f})
                for (const float roll : {0.0f, 0.18f, 0.36f, 0.54f, 0.72f}) {
                    const Change change{roll, share, ahead};
                    // Only GoLow reads the way ahead, and it doesn't run without a share. That
                    // leaves 35 of the 45 combinations.
                    if (share == 0 && ahead != 0) continue;
                    Apply(change);
                    const Motion motion = Measure();
                    const double cost = GetCost(motion, change);
                    // The foot may go as deep as it did, or to 0.03 if that is more: one that was
                    // 0.05 deep may stay so, one that was 0.01 deep may reach 0.03.
                    if (cost >= least || motion.depth > std::max(former.depth, kVisible)) continue;
                    best = change;
                    least = cost;
                }
        // The record still holds the last trial. If none was better, this puts the former keys
        // back.
        Apply(best);
    }

  private:
    struct Change {
        float roll = 0;   // of the foot over its toes, before it is lifted
        float share = 0;  // of what it is too high and uneven
        float ahead = 0;  // half-way, of the way to the footstep
    };
    struct Motion {
        double turn = 0;  // of the knee in a thirtieth of a second, at most
        float depth = 0;  // of the foot in the ground, in leg lengths
    };
    static constexpr float kVisible = 0.03f;

    // No more than the knee needs.
    static double GetCost(const Motion& motion, const Change& change) {
        constexpr double kSlow = 0.3, kTouches = 0.01, kSinking = 3, kChanging = 0.02;
        // A knee slower than 0.3 gains nothing more, so the smaller change wins there. A turn of
        // 0.5, a depth of 0.02, a roll of 0.36, a share of 0.5 and -0.1 ahead cost 0.5 + 3 * 0.01
        // + 0.02 * 0.96 = 0.5492.
        return std::max(motion.turn, kSlow) + kSinking * std::max(motion.depth - kTouches, 0.0) +
               kChanging * (change.roll + change.share + std::abs(change.ahead));
    }

    bool IsBetweenFootsteps() const {
        // The lookup also gives a key that lies earlier. Such a one means that this end of the
        // swing has no key of its own, and the swing is left alone.
        if (keys.track->keys[first].time != liftOff || keys.track->keys[last].time != touchDown) return false;
        for (int k = first; k <= last; ++k)
            if (IsHeldByIKObject(leg, keys.records[k])) return false;
        return true;
    }

    // Keys for which this holds keep their place: the first one isn't rolled, and those between
    // aren't moved.
    bool IsPosed(int k) const {
        return IsOwn(keys.track->keys[k],
                     [&] { return IsFarFromWay(keys.records[k]) || IsKeyedFrameByFrame(*keys.track, k); });
    }

    void Apply(const Change& change) {
        // Each trial starts from the former keys, or the changes would add up.
        for (int k = first; k <= last; ++k) keys.records.Edit(k) = formerKeys[k - first];
        // The roll comes before GoLow, which measures its way from where the ankle is at lift-off
        // after it.
        if (change.roll > 0 && !IsPosed(first)) RollFootOn(record, side, first, change.roll);
        if (change.share > 0) GoLow(change);
        keys.EnforceQuatContinuityNear(first - 2, last + 2);
        keys.EnforceLinkQuatContinuityInRange(first - 2, last + 2);
    }

    // In the world. The leg's current pose is left at that time, so whoever needs another time has
    // to evaluate again.
    Vec GetAnkleAt(int time) {
        EvaluateBodyOnLegs(record, time, 1);
        return AffineTransformPoint(leg.current.endPosition, leg.baseWorld);
    }

    // Just over the ground, and at an even pace from one footstep to the next.
    void GoLow(const Change& change) {
        constexpr float kOverGround = 0.015f;  // in leg lengths
        const Vec from = GetAnkleAt(liftOff);
        Vec way = GetAnkleAt(touchDown) - from;
        way.y = 0;
        const float length = float(Length(way));
        // A foot that comes down where it left has no direction to go in, and the division below
        // would fail.
        if (length == 0) return;
        way *= 1 / length;
        for (int k = first + 1; k < last; ++k) {
            if (IsPosed(k) || IsHeld(keys.records[k])) continue;
            const int time = keys.track->keys[k].time;
            const float part = float(time - liftOff) / float(touchDown - liftOff);
            // The added curve is 0 at both ends and greatest half-way: with a length of 1 and 0.1
            // ahead the foot is wanted at 0.6 instead of 0.5 when half the time has passed, and at
            // 0.325 instead of 0.25 after a quarter.
            const float wanted = length * (part + 4 * change.ahead * part * (1 - part));
            const float there = float(Dot(GetAnkleAt(time) - from, way));
            MoveSwingingFoot(record, side, k, way * (change.share * (wanted - there)));
            // Measured after the move along the way, at the place where the foot is now. Above 0
            // the foot is lower than the clearance and is raised by all of it; below 0 only the
            // share is taken off. With a leg length of 1, a foot 0.1 over the ground gives -0.085,
            // and a share of 0.5 lowers it by 0.0425.
            const float up = GetDepthOfSwingingFoot(record, side, time) + kOverGround * leg.totalLength;
            MoveSwingingFoot(record, side, k, {0, up > 0 ? up : up * change.share, 0});
        }
    }

    Motion Measure() {
        const int frame = std::max(KavGetTicksPerFrame(), kGaitFrame), step = frame / 2;
        constexpr int kBefore = 4, kBehind = 1;  // frames
        // The depth stays at minus infinity if no sample falls inside the swing, and then adds
        // nothing to the cost.
        Motion motion{0, -INFINITY};
        std::vector<float> knees;
        // It begins four frames before lift-off, since a roll of the foot already bends the knee
        // while it stands.
        for (int time = liftOff - kBefore * frame; time <= touchDown + kBehind * frame; time += step) {
            if (liftOff < time && time < touchDown)
                motion.depth =
                    std::max(motion.depth, GetDepthOfSwingingFoot(record, side, time) / leg.totalLength);
            else
                EvaluateBodyOnLegs(record, time, 1);
            knees.push_back(leg.current.joint[ElbowOrKnee]);
        }
        // Samples are half a frame apart, so the turn within one frame is between every second
        // pair of them. Neighbours would show only half of it.
        for (std::size_t i = 2; i < knees.size(); ++i)
            motion.turn = std::max(motion.turn, std::abs(double(knees[i]) - knees[i - 2]));
        // Brings longer frames to the same measure: where a frame lasts two gait frames, the turn
        // is halved.
        motion.turn *= double(kGaitFrame) / frame;
        return motion;
    }

    SkeletonRecord& record;
    LimbRecord& leg;
    LimbKeyList& keys;
    const int side, liftOff, touchDown, first, last;
    std::vector<LimbKeyRecord> formerKeys;
};

// A swing lasts from the end of one footstep to the start of the next of the same foot. Those from
// one and a half to eight gait frames are passed on, unless their middle lies in a free-form
// period, the leg is locked or it has no keys.
template <typename Action>
void ForEachQuickSwing(const SkeletonRecord& record, Action action) {
    constexpr int kShortest = 3 * kGaitFrame / 2, kLongest = 8 * kGaitFrame;
    const FootprintTrack& track = record.footsteps;
    for (int side = 0; side < 2; ++side) {
        const StepList& steps = track.sideLists[side];
        const bool isLocked = adaptLocks[side == 0 ? AdaptLockRightLeg : AdaptLockLeftLeg] != 0;
        if (isLocked || record.legs[side].keys.records.empty()) continue;
        for (std::size_t i = 1; i < steps.size(); ++i) {
            const int liftOff = steps[i - 1].End(), touchDown = steps[i].start, time = touchDown - liftOff;
            if (time >= kShortest && time <= kLongest && !track.IsInFreeFormPeriod(liftOff + time / 2))
                action(side, liftOff, touchDown);
        }
    }
}

}  // namespace

void EaseQuickSwings(SkeletonRecord& record, int from, int to) {
    ForEachQuickSwing(record, [&](int side, int liftOff, int touchDown) {
        // A swing that reaches beyond the range is left out as a whole, so callers widen the range
        // first with IncludeQuickSwings.
        if (from <= liftOff && touchDown <= to) QuickSwing(record, side, liftOff, touchDown).Ease();
    });
}

void IncludeQuickSwings(const SkeletonRecord& record, int* from, int* to) {
    // The tests use the range as it was given. With the widened one, a swing could pull in the
    // next, depending on the order they come in.
    const int start = *from, end = *to;
    ForEachQuickSwing(record, [&](int, int liftOff, int touchDown) {
        // A range from 100 to 200 and a swing from 80 to 110 give a start of 80. A touch-down
        // right at 100 counts too; the smaller value wins if both feet swing there.
        if (liftOff < start && start <= touchDown) *from = std::min(*from, liftOff);
        if (liftOff <= end && end < touchDown) *to = std::max(*to, touchDown);
    });
}

}  // namespace kavel
