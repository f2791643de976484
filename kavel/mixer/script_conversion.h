#pragma once

#include "kavel/mixer/mixer_main.h"

namespace kavel {

// Clips from files. False: nothing came of it.
bool ConvertScriptToClips(MixerMain& editor);

}  // namespace kavel
