// What the open pages show follows the rig: whoever changes it calls RefreshRollouts. A closed page costs
// nothing.
#include "kavel/figure/panel_refresh.h"
#include "kavel/copypaste/copy_page.h"
#include "kavel/copypaste/layers_page.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/motion_pages.h"
#include "kavel/figure/page_controls.h"
#include "kavel/figure/structure_pages.h"
#include "kavel/footsteps/footstep_copy.h"
#include "kavel/footsteps/footstep_pages.h"
#include "kavel/footsteps/resources.h"
#include "kavel/keytools/chain_twist.h"
#include "kavel/keytools/com_track_selection.h"
#include "kavel/keytools/key_info_page.h"
#include "kavel/keytools/keyframing_tools_page.h"
#include "kavel/keytools/limb_anchors.h"
#include "kavel/keytools/twist_pose_page.h"
#include "kavel/mocap/capture_page.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/keying/dynamics_page.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/node_evaluation.h"
#include "kavel/ui/euler_settings.h"
#include "kavel/ui/main_page.h"
#include "kavel/ui/mode_buttons.h"
#include "kavel/ui/mode_switches.h"
#include "kavel/ui/move_all_dialog.h"
#include "kavel/ui/pivot_floater.h"

namespace kavel {
namespace {

// The button of each limb follows the holdFlag in its limb record. RefreshRollouts asks for this
// on a full refresh only.
void ShowAnchors(const SkeletonRecord& record) {
    for (int part : kLimbs) ShowAnchorButton(part, GetLimbRecordOfPart(record, part)->holdFlag != 0);
}

// One pass over the track gathers all that the button rules ask. Steps are met in rising order, so
// first is the lowest selected step and last the highest; both stay -1 when none is selected.
struct SelectedSteps {
    explicit SelectedSteps(const FootprintTrack& track) {
        for (int step = 0; step < track.count; ++step) {
            if (!track.IsSelected(step)) continue;
            if (count++ == 0) first = step;
            last = step;
            if (track.activeSteps.Test(step)) hasActive = true;
        }
    }
    // The span equals the count only where no step is left out. Steps 3, 4, 5 give 5 - 3 + 1 = 3
    // and are a row; steps 3 and 5 give 3 against a count of 2 and are not.
    bool IsRow() const { return count > 0 && last - first + 1 == count; }

    int count = 0, first = -1, last = -1;
    bool hasActive = false;
};

struct InactiveSteps {
    // The initialiser of any also writes first and last. Members are initialised in the order of
    // their declaration, so any has to stay behind them, or their default 0 would overwrite the
    // range just found.
    explicit InactiveSteps(const FootprintTrack& track) : any(track.GetInactiveRange(&first, &last)) {}

