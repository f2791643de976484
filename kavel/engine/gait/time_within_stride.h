// Time that goes from the midst of a stride.
#pragma once

#include "kavel/engine/gait/footstep_key_places.h"
#include "platform/host/base/interval.h"

namespace kavel {

struct KeyTrack;
struct SkeletonRecord;

// Whether nobody posed the part between a landing or lift-off and the next one.
bool HasOnlyKeysOfGait(const KeyTrack& track, const Interval& stride);

// Where all that comes later, and what is around it, goes to when this time is taken out of a walk that only
// gets quicker there. None where the time goes with all that happens in it.
//
// Of the motion of a gait it has to lie within one stride, in which nobody posed anything that would go with
// it: that is as even as before. A recorded body would leap over time that is missing: the strides that it
// belongs to are quicker, too, as long as that leaves half of them.
NewTimes GetTimesOfQuickerStride(const SkeletonRecord& record, const Interval& gone);

}  // namespace kavel
