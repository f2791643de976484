// The height of the whole figure, on its page.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

void RefreshHeightSpinner(KavMaster& rig);

}  // namespace kavel
