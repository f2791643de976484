#pragma once

#include "kavel/mixer/mixer_main.h"

namespace kavel {

// Commands that are undo steps of their own.
void PlayMix(MixerMain& editor, Mixer& mixer);
void PlayMixdown(MixerMain& editor, Mixer& mixer);
void PlaySelectedMixes(MixerMain& editor);
void PlaySelectedMixdowns(MixerMain& editor);
void SetSelectedKavelsMixerMode(MixerMain& editor, bool on);
void ComputeMixdown(MixerMain& editor);
void DiscardMixdowns(MixerMain& editor);
void CopyMixdownsToKavels(MixerMain& editor);

}  // namespace kavel
