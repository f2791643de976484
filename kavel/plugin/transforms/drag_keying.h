// The end of a drag sets the keys.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

void KeyMovedPart(KavMaster& rig, int part, int link, int t);

}  // namespace kavel
