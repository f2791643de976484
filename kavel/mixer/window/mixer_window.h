// The mixer's window as a whole.
#pragma once

#include "kavel/mixer/window/mixer_main.h"

namespace kavel {

void OpenWindow(MixerMain& editor, HWND parent, KavMaster* master);  // floating
void CloseMixerWindow(MixerMain& editor, bool post);
void CloseDialogs(MixerMain& editor, bool post);  // balance, transitions, reservoir
void SetStatus(MixerMain& editor, const char* first, const char* second);

}  // namespace kavel
