// Changes how many links a chain of a finished rig has: the record, the nodes and the tracks together. Nodes
// of links that stay remain the same nodes. Callers have put the undo record.
#include "kavel/figure/link_counts.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/structure_changes.h"
#include "kavel/figure/body_kinds.h"
#include "kavel/figure/creation_manager.h"
#include "kavel/figure/node_changes.h"
#include "kavel/figure/node_colours.h"
#include "kavel/figure/node_hierarchy.h"
#include "kavel/figure/previous_link_counts.h"
#include "kavel/figure/resources.h"
#include "kavel/figure/rig_nodes.h"
#include "kavel/figure/xtra_list.h"
#include "kavel/geometry/skel_object.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/transforms/node_object_scales.h"
#include "kavel/ui/motion_panel.h"
#include "platform/host/scene/node.h"
#include "platform/windows/controls.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

// A leg has 3 links without the horse link and 4 with it; no other count is accepted.
constexpr int WITH_HORSE_LINK = 4;

// Spine and neck need at least one link, because other parts hang from them. The remaining parts
// may go down to 0, and twist links have a lower maximum.
bool IsPossible(int part, int count) {
    if (part == part::LeftLeg || part == part::RightLeg) return count == 3 || count == WITH_HORSE_LINK;
    if (part == part::Spine || part == part::Neck) return count >= 1 && count <= kMaxLinks;
    return count >= 0 && count <= (IsTwistLinkId(part) ? kMaxSmallLinks : kMaxLinks);
}

// What hangs at the end of a chain moves along with the end.
struct ChainEnd {
    // Points at the table entry rather than the node, so that ResizeNodeChain can fill or empty
    // the entry itself.
    INode** slot;
    int id = 0;  // of a tip, which comes and goes with the chain
};

// Spine and neck end in the first node of another part and give no id. That node isn't deleted
// with the chain, since IsPossible keeps both counts above 0. Tail, ponies and Xtras end in a tip
// with an id, by which it can be made again.
ChainEnd GetChainEnd(KavMaster& master, int part) {
    RigNodes& nodes = master.nodes;
    auto tip = [&](int id) { return ChainEnd{&nodes.dummyNodes[id - part::FirstDummy][0], id}; };
    switch (part) {
        case part::Spine: return {&nodes.partNodes[part::Neck][0]};
        case part::Neck: return {&nodes.partNodes[part::Head][0]};
        case part::Tail: return tip(26);
        case part::Pony1: return tip(28);
        case part::Pony2: return tip(29);
        default: return {&nodes.xtras[XtraIdToIndex(part)].baseNode, XtraIndexToBaseId(XtraIdToIndex(part))};
    }
}

// The node that the first link hangs from. It may be null, for instance when the record has no
// such Xtra.
INode* GetChainParent(KavMaster& master, int part) {
    const SkeletonRecord* record = master.records.record;
    switch (part) {
        case part::Spine: return master.GetNode(part::Pelvis, 0);
        case part::Neck: return GetLastNode(master, part::Spine);
        case part::Tail:
            // With a triangle pelvis the tail hangs from the first spine link instead of the
            // pelvis.
            return master.GetNode(record && record->trianglePelvis ? part::Spine : part::Pelvis, 0);
        case part::Pony1:
        case part::Pony2: return master.GetNode(part::Head, 0);
        default: {
            const XtraRecord* xtra = record ? GetXtra(*record, XtraIdToIndex(part)) : nullptr;
            return xtra ? GetXtraParent(master, *xtra) : nullptr;
        }
    }
}

// The nodes are changed first, then what depends on them: parents, meshes, clavicles, colours and
// tracks. Where there is a record, it must already have the new count, as the tracks are fitted to
// it.
void ResizeChain(KavMaster& master, int part, int former, int count) {
    if (IsXtraId(part) && XtraIdToIndex(part) >= GetXtraNodeCount(master)) return;
    INode** row =
        IsXtraId(part) ? master.nodes.xtras[XtraIdToIndex(part)].linkNodes : master.nodes.partNodes[part];
    const ChainEnd end = GetChainEnd(master, part);
    ResizeNodeChain(master, row, end.slot, part, end.id, former, count, 0, 0);
    INode* parent = GetChainParent(master, part);
    // ResizeNodeChain joins the links only to one another, so a chain that had none must still be
    // hung from its parent.
    if (former == 0) Adopt(parent, row[0]);

    if (part == part::Spine) {  // its meshes differ from end to end
        for (int link = 0; link < count; ++link) {
            if (SkelObject* object = GetSkelObject(row[link])) object->SetLinkInfo(link, count);
        }
    }
    // Done after the resizing, when the spine and neck nodes that the clavicles may hang from are
    // in place.
    if ((part == part::Spine || part == part::Neck) && master.records.record)
        ReparentClavicles(master, master.records.record->triangleNeck);
    // The hues are spread over the whole chain, so a new count changes the colour of links that
    // stay, too.
    if (IsXtraId(part)) ShadeXtraNodes(master, part);
    ResizePartTracks(master, part);
    if (part == part::Spine) {
        master.NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
    } else {
        // A chain that is now empty has no node of its own to report the change, so its parent
        // does.
        NotifyNodeChanged(count > 0 ? row[0] : parent);
    }
}

