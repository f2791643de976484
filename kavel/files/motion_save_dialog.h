// The dialog that saves a motion, or a stretch of it.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

int SaveMotionDialog(KavMaster& rig);

}  // namespace kavel
