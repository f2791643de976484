// Sets keys on several parts at once.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// The masks gain the links that a chain keys along.
void SetKeysOnParts(KavMaster& rig, int t, int mode, const PartFlags& parts, LinkTrackMasks& masks);

}  // namespace kavel
