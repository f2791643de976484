// The dialogs that choose which objects a mixer moves.
#pragma once

#include "kavel/mixer/window/mixer_main.h"

namespace kavel {

void AddHostObjectMixer(MixerMain& editor);
void EditSelectedHostObjectMixer(MixerMain& editor);

}  // namespace kavel
