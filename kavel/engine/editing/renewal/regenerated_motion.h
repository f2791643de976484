// Motion that is generated anew for footsteps that changed, and joined with what the animator keyed. The
// operations share working records: none may run inside another.
#pragma once

namespace kavel {

struct SkeletonRecord;

// Of the new motion: all keys, in place of the former ones, or those that its gait needs beside them.
enum class TakenKeys { All, Missing };

// Generates footstep motion in the second record; out, whose change range says where the footsteps changed,
// takes the keys inside the range from it and all others from the first record.
void MergeRegeneratedMotion(SkeletonRecord& record, SkeletonRecord& regenerated, SkeletonRecord& out,
                            TakenKeys taken);
// The same in place, where the footsteps changed between two times. Returns the new motion of all footsteps,
// which is there until another one is generated.
const SkeletonRecord& RegenerateMotion(SkeletonRecord& record, int from, int to, TakenKeys taken);

// Footsteps whose motion is made anew, and from when to when.
struct FootstepSpan {
    int first, last;
    int start, end;
};

// The feet come to the next footsteps from another side, and stay as they came until they leave them: these
// belong to the span, too. A recording goes on as soon as they have landed.
FootstepSpan GetSpanToRenew(const SkeletonRecord& record, int first, int last);

// All motion there, joined to that before and behind it. Feet posed in the air keep to the body where they go
// elsewhere than before.
void RenewMotion(SkeletonRecord& record, const FootstepSpan& span, bool goesElsewhere = false);

}  // namespace kavel
