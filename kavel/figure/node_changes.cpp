/*
 * Makes, deletes, renumbers and rehangs single nodes and whole chains of a rig, and keeps its
 * tables, controllers and Xtra records in step. ResizeNodeChain works on a row of nodes and leaves
 * each removal to DeleteRigNode, which first passes on the selection and then undoes the node's
 * ties to the rig. After nodes have been renumbered, FollowXtraParents must run, so that the
 * Xtras' records name the new places.
 */
#include "kavel/figure/node_changes.h"

#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/node_hierarchy.h"
#include "kavel/figure/rig_nodes.h"
#include "kavel/figure/xtra_chains.h"
#include "kavel/figure/xtra_list.h"
#include "kavel/figure/xtras_panel.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/ui/motion_panel.h"
#include "platform/host/scene/node.h"
#include "platform/host/scene/node_monitor.h"

namespace kavel {
namespace {

// Drops the first monitor that watches the node, so that the rig no longer refers to it once it is
// deleted.
void StopMonitoring(KavMaster& master, INode* node) {
    constexpr int FIRST_MONITOR = 3;
    for (size_t i = 0; i < master.nodes.extraRefs.size(); ++i) {
        ReferenceTarget* target = master.nodes.extraRefs[i];
        auto* monitor =
            target ? static_cast<NodeMonitor*>(target->GetInterface(NodeMonitor::INTERFACE_ID)) : nullptr;
        if (!monitor || monitor->Watched() != node) continue;
        // The monitors follow three other references of the master, so the one at index 2 is
        // reference 5.
        master.DeleteReference(FIRST_MONITOR + static_cast<int>(i));
        return;
    }
}

}  // namespace

// Changes only what the controller says of its place; the caller sets the node table. Nodes with
// another kind of controller are left alone.
void RenumberNode(INode* node, int part, int link) {
    Control* control = node ? node->Controller() : nullptr;
    if (!control || control->ClassID() != SLAVE_CONTROL_CLASS_ID) return;
    auto* slave = static_cast<KavSlaveControl*>(control);
    if (slave->part == part && slave->link == link) return;
    slave->part = part;
    slave->link = link;
}

void FollowXtraParents(KavMaster& master) {
    if (!master.records.record) return;
    for (int i = 0; i < GetXtraCount(*master.records.record); ++i) {
        XtraRecord& xtra = *GetXtra(*master.records.record, i);
        INode* first = master.GetNode(XtraIndexToId(i), 0);
        int part = 0, link = 0;
        if (!first || GetMasterPartLink(first->Parent(), &part, &link) != &master) continue;
        // Only the link is corrected, and only if the part still matches: a foot renumbered from 2
        // to 3 gives its Xtras parentLink 3.
        if (part == xtra.parentPart) xtra.parentLink = link;
    }
}

void NotifyNodeChanged(INode* node) {
    if (node && node->Controller())
        node->Controller()->NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
}

void PassSelectionOn(INode* node, INode* successor, Interface* host) {
    if (!node->Selected()) return;
    // The lock is lifted even if there is no successor, since the node it holds is about to go.
    if (host->SelectionLocked()) host->LockSelection(false);
    if (!successor || successor == node) return;
    MotionPanel& panel = GetMotionPanel();
    // Set before the selection changes, so that an open motion panel finds the kind in place when
    // the host switches nodes.
    if (panel.panelInterface) panel.beginKindOverride = panel.endKindOverride = BodyPartController;
    host->Select(successor, true, false);
}

void ResizePartTracks(KavMaster& master, int part) {
    if (!master.records.record) return;
    ResizePartTrackToStructure(*master.records.record, part);
    master.SetSeparateTracks(part, GetSeparateTracks(*master.records.record, part));
}

// The order matters: the selection moves on while the node still exists, its place is read before
// the tables are cleared, and its Xtras are rehung before it is deleted. A null node is ignored,
// so callers may pass empty places.
void DeleteRigNode(KavMaster& rig, INode* node, Interface* host, int fallbackPart) {
    if (!node) return;
    if (!host) host = GetMotionPanel().panelInterface;
    if (!host) host = GetCOREInterface();
    const int now = host->GetTime();
    PassSelectionOn(node, rig.GetNode(fallbackPart, 0), host);

    int part = -1, link = -1;
    const bool isOurs = GetMasterPartLink(node, &part, &link) == &rig;
    node->Detach(now, false);
    StopMonitoring(rig, node);
    // The entry is emptied only if it still holds this node, as another one may have taken the
    // place.
    if (isOurs && rig.GetNode(part, link) == node) SetNode(rig, part, link, nullptr);
    if (isOurs && GetDummyNode(rig, part, link) == node) SetDummyNode(rig, part, link, nullptr);
    if (isOurs && rig.records.record) {
        XtraList& list = GetXtraList();
        for (int i = 0; i < GetXtraCount(*rig.records.record); ++i) {
            const XtraRecord& xtra = *GetXtra(*rig.records.record, i);
            // Xtras that hung from this node move to the centre instead of being deleted with it.
            if (xtra.parentPart != part || xtra.parentLink != link) continue;
            AttachXtraToNode(rig, i, rig.GetNode(part::Horizontal, 0), list.resetOrientation, false);
            if (GetMotionPanel().pages[PageFigureStructure].window && list.current == i) FillXtraListBox(rig);
        }
    }
    // The rig outlives the controller, which tells its master when it dies.
    if (isOurs) node->Controller()->DeleteReference(0);
    node->Delete(now, true);
}

// Keeps nodes below both counts as they are. The end node, if any, is taken off, made or deleted
// as needed and finally hung from the new last link.
void ResizeNodeChain(KavMaster& rig, INode** nodeRow, INode** endNodeSlot, int part, int endNodePart,
                     int oldCount, int newCount, int linkOffset, int endNodeLink) {
    if (newCount < 0 || newCount > kMaxLinks) return;
    const int now = GetCOREInterface()->GetTime();
    if (newCount > 0) {
        if (endNodeSlot && !*endNodeSlot && oldCount == 0)
            *endNodeSlot = CreatePartLinkNode(rig, endNodePart, endNodeLink, nullptr);
        // When the chain gets shorter, the end hangs from a link that is about to be deleted, so
        // it is taken off first.
        if (endNodeSlot && *endNodeSlot && newCount < oldCount) (*endNodeSlot)->Detach(now, true);
    } else if (endNodeSlot) {
        DeleteRigNode(rig, *endNodeSlot, nullptr, part::Horizontal);
        *endNodeSlot = nullptr;
    }
    for (int i = oldCount; i < newCount; ++i) {
        // The offset turns a place in this row into the link number within the part.
        if (!nodeRow[i]) nodeRow[i] = CreatePartLinkNode(rig, part, i + linkOffset, nullptr);
        if (i > 0) Adopt(nodeRow[i - 1], nodeRow[i]);
    }
    // Starts at the last possible place, not at oldCount, so that leftover entries are emptied
    // too. From 5 links to 3, links 4 and 3 go, and the end is then hung from link 2.
    for (int i = kMaxLinks - 1; i >= newCount; --i) {
        DeleteRigNode(rig, nodeRow[i], nullptr, i > 0 ? part : part::Horizontal);
        nodeRow[i] = nullptr;
    }
    if (newCount > 0 && endNodeSlot) Adopt(nodeRow[newCount - 1], *endNodeSlot);
}

}  // namespace kavel
