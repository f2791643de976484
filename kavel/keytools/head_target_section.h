// The key-info page: what the head looks at.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

void UpdateHeadTargetRollout(KavMaster& rig);

}  // namespace kavel
