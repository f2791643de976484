/*
 * Keeps a sorted list of separate stretches, to which single times or whole ranges are added. Both
 * ways look for the first stretch that doesn't end before the new time, which works only while the
 * list stays in order.
 */
#include "kavel/engine/keys/changed_times.h"

#include <algorithm>

#include "platform/host/core/scene_time.h"

namespace kavel {

bool AddChangedTime(ChangedTimes& times, int t) {
    const int frame = GetTicksPerFrame();
    const auto next =
        std::find_if(times.begin(), times.end(), [t](const Interval& i) { return t <= i.End(); });
    if (next != times.end() && next->Start() <= t) return false;
    // One that lies between two stretches joins both.
    const bool joinsFormer = next != times.begin() && int64_t(t) - next[-1].End() == frame;
    const bool joinsNext = next != times.end() && int64_t(next->Start()) - t == frame;
    // With frames of 160 ticks, 480 closes the gap between [0, 320] and [640, 800] and leaves [0,
    // 800].
    if (joinsFormer && joinsNext) {
        next->SetStart(next[-1].Start());
        times.erase(next - 1);
    } else if (joinsNext) {
        next->SetStart(t);
    } else if (joinsFormer) {
        next[-1].SetEnd(t);
    } else {
        times.insert(next, Interval(t, t));
    }
    return true;
}

bool MergeChangedInterval(ChangedTimes& times, const Interval& range) {
    if (range.IsEmpty()) return false;
    const auto first =
        std::find_if(times.begin(), times.end(), [&](const Interval& i) { return range.Start() <= i.End(); });
    // From first up to last are the stretches that overlap the range or share an end with it. One
    // that is a frame away stays apart, unlike in AddChangedTime.
    const auto last =
        std::find_if(first, times.end(), [&](const Interval& i) { return range.End() < i.Start(); });
    if (last - first == 1 && *first == range) return false;
    Interval merged = range;
    std::for_each(first, last, [&](const Interval& i) { merged += i; });
    times.insert(times.erase(first, last), merged);
    return true;
}

bool MergeChangedIntervals(ChangedTimes& times, const ChangedTimes& added) {
    bool isAnyNew = false;
    for (const Interval& range : added) isAnyNew |= MergeChangedInterval(times, range);
    return isAnyNew;
}

}  // namespace kavel
