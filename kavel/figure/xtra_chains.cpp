// Extra chains of a rig: made, paired, hung elsewhere and removed, while its figure is shaped.
#include <cmath>
#include <numeric>

#include "kavel/copypaste/layer_commands.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/chain_keys.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/rig/xtra_order.h"
#include "kavel/engine/structure/skeleton_structure.h"
#include "kavel/engine/structure/structure_changes.h"
#include "kavel/figure/link_counts.h"
#include "kavel/figure/node_changes.h"
#include "kavel/figure/node_colours.h"
#include "kavel/figure/node_hierarchy.h"
#include "kavel/figure/node_names.h"
#include "kavel/figure/resources.h"
#include "kavel/figure/xtra_chains.h"
#include "kavel/figure/xtra_list.h"
#include "kavel/figure/xtra_names.h"
#include "kavel/figure/xtras_panel.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/trackgroup.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/transforms/node_object_scales.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/base/cstr.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// Values of an Xtra's side. Zero means that it has no partner, so neither of these may become
// zero.
constexpr int LEFT = 1, RIGHT = 2;

// The gate for adding chains: there must be a record, and it must be in figure mode or still being
// created.
bool MayShapeFigure(const KavMaster& master) {
    return master.records.record && (master.records.record->figureMode || master.life.beingCreated);
}

// Its index. It hangs from the centre of mass and has no links.
int AppendXtraWithNodes(KavMaster& master) {
    // The Xtra goes into each layer, not just the current record, because an index must mean the
    // same Xtra in all of them. The node table is then brought to the same count.
    for (SkeletonRecord* layer : CollectLayers(master)) AppendXtra(*layer);
    const int count = GetXtraCount(*master.records.record);
    SetXtraNodeCount(master, count);
    return count - 1;
}

// The triple product of the three axes is negative when they form a left-handed set. Plain axes
// give 1; with z reversed they give -1.
bool IsMirrored(const Matrix& place) {
    const Vec x = {place[0], place[1], place[2]}, y = {place[4], place[5], place[6]},
              z = {place[8], place[9], place[10]};
    return Dot(Cross(x, y), z) < 0;
}

// How an Xtra stands off its parent unless it is turned by hand.
Matrix GetDefaultBase(const SkeletonRecord& record, int parentPart) {
    Matrix base;
    // The parent's category decides, so an Xtra hung from another Xtra is treated like one on the
    // tail.
    switch (GetPartIdCategory(parentPart)) {
        case part::LeftArm:
        case part::RightArm: SetTurn(base, EulerToMatrix(0, kPi, 0)); break;
        case part::LeftLeg:
        case part::RightLeg: SetTurn(base, EulerToMatrix(kPi, 0, 0)); break;
        case part::Spine:
        case part::Neck:
        case part::Pelvis:
        case part::Vertical:
        case part::Horizontal:
        case part::Turn: SetTurn(base, EulerToMatrix(0, kHalfPi, 0)); break;
        case part::Tail:
        case part::Pony1:
        case part::Pony2:
        case part::FirstXtra: SetTurn(base, EulerToMatrix(0, -kHalfPi, 0)); break;
        case part::Head:
            base.origin.y = record.pelvisDims[HeadLength];  // on top
            break;
        default: break;
    }
    return base;
}

// On which side a pair's first member is.
int SideOfPair(const SkeletonRecord& record, const XtraRecord& xtra) {
    // The parent decides first: a limb gives its own side, and a paired Xtra passes its side on.
    // Only otherwise does the offset count, where z above 0 is right and 0 or less is left.
    const int parent = xtra.parentPart;
    if (parent >= part::LeftArm && parent <= part::RightToes)
        return IsNotRightSidePartId(parent) ? LEFT : RIGHT;
    const XtraRecord* parentXtra = IsXtraId(parent) ? GetXtra(record, XtraIdToIndex(parent)) : nullptr;
    if (parentXtra && parentXtra->side) return parentXtra->side;
    return xtra.baseOffset.origin.z > 0 ? RIGHT : LEFT;
}

