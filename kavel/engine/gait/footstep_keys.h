// Keys and footsteps of a rig that follow each other.
#pragma once

#include "kavel/engine/keys/step_lists.h"

namespace kavel {

struct LimbKeyList;
struct SkeletonRecord;

// A foot is on a footstep from the first to the last of the leg keys in a row that hold it in place. Gives
// the steps these times, and true when that changes any. A list of fewer than two steps is left alone.
// A leg that follows an object is held by that alone: on the ground it stands where its keys were on
// footsteps.
bool RebuildSideStepsFromLegKeys(StepList& steps, const LimbKeyList& legKeys, bool followsObject = false);

// Keys the height of the centre of mass where the first foot comes down and the last one leaves the ground.
// True when there were new keys.
bool SetVerticalKeysAtStepBoundaries(SkeletonRecord& record);

// Every leg key and vertical key knows where the feet are in their steps. Run it after either moved.
void UpdateKeyFootstepPhases(SkeletonRecord& record);

}  // namespace kavel
