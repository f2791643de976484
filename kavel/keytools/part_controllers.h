#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Which parts may be keyed, and keys on all of them.
Control* GetPartController(KavMaster& rig, int part, int link);

}  // namespace kavel
