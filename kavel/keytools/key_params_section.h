// The key-info page: how the motion passes through the current key, and the place of the part.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

void UpdateKeyParamsSection(KavMaster& rig);

}  // namespace kavel
