// Nodes of a finished rig that come, go or get another place in its numbering.
#pragma once

class INode;
class Interface;

namespace kavel {

class KavMaster;

void RenumberNode(INode* node, int part, int link);  // undone with the hold; nothing happens without a node
// Xtras hang from nodes, which may have been renumbered: their records name the places where these are now.
void FollowXtraParents(KavMaster& master);
void NotifyNodeChanged(INode* node);  // through its controller

// If the node is selected, another one is instead, so that the motion panel stays with the rig.
void PassSelectionOn(INode* node, INode* successor, Interface* host);

// The part's keys fit its new links.
void ResizePartTracks(KavMaster& master, int part);

// Link counts. changeRecord: the record is reshaped too, else it is already.
void ResizeNodeChain(KavMaster& rig, INode** nodeRow, INode** endNodeSlot, int part, int endNodePart,
                     int oldCount, int newCount, int linkOffset, int endNodeLink);
void DeleteRigNode(KavMaster& rig, INode* node, Interface* host, int fallbackPart);

}  // namespace kavel
