#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Clearing, mirroring, held limbs, bent paths.
void BendHorizontalKeys(KavMaster& rig, float angle);
void FinishPathBend(KavMaster& rig);

}  // namespace kavel