// The foot stays the same node; the horse link comes and goes above it.
void ChangeHorseLink(KavMaster& master, int part, bool on) {
    constexpr int CALF = 1, HORSE_LINK = 2;
    INode* calf = master.GetNode(part, CALF);
    // The foot is link 2 without the horse link and link 3 with it, so where to find it depends on
    // the direction of the change.
    INode* foot = master.GetNode(part, on ? HORSE_LINK : HORSE_LINK + 1);
    if (on) {
        // The foot moves from place 2 to 3 in both the table and its controller, which frees place
        // 2 for the horse link.
        SetNode(master, part, HORSE_LINK + 1, foot);
        RenumberNode(foot, part, HORSE_LINK + 1);
        INode* horseLink = CreatePartLinkNode(master, part, HORSE_LINK, nullptr);
        SetNode(master, part, HORSE_LINK, horseLink);
        Adopt(calf, horseLink);
        Adopt(horseLink, foot);
    } else {
        // The foot is hung from the calf before the horse link, its parent until now, is deleted.
        Adopt(calf, foot);
        // Deleted while the foot still counts as link 3: Xtras recorded on link 2 go to the
        // centre, and those on the foot stay with it.
        DeleteRigNode(master, master.GetNode(part, HORSE_LINK), nullptr, part);
        SetNode(master, part, HORSE_LINK, foot);
        SetNode(master, part, HORSE_LINK + 1, nullptr);
        RenumberNode(foot, part, HORSE_LINK);
        // The horse twist links of both sides go, whichever leg this is. The call comes back to
        // SetPartLinkCount, but a twist part takes another branch there, so it doesn't return
        // here.
        for (int twists : {part::LeftHorseTwist, part::RightHorseTwist})
            SetPartLinkCount(master, twists, 0, true);
    }
    if (SkelObject* object = GetSkelObject(calf)) AssignBodyKind(master, part, CALF, *object);
    // An Xtra on the foot had parent link 2 before the horse link came and must now name 3, or the
    // reverse.
    FollowXtraParents(master);
}

// Unlike other chains, a leg changes by one link in its middle, so ResizeNodeChain, which adds and
// removes at the end, isn't used.
void ResizeLeg(KavMaster& master, int part, int former, int count) {
    if (former == 3 && count == WITH_HORSE_LINK) ChangeHorseLink(master, part, true);
    if (former == WITH_HORSE_LINK && count == 3) ChangeHorseLink(master, part, false);
    if (SkeletonRecord* record = master.records.record) {
        for (LimbRecord& leg : record->legs) UpdateHandFootBaseMatrix(leg.hand, record->scaledDisplay);
        RunForwardKinematics(*record, true);
        UpdateAllNodeObjectScales(master, true);
        ResizePartTrackToStructure(*record, part);
        // While only one leg has its new count the two differ, and the separate tracks are left
        // alone until the other follows.
        if (GetLinkCount(*record, part::LeftLeg) == GetLinkCount(*record, part::RightLeg))
            master.SetSeparateTracks(part, GetSeparateTracks(*record, part));
    }
    master.NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
}

void ResizeTwistChain(KavMaster& rig, int twistPart, int newCount, bool changeRecord, int oldCount,
                      int parentPart, int parentLink) {
    if (!IsTwistLinkId(twistPart) || !IsPossible(twistPart, newCount)) return;
    if (changeRecord && rig.records.record) ChangePartStructure(*rig.records.record, twistPart, newCount);
    // Only missing nodes are made, and each hangs from the one before. The first is hung from its
    // parent below, and only if there were none.
    for (int link = oldCount; link < newCount; ++link) {
        if (!rig.GetNode(twistPart, link))
            SetNode(rig, twistPart, link, CreatePartLinkNode(rig, twistPart, link, nullptr));
        if (link > 0) Adopt(rig.GetNode(twistPart, link - 1), rig.GetNode(twistPart, link));
    }
    // Goes from the last possible place down, so that a link is deleted before the one it hangs
    // from. A selected link passes the selection to the part's first link, but the first link
    // itself passes it to the centre.
    for (int link = kMaxSmallLinks - 1; link >= newCount; --link) {
        DeleteRigNode(rig, rig.GetNode(twistPart, link), nullptr, link > 0 ? twistPart : part::Horizontal);
        SetNode(rig, twistPart, link, nullptr);
    }
    INode* parent = rig.GetNode(parentPart, parentLink);
    if (oldCount == 0) Adopt(parent, rig.GetNode(twistPart, 0));
    NotifyNodeChanged(newCount > 0 ? rig.GetNode(twistPart, 0) : parent);
}

