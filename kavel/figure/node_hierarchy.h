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
INode* GetXtraParent(KavMaster& master, const XtraRecord& xtra);

// The link that twist links hang from. Those of thighs start above the leg, like the thighs.
struct TwistParent {
    int part, link;
};
TwistParent GetTwistParent(int twistPart);

void ParentTwistLinks(KavMaster& rig);
void ReparentThighs(KavMaster& rig, bool trianglePelvis);
void ReparentClavicles(KavMaster& rig, bool triangleNeck);
bool ThighsHangFromSpine(KavMaster& rig);
bool ClaviclesHangFromNeck(KavMaster& rig);

}  // namespace kavel
