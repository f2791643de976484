#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Switching modes, and conversions between footsteps and free form.
void ConvertToFreeForm(KavMaster& rig);
int ConvertToFootSteps(KavMaster& rig);

}  // namespace kavel
