// The mouse in the track pane, from the press to the end of the drag.
#pragma once

#include "kavel/mixer/window/mixer_main.h"

namespace kavel {

RECT GetSelectionBand(const MixerMain& editor);

void ResetDrag(MixerMain& editor);
bool IsBelowDragThreshold(const MixerMain& editor);
void ShowContextMenu(MixerMain& editor, HMENU menu);

}  // namespace kavel
