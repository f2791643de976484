// The dialog that saves a motion, or a stretch of it.
#pragma once

#include "kavel/files/motions/motion_file.h"

namespace kavel {

class KavMaster;

int SaveMotionDialog(KavMaster& rig, int layer = kAllLayers);

}  // namespace kavel
