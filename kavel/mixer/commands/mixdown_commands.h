// Commands that play mixes and mixdowns, and compute these. Each is an undo step of its own.
#pragma once

#include "kavel/mixer/window/mixer_main.h"

namespace kavel {

void PlayMix(MixerMain& editor, Mixer& mixer);
void PlayMixdown(MixerMain& editor, Mixer& mixer);
void PlaySelectedMixes(MixerMain& editor);
void PlaySelectedMixdowns(MixerMain& editor);
void SetSelectedKavelsMixerMode(MixerMain& editor, bool on);
void ComputeMixdown(MixerMain& editor);
void DiscardMixdowns(MixerMain& editor);
void CopyMixdownsToKavels(MixerMain& editor);

}  // namespace kavel
