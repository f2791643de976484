// The key-info page: what a prop hangs from.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

void UpdatePropKeySection(KavMaster& rig);

}  // namespace kavel
