// Sets keys on several parts at once.
#pragma once

namespace kavel {

class KavMaster;
struct LinkTrackMasks;
struct PartFlags;

// wholeChains: of a chain all links get keys, and the masks gain them.
void SetKeysOnParts(KavMaster& rig, int t, int mode, const PartFlags& parts, LinkTrackMasks& masks,
                    bool wholeChains);

}  // namespace kavel
