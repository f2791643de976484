// The extra tracks of all of a rig's nodes.
#pragma once

namespace kavel {

class KavMaster;

void ClearAllSubAnimKeys(KavMaster& rig);
// How far they may take the end of a limb at a time: 0 without any.
float GetWayOfExtraTracks(KavMaster& rig, int limb, int t);

}  // namespace kavel
