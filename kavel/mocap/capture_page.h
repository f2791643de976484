// The page of the motion panel from which captures are loaded and converted.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

class KavMaster;

LRESULT MocapRolloutDlgProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam);

// Which of its commands make sense now.
void UpdateCapturePage(KavMaster& master);

// Controls of the motion panel that follow the rig.
void UpdateMocapRolloutButtons(KavMaster& rig);

}  // namespace kavel
