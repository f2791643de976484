/*
 * Changes what a rig's limbs and head follow, for good or for a while, and finds nodes by name.
 * The four limb objects and the head's target lie in the master, and whoever changes them here has
 * the pose forgotten afterwards, because it depended on them. FollowingNothing borrows these
 * pointers and puts them back when it ends, so the master must outlive it.
 */
#include "kavel/files/host_objects/host_object_roles.h"

#include <algorithm>
#include <cstring>
#include <iterator>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/transforms/following.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "platform/host/controllers/control.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

bool HasName(const INode* node, const char* name) {
    return std::strcmp(node->Name(), name) == 0;
}

}  // namespace

// The loaded keys say how closely it is followed: they stay as they are, which they don't when the user picks
// an object.
void FollowObject(KavMaster& master, int part, INode* object) {
    // Nothing else happens when the object is followed already or Follow refuses it: keys and pose
    // stay as they were.
    if (GetFollowedNode(master, part) == object || !Follow(master, part, object)) return;
    KeepFollowersKeys(master);
    ForgetPose(master);
}

FollowingNothing::FollowingNothing(KavMaster& master, bool exceptRigNodes)
    : master(master), headTarget(master.ik.headTarget) {
    std::copy(std::begin(master.ik.ikObjects), std::end(master.ik.ikObjects), objects);
    const auto leave = [exceptRigNodes](INode*& object) {
        // With exceptRigNodes, limbs that hold on to a rig's node go on following it.
        if (!exceptRigNodes || !IsRigNode(object)) object = nullptr;
    };
    std::for_each(std::begin(master.ik.ikObjects), std::end(master.ik.ikObjects), leave);
    leave(master.ik.headTarget);
    // Limbs left without an object get an empty limb matrix in every layer. The head has no limb
    // record, and limbs that still follow something keep theirs.
    for (const FollowerRole& role : kFollowerRoles) {
        if (role.part == part::Head || GetFollowedNode(master, role.part) || !master.records.record) continue;
        for (SkeletonRecord& layer : LayersOf(*master.records.record))
            GetLimbRecordOfPart(layer, role.part)->limbMatrix = {};
    }
    ForgetPose(master);
}

FollowingNothing::~FollowingNothing() {
    std::copy(std::begin(objects), std::end(objects), master.ik.ikObjects);
    master.ik.headTarget = headTarget;
    ForgetPose(master);
}

void KeepFollowersKeys(KavMaster& master) {
    std::fill(std::begin(master.ik.ikObjectValidity), std::end(master.ik.ikObjectValidity),
              Interval::AllTime());
}

INode* FindNodeInSubtreeByName(const char* name, INode* node) {
    if (!node) return nullptr;
    return HasName(node, name) ? node : FindDescendantByName(node, name);
}

INode* FindDescendantByName(INode* node, const char* name) {
    if (!node) return nullptr;
    const std::vector<INode*> nodes = node->Subtree();
    // The first node of the subtree is the starting node itself, which is no descendant and is
    // passed over.
    const auto found = std::find_if(nodes.begin() + 1, nodes.end(),
                                    [name](const INode* below) { return HasName(below, name); });
    return found == nodes.end() ? nullptr : *found;
}

INode* FindAncestorByName(const char* name, INode* node) {
    // The scene's root ends the search and is never a match itself.
    for (; node && !node->IsRoot(); node = node->Parent())
        if (HasName(node, name)) return node;
    return nullptr;
}

INode* FindNodeByName(std::span<INode* const> nodes, const std::string& name) {
    // Lists may hold null entries, which must be sorted out before the name is read.
    const auto found = std::find_if(nodes.begin(), nodes.end(), [&name](const INode* node) {
        return node && HasName(node, name.c_str());
    });
    return found == nodes.end() ? nullptr : *found;
}

}  // namespace kavel
