// How the next motion file is loaded. The panel of the open dialog and scripts set the same choices, which are
// those of all rigs.
#pragma once

#include "kavel/files/resources.h"

namespace kavel {

struct MotionLoadOptions {
    int MatchFileStructure = 0;  // the rig becomes the file's figure. Otherwise the motion is fitted to the rig
    int ZeroFootHeight = 1;      // setting: the feet come down to the ground
    int ScaleIKObjectSize = 0;
    int PromptForDuplicates = 0;  // host objects of names that the scene has

    // What travels along. The choices are the radio buttons: all, or those selected in a list.
    int LoadHostObjects = 1;
    int HostObjectsChoice = motion_open_panel::AllObjects;
    int LoadControllers = 1;
    int ControllersChoice = motion_open_panel::AllTracks;
    int RetargetChoice = 0;  // host objects grow with the rig, in one of these ways

    // Set by who opens the dialog.
    int StructureOptionAvailable = 1;
    int ZeroHeightOptionAvailable = 1;
    int NoHostObjectLoad = 0;
    int SeveralFilesMode = 0;  // several files can be chosen, for no rig
};

inline MotionLoadOptions motionLoadOptions;

}  // namespace kavel
