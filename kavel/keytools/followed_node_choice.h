// The object that a hand or foot follows.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

void SetIKObjectFromParts(KavMaster& rig, int limb, int objectPart, int objectLink);
void UpdateIKObjectMatrixForPart(KavMaster& rig, int part, int t);

}  // namespace kavel
