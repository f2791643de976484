// Props that change hands.
#pragma once

namespace kavel {

class KavMaster;

// A prop's keys know where it is on each hand, for the key at which it changes hands: it would jump there when a hand
// comes another way than before. Run it when the rig's motion has changed.
void FollowHandsOfProps(KavMaster& rig);

}  // namespace kavel
