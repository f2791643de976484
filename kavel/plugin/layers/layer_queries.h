#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Layers and in-place mode.
bool IsInPlaceMode(KavMaster& rig);

}  // namespace kavel
