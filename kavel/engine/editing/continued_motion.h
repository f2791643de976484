// The first motion of a rig's footsteps.
#pragma once

namespace kavel {

struct SkeletonRecord;

// Generates footstep motion from a time on, in place of all that was there. The scratch record has the same
// structure.
void RebuildMotionFromFootsteps(SkeletonRecord& record, SkeletonRecord& scratch, int time);

}  // namespace kavel
