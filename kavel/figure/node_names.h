#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Names of nodes.
std::string MakeNodeName(KavMaster& rig, int part, int link);
void NameNode(KavMaster& rig, INode* node, int part, int link);
void RenameAllNodes(KavMaster& rig);
void RenameXtraNodes(KavMaster& rig, int xtra);

}  // namespace kavel