// The image of a place on the body's other side.
Matrix MirrorAcrossBody(const SkeletonRecord& record, const Matrix& place) {
    // The place is expressed relative to the centre of mass, reflected there in z and taken back.
    // Reflection negates 2, 6, 10 and 14; reversing the chain's own z axis negates 8, 9 and 10.
    // Element 10 is thus negated twice and left out of the list. The two reversals keep the axes
    // right-handed. An origin at z 5 moves to z -5 with x and y unchanged.
    Matrix out = InverseRigid(record.comMatrix) * place;
    for (int element : {2, 6, 8, 9, 14}) out[element] = -out[element];  // z there, and z of the chain itself
    out = record.comMatrix * out;
    return out;
}

// Its parent carries it from there.
void PlaceXtraBase(const SkeletonRecord& record, XtraRecord& xtra, const Matrix& place) {
    // Turns a place in the world into an offset from the parent link, so parentPart and parentLink
    // must be set already.
    const Matrix parent = GetLinkEngineMatrix(record, xtra.parentPart, xtra.parentLink);
    xtra.baseOffset = InverseRigid(parent) * place;
    // The posture's own base shift comes on top of the offset, so it is taken off here. If the
    // place needs 10 along x and the posture gives 2, the offset is 8; otherwise the shift would
    // count twice.
    for (int i = 0; i < 3; ++i) xtra.baseOffset[12 + i] -= xtra.current.base[i];
}

// Gives the nodes in a slot the part id that belongs to the slot, needed whenever the table has
// been reordered. The index must lie within the table.
void RenumberXtraNodes(KavMaster& master, int index) {
    const XtraNodeRecord& nodes = master.nodes.xtras[index];
    for (int link = 0; link < kMaxLinks; ++link)
        RenumberNode(nodes.linkNodes[link], XtraIndexToId(index), link);
    RenumberNode(nodes.baseNode, XtraIndexToBaseId(index), 0);
}

// Which of them the trackgroups of the rig's mix drive.
void ArrangeXtras(BaseMixer& mix, const std::vector<int>& order) {
    // Leaves early when nothing would change, so that the mix gets no undo step and is not marked
    // dirty for nothing.
    if (mix.trackgroups.empty() || AreXtrasInOrder(order)) return;
    mix.PutUndo();
    for (const auto& group : mix.trackgroups) {
        // A copy is needed because the loop overwrites flags that it reads again later. With the
        // order 1, 0 the second step would otherwise read the flag just written for 0.
        const TrackgroupFilter former = group->filter;
        // A place without a former Xtra is switched on; the others keep the flag of the Xtra that
        // moves there.
        for (int i = 0; i < std::ssize(order); ++i)
            group->filter.Set(XtraIndexToId(i), order[i] == kNoXtra || former.Get(XtraIndexToId(order[i])));
    }
    mix.dirty = 1;
}

// Everything that goes by their numbers follows.
void ArrangeXtras(KavMaster& rig, const std::vector<int>& order) {
    // In order, the position is the new number and the value the former one: 2, 0, 1 makes the
    // former 2 the first. The mix, nodes, layers and post matrices must all take the same order,
    // or a number would mean different Xtras in different places.
    ArrangeXtras(*rig.sources.mixer, order);
    // Copied in full, since slots are overwritten while others are still to be read, and the
    // resizing may drop entries at the end.
    const std::deque<XtraNodeRecord> former = rig.nodes.xtras;
    SetXtraNodeCount(rig, int(order.size()));
    for (int i = 0; i < std::ssize(order); ++i) {
        // kNoXtra marks a new place, which starts with an empty node record.
        rig.nodes.xtras[i] = order[i] == kNoXtra ? XtraNodeRecord() : former[order[i]];
        RenumberXtraNodes(rig, i);
    }
    for (SkeletonRecord* layer : CollectLayers(rig)) kavel::ArrangeXtras(*layer, order);
    rig.evaluation.postMatrices->ArrangeXtras(order);
}

// An Xtra as the sorting sees it. The name is only a pointer to the record's text, so these
// entries are for use before the records are rearranged.
struct SortedXtra {
    int index;
    int level;
    const char* name;
};

