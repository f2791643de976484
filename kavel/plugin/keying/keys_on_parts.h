// Sets keys on several parts at once.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// wholeChains: of a chain all links get keys, and the masks gain them.
void SetKeysOnParts(KavMaster& rig, int t, int mode, const PartFlags& parts, LinkTrackMasks& masks,
                    bool wholeChains);

}  // namespace kavel
