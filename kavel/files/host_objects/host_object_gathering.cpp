// What a motion file takes along: the table is filled from the rig and its surroundings.
#include <algorithm>
#include <unordered_map>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/files/host_objects/host_object_anims.h"
#include "kavel/files/host_objects/host_object_block.h"
#include "kavel/files/host_objects/host_object_roles.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/transforms/following.h"
#include "platform/host/files/scene_walk.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

using Objects = std::vector<HostObjectAnims::Object>;

// Everything below a node, but for rigs and the nodes left out, each with what is below it.
void AddBranchObjects(Objects& objects, INode* node, std::initializer_list<const INode*> leftOut = {}) {
    // The list goes depth first, a parent before what is below it. A child that is passed over
    // takes its whole branch with it, as the walk never enters it.
    for (int i = 0; i < node->ChildCount(); ++i) {
        INode* child = node->Child(i);
        if (IsRigNode(child) || std::find(leftOut.begin(), leftOut.end(), child) != leftOut.end()) continue;
        objects.push_back({child, FreeObject()});
        AddBranchObjects(objects, child, leftOut);
    }
}

// This test ends a climb: null, the scene's root and rig nodes all stop it, so what is above a rig
// isn't reached through an object linked to one.
bool IsOrdinary(INode* node) {
    return node && !node->IsRoot() && !IsRigNode(node);
}

// The highest one comes first.
void AddAncestors(Objects& objects, INode* node, int ikPart) {
    // Each parent goes to the very front of the list, so the climb turns the order round: from
    // [object] to [parent, object] to [grandparent, parent, object]. ikPart names the limb or head
    // whose last link these ancestors are measured against later.
    HostObjectRecord record;
    record.linkMode = HostObjectRecord::NotLinked;
    record.kind = HostObjectRecord::AncestorOfIKObject;
    record.ikPart = ikPart;
    for (INode* parent = node->Parent(); IsOrdinary(parent); parent = parent->Parent())
        objects.insert(objects.begin(), {parent, record});
}

// One object has two entries: what the later one says of its link to the rig stays.
void TakeOver(HostObjectRecord& record, const HostObjectRecord& later) {
    // Only a link to the rig, or being the rig's parent, adds anything to an earlier entry. A Free
    // record is replaced whole; a followed one keeps its kind and gains the link. An object that
    // the left arm follows and that also hangs from the pelvis stays LeftArmIKObject, but becomes
    // ChildOfRig with the pelvis as its part.
    const bool isLinked = later.kind == HostObjectRecord::LinkedToRig;
    if (!isLinked && later.kind != HostObjectRecord::RigParent) return;
    if (record.kind == HostObjectRecord::Free) {
        record = later;
        return;
    }
    // Records that already tell of a link to the rig, or of its parents, stay as they are.
    if (!IsFollowed(record.kind)) return;
    record.linkMode = isLinked ? HostObjectRecord::ChildOfRig : HostObjectRecord::ParentOfRig;
    record.part = later.part;
    record.link = later.link;
    record.dummyFlag = later.dummyFlag;
}

bool DependsOnRig(INode* node) {
    // It counts as dependent when the walk from the node meets a rig's master, or an object that
    // refers directly to a rig's node.
    for (ReferenceTarget* object : SceneObjects({}, {node})) {
        if (dynamic_cast<KavMaster*>(object)) return true;
        for (int i = 0; i < object->NumRefs(); ++i)
            if (IsRigNode(dynamic_cast<INode*>(object->GetReference(i)))) return true;
    }
    return false;
}

}  // namespace

// Such a record yields to a later entry of the same node that knows a link to the rig, and no
// samples are taken for it.
HostObjectRecord FreeObject() {
    HostObjectRecord record;
    record.kind = HostObjectRecord::Free;
    return record;
}

// The user's switches and the lists of chosen names and tracks are not touched here.
void HostObjectAnims::ClearTables() {
    objects.clear();
    subAnims.clear();
    selectedNodes.clear();
    sceneFile.reset();
    formerTicksPerFrame = 0;
}

// The order matters. Followed objects come first, since TakeOver can add a link to a role but not
// a role to a link: with the children first, an object in a hand would stay LinkedToRig and its
// role would be dropped.
void HostObjectAnims::GatherHostObjects() {
    objects.clear();
    AddIKObjectsToTable();
    AddRigNodeChildrenToTable();
    AddRigParentChain();
}

void HostObjectAnims::AddIKObjectsToTable() {
    for (const FollowerRole& role : kFollowerRoles) {
        INode* object = GetFollowedNode(*master, role.part);
        if (!object) continue;
        HostObjectRecord record;
        record.linkMode = HostObjectRecord::NotLinked;
        record.kind = role.kind;
        objects.push_back({object, record});
        AddAncestors(objects, object, role.part);
    }
    // Limbs may share an object or its ancestors, and only the first entry keeps its role. The
    // roles lost here are found again by NormaliseIKObjectRoles, which asks the rig itself.
    MergeObjectRecords();
}

// Only direct children of the rig's node carry its part and link; what is below them is Free and
// moves with them. A null rigNode adds nothing, so callers can ask for links that this rig may not
// have.
void HostObjectAnims::AddChildrenOf(INode* rigNode, int part, int link, bool isDummy) {
    HostObjectRecord record;
    record.part = part;
    record.link = link;
    record.dummyFlag = isDummy;
    for (int i = 0; rigNode && i < rigNode->ChildCount(); ++i) {
        INode* child = rigNode->Child(i);
        int ownPart = 0, ownLink = 0;
        // Rig nodes, and children that stand for a part and link of this rig, are its own
        // structure and don't travel as objects.
        if (IsRigNode(child) || GetNodePartLink(*master, child, ownPart, ownLink)) continue;
        objects.push_back({child, record});
        AddBranchObjects(objects, child);
    }
}

