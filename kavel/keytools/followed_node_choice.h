#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// IK objects and kinds of IK keys.
void SetIKObjectFromParts(KavMaster& rig, int limb, int objectPart, int objectLink);
void UpdateIKObjectMatrixForPart(KavMaster& rig, int part, int t);

}  // namespace kavel
