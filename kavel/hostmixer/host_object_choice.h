#pragma once

#include "kavel/mixer/mixer_main.h"

namespace kavel {

// Host objects.
void AddHostObjectMixer(MixerMain& editor);
void EditSelectedHostObjectMixer(MixerMain& editor);

}  // namespace kavel
