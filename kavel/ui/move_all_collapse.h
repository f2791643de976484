#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Kinds of rotation keys, the move-all offset, the rig's name.
bool CanCollapseMoveAll(KavMaster& rig);

}  // namespace kavel
