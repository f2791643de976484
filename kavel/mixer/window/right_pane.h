// The right pane, which shows weights at the present time.
#pragma once

#include "kavel/mixer/window/mixer_main.h"

namespace kavel {

void UpdateAtTime(MixerMain& editor);  // the weights that the right pane shows
void UpdateWeightButtons(MixerMain& editor);

}  // namespace kavel
