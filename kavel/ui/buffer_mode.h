#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Switching modes, and conversions between footsteps and free form.
void EnterBufferMode(KavMaster& rig);
void ExitBufferMode(KavMaster& rig);

}  // namespace kavel
