// Loaded objects find their place on the rig. Where the scene has such an object already, that one takes over
// the animation, and the loaded one goes again.
#include <algorithm>
#include <string>

#include "kavel/files/host_objects/host_object_anims.h"
#include "kavel/files/host_objects/host_object_fitting.h"
#include "kavel/files/host_objects/host_object_roles.h"
#include "kavel/files/host_objects/host_object_script.h"
#include "kavel/hostmixer/host_mixers.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/transforms/following.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/edit/animate.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

using Object = HostObjectAnims::Object;

void AddOnce(std::vector<INode*>& nodes, INode* node) {
    if (std::find(nodes.begin(), nodes.end(), node) == nodes.end()) nodes.push_back(node);
}

bool CarriesRig(const Object& object) {
    return object.record.kind == HostObjectRecord::RigParent ||
           object.record.kind == HostObjectRecord::TopOfRigParent;
}

class HostObjectLoad {
  public:
    explicit HostObjectLoad(HostObjectAnims& table)
        : table(table), master(*table.master), start(GetCOREInterface()->GetAnimStart()) {
        HostObjectAnims present(&master);
        present.GatherHostObjects();
        for (const Object& object : present.objects) sceneObjects.push_back(object.node);
    }

    void Take(Object& object) {
        if (!IsEligible(object.node)) return AddOnce(surplus, object.node);
        INode* counterpart = FindCounterpart(object);
        HangOnRig(object, counterpart);
        // Or one that was something else to it.
        if (!counterpart) counterpart = FindNodeByName(sceneObjects, object.node->Name());
        if (counterpart && counterpart != object.node) MoveOnto(object, *counterpart);
    }

    void DeleteSurplus() {
        for (INode* node : surplus) {
            const bool isFollowed = std::any_of(
                std::begin(kFollowerRoles), std::end(kFollowerRoles),
                [&](const FollowerRole& role) { return GetFollowedNode(master, role.part) == node; });
            if (!isFollowed) node->Delete(start, true);
        }
    }

  private:
    bool IsEligible(INode* node) const {
        return node && table.IsWanted(node) &&
               std::find(surplus.begin(), surplus.end(), node) == surplus.end();
    }

    // The object of the scene that is to the rig what the loaded one was.
    INode* FindCounterpart(const Object& object) const {
        const HostObjectRecord& record = object.record;
        const char* name = object.node->Name();
        if (const FollowerRole* role = FindRole(record.kind)) {
            INode* present = GetFollowedNode(master, role->part);
            return FindNodeInSubtreeByName(name, present) == present ? present : nullptr;
        }
        INode* first = record.dummyFlag ? GetCarryingNode(master, record) : master.GetNode(record.part, 0);
        switch (record.kind) {
            case HostObjectRecord::Free: return nullptr;
            case HostObjectRecord::LinkedToRig: return FindNodeInSubtreeByName(name, first);
            case HostObjectRecord::AncestorOfIKObject:
                if (INode* followed = GetFollowedNode(master, record.ikPart))
                    return FindAncestorByName(name, followed);
                if (record.linkMode == HostObjectRecord::ChildOfRig)
                    return FindNodeInSubtreeByName(name, first);
                return record.linkMode == HostObjectRecord::ParentOfRig ? FindAncestorByName(name, first)
                                                                        : nullptr;
            default: return FindAncestorByName(name, first);
        }
    }

    void HangOnRig(Object& object, INode* counterpart) {
        const HostObjectRecord& record = object.record;
        INode& node = *object.node;
        INode* carrier = GetCarryingNode(master, record);
        if (record.kind == HostObjectRecord::Free) return;
        if (record.kind == HostObjectRecord::LinkedToRig) {
            if (!carrier) return;
            carrier->Attach(&node, true);
            return ApplyHostObjectSamples(table, object, *carrier);
        }
        if (CarriesRig(object)) return CarryRig(object, carrier);

        const FollowerRole* role = FindRole(record.kind);
        const bool carriesRig = record.linkMode == HostObjectRecord::ParentOfRig;  // it moves the limbs too
        if (table.RetargetChoice != 0 && !carriesRig && !HasPlaceOnRig(node)) {
            const float growth = table.ScaleIKObjectSize ? GetGrowth(table, record) : 1;
            const auto isIn = [&node](const INode* fitted) { return node.IsBelow(fitted); };
            const bool isCarried =
                std::any_of(fitted.begin(), fitted.end(), isIn);  // it has grown with what carries it
            if (!isCarried) ScaleHostObjectToFigure(node, growth);
            if (std::find(fitted.begin(), fitted.end(), &node) == fitted.end())
                KeyHostObjectPositions(table, object, growth, isCarried ? 1 : GetHeightGrowth(table));
            fitted.push_back(&node);
        }
        if (carrier && record.linkMode == HostObjectRecord::ChildOfRig) carrier->Attach(&node, true);
        if (carrier && record.linkMode == HostObjectRecord::ParentOfRig) node.Attach(carrier, true);
        if (role && !counterpart) FollowObject(master, role->part, &node);
    }

    // Another entry tells where it hangs.
    bool HasPlaceOnRig(const INode& node) const {
        return std::any_of(table.objects.begin(), table.objects.end(), [&node](const Object& object) {
            return object.node == &node && object.record.kind == HostObjectRecord::LinkedToRig;
        });
    }

    // The rig stays where it is; what carried it comes to it.
    void CarryRig(Object& object, INode* rigNode) {
        if (!rigNode) return;
        const bool isParent = object.record.kind == HostObjectRecord::RigParent;
        if (!isParent || object.record.topFlag) {
            INode* former = rigNode->Parent();
            rigNode->Detach(start, true);
            ApplyRigParentSamples(table, object, *rigNode);
            if (!isParent) former->Attach(rigNode, true);
        }
        if (isParent) object.node->Attach(rigNode, true);
    }

