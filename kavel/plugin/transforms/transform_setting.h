// Setting a node's transform: the edit that the host hands to a controller.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

void SetPartValue(KavMaster& rig, int part, int link, int t, PartTransformRecord& record, int commit,
                  int method, Control* controller);

}  // namespace kavel
