// The controller whose track holds the keys of a part.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

Control* GetPartController(KavMaster& rig, int part, int link);

}  // namespace kavel
