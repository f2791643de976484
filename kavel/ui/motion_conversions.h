// The conversions between footsteps and free form, with their questions.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

void ConvertToFreeForm(KavMaster& rig);
int ConvertToFootSteps(KavMaster& rig);

}  // namespace kavel
