// Brings a rig's nodes into line with the choice of what is shown of it.
#include "kavel/engine/keys/digit_nodes.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/node_display.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "platform/host/controllers/control.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

void Show(INode* node, NodeDisplay display) {
    if (!node) return;
    node->SetHidden(false);
    node->SetBoneDisplay(display.boneDisplay);
    node->SetHidden(display.hidden);
}

void TellValueChanged(Control* control) {
    if (control) control->NotifyDependents(Interval::AllTime(), PART_VALUE, MESSAGE_CHANGED);
}

struct RigDisplay {
    explicit RigDisplay(int boneDisplay)
        : body(NodeDisplayForBody(AreBonesShown(boneDisplay), AreObjectsShown(boneDisplay))),
          ends(NodeDisplayForDummy(AreBonesShown(boneDisplay), AreObjectsShown(boneDisplay))) {}

    NodeDisplay body;
    NodeDisplay ends;  // of chains, fingers and toes
};

void ShowDigits(KavMaster& master, int part) {
    const RigDisplay display(master.display.boneDisplay);
    for (int link = 0, count = CountAllLinks(master, part); link < count; ++link)
        Show(master.GetNode(part, link), display.body);
    for (int digit = 0; digit < master.GetPartDigitCount(part); ++digit)
        Show(master.GetDummyNode(FindDigitPart(part)->tips, digit), display.ends);
}

}  // namespace

void KavMaster::ApplyBoneObjectDisplay() {
    if (!records.record) return;
    const RigDisplay shown(display.boneDisplay);
    for (int id = -1; NextPartId(*records.record, id);) {
        if (IsBodyTrackPartId(id) || id == part::Footprints || IsDigitPartId(id)) continue;
        for (int link = 0; link < GetPartLinkCount(id); ++link) Show(GetNode(id, link), shown.body);
    }
    constexpr int TAIL_END = 26, LAST_END = 29;
    for (int id = TAIL_END; id <= LAST_END; ++id) Show(GetDummyNode(id, 0), shown.ends);
    for (int i = 0; i < GetXtraCount(*records.record); ++i)
        Show(GetDummyNode(XtraIndexToBaseId(i), 0), shown.ends);
    ApplyFingerDisplay();
    ApplyToeDisplay();
}

void KavMaster::ApplyFingerDisplay() {
    if (!records.record || GetPartLinkCount(part::LeftArm) == 0) return;
    for (int fingers : {part::LeftFingers, part::RightFingers}) ShowDigits(*this, fingers);
    for (int arm : {part::LeftArm, part::RightArm})
        TellValueChanged(GetNodeControl(*this, arm, GetPartLinkCount(arm) - 1));
}

void KavMaster::ApplyToeDisplay() {
    if (!records.record) return;
    for (int toes : {part::LeftToes, part::RightToes}) ShowDigits(*this, toes);
    for (int leg : {part::LeftLeg, part::RightLeg})
        TellValueChanged(GetNodeControl(*this, leg, GetPartLinkCount(leg) - 1));
}

void KavMaster::ApplyTwistLinkDisplay() {
    for (int id = part::FirstTwist; id < part::FirstTwist + kTwistParts; ++id) {
        const int count = GetPartLinkCount(id);
        for (int link = 0; link < count; ++link) {
            if (INode* node = GetNode(id, link)) node->SetHidden(!display.displayTwistLinks);
        }
        int limb, link;
        if (count > 0 && GetTwistLinkLimb(id, &limb, &link)) TellChanged(GetNodeControl(*this, limb, link));
    }
}

void KavMaster::SetDisplayFootsteps(int on) {
    display.showFootsteps = on;
    UpdateFootstepDisplayButton();
    INode* node = GetNode(part::Footprints, 0);
    if (!node) return;
    node->SetHidden(!on);
    TellChanged(node->Controller());
}

void KavMaster::SetDisplayFootstepNumbers(int on) {
    display.showFootstepNumbers = on;
    if (on && !display.showFootsteps) return SetDisplayFootsteps(1);  // numbers stand on footsteps
    UpdateFootstepDisplayButton();
    TellChanged(GetNodeControl(*this, part::Footprints, 0));
}

}  // namespace kavel
