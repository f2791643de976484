// The arms and legs that the host's selection concerns.
#pragma once

#include <vector>

namespace kavel {

class KavMaster;

// Of the rig, each once, when a node of it or of its digits is selected.
std::vector<int> GetSelectedLimbs(KavMaster& master);

}  // namespace kavel
