// The panel below the dialogs that open motion files. It tells what the file under the pointer holds, and
// sets how it is loaded (motion_load_options.h). With its end the choices are final, also those of the rig's
// table of host objects.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

class KavMaster;

void SetMotionOpenRig(KavMaster* master);  // null: for no rig
LRESULT MotionOpenHookProc(HWND panel, unsigned message, WPARAM wParam, LPARAM lParam);

// The button that folds the lower part of the panels for motion files away.
void AddExpandButton(HWND panel);
// Handles the button's messages. The unfolded panel reaches down to a control.
bool FollowExpandButton(HWND panel, unsigned message, WPARAM wParam, int lowestControl);

}  // namespace kavel
