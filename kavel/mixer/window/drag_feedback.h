// What the user sees during a drag: the cursor and the status line.
#pragma once

#include "kavel/mixer/window/mixer_main.h"

namespace kavel {

void SetTrackPaneCursor(MixerMain& editor, bool editTool, bool live);

void ShowDragStatus(MixerMain& editor);

}  // namespace kavel
