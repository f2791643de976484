#pragma once

#include "kavel/mixer/mixer_main.h"

namespace kavel {

// Mouse, for the left pane and the track pane.
void SetTrackPaneCursor(MixerMain& editor, bool editTool, bool live);

// Of the track pane.
void ShowDragStatus(MixerMain& editor);

}  // namespace kavel
