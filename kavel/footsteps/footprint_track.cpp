/*
 * Resets a track and tells when its footsteps begin and end. Both times come from the two side
 * lists alone; each list is in order of start, so its front entry is the earliest of that side and
 * its back entry the latest.
 */
#include "kavel/footsteps/footprint_track.h"

#include <algorithm>
#include <utility>

namespace kavel {

void FootprintTrack::Clear() {
    // A fresh track empties the per-footstep lists together with the count, so they can't get out
    // of step.
    FootprintTrack empty;
    empty.timeBase = timeBase;
    empty.allFreeForm = allFreeForm;
    empty.refReach = refReach;
    empty.refHeight = refHeight;
    empty.refLegLength = refLegLength;
    empty.refPelvisWidth = refPelvisWidth;
    empty.refGravity = refGravity;
    *this = std::move(empty);
}

int FootprintTrack::GetStartTime() const {
    const auto startOf = [](const StepList& steps) { return steps.front().start; };
    if (sideLists[0].empty() && sideLists[1].empty()) return 0;
    if (sideLists[0].empty()) return startOf(sideLists[1]);
    if (sideLists[1].empty()) return startOf(sideLists[0]);
    return std::min(startOf(sideLists[0]), startOf(sideLists[1]));
}

int FootprintTrack::GetEndTime() const {
    // From 0 up: a side whose last entry starts at 640 and lasts 320 gives 960, and an empty track
    // gives 0.
    int end = 0;
    for (const StepList& steps : sideLists)
        if (!steps.empty()) end = std::max(end, steps.back().start + steps.back().duration);
    return end;
}

bool FootprintTrack::GetTimeRange(int* start, int* end) const {
    *start = count ? GetStartTime() : 0;
    *end = count ? GetEndTime() : 0;
    return count != 0;
}

}  // namespace kavel
