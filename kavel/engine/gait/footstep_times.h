// The time that a range of a rig's footsteps covers.
#pragma once

namespace kavel {

struct SkeletonRecord;

// With the steps of each foot up to the footsteps around the range: from the end of the step before to the
// start of the one behind it. Without a valid range all footsteps.
void GetFootstepRangeTimes(const SkeletonRecord& record, int first, int last, int* start, int* end);

// With the neighbours that overlap the range. Without a valid range the whole motion.
void GetFootstepSpanTimes(const SkeletonRecord& record, int first, int last, int* start, int* end);

}  // namespace kavel
