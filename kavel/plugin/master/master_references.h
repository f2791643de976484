#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// The node tables, filled as the monitors of the nodes report.
void ClearNodeTables(KavMaster& rig);
void RebuildNodeRefs(KavMaster& rig);
void FinishNodeSetup(KavMaster& rig);

}  // namespace kavel
