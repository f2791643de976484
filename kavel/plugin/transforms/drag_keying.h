#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// The end of a drag sets the keys.
void KeyMovedPart(KavMaster& rig, int part, int link, int t);

}  // namespace kavel
