#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Tracks of the centre of mass, in step with the host's tool.
bool SyncCOMTrackMaskFromHostTool(KavMaster& rig);
void RefreshAfterCOMTrackChange(KavMaster& rig);
void UpdateLocalCoordsFlagFromSelection(KavMaster& rig);

}  // namespace kavel