// Orders the Xtras of one level by name, each followed by those that hang below it. The range begins with an
// entry of that level. Of equal names the later one comes first.
void SortSiblings(std::vector<SortedXtra>& order) {
    // Also ends the recursion, for an Xtra with nothing below it.
    if (order.empty()) return;
    std::vector<std::vector<SortedXtra>> families;
    for (const SortedXtra& xtra : order) {
        // Levels 1, 2, 3, 1, 2 give two families: 1, 2, 3 and 1, 2. The first entry always opens
        // one, so back() has something to return.
        if (xtra.level <= order[0].level) families.emplace_back();
        families.back().push_back(xtra);
    }
    // The stable sort keeps equal names in the order it finds them, so reversing first is what
    // puts the later one ahead.
    std::reverse(families.begin(), families.end());
    std::stable_sort(families.begin(), families.end(), [](const auto& a, const auto& b) {
        return std::string_view(a[0].name) < std::string_view(b[0].name);
    });
    order.clear();
    for (std::vector<SortedXtra>& family : families) {
        // Everything below the head is sorted by itself, then written directly after it, so that a
        // family stays together.
        std::vector<SortedXtra> below(family.begin() + 1, family.end());
        SortSiblings(below);
        order.push_back(family[0]);
        order.insert(order.end(), below.begin(), below.end());
    }
}

// Moves an Xtra along one axis until no other on the same parent link has nearly the same offset.
// With two others at 0 and one step, it ends at two steps.
void SeparateOverlappingXtra(KavMaster& rig, int index) {
    XtraRecord* xtra = rig.records.record ? GetXtra(*rig.records.record, index) : nullptr;
    if (!xtra) return;
    const SkeletonRecord& record = *rig.records.record;
    // The step follows the height of the figure, so the gap looks alike on small and large rigs.
    const float step =
        9 * GetGravityBaseForHeight(ComputeFigureHeight(record), GetLinkCount(record, part::Neck));
    const int parent = GetPartIdCategory(xtra->parentPart);
    // Elements 13 and 12 are y and x of the offset. Chains other than the neck, the pelvis and the
    // body tracks shift along y, other parents along x.
    const bool alongY =
        IsChainPartId(parent) ? parent != part::Neck : parent == part::Pelvis || IsBodyTrackPartId(parent);
    // A reference into the matrix, so each step is seen by overlaps() at once.
    float& place = xtra->baseOffset[alongY ? 13 : 12];
    auto overlaps = [&] {
        return std::any_of(record.xtras.begin(), record.xtras.end(), [&](const auto& other) {
            return other.get() != xtra && other->parentPart == xtra->parentPart &&
                   other->parentLink == xtra->parentLink &&
                   MatrixNearlyEqual(other->baseOffset, xtra->baseOffset);
        });
    };
    while (overlaps()) {
        const float former = place;
        place += step;
        // A step of zero, or one that is not a number, would repeat the loop without end. The
        // negated comparison catches both.
        if (!(place > former)) return;  // a figure without size
    }
}

// Walks the scene's nodes downwards and appends each Xtra when its first link is met, so a parent
// precedes what hangs from it. The level is written into the record on the way, for SortXtras to
// read.
void CollectXtraTree(KavMaster& rig, int part, int link, int level, std::vector<int>& order) {
    INode* node = nullptr;
    if (IsXtraBaseId(part)) {
        node = GetDummyNode(rig, part, 0);
    } else if (IsXtraId(part)) {
        node = rig.GetNode(part, link);
        const int index = XtraIdToIndex(part);
        XtraRecord* xtra = GetXtra(*rig.records.record, index);
        if (link == 0 && xtra) {
            // An Xtra already listed keeps its place and level, and its branch is not walked
            // again. That lets SortXtras start from every Xtra in its second pass without making
            // duplicates.
            if (std::find(order.begin(), order.end(), index) != order.end()) return;
            order.push_back(index);
            xtra->treeLevel = level;
        }
    }
    if (!node) return;
    for (int i = 0; i < node->ChildCount(); ++i) {
        int childPart = 0, childLink = 0;
        // A child that is not a node of this rig is skipped together with everything below it.
        if (GetMasterPartLink(node->Child(i), &childPart, &childLink) != &rig) continue;
        // Going from link 0 to link 1 of one chain stays on the same level; another Xtra hung from
        // either link lies one level deeper.
        const bool isSameXtra = childPart == part || childPart == part + part::FirstXtra;
        CollectXtraTree(rig, childPart, childLink, isSameXtra ? level : level + 1, order);
    }
}

}  // namespace

