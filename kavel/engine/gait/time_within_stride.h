// Time that goes from the midst of a stride.
#pragma once

#include "platform/host/base/interval.h"

namespace kavel {

struct SkeletonRecord;

// Whether both feet do the same during all of it, as a gait made them, and enough of that is left without it.
// Nobody posed anything there that would go with the time: the stride is quicker then, but as even as before.
bool LiesWithinStride(const SkeletonRecord& record, const Interval& time);

}  // namespace kavel