    // The object and what is below it go onto the scene's; what that one lacks moves below it.
    void MoveOnto(Object& object, INode& counterpart) {
        INode* node = object.node;
        const bool isElsewhere = FindCarrier(counterpart) != FindCarrier(*node);
        if (!IsMixed(&counterpart) && !HangLike(counterpart, *node)) return;  // it stays
        std::vector<INode*> sceneNodes{&counterpart};
        CollectUnlistedDescendants(counterpart, sceneNodes);
        for (INode* to : sceneNodes) {
            INode* from = to == &counterpart ? node : FindDescendantByName(node, to->Name());
            if (IsMixed(to)) {
                if (IsEligible(from) && !isElsewhere) TakeAnimBelowMix(*from, *to);
            } else if (IsEligible(from) && !ReplaceNodeAnimByScript(from, to, Root())) {
                if (from == node) return;  // it stays, with its animation
                continue;
            }
            if (from && !IsRigNode(from)) AddOnce(surplus, from);
        }
        MoveUnmatchedChildren(*node, counterpart);
        if (object.record.kind == HostObjectRecord::AncestorOfIKObject) FollowChildren(*node, counterpart);
        Settle(node, counterpart);
    }

    // What moves the object along: a node of the rig, or another object of the file. Empty: nothing.
    std::string FindCarrier(const INode& node) const {
        int part = 0, link = 0;
        for (INode* above = node.Parent(); above && !above->IsRoot(); above = above->Parent())
            if (GetNodePartLink(master, above, part, link) || IsListed(*above)) return above->Name();
        return {};
    }

    // Animation is relative to what carries the object: the scene's goes to the hand that has the loaded one,
    // or leaves it. False when that hangs from the scene's object instead.
    bool HangLike(INode& present, const INode& loaded) {
        INode* parent = loaded.Parent();
        const bool isGoing = std::find(surplus.begin(), surplus.end(), parent) != surplus.end();
        return isGoing || FindCarrier(present) == FindCarrier(loaded) || parent->Attach(&present, true);
    }

    // Its counterpart stands where the loaded node did, in the scene and for all that follows it.
    void Settle(INode* node, INode& counterpart) {
        const AnimateScope noKeys(false);
        const Matrix3 place = node->WorldMatrix(start);
        if (!place.Equals(counterpart.WorldMatrix(start), 0.0001f)) counterpart.SetWorldMatrix(start, place);
        for (const FollowerRole& role : kFollowerRoles)
            if (GetFollowedNode(master, role.part) == node) FollowObject(master, role.part, &counterpart);
        for (Object& other : table.objects)
            if (other.node == node) other.node = &counterpart;
        if (std::find(fitted.begin(), fitted.end(), node) != fitted.end()) fitted.push_back(&counterpart);
        std::replace(table.selectedNodes.begin(), table.selectedNodes.end(), node, &counterpart);
        node->Detach(start, true);  // nobody finds it on the rig any more
    }

    bool IsListed(const INode& node) const {
        return std::any_of(table.objects.begin(), table.objects.end(),
                           [&node](const Object& object) { return object.record.name == node.Name(); });
    }

    // Objects with entries of their own are left to these.
    void CollectUnlistedDescendants(INode& node, std::vector<INode*>& found) const {
        for (int i = 0; i < node.ChildCount(); ++i) {
            INode* child = node.Child(i);
            const bool isListed =
                std::any_of(table.objects.begin(), table.objects.end(), [child](const Object& object) {
                    return object.record.kind != HostObjectRecord::Free &&
                           object.record.name == child->Name();
                });
            if (isListed || IsRigNode(child)) continue;
            found.push_back(child);
            CollectUnlistedDescendants(*child, found);
        }
    }

    void MoveUnmatchedChildren(INode& from, INode& to) {
        std::vector<INode*> children, present;
        for (int i = 0; i < from.ChildCount(); ++i) children.push_back(from.Child(i));
        for (int i = 0; i < to.ChildCount(); ++i) present.push_back(to.Child(i));
        for (INode* child : children) {
            INode* same = FindNodeByName(present, child->Name());
            if (same)
                MoveUnmatchedChildren(*child, *same);
            else
                to.Attach(child, true);
        }
    }

    // What the file's limbs followed there, this rig's follow here, if they follow nothing yet.
    void FollowChildren(const INode& loaded, const INode& present) {
        for (const FollowerRole& role : kFollowerRoles) {
            if (GetFollowedNode(master, role.part)) continue;
            for (const Object& object : table.objects) {
                if (object.record.kind != role.kind || !object.node || object.node->Parent() != &loaded)
                    continue;
                for (int i = 0; i < present.ChildCount(); ++i)
                    if (object.record.name == present.Child(i)->Name())
                        FollowObject(master, role.part, present.Child(i));
            }
        }
    }

    INode* Root() const { return master.GetNode(part::Horizontal, 0); }

    HostObjectAnims& table;
    KavMaster& master;
    const int start;
    std::vector<INode*> sceneObjects;  // that the rig had to do with before
    std::vector<INode*> fitted;        // to the rig's size, with all that is below them
    std::vector<INode*> surplus;       // loaded nodes that nobody needs any more
};

}  // namespace

void HostObjectAnims::ApplyLoadedHostObjects() {
    if (!BringsObjects() || !master->records.record) return;
    HostObjectLoad load(*this);
    // The rig is where it belongs before anything comes to it.
    for (const bool carriers : {true, false})
        for (Object& object : objects)
            if (object.node && CarriesRig(object) == carriers) load.Take(object);
    load.DeleteSurplus();
    KeepFollowersKeys(*master);
}

}  // namespace kavel
