// The master's tables of nodes and what is noted for each link.
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "platform/host/scene/node.h"
#include "platform/host/scene/node_monitor.h"

namespace kavel {
namespace {

bool IsLink(int link, int links = kMaxLinks) {
    return link >= 0 && link < links;
}

XtraNodeRecord* FindXtra(RigNodes& nodes, int index) {
    return index >= 0 && index < static_cast<int>(nodes.xtras.size()) ? &nodes.xtras[index] : nullptr;
}

void GrowXtras(RigNodes& nodes, int count) {
    if (static_cast<int>(nodes.xtras.size()) < count) nodes.xtras.resize(count);
}

// The place of a mark, null where there is none.
using LinkMarks = int (RigNodes::*)[part::StandardCount][kMaxLinks];
using XtraMarks = int (XtraNodeRecord::*)[kMaxLinks];

int* FindMark(RigNodes& nodes, LinkMarks marks, XtraMarks xtraMarks, int part, int link) {
    if (!IsLink(link)) return nullptr;
    if (IsStandardPartId(part)) return &(nodes.*marks)[part][link];
    XtraNodeRecord* xtra = IsXtraId(part) ? FindXtra(nodes, XtraIdToIndex(part)) : nullptr;
    return xtra ? &(xtra->*xtraMarks)[link] : nullptr;
}

}  // namespace

INode* KavMaster::GetNode(int part, int link) {
    if (IsStandardPartId(part)) return IsLink(link) ? nodes.partNodes[part][link] : nullptr;
    if (IsTwistLinkId(part)) {
        return IsLink(link, kMaxSmallLinks) ? nodes.twistNodes[part - part::FirstTwist][link] : nullptr;
    }
    if (!IsXtraId(part) || !IsLink(link)) return nullptr;
    XtraNodeRecord* xtra = FindXtra(nodes, XtraIdToIndex(part));
    return xtra ? xtra->linkNodes[link] : nullptr;
}

void KavMaster::SetNode(int part, int link, INode* node) {
    if (IsStandardPartId(part)) {
        if (IsLink(link)) nodes.partNodes[part][link] = node;
    } else if (IsTwistLinkId(part)) {
        if (IsLink(link, kMaxSmallLinks)) nodes.twistNodes[part - part::FirstTwist][link] = node;
    } else if (IsXtraId(part)) {
        GrowXtras(nodes, XtraIdToIndex(part) + 1);
        if (IsLink(link)) nodes.xtras[XtraIdToIndex(part)].linkNodes[link] = node;
    }
}

INode* KavMaster::LookupNode(int part, int link, bool dummyRow) {
    if (dummyRow && part >= 0 && part < kDummyParts && IsLink(link, kMaxSmallLinks)) {
        return nodes.dummyNodes[part][link];
    }
    return GetNode(part, link);
}

INode* KavMaster::GetDummyNode(int id, int link) {
    if (IsDummyPartId(id)) {
        return IsLink(link, kMaxSmallLinks) ? nodes.dummyNodes[id - part::FirstDummy][link] : nullptr;
    }
    XtraNodeRecord* xtra = IsXtraBaseId(id) && link == 0 ? FindXtra(nodes, XtraBaseIdToIndex(id)) : nullptr;
    return xtra ? xtra->baseNode : nullptr;
}

void KavMaster::SetDummyNode(int id, int link, INode* node) {
    if (IsDummyPartId(id)) {
        if (IsLink(link, kMaxSmallLinks)) nodes.dummyNodes[id - part::FirstDummy][link] = node;
    } else if (IsXtraBaseId(id)) {
        GrowXtras(nodes, XtraBaseIdToIndex(id) + 1);
        nodes.xtras[XtraBaseIdToIndex(id)].baseNode = node;
    }
}

int KavMaster::GetLinkState(int part, int link) {
    const int* state = FindMark(nodes, &RigNodes::linkState, &XtraNodeRecord::linkState, part, link);
    return state ? *state : 0;
}

void KavMaster::SetLinkState(int part, int link, int value) {
    if (int* state = FindMark(nodes, &RigNodes::linkState, &XtraNodeRecord::linkState, part, link))
        *state = value;
}

int KavMaster::IsLinkDirty(int part, int link) {
    const int* dirty = FindMark(nodes, &RigNodes::linkDirty, &XtraNodeRecord::linkDirty, part, link);
    return dirty ? *dirty : 0;
}

void KavMaster::SetLinkDirty(int part, int link, int value) {
    if (int* dirty = FindMark(nodes, &RigNodes::linkDirty, &XtraNodeRecord::linkDirty, part, link))
        *dirty = value;
}

int KavMaster::GetXtraNodeCount() {
    return static_cast<int>(nodes.xtras.size());
}

void KavMaster::SetXtraNodeCount(int count) {
    if (count >= 0 && count <= kMaxXtras) nodes.xtras.resize(count);
}

void KavMaster::AddNodeMonitor(INode* node) {
    if (!node) return;
    auto* monitor = new NodeMonitor;
    ReplaceReference(NumRefs(), monitor);
    monitor->Watch(node);
}

bool KavMaster::IsComNodeBelow(INode* node) {
    if (!node) return false;
    for (INode* below : node->Subtree()) {
        if (GetComNodeMaster(below) == this) return true;
    }
    return false;
}

bool KavMaster::IsScratchMaster() const {
    return life.scratch;
}

int KavMaster::GetPartLinkCount(int part) {
    return records.record ? GetLinkCount(*records.record, part) : 0;
}

int KavMaster::GetPartDigitCount(int part) {
    return records.record ? GetDigitCount(*records.record, part) : 0;
}

void KavMaster::SetPartSeparateTracks(int part, int on) {
    if (records.record) kavel::SetSeparateTracks(*records.record, part, on != 0);
}

}  // namespace kavel
