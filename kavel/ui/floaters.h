// The small windows that stay open beside the motion panel: for move-all mode, and for pivots.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

// They serve the rig of the selection, and close when there is none or more than one.
void SyncFloatersToSelection();

// Such a window comes back where the user left it. The first time it opens beside the mouse.
struct FloaterPlace {
    // When the window opens and when it goes. In between the host passes it its keys.
    void Open(HWND window) const;
    void Close(HWND window);

    RECT area = {-1, -1, -1, -1};
};

}  // namespace kavel
