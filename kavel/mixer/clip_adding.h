#pragma once

#include "kavel/mixer/mixer_main.h"

namespace kavel {

// Clips from files. False: nothing came of it.
bool AddClipFilesToTrack(MixerMain& editor);
bool AddReservoirClipsToTrack(MixerMain& editor);

}  // namespace kavel
