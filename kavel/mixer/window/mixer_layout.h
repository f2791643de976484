// Where the parts of the mixer's window lie.
#pragma once

#include "kavel/mixer/window/mixer_main.h"

namespace kavel {

void UpdateLayout(MixerMain& editor, bool moveChildren);
void ShowOtherRows(MixerMain& editor);  // mixers came, went or got other names, also by undo and redo

void ApplyVerticalScroll(MixerMain& editor, int newPosition);
RECT VisiblePart(const MixerMain& editor, HWND pane);  // of one that scrolls vertically

}  // namespace kavel
