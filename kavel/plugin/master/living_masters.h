// All masters but scratch ones, so that the rigs of a scene are found without a walk over its nodes.
#pragma once

#include <vector>

namespace kavel {

class KavMaster;

void AddLivingMaster(KavMaster& master);
void RemoveLivingMaster(KavMaster& master);
const std::vector<KavMaster*>& LivingMasters();  // also those of deleted rigs that undo keeps

}  // namespace kavel
