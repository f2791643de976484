// Turns a part.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

void RotatePart(KavMaster& rig, int part, int link, int t, PartTransformRecord& request, bool drag);
void SetTurnFromRotation(KavMaster& rig, int part, int link, int t, PartTransformRecord& request);

}  // namespace kavel
