// Commands that put a clip, a transition or a rig's own motion into a file.
#pragma once

#include "kavel/mixer/window/mixer_main.h"

namespace kavel {

void ShowMixerDestinationFileDialog(MixerMain& editor);
void RunClipFileCommand(MixerMain& editor);
void RunTransitionFileCommand(MixerMain& editor);

}  // namespace kavel
