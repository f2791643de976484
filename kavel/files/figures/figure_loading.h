// Loads a figure file into a rig.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

int LoadFigureFile(KavMaster& rig, const char* path, bool waitCursor, int promptMode, bool undo,
                   bool structure, bool twists);

}  // namespace kavel
