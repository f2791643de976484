// The sizes that the meshes of the nodes show.
#pragma once

namespace kavel {

class KavMaster;

void UpdateNodeObjectScale(KavMaster& rig, int part, int link);
void UpdateAllNodeObjectScales(KavMaster& rig, bool storeDimensions);

}  // namespace kavel
