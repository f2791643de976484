#pragma once

#include "kavel/mixer/mixer_main.h"

namespace kavel {

// Clips from files. False: nothing came of it.
void ShowMixerDestinationFileDialog(MixerMain& editor);
void RunClipFileCommand(MixerMain& editor);
void RunTransitionFileCommand(MixerMain& editor);

}  // namespace kavel
