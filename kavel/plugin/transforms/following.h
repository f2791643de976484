// Whom the limbs and the head of a rig follow. A limb may follow a node that moves with another one, and so
// on, but none follows itself: it would have no place.
#pragma once

#include <vector>

class INode;

namespace kavel {

class KavMaster;

INode* GetFollowedNode(const KavMaster& master, int part);  // null: none
// False for a node that moves with the part, also by way of other rigs.
bool CanFollow(KavMaster& master, int part, INode* node);
// From now on, instead of the former one. Null lets go. False, and nothing done, for what can't be followed.
bool Follow(KavMaster& master, int part, INode* node);
// The rigs that a node moves with: its own, those that carry it, and whom the part it belongs to holds on to
// or looks at, and so on.
std::vector<KavMaster*> CollectRigsThatMove(INode* node);

}  // namespace kavel
