// Display, dynamics and the settings of all rigs, for scripts and other plug-ins. Open pages show what was
// set, whichever rig it was set through.
#include <algorithm>
#include <vector>

#include "kavel/copypaste/layer_display.h"
#include "kavel/engine/editing/footstep_update.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/display_options.h"
#include "kavel/figure/display_preferences.h"
#include "kavel/figure/display_settings.h"
#include "kavel/figure/node_display.h"
#include "kavel/figure/resources.h"
#include "kavel/footsteps/creation_pages.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/footsteps/resources.h"
#include "kavel/keytools/pages/multiple_keys_dialog.h"
#include "kavel/mocap/capture_display.h"
#include "kavel/mocap/resources.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/rig_tracks.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/rig_extra_tracks.h"
#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/extra_tracks/sub_anim_options.h"
#include "kavel/plugin/extra_tracks/sub_anims.h"
#include "kavel/plugin/keying/chosen_com_tracks.h"
#include "kavel/plugin/keying/key_checks.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/panel_refresh.h"
#include "kavel/workbench/window/workbench_window.h"
#include "kavel/workbench/workbench_rigs.h"
#include "platform/host/track_view/track_sets.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

// Bits of the mask that scripts read and write. Bones, objects and footsteps together are 1 + 2 +
// 4 = 7.
enum DisplayBit : int { Bones = 1, Objects = 2, Footsteps = 4, FootstepNumbers = 8, Trajectories = 16 };

constexpr float GRAVITY_UNIT = 900;  // a record's gravity is the user's value over this

// Of the gait that new footsteps have; null for none.
FootstepTiming* CurrentTiming() {
    // The timing belongs to the gait chosen at this moment, so a script has to set the gait before
    // it reads or sets durations.
    const int gait = GetFootstepCreationSettings().gait;
    return GetMultFprintParams(gait) ? &FootstepTimingOf(gait) : nullptr;
}

}  // namespace

// Display.

int KavMaster::GetDisplaySettings() {
    return (AreBonesShown(display.boneDisplay) ? Bones : 0) |
           (AreObjectsShown(display.boneDisplay) ? Objects : 0) | (display.showFootsteps ? Footsteps : 0) |
           (AreFootstepNumbersShown(*this) ? FootstepNumbers : 0) |
           (displayOptions.trajectoriesShown ? Trajectories : 0);
}

// Does nothing without a record. Unlike the body bits, the bits for footsteps, numbers and
// trajectories are taken as they are, so a missing one hides its item.
void KavMaster::SetDisplaySettings(int mask) {
    if (!records.record) return;
    // The stored setting numbers bones and objects the other way round from DisplayBit, so the
    // mask can't be stored directly.
    constexpr int OBJECTS = 1, BONES = 2, BOTH = 3;
    // Mask 1 gives BONES (2), mask 2 gives OBJECTS (1) and mask 3 gives BOTH. With neither bit the
    // former setting stays.
    if (mask & (Bones | Objects))  // something of the body always shows
        display.boneDisplay = !(mask & Bones) ? OBJECTS : mask & Objects ? BOTH : BONES;
    ApplyBoneObjectDisplay(*this);
    SetDisplayFootsteps(*this, mask & Footsteps);
    SetDisplayFootstepNumbers(*this, mask & FootstepNumbers);
    displayOptions.trajectoriesShown = mask & Trajectories;
    RunForwardKinematics(*records.record, true);
    TellChanged(GetNodeControl(*this, part::Horizontal, 0));
}

// Blocks until the dialog closes and returns the dialog's result. The dialog procedure gets this
// master as its parameter.
int KavMaster::DisplayPrefsDlg() {
    Interface* host = GetCOREInterface();
    return static_cast<int>(host->ModalDialog(resourceLibrary, display_preferences::Dialog,
                                              host->MainWindow(), DisplayPrefsDlgProc,
                                              reinterpret_cast<LPARAM>(this)));
}

int KavMaster::GetDisplayBuffer() {
    return display.displayBuffer;
}

void KavMaster::SetDisplayBuffer(int on) {
    display.displayBuffer = on;
    AskPanelRefresh();
}

int KavMaster::GetDisplayBufferTraj() {
    return display.displayBufferTrajectories;
}

void KavMaster::SetDisplayBufferTraj(int on) {
    display.displayBufferTrajectories = on;
    // The cache is built only when the trajectories are switched on, and before the panel is asked
    // to refresh.
    if (on) BuildCaptureJointCache();
    AskPanelRefresh();
}

// Acts only if this rig is the one in the panel, while the setters here ask for a refresh
// whichever rig they were called on.
void KavMaster::RefreshRollouts() {
    if (IsInPanel(*this)) RefreshPanel();
}

// Dynamics.

