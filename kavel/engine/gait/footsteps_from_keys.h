// Footsteps that follow the leg keys: after a leg was keyed otherwise, its footsteps lie where the foot is.
#pragma once

#include "kavel/engine/rig/footstep_search.h"

#include <vector>

#include "kavel/engine/math/values.h"

namespace kavel {

struct FootstepSearchSettings;
struct SkeletonRecord;

// Whether the feet stand by their keys when their footsteps say so. Else the footsteps follow.
bool DoLegKeysFitFootsteps(SkeletonRecord& record);

// Run it after leg keys were edited. Footsteps get the times of their keys; where the gait changed, or with
// force, they are found anew in the motion.
void UpdateAnimationAfterFootstepEdit(SkeletonRecord& record, const FootstepSearchSettings& search,
                                      bool force);

// Run it after these parts got other tracks, or none. Only where the feet or their way have changed footsteps
// are found anew: all others stay as the user laid them, and so do those that have no motion yet, or whose
// body has no way any more.
void UpdateFootstepsAfterTrackEdit(SkeletonRecord& record, const FootstepSearchSettings& search,
                                   const std::vector<int>& parts);

// Which footsteps have leg keys of their own.
void UpdateActiveFootsteps(SkeletonRecord& record);

int UpdateFootstepFromLegKey(SkeletonRecord& record, int side, int key);  // returns the key's time
void UpdateFootstepsFromLegKeys(SkeletonRecord& record);
Vec GetFootGroundPointAtKey(SkeletonRecord& record, int side, int time);

}  // namespace kavel
