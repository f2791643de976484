// What lies under the mouse in the track pane.
#pragma once

#include "kavel/mixer/window/mixer_main.h"

namespace kavel {

void TrackPaneHitTest(MixerMain& editor, POINT point, bool withTimeCursor = true);
void FindClipDragSource(MixerMain& editor);
void FindDropRow(MixerMain& editor);

}  // namespace kavel
