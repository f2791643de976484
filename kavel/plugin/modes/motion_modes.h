// Modes in which the rig shows its motion flow or its mix in place of its own motion.
#pragma once

namespace kavel {

class KavMaster;

void EnterMotionFlowMode(KavMaster& rig);
void ExitMotionFlowMode(KavMaster& rig);
void EnterMixerMode(KavMaster& rig, bool withUndo);
void ExitMixerMode(KavMaster& rig, bool redraw);
void ResyncMixerRecord(KavMaster& rig);

}  // namespace kavel
