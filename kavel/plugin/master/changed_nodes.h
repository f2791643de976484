// Tells the host which nodes an edit of one part has moved.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

void NotifyChangedNodes(KavMaster& rig, int part, int link, const PartTransformRecord* request, int t);

}  // namespace kavel
