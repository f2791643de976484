#pragma once

#include "kavel/mixer/mixer_main.h"

namespace kavel {

// Menus, toolbars and dialogs.
void UpdateToolbar(MixerMain& editor);
void UpdateMenuChecks(MixerMain& editor);
void UpdateModeMenu(MixerMain& editor);

}  // namespace kavel
