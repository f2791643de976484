// Motion flow and mixer: modes in which other motion than the rig's own drives it. They exclude each other
// and figure mode.
#include <optional>
#include <utility>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/com_track_selection.h"
#include "kavel/mixer/commands/mixer_menus.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/modes/mode_steps.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "kavel/plugin/modes/record_placement.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/move_all_dialog.h"
#include "kavel/ui/resources.h"

namespace kavel {
namespace {

// A reference by itself doesn't lock a rig; both flags must be set.
bool IsLocked(const CrossReference& xref) {
    return xref.xrefState && xref.xrefLocked;
}

// What no clip drives stands by the rig's own keys, which may wait to be solved until it is posed.
void SolveOwnKeys(KavMaster& rig) {
    PoseRigNow(rig);
}

}  // namespace

void EnterMotionFlowMode(KavMaster& rig) {
    if (!rig.records.record || rig.modes.motionFlowMode || IsLocked(rig.xref)) return;
    // The other modes are left before the step below opens. Their redraw is held back, as this
    // function redraws at its end.
    ExitFigureMode(rig, false);
    LeavePivots();
    ExitMixerMode(rig, false);
    SolveOwnKeys(rig);
    {
        const RigEdit step(rig, text::MotionFlowModeUndo);
        rig.modes.motionFlowMode = 1;
        SwitchSubAnimsForModes(rig);
        if (rig.modes.footstepMode) SetCOMTrackLevel(rig, PRESENT_TRACKS);
        LeaveTalentFigureMode(rig);
        rig.sources.moflow->AttachToMaster(rig);
    }
    // A script may have been made outside the mode; files take what is in the range.
    ExtendAnimRangeToMotion(rig);
    // The block above has ended the undo step by now; the change is told and drawn once all of it
    // is in place.
    TellMotionSourceChanged(rig);
    RedrawNow();
}

void ExitMotionFlowMode(KavMaster& rig) {
    if (!rig.modes.motionFlowMode) return;
    // Clip editing ends while the flow still drives the rig, before its windows close and the kept
    // posture is dropped.
    EndClipEditing(rig);
    {
        const RigEdit step(rig, text::LeaveMotionFlowMode);
        // Has to come before the lines below: it reads savedPlacement and, through TakeOwnPosture,
        // the flow's ownPosture, both of which they clear. The other way round the rig would get a
        // default placement and miss its own posture.
        CopyMasterMatrixToCore(rig);
        rig.records.savedPlacement = Matrix();
        rig.sources.moflow->ownPosture = nullptr;
        rig.sources.moflow->CloseEditorWindows(true);
        rig.modes.motionFlowMode = 0;
        ReopenMoveAllDialog(rig);
        SwitchSubAnimsForModes(rig);
    }
    TellMotionSourceChanged(rig);
    RedrawNow();
}

void EnterMixerMode(KavMaster& rig, bool withUndo) {
    if (!rig.records.record || rig.modes.mixerMode || IsLocked(rig.xref)) return;
    ExitFigureMode(rig, false);
    LeavePivots();
    ExitMotionFlowMode(rig);
    SolveOwnKeys(rig);
    {
        std::optional<RigEdit> step;
        if (withUndo) step.emplace(rig, text::EnterMixerMode);
        rig.modes.mixerMode = 1;
        SwitchSubAnimsForModes(rig);
        rig.sources.mixer->CopyFigureFrom(*rig.records.record);
        rig.sources.mixer->GoAlongWithRig();
        // The rig's own record is remembered before the mix takes its place. If the mixer has no
        // animation yet, both pointers mean the same record, and ResyncMixerRecord can bring the
        // mix in later.
        rig.records.ownRecord = rig.records.record;
        if (SkeletonRecord* mix = rig.sources.mixer->GetCurrentAnimation()) rig.records.record = mix;
        if (rig.modes.footstepMode) SetCOMTrackLevel(rig, PRESENT_TRACKS);
        LeaveTalentFigureMode(rig);
    }
    TellMotionSourceChanged(rig);
    RedrawNow();
    UpdateModeMenu(GetMixerMain());
}

void ExitMixerMode(KavMaster& rig, bool redraw) {
    if (!rig.modes.mixerMode) return;
    {
        const RigEdit step(rig, text::LeaveMixerMode);
        rig.modes.mixerMode = 0;
        // The exchange empties ownRecord as it gives the record back, so outside the mode no stale
        // pointer to it is left there.
        if (SkeletonRecord* own = std::exchange(rig.records.ownRecord, nullptr)) {
            rig.records.record = own;
            rig.sources.mixer->GoAlongWithRig();
        }
        SwitchSubAnimsForModes(rig);
    }
    TellMotionSourceChanged(rig);
    if (redraw) RedrawNow();
    UpdateModeMenu(GetMixerMain());
}

void ResyncMixerRecord(KavMaster& rig) {
    if (!rig.modes.mixerMode || !rig.records.ownRecord) return;
    // The mix is asked for anew, since the mixer may give another record than at entry; without
    // one the rig goes on with the record it shows.
    SkeletonRecord* mix = rig.sources.mixer->GetCurrentAnimation();
    if (!mix) return;
    rig.records.record = mix;
    TellMotionSourceChanged(rig);
    RedrawNow();
}

}  // namespace kavel
