// Motion of footsteps that go on from those which have theirs.
#pragma once

namespace kavel {

struct SkeletonRecord;

// What the animator poses freely between footsteps stays beside those that have motion, or wherever it is.
enum class KeptPoses { BesideMotion, All };

// Generates footstep motion from a time on. The scratch record has the same structure.
void RebuildMotionFromFootsteps(SkeletonRecord& record, SkeletonRecord& scratch, int time,
                                KeptPoses kept = KeptPoses::BesideMotion);

}  // namespace kavel
