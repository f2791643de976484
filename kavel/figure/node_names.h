// Names of a rig's nodes, made from the rig's own name.
#pragma once

#include <string>

class INode;

namespace kavel {

class KavMaster;

std::string MakeNodeName(KavMaster& rig, int part, int link);
void NameNode(KavMaster& rig, INode* node, int part, int link);
void RenameAllNodes(KavMaster& rig);
void RenameXtraNodes(KavMaster& rig, int xtra);

}  // namespace kavel
