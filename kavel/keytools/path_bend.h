// Bends the way that a rig in free form takes.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

void BendHorizontalKeys(KavMaster& rig, float angle);
void FinishPathBend(KavMaster& rig);

}  // namespace kavel
