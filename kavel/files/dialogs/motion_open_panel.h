// The panel below the dialogs that open motion files. It tells what the file under the pointer holds, and
// sets how it is loaded. With its end the choices are final, also those of the rig's table of host objects.
#pragma once

#include "kavel/files/motions/motion_load_options.h"
#include "platform/windows/handles.h"

namespace kavel {

class KavMaster;

struct MotionOpenPanel {
    MotionLoadOptions& choices;
    KavMaster* rig = nullptr;      // null: the files are for no rig
    bool offersStructure = false;  // to match the file's
    bool offersZeroHeight = true;
    bool offersHostObjects = false;
    bool severalFiles = false;
};
// Runs the dialog that was prepared with the panel's procedure. False when the user cancels.
bool OpenWithMotionPanel(const MotionOpenPanel& panel);
LRESULT MotionOpenHookProc(HWND panel, unsigned message, WPARAM wParam, LPARAM lParam);

// The button that folds the lower part of the panels for motion files away.
void AddExpandButton(HWND panel);
// Handles the button's messages. The unfolded panel reaches down to a control.
bool FollowExpandButton(HWND panel, unsigned message, WPARAM wParam, int lowestControl);

}  // namespace kavel
