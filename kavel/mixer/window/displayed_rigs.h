// The rigs and objects whose mixes the mixer's window shows.
#pragma once

#include "kavel/mixer/window/mixer_main.h"

namespace kavel {

void AddKavelToDisplay(MixerMain& editor, KavMaster& master);
void ShowKavelInMixer(MixerMain& editor, KavMaster& master);  // and lets the rig play its mix
void AddKavelsDialog(MixerMain& editor);
void RemoveKavelFromDisplay(MixerMain& editor, KavMaster& master);
void RemoveSelectedMixers(MixerMain& editor);
void ForgetMixer(MixerMain& editor, BaseMixer& mixer);  // before it leaves the window
void MarkDisplayedKavels(MixerMain& editor);            // in the rigs, before the scene is saved
int RenumberDisplayedKavels(MixerMain& editor);

}  // namespace kavel
