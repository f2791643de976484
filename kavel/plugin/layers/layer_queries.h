// Which state of its layers a rig shows.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

bool IsInPlaceMode(KavMaster& rig);

}  // namespace kavel
