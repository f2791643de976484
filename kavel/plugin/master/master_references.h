// A rig's references to its nodes.
#pragma once

namespace kavel {

class KavMaster;

void ClearNodeTables(KavMaster& rig);
void RebuildNodeRefs(KavMaster& rig);
void FinishNodeSetup(KavMaster& rig);

}  // namespace kavel
