// The window that shows and edits one clip: its name, its file, the range that scripts play.
#pragma once

#include "kavel/motionflow/windows/flow_windows.h"
#include "platform/windows/handles.h"

namespace kavel {

struct ClipDialog {
    HWND window = nullptr;  // null while it is closed
    FlowReference flow;
    int clip = 0;  // id
};
ClipDialog& GetClipDialog();

void OpenClipDialog(MoFlow& flow, Snippet& clip, HWND owner);  // or shows another clip in the open one
void OpenClipDialogForSelectedItem(MoFlow& flow, HWND owner);
void RefreshClipDialog();
void ShowClipAgain(MoFlow& flow);  // after the flow changed as a whole: closes when the clip is gone
void CloseClipDialog(bool post);   // post: once the present message is done with

}  // namespace kavel
