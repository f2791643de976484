// The user chooses what the rig follows: an object for a limb, a target for the head.
#include "kavel/keytools/pages/followed_node_choice.h"
#include "kavel/copypaste/retargeting.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/followed_node_picks.h"
#include "kavel/keytools/pages/key_info_selection.h"
#include "kavel/keytools/resources.h"
#include "kavel/keytools/selected_part.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/following.h"
#include "kavel/plugin/transforms/held_keys.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/motion_panel.h"
#include "platform/host/controllers/control.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// False, told to the user, when the node itself follows the part. Ask before anything is changed.
bool MayFollow(KavMaster& master, int part, INode* node) {
    if (!GetNodeControl(master, part, 0)) return false;
    if (CanFollow(master, part, node)) return true;
    ShowResourceMessage(text::CantBeFollowed, AS_INFORMATION);
    return false;
}

// Only an open motion panel keeps up with what is selected.
void FollowSelection(KavMaster& master) {
    if (!GetMotionPanel().panelInterface) UpdateSelectedPart(master);
}

void ShowFollowing(KavMaster& master) {
    TellRigChanged(master, RigChange::Motion);
    GetCOREInterface()->Redraw(GetCOREInterface()->GetTime());
}

}  // namespace

int GetShownLimb() {
    int limb = 0, digits = 0;
    return GetLimbGroupParts(keyInfoSelection.selectedPart, &limb, &digits) ? limb : -1;
}

bool FollowIKObject(KavMaster& master, int limb, INode* node) {
    if (limb < 0 || !master.records.record || node == GetIKObject(master, limb)) return true;
    if (!MayFollow(master, limb, node)) return false;
    SaveUndo(master, 0);
    Follow(master, limb, node);
    LetGoOfFollowedNode(master, limb, node != nullptr);
    MarkIKObjectLimbsRetargeted(master);
    UpdateIKObjectKeys(master, limb, GetCOREInterface()->GetTime());
    ShowFollowing(master);
    return true;
}

void KavMaster::SetOsObject(INode* node) {
    FollowSelection(*this);
    FollowIKObject(*this, GetShownLimb(), node);
}

INode* KavMaster::GetOsObject() {
    FollowSelection(*this);
    return GetIKObject(*this, keyInfoSelection.selectedPart);
}

void SetIKObjectFromParts(KavMaster& rig, int limb, int objectPart, int objectLink) {
    const int index = GetIKObjectIndex(limb);
    if (index < 0 || objectPart == -1 || objectLink == -1) return;
    INode* const object = rig.GetNode(objectPart, objectLink);
    if (!object || object == rig.ik.ikObjects[index] || !Follow(rig, limb, object)) return;
    rig.ik.ikObjectValidity[index] = Interval::AllTime();
}

void UpdateIKObjectMatrixForPart(KavMaster& rig, int part, int t) {
    int limb = 0, digits = 0;
    if (GetLimbGroupParts(part, &limb, &digits)) GetIKObjectTM(rig, t, limb);
}

void KavMaster::SetHeadObject(INode* node) {
    if (!records.record || node == ik.headTarget || !MayFollow(*this, part::Head, node)) return;
    BeginScriptedStep();
    Follow(*this, part::Head, node);
    SaveUndo(*this, 0);
    LetGoOfFollowedNode(*this, part::Head);
    ShowFollowing(*this);
}

INode* KavMaster::GetHeadObject() {
    return ik.headTarget;
}

}  // namespace kavel
