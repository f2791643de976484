// The mouse in the left pane, which bears the names.
#pragma once

#include "kavel/mixer/window/mixer_main.h"

namespace kavel {

void UpdateDragTarget(MixerMain& editor, POINT point, DragKind kind);

}  // namespace kavel
