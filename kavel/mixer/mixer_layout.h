#pragma once

#include "kavel/mixer/mixer_main.h"

namespace kavel {

// The window.
void UpdateLayout(MixerMain& editor, bool moveChildren);

// Time and scrolling.
void ApplyVerticalScroll(MixerMain& editor, int newPosition);
RECT VisiblePart(const MixerMain& editor, HWND pane);  // of one that scrolls vertically

}  // namespace kavel
