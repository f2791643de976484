// How a motion file is loaded: what the user chooses in the open dialog, and a script with each load.
#pragma once

#include "kavel/files/resources.h"

namespace kavel {

struct MotionLoadOptions {
    int MatchFileStructure =
        0;                   // the rig becomes the file's figure. Otherwise the motion is fitted to the rig
    int ZeroFootHeight = 1;  // setting: the feet come down to the ground
    int ScaleIKObjectSize = 0;
    int PromptForDuplicates = 0;  // host objects of names that the scene has

    // What travels along. The choices are the radio buttons: all, or those selected in a list.
    int LoadHostObjects = 1;
    int HostObjectsChoice = motion_open_panel::AllObjects;
    int LoadControllers = 1;
    int ControllersChoice = motion_open_panel::AllTracks;
    int RetargetChoice = 0;  // host objects grow with the rig, in one of these ways
};

// What the user chose last, with which the next dialog begins. Loads by others leave it alone.
inline MotionLoadOptions motionLoadOptions;

}  // namespace kavel
