// Figure mode: the rig stands in its rest pose and is reshaped.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

void EnterFigureMode(KavMaster& rig);
void EnterFigureModeEx(KavMaster& rig, bool withUndo);
void ExitFigureMode(KavMaster& rig, bool refresh);
void ExitFigureModeEx(KavMaster& rig, bool refresh, bool withUndo);
void PropagateFigureToLayers(KavMaster& rig);

}  // namespace kavel
