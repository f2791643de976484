#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Figure files.
bool LoadFigureDialog(KavMaster& rig, bool redraw, int flag);
bool SaveFigureDialog(KavMaster& rig);

}  // namespace kavel