int KavMaster::GetDynamicsType() {
    return records.record ? records.record->dynamicsType : 0;
}

void KavMaster::SetDynamicsType(int type) {
    if (!records.record) return;
    // Saved before the first change, so that undo brings back the former type and balance.
    SaveUndo(*this, 0);
    SkeletonRecord& record = *records.record;
    record.dynamicsType = type;
    // The factor is held twice, in the record and in its current horizontal values, and both must
    // agree. A type other than 0 gives 1, but a free-form record gets 0 whatever the type.
    record.balanceFactor = record.horizontalCurrent.balanceFactor = type && !record.freeForm ? 1 : 0;
    TellRigChanged(*this, RigChange::Motion);
}

// A mix has none.
static SkeletonRecord* GetRecordWithGravity(const KavMaster& rig) {
    // In mixer mode the rig's own record replaces the current one, and it may be null, so callers
    // check the result.
    return rig.modes.mixerMode ? GetOwnRecord(rig) : rig.records.record;
}

// A stored gravity of 0.5 reads as 450. Without a fitting record the answer is 0.
float KavMaster::GetGravAccel() {
    const SkeletonRecord* record = GetRecordWithGravity(*this);
    return record ? record->gravity * GRAVITY_UNIT : 0;
}

void KavMaster::SetGravAccel(float acceleration) {
    SkeletonRecord* record = GetRecordWithGravity(*this);
    if (!record) return;
    SaveUndo(*this, 0);
    // Each layer gets the same gravity, and its footsteps the same reference value, so that
    // changing layers doesn't change gravity. An acceleration of 450 is stored as 450 / 900 = 0.5.
    for (SkeletonRecord& layer : LayersOf(*record))
        layer.gravity = layer.footsteps.refGravity = float(acceleration / double(GRAVITY_UNIT));
    SkeletonRecord& base = GetBaseLayer(*record);  // has the footsteps
    // The base differs from the current record when a higher layer is current or a mix stands in
    // for it. The base is then updated directly and the rig is told of it.
    if (&base != records.record) {
        UpdateFootstepMotion(base);
        TellRigChanged(*this, RigChange::Motion);
    } else if (base.footsteps.count > 0) {
        RecomputeSelectedFootstepMotion(*this);
    }
}

// An index out of range reads as 0, the same as a lock that is off.
int KavMaster::GetAdaptLock(int index) {
    return index >= 0 && index < AdaptLockCount ? adaptLocks[index] : 0;
}

void KavMaster::SetAdaptLock(int index, int on) {
    if (index < 0 || index >= AdaptLockCount) return;
    adaptLocks[index] = on;
    AskPanelRefresh();
}

// New footsteps.

void KavMaster::SetFSGaitMode(int gait) {
    // These settings are shared and not kept per rig, so the gait holds for new footsteps of
    // whichever rig comes next.
    GetFootstepCreationSettings().gait = gait;
    // The controls exist only while the page has a window.
    if (GetMotionPanel().pages[PageFootstepCreation].window) UpdateGaitControls();
}

int KavMaster::GetFSGroundDuration() {
    const FootstepTiming* timing = CurrentTiming();
    return timing ? timing->ground : 0;
}

void KavMaster::SetFSGroundDuration(int ticks) {
    if (FootstepTiming* timing = CurrentTiming()) timing->ground = ticks;
    ShowSpinner(PageFootstepCreation, new_footsteps_page::GroundSpinner, ticks);
}

int KavMaster::GetFSAirDuration() {
    const FootstepTiming* timing = CurrentTiming();
    return timing ? timing->air : 0;
}

void KavMaster::SetFSAirDuration(int ticks) {
    if (FootstepTiming* timing = CurrentTiming()) timing->air = ticks;
    ShowSpinner(PageFootstepCreation, new_footsteps_page::AirSpinner, ticks);
}

// Ends a running footstep creation first, then keeps the toolbar button pressed for as long as the
// modal dialog is open.
void KavMaster::MultipleFSDlg() {
    LeaveFootstepCreation(*this);
    ShowToolbarCheck(PageFootstepCreation, new_footsteps_page::Toolbar, new_footsteps_page::CreateSeveral,
                     true);
    Interface* host = GetCOREInterface();
    host->ModalDialog(resourceLibrary, create_footsteps_dialog::Dialog, host->MainWindow(),
                      MultipleFootstepsDlgProc, reinterpret_cast<LPARAM>(this));
    ShowToolbarCheck(PageFootstepCreation, new_footsteps_page::Toolbar, new_footsteps_page::CreateSeveral,
                     false);
    // Runs after the dialog has closed, and checks the window anew because the page may not be
    // there.
    if (GetMotionPanel().pages[PageFootstepCreation].window) UpdateGaitControls();
}

