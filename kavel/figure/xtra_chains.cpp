// Extra chains of a rig: made, paired, hung elsewhere and removed, while its figure is shaped.
#include <cmath>

#include "kavel/copypaste/layer_commands.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/posture/chain_keys.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/skeleton_structure.h"
#include "kavel/engine/structure/structure_changes.h"
#include "kavel/figure/node_changes.h"
#include "kavel/figure/node_hierarchy.h"
#include "kavel/figure/xtra_list.h"
#include "kavel/figure/xtra_names.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
#include "platform/host/base/cstr.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

constexpr int LEFT = 1, RIGHT = 2;

bool MayShapeFigure(const KavMaster& master) {
    return master.records.record && (master.records.record->figureMode || master.life.beingCreated);
}

// Its index. It hangs from the centre of mass and has no links.
int AppendXtraWithNodes(KavMaster& master) {
    for (SkeletonRecord* layer : CollectLayers(master)) AppendXtra(*layer);
    const int count = GetXtraCount(*master.records.record);
    master.SetXtraNodeCount(count);
    return count - 1;
}

// How an Xtra stands off its parent unless it is turned by hand.
void GetDefaultBase(const SkeletonRecord& record, int parentPart, float base[16]) {
    MatrixIdentity(base);
    switch (GetPartIdCategory(parentPart)) {
        case part::LeftArm:
        case part::RightArm:
            EulerToMatrix(0, kPi, 0, base);
            break;
        case part::LeftLeg:
        case part::RightLeg:
            EulerToMatrix(kPi, 0, 0, base);
            break;
        case part::Spine:
        case part::Neck:
        case part::Pelvis:
        case part::Vertical:
        case part::Horizontal:
        case part::Turn:
            EulerToMatrix(0, kHalfPi, 0, base);
            break;
        case part::Tail:
        case part::Pony1:
        case part::Pony2:
        case part::FirstXtra:
            EulerToMatrix(0, -kHalfPi, 0, base);
            break;
        case part::Head:
            base[13] = record.pelvisDims[3];  // on top
            break;
        default:
            break;
    }
}

// On which side a pair's first member is.
int SideOfPair(const SkeletonRecord& record, const XtraRecord& xtra) {
    const int parent = xtra.parentPart;
    if (parent >= part::LeftArm && parent <= part::RightToes)
        return IsNotRightSidePartId(parent) ? LEFT : RIGHT;
    const XtraRecord* parentXtra = IsXtraId(parent) ? GetXtra(record, XtraIdToIndex(parent)) : nullptr;
    if (parentXtra && parentXtra->side) return parentXtra->side;
    return xtra.baseOffset[14] > 0 ? RIGHT : LEFT;
}

// The image of a place on the body's other side.
void MirrorAcrossBody(const SkeletonRecord& record, const float place[16], float out[16]) {
    MatrixInverseMultiply(record.comMatrix, place, out);
    for (int element : {2, 6, 8, 9, 14}) out[element] = -out[element];  // z there, and z of the chain itself
    MatrixMultiply(record.comMatrix, out, out);
}

// Its parent carries it from there.
void PlaceXtraBase(const SkeletonRecord& record, XtraRecord& xtra, const float place[16]) {
    Matrix parent;
    GetLinkEngineMatrix(record, xtra.parentPart, xtra.parentLink, parent);
    MatrixInverseMultiply(parent, place, xtra.baseOffset);
    for (int i = 0; i < 3; ++i) xtra.baseOffset[12 + i] -= xtra.current.base[i];
}

void RenumberXtraNodes(KavMaster& master, int index) {
    const XtraNodeRecord& nodes = master.nodes.xtras[index];
    for (int link = 0; link < kMaxLinks; ++link)
        RenumberNode(nodes.linkNodes[link], XtraIndexToId(index), link);
    RenumberNode(nodes.baseNode, XtraIndexToBaseId(index), 0);
}

