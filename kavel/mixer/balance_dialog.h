#pragma once

#include "kavel/mixer/mixer_main.h"

namespace kavel {

// Menus, toolbars and dialogs.
void OpenBalanceDialog(MixerMain& editor);
void UpdateBalanceDialog(MixerMain& editor);
void CloseBalanceDialog(MixerMain& editor, bool post);

}  // namespace kavel
