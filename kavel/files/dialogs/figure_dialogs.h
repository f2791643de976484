// The dialogs that load and save figures. False: the user cancelled, or the file was refused.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

bool LoadFigureDialog(KavMaster& rig, bool redraw, int flag);
bool SaveFigureDialog(KavMaster& rig);

}  // namespace kavel
