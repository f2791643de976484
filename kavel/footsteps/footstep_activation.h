#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Footsteps: creation, keys, changes of many.
void ApplyPendingFootstepChanges(KavMaster& rig);  // ends a floating paste

}  // namespace kavel
