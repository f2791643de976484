// The window that shows and edits one transition. Opened for an item of the active script it also shows the
// postures that are blended there.
#pragma once

#include "kavel/motionflow/windows/flow_windows.h"
#include "platform/windows/handles.h"

namespace kavel {

struct TransitionEditor {
    HWND window = nullptr;  // null while it is closed
    FlowReference flow;
    int transition = 0;  // id
    int item = -1;       // of the active script, which goes over to the next one; -1: opened in the graph

    // A ghost of each clip, the one that is left first.
    struct Ghost {
        int frame = -1;          // in the clip's time; -1: none
        bool follows = true;     // the scene's time, until the user chooses a frame
        bool isReached = false;  // by the active script
    };
    Ghost ghosts[2];
    int ghostItem = -1;  // where the script plays the transition
};
TransitionEditor& GetTransitionEditor();
Transition* GetEditedTransition(MoFlow& flow);  // null when it shows none of the flow

void OpenTransitionDialog(MoFlow& flow, Transition& transition, int item, HWND owner);
void OpenTransitionDialogForSelectedItem(MoFlow& flow, HWND owner);
void FillTransitionDialog(MoFlow& flow);
void ShowTransitionAgain(MoFlow& flow);  // after the flow changed; closes when the transition is gone
void CloseTransitionDialog(bool post);   // post: once the present message is done with

// What the window shows of its ghosts.
void ShowGhostFrames(MoFlow& flow);
void ShowGhostLegStates(MoFlow& flow);

void UpdateGhostReach(MoFlow& flow);
void FollowTime(MoFlow& flow, int t);  // ghosts that do

}  // namespace kavel
