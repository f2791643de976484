// Which of a rig's nodes hangs from which. Whatever moves to another parent stays at its place.
#pragma once

class INode;

namespace kavel {

class KavMaster;
struct XtraRecord;

void LinkRigNodes(KavMaster& master);     // all nodes of a new rig
void Adopt(INode* parent, INode* child);  // nothing happens without either

// Null where there is no such node.
INode* GetLastNode(KavMaster& master, int part);
INode* GetTwistParent(KavMaster& master, int twistPart);
INode* GetXtraParent(KavMaster& master, const XtraRecord& xtra);

}  // namespace kavel
