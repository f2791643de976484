// New clips on the selected track, from files or from the reservoir. False: nothing came of it.
#pragma once

#include "kavel/mixer/window/mixer_main.h"

namespace kavel {

bool AddClipFilesToTrack(MixerMain& editor);
bool AddReservoirClipsToTrack(MixerMain& editor);

}  // namespace kavel
