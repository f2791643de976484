// The master's tables of nodes and what is noted for each link.
#include "kavel/plugin/master/node_tables.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "platform/host/scene/node.h"
#include "platform/host/scene/node_monitor.h"

namespace kavel {
namespace {

// The default limit fits the rows of standard parts and xtras. Twist and dummy rows are checked
// against kMaxSmallLinks instead.
bool IsLink(int link, int links = kMaxLinks) {
    return link >= 0 && link < links;
}

// The pointer leads into a vector, so it holds only until GrowXtras or SetXtraNodeCount changes
// the size.
XtraNodeRecord* FindXtra(RigNodes& nodes, int index) {
    return index >= 0 && index < static_cast<int>(nodes.xtras.size()) ? &nodes.xtras[index] : nullptr;
}

// Never shrinks: with three records a count of 2 does nothing, and a count of 5 adds two.
void GrowXtras(RigNodes& nodes, int count) {
    if (static_cast<int>(nodes.xtras.size()) < count) nodes.xtras.resize(count);
}

// Null where there is no such link.
int* FindLinkState(RigNodes& nodes, int part, int link) {
    if (!IsLink(link)) return nullptr;
    if (IsStandardPartId(part)) return &nodes.linkState[part][link];
    // Link states exist for standard parts and xtras. Another id, such as that of a twist link,
    // ends as null, so its state reads as 0 and setting it does nothing.
    XtraNodeRecord* xtra = IsXtraId(part) ? FindXtra(nodes, XtraIdToIndex(part)) : nullptr;
    return xtra ? &xtra->linkState[link] : nullptr;
}

}  // namespace

// The kind of id decides the table. Twist ids count from part::FirstTwist, so FirstTwist + 1 reads
// row 1. Reading never enlarges the xtra table, whereas SetNode does.
INode* KavMaster::GetNode(int part, int link) {
    if (IsStandardPartId(part)) return IsLink(link) ? nodes.partNodes[part][link] : nullptr;
    if (IsTwistLinkId(part)) {
        return IsLink(link, kMaxSmallLinks) ? nodes.twistNodes[part - part::FirstTwist][link] : nullptr;
    }
    if (!IsXtraId(part) || !IsLink(link)) return nullptr;
    XtraNodeRecord* xtra = FindXtra(nodes, XtraIdToIndex(part));
    return xtra ? xtra->linkNodes[link] : nullptr;
}

void SetNode(KavMaster& rig, int part, int link, INode* node) {
    if (IsStandardPartId(part)) {
        if (IsLink(link)) rig.nodes.partNodes[part][link] = node;
    } else if (IsTwistLinkId(part)) {
        if (IsLink(link, kMaxSmallLinks)) rig.nodes.twistNodes[part - part::FirstTwist][link] = node;
    } else if (IsXtraId(part)) {
        // Makes room up to the index: index 4 in an empty table gives five records. The link is
        // checked only afterwards, so a link out of range still leaves the records there.
        GrowXtras(rig.nodes, XtraIdToIndex(part) + 1);
        if (IsLink(link)) rig.nodes.xtras[XtraIdToIndex(part)].linkNodes[link] = node;
    }
}

INode* LookupNode(KavMaster& rig, int part, int link, bool dummyRow) {
    // With dummyRow the part is a row number from 0, not an id. If the row or link is out of
    // range, the part is read as an id below.
    if (dummyRow && part >= 0 && part < kDummyParts && IsLink(link, kMaxSmallLinks)) {
        return rig.nodes.dummyNodes[part][link];
    }
    return IsXtraBaseId(part) ? GetDummyNode(rig, part, link) : rig.GetNode(part, link);
}

INode* GetDummyNode(KavMaster& rig, int id, int link) {
    if (IsDummyPartId(id)) {
        return IsLink(link, kMaxSmallLinks) ? rig.nodes.dummyNodes[id - part::FirstDummy][link] : nullptr;
    }
    // An xtra has a single base node, so only link 0 finds it.
    XtraNodeRecord* xtra =
        IsXtraBaseId(id) && link == 0 ? FindXtra(rig.nodes, XtraBaseIdToIndex(id)) : nullptr;
    return xtra ? xtra->baseNode : nullptr;
}

void SetDummyNode(KavMaster& rig, int id, int link, INode* node) {
    if (IsDummyPartId(id)) {
        if (IsLink(link, kMaxSmallLinks)) rig.nodes.dummyNodes[id - part::FirstDummy][link] = node;
    } else if (IsXtraBaseId(id)) {
        GrowXtras(rig.nodes, XtraBaseIdToIndex(id) + 1);
        rig.nodes.xtras[XtraBaseIdToIndex(id)].baseNode = node;
    }
}

int GetLinkState(KavMaster& rig, int part, int link) {
    const int* state = FindLinkState(rig.nodes, part, link);
    return state ? *state : 0;
}

void SetLinkState(KavMaster& rig, int part, int link, int value) {
    if (int* state = FindLinkState(rig.nodes, part, link)) *state = value;
}

int GetXtraNodeCount(KavMaster& rig) {
    return static_cast<int>(rig.nodes.xtras.size());
}

void SetXtraNodeCount(KavMaster& rig, int count) {
    // A count out of range leaves the table alone. A smaller one drops the last records with the
    // nodes and link states noted in them.
    if (count >= 0 && count <= kMaxXtras) rig.nodes.xtras.resize(count);
}

void AddNodeMonitor(KavMaster& rig, INode* node) {
    if (!node) return;
    auto* monitor = new NodeMonitor;
    // The index just past the last reference is used, so no reference that the rig already holds
    // is replaced. The rig takes the monitor before it begins to watch.
    rig.ReplaceReference(rig.NumRefs(), monitor);
    monitor->Watch(node);
}

bool IsComNodeBelow(KavMaster& rig, INode* node) {
    if (!node) return false;
    // Centre-of-mass nodes of other rigs don't count, and the search goes on past them.
    for (INode* below : node->Subtree()) {
        if (GetComNodeMaster(below) == &rig) return true;
    }
    return false;
}

bool IsScratchMaster(const KavMaster& rig) {
    return rig.life.scratch;
}

int GetPartLinkCount(KavMaster& rig, int part) {
    // Without a record the answer is 0, so loops over the links of a part simply don't run.
    return rig.records.record ? GetLinkCount(*rig.records.record, part) : 0;
}

int GetPartDigitCount(KavMaster& rig, int part) {
    return rig.records.record ? GetDigitCount(*rig.records.record, part) : 0;
}

}  // namespace kavel
