// The twist of a chain about its length, which its links share.
#pragma once

namespace kavel {

class KavMaster;

// Spreads the twist between the ends over the links. A bias above a half gives more of it to the last ones.
void SmoothChainTwist(KavMaster& master, int part, float bias);

}  // namespace kavel
