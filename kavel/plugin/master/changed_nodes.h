#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Moving.
void NotifyChangedNodes(KavMaster& rig, int part, int link, const PartTransformRecord* request, int t);

}  // namespace kavel
