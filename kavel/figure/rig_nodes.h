#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Creation: the record from the structure settings, then the nodes from the record.
void BuildRigNodes(KavMaster& rig, Interface* creation);  // null outside interactive creation
void CreatePartNodes(KavMaster& rig, int part, int count, Interface* creation);
INode* CreatePartLinkNode(KavMaster& rig, int part, int link, Interface* creation);

}  // namespace kavel
