// Modes that change how edits work: strides that follow the figure, joints that take the lengths
// beside them along, and moving the whole rig.
#pragma once

namespace kavel {

class KavMaster;

void EnterScaleStrideMode(KavMaster& rig);
void ExitScaleStrideMode(KavMaster& rig);
void SwitchRubberBandMode(bool isOn);
void EnterMoveAllMode(KavMaster& rig);
void ExitMoveAllMode(KavMaster& rig);
void ShowMoveAllMode(KavMaster& rig);  // its centre of mass tells whether the mode is on

}  // namespace kavel
