// Paints the panes of the mixer's window.
#pragma once

#include "kavel/mixer/window/mixer_main.h"

namespace kavel {

void PaintTrackPane(MixerMain& editor);
void PaintLeftPane(MixerMain& editor);
void PaintRightPane(MixerMain& editor);
void PaintRuler(MixerMain& editor);
void DrawTimeCursor(MixerMain& editor, int x);  // exclusive-or: twice takes it away
void MoveSplitterFeedback(MixerMain& editor, int x,
                          bool isFirst);  // of the drag of the boundary between two panes

}  // namespace kavel
