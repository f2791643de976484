// The menus and toolbars of the mixer's window show what can be done now.
#pragma once

#include "kavel/mixer/window/mixer_main.h"

namespace kavel {

void UpdateToolbar(MixerMain& editor);
void UpdateMenuChecks(MixerMain& editor);
void UpdateModeMenu(MixerMain& editor);

}  // namespace kavel
