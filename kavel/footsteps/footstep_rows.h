// Many footsteps at once: a straight row with strides and timing that may change along it.
#pragma once

#include "kavel/engine/keys/footstep_timing.h"

namespace kavel {

class KavMaster;
struct MultFprintParams;
struct SkeletonRecord;

// The timing that goes with a stride and the time from one footstep's start to the next one's.
FootstepTiming ComputeAutoTiming(int gait, float legLength, float stride, int cycle);

// Gives the first and the last footstep of a row, of the present gait, the timing of their strides. The first
// one's is that of all new footsteps.
void UpdateStartAutoTiming(SkeletonRecord& record, const MultFprintParams& row);
void UpdateEndAutoTiming(SkeletonRecord& record, const MultFprintParams& row);

// Whether all footsteps of a row find their place. If not, the user is told.
bool ValidateMultipleFootprints(KavMaster& master, MultFprintParams& row);

}  // namespace kavel
