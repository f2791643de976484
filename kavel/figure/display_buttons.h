// The main page's buttons for what of the rig is shown.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

void RefreshDisplayButtons(KavMaster& rig);
void UpdateFootstepDisplayButton(KavMaster& rig);

}  // namespace kavel
