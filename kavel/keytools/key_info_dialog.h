// The track view's dialog for a key of a rig.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

class TVKeyInfo {
  public:
    void UpdateDialog();  // shows the key anew

    HWND window = nullptr;
};

}  // namespace kavel
