// The twist of a chain about its length, which its links share.
#pragma once

namespace kavel {

class KavMaster;

// Spreads the twist between the ends over the links. A bias above a half gives more of it to the last ones.
void SmoothChainTwist(KavMaster& master, int part, float bias);
// Takes it out of all links, on demand of all but the last one.
void ZeroChainTwist(KavMaster& master, int part, bool keepLast);
void ZeroChainRotations(KavMaster& master, int part);  // the whole chain becomes straight

}  // namespace kavel
