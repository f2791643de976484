// Motion that is generated anew for footsteps that changed, and joined with what the animator keyed. The
// operations share working records: none may run inside another.
#pragma once

namespace kavel {

struct SkeletonRecord;

// Generates footstep motion from a time on. The scratch record has the same structure.
void RebuildMotionFromFootsteps(SkeletonRecord& record, SkeletonRecord& scratch, int time);

// Generates footstep motion in the second record; out, whose change range says where the footsteps changed,
// takes the keys inside the range from it and all others from the first record.
void MergeRegeneratedMotion(SkeletonRecord& record, SkeletonRecord& regenerated, SkeletonRecord& out,
                            bool mergeLegs, bool mergeBody);

}  // namespace kavel