// Adds a chain with the given number of links, makes it the only selected one and returns its
// first node, or null if it is refused. All refusals come before the undo step, so a refused call
// leaves no trace.
INode* AddXtraChain(KavMaster& rig, int links, int parentPart, int parentLink) {
    if (!MayShapeFigure(rig) || links < 1 || links > kMaxLinks) return nullptr;
    SkeletonRecord& record = *rig.records.record;
    if (GetXtraCount(record) >= kMaxXtras) return nullptr;
    SaveUndo(rig, 0);
    const int index = AppendXtraWithNodes(rig);
    const int id = XtraIndexToId(index);
    MakeUniqueXtraName(record, index);
    SetPartLinkCount(rig, id, links, true);
    // A new Xtra already hangs from the centre of mass, so only another parent needs attaching. No
    // refresh is asked for, because that would sort and make index stale while it is still in use.
    if (parentPart != part::Horizontal)
        AttachXtraToNode(rig, index, rig.GetNode(parentPart, parentLink), true, false);
    SeparateOverlappingXtra(rig, index);
    if (record.figureMode) RunForwardKinematics(record, true);
    XtraRecord& xtra = *GetXtra(record, index);
    // Both postures start equal, taken after the kinematics have run.
    xtra.second = xtra.current;

    XtraList& list = GetXtraListOf(rig);
    // The list needs an entry for the new Xtra before it is indexed below.
    RefillXtraList(rig);
    for (XtraListRecord& entry : list.xtras) entry.selected = false;
    list.xtras[index].selected = true;
    list.current = index;
    SortXtras(rig);
    // Sorting may have renumbered the chain, so index no longer serves. The list's current entry
    // has followed it: a chain made as 3 whose name sorts first is now 0.
    INode* node = rig.GetNode(XtraIndexToId(list.current), 0);
    NotifyNodeChanged(node);
    FillXtraListBox(rig);
    return node;
}

// Makes a partner on the other side of the body and ties the two together. It refuses an Xtra that
// is missing, has no links or already has a partner, and a rig that is full. It saves no undo step
// and does not sort, so the partner keeps the last number.
bool AddOppositeXtra(KavMaster& rig, int index) {
    if (!MayShapeFigure(rig)) return false;
    SkeletonRecord& record = *rig.records.record;
    const int links = GetLinkCount(record, XtraIndexToId(index));
    if (!HasXtra(record, index) || GetXtraCount(record) >= kMaxXtras || links == 0) return false;
    if (GetXtra(record, index)->side) return false;

    const int oppositeIndex = AppendXtraWithNodes(rig);
    const int id = XtraIndexToId(oppositeIndex);
    XtraRecord& xtra = *GetXtra(record, index);
    XtraRecord& opposite = *GetXtra(record, oppositeIndex);
    SetPartLinkCount(rig, id, links, true);
    SetXtraRecordName(record, oppositeIndex,
                      std::string(xtra.name) + LoadResourceCStr(text::OppositeEnding).Data());
    RenameXtraNodes(rig, oppositeIndex);

    // A throwaway record that only serves to look up the node of the mirrored parent. If there is
    // none, the partner hangs from the centre of mass.
    XtraRecord place;  // where the partner hangs
    place.parentPart = GetMirrorPart(record, xtra.parentPart, -1);
    place.parentLink = xtra.parentLink;
    INode* parent = GetXtraParent(rig, place);
    AttachXtraToNode(rig, oppositeIndex, parent ? parent : rig.GetNode(part::Horizontal, 0), true, false);
    opposite.treeLevel = xtra.treeLevel;

    const bool separate = kavel::GetSeparateTracks(record, XtraIndexToId(index));
    opposite.keys.track->SetNumLinkTracks(GetLinkTrackCount(record, XtraIndexToId(index)));
    opposite.keys.track->SetSeparateTracks(separate);
    kavel::SetSeparateTracks(record, id, separate);

    CopyChainStructure(opposite, xtra);
    MirrorChainKey(opposite.current, opposite.entryCount, opposite.keys.eulerMode, opposite.keys.eulerOrder);
    // Mirrors the place in the world rather than the offset, so the result is right even where the
    // two parents are not exact images. It replaces the default base given by the attaching. The
    // partner's posture must be settled by now, as PlaceXtraBase subtracts its base shift.
    const Matrix mirrored = MirrorAcrossBody(record, xtra.baseWorld);
    PlaceXtraBase(record, opposite, mirrored);
    xtra.side = SideOfPair(record, xtra);
    opposite.side = xtra.side == LEFT ? RIGHT : LEFT;
    // Each holds the other's index, so both must be kept in step when Xtras are renumbered.
    opposite.oppositeIndex = index;
    xtra.oppositeIndex = oppositeIndex;
    ShadeXtraNodes(rig, XtraIndexToId(index));
    ShadeXtraNodes(rig, id);

    if (record.figureMode) RunForwardKinematics(record, true);
    opposite.second = opposite.current;
    for (int link = 0; !record.scaledDisplay && link < links; ++link) UpdateNodeObjectScale(rig, id, link);
    RunForwardKinematics(record, true);
    RefillXtraList(rig);
    NotifyNodeChanged(rig.GetNode(id, 0));
    return true;
}

