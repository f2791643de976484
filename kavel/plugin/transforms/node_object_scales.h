#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Sizes.
void UpdateNodeObjectScale(KavMaster& rig, int part, int link);
void UpdateAllNodeObjectScales(KavMaster& rig, bool storeDimensions);

}  // namespace kavel
