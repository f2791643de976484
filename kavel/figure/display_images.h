// The pictures on the buttons that say what of a rig is shown.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

inline HIMAGELIST displayImages = nullptr;

void LoadDisplayImageList();  // from the resource library, unless there are some

}  // namespace kavel
