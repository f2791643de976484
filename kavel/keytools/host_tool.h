// The chosen tracks of the centre of mass and the host's tool go together: moving takes the horizontal one,
// and so on.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

bool SyncCOMTrackMaskFromHostTool(KavMaster& rig);
void RefreshAfterCOMTrackChange(KavMaster& rig);
void UpdateLocalCoordsFlagFromSelection(KavMaster& rig);

}  // namespace kavel
