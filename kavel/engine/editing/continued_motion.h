// Motion of footsteps that go on from those which have theirs.
#pragma once

namespace kavel {

struct SkeletonRecord;

// Generates footstep motion from a time on. The scratch record has the same structure.
void RebuildMotionFromFootsteps(SkeletonRecord& record, SkeletonRecord& scratch, int time);

}  // namespace kavel
