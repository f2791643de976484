// The sizes that the meshes of the nodes show.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

void UpdateNodeObjectScale(KavMaster& rig, int part, int link);
void UpdateAllNodeObjectScales(KavMaster& rig, bool storeDimensions);

}  // namespace kavel
