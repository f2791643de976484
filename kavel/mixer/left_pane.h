// The mouse in the left pane, which bears the names.
#pragma once

#include "kavel/mixer/mixer_main.h"

namespace kavel {

unsigned MakeMouseState(const MixerMain& editor, WPARAM keys, LPARAM position, POINT& point);  // MouseFlag
void UpdateDragTarget(MixerMain& editor, POINT point, DragKind kind);

}  // namespace kavel
