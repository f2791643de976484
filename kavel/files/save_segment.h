// Which stretch of the motion the save dialog writes.
#pragma once

namespace kavel {

struct SaveSegment {
    int SegmentStart = 0;
    int SegmentEnd = 0;
    int SegmentOption = 1;
    int RangeFromAnimationOnce = 1;  // the next dialog takes its range from the animation
};

inline SaveSegment saveSegment;

}  // namespace kavel
