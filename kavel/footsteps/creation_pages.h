// The page on which footsteps are created, and the dialog for many of them.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

class KavMaster;

void UpdateGaitControls();                      // the open page shows the gait and its times
void LeaveFootstepCreation(KavMaster& master);  // ends its mode when it runs

LRESULT MultipleFootstepsDlgProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam);

}  // namespace kavel
