#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// The whole figure, also as an external reference.
void SetLegAnkleAttach(KavMaster& rig, float attachment, int leg);

}  // namespace kavel
