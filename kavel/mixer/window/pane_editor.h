// What the dialog procedures of the mixer window's panes begin with. The editor comes as the pane's
// parameter, and its field for the pane is set as long as that lives. Null before the first message.
#pragma once

#include "kavel/mixer/window/mixer_main_state.h"

namespace kavel {

class MixerMain;

MixerMain* PaneEditor(HWND window, unsigned message, LPARAM lParam, HWND MixerWindows::*pane);

}  // namespace kavel
