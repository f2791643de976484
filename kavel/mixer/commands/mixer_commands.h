// The commands of the mixer's window, by number.
#pragma once

#include "kavel/mixer/window/mixer_main.h"

namespace kavel {

void ShowChangedMixes(MixerMain& editor);  // after an edit, or its undo

bool HandleCommand(MixerMain& editor, int command);  // false: unknown
void SelectTool(MixerMain& editor, int button);
void ShowOptions(MixerMain& editor);  // after a change

int ButtonOfTool(const MixerMain& editor);

}  // namespace kavel
