// Whether the offset of the whole rig can be folded into its keys.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

bool CanCollapseMoveAll(KavMaster& rig);

}  // namespace kavel
