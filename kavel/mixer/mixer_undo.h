#pragma once

#include "kavel/mixer/mixer_main.h"

namespace kavel {

void PutMixMainRest(MixerMain& editor, int kept);  // undo of what the editor shows; UndoKept

}  // namespace kavel
