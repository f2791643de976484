#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// The structure page.
void RefreshHeightSpinner(KavMaster& rig);

}  // namespace kavel
