// Brings a rig's nodes into line with the choice of what is shown of it.
#include "kavel/figure/display_settings.h"
#include "kavel/engine/keys/digit_nodes.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/display_buttons.h"
#include "kavel/figure/node_display.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/master/node_tables.h"
#include "platform/host/controllers/control.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// Carries a rig's display settings over to its nodes and tells the controllers concerned.
// ApplyBoneObjectDisplay turns the mode into one look for links and one for end dummies, and hands
// both to Show for the body, the chain ends and at last the fingers and toes. Show skips a missing
// node, and unhides a node before it sets the bone display, so that the wanted hidden state is set
// last. The footstep setters store their flag first, because the button and the node are then
// updated from it.
void Show(INode* node, NodeDisplay display) {
    if (!node) return;
    node->SetHidden(false);
    node->SetBoneDisplay(display.boneDisplay);
    node->SetHidden(display.hidden);
}

void TellValueChanged(Control* control) {
    if (control) control->NotifyDependents(Interval::AllTime(), PART_VALUE, MESSAGE_CHANGED);
}

// Both looks are worked out from the same mode number, so the links and the ends of a rig can't
// disagree.
struct RigDisplay {
    explicit RigDisplay(int boneDisplay)
        : body(NodeDisplayForBody(AreBonesShown(boneDisplay), AreObjectsShown(boneDisplay))),
          ends(NodeDisplayForDummy(AreBonesShown(boneDisplay), AreObjectsShown(boneDisplay))) {}

    NodeDisplay body;
    NodeDisplay ends;  // of chains, fingers and toes
};

void ShowDigits(KavMaster& master, int part) {
    const RigDisplay display(master.display.boneDisplay);
    // The links are numbered on through all digits of the part, so the limit is the count for the
    // whole part and not for one finger or toe.
    for (int link = 0, count = CountAllLinks(master, part); link < count; ++link)
        Show(master.GetNode(part, link), display.body);
    // Each digit has one dummy at its tip, found under the tips id of its part. The part must
    // therefore be one that FindDigitPart knows.
    for (int digit = 0; digit < GetPartDigitCount(master, part); ++digit)
        Show(GetDummyNode(master, FindDigitPart(part)->tips, digit), display.ends);
}

void ApplyFingerDisplay(KavMaster& rig) {
    // The left arm's count speaks for both arms. With no links, the index of the last one below
    // would be -1.
    if (!rig.records.record || GetPartLinkCount(rig, part::LeftArm) == 0) return;
    for (int fingers : {part::LeftFingers, part::RightFingers}) ShowDigits(rig, fingers);
    // The notice goes to the last link of each arm: with four links that is index 3.
    for (int arm : {part::LeftArm, part::RightArm})
        TellValueChanged(GetNodeControl(rig, arm, GetPartLinkCount(rig, arm) - 1));
}

void ApplyToeDisplay(KavMaster& rig) {
    if (!rig.records.record) return;
    for (int toes : {part::LeftToes, part::RightToes}) ShowDigits(rig, toes);
    for (int leg : {part::LeftLeg, part::RightLeg})
        TellValueChanged(GetNodeControl(rig, leg, GetPartLinkCount(rig, leg) - 1));
}

}  // namespace

void ApplyBoneObjectDisplay(KavMaster& rig) {
    if (!rig.records.record) return;
    const RigDisplay shown(rig.display.boneDisplay);
    // NextPartId moves id on itself and ends the loop by returning false; -1 makes it start before
    // the first part.
    for (int id = -1; NextPartId(*rig.records.record, id);) {
        // Footprints follow their own setting, and fingers and toes have their own functions,
        // called at the end.
        if (IsBodyTrackPartId(id) || id == part::Footprints || IsDigitPartId(id)) continue;
        for (int link = 0; link < GetPartLinkCount(rig, id); ++link) Show(rig.GetNode(id, link), shown.body);
    }
    constexpr int TAIL_END = 26, LAST_END = 29;
    // These ids are dummy nodes, not parts, so the loop above doesn't reach them. Both limits are
    // included.
    for (int id = TAIL_END; id <= LAST_END; ++id) Show(GetDummyNode(rig, id, 0), shown.ends);
    for (int i = 0; i < GetXtraCount(*rig.records.record); ++i)
        Show(GetDummyNode(rig, XtraIndexToBaseId(i), 0), shown.ends);
    ApplyFingerDisplay(rig);
    ApplyToeDisplay(rig);
}

void ApplyTwistLinkDisplay(KavMaster& rig) {
    for (int id = part::FirstTwist; id < part::FirstTwist + kTwistParts; ++id) {
        const int count = GetPartLinkCount(rig, id);
        for (int link = 0; link < count; ++link) {
            if (INode* node = rig.GetNode(id, link)) node->SetHidden(!rig.display.displayTwistLinks);
        }
        int limb, link;
        // limb and link have no value until GetTwistLinkLimb succeeds, so they may be read only
        // behind that test. A part without links sends no notice.
        if (count > 0 && GetTwistLinkLimb(id, &limb, &link)) TellChanged(GetNodeControl(rig, limb, link));
    }
}

void ShowFootstepsNode(KavMaster& rig) {
    const SuspendedHold noUndo;  // the rig knows whether they are shown
    const bool isHidden = !rig.display.showFootsteps;
    // In this mode the node is left alone and only the wish is stored.
    if (rig.records.record && rig.records.record->figureMode)
        rig.figure.footstepsHidden = isHidden;  // once that mode ends, which hides them anyway
    else if (INode* node = rig.GetNode(part::Footprints, 0))
        node->SetHidden(isHidden);
}

void SetDisplayFootsteps(KavMaster& rig, int on) {
    // This must come before the two calls below, since both read the flag.
    rig.display.showFootsteps = on;
    UpdateFootstepDisplayButton(rig);
    ShowFootstepsNode(rig);
    TellChanged(GetNodeControl(rig, part::Footprints, 0));
}

void SetDisplayFootstepNumbers(KavMaster& rig, int on) {
    rig.display.showFootstepNumbers = on;
    // SetDisplayFootsteps updates the button and sends the notice itself, so nothing is left to do
    // here. Switching numbers off goes on below and leaves the footsteps as they are.
    if (on && !rig.display.showFootsteps) return SetDisplayFootsteps(rig, 1);  // numbers stand on footsteps
    UpdateFootstepDisplayButton(rig);
    TellChanged(GetNodeControl(rig, part::Footprints, 0));
}

bool AreFootstepNumbersShown(const KavMaster& rig) {
    // The flag for numbers outlives hidden footsteps, so numbers that were on come back when
    // SetDisplayFootsteps alone shows the footsteps again.
    return rig.display.showFootsteps && rig.display.showFootstepNumbers;
}

}  // namespace kavel
