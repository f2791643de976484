#include "kavel/plugin/master/rig_lookup.h"

#include <utility>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/footsteps/footprint_control.h"
#include "kavel/plugin/controllers/body_control.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/master.h"
#include "platform/host/scene/node.h"

namespace kavel {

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
    if (!IsRigNode(node)) return nullptr;
    const Class_ID id = control->ClassID();
    *part = part::Horizontal;
    *link = 0;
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

std::vector<KavMaster*> CollectSceneRigs() {
    std::vector<KavMaster*> rigs;
    for (INode* node : SceneTree::Nodes()) {
        if (KavMaster* master = GetComNodeMaster(node)) rigs.push_back(master);
    }
    return rigs;
}

SkeletonRecord* GetOwnRecord(const KavMaster& master) {
    return master.records.ownRecord ? master.records.ownRecord : master.records.record;
}

OtherRecord::OtherRecord(KavMaster& master, SkeletonRecord& record)
    : master(master), former(std::exchange(master.records.record, &record)) {}

OtherRecord::~OtherRecord() {
    master.records.record = former;
}

}  // namespace kavel
