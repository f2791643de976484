// Buffer mode: copied footsteps are edited before they are pasted.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

void EnterBufferMode(KavMaster& rig);
void ExitBufferMode(KavMaster& rig);

}  // namespace kavel
