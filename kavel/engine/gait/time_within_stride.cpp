#include "kavel/engine/gait/time_within_stride.h"

#include <algorithm>
#include <climits>
#include <cmath>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// From the last landing or lift-off before a time to the next one behind it; empty when one lies within.
Interval FindPhaseAround(const FootprintTrack& footsteps, const Interval& time) {
    int start = INT_MIN, end = INT_MAX;
    for (const StepList& steps : footsteps.sideLists)
        for (const StepEntry& step : steps)
            for (const int edge : {step.start, step.End()}) {
                if (edge <= time.Start())
                    start = std::max(start, edge);
                else if (edge >= time.End())
                    end = std::min(end, edge);
                else
                    return {};
            }
    return start == INT_MIN || end == INT_MAX ? Interval() : Interval(start, end);
}

// A foot needs its time from one footstep to the next.
bool LeavesTimeToSwing(const FootprintTrack& footsteps, const Interval& time) {
    constexpr int kQuickSwing = 8 * kGaitFrame;
    const int length = time.End() - time.Start();
    for (const StepList& steps : footsteps.sideLists)
        for (std::size_t i = 1; i < steps.size(); ++i) {
            const int lifted = steps[i - 1].End(), landed = steps[i].start;
            if (lifted <= time.Start() && time.End() <= landed && landed - lifted - length < kQuickSwing)
                return false;
        }
    return true;
}

bool HasKeyWithin(const KeyTrack& track, const Interval& time) {
    return std::ranges::any_of(
        track.keys, [&](const Key& key) { return time.Start() < key.time && key.time < time.End(); });
}

bool IsSwungByGait(const LimbRecord& leg, const Interval& phase) {
    for (int k = 0; k < int(leg.keys.records.size()); ++k) {
        const Key& key = leg.keys.track->keys[k];
        if (phase.Start() < key.time && key.time < phase.End() && key.posedBy != PosedBy::Gait) return false;
    }
    return true;
}

}  // namespace

bool HasOnlyKeysOfGait(const KeyTrack& track, const Interval& stride) {
    constexpr double kMiddle = 0.46;  // as keys count their places, up to a frame behind the end
    constexpr double kNear = 0.05;
    const double length = double(stride.Length()) + kGaitFrame;
    return std::ranges::all_of(track.keys, [&](const Key& key) {
        const bool isWithin = stride.Start() < key.time && key.time < stride.End();
        return !isWithin || std::abs((key.time - stride.Start()) / length - kMiddle) < kNear;
    });
}

bool LiesWithinStride(const SkeletonRecord& record, const Interval& time) {
    constexpr int kShortest = 3 * kGaitFrame;
    const FootprintTrack& footsteps = record.footsteps;
    if (record.freeForm || record.layerBelow || footsteps.count == 0 || footsteps.HasInactiveFootsteps())
        return false;
    const Interval phase = FindPhaseAround(footsteps, time);
    if (phase.IsEmpty() || phase.Length() - time.Length() < kShortest ||
        !LeavesTimeToSwing(footsteps, time) ||
        footsteps.IsInFreeFormPeriod(time.Start() + int(time.Length() / 2)))
        return false;
    for (int part = -1; NextPartId(record, part);) {
        const KeyTrack* track = GetPartKeyTrack(record, part);
        if (track && !IsLegGroupPartId(part) && HasKeyWithin(*track, time) &&
            !HasOnlyKeysOfGait(*track, phase))
            return false;
    }
    return std::ranges::all_of(record.legs, [&](const LimbRecord& leg) { return IsSwungByGait(leg, phase); });
}

}  // namespace kavel
