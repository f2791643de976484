// Bakes the motion that a rig's script of clips shows into keys of the rig, on request with repaired legs.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

class KavMaster;

struct UnifyMotionParams {
    float kneeLimit = 2.9f;  // radians: straighter knees of planted feet are bent to it
    int transitionSpan = 6;  // frames
    int fixKnees = 1;
    int keyAllParts = 1;        // every part at every frame
    int fixTransitionLegs = 1;  // key the legs anew where one clip goes over into the next

    int checksBefore[3] = {};  // for Cancel, while the dialog is open
};

// One for the program, until it ends.
UnifyMotionParams& GetUnifyMotionParams();

// Edits the parameters given to the dialog. What is changed counts at once; Cancel brings the check boxes
// back.
LRESULT UnifyMotionDlgProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam);

// Footsteps: creation, keys, changes of many.
bool UnifyMotion(KavMaster& rig, int start, int end, bool quiet);  // false: the user changed his mind

}  // namespace kavel
