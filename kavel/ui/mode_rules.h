// Which modes may be switched now, and which files loaded and saved. Buttons and actions ask the same rule.
#pragma once

namespace kavel {

class KavMaster;

enum ModeAction : int {
    ActionFigureMode = 40144,
    ActionFootstepMode = 40145,
    ActionMotionFlowMode = 40146,
    ActionBufferMode = 40147,
    ActionRubberBand = 40149,
    ActionInPlace = 40151,
    ActionInPlaceX = 40152,
    ActionInPlaceY = 40153,
    ActionMixerMode = 40154,
    ActionLoadFile = 40163,
    ActionSaveFile = 40164,
};

bool IsModeActionEnabled(KavMaster& master, int action);  // true for every other action

}  // namespace kavel
