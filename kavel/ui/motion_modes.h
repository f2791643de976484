#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Switching modes, and conversions between footsteps and free form.
void EnterMotionFlowMode(KavMaster& rig);
void ExitMotionFlowMode(KavMaster& rig);
void EnterMixerMode(KavMaster& rig, bool withUndo);
void ExitMixerMode(KavMaster& rig, bool redraw);
void ResyncMixerRecord(KavMaster& rig);

}  // namespace kavel
