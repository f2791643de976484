// Motion flow and mixer: modes in which other motion than the rig's own drives it. They exclude each other
// and figure mode.
#include <optional>
#include <utility>

#include "kavel/copypaste/layer_commands.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/motion_panel.h"
#include "kavel/keytools/com_track_selection.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/mixer_main.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_selection.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/mode_buttons.h"
#include "kavel/ui/mode_steps.h"
#include "kavel/ui/move_all_dialog.h"
#include "kavel/ui/record_placement.h"
#include "kavel/workbench/workbench_rigs.h"

namespace kavel {
namespace {

// The lock counts only while xrefState is set too; xrefLocked alone blocks no mode.
bool IsLocked(const CrossReference& xref) {
    return xref.xrefState && xref.xrefLocked;
}

void ShowMotionSource(KavMaster& master) {
    master.InvalidatePart(part::Horizontal, 0);
    master.UpdateSelectedTrajectories();
    TellMotionSourceChanged(master);
    RefreshWorkbenchCurves(master);
}

void RefreshPanel(KavMaster& master) {
    master.RefreshRollouts(false, true);
    UpdateModeButtons();
}

}  // namespace

// Does nothing without a record, when the mode is already on, or on a locked rig. Figure mode and
// mixer mode are left before this method opens its own edit, so ExitMixerMode runs its whole edit
// first and records.record is the rig's own again by the time motion flow attaches.
void KavMaster::EnterMotionFlowMode() {
    if (!records.record || modes.motionFlowMode || IsLocked(xref)) return;
    ExitFigureMode(false);
    LeavePivots();
    ExitMixerMode(false);
    {
        // The edit spans just this block; the display calls below run after it has ended.
        const RigEdit step(*this, 280);
        modes.motionFlowMode = 1;
        SwitchSubAnimsForModes(*this);
        if (modes.footstepMode) SetCOMTrackLevel(*this, PRESENT_TRACKS);
        if (IObjParam* panel = GetMotionPanel().panelInterface)
            AddMotionPanelRollouts(panel, modes.footstepMode ? FootstepNodes : BodyNodes, false, true);
        LeaveTalentFigureMode(*this);
        sources.moflow->AttachToMaster(*this);
    }
    ShowMotionSource(*this);
    RedrawNow();
    RefreshPanel(*this);
}

void KavMaster::ExitMotionFlowMode() {
    if (!modes.motionFlowMode) return;
    // Clip editing ends while the mode is still on and before the edit opens.
    EndClipEditing(*this);
    {
        const RigEdit step(*this, 281);
        CopyMasterMatrixToCore(*this);
        records.savedPlacement = Matrix();
        sources.moflow->CloseEditorWindows(true);
        // The flag drops before the pages are rebuilt and the sub-anims switched, so both calls
        // run with the mode already off.
        modes.motionFlowMode = 0;
        ReopenMoveAllDialog(*this);
        RebuildModePages(*this);
        SwitchSubAnimsForModes(*this);
    }
    ShowMotionSource(*this);
    if (GetMotionPanel().panelInterface) RedrawNow();
    RefreshPanel(*this);
}

void KavMaster::EnterMixerMode(bool withUndo) {
    if (!records.record || modes.mixerMode || IsLocked(xref)) return;
    ExitFigureMode(false);
    LeavePivots();
    ExitMotionFlowMode();
    {
        // Stays empty when withUndo is false: the same changes then happen without an edit of
        // their own.
        std::optional<RigEdit> step;
        if (withUndo) step.emplace(*this, 40205);
        modes.mixerMode = 1;
        SwitchSubAnimsForModes(*this);
        // The figure has to be copied while records.record is still the rig's own, before the mix
        // takes its place.
        sources.mixer->CopyFigureFrom(*records.record);
        // ownRecord keeps the rig's own motion for the way back. If the mixer has no current
        // animation, record and ownRecord point to the same record.
        records.ownRecord = records.record;
        if (SkeletonRecord* mix = sources.mixer->GetCurrentAnimation()) records.record = mix;
        sources.mixer->dirty = 1;
        if (modes.footstepMode) SetCOMTrackLevel(*this, PRESENT_TRACKS);
        RebuildModePages(*this);
        LeaveTalentFigureMode(*this);
    }
    ShowMotionSource(*this);
    RedrawNow();
    RefreshPanel(*this);
    GetMixerMain().UpdateModeMenu();
}

// The redraw argument governs just RedrawNow; the panel, the mode buttons and the mixer's menu are
// brought up to date either way.
void KavMaster::ExitMixerMode(bool redraw) {
    if (!modes.mixerMode) return;
    {
        const RigEdit step(*this, 40206);
        modes.mixerMode = 0;
        // The exchange also clears ownRecord, so a later ResyncMixerRecord returns early. The
        // in-place settings are read while records.record is still the mix, and go to layer 0 of
        // the own record; swapping the pointer first would lose what was set during the mix.
        if (SkeletonRecord* own = std::exchange(records.ownRecord, nullptr)) {
            SkeletonRecord& base = *GetLayerRecord(*own, 0);
            base.inPlace = records.record->inPlace;
            base.inPlaceKind = records.record->inPlaceKind;
            records.record = own;
        }
        GetFootstepRange(footsteps.footstepRange);  // the mix has none
        RebuildModePages(*this);
        SwitchSubAnimsForModes(*this);
    }
    ShowMotionSource(*this);
    if (redraw) RedrawNow();
    RefreshPanel(*this);
    GetMixerMain().UpdateModeMenu();
}

// Takes over the mixer's current animation when it may have become another record. Without one,
// the record in use stays as it is, and ownRecord isn't changed in either case.
void KavMaster::ResyncMixerRecord() {
    if (!modes.mixerMode || !records.ownRecord) return;
    SkeletonRecord* mix = sources.mixer->GetCurrentAnimation();
    if (!mix) return;
    records.record = mix;
    sources.mixer->dirty = 1;
    CopyStructureAndPosture(*mix, *records.ownRecord, false);  // the mix has a place of its own
    ShowOtherMotion(*this);
    TellMotionSourceChanged(*this);
    RedrawNow();
    RefreshRollouts(false, true);
}

}  // namespace kavel
