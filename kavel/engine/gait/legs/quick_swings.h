// Feet that have only some frames for the way to their next footstep, as where that was made earlier, or the
// one before it longer. Lifted as in a stride that has its time, such a foot would fold its knee and stretch
// it again within two or three frames.
#pragma once

namespace kavel {

struct SkeletonRecord;

// The heel leaves the ground earlier there, and the foot goes lower and more evenly, as far as the knee needs
// it. Run it between two times where the legs have just followed their footsteps: the keys keep the places
// that they were made for, and go there again once there is time.
void EaseQuickSwings(SkeletonRecord& record, int from, int to);

// Such a swing follows its footsteps as a whole.
void IncludeQuickSwings(const SkeletonRecord& record, int* from, int* to);

}  // namespace kavel
