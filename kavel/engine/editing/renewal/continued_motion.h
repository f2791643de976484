// The first motion of a rig's footsteps.
#pragma once

namespace kavel {

struct SkeletonRecord;

// Generates footstep motion from a time on, in place of all that was there.
void RebuildMotionFromFootsteps(SkeletonRecord& record, int time);

}  // namespace kavel
