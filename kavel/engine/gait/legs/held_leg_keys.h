// Leg keys that hold the foot where they have it.
#pragma once

namespace kavel {

struct SkeletonRecord;

// Holds the foot where it is in every leg key that is on a footstep or held already, and sets that key again.
void RegenerateLegFootstepKeys(SkeletonRecord& record);

}  // namespace kavel
