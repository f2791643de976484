#pragma once

#include "kavel/mixer/mixer_main.h"

namespace kavel {

// Mouse, for the track pane.
void TrackPaneHitTest(MixerMain& editor, POINT point, bool withTimeCursor = true);
void FindClipDragSource(MixerMain& editor);
void FindDropRow(MixerMain& editor);

}  // namespace kavel
