// Keys that hold a hand or foot to a place in the world or on another node. The place is the key's own. How
// the limb is bent to get there follows from where the body and that node are at the key's time: it is solved
// anew when these move.
#pragma once

#include <vector>

namespace kavel {

class KavMaster;

void UpdateIKObjectKeys(KavMaster& rig, int part, int t);  // of the limb
void UpdateAllIKObjectKeys(KavMaster& rig);
void LetHeldKeysWait(KavMaster& rig);  // they are solved when the rig is posed next, once for many edits
// To a node of it, or to a rig that does so or hangs from it, and so on.
std::vector<KavMaster*> CollectRigsThatHoldOn(KavMaster& master);
// Of those that hold on to a rig that has moved, or look at it: where no clip plays, their own motion begins.
void LetClipsFollow(KavMaster& rig);
// Of the rig and of all that move with it. Whoever tells of a changed rig (change_notification.h) has it
// done.
void UpdateDependentIKObjectKeys(KavMaster& rig);

}  // namespace kavel
