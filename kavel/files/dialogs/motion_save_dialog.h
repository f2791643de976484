// The dialog that saves a motion, or a stretch of it.
#pragma once

#include "kavel/files/motions/motion_file.h"
#include "kavel/plugin/master/master.h"

namespace kavel {

int SaveMotionDialog(KavMaster& rig, int layer = kAllLayers);

}  // namespace kavel
