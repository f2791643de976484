// Props that change hands.
#pragma once

namespace kavel {

class KavMaster;
struct PropKeyList;

// A prop's keys know where it is on each hand, for the key at which it changes hands: it would jump there
// when a hand comes another way than before. Run it when the rig's motion has changed.
void FollowHandsOfProps(KavMaster& rig);

// At its key the prop stays where it is, whatever it hangs from.
void HangPropKey(KavMaster& rig, PropKeyList& list, int key, int posSpace, int rotSpace);

}  // namespace kavel