// Deletes the nodes of an Xtra and closes the gap in the numbering. Returns false, with nothing
// changed, if there is no such Xtra. Indices above the removed one are stale afterwards.
bool RemoveXtra(KavMaster& rig, int index, bool saveUndo) {
    if (!rig.records.record || !HasXtra(*rig.records.record, index)) return false;
    SkeletonRecord& record = *rig.records.record;
    if (saveUndo) SaveUndo(rig, 0);
    // Brings the node table to the record's count, so that the index is within it.
    SetXtraNodeCount(rig, GetXtraCount(record));
    XtraNodeRecord& gone = rig.nodes.xtras[index];
    DeleteRigNode(rig, gone.baseNode, nullptr, part::Horizontal);
    gone.baseNode = nullptr;
    // Runs from the tip back to the first link. Each pointer is cleared once its node is gone, so
    // the table keeps no reference to a deleted node.
    for (int link = kMaxLinks - 1; link >= 0; --link) {
        DeleteRigNode(rig, gone.linkNodes[link], nullptr, link > 0 ? XtraIndexToId(index) : part::Horizontal);
        gone.linkNodes[link] = nullptr;
    }

    std::vector<int> order(GetXtraCount(record));
    std::iota(order.begin(), order.end(), 0);
    // Removing 1 of four leaves 0, 2, 3, so the former 2 becomes 1 and the former 3 becomes 2.
    order.erase(order.begin() + index);
    ArrangeXtras(rig, order);

    XtraList& list = GetXtraListOf(rig);
    // The list may be shorter than the record, hence the test before erasing.
    if (index < std::ssize(list.xtras)) list.xtras.erase(list.xtras.begin() + index);
    RefillXtraList(rig);
    // The current entry is cleared if it was the one removed, and moves down if it lay above: with
    // 1 removed, 3 becomes 2.
    if (list.current == index) {
        list.current = -1;
    } else if (list.current > index) {
        --list.current;
    }
    return true;
}

