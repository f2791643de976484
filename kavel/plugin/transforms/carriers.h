// Objects that carry rigs, or what hands and feet hold: a door moves its handle, a cart its rider. The host
// tells of the object that moves, not of what hangs from it, while keys that hold on to that are solved for
// one place.
#pragma once

class INode;

namespace kavel {

class KavMaster;

// By another rig, which in-place mode only shows there.
bool IsCarriedOnSpot(KavMaster& rig);

void WatchCarriers(KavMaster& rig);  // of what its hands and feet hold, by whoever reads where that is
// The keys of all limbs that the node takes along, or that hold on to such, are solved when their rigs are
// posed next.
void LetKeysFollow(INode& moved);

}  // namespace kavel
