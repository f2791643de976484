#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Switching modes, and conversions between footsteps and free form.
void EnterScaleStrideMode(KavMaster& rig);
void ExitScaleStrideMode(KavMaster& rig);
void EnterMoveAllMode(KavMaster& rig);
void ExitMoveAllMode(KavMaster& rig);
void ShowMoveAllMode(KavMaster& rig);  // its centre of mass tells whether the mode is on

}  // namespace kavel
