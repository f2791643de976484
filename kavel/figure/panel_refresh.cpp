// What the open pages show follows the rig: whoever changes it calls RefreshRollouts. A closed page costs
// nothing.
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/motion_pages.h"
#include "kavel/figure/page_controls.h"
#include "kavel/footsteps/footstep_copy.h"
#include "kavel/footsteps/footstep_pages.h"
#include "kavel/keytools/chain_twist.h"
#include "kavel/keytools/com_track_selection.h"
#include "kavel/keytools/limb_anchors.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/master/master.h"
#include "kavel/ui/euler_settings.h"
#include "kavel/ui/main_page.h"
#include "kavel/ui/mode_buttons.h"
#include "kavel/ui/mode_switches.h"
#include "kavel/ui/move_all_dialog.h"
#include "kavel/ui/pivot_floater.h"

namespace kavel {
namespace {

void ShowAnchors(const SkeletonRecord& record) {
    for (int part : kLimbs) ShowAnchorButton(part, GetLimbRecordOfPart(record, part)->holdFlag != 0);
}

struct SelectedSteps {
    explicit SelectedSteps(const FootprintTrack& track) {
        for (int step = 0; step < track.count; ++step) {
            if (!track.IsSelected(step)) continue;
            if (count++ == 0) first = step;
            last = step;
            if (track.activeSteps.Test(step)) hasActive = true;
        }
    }
    bool IsRow() const { return count > 0 && last - first + 1 == count; }

    int count = 0, first = -1, last = -1;
    bool hasActive = false;
};

struct InactiveSteps {
    explicit InactiveSteps(const FootprintTrack& track) : any(track.GetInactiveRange(&first, &last)) {}

    int first = 0, last = 0;
    bool any;
};

// While some have no motion yet, only these go, and not the last of them.
bool MayDelete(const SelectedSteps& selected, const InactiveSteps& inactive) {
    if (selected.count == 0) return false;
    if (!inactive.any) return true;
    return !selected.hasActive && selected.count <= inactive.last - inactive.first;
}

// What has no motion stays in one row.
bool MayFree(const SelectedSteps& selected, const InactiveSteps& inactive) {
    if (!selected.IsRow()) return false;
    if (!inactive.any) return true;
    if (selected.last < inactive.first - 1 || selected.first > inactive.last + 1) return false;
    return selected.first < inactive.first || selected.last > inactive.last;
}

}  // namespace

void KavMaster::RefreshRollouts(bool full, bool refreshKeyInfo) {
    const MotionPanel& panel = GetMotionPanel();
    if (!life.panelOpen || !panel.panelInterface || !records.record) return;
    const int now = panel.panelInterface->GetTime();
    if (now != evaluation.evalTime) SelectPostureSource(now);
    if (full) {
        ShowAnchors(*records.record);
        if (IsPageShown(PageFigureStructure)) RefreshStructureChecks(panel.pages[PageFigureStructure].window);
    }
    if (panel.footstepsSelected && panel.panelInterface->Level() != 1) panel.panelInterface->SetLevel(1);

    const auto refresh = [](MotionPage page, auto update) {
        if (IsPageShown(page)) update();
    };
    UpdateModeButtons();
    UpdateCOMTrackButtons(*this);
    refresh(PageLinkModes, [this] { UpdateChainTwistButtons(*this); });
    UpdateEulerRollout();
    refresh(PageTwistPoses, [this] { UpdateTwistPoseRollout(); });
    refresh(PageKeyframingTools, [this] { UpdateKeyframingToolsRollout(); });
    UpdateCopyPasteRollout(true);
    UpdateLayersRollout();
    refresh(PageKeyInfo, [this] { RefreshKeyInfoUI(); });
    UpdateMocapRolloutButtons();
    refresh(PageMotionFlow, [this, full] {
        if (full) return sources.moflow->RefreshDialogs();  // it showed another rig
        sources.moflow->UpdateRolloutButtons();
        sources.moflow->RefreshRolloutButtons();
    });
    refresh(PageDynamics, [this] { UpdateDynamicsRollout(); });
    refresh(PageFigureStructure,
            [&] { UpdateStructureControlsIfOpen(panel.pages[PageFigureStructure].window); });
    UpdateFootstepSelectionButtons();
    UpdateFootstepCreationButtons();
    refresh(PageCreationStructure, [&] {
        RefreshStructureRollout();
        UpdateStructureControls(panel.pages[PageCreationStructure].window);
    });

    if (refreshKeyInfo) RefreshAllKeyInfo();
    if (IsDrivenByMotionFlow()) sources.moflow->ScrollScriptListToTime(now);
    if (IsMoveAllDialogOpen()) UpdateMoveAllDialog(*this);
    if (PivotFloater::IsOpen()) PivotFloater::Update(false);
}

void KavMaster::UpdateFootstepCreationButtons() {
    if (!life.panelOpen || !records.record || !IsPageShown(PageFootstepOperations)) return;
    const FootprintTrack& track = records.record->footsteps;
    const FootstepCopy& copy = GetFootstepCopy();
    const InactiveSteps inactive(track);
    EnableFootstepButton(ActivateFootsteps, inactive.any);

    enum { PASTING = 1, HOLDING = 3 };
    const bool isPasting = footsteps.footstepsChanged != 0;
    CheckFootstepButton(PasteFootsteps, isPasting && copy.pasteState == HOLDING);
    const bool isCreating =
        IsFootstepButtonChecked(AppendFootsteps) || IsFootstepButtonChecked(CreateFootsteps);
    EnableFootstepButton(PasteFootsteps, copy.available && copy.buffer && copy.buffer->footsteps.count > 0 &&
                                             !inactive.any && !modeSwitches.bufferMode && !isCreating &&
                                             copy.pasteState != PASTING && track.count > 0);

    const bool endsInactive = !inactive.any || inactive.last == track.count - 1;
    EnableFootstepButton(AppendFootsteps, track.count > 0 && !isPasting && endsInactive);
    EnableFootstepButton(CreateFootsteps, !isPasting);
    EnableFootstepButton(MultipleFootsteps, !isPasting);
}

void KavMaster::UpdateFootstepSelectionButtons() {
    if (!life.panelOpen || !records.record || !IsPageShown(PageFootstepOperations)) return;
    const FootprintTrack& track = records.record->footsteps;
    const SelectedSteps selected(track);
    const InactiveSteps inactive(track);
    const bool isPasting = footsteps.footstepsChanged != 0;
    EnableFootstepButton(CopyButton,
                         selected.IsRow() && !isPasting && !modeSwitches.bufferMode && !inactive.any);
    EnableFootstepButton(RemoveFootsteps, !isPasting && MayDelete(selected, inactive));
    EnableFootstepButton(FreeFootsteps, !isPasting && MayFree(selected, inactive));
    constexpr int BEND = 1086, SCALE = 1074;
    for (int spinner : {BEND, SCALE}) EnableControl(PageFootstepOperations, spinner, selected.count > 1);
}

void KavMaster::UpdateKeyInfoFootstepButton() {
    if (!life.panelOpen || !IsPageShown(PageKeyframingTools)) return;
    UpdateKeyframingButtonsEnable();
}

}  // namespace kavel
