#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Switching modes, and conversions between footsteps and free form.
void EnterFigureMode(KavMaster& rig);
void EnterFigureModeEx(KavMaster& rig, bool withUndo);
void ExitFigureMode(KavMaster& rig, bool refresh);
void ExitFigureModeEx(KavMaster& rig, bool refresh, bool withUndo);
void PropagateFigureToLayers(KavMaster& rig);

}  // namespace kavel
