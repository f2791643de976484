// The main page's buttons for what of the rig is shown.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

class KavMaster;

inline HIMAGELIST displayImages = nullptr;
void LoadDisplayImageList();  // from the resource library, unless there are some

void RefreshDisplayButtons(KavMaster& rig);
void UpdateFootstepDisplayButton(KavMaster& rig);

}  // namespace kavel
