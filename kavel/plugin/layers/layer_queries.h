// Which state of its layers a rig shows.
#pragma once

namespace kavel {

class KavMaster;

bool IsInPlaceMode(KavMaster& rig);

// Before another layer is shown: sizes that extra tracks have changed are none of the layer's own.
void LeaveLayer(KavMaster& rig);

}  // namespace kavel
