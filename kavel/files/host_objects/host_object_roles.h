// Whom a rig's limbs and its head follow, and how these roles are told apart in files.
#pragma once

#include <span>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/files/host_objects/host_object_anims.h"

namespace kavel {

struct FollowerRole {
    HostObjectRecord::Kind kind;
    int part;  // that follows
};
inline constexpr FollowerRole kFollowerRoles[] = {{HostObjectRecord::LeftArmIKObject, part::LeftArm},
                                                  {HostObjectRecord::RightArmIKObject, part::RightArm},
                                                  {HostObjectRecord::LeftLegIKObject, part::LeftLeg},
                                                  {HostObjectRecord::RightLegIKObject, part::RightLeg},
                                                  {HostObjectRecord::HeadTarget, part::Head}};

constexpr const FollowerRole* FindRole(HostObjectRecord::Kind kind) {  // null: nobody follows such an object
    for (const FollowerRole& role : kFollowerRoles)
        if (role.kind == kind) return &role;
    return nullptr;
}

constexpr bool IsFollowed(HostObjectRecord::Kind kind) {  // or above what is
    return FindRole(kind) || kind == HostObjectRecord::AncestorOfIKObject;
}

void FollowObject(KavMaster& master, int part, INode* object);

// Limbs and head follow nothing as long as it lives, or only nodes of rigs.
class FollowingNothing {
  public:
    explicit FollowingNothing(KavMaster& master, bool exceptRigNodes = false);
    ~FollowingNothing();
    FollowingNothing(const FollowingNothing&) = delete;
    FollowingNothing& operator=(const FollowingNothing&) = delete;

  private:
    KavMaster& master;
    INode* objects[4];
    INode* headTarget;
};

// A limb's keys are solved: moving what it follows leaves them as they are.
void KeepFollowersKeys(KavMaster& master);

// The first node of that name. Names differ by case; null where there is none, and for null.
INode* FindNodeInSubtreeByName(const char* name, INode* node);  // the node itself too
INode* FindDescendantByName(INode* node, const char* name);
INode* FindAncestorByName(const char* name, INode* node);  // the node itself too
INode* FindNodeByName(std::span<INode* const> nodes, const std::string& name);

}  // namespace kavel
