// Makes the nodes of a rig, as its record has them.
#pragma once

class INode;
class Interface;

namespace kavel {

class KavMaster;

void BuildRigNodes(KavMaster& rig, Interface* creation);  // null outside interactive creation
void CreatePartNodes(KavMaster& rig, int part, int count, Interface* creation);
INode* CreatePartLinkNode(KavMaster& rig, int part, int link, Interface* creation);

}  // namespace kavel
