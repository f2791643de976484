/*
 * Stands between the host and a rig's master for one link of one part. It computes no motion
 * itself: a request for a value goes to the master with part and link, and the master fills the
 * caller's matrix. Three references tie it in: the master, a target node for limbs and the head,
 * and the extra tracks. The part must be known and the master connected before the target is set,
 * since both decide where that node is recorded.
 */
#include "kavel/plugin/slave_control.h"

#include "kavel/curves/curve_handler.h"
#include "kavel/plugin/master.h"
#include "kavel/plugin/rig_interfaces.h"
#include "kavel/plugin/scene_storage.h"
#include "kavel/plugin/sub_anims.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/scene/cloning.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// Place of a limb among the master's IK objects; -1 for every other part.
int LimbIndex(int part) {
    // The repair after loading uses the same places for its list of limbs, so the order here must
    // stay in step with kLimbs.
    switch (part) {
        case part::LeftArm:
            return 0;
        case part::RightArm:
            return 1;
        case part::LeftLeg:
            return 2;
        case part::RightLeg:
            return 3;
        default:
            return -1;
    }
}

}  // namespace

KavSlaveControl::KavSlaveControl() : curveHandler(std::make_unique<TVCurveHandler>(this)) {}

KavSlaveControl::KavSlaveControl(KavMaster* master, int part, int link, int rootLinkFlag)
    : part(part),
      link(link),
      rootLinkFlag(rootLinkFlag),
      curveHandler(std::make_unique<TVCurveHandler>(this)) {
    ReplaceReference(0, master);
    auto* tracks = new KavelSubAnims;
    tracks->BuildTracks(*this);
    ReplaceReference(2, tracks);
}

KavSlaveControl::~KavSlaveControl() {
    // Told before the references go, as the pointer to the master is one of them.
    if (master) master->life.KavelDeletedFlag = true;
    DeleteAllRefsFromMe();
}

void KavSlaveControl::GetClassName(CStr& name) {
    name = master ? master->MakeNodeName(part, link).c_str() : "";
}

void* KavSlaveControl::GetInterface(unsigned long id) {
    if (IsMasterInterface(id)) return GetMasterInterface(master, id);
    if (id == INTERFACE_KEYS) return static_cast<IKeyControl*>(this);
    return Control::GetInterface(id);
}

ReferenceTarget* KavSlaveControl::GetReference(int i) {
    switch (i) {
        case 0:
            return master;
        case 1:
            return LimbIndex(part) >= 0 || part == part::Head ? targetNode : nullptr;
        case 2:
            return subAnims;
        default:
            return nullptr;
    }
}

void KavSlaveControl::SetReference(int i, ReferenceTarget* target) {
    if (i == 0) {
        master = static_cast<KavMaster*>(target);
    } else if (i == 1 && master) {
        // The node is held twice, here and in the master, and both change together. Null takes the
        // same way and clears both.
        auto* node = static_cast<INode*>(target);
        if (const int limb = LimbIndex(part); limb >= 0) {
            master->ik.ikObjects[limb] = targetNode = node;
            // Marks a target on a later link, so that the repair after loading can move it to link
            // 0.
            if (link != 0) sceneStorage.misplacedIKObjects[limb] = 1;
            master->UpdateIKKeyRollout();
        } else if (part == part::Head) {
            master->ik.headTarget = targetNode = node;
            master->UpdateHeadTargetRollout();
        }
    } else if (i == 2 && (!target || target->ClassID() == SUB_ANIMS_CLASS_ID)) {
        subAnims = static_cast<KavelSubAnims*>(target);
    }
}

Animatable* KavSlaveControl::SubAnim(int) {
    return subAnims;
}

CStr KavSlaveControl::SubAnimName(int) {
    CStr name;
    if (subAnims) subAnims->GetClassName(name);
    return name;
}

// The target is a reference of the copy too, so that the copy hears when it dies.
ReferenceTarget* KavSlaveControl::Clone(RemapDir& remap) {
    auto* copy = new KavSlaveControl;
    // Part and master come before the target: SetReference picks the limb by part, and drops the
    // node while there is no master.
    copy->part = part;
    copy->link = link;
    copy->rootLinkFlag = rootLinkFlag;
    copy->ReplaceReference(0, remap.CloneRef(master));
    copy->ReplaceReference(1, remap.CloneRef(targetNode));
    copy->ReplaceReference(2, remap.CloneRef(subAnims));
    BaseClone(this, copy, remap);
    return copy;
}

void KavSlaveControl::CollectSystemNodes(Tab<INode*>& nodes, int context) {
    if (master) master->CollectSystemNodes(nodes, context);
}

int KavSlaveControl::NotifyDependents(Interval changed, unsigned part, int message, unsigned classes,
                                      bool propagate, ReferenceTarget* about) {
    // Set before the message goes on, so that whoever hears it finds the flag up to date.
    if (master && message == MESSAGE_MOUSE_EDIT_BEGINS) master->edits.dragActive = 1;
    if (master && message == MESSAGE_MOUSE_EDIT_ENDS) master->edits.dragActive = 0;
    return Control::NotifyDependents(changed, part, message, classes, propagate, about);
}

void KavSlaveControl::GetValue(int t, void* value, Interval& valid, int method) {
    if (master && value)
        master->EvaluateNodeAtTime(t, *static_cast<Matrix3*>(value), valid, method, part, link);
}

// The rig has come into this scene: one of its controllers sets it up.
void KavSlaveControl::SetupCallback() {
    // Limited to the pelvis, so that the other links don't repeat the work.
    if (part == part::Pelvis && master) master->FinishNodeSetup();
}

INode* KavSlaveControl::GetNode() {
    const bool isListed = IsStandardPartId(part) || (IsXtraId(part) && master &&
                                                     XtraIdToIndex(part) < master->GetXtraNodeCount());
    if (master && isListed && link >= 0 && link < kMaxLinks) return master->GetNode(part, link);

    INode* last = nullptr;
    for (ReferenceMaker* maker : Dependents()) {
        if (maker->SuperClassID() != SUPER_CLASS_NODE) continue;
        // A node that this controller moves ends the search. Otherwise the last node found is
        // returned, or null if no node depends on it.
        last = static_cast<INode*>(maker);
        if (last->Controller() == this) break;
    }
    return last;
}

}  // namespace kavel
