// Loads a motion file into a rig.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

int LoadMotionFile(KavMaster& rig, const char* path, bool waitCursor, int promptMode, bool undo);

}  // namespace kavel
