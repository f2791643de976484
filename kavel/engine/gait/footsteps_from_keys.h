// Footsteps that follow the leg keys: after a leg was keyed otherwise, its footsteps lie where the foot is.
#pragma once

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

// Which footsteps have leg keys of their own.
void UpdateActiveFootsteps(SkeletonRecord& record);

int UpdateFootstepFromLegKey(SkeletonRecord& record, int side, int key);  // returns the key's time
void UpdateFootstepsFromLegKeys(SkeletonRecord& record);
Vec GetFootGroundPointAtKey(SkeletonRecord& record, int side, int time);

}  // namespace kavel