// A prop is a single node that hangs from the centre. If its node is there already, only the
// record is changed.
void AddProp(KavMaster& rig, int part, bool changeRecord) {
    if (changeRecord && rig.records.record) ChangePartStructure(*rig.records.record, part, 1);
    if (rig.GetNode(part, 0)) return;
    INode* prop = CreatePartLinkNode(rig, part, 0, nullptr);
    SetNode(rig, part, 0, prop);
    Adopt(rig.GetNode(part::Horizontal, 0), prop);
    NotifyNodeChanged(prop);
}

void RemoveProp(KavMaster& rig, int part, bool changeRecord) {
    if (changeRecord && rig.records.record) ChangePartStructure(*rig.records.record, part, 0);
    if (!rig.GetNode(part, 0)) return;
    DeleteRigNode(rig, rig.GetNode(part, 0), nullptr, part::Horizontal);
    SetNode(rig, part, 0, nullptr);
    NotifyNodeChanged(rig.GetNode(part::Horizontal, 0));
}

}  // namespace

// Does the same for every kind of part: notes the former count, reshapes the record if asked to,
// brings the nodes and tracks in line, and remembers the new count. An impossible count changes
// nothing.
void SetPartLinkCount(KavMaster& rig, int part, int count, bool changeRecord) {
    const bool isLeg = part == part::LeftLeg || part == part::RightLeg;
    const bool isProp = IsPropPartId(part);
    if (!IsPossible(part, count)) return;
    // Must come before the record is reshaped. When changeRecord is false the record has its new
    // count already, so the former one can be had only from previousLinkCounts.
    if (changeRecord) StorePreviousLinkCount(rig.records.record, part);
    const int former = previousLinkCounts.GetLinks(part);
    if (isLeg && former == count) return;

    if (isProp) {
        count > 0 ? AddProp(rig, part, changeRecord) : RemoveProp(rig, part, changeRecord);
    } else if (IsTwistLinkId(part)) {
        const TwistParent parent = GetTwistParent(part);
        ResizeTwistChain(rig, part, count, changeRecord, former, parent.part, parent.link);
    } else if (isLeg || IsChainPartId(part)) {
        if (changeRecord && rig.records.record) ChangePartStructure(*rig.records.record, part, count);
        isLeg ? ResizeLeg(rig, part, former, count) : ResizeChain(rig, part, former, count);
    }
    // The next call takes this as its former count; left stale, it would make or hang the wrong
    // links.
    if (isLeg || isProp || IsTwistLinkId(part) || IsChainPartId(part))
        previousLinkCounts.SetLinks(part, count);
    if (!rig.records.record) return;
    RunForwardKinematics(*rig.records.record, true);
    if (!rig.records.record->scaledDisplay) UpdateAllNodeObjectScales(rig, true);
}

// Applies one count to all selected lines of the Xtra list. While the creation page is open the
// change goes through the creation manager, otherwise straight to the finished rig.
void SetSelectedXtrasLinkCount(KavMaster& rig, HWND panel, int count, bool skipTrackResize) {
    HWND list = GetDlgItem(panel, xtras_section::List);
    // Room for every line, so that the selection fits however many are chosen.
    std::vector<int> lines(SendMessage(list, LB_GETCOUNT, 0, 0));
    const auto selected =
        SendMessage(list, LB_GETSELITEMS, lines.size(), reinterpret_cast<LPARAM>(lines.data()));
    // The list box answers with -1 on an error, which is treated as nothing selected.
    lines.resize(selected > 0 ? selected : 0);
    const bool isCreating = GetMotionPanel().pages[PageCreationStructure].window != nullptr;
    for (int line : lines) {
        const int id = XtraIndexToId(line);
        if (line < std::ssize(GetXtraList().xtras)) GetXtraList().xtras[line].linkCount = count;
        if (!isCreating) {
            SetPartLinkCount(rig, id, count, true);
        } else if (rig.records.record && GetCreationManager().attached) {
            GetCreationManager().SetPartLinkCount(id, count);
            if (!skipTrackResize) ResizePartTrackToStructure(*rig.records.record, id);
        }
    }
}

}  // namespace kavel
