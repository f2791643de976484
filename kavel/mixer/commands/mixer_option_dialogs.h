// The dialogs for the options of the mixer and of mixdowns. False: cancelled.
#pragma once

#include "kavel/mixer/window/mixer_main.h"

namespace kavel {

void ShowOptionsDialog(MixerMain& editor);
bool MixdownOptionsDialog(MixerMain& editor);

}  // namespace kavel
