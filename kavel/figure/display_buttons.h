#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// What of the rig is shown.
void RefreshDisplayButtons(KavMaster& rig);
void UpdateFootstepDisplayButton(KavMaster& rig);

}  // namespace kavel
