#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// The head's target.
void UpdateHeadTargetRollout(KavMaster& rig);

}  // namespace kavel
