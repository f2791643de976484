// Where a footstep was deleted its foot steps in the air, and the arms go on swinging to that.
#pragma once

#include <optional>

#include "platform/host/core/scene_time.h"

namespace kavel {

struct SkeletonRecord;

// After footsteps got other times and their keys followed, before these are told their new places. A foot
// that has no time left for such a step goes to its next footstep in a single swing, which is yet to be made.
// Returns from when to when this concerns the figure.
std::optional<Interval> LeaveOutHurriedSteps(SkeletonRecord& record);

}  // namespace kavel
