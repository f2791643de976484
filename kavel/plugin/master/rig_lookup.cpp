/*
 * Finds the rig behind a host node or controller, lists the rigs in the scene, and lends a master
 * another record for a while. The lookups get the controller of a node and end in
 * GetControllerMasterByClass, where the class id decides the cast. AddLivingMaster and
 * RemoveLivingMaster keep a list of masters, which CollectSceneRigs uses to choose between the
 * nodes right below the root and the whole tree. OtherRecord swaps the record when it is made and
 * puts the former one back when it goes.
 */
#include "kavel/plugin/master/rig_lookup.h"

#include <algorithm>
#include <utility>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/footsteps/footprint_control.h"
#include "kavel/plugin/controllers/body_control.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/living_masters.h"
#include "kavel/plugin/master/master.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/scene/node.h"

namespace kavel {

// The id must be the control's own, as the casts rely on it without a further check.
KavMaster* GetControllerMasterByClass(Control* control, const Class_ID& id) {
    if (!control) return nullptr;
    if (id == SLAVE_CONTROL_CLASS_ID) return static_cast<KavSlaveControl*>(control)->master;
    if (id == BODY_CONTROL_CLASS_ID) return static_cast<KavBodyControl*>(control)->master;
    if (id == FOOTPRINT_CONTROL_CLASS_ID) return static_cast<FootprintControl*>(control)->master;
    return nullptr;
}

KavMaster* GetControllerMaster(Control* control) {
    return control ? GetControllerMasterByClass(control, control->ClassID()) : nullptr;
}

KavMaster* GetNodeMaster(INode* node) {
    return node ? GetControllerMaster(node->Controller()) : nullptr;
}

KavMaster* GetComNodeMaster(INode* node) {
    Control* control = node ? node->Controller() : nullptr;
    return control && control->ClassID() == BODY_CONTROL_CLASS_ID ? GetControllerMaster(control) : nullptr;
}

KavMaster* GetMasterPartLink(INode* node, int* part, int* link) {
    Control* control = node ? node->Controller() : nullptr;
    // Also turns away a missing node or controller, so the control can be used below without a
    // test.
    if (!IsRigNode(node)) return nullptr;
    const Class_ID id = control->ClassID();
    *part = part::Horizontal;
    *link = 0;
    // A body control keeps the centre's values set above. Footprints change only the part, while a
    // slave control brings its own part and link.
    if (id == FOOTPRINT_CONTROL_CLASS_ID) *part = part::Footprints;
    if (id == SLAVE_CONTROL_CLASS_ID) {
        auto* slave = static_cast<KavSlaveControl*>(control);
        *part = slave->part;
        *link = slave->link;
    }
    return GetControllerMasterByClass(control, id);
}

int GetControllerKind(Control* control) {
    if (!control) return OtherController;
    const Class_ID id = control->ClassID();
    if (id == SLAVE_CONTROL_CLASS_ID || id == BODY_CONTROL_CLASS_ID) return BodyPartController;
    return id == FOOTPRINT_CONTROL_CLASS_ID ? FootstepController : OtherController;
}

bool IsRigNode(INode* node) {
    return node && GetControllerKind(node->Controller()) != OtherController;
}

// The last rig goes after static objects, so it takes the list along.
static std::vector<KavMaster*>* livingMasters = nullptr;

void AddLivingMaster(KavMaster& master) {
    if (!livingMasters) livingMasters = new std::vector<KavMaster*>;
    livingMasters->push_back(&master);
}

void RemoveLivingMaster(KavMaster& master) {
    if (!livingMasters) return;
    std::erase(*livingMasters, &master);
    if (!livingMasters->empty()) return;
    // The pointer is cleared too, so that a rig added later starts a new list and LivingMasters
    // gives its empty one until then.
    delete livingMasters;
    livingMasters = nullptr;
}

// This is the list itself, not a copy: adding or removing a rig during a loop over it breaks the
// loop.
const std::vector<KavMaster*>& LivingMasters() {
    static const std::vector<KavMaster*> none;
    return livingMasters ? *livingMasters : none;
}

// Whether the rig can only be found right below the root, or nowhere.
static bool StandsByItself(KavMaster* master) {
    const INode* node = master->GetNode(part::Horizontal, 0);
    // A rig without a centre node passes only while it is being created. Otherwise it makes
    // CollectSceneRigs walk the whole tree.
    return node ? !node->Parent() || node->Parent()->IsRoot() : master->life.beingCreated;
}

std::vector<KavMaster*> CollectSceneRigs() {
    std::vector<KavMaster*> rigs;
    // Mostly no rig hangs on anything. Then their many nodes need not be looked at.
    if (std::ranges::all_of(LivingMasters(), StandsByItself)) {
        INode* root = GetCOREInterface()->Root();
        for (int i = 0; i < root->ChildCount(); ++i) {
            // Answers only for centre-of-mass nodes, so a rig isn't entered again for each of its
            // limbs.
            if (KavMaster* master = GetComNodeMaster(root->Child(i))) rigs.push_back(master);
        }
        return rigs;
    }
    for (INode* node : SceneTree::Nodes()) {
        if (KavMaster* master = GetComNodeMaster(node)) rigs.push_back(master);
    }
    return rigs;
}

SkeletonRecord* GetOwnRecord(const KavMaster& master) {
    return master.records.ownRecord ? master.records.ownRecord : master.records.record;
}

OtherRecord::OtherRecord(KavMaster& master, SkeletonRecord& record)
    : master(master), former(std::exchange(master.records.record, &record)) {
    // Two layers of one motion share their base layer, and then the limb marks stay in force and
    // changes to them last. For another motion they are saved here and put back at the end.
    if (former && &GetBaseLayer(*former) != &GetBaseLayer(record))
        limbMoved = std::to_array(master.ik.limbMoved);
}

OtherRecord::~OtherRecord() {
    // Nested swaps must end in reverse order, as scopes do, or a former record would be put back
    // too early.
    master.records.record = former;
    if (limbMoved) std::ranges::copy(*limbMoved, master.ik.limbMoved);
}

}  // namespace kavel
