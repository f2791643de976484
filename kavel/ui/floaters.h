// The small windows that stay open beside the motion panel: for move-all mode, and for pivots.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

// They serve the rig of the selection, and close when there is none or more than one.
void SyncFloatersToSelection();

// Where the user left such a window. The first time it opens beside the mouse.
struct FloaterPlace {
    void Restore(HWND window) const;
    void Keep(HWND window);

    RECT area = {-1, -1, -1, -1};
};

}  // namespace kavel
