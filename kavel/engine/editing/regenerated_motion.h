// Motion that is generated anew for footsteps that changed, and joined with what the animator keyed. The
// operations share working records: none may run inside another.
#pragma once

#include <array>
#include <functional>

namespace kavel {

struct AirbornePeriod;
struct SkeletonRecord;

// What the animator poses freely between footsteps stays beside those that have motion, or wherever it is.
enum class KeptPoses { BesideMotion, All };

// Generates footstep motion from a time on. The scratch record has the same structure.
void RebuildMotionFromFootsteps(SkeletonRecord& record, SkeletonRecord& scratch, int time,
                                KeptPoses kept = KeptPoses::BesideMotion);

// Generates footstep motion in the second record; out, whose change range says where the footsteps changed,
// takes the keys inside the range from it and all others from the first record.
void MergeRegeneratedMotion(SkeletonRecord& record, SkeletonRecord& regenerated, SkeletonRecord& out,
                            bool mergeLegs, bool mergeBody);

// Footsteps whose motion is made anew, and from when to when.
struct FootstepSpan {
    int first, last;
    int start, end;
};

// The feet come to the next footsteps from another side, and stay as they came until they leave them: these
// belong to the span, too.
FootstepSpan GetSpanToRenew(const SkeletonRecord& record, int first, int last);

// All motion there, joined to that before and behind it. The other leg may keep its keys.
void RenewMotion(SkeletonRecord& record, const FootstepSpan& span,
                 const std::array<bool, 2>& legs = {true, true});

// For flights that an edit made of others, or of steps. Keys that were found in a motion follow their
// heights, new ones gravity: between two of them the body would jump.
void FlyEvenly(SkeletonRecord& record, const std::function<bool(const AirbornePeriod&)>& isChanged);

}  // namespace kavel
