#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// The key-info page.
void UpdatePropKeySection(KavMaster& rig);

}  // namespace kavel
