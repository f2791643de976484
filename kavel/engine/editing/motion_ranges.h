// Stretches of motion that are copied, cut out, inserted, appended and merged between rigs.
//
// What only one of two rigs has is left out. Of the Xtras those count that come before the first missing one.
// The operations share working records: none may run inside another.
#pragma once

namespace kavel {

struct SkeletonRecord;

// The motion of footsteps from a to b, in free form of the times from a to b. It then begins at 0.
void ExtractMotionRange(const SkeletonRecord& source, SkeletonRecord& destination, int a, int b);

// Puts a motion in at the start of a footstep. False, and nothing changed, when the footsteps do not fit.
bool InsertMotionAtFootstep(SkeletonRecord& source, SkeletonRecord& destination, int footstep);

// out: the first motion and then the second, whose path goes on from there.
void AppendMotion(SkeletonRecord& first, SkeletonRecord& second, SkeletonRecord& out);

// In place of all keys from a time on.
void ReplaceMotionFromTime(SkeletonRecord& destination, const SkeletonRecord& source, int time);
// Generates footstep motion from a time on. The scratch record has the same structure.
void RebuildMotionFromFootsteps(SkeletonRecord& record, SkeletonRecord& scratch, int time);

// Generates footstep motion in the second record; out, whose change range says where the footsteps changed,
// takes the keys inside the range from it and all others from the first record.
void MergeRegeneratedMotion(SkeletonRecord& record, SkeletonRecord& regenerated, SkeletonRecord& out,
                            bool mergeLegs, bool mergeBody);

}  // namespace kavel
