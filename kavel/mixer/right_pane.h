#pragma once

#include "kavel/mixer/mixer_main.h"

namespace kavel {

// The window.
void UpdateAtTime(MixerMain& editor);  // the weights that the right pane shows
void UpdateWeightButtons(MixerMain& editor);

}  // namespace kavel
