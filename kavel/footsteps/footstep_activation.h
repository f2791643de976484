// New footsteps become motion.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

void ApplyPendingFootstepChanges(KavMaster& rig);  // ends a floating paste

}  // namespace kavel
