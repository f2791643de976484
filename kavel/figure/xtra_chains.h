// Chains of further links that hang from any part of the body, by index.
#pragma once

class INode;

namespace kavel {

class KavMaster;

INode* AddXtraChain(KavMaster& rig, int links, int parentPart, int parentLink);
bool AddOppositeXtra(KavMaster& rig, int xtra);
bool RemoveXtra(KavMaster& rig, int xtra, bool saveUndo);
void AttachXtraToNode(KavMaster& rig, int xtra, INode* parent, bool resetOrientation, bool refresh);
bool CanAttachXtraToNode(KavMaster& rig, int xtraId, INode* node);
void SortXtras(KavMaster& rig);

}  // namespace kavel
