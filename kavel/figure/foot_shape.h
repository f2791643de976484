// Where the ankle joins the foot.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

void SetLegAnkleAttach(KavMaster& rig, float attachment, int leg);

}  // namespace kavel
