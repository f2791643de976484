// Time that goes from the midst of a stride.
#pragma once

#include "platform/host/base/interval.h"

namespace kavel {

struct KeyTrack;
struct SkeletonRecord;

// Whether nobody posed the part between a landing or lift-off and the next one. A gait keys it there, and in
// the middle.
bool HasOnlyKeysOfGait(const KeyTrack& track, const Interval& stride);

// Whether both feet do the same during all of it, as a gait made them, and enough of that is left without it.
// Nobody posed anything in that time which would go with it: the stride is quicker then, but as even as
// before.
bool LiesWithinStride(const SkeletonRecord& record, const Interval& time);

}  // namespace kavel
