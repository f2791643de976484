// The page with the tools for keys.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

void UpdateKeyframingToolsRollout(KavMaster& rig);

}  // namespace kavel
