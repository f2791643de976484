// Leg keys follow the footsteps of their own foot: a key in the middle of a footstep stays there when the
// footstep moves or changes its length.
#pragma once

namespace kavel {

struct SkeletonRecord;

// Run it before the times of footsteps change.
void RecordLegKeyTiming(SkeletonRecord& record);

// Run it after that, with the same footsteps in the lists.
void RetimeLegKeysToFootsteps(SkeletonRecord& record);

}  // namespace kavel
