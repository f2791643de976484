/*
 * Spreads the news of a changed rig to whatever shows or follows it. TellRigChanged drops the held
 * pose and goes on to TellPosedRigChanged, which marks the mixer and the flow, brings dependent IK
 * keys and clips up to date, and only then tells the controllers and finally the listeners. The
 * listener list and the change counter are shared by all rigs. The remaining functions tell of
 * single nodes, switch free form on and off, or finish pending controller edits.
 */
#include "kavel/plugin/master/change_notification.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

#include "kavel/curves/curve_handler.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/footprint_control.h"
#include "kavel/mixer/mixer.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/rig_extra_tracks.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/notification_state.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/held_keys.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

void TellFootstepTrackChanged(KavMaster& master) {
    TellChanged(GetNodeControl(master, part::Footprints, 0));
    if (INode* node = master.GetNode(part::Footprints, 0)) {
        node->NotifyDependents(Interval::AllTime(), PART_NONE, MESSAGE_NAME_CHANGED);
    }
}

// Grows by one for each change told of a rig with a record, so two differing readings show that
// something changed in between.
unsigned toldChanges = 0;

// The list is built at the first call, so a listener can be registered even while other files'
// static objects are still being initialised.
std::vector<RigListener>& Listeners() {
    static std::vector<RigListener> listeners;
    return listeners;
}

}  // namespace

void TellRigChanged(KavMaster& rig, RigChange change) {
    ForgetPose(rig);
    rig.evaluation.presentPose.reset();
    if (rig.records.record) KeyPartsWithExtraTracks(rig);
    TellPosedRigChanged(rig, change);
}

void TellPosedRigChanged(KavMaster& rig, RigChange change) {
    if (!rig.records.record) return;
    ++toldChanges;
    // What no track of its mix and no clip of its flow drives follows the rig's own motion.
    rig.sources.mixer->dirty = 1;
    rig.sources.moflow->ForgetOwnStart();
    // Who hears of it may ask for other times. At these there may be an edit in hand, which goes on from the
    // pose.
    std::optional<ShownPose> shown;
    // Filled only if the rig's evalTime is the host's current time. It lasts until the function
    // returns, and so through the listeners' calls as well.
    if (rig.evaluation.evalTime == GetCOREInterface()->GetTime()) shown.emplace(rig);
    UpdateDependentIKObjectKeys(rig);
    LetClipsFollow(rig);
    if (change == RigChange::Structure) NotifyControllersStructureChanged(rig);
    NotifyAllControllersChanged(rig);
    TellChanged(GetNodeControl(rig, part::Footprints, 0));
    // The loop goes by index and asks for the size each time, because a listener may register
    // another one. That can move the vector's storage, which would invalidate an iterator; the
    // newcomer is called in the same round.
    for (size_t i = 0; i < Listeners().size(); ++i) Listeners()[i](rig, change);
}

unsigned CountToldChanges() {
    return toldChanges;
}

void ListenToRigs(RigListener listener) {
    std::vector<RigListener>& listeners = Listeners();
    // Registering the same function twice has no effect, so callers needn't remember whether they
    // did.
    if (std::find(listeners.begin(), listeners.end(), listener) == listeners.end())
        listeners.push_back(listener);
}

int KavMaster::NotifyDependents(Interval changed, unsigned part, int message, unsigned classes,
                                bool propagate, ReferenceTarget* about) {
    // Notifications can nest. The inner one finds 1 and puts 1 back, so the flag falls to 0 only
    // when the outermost one returns.
    const int former = std::exchange(notificationState.notifying, 1);
    const int result = ReferenceTarget::NotifyDependents(changed, part, message, classes, propagate, about);
    notificationState.notifying = former;
    return result;
}

void RedrawNow() {
    GetCOREInterface()->Redraw(GetCOREInterface()->GetTime());
}

void TellCentreOfMassChanged(KavMaster& master) {
    TellChanged(GetNodeControl(master, part::Horizontal, 0));
}

void TellMotionSourceChanged(KavMaster& master) {
    // Set before the change is told, so that listeners already find the box marked as stale.
    master.footsteps.footstepBoxStale = 1;
    TellRigChanged(master, RigChange::Motion);
}

void NotifyAllControllersChanged(KavMaster& rig) {
    for (int track : {part::Horizontal, part::Vertical, part::Turn})
        TellChanged(GetTrackControl(rig, track, 0));
    ForEachLink(rig, [&rig](int part, int link) {
        // Body tracks were told through their track controls above and are left out here, so that
        // they don't hear of it a second time.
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

// A rig that gets its first key without footsteps.
void EnterFreeForm(KavMaster& rig) {
    if (!rig.records.record) return;
    // The two flags are set together here and cleared together in LeaveFreeFormWithoutKeys.
    rig.records.record->freeForm = rig.records.record->footsteps.allFreeForm = 1;
    if (auto* control = static_cast<FootprintControl*>(GetNodeControl(rig, part::Footprints, 0)))
        control->CloseParamsDialog();
    TellFootstepTrackChanged(rig);
}

void LeaveFreeFormWithoutKeys(KavMaster& rig) {
    SkeletonRecord* record = rig.records.record;
    // Only the bottom layer can leave free form.
    if (!record || !record->freeForm || record->layerBelow) return;
    for (int part = -1; NextPartId(*record, part);) {
        // Keys of digits, head and footprints don't hold a rig in free form. The first key found
        // on another part ends the attempt before anything is altered.
        if (IsDigitPartId(part) || part == part::Head || part == part::Footprints) continue;
        const KeyTrack* track = GetPartKeyTrack(*record, part);
        if (track && track->GetNumKeys() > 0) return;
    }
    // The higher index goes first, so that closing its gap can't shift the one still to go.
    for (int step : {1, 0}) record->footsteps.DeleteStep(step);
    ClearAllKeyLists(*record);
    record->motionEndFrame = -1;
    record->freeForm = record->footsteps.allFreeForm = 0;
    TellFootstepTrackChanged(rig);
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
        // Controls without edited times or a pending curve edit are passed over, as there is
        // nothing to complete.
        if (control->timesEdited || control->curveHandler->HasPendingEdit())
            control->MouseCycleCompleted(now);
    });
}

}  // namespace kavel
