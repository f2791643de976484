/*
 * Gathers the requests of many changes into one posted message and, when it arrives, brings the
 * panel's pages, the open key dialogs and the workbench up to date. AskPanelRefresh keeps at most
 * one message waiting; AnswerPanelRefresh runs RefreshPanel and then what lies outside the panel.
 * RefreshPanel poses the rig, brings about its pages and fills them, in that order, since controls
 * can only be filled on pages that are there. A shared state keeps requests that this work causes
 * from starting another round. The footstep buttons have rules of their own, at the end.
 */
#include "kavel/ui/panel_refresh.h"
#include "kavel/copypaste/copy_page.h"
#include "kavel/copypaste/layers_page.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/structure_pages.h"
#include "kavel/footsteps/footstep_copy.h"
#include "kavel/footsteps/footstep_pages.h"
#include "kavel/footsteps/resources.h"
#include "kavel/keytools/chain_twist.h"
#include "kavel/keytools/com_track_selection.h"
#include "kavel/keytools/host_tool.h"
#include "kavel/keytools/pages/dynamics_page.h"
#include "kavel/keytools/pages/key_info_dialog.h"
#include "kavel/keytools/pages/key_info_page.h"
#include "kavel/keytools/pages/keyframing_tools_page.h"
#include "kavel/keytools/pages/twist_pose_page.h"
#include "kavel/keytools/selected_part.h"
#include "kavel/mocap/capture_page.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/ui/euler_settings.h"
#include "kavel/ui/mode_buttons.h"
#include "kavel/ui/motion_pages.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/ui/move_all_dialog.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/panel_editing.h"
#include "kavel/workbench/window/sub_panels.h"
#include "kavel/workbench/window/workbench_window.h"
#include "kavel/workbench/workbench_rigs.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

// Shared by asking and answering: askedOf is set while a message is on its way, running while
// RefreshPanel works.
struct RefreshState {
    HWND askedOf = nullptr;  // the window that was sent the message
    bool running = false;
};

RefreshState refresh;

// Holds the flag for as long as the object lives, so that it is cleared on every way out of
// RefreshPanel.
struct RunningRefresh {
    RunningRefresh() { refresh.running = true; }
    ~RunningRefresh() { refresh.running = false; }
};

// One that can be sent the message; null when nothing is shown.
HWND FindShownWindow() {
    // Pages come before key dialogs, and these before the workbench.
    for (const MotionPanel::Page& page : GetMotionPanel().pages)
        if (page.window) return page.window;
    const std::vector<TVKeyInfo*>& dialogs = OpenKeyInfoDialogs();
    return dialogs.empty() ? workbenchWindow.window : dialogs.front()->window;
}

// A control that the user holds isn't touched: when he lets it go, its page asks again.
bool IsControlHeld() {
    // Goes from the window with the mouse capture up through its parents, as the capture lies with
    // a control inside a page and not with the page itself. With no capture the loop doesn't run.
    for (HWND window = GetCapture(); window; window = GetParent(window))
        for (const MotionPanel::Page& page : GetMotionPanel().pages)
            if (page.window == window) return true;
    return false;
}

// Counts the selected steps in one pass. first and last stay -1 when there are none, so count has
// to be looked at before they are used.
struct SelectedSteps {
    explicit SelectedSteps(const FootprintTrack& track) {
        for (int step = 0; step < track.count; ++step) {
            if (!track.IsSelected(step)) continue;
            if (count++ == 0) first = step;
            last = step;
            if (track.activeSteps.Test(step)) hasActive = true;
        }
    }
    // Without gaps the span equals the count: steps 3, 4, 5 give 5 - 3 + 1 = 3, but 3, 4, 6 give 4
    // for three steps.
    bool IsRow() const { return count > 0 && last - first + 1 == count; }

    int count = 0, first = -1, last = -1;
    bool hasActive = false;
};

struct InactiveSteps {
    explicit InactiveSteps(const FootprintTrack& track) : any(track.GetInactiveRange(&first, &last)) {}

    // Have to stay declared before any: members are initialised in this order, and the call that
    // sets any fills in these two. The other way round their zeros would overwrite the range.
    int first = 0, last = 0;
    bool any;
};

// While some have no motion yet, only these go, and not the last of them.
bool MayDelete(const SelectedSteps& selected, const InactiveSteps& inactive) {
    if (selected.count == 0) return false;
    if (!inactive.any) return true;
    // The difference is one less than the length of the range: of inactive steps 4 to 7 at most 3
    // may go.
    return !selected.hasActive && selected.count <= inactive.last - inactive.first;
}

// What has no motion stays in one row.
bool MayFree(const SelectedSteps& selected, const InactiveSteps& inactive) {
    if (!selected.IsRow()) return false;
    if (!inactive.any) return true;
    // The row has to touch or overlap the inactive range and also reach outside it. With 5 to 8
    // inactive, 3 to 4 passes, 2 to 3 leaves a gap at 4, and 6 to 7 is inactive already.
    if (selected.last < inactive.first - 1 || selected.first > inactive.last + 1) return false;
    return selected.first < inactive.first || selected.last > inactive.last;
}