    int first = 0, last = 0;
    bool any;
};

// While some have no motion yet, only these go, and not the last of them.
bool MayDelete(const SelectedSteps& selected, const InactiveSteps& inactive) {
    if (selected.count == 0) return false;
    if (!inactive.any) return true;
    // With steps 4 to 7 inactive, last - first is 3, so three of the four may go, but not all. One
    // selected step that has motion forbids the deletion.
    return !selected.hasActive && selected.count <= inactive.last - inactive.first;
}

// What has no motion stays in one row.
bool MayFree(const SelectedSteps& selected, const InactiveSteps& inactive) {
    if (!selected.IsRow()) return false;
    if (!inactive.any) return true;
    // The selection has to touch or overlap the inactive row. With 5 to 7 inactive, steps 3 to 4
    // pass because 4 is 5 - 1, while 2 to 3 would leave step 4 as a gap.
    if (selected.last < inactive.first - 1 || selected.first > inactive.last + 1) return false;
    // At least one selected step must lie outside the inactive row. With 5 to 7 inactive,
    // selecting 5 to 6 would change nothing, so it is refused.
    return selected.first < inactive.first || selected.last > inactive.last;
}

}  // namespace

// The parameter full adds what depends on which rig is shown: anchors, structure checks and the
// motion flow dialogs. The rest is brought up to date on each call, page by page.
void RefreshRollouts(KavMaster& rig, bool full, bool refreshKeyInfo) {
    const MotionPanel& panel = GetMotionPanel();
    // The time comes from the panel's interface and the pages read the record, so nothing can be
    // shown until both are there.
    if (!rig.life.panelOpen || !panel.panelInterface || !rig.records.record) return;
    const int now = panel.panelInterface->GetTime();
    // If the rig was last evaluated for another time, its posture source is chosen for the panel's
    // time before the pages are filled.
    if (now != rig.evaluation.evalTime) SelectPostureSource(rig, now);
    if (full) {
        ShowAnchors(*rig.records.record);
        if (IsPageShown(PageFigureStructure))
            RefreshStructureChecks(rig, panel.pages[PageFigureStructure].window);
    }
    // The level is set only when it differs, so repeated refreshes do not set it again.
    if (panel.footstepsSelected && panel.panelInterface->Level() != 1) panel.panelInterface->SetLevel(1);

    // Updates passed through here run only while their page is shown. Those called directly run
    // either way; the two for footsteps test their page themselves.
    const auto refresh = [](MotionPage page, auto update) {
        if (IsPageShown(page)) update();
    };
    UpdateModeButtons();
    UpdateCOMTrackButtons(rig);
    refresh(PageLinkModes, [&rig] { UpdateChainTwistButtons(rig); });
    UpdateEulerRollout();
    refresh(PageTwistPoses, [&rig] { UpdateTwistPoseRollout(rig); });
    refresh(PageKeyframingTools, [&rig] { UpdateKeyframingToolsRollout(rig); });
    UpdateCopyPasteRollout(rig, true);
    UpdateLayersRollout(rig);
    refresh(PageKeyInfo, [&rig] { RefreshKeyInfoUI(rig); });
    UpdateMocapRolloutButtons(rig);
    refresh(PageMotionFlow, [&rig, full] {
        // A full refresh of the dialogs replaces the two button updates below.
        if (full) return rig.sources.moflow->RefreshDialogs();  // it showed another rig
        rig.sources.moflow->UpdateRolloutButtons();
        rig.sources.moflow->RefreshRolloutButtons();
    });
    refresh(PageDynamics, [&rig] { UpdateDynamicsRollout(rig); });
    refresh(PageFigureStructure,
            [&] { UpdateStructureControlsIfOpen(rig, panel.pages[PageFigureStructure].window); });
    UpdateFootstepSelectionButtons(rig);
    UpdateFootstepCreationButtons(rig);
    refresh(PageCreationStructure, [&] {
        RefreshStructureRollout(rig);
        UpdateStructureControls(rig, panel.pages[PageCreationStructure].window);
    });

    if (refreshKeyInfo) RefreshAllKeyInfo(rig);
    if (IsDrivenByMotionFlow(rig)) rig.sources.moflow->ScrollScriptListToTime(now);
    if (IsMoveAllDialogOpen()) UpdateMoveAllDialog(rig);
    if (PivotFloater::IsOpen()) PivotFloater::Update(false);
}

// Decides which footsteps can be made, pasted or added. It depends on the inactive steps, the copy
// buffer and the two creation buttons, so a change to one of them calls for this again.
void UpdateFootstepCreationButtons(KavMaster& rig) {
    if (!rig.life.panelOpen || !rig.records.record || !IsPageShown(PageFootstepOperations)) return;
    const FootprintTrack& track = rig.records.record->footsteps;
    const FootstepCopy& copy = GetFootstepCopy();
    const InactiveSteps inactive(track);
    EnableFootstepButton(footsteps_page::MakeMotion, inactive.any);

    enum { PASTING = 1, HOLDING = 3 };
    const bool isPasting = rig.footsteps.footstepsChanged != 0;
    // The button stays pressed only while this rig is pasting and the copy is in the HOLDING
    // state.
    CheckFootstepButton(footsteps_page::PasteFootsteps, isPasting && copy.pasteState == HOLDING);
    const bool isCreating = IsFootstepButtonChecked(new_footsteps_page::AppendFootsteps) ||
                            IsFootstepButtonChecked(new_footsteps_page::CreateFootsteps);
    // Pasting needs copied steps and at least one step in the track. It is barred while there are
    // inactive steps, in buffer mode, during creation and while a paste is already in the PASTING
    // state.
    EnableFootstepButton(footsteps_page::PasteFootsteps,
                         copy.available && copy.buffer && copy.buffer->footsteps.count > 0 && !inactive.any &&
                             !modeSwitches.bufferMode && !isCreating && copy.pasteState != PASTING &&
                             track.count > 0);

    // Appended steps go behind the last one, so the inactive row must reach the end to stay
    // unbroken. Of 8 steps, 5 to 7 inactive allow it because 7 is 8 - 1; 3 to 5 do not.
    const bool endsInactive = !inactive.any || inactive.last == track.count - 1;
    EnableFootstepButton(new_footsteps_page::AppendFootsteps, track.count > 0 && !isPasting && endsInactive);
    EnableFootstepButton(new_footsteps_page::CreateFootsteps, !isPasting);
    EnableFootstepButton(new_footsteps_page::CreateSeveral, !isPasting);
}

void UpdateFootstepSelectionButtons(KavMaster& rig) {
    if (!rig.life.panelOpen || !rig.records.record || !IsPageShown(PageFootstepOperations)) return;
    const FootprintTrack& track = rig.records.record->footsteps;
    const SelectedSteps selected(track);
    const InactiveSteps inactive(track);
    const bool isPasting = rig.footsteps.footstepsChanged != 0;
    // Copying takes an unbroken row, and only once no step is inactive.
    EnableFootstepButton(footsteps_page::CopyFootsteps,
                         selected.IsRow() && !isPasting && !modeSwitches.bufferMode && !inactive.any);
    EnableFootstepButton(footsteps_page::DeleteFootsteps, !isPasting && MayDelete(selected, inactive));
    EnableFootstepButton(footsteps_page::DeactivateFootsteps, !isPasting && MayFree(selected, inactive));
    // Bending and scaling work on steps relative to each other, so one selected step is not
    // enough.
    for (int spinner : {footsteps_page::BendSpinner, footsteps_page::ScaleSpinner})
        EnableControl(PageFootstepOperations, spinner, selected.count > 1);
}

void UpdateKeyInfoFootstepButton(KavMaster& rig) {
    if (!rig.life.panelOpen || !IsPageShown(PageKeyframingTools)) return;
    UpdateKeyframingButtonsEnable(rig);
}

}  // namespace kavel
