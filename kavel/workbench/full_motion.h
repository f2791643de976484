// What a rig moves by few keys, with a key in every frame.
#pragma once

#include <vector>

namespace kavel {

class KavMaster;
class LayersCopy;

// Keys the parts from their first key to their last one. The copy starts as the rig's record with all its keys.
void KeyEveryFrame(KavMaster& master, LayersCopy& copy, const std::vector<int>& parts);

}  // namespace kavel
