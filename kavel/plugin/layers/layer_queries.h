// Which state of its layers a rig shows.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

bool IsInPlaceMode(KavMaster& rig);

// Before another layer is shown: sizes that extra tracks have changed are none of the layer's own.
void LeaveLayer(KavMaster& rig);

}  // namespace kavel
