#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Motion, footstep and capture files.
int SaveMotionDialog(KavMaster& rig);

}  // namespace kavel
