// The chosen tracks of the centre of mass and the host's tool go together: moving takes the horizontal one,
// and so on.
#pragma once

namespace kavel {

class KavMaster;

bool SyncCOMTrackMaskFromHostTool(KavMaster& rig);
void RefreshAfterCOMTrackChange(KavMaster& rig);
// Rig parts are turned about their own axes when the host's tool asks for local coordinates.
void UpdateLocalCoordsFlagFromSelection(KavMaster& rig);
void ApplyLocalCoordsFlag();                  // the host's coordinate system follows the flag
void UpdateLocalCoordinates(KavMaster& rig);  // both

}  // namespace kavel
