/*
 * Gathers the tracks and nodes of a rig into flat lists, from the master's node table, the scene's
 * tree or the open track views. GetNodePartLink decides whether a node of the scene belongs to the
 * rig, and the class ID whether a controller is a track itself or a body control that holds three.
 * The lists hold plain pointers, which are good only as long as the scene keeps the objects.
 */
#include "kavel/plugin/controllers/rig_tracks.h"

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/body_control.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/sub_anims.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "platform/host/scene/node.h"
#include "platform/host/track_view/track_sets.h"

namespace kavel {
namespace {

// Adds a node before its children, so a parent stands ahead of what hangs from it and depth grows
// by one per level. A node that is not taken ends its branch: rig nodes below it are not visited.
void CollectRigNodesUnder(KavMaster& master, INode* node, int depth, std::vector<RigTreeNode>& found) {
    int part = 0, link = 0;
    if (!node || !GetNodePartLink(master, node, part, link)) return;
    const bool isLink =
        IsStandardPartId(part) ? part != part::Footprints : IsTwistLinkId(part) || IsXtraId(part);
    if (!isLink) return;
    found.push_back({node, depth});
    for (int i = 0; i < node->ChildCount(); ++i)
        CollectRigNodesUnder(master, node->Child(i), depth + 1, found);
}

}  // namespace

std::vector<KavSlaveControl*> CollectRigPartControllers(KavMaster& master, bool selectedOnly) {
    std::vector<KavSlaveControl*> controllers;
    const auto collect = [&](int id) {
        for (int link = 0, links = CountAllLinks(master, id); link < links; ++link) {
            INode* node = master.GetNode(id, link);
            if (!node || (selectedOnly && !node->Selected())) continue;
            // GetPartController would give null for the twist links collected below, so the wider
            // GetTrackControl is used.
            if (KavSlaveControl* control = GetTrackControl(master, id, link)) controllers.push_back(control);
        }
    };
    for (int id : RIG_TRACK_ORDER) collect(id);
    for (int i = 0; i < GetXtraNodeCount(master); ++i) collect(XtraIndexToId(i));
    // A twist link moves with its limb: whoever chooses it means that one.
    for (int id = part::FirstTwist; selectedOnly && IsTwistLinkId(id); ++id) collect(id);
    return controllers;
}

std::vector<KavSlaveControl*> CollectNodeTracks(INode* node) {
    std::vector<KavSlaveControl*> tracks;
    Control* control = node ? node->Controller() : nullptr;
    if (!control) return tracks;
    if (control->ClassID() == SLAVE_CONTROL_CLASS_ID)
        tracks.push_back(static_cast<KavSlaveControl*>(control));
    if (control->ClassID() == BODY_CONTROL_CLASS_ID) {
        auto* body = static_cast<KavBodyControl*>(control);
        // This order also decides which track FindNodeExtraTrack looks at first. A track that the
        // body control lacks is left out, so callers get no null.
        for (KavSlaveControl* track : {body->horizontal, body->vertical, body->turn})
            if (track) tracks.push_back(track);
    }
    return tracks;
}

std::string GetTrackLabel(KavSlaveControl& track, const char* separator) {
    INode* node = track.GetNode();
    if (!node) return "";
    std::string label = node->Name();
    Control* control = node->Controller();
    // Only a body control gets the suffix: a node "Hips" whose matching track is named "Turn"
    // gives "Hips Turn", while a link with its own controller keeps the bare node name.
    for (int i = 0; control && control->ClassID() == BODY_CONTROL_CLASS_ID && i < control->NumSubs(); ++i) {
        if (control->SubAnim(i) == &track) label += separator + std::string(control->SubAnimName(i).Data());
    }
    return label;
}

Control* FindNodeExtraTrack(INode* node, ExtraTrack kind) {
    for (const KavSlaveControl* track : CollectNodeTracks(node)) {
        const KavelSubAnims* extra = track->subAnims;
        if (!extra) continue;
        Control* found = kind == ExtraTrack::Position   ? extra->positionTrack
                         : kind == ExtraTrack::Rotation ? extra->rotationTrack
                                                        : extra->scaleTrack;
        // A track without this kind does not end the search; the next one may have it.
        if (found) return found;
    }
    return nullptr;
}

std::vector<KavSlaveControl*> CollectTrackViewSelectedControllers(const KavMaster* master) {
    std::vector<KavSlaveControl*> selected;
    auto* views = static_cast<TrackViews*>(GetCOREInterface(TRACK_VIEWS_INTERFACE));
    for (int v = 0; views && v < views->Count(); ++v) {
        TrackView* view = views->View(v);
        for (int i = 0; view && i < view->SelectedCount(); ++i) {
            ReferenceMaker* track = view->Selected(i);
            if (!track || !(track->ClassID() == SLAVE_CONTROL_CLASS_ID)) continue;
            auto* control = static_cast<KavSlaveControl*>(track);
            if (!master || control->master == master) selected.push_back(control);
        }
    }
    return selected;
}

bool IsMasterGone(KavMaster* master) {
    const INode* centre = master ? master->GetNode(part::Horizontal, 0) : nullptr;
    // A centre of mass that is left without children counts as gone too, not only a missing one.
    return !centre || centre->ChildCount() == 0;
}

std::vector<RigTreeNode> CollectRigNodesOfMaster(KavMaster& master) {
    std::vector<RigTreeNode> found;
    CollectRigNodesUnder(master, master.GetNode(part::Horizontal, 0), 0, found);
    return found;
}

std::vector<INode*> CollectNonRigChildren(KavMaster& master, const std::vector<INode*>& nodes) {
    std::vector<INode*> found;
    int part = 0, link = 0;
    for (const INode* node : nodes) {
        for (int i = 0; node && i < node->ChildCount(); ++i) {
            INode* child = node->Child(i);
            // A child that belongs to the rig is passed over with all below it; what hangs from it
            // is found only if that child is in nodes as well. Part and link are filled in only
            // because the call demands them.
            if (GetNodePartLink(master, child, part, link)) continue;
            for (INode* below : child->Subtree()) found.push_back(below);
        }
    }
    return found;
}

std::vector<INode*> CollectAttachedNodes(KavSlaveControl& control) {
    std::vector<INode*> attached;
    KavMaster* master = control.master;
    const INode* node = control.GetNode();
    if (!master || !node) return attached;
    int part = 0, link = 0;
    // Takes direct children alone, where CollectNonRigChildren takes their whole subtrees.
    for (int i = 0; i < node->ChildCount(); ++i) {
        if (!GetNodePartLink(*master, node->Child(i), part, link)) attached.push_back(node->Child(i));
    }
    INode* target = nullptr;
    if (const int limb = GetIKObjectIndex(control.part); limb >= 0) {
        // The object holds the end of the limb, so only the last link reports it: with 4 links
        // that is link 3. Other links of the limb add nothing.
        if (control.link == GetPartLinkCount(*master, control.part) - 1) target = master->ik.ikObjects[limb];
    } else if (control.part == part::Head && control.link == 0) {
        target = master->ik.headTarget;
    }
    if (target) attached.push_back(target);
    return attached;
}

}  // namespace kavel
