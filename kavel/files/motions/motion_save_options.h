// What the save dialog writes of a motion. The choices outlive the dialog and are those of all rigs.
#pragma once

#include "kavel/files/resources.h"

namespace kavel {

struct MotionSaveOptions {
    // Only a stretch of the motion, in ticks.
    int SaveSegment = 0;  // setting
    int SegmentStart = 0;
    int SegmentEnd = 0;
    int SegmentOption = 1;           // keys in every frame, in place of the rig's own
    int RangeFromAnimationOnce = 1;  // the next dialog takes its range from the animation

    // What travels along. The choices are the radio buttons: all, or those selected in a list.
    int SaveHostObjects = 1;
    int SaveHostObjectsChoice = motion_save_panel::AllObjects;
    int SaveControllers = 1;
    int SaveControllersChoice = motion_save_panel::AllTracks;

    int SaveWithNextNumber = 0;  // the chosen name counts on: walk01, walk02
};

inline MotionSaveOptions motionSaveOptions;

}  // namespace kavel