// Parents and partners are named by numbers, which have changed.
void RenumberXtraReferences(SkeletonRecord& record, const std::vector<int>& newIndex) {
    auto follow = [&](int& index) {
        if (index >= 0 && index < std::ssize(newIndex)) index = newIndex[index];
    };
    for (const auto& xtra : record.xtras) {
        const bool hangsFromTip = IsXtraBaseId(xtra->parentPart);
        if (hangsFromTip || IsXtraId(xtra->parentPart)) {
            const int first = hangsFromTip ? part::FirstXtraBase : part::FirstXtra;
            int parent = xtra->parentPart - first;
            follow(parent);
            xtra->parentPart = first + parent;
        }
        follow(xtra->oppositeIndex);
    }
}

struct SortedXtra {
    int index;
    int level;
    const char* name;
};

// Orders the Xtras of one level by name, each followed by those that hang below it. The range begins with an
// entry of that level. Of equal names the later one comes first.
void SortSiblings(std::vector<SortedXtra>& order) {
    if (order.empty()) return;
    std::vector<std::vector<SortedXtra>> families;
    for (const SortedXtra& xtra : order) {
        if (xtra.level <= order[0].level) families.emplace_back();
        families.back().push_back(xtra);
    }
    std::reverse(families.begin(), families.end());
    std::stable_sort(families.begin(), families.end(), [](const auto& a, const auto& b) {
        return std::string_view(a[0].name) < std::string_view(b[0].name);
    });
    order.clear();
    for (std::vector<SortedXtra>& family : families) {
        std::vector<SortedXtra> below(family.begin() + 1, family.end());
        SortSiblings(below);
        order.push_back(family[0]);
        order.insert(order.end(), below.begin(), below.end());
    }
}

}  // namespace

INode* KavMaster::AddXtraChain(int links, int parentPart, int parentLink) {
    if (!MayShapeFigure(*this) || links < 1 || links > kMaxLinks) return nullptr;
    SkeletonRecord& record = *records.record;
    if (GetXtraCount(record) >= kMaxXtras) return nullptr;
    SaveUndo(0);
    const int index = AppendXtraWithNodes(*this);
    const int id = XtraIndexToId(index);
    MakeUniqueXtraName(record, index);
    SetPartLinkCount(id, links, true);
    if (parentPart != part::Horizontal) AttachXtraToNode(index, GetNode(parentPart, parentLink), true, false);
    SeparateOverlappingXtra(index);
    if (record.figureMode) RunForwardKinematics(record, true);
    XtraRecord& xtra = *GetXtra(record, index);
    xtra.second = xtra.current;

    XtraList& list = GetXtraList();
    RefillXtraList(record);
    for (XtraListRecord& entry : list.xtras) entry.selected = false;
    list.xtras[index].selected = true;
    list.current = index;
    SortXtras();
    evaluation.evalValid = 0;
    INode* node = GetNode(XtraIndexToId(list.current), 0);
    NotifyNodeChanged(node);
    FillXtraListBox();
    return node;
}

bool KavMaster::AddOppositeXtra(int index) {
    if (!MayShapeFigure(*this)) return false;
    SkeletonRecord& record = *records.record;
    const int links = GetLinkCount(record, XtraIndexToId(index));
    if (!HasXtra(record, index) || GetXtraCount(record) >= kMaxXtras || links == 0) return false;
    if (GetXtra(record, index)->side) return false;

    const int oppositeIndex = AppendXtraWithNodes(*this);
    const int id = XtraIndexToId(oppositeIndex);
    XtraRecord& xtra = *GetXtra(record, index);
    XtraRecord& opposite = *GetXtra(record, oppositeIndex);
    SetPartLinkCount(id, links, true);
    constexpr int NAME_ENDING = 639;
    SetXtraRecordName(record, oppositeIndex, std::string(xtra.name) + LoadResourceCStr(NAME_ENDING).Data());
    RenameXtraNodes(oppositeIndex);

    XtraRecord place;  // where the partner hangs
    place.parentPart = GetMirrorPart(record, xtra.parentPart, -1);
    place.parentLink = xtra.parentLink;
    INode* parent = GetXtraParent(*this, place);
    AttachXtraToNode(oppositeIndex, parent ? parent : GetNode(part::Horizontal, 0), true, false);
    opposite.treeLevel = xtra.treeLevel;

    const bool separate = kavel::GetSeparateTracks(record, XtraIndexToId(index));
    opposite.keys.track->SetNumLinkTracks(GetLinkTrackCount(record, XtraIndexToId(index)));
    opposite.keys.track->SetSeparateTracks(separate);
    kavel::SetSeparateTracks(record, id, separate);

    CopyChainStructure(opposite, xtra);
    MirrorChainKey(opposite.current, opposite.entryCount, opposite.keys.eulerMode, opposite.keys.eulerOrder);
    Matrix mirrored;
    MirrorAcrossBody(record, xtra.baseWorld, mirrored);
    PlaceXtraBase(record, opposite, mirrored);
    xtra.side = SideOfPair(record, xtra);
    opposite.side = xtra.side == LEFT ? RIGHT : LEFT;
    opposite.oppositeIndex = index;
    xtra.oppositeIndex = oppositeIndex;
    ShadeXtraNodes(XtraIndexToId(index));
    ShadeXtraNodes(id);

    if (record.figureMode) RunForwardKinematics(record, true);
    opposite.second = opposite.current;
    for (int link = 0; !record.scaledDisplay && link < links; ++link) UpdateNodeObjectScale(id, link);
    RunForwardKinematics(record, true);
    RefillXtraList(record);
    evaluation.evalValid = 0;
    NotifyNodeChanged(GetNode(id, 0));
    return true;
}

