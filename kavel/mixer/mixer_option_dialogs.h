#pragma once

#include "kavel/mixer/mixer_main.h"

namespace kavel {

// Menus, toolbars and dialogs.
void ShowOptionsDialog(MixerMain& editor);
bool MixdownOptionsDialog(MixerMain& editor);

}  // namespace kavel
