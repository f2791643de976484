// Chains of further links that hang from any part of the body, by index.
#pragma once

class INode;

namespace kavel {

class KavMaster;
struct SkeletonRecord;

INode* AddXtraChain(KavMaster& rig, int links, int parentPart, int parentLink);
bool AddOppositeXtra(KavMaster& rig, int xtra);
bool RemoveXtra(KavMaster& rig, int xtra, bool saveUndo);
void AttachXtraToNode(KavMaster& rig, int xtra, INode* parent, bool resetOrientation, bool refresh);
bool CanAttachXtraToNode(KavMaster& rig, int xtraId, INode* node);
bool SortXtras(KavMaster& rig);  // whether any has another number now
// Before the rig takes a figure, whose chains go by number: each of its own, with nodes and keys, stands
// where the figure has it.
void ArrangeXtrasFor(KavMaster& rig, const SkeletonRecord& figure);

}  // namespace kavel