bool KavMaster::RemoveXtra(int index, bool saveUndo) {
    if (!records.record || !HasXtra(*records.record, index)) return false;
    SkeletonRecord& record = *records.record;
    if (saveUndo) SaveUndo(0);
    const XtraRecord& xtra = *GetXtra(record, index);
    if (XtraRecord* partner = xtra.side ? GetXtra(record, xtra.oppositeIndex) : nullptr) partner->side = 0;

    SetXtraNodeCount(GetXtraCount(record));
    XtraNodeRecord& gone = nodes.xtras[index];
    DeleteRigNode(gone.baseNode, nullptr, part::Horizontal);
    gone.baseNode = nullptr;
    for (int link = kMaxLinks - 1; link >= 0; --link) {
        DeleteRigNode(gone.linkNodes[link], nullptr, link > 0 ? XtraIndexToId(index) : part::Horizontal);
        gone.linkNodes[link] = nullptr;
    }

    std::vector<int> newIndex(GetXtraCount(record));
    for (int i = 0; i < std::ssize(newIndex); ++i) newIndex[i] = i > index ? i - 1 : i;
    for (SkeletonRecord* layer : CollectLayers(*this)) {
        kavel::DeleteXtra(*layer, index);
        RenumberXtraReferences(*layer, newIndex);
    }
    evaluation.postMatrices->RenumberXtras(newIndex);
    nodes.xtras.erase(nodes.xtras.begin() + index);
    for (int i = index; i < GetXtraCount(record); ++i) RenumberXtraNodes(*this, i);

    XtraList& list = GetXtraList();
    if (index < std::ssize(list.xtras)) list.xtras.erase(list.xtras.begin() + index);
    RefillXtraList(record);
    if (list.current == index) {
        list.current = -1;
    } else if (list.current > index) {
        --list.current;
    }
    return true;
}

void KavMaster::AttachXtraToNode(int index, INode* parent, bool resetOrientation, bool refresh) {
    int part = 0, link = 0;
    XtraRecord* xtra = records.record ? GetXtra(*records.record, index) : nullptr;
    if (!xtra || GetMasterPartLink(parent, &part, &link) != this) return;
    INode* first = GetNode(XtraIndexToId(index), 0);
    if (first && !parent->Attach(first, true)) return;  // it would hang from itself
    xtra->parentPart = part;
    xtra->parentLink = link;
    if (resetOrientation) {
        GetDefaultBase(*records.record, part, xtra->baseOffset);
    } else {
        PlaceXtraBase(*records.record, *xtra, xtra->baseWorld);
    }
    RunXtraForwardKinematics(*records.record);
    NotifyNodeChanged(first);
    NotifyNodeChanged(parent);
    evaluation.evalValid = 0;
    InvalidatePart(XtraIndexToId(index), 0);
    if (!refresh) return;
    SortXtras();
    UpdateSelectedTrajectories();
    GetCOREInterface()->Redraw(GetCOREInterface()->GetTime());
    FillXtraListBox();
}

