#pragma once

#include "kavel/mixer/mixer_main.h"

namespace kavel {

// Mouse, for the left pane and the track pane.
unsigned MakeMouseState(const MixerMain& editor, WPARAM keys, LPARAM position, POINT& point);  // MouseFlag
void UpdateDragTarget(MixerMain& editor, POINT point, DragKind kind);

}  // namespace kavel
