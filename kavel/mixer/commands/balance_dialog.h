// The small window in which the user sets how a mix keeps its balance.
#pragma once

#include "kavel/mixer/window/mixer_main.h"

namespace kavel {

void OpenBalanceDialog(MixerMain& editor);
void UpdateBalanceDialog(MixerMain& editor);
void CloseBalanceDialog(MixerMain& editor, bool post);

}  // namespace kavel