bool KavMaster::CanAttachXtraToNode(int xtraId, INode* node) {
    INode* first = GetNode(xtraId, 0);
    return first && node && GetNodeMaster(node) == this && !node->IsBelow(first);
}

void KavMaster::SeparateOverlappingXtra(int index) {
    XtraRecord* xtra = records.record ? GetXtra(*records.record, index) : nullptr;
    if (!xtra) return;
    const SkeletonRecord& record = *records.record;
    const float step =
        9 * GetGravityBaseForHeight(ComputeFigureHeight(record), GetLinkCount(record, part::Neck));
    const int parent = GetPartIdCategory(xtra->parentPart);
    const bool alongY =
        IsChainPartId(parent) ? parent != part::Neck : parent == part::Pelvis || IsBodyTrackPartId(parent);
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
        if (!(place > former)) return;  // a figure without size
    }
}

void KavMaster::CollectXtraTree(int part, int link, int level, std::vector<int>& order) {
    INode* node = nullptr;
    if (IsXtraBaseId(part)) {
        node = GetDummyNode(part, 0);
    } else if (IsXtraId(part)) {
        node = GetNode(part, link);
        const int index = XtraIdToIndex(part);
        XtraRecord* xtra = GetXtra(*records.record, index);
        if (link == 0 && xtra) {
            if (std::find(order.begin(), order.end(), index) != order.end()) return;
            order.push_back(index);
            xtra->treeLevel = level;
        }
    }
    if (!node) return;
    for (int i = 0; i < node->ChildCount(); ++i) {
        int childPart = 0, childLink = 0;
        if (GetMasterPartLink(node->Child(i), &childPart, &childLink) != this) continue;
        const bool isSameXtra = childPart == part || childPart == part + part::FirstXtra;
        CollectXtraTree(childPart, childLink, isSameXtra ? level : level + 1, order);
    }
}

void KavMaster::SortXtras() {
    if (!records.record) return;
    SkeletonRecord& record = *records.record;
    XtraList& list = GetXtraList();
    const int count = GetXtraCount(record);
    SetXtraNodeCount(count);
    if (count == 0) {
        list.xtras.clear();
        list.current = -1;
        return;
    }

    std::vector<int> order;
    for (int i = 0; i < count; ++i) {
        const int parent = GetXtra(record, i)->parentPart;
        if (!IsXtraId(parent) && !IsXtraBaseId(parent)) CollectXtraTree(XtraIndexToId(i), 0, 1, order);
    }
    // Whose nodes the user has linked elsewhere.
    for (int i = 0; i < count; ++i) CollectXtraTree(XtraIndexToId(i), 0, 1, order);

    std::vector<SortedXtra> sorted;
    for (int index : order) {
        const XtraRecord& xtra = *GetXtra(record, index);
        sorted.push_back({index, xtra.treeLevel, xtra.name});
    }
    SortSiblings(sorted);

    RefillXtraList(record);
    std::vector<int> newIndex(count);
    std::deque<XtraNodeRecord> xtraNodes(count);
    std::vector<XtraListRecord> entries(count);
    for (int i = 0; i < count; ++i) {
        const int former = sorted[i].index;
        newIndex[former] = i;
        xtraNodes[i] = nodes.xtras[former];
        entries[i] = list.xtras[former];
    }
    std::copy(xtraNodes.begin(), xtraNodes.end(), nodes.xtras.begin());
    for (SkeletonRecord* layer : CollectLayers(*this)) {
        SetXtraCount(*layer, count);
        decltype(layer->xtras) xtras(count);
        for (int i = 0; i < count; ++i) xtras[newIndex[i]] = std::move(layer->xtras[i]);
        layer->xtras = std::move(xtras);
        RenumberXtraReferences(*layer, newIndex);
    }
    evaluation.postMatrices->RenumberXtras(newIndex);
    for (int i = 0; i < count; ++i) RenumberXtraNodes(*this, i);
    list.xtras = std::move(entries);
    list.current = list.current >= 0 && list.current < count ? newIndex[list.current] : -1;
    RefillXtraList(record);
}

}  // namespace kavel
