// Figure mode: the rig stands in its rest pose and is reshaped.
#pragma once

#include "kavel/plugin/modes/mode_switches.h"

namespace kavel {

class KavMaster;

// withUndo: as a step of its own; else as part of the caller's.
void EnterFigureMode(KavMaster& rig, bool withUndo = true);
struct FigureModeExit {
    bool withUndo = true;
    bool scaleStrides = modeSwitches.ScaleStrideMode != 0;  // with longer legs the rig covers more ground
};
void ExitFigureMode(KavMaster& rig, bool refresh, const FigureModeExit& how = {});
void RefitClipsToFigure(KavMaster& rig, bool scaleStrides);  // those of its flow and its mix
void PropagateFigureToLayers(KavMaster& rig);

}  // namespace kavel