// Runs with the running flag set, so that what the controls report back while they are filled asks
// for no further refresh.
void ShowRig(KavMaster& rig) {
    const MotionPanel& panel = GetMotionPanel();
    if (panel.footstepsSelected && panel.panelInterface->Level() != 1) panel.panelInterface->SetLevel(1);
    SyncCOMTrackMaskFromHostTool(rig);
    UpdateSelectedPart(rig);
    UpdateModeButtons();
    UpdateCOMTrackButtons(rig);
    UpdateChainTwistButtons(rig);
    UpdateEulerRollout();
    UpdateTwistPoseRollout(rig);
    UpdateKeyframingToolsRollout(rig);
    UpdateCopyPasteRollout(rig);
    UpdateLayersRollout(rig);
    RefreshKeyInfoUI(rig);
    UpdateMocapRolloutButtons(rig);
    if (IsPageShown(PageMotionFlow)) rig.sources.moflow->RefreshDialogs();
    UpdateDynamicsRollout(rig);
    UpdateStructureControlsIfOpen(rig, panel.pages[PageFigureStructure].window);
    UpdateFootstepSelectionButtons(rig);
    UpdateFootstepCreationButtons(rig);
    if (IsDrivenByMotionFlow(rig)) rig.sources.moflow->ScrollScriptListToTime(GetCOREInterface()->GetTime());
    if (IsMoveAllDialogOpen()) UpdateMoveAllDialog(rig);
}

}  // namespace

void AskPanelRefresh() {
    // IsWindow and not a test for null: a window that was destroyed with the message still waiting
    // never answers, and its old handle would block all later requests.
    if (refresh.running || IsWindow(refresh.askedOf)) return;
    refresh.askedOf = FindShownWindow();
    if (refresh.askedOf) PostMessage(refresh.askedOf, REFRESH_PANEL, 0, 0);
}

void AnswerPanelRefresh() {
    // Cleared before the work, so that later changes can post anew. While RefreshPanel fills the
    // panel, the running flag holds them back instead.
    refresh.askedOf = nullptr;
    RefreshPanel();
    for (TVKeyInfo* dialog : OpenKeyInfoDialogs()) dialog->UpdateDialog();
    ListChangedNodes();
    FollowExtraTracks();
}

void RefreshPanel() {
    const MotionPanel& panel = GetMotionPanel();
    // The refresh is dropped, not put off, when one is running already, when the panel has no rig
    // with a record, or when a control is held.
    if (refresh.running || !panel.panelMaster || !panel.panelMaster->records.record || IsControlHeld())
        return;
    KavMaster& rig = *panel.panelMaster;
    // This page is filled alone, without posing the rig or changing pages, and before the flag is
    // set.
    if (IsPageShown(PageCreationStructure)) return RefreshStructureRollout(rig);
    const RunningRefresh running;
    PoseRigNow(rig);
    AddMotionPanelRollouts(rig);
    ShowRig(rig);
}

void UpdateFootstepCreationButtons(KavMaster& rig) {
    if (!IsInPanel(rig) || !rig.records.record || !IsPageShown(PageFootstepOperations)) return;
    const FootprintTrack& track = rig.records.record->footsteps;
    const FootstepCopy& copy = GetFootstepCopy();
    const InactiveSteps inactive(track);
    EnableFootstepButton(footsteps_page::MakeMotion, inactive.any);

    enum { PASTING = 1, HOLDING = 3 };
    const bool isPasting = rig.footsteps.footstepsChanged != 0;
    CheckFootstepButton(footsteps_page::PasteFootsteps, isPasting && copy.pasteState == HOLDING);
    const bool isCreating = IsFootstepButtonChecked(new_footsteps_page::AppendFootsteps) ||
                            IsFootstepButtonChecked(new_footsteps_page::CreateFootsteps);
    // Pasting needs a copy with steps in it and at least one step in the rig, none of them
    // inactive.
    EnableFootstepButton(footsteps_page::PasteFootsteps,
                         copy.available && copy.buffer && copy.buffer->footsteps.count > 0 && !inactive.any &&
                             !modeSwitches.bufferMode && !isCreating && copy.pasteState != PASTING &&
                             track.count > 0);

    // Inactive steps have to reach the end of the track before more are appended, which keeps them
    // in one row: of 8 steps a range of 4 to 7 passes, as 7 = 8 - 1, but 2 to 5 doesn't.
    const bool endsInactive = !inactive.any || inactive.last == track.count - 1;
    EnableFootstepButton(new_footsteps_page::AppendFootsteps, track.count > 0 && !isPasting && endsInactive);
    EnableFootstepButton(new_footsteps_page::CreateFootsteps, !isPasting);
    EnableFootstepButton(new_footsteps_page::CreateSeveral, !isPasting);
}

void UpdateFootstepSelectionButtons(KavMaster& rig) {
    if (!IsInPanel(rig) || !rig.records.record || !IsPageShown(PageFootstepOperations)) return;
    const FootprintTrack& track = rig.records.record->footsteps;
    const SelectedSteps selected(track);
    const InactiveSteps inactive(track);
    const bool isPasting = rig.footsteps.footstepsChanged != 0;
    EnableFootstepButton(footsteps_page::CopyFootsteps,
                         selected.IsRow() && !isPasting && !modeSwitches.bufferMode && !inactive.any);
    EnableFootstepButton(footsteps_page::DeleteFootsteps, !isPasting && MayDelete(selected, inactive));
    EnableFootstepButton(footsteps_page::DeactivateFootsteps, !isPasting && MayFree(selected, inactive));
    // These two need at least two selected steps, in a row or not.
    for (int spinner : {footsteps_page::BendSpinner, footsteps_page::ScaleSpinner})
        EnableControl(PageFootstepOperations, spinner, selected.count > 1);
}

}  // namespace kavel
