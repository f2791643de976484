/*
 * Lets the user click the node that a hand, a foot or the head is to follow. StartNodePick hands a
 * picker to the host and keeps it alive; the host then enters the mode, tests nodes under the
 * cursor through Filter and reports a click to Pick, which passes the node to the picker's own
 * Choose. A successful choice, or EndNodePick, goes back to the move tool.
 */
#include "kavel/keytools/followed_node_picks.h"

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/keytools/limb_anchors.h"
#include "kavel/keytools/pages/key_info_sections.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/ui/panel_refresh.h"
#include "platform/host/edit/hold.h"
#include "platform/host/views/view_exp.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

// Keys that hold the limb in the scene become free ones.
bool MayFreeKeys(const SkeletonRecord& record, int limb) {
    // Asks only when such keys exist; anything but Yes keeps them.
    return !LimbHasObjectSpaceKeys(record, limb) ||
           MessageBox(GetCOREInterface()->MainWindow(), LoadResourceCStr(text::HoldingKeysLetGo).Data(),
                      LoadResourceCStr(text::Title).Data(), MB_YESNO | MB_ICONEXCLAMATION) == IDYES;
}

std::unique_ptr<FollowedNodePick> latest;  // the host keeps no picker

}  // namespace

void StartNodePick(std::unique_ptr<FollowedNodePick> pick) {
    GetCOREInterface()->StartPick(pick.get());
    // Assigned after StartPick, so the former picker still exists while the host changes over to
    // the new one.
    latest = std::move(pick);
}

void EndNodePick() {
    if (latest && latest->IsRunning()) GetCOREInterface()->SetTool(Interface::TOOL_MOVE);
}

bool IsPickingFor(int limb) {
    // The cast gives null both without a picker and for a head target pick, so neither counts as
    // picking for a limb.
    const auto* pick = dynamic_cast<const AttachCMode*>(latest.get());
    return pick && pick->IsRunning() && pick->Limb() == limb;
}

FollowedNodePick::FollowedNodePick(KavMaster& rig) : master_(&rig) {}

// Can be null, so Pick runs Filter, which tests it, before it uses the rig.
KavMaster* FollowedNodePick::Master() const {
    return static_cast<KavMaster*>(master_.Get());
}

void FollowedNodePick::EnterMode() {
    isRunning_ = true;
    ShowButton(true);
    if (Prompt()) ShowPromptString(Prompt(), GetCOREInterface(), false);
}

void FollowedNodePick::ExitMode() {
    isRunning_ = false;
    ShowButton(false);
    // Takes back what EnterMode pushed. Prompt must therefore give the same answer at both ends,
    // which means that limb_ may not change while the mode runs.
    if (Prompt()) GetCOREInterface()->PopPrompt();
}

bool FollowedNodePick::HitTest(HWND view, IPoint2 point, int) {
    return Filter(GetCOREInterface()->PickNode(view, point, this));
}

bool FollowedNodePick::Filter(INode*) {
    return Master() != nullptr;
}

bool FollowedNodePick::Pick(ViewExp* view) {
    // A click on empty space gives null, which both filters let through, so it reaches Choose as
    // the choice of no node.
    INode* node = view ? view->ClosestHit() : nullptr;
    if (!Filter(node) || !Choose(*Master(), node)) return false;
    ShowButton(false);
    GetCOREInterface()->SetTool(Interface::TOOL_MOVE);
    return true;
}

void AttachCMode::ShowButton(bool checked) const {
    ShowFollowButton(keyInfoSections.ikKeys, checked);
}

int AttachCMode::Prompt() const {
    if (limb_ < 0) return 0;
    // The texts must lie in the same order as the part ids. The left leg gives ClickForLeftLeg
    // itself, the part after it the next text.
    return IsArmGroupPartId(limb_) ? text::ClickForLeftArm + limb_
                                   : text::ClickForLeftLeg + limb_ - part::LeftLeg;
}

void AttachCMode::EnterMode() {
    KavMaster* rig = Master();
    limb_ = rig && rig->records.record ? GetShownLimb() : -1;
    FollowedNodePick::EnterMode();  // its prompt names the limb
    if (limb_ >= 0) ReleaseAnchorOf(*rig, limb_);
    AskPanelRefresh();
}

void AttachCMode::ExitMode() {
    FollowedNodePick::ExitMode();
    AskPanelRefresh();
}

bool AttachCMode::Choose(KavMaster& rig, INode* node) {
    // True ends the pick, here with nothing changed: there is no limb to work on, or the user
    // wants to keep the keys. The question comes before the undo step is opened.
    if (limb_ < 0 || !rig.records.record || !MayFreeKeys(*rig.records.record, limb_)) return true;
    theHold.Begin();
    if (!FollowIKObject(rig, limb_, node)) {
        theHold.Cancel();
        // The pick goes on, so that the user can click another node.
        return false;
    }
    AcceptUndo(text::FollowObject);
    return true;
}

void HeadTargCMode::ShowButton(bool checked) const {
    ShowFollowButton(keyInfoSections.headTarget, checked);
}

int HeadTargCMode::Prompt() const {
    return text::ClickHeadTarget;
}

bool HeadTargCMode::Filter(INode* node) {
    // The head can't be its own target.
    return Master() && (!node || node != Master()->GetNode(part::Head, 0));
}

bool HeadTargCMode::Choose(KavMaster& rig, INode* node) {
    theHold.Begin();
    rig.SetHeadObject(node);
    AcceptUndo(text::HeadTarget);
    return true;
}

}  // namespace kavel