// Hangs an Xtra from a node of the same rig, either in the default attitude for that parent or
// staying where it is in the world. Nothing happens if the parent belongs to another rig or the
// scene refuses the link, which is why the record is written only after that.
void AttachXtraToNode(KavMaster& rig, int index, INode* parent, bool resetOrientation, bool refresh) {
    int part = 0, link = 0;
    XtraRecord* xtra = rig.records.record ? GetXtra(*rig.records.record, index) : nullptr;
    if (!xtra || GetMasterPartLink(parent, &part, &link) != &rig) return;
    INode* first = rig.GetNode(XtraIndexToId(index), 0);
    if (first && !parent->Attach(first, true)) return;  // it would hang from itself
    xtra->parentPart = part;
    xtra->parentLink = link;
    if (resetOrientation) {
        xtra->baseOffset = GetDefaultBase(*rig.records.record, part);
        // The links of some limbs are mirror images of those on the other side. The Xtra is none.
        if (IsMirrored(GetLinkEngineMatrix(*rig.records.record, part, link)))
            for (int element : {8, 9, 10}) xtra->baseOffset[element] = -xtra->baseOffset[element];
    } else {
        // The new parent is already recorded, so the offset comes out relative to it and the chain
        // does not jump.
        PlaceXtraBase(*rig.records.record, *xtra, xtra->baseWorld);
    }
    RunXtraForwardKinematics(*rig.records.record);
    NotifyNodeChanged(first);
    NotifyNodeChanged(parent);
    // Callers with more steps to do pass false and still hold a valid index. The sorting below may
    // change it.
    if (!refresh) return;
    SortXtras(rig);
    GetCOREInterface()->Redraw(GetCOREInterface()->GetTime());
    FillXtraListBox(rig);
}

// A node below the chain's own first link is refused, since attaching there would close a loop in
// the scene's tree.
bool CanAttachXtraToNode(KavMaster& rig, int xtraId, INode* node) {
    INode* first = rig.GetNode(xtraId, 0);
    return first && node && GetNodeMaster(node) == &rig && !node->IsBelow(first);
}

// Renumbers the Xtras so that each is followed by those below it, with siblings by name. Returns
// whether any number changed; if so, indices held by the caller are stale.
bool SortXtras(KavMaster& rig) {
    if (!rig.records.record) return false;
    SkeletonRecord& record = *rig.records.record;
    XtraList& list = GetXtraListOf(rig);
    const int count = GetXtraCount(record);
    SetXtraNodeCount(rig, count);
    if (count == 0) {
        list.xtras.clear();
        list.current = -1;
        return false;
    }

    std::vector<int> order;
    for (int i = 0; i < count; ++i) {
        const int parent = GetXtra(record, i)->parentPart;
        // Begins with the Xtras that hang from the body, so that the others are reached through
        // their parents and get their true level.
        if (!IsXtraId(parent) && !IsXtraBaseId(parent)) CollectXtraTree(rig, XtraIndexToId(i), 0, 1, order);
    }
    // Whose nodes the user has linked elsewhere.
    for (int i = 0; i < count; ++i) CollectXtraTree(rig, XtraIndexToId(i), 0, 1, order);

    std::vector<SortedXtra> sorted;
    for (int index : order) {
        const XtraRecord& xtra = *GetXtra(record, index);
        // The level was written during the walks above, so it can be read only now.
        sorted.push_back({index, xtra.treeLevel, xtra.name});
    }
    SortSiblings(sorted);

    // The entries are picked by their former numbers, so the list must match the record before the
    // loop.
    RefillXtraList(rig);
    std::vector<int> numbers;
    std::vector<XtraListRecord> entries;
    for (const SortedXtra& xtra : sorted) {
        numbers.push_back(xtra.index);
        entries.push_back(list.xtras[xtra.index]);
    }
    // Each layer gets the same count first, so that one order fits them all.
    for (SkeletonRecord* layer : CollectLayers(rig)) SetXtraCount(*layer, count);
    ArrangeXtras(rig, numbers);
    list.xtras = std::move(entries);
    // Finds where the former current Xtra now stands, so the same chain stays current under its
    // new number.
    list.current = FindXtraInOrder(numbers, list.current);
    RefillXtraList(rig);
    return !AreXtrasInOrder(numbers);
}

// Puts the rig's Xtras in the order that suits another figure, which may include places for Xtras
// the rig lacks. An order that changes nothing or exceeds kMaxXtras leaves the rig as it is.
void ArrangeXtrasFor(KavMaster& rig, const SkeletonRecord& figure) {
    const std::vector<int> order = OrderXtrasLike(figure, *rig.records.record);
    if (AreXtrasInOrder(order) || std::ssize(order) > kMaxXtras) return;
    // ArrangeXtras looks nodes up by their former numbers, so the table must first have an entry
    // for each Xtra in the record.
    SetXtraNodeCount(rig, GetXtraCount(*rig.records.record));
    ArrangeXtras(rig, order);
}

}  // namespace kavel