void HostObjectAnims::AddRigNodeChildrenToTable() {
    if (!master->records.record) return;
    ForEachLink(*master, [this](int part, int link) {
        // The centre of mass has one node for its three tracks.
        if (part != part::Vertical && part != part::Turn)
            AddChildrenOf(master->GetNode(part, link), part, link, false);
    });
    for (int part = part::FirstTwist; part < part::FirstTwist + kTwistParts; ++part)
        for (int link = 0; link < kMaxSmallLinks; ++link)
            AddChildrenOf(master->GetNode(part, link), part, link, false);
    // Children of these nodes are marked with the dummy flag, which keeps them apart from children
    // of the real link with the same part and link numbers.
    for (int row = 0; row < kDummyParts; ++row)
        for (int link = 0; link < kMaxSmallLinks; ++link)
            AddChildrenOf(LookupNode(*master, row, link, true), row, link, true);
    for (int i = 0; i < GetXtraCount(*master->records.record); ++i)
        AddChildrenOf(GetDummyNode(*master, XtraIndexToBaseId(i), 0), XtraIndexToBaseId(i), 0, false);
    MergeObjectRecords();
}

void HostObjectAnims::AddRigParentChain() {
    if (rigParentSettings.SaveOutKavsParent != 1) return;
    INode* root = master->GetNode(part::Horizontal, 0);
    INode* parent = root ? root->Parent() : nullptr;
    if (!IsOrdinary(parent)) return;
    // The climb goes on to the node just below the scene's root, through rig nodes too. With the
    // rig under Seat and Seat under Platform, Platform is entered as TopOfRigParent and Seat as
    // RigParent without topFlag. With the rig directly under Platform there is one entry, with
    // topFlag set.
    INode* top = parent;
    while (top->Parent() && !top->Parent()->IsRoot()) top = top->Parent();

    HostObjectRecord record;
    record.part = part::Horizontal;
    record.link = 0;
    if (top != parent && !IsRigNode(top)) {
        record.kind = HostObjectRecord::TopOfRigParent;
        objects.push_back({top, record});
    }
    record.kind = HostObjectRecord::RigParent;
    record.topFlag = top == parent;
    objects.push_back({parent, record});
    if (rigParentSettings.SaveOutKavsParentChildren) AddBranchObjects(objects, top, {root, parent});
    MergeObjectRecords();
}

// Each object once, and none that belongs to a rig.
void HostObjectAnims::MergeObjectRecords() {
    // The first entry of a node decides its place in the list. The map holds indices, as pointers
    // into the vector would break when it grows.
    Objects merged;
    std::unordered_map<const INode*, std::size_t> places;
    for (const Object& object : objects) {
        if (IsRigNode(object.node)) continue;
        const auto [place, isNew] = places.emplace(object.node, merged.size());
        if (isNew)
            merged.push_back(object);
        else
            TakeOver(merged[place->second].record, object.record);
    }
    objects = std::move(merged);
}

// A record has room for one kind, so an object with several roles gets one entry for each. Say the
// left arm and the right arm follow an object that hangs from the rig, and its kind is
// LeftArmIKObject: copies are added as RightArmIKObject and as LinkedToRig, three entries in all.
void NormaliseIKObjectRoles(HostObjectAnims& table) {
    constexpr HostObjectRecord::Kind KINDS[] = {
        HostObjectRecord::RightArmIKObject, HostObjectRecord::LeftArmIKObject,
        HostObjectRecord::RightLegIKObject, HostObjectRecord::LeftLegIKObject, HostObjectRecord::HeadTarget};
    // The count is taken before entries are added, so that the copies aren't visited and copied
    // again.
    const std::size_t count = table.objects.size();
    for (std::size_t i = 0; i < count; ++i) {
        // This is a copy because the vector may move its elements when further entries are added.
        const HostObjectAnims::Object object = table.objects[i];
        HostObjectRecord::Kind kind = object.record.kind;
        std::vector<HostObjectRecord::Kind> further;
        for (HostObjectRecord::Kind role : KINDS) {
            if (!object.node || GetFollowedNode(*table.master, FindRole(role)->part) != object.node ||
                kind == role)
                continue;
            // A merely linked or free object takes the first role found, in the order of KINDS;
            // any more roles become entries of their own.
            if (kind == HostObjectRecord::LinkedToRig || kind == HostObjectRecord::Free)
                kind = role;
            else
                further.push_back(role);
        }
        table.objects[i].record.kind = kind;
        // One that also hangs from the rig comes back to its place there.
        if (IsFollowed(kind) && object.record.linkMode == HostObjectRecord::ChildOfRig &&
            object.record.part != -1)
            further.push_back(HostObjectRecord::LinkedToRig);
        for (HostObjectRecord::Kind role : further) {
            table.objects.push_back(table.objects[i]);
            table.objects.back().record.kind = role;
        }
    }
}

// Gives the first listed node that depends on a rig, or null when none does. Entries without a
// node are passed over.
INode* KavMasterCheck(const HostObjectAnims& table) {
    for (const HostObjectAnims::Object& object : table.objects)
        if (object.node && DependsOnRig(object.node)) return object.node;
    return nullptr;
}

}  // namespace kavel
