// The tracks of a rig in the order in which lists show them.
#pragma once

#include <string>
#include <vector>

#include "kavel/engine/keys/part_ids.h"

class Control;
class INode;

namespace kavel {

class KavMaster;
class KavSlaveControl;

// All Xtras follow, in their order.
inline constexpr int RIG_TRACK_ORDER[] = {
    part::Turn,     part::Horizontal,  part::Vertical,     part::Pelvis, part::LeftLeg, part::RightLeg,
    part::LeftToes, part::RightToes,   part::Spine,        part::Neck,   part::Head,    part::RightArm,
    part::LeftArm,  part::LeftFingers, part::RightFingers, part::Tail,   part::Pony1,   part::Pony2,
    part::Prop1,    part::Prop2,       part::Prop3,
};

// The node controllers of a rig in that order, link by link. Of the selected nodes also twist links.
std::vector<KavSlaveControl*> CollectRigPartControllers(KavMaster& master, bool selectedOnly = false);

// Those of one node: of the centre of mass its horizontal, vertical and turn track. Other nodes have none.
std::vector<KavSlaveControl*> CollectNodeTracks(INode* node);
// The name of its node, with that of the track where the node has several.
std::string GetTrackLabel(KavSlaveControl& track, const char* separator = " ");
// The first extra track of that kind on the node; null without one.
enum class ExtraTrack { Position, Rotation, Scale };
Control* FindNodeExtraTrack(INode* node, ExtraTrack kind);
// What is selected in the open track views, once for each of them. Of any rig without a master.
std::vector<KavSlaveControl*> CollectTrackViewSelectedControllers(const KavMaster* master);

// The rig has no nodes any more.
bool IsMasterGone(KavMaster* master);

// The nodes of a rig from its centre of mass down, without footsteps, tips and bases of Xtras.
struct RigTreeNode {
    INode* node;
    int depth;
};
std::vector<RigTreeNode> CollectRigNodesOfMaster(KavMaster& master);

// What hangs from the rig and belongs to the scene.
std::vector<INode*> CollectNonRigChildren(KavMaster& master, const std::vector<INode*>& nodes);
// Of one link, with the object that holds the limb's end or that the head looks at.
std::vector<INode*> CollectAttachedNodes(KavSlaveControl& link);

}  // namespace kavel