void KavMaster::DoSetMultipleKeysDlg() {
    // This dialog is modeless, so the call returns while it is still open. The kept handle
    // prevents a second one and has to be null again before the dialog can be reopened. If
    // creation fails, the handle is null and the next call tries again.
    if (multipleKeysDialog) return;
    multipleKeysDialog =
        CreateDialogParam(resourceLibrary, multiple_keys_dialog::Dialog, GetCOREInterface()->MainWindow(),
                          SetMultipleKeysDlgProc, reinterpret_cast<LPARAM>(this));
}

// Drawing of layers.

int KavMaster::GetVisibleBefore() {
    return layerDisplay.visibleBefore;
}

void KavMaster::SetVisibleBefore(int count) {
    layerDisplay.visibleBefore = count;
    AskPanelRefresh();
}

int KavMaster::GetVisibleAfter() {
    return layerDisplay.visibleAfter;
}

void KavMaster::SetVisibleAfter(int count) {
    layerDisplay.visibleAfter = count;
    AskPanelRefresh();
}

bool KavMaster::GetKeyHighlight() {
    return layerDisplay.keyHighlight != 0;
}

void KavMaster::SetKeyHighlight(bool on) {
    layerDisplay.keyHighlight = on;
    AskPanelRefresh();
}

// Extra tracks, and the rows of the rigs in the host's views.

bool KavMaster::GetEnableSubAnims() {
    return subAnimOptions.enableSubAnims != 0;
}

// Switches the extra tracks for the rigs of the whole scene, not just this one. Setting the value
// it already has ends at once, which spares the walk over the rigs.
void KavMaster::SetEnableSubAnims(bool on) {
    if (on == GetEnableSubAnims()) return;
    subAnimOptions.enableSubAnims = on;
    UpdateWorkbenchButtons();
    // A rig counts only when it is finished, has a record and has extra tracks. The order matters,
    // as HasExtraTracks is asked last and only for rigs with a record.
    const auto isTracked = [](KavMaster* rig) {
        return !rig->life.beingCreated && rig->records.record && HasExtraTracks(*rig);
    };
    const std::vector<KavMaster*> rigs = CollectSceneRigs();
    // The panel shows the option itself, so it is refreshed even if no rig has extra tracks.
    AskPanelRefresh();
    if (std::none_of(rigs.begin(), rigs.end(), isTracked)) return;  // nothing looks different
    // Once one rig is tracked, the controllers of all rigs are notified, but only tracked rigs
    // have their tracks shown or hidden. With three rigs and one tracked, that makes one switch
    // and three notifications.
    for (KavMaster* rig : rigs) {
        if (isTracked(rig)) ShowExtraTracks(*rig, on);  // others keep their poses, also those without keys
        NotifyAllControllersChanged(*rig);
    }
    RebuildAllRigCurves();
}

bool KavMaster::GetManipSubAnims() {
    return subAnimOptions.manipSubAnims != 0;
}

void KavMaster::SetManipSubAnims(bool on) {
    // Set before the loop, so that whatever the notifications set off already reads the new value.
    subAnimOptions.manipSubAnims = on;
    const bool isMotionShown = GetCOREInterface()->MotionShown() == 1;
    for (KavMaster* rig : CollectSceneRigs()) {
        NotifyAllControllersChanged(*rig);
        for (KavSlaveControl* control : CollectRigPartControllers(*rig)) {
            if (!control->subAnims) continue;
            // With the motion panel showing, each part's extra tracks are opened for editing
            // again. Otherwise their editing is ended.
            if (isMotionShown)
                control->subAnims->ReopenTrackEditing();
            else
                control->subAnims->EndEditTracks(this, GetMotionPanel().panelInterface, 0, nullptr);
        }
    }
}

bool KavMaster::GetShowAllTracksInTV() {
    return subAnimOptions.showAllTracksInTV != 0;
}

void KavMaster::SetShowAllTracksInTV(bool on) {
    subAnimOptions.showAllTracksInTV = on;
    // The rows of all rigs depend on this option, so each rig's controllers have to report a
    // change.
    for (KavMaster* rig : CollectSceneRigs()) NotifyAllControllersChanged(*rig);
}

bool KavMaster::GetShowKavelInTrackBar() {
    return subAnimOptions.showKavelInTrackBar != 0;
}

void KavMaster::SetShowKavelInTrackBar(bool on) {
    subAnimOptions.showKavelInTrackBar = on;
    // Hands the bar the state it already has. The state stays the same, and the call serves to
    // make the bar take up the new option. The host may have no track bar.
    if (TrackBarInterface* bar = GetCOREInterface()->TrackBar()) bar->SetState(bar->State());
}

bool KavMaster::GetLockCom() {
    return comTrackSelection.lock != 0;
}

}  // namespace kavel
