// Where one clip can go over into another without a slide or a jump of the feet. Times are those of the
// clips.
#pragma once

#include <functional>

#include "kavel/engine/math/values.h"

namespace kavel {

struct SkeletonRecord;

// A clip whose times are warped or scaled tells where in its motion a time lies. Empty: there.
using ClipTimes = std::function<int(int)>;

// Where the user lets the search look. Frames.
struct TransitionSearchSettings {
    int searchEntireClip = 1;
    int preferredLength = 10;
    int rangeBefore = 20;
    int rangeAfter = 20;
};

// Ends are not included.
struct TransitionWindow {
    int sourceLow = 0, sourceHigh = 0;
    int destinationLow = 0, destinationHigh = 0;
};
// The end of the one clip and the beginning of the other. Both must hold the transition: its length may
// shrink.
TransitionWindow ComputeTransitionSearchWindow(int sourceStart, int sourceEnd, int destinationStart,
                                               int destinationEnd, int& length);

// The place in the window where the legs of both clips are nearest to each other while a transition plays;
// the earliest of equal ones. Legs that move in both clips count only while the other one moves too. None
// below 1e6: both times stay.
float SearchTransitionPoints(SkeletonRecord& source, SkeletonRecord& destination,
                             const TransitionWindow& window, int length, const ClipTimes& sourceTimes,
                             const ClipTimes& destinationTimes, int& sourceTime, int& destinationTime);

// How far a foot that stands may move in a frame.
float GetStandingFootThreshold(SkeletonRecord& record);

void GetFootPivotPositions(SkeletonRecord& record, int time,
                           Point positions[2]);  // of the balls, in the world

}  // namespace kavel
