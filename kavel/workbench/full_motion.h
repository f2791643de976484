// What a rig moves by few keys, with a key in every frame.
#pragma once

#include <vector>

namespace kavel {

class KavMaster;
class LayersCopy;
struct SkeletonRecord;

// Before a copy of the rig's record is posed: it reaches from what carries the rig to what its limbs follow
// then.
void FollowNodesAt(KavMaster& master, int time, SkeletonRecord& copy);

// Keys the parts from their first key to their last one. The copy starts as the rig's record with all its
// keys.
void KeyEveryFrame(KavMaster& master, LayersCopy& copy, const std::vector<int>& parts);

}  // namespace kavel
