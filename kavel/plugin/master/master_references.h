// A rig's references to its nodes.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

void ClearNodeTables(KavMaster& rig);
void RebuildNodeRefs(KavMaster& rig);
void FinishNodeSetup(KavMaster& rig);

}  // namespace kavel
