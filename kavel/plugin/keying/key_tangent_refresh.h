// Tangents of keys that were edited, computed anew, and the function curves that show them.
#pragma once

namespace kavel {

class KavMaster;
enum class TangentSides;  // engine/structure/limb_key_upkeep.h

// False for a track without tangents, and where no curve shows the link.
bool RecomputeKeyTangentsAndRefresh(KavMaster& rig, int part, int link, int key, TangentSides sides);
// Of all selected keys of the link; answers for the last one.
bool RecomputeSelectedKeyTangents(KavMaster& rig, int part, int link);

}  // namespace kavel
