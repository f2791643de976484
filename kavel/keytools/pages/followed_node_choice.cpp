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
bool MayFollow(KavMaster& rig, int part, INode* node) {
    // A part without a control is refused silently; the message is kept for a node that can't be
    // followed.
    if (!GetNodeControl(rig, part, 0)) return false;
    if (CanFollow(rig, part, node)) return true;
    ShowResourceMessage(text::CantBeFollowed, AS_INFORMATION);
    return false;
}

// Only an open motion panel keeps up with what is selected.
void FollowSelection(KavMaster& rig) {
    if (!GetMotionPanel().panelInterface) UpdateSelectedPart(rig);
}

void ShowFollowing(KavMaster& rig) {
    TellRigChanged(rig, RigChange::Motion);
    GetCOREInterface()->Redraw(GetCOREInterface()->GetTime());
}

}  // namespace

// Gives the limb for a selected digit as well as for the limb itself, and -1 for other parts.
// FollowIKObject takes -1 to mean that there is nothing to do.
int GetShownLimb() {
    int limb = 0, digits = 0;
    return GetLimbGroupParts(keyInfoSelection.selectedPart, &limb, &digits) ? limb : -1;
}

// False means only that the node was refused. No limb, no record or an unchanged object counts as
// success and leaves no undo step.
bool FollowIKObject(KavMaster& rig, int limb, INode* node) {
    // The limb is tested before GetIKObject is asked about it, since -1 is a value that
    // GetShownLimb can return.
    if (limb < 0 || !rig.records.record || node == GetIKObject(rig, limb)) return true;
    if (!MayFollow(rig, limb, node)) return false;
    // Everything that can refuse has been asked by now. The rig is saved before the new object is
    // set, then limbs and keys are brought into line with it, and the redraw comes last so that it
    // shows the finished state.
    SaveUndo(rig, 0);
    Follow(rig, limb, node);
    LetGoOfFollowedNode(rig, limb, node != nullptr);
    MarkIKObjectLimbsRetargeted(rig);
    UpdateIKObjectKeys(rig, limb, GetCOREInterface()->GetTime());
    ShowFollowing(rig);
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

// Sets the object from a part and link of the same rig, with no undo step and no message. A limb
// without an object slot, a -1 in either id, a missing node or an object already followed leaves
// the rig as it was.
void SetIKObjectFromParts(KavMaster& rig, int limb, int objectPart, int objectLink) {
    const int index = GetIKObjectIndex(limb);
    if (index < 0 || objectPart == -1 || objectLink == -1) return;
    INode* const object = rig.GetNode(objectPart, objectLink);
    if (!object || object == rig.ik.ikObjects[index] || !Follow(rig, limb, object)) return;
    // Reached only after Follow has succeeded, so a refused object doesn't alter the stored
    // validity.
    rig.ik.ikObjectValidity[index] = Interval::AllTime();
}

// A digit leads to the limb that carries it, so hand and fingers ask for the same matrix. Other
// parts are ignored.
void UpdateIKObjectMatrixForPart(KavMaster& rig, int part, int t) {
    int limb = 0, digits = 0;
    if (GetLimbGroupParts(part, &limb, &digits)) GetIKObjectTM(rig, t, limb);
}

void KavMaster::SetHeadObject(INode* node) {
    // Choosing the present target again ends here, before any step is begun. The record is tested
    // first, and MayFollow last because it may show a message.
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
