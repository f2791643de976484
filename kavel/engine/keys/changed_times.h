// Stretches of time that are stale: in order, and apart from each other.
#pragma once

#include <vector>

#include "platform/host/base/interval.h"

namespace kavel {

using ChangedTimes = std::vector<Interval>;

// A time joins the stretch that it is one frame away from. False: it was stale already.
bool AddChangedTime(ChangedTimes& times, int t);

// The stretch takes in all that it touches. False: exactly this one was there already.
bool MergeChangedInterval(ChangedTimes& times, const Interval& range);
bool MergeChangedIntervals(ChangedTimes& times, const ChangedTimes& added);  // false: none was new

}  // namespace kavel
