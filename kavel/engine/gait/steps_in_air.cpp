/*
 * Finds the gaps between two footsteps of a foot that have become too short for the step in the
 * air they hold, and deletes the leg keys inside them. Those keys still store the length of their
 * former period, which is compared with the present gap. The spans found on both legs are merged
 * into one, and within it the keys of arms, spine and head that belong to the gait's poses are
 * thinned out. An empty result means that no step was left out.
 */
#include "kavel/engine/gait/steps_in_air.h"

#include <algorithm>
#include <climits>
#include <cmath>

#include "kavel/engine/gait/upper_body_generation.h"
#include "kavel/engine/keys/footstep_periods.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// Between two keys the foot comes ahead, stays behind as if it stood, and comes ahead again.
bool DoesStep(const LimbRecord& leg, int liftOff, int touchDown) {
    constexpr double kOnTheSpot = 0.1;  // in leg lengths
    const LimbKeyList& list = leg.keys;
    const Point start = list.records[liftOff].endPosition;
    const Vec way = list.records[touchDown].endPosition - start;
    const double length = Dot(way, way);
    // Both sides are squared lengths. A foot that hardly gets anywhere leaves here, before
    // anything is divided by its way.
    if (length < std::pow(kOnTheSpot * leg.totalLength, 2)) return false;
    // Progress is a share of the way, and the landing key has exactly 1. Parts of 0.7, 0.1 and 1
    // make a step: the foot falls back by 0.6, then gains 0.9, and both are more than 0.5.
    double farthest = 0, nearest = 1;
    bool stood = false;
    for (int k = liftOff + 1; k <= touchDown; ++k) {
        const double part = Dot(list.records[k].endPosition - start, way) / length;
        farthest = std::max(farthest, part);
        if (farthest - part > 0.5) stood = true;
        nearest = stood ? std::min(nearest, part) : 1;
        if (stood && part - nearest > 0.5) return true;
    }
    return false;
}

template <typename List>
void DeleteHurriedSwings(List& list, const GaitPoses& gait, const Interval& time) {
    constexpr int kHurried = 6 * kGaitFrame;
    // Going backwards measures each key against the next one that is kept. Of keys at frames 0, 4,
    // 8, 12 and 20 only that at 8 goes, since 4 is then 8 frames from 12. The first and the last
    // key stay.
    for (int k = int(list.records.size()) - 2; k > 0; --k) {
        const int at = list.track->keys[k].time;
        if (time.InInterval(at) && list.track->keys[k + 1].time - at < kHurried &&
            gait.Include(list.records[k]))
            list.DeleteKey(k);
    }
}

}  // namespace

std::optional<Interval> LeaveOutHurriedSteps(SkeletonRecord& record) {
    constexpr int kStepTakes = 24 * kGaitFrame;  // with the swings before and behind it
    if (adaptLocks[AdaptLockTime]) return {};
    int from = INT_MAX, to = 0;
    for (int side = 0; side < 2; ++side) {
        LimbKeyList& list = record.legs[side].keys;
        const StepList& steps = record.footsteps.sideLists[side];
        const auto arePressedIntoAFrame = [&list](int first, int next) {
            for (int k = first; k + 1 < next; ++k)
                if (list.track->keys[k + 1].time - list.track->keys[k].time < kGaitFrame) return true;
            return false;
        };
        for (std::size_t step = 0; step + 1 < steps.size(); ++step) {
            const int start = steps[step].End(), end = steps[step + 1].start;
            const int first = list.track->FindKeyAfterTime(start),
                      next = list.track->FindKeyAtOrAfterTime(end);
            // The keys at first - 1 and at next are read as lift-off and landing, so both have to
            // exist.
            if (first == 0 || first >= next || next >= int(list.records.size())) continue;
            int former = 0;
            for (int k = first; k < next; ++k)
                former = std::max(former, list.track->keys[k].footstepPeriodLength);
            // A gap of 20 frames is looked at further if its period had 30, but not if it had 20
            // before.
            if (end - start >= std::min(kStepTakes, former)) continue;
            const bool isPressed =
                former > std::max(kStepTakes, 2 * (end - start)) && arePressedIntoAFrame(first, next);
            if (!isPressed && !DoesStep(record.legs[side], first - 1, next)) continue;
            for (int k = next - 1; k >= first; --k) list.DeleteKey(k);
            // What is left of a free-form period reaches beyond that.
            const auto isLeftOver = [&list](int k) {
                return k < int(list.records.size()) &&
                       list.track->keys[k].footstepPeriodKind == InFreeFormPeriod;
            };
            // The landing key has moved up to index first by now, so first + 1 is the key behind
            // it.
            while (isLeftOver(first + 1) && list.track->keys[first + 1].time < end + kGaitFrame)
                list.DeleteKey(first + 1);
            from = std::min(from, steps[step].start);
            to = std::max(to, end);
        }
    }
    if (from > to) return {};
    const GaitPoses gait(record);
    for (LimbRecord& arm : record.Arms()) DeleteHurriedSwings(arm.keys, gait, {from, to});
    DeleteHurriedSwings(record.spine.keys, gait, {from, to});
    DeleteHurriedSwings(record.headKeys, gait, {from, to});
    return Interval(from, to);
}

}  // namespace kavel
