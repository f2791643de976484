// Stretches of motion that are copied, cut out, inserted and appended between rigs.
//
// What only one of two rigs has is left out. Of the Xtras those count that come before the first missing one.
// The operations share working records: none may run inside another.
#pragma once

namespace kavel {

struct SkeletonRecord;

// The motion of footsteps from a to b, in free form of the times from a to b. It then begins at 0.
void ExtractMotionRange(const SkeletonRecord& source, SkeletonRecord& destination, int a, int b);

// The same of a rig on footsteps, in a record that becomes the rig's figure. Its motion can be inserted in
// others.
void CopyFootsteps(const SkeletonRecord& from, SkeletonRecord& to, int first, int last);

// Puts a motion in at the start of a footstep. False, and nothing changed, when the footsteps do not fit.
bool InsertMotionAtFootstep(SkeletonRecord& source, SkeletonRecord& destination, int footstep);

// out: the first motion and then the second, whose path goes on from there.
void AppendMotion(SkeletonRecord& first, SkeletonRecord& second, SkeletonRecord& out);

}  // namespace kavel
