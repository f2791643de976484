// Telling the host and the open pages that the rig's motion changed.
#include <algorithm>
#include <utility>
#include <vector>

#include "kavel/curves/curve_handler.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/display_buttons.h"
#include "kavel/figure/motion_panel.h"
#include "kavel/figure/panel_editing.h"
#include "kavel/figure/panel_refresh.h"
#include "kavel/footsteps/footprint_control.h"
#include "kavel/keytools/key_info_dialog.h"
#include "kavel/keytools/key_info_page.h"
#include "kavel/keytools/keyframing_tools_page.h"
#include "kavel/mocap/capture_page.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/master/notification_state.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/shown_pose.h"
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
    RefreshDisplayButtons(master);
    UpdateModeButtons();
    TellChanged(FootstepsControl(master));
    if (INode* node = master.GetNode(part::Footprints, 0)) {
        node->NotifyDependents(Interval::AllTime(), PART_NONE, MESSAGE_NAME_CHANGED);
    }
}

void InvalidateComAfterChange(KavMaster& rig) {
    TellChanged(GetNodeControl(rig, part::Horizontal, 0));
    rig.evaluation.evalValid = 0;
}

unsigned toldChanges = 0;

std::vector<RigListener>& Listeners() {
    static std::vector<RigListener> listeners;
    return listeners;
}

}  // namespace

void TellRigChanged(KavMaster& rig, RigChange change) {
    if (change != RigChange::Pose) rig.evaluation.evalValid = 0;
    TellRigRestored(rig, change);
}

void TellRigRestored(KavMaster& rig, RigChange change) {
    if (!rig.records.record) return;
    ++toldChanges;
    const ShownPose shown(rig);  // who hears of it may ask for other times
    UpdateDependentIKObjectKeys(rig, 0, true);
    if (change == RigChange::Structure) NotifyControllersStructureChanged(rig);
    NotifyAllControllersChanged(rig);
    TellChanged(FootstepsControl(rig));
    for (size_t i = 0; i < Listeners().size(); ++i) Listeners()[i](rig, change);
}

unsigned CountToldChanges() {
    return toldChanges;
}

void ListenToRigs(RigListener listener) {
    std::vector<RigListener>& listeners = Listeners();
    if (std::find(listeners.begin(), listeners.end(), listener) == listeners.end()) listeners.push_back(listener);
}

int KavMaster::NotifyDependents(Interval changed, unsigned part, int message, unsigned classes,
                                bool propagate, ReferenceTarget* about) {
    const int former = std::exchange(notificationState.notifying, 1);
    const int result = ReferenceTarget::NotifyDependents(changed, part, message, classes, propagate, about);
    notificationState.notifying = former;
    return result;
}

void NotifyAllControllersChanged(KavMaster& rig) {
    for (int track : {part::Horizontal, part::Vertical, part::Turn})
        TellChanged(GetTrackControl(rig, track, 0));
    ForEachLink(rig, [&rig](int part, int link) {
        if (!IsBodyTrackPartId(part)) TellChanged(GetNodeControl(rig, part, link));
    });
}

void NotifyControllersStructureChanged(KavMaster& rig) {
    ForEachLink(rig, [&rig](int part, int link) {
        if (part == part::Pelvis || part == part::Footprints || IsBodyTrackPartId(part)) return;
        if (Control* control = GetNodeControl(rig, part, link)) {
            control->NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_SUB_ANIMS_CHANGED);
        }
    });
}

void NotifyPartControllerChanged(KavMaster& rig, int part) {
    TellChanged(GetNodeControl(rig, part == part::Head ? part::Neck : part, 0));
}

void UpdateAfterMotionChange(KavMaster& rig, int redraw) {
    if (rig.records.record) GetFootstepRange(rig, rig.footsteps.footstepRange);
    InvalidateComAfterChange(rig);
    if (redraw) GetCOREInterface()->Redraw(GetCOREInterface()->GetTime());
}

// A rig that gets its first key without footsteps.
void EnterFreeForm(KavMaster& rig) {
    if (!rig.records.record) return;
    rig.records.record->freeForm = rig.records.record->footsteps.allFreeForm = 1;
    if (FootprintControl* control = FootstepsControl(rig)) control->CloseParamsDialog();
    TellFootstepTrackChanged(rig);
}

void LeaveFreeFormWithoutKeys(KavMaster& rig) {
    SkeletonRecord* record = rig.records.record;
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
    TellFootstepTrackChanged(rig);
}

void RefreshKeyInfo(KavMaster& rig, int part, int link) {
    if (TVKeyInfo* dialog = OpenKeyInfo(rig, part, link)) dialog->UpdateDialog();
}

void RefreshAllKeyInfo(KavMaster& rig) {
    ForEachLink(rig, [&rig](int part, int link) { RefreshKeyInfo(rig, part, link); });
}

void RefreshPartKeyInfo(KavMaster& rig, int part, int mode) {
    if (!HasKeyInfo(part)) return;
    for (int link = 0, count = CountAllLinks(rig, part); link < count; ++link)
        RefreshKeyInfo(rig, part, link);

    constexpr int WITHOUT_PARTNER = 2;
    if (mode == WITHOUT_PARTNER) return;
    int limb = 0, digits = 0;
    int partner = part == part::Head ? part::Neck : part == part::Neck ? part::Head : -1;
    if (GetLimbGroupParts(part, &limb, &digits)) partner = part == limb ? digits : limb;
    RefreshPartKeyInfo(rig, partner, WITHOUT_PARTNER);
}

void CloseKeyInfoDialogs(KavMaster& rig) {
    if (!rig.records.record) return;
    for (int part = -1; NextPartId(*rig.records.record, part);) {
        if (TVKeyInfo* dialog = OpenKeyInfo(rig, part, 0)) PostMessage(dialog->window, WM_CLOSE, 0, 0);
    }
}

void KavMaster::TimeChanged(int t) {
    if (!records.record) return;
    if (IsDrivenByMotionFlow(*this)) sources.moflow->UpdateGhosts(t);
    AskPanelRefresh();
}

void KavMaster::MouseCycleStarted(int) {
    notificationState.mouseCycleStarted = 1;
}

void FinishControllerMouseCycles(KavMaster& rig) {
    if (rig.edits.dragActive) return;
    const int now = GetCOREInterface()->GetTime();
    ForEachLink(rig, [&](int part, int link) {
        KavSlaveControl* control = GetTrackControl(rig, part, link);
        if (!control) return;
        if (control->timesEdited || control->curveHandler->HasPendingEdit())
            control->MouseCycleCompleted(now);
    });
}

}  // namespace kavel
