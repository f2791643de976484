// Makes clips of the script that the motion flow plays. False: nothing came of it.
#pragma once

#include "kavel/mixer/window/mixer_main.h"

namespace kavel {

bool ConvertScriptToClips(MixerMain& editor);

}  // namespace kavel
