/*
 * Works out where times go when a stretch is taken out of a walk. If the stretch lies within one
 * even stride, everything from its end on moves forward by its length. Otherwise, for a recorded
 * body, the strides around it are widened until they last at least twice as long, and all times in
 * them are compressed evenly. If neither is possible the returned function is empty, which callers
 * have to check before they call it.
 */
#include "kavel/engine/gait/time_within_stride.h"

#include <algorithm>
#include <climits>
#include <cmath>

#include "kavel/engine/gait/key_posers.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// From the last landing or lift-off before a time to the next one behind it.
struct Strides {
    Interval time;      // empty at the ends of the walk
    bool isOne = true;  // no foot lands or is lifted in between
};

// Edges of both feet are taken together. With edges at 100, 130 and 160, a time from 110 to 120
// gives 100 to 130 as one stride; from 105 to 140 it gives 100 to 160 and isOne is false.
Strides FindStridesAround(const FootprintTrack& footsteps, const Interval& time) {
    int start = INT_MIN, end = INT_MAX;
    bool isOne = true;
    for (const StepList& steps : footsteps.sideLists)
        for (const StepEntry& step : steps)
            for (const int edge : {step.start, step.End()}) {
                if (edge <= time.Start())
                    start = std::max(start, edge);
                else if (edge >= time.End())
                    end = std::min(end, edge);
                else
                    isOne = false;
            }
    return {start == INT_MIN || end == INT_MAX ? Interval() : Interval(start, end), isOne};
}

// A foot needs its time from one footstep to the next.
bool LeavesTimeToSwing(const FootprintTrack& footsteps, const Interval& time) {
    constexpr int kQuickSwing = 8 * kGaitFrame;
    const int length = time.End() - time.Start();
    for (const StepList& steps : footsteps.sideLists)
        for (std::size_t i = 1; i < steps.size(); ++i) {
            const int lifted = steps[i - 1].End(), landed = steps[i].start;
            // Only a swing that holds the whole stretch is tested. One of 20 frames that loses 14
            // would keep 6, less than the 8 it needs.
            if (lifted <= time.Start() && time.End() <= landed && landed - lifted - length < kQuickSwing)
                return false;
        }
    return true;
}

bool HasKeyWithin(const KeyTrack& track, const Interval& time) {
    return std::ranges::any_of(
        track.keys, [&](const Key& key) { return time.Start() < key.time && key.time < time.End(); });
}

}  // namespace

bool HasOnlyKeysOfGait(const KeyTrack& track, const Interval& stride) {
    // Keys right on the landing or lift-off don't count, and a track without keys in between
    // passes.
    return std::ranges::all_of(track.keys, [&](const Key& key) {
        return key.time <= stride.Start() || stride.End() <= key.time || key.posedBy == PosedBy::Gait;
    });
}

static bool IsEvenStride(const SkeletonRecord& record, const Interval& stride, const Interval& gone) {
    constexpr int kShortest = 3 * kGaitFrame;
    if (stride.Length() - gone.Length() < kShortest || !LeavesTimeToSwing(record.footsteps, gone))
        return false;
    // Parts other than legs stand in the way only if they have a key inside the stretch and
    // somebody else than the gait posed them in this stride. A posed hand without a key in there
    // just moves along.
    for (int part = -1; NextPartId(record, part);) {
        const KeyTrack* track = GetPartKeyTrack(record, part);
        if (track && !IsLegGroupPartId(part) && HasKeyWithin(*track, gone) &&
            !HasOnlyKeysOfGait(*track, stride))
            return false;
    }
    // Legs are judged more strictly: a foreign key anywhere in the stride is enough to refuse,
    // unless the leg is recorded over the stretch.
    return std::ranges::all_of(record.legs, [&](const LimbRecord& leg) {
        return HasOnlyKeysOfGait(*leg.keys.track, stride) || IsRecorded(*leg.keys.track, gone);
    });
}

// The shortest ones with as much time as is taken out of them. Empty where the walk is too short for that, or
// where a foot would lose a whole footstep.
static Interval FindRecordedStrides(const SkeletonRecord& record, const Interval& gone) {
    const FootprintTrack& footsteps = record.footsteps;
    for (const StepList& steps : footsteps.sideLists)
        for (const StepEntry& step : steps)
            if (gone.Start() <= step.start && step.End() <= gone.End()) return {};
    Interval strides = FindStridesAround(footsteps, gone).time;
    // One tick more on either side puts the present edges inside, so that the next search finds
    // those beyond. It ends when the strides are long enough, or empty because the walk has no
    // further edge. For 30 ticks gone, strides of 40 are widened once more, as 60 are needed.
    while (!strides.IsEmpty() && strides.Length() < 2 * gone.Length())
        strides = FindStridesAround(footsteps, {strides.Start() - 1, strides.End() + 1}).time;
    return !strides.IsEmpty() && IsRecorded(*record.horizontalKeys.track, strides) ? strides : Interval();
}

NewTimes GetTimesOfQuickerStride(const SkeletonRecord& record, const Interval& gone) {
    const FootprintTrack& footsteps = record.footsteps;
    if (record.freeForm || record.layerBelow || footsteps.count == 0 || footsteps.HasInactiveFootsteps() ||
        footsteps.IsInFreeFormPeriod(gone.Start() + int(gone.Length() / 2)))
        return {};
    const int length = int(gone.Length());
    const auto [stride, isOne] = FindStridesAround(footsteps, gone);
    if (!stride.IsEmpty() && isOne && IsEvenStride(record, stride, gone))
        return [=](int t) { return t >= gone.End() ? t - length : t; };
    const Interval strides = FindRecordedStrides(record, gone);
    if (strides.IsEmpty()) return {};
    // This is never less than a half, as the strides last at least twice the length. For strides
    // from 100 to 180 with 20 gone it is 0.75: a time of 140 goes to 130, and 180 goes to 160,
    // just where the plain shift behind the strides puts it.
    const double left = 1 - double(length) / double(strides.Length());
    return [=](int t) {
        return t >= strides.End()     ? t - length
               : t <= strides.Start() ? t
                                      : strides.Start() + int(std::lround((t - strides.Start()) * left));
    };
}

}  // namespace kavel
