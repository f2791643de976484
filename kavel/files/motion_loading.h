#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Motion, footstep and capture files.
int LoadMotionFile(KavMaster& rig, const char* path, bool waitCursor, int promptMode, bool undo);

}  // namespace kavel
