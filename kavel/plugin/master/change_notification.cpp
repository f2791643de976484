// Telling the host and the open pages that the rig's motion changed.
#include <utility>

#include "kavel/curves/curve_handler.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/motion_panel.h"
#include "kavel/footsteps/footprint_control.h"
#include "kavel/keytools/key_info_dialog.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/notification_state.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/mode_buttons.h"
#include "platform/host/scene/node.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

constexpr bool HasKeyInfo(int part) {
    return (IsStandardPartId(part) || IsXtraId(part)) && part != part::Footprints;
}

TVKeyInfo* OpenKeyInfo(KavMaster& master, int part, int link) {
    KavSlaveControl* control = HasKeyInfo(part) ? GetTrackControl(master, part, link) : nullptr;
    return control ? control->keyInfoDialog : nullptr;
}

FootprintControl* FootstepsControl(KavMaster& master) {
    return static_cast<FootprintControl*>(GetNodeControl(master, part::Footprints, 0));
}

void TellFootstepTrackChanged(KavMaster& master) {
    master.RefreshDisplayButtons();
    UpdateModeButtons();
    TellChanged(FootstepsControl(master));
    if (INode* node = master.GetNode(part::Footprints, 0)) {
        node->NotifyDependents(Interval::AllTime(), PART_NONE, MESSAGE_NAME_CHANGED);
    }
}

}  // namespace

int KavMaster::NotifyDependents(Interval changed, unsigned part, int message, unsigned classes,
                                bool propagate, ReferenceTarget* about) {
    const int former = std::exchange(notificationState.notifying, 1);
    const int result = ReferenceTarget::NotifyDependents(changed, part, message, classes, propagate, about);
    notificationState.notifying = former;
    return result;
}

void KavMaster::NotifyAllControllersChanged() {
    for (int track : {part::Horizontal, part::Vertical, part::Turn})
        TellChanged(GetTrackControl(*this, track, 0));
    ForEachLink(*this, [this](int part, int link) {
        if (!IsBodyTrackPartId(part)) TellChanged(GetNodeControl(*this, part, link));
    });
}

void KavMaster::NotifyControllersStructureChanged() {
    ForEachLink(*this, [this](int part, int link) {
        if (part == part::Pelvis || part == part::Footprints || IsBodyTrackPartId(part)) return;
        if (Control* control = GetNodeControl(*this, part, link)) {
            control->NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_SUB_ANIMS_CHANGED);
        }
    });
}

void KavMaster::NotifyPartControllerChanged(int part) {
    TellChanged(GetNodeControl(*this, part == part::Head ? part::Neck : part, 0));
}

void KavMaster::InvalidateComAfterChange() {
    InvalidatePart(part::Horizontal, 0);
    TellChanged(GetNodeControl(*this, part::Horizontal, 0));
    evaluation.evalValid = 0;
}

void KavMaster::UpdateAfterMotionChange(int redraw) {
    RefreshRollouts(false, true);
    if (records.record) GetFootstepRange(footsteps.footstepRange);
    InvalidateComAfterChange();
    UpdateSelectedTrajectories();
    if (!redraw) return;
    if (IObjParam* panel = GetMotionPanel().panelInterface)
        AddMotionPanelRollouts(panel, GetMotionPanel().ShownKind(), false, true);
    GetCOREInterface()->Redraw(GetCOREInterface()->GetTime());
}

// A rig that gets its first key without footsteps.
void KavMaster::EnterFreeForm() {
    if (!records.record) return;
    records.record->freeForm = records.record->footsteps.allFreeForm = 1;
    if (FootprintControl* control = FootstepsControl(*this)) control->CloseParamsDialog();
    TellFootstepTrackChanged(*this);
}

void KavMaster::LeaveFreeFormWithoutKeys() {
    SkeletonRecord* record = records.record;
    if (!record || !record->freeForm || record->layerBelow) return;
    for (int part = -1; NextPartId(*record, part);) {
        if (IsDigitPartId(part) || part == part::Head || part == part::Footprints) continue;
        const KeyTrack* track = GetPartKeyTrack(*record, part);
        if (track && track->GetNumKeys() > 0) return;
    }
    for (int step : {1, 0}) record->footsteps.DeleteStep(step);
    ClearAllKeyLists(*record);
    record->motionEndFrame = -1;
    record->freeForm = record->footsteps.allFreeForm = 0;
    TellFootstepTrackChanged(*this);
}

void KavMaster::RefreshKeyInfo(int part, int link) {
    if (TVKeyInfo* dialog = OpenKeyInfo(*this, part, link)) dialog->UpdateDialog();
}

void KavMaster::RefreshAllKeyInfo() {
    ForEachLink(*this, [this](int part, int link) { RefreshKeyInfo(part, link); });
}

void KavMaster::RefreshPartKeyInfo(int part, int mode) {
    if (!HasKeyInfo(part)) return;
    for (int link = 0, count = CountAllLinks(*this, part); link < count; ++link) RefreshKeyInfo(part, link);

    constexpr int WITHOUT_PARTNER = 2;
    if (mode == WITHOUT_PARTNER) return;
    int limb = 0, digits = 0;
    int partner = part == part::Head ? part::Neck : part == part::Neck ? part::Head : -1;
    if (GetLimbGroupParts(part, &limb, &digits)) partner = part == limb ? digits : limb;
    RefreshPartKeyInfo(partner, WITHOUT_PARTNER);
}

void KavMaster::CloseKeyInfoDialogs() {
    if (!records.record) return;
    for (int part = -1; NextPartId(*records.record, part);) {
        if (TVKeyInfo* dialog = OpenKeyInfo(*this, part, 0)) SendMessage(dialog->window, WM_CLOSE, 0, 0);
    }
}

void KavMaster::TimeChanged(int t) {
    if (!records.record) return;
    if (IsDrivenByMotionFlow()) sources.moflow->UpdateGhosts(t);
    if (!resourceLibrary || !life.panelOpen) return;
    if (IsDrivenByMotionFlow()) sources.moflow->ScrollScriptListToTime(t);
    RefreshKeyInfoUI();
    UpdateKeyframingToolsRollout();
    UpdateMocapRolloutButtons();
}

void KavMaster::MouseCycleStarted(int) {
    notificationState.mouseCycleStarted = 1;
}

void KavMaster::FinishControllerMouseCycles() {
    if (edits.dragActive) return;
    const int now = GetCOREInterface()->GetTime();
    ForEachLink(*this, [&](int part, int link) {
        KavSlaveControl* control = GetTrackControl(*this, part, link);
        if (!control) return;
        if (control->timesEdited || control->curveHandler->HasPendingEdit())
            control->MouseCycleCompleted(now);
    });
}

}  // namespace kavel
