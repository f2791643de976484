// The end of a drag. Its steps only changed the posture, the key times and what is noted for this moment; now
// keys are checked, what depends on them follows, and the moved parts get their keys.
#include <cmath>
#include <memory>
#include <set>
#include <utility>

#include "kavel/engine/editing/changed_keys.h"
#include "kavel/engine/editing/footstep_changes.h"
#include "kavel/engine/keying/prop_hand_switches.h"
#include "kavel/engine/keying/standing_feet.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/kept_posture.h"
#include "kavel/engine/structure/limb_key_upkeep.h"
#include "kavel/engine/structure/own_figure.h"
#include "kavel/engine/structure/part_keys.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/keying/chosen_com_tracks.h"
#include "kavel/plugin/keying/key_checks.h"
#include "kavel/plugin/keying/link_track_regrouping.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/master/notification_state.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/transforms/drag_keying.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/transforms/held_keys.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/edit/animate.h"

namespace kavel {
namespace {

int Now() {
    return GetCOREInterface()->GetTime();
}

void Evaluate(KavMaster& master) {
    SkeletonRecord& record = *master.records.record;
    if (record.figureMode) return;  // the posture is the figure
    if (IsDrivenByMotionFlow(master))
        master.sources.moflow->EvaluateScriptAtTime(record, Now());
    else
        EvaluatePostureWithSubAnims(record, master, Now());
}

void TellMotionChanged(KavMaster& master, int t) {
    TellRigChanged(master, RigChange::Motion);
    GetCOREInterface()->Redraw(t);
}

// ---- Keys that were dragged in the track view.

// What the new times ask for.
struct RetimedParts {
    // Body and legs are fitted to each other and to the footsteps. Arms, for one, move nothing else.
    bool moveFootsteps = false;
    bool clonesPlaced = false;
    std::set<LimbRecord*> limbs;
};

// In footstep mode the motion lasts as long as the footsteps.
bool AreKeyTimesValid(SkeletonRecord& record, KeyTrack& track) {
    int start = 0, end = 0, badKey = 0;
    record.footsteps.GetTimeRange(&start, &end);
    const bool isFree = record.freeForm;
    if (!isFree && !track.AreKeysInRange(start, end, true)) return false;
    if (!track.CheckKeyOrder(&badKey, !isFree, true)) return false;
    if (track.separateTracks) track.linkTimesChanged = 1;
    return true;
}

bool HasChangedKeys(KavMaster& master) {
    bool any = false;
    ForEachLink(master, [&](int part, int link) {
        const KavSlaveControl* control = GetTrackControl(master, part, link);
        any |= control && (control->timesEdited || control->valuesEdited);
    });
    return any;
}

// False when some keys can't stay where they were dragged to.
bool CollectRetimedParts(KavMaster& master, RetimedParts& retimed) {
    SkeletonRecord& record = *master.records.record;
    bool allValid = true;
    ForEachLink(master, [&](int part, int link) {
        KavSlaveControl* control = GetTrackControl(master, part, link);
        if (!allValid || !control || !(control->timesEdited || control->valuesEdited)) return;
        if (LimbRecord* limb = GetLimbRecordOfPart(record, part); limb && control->timesEdited)
            retimed.limbs.insert(limb);
        control->timesEdited = control->valuesEdited = 0;
        KeyTrack* track = GetPartKeyTrack(record, part);
        if (!track) return;
        retimed.moveFootsteps |= DoKeysMoveBody(part) || IsLegGroupPartId(part);
        if (control->clonePending) {
            control->PlaceClonedKeys();
            retimed.clonesPlaced = true;
        } else if (track->clonePending) {
            return;
        }
        allValid = AreKeyTimesValid(record, *track);
    });
    return allValid;
}

void RekeyProps(SkeletonRecord& record, int draggedPart) {
    const bool isArm = draggedPart == part::LeftArm || draggedPart == part::RightArm;
    for (int i = 0; i < 3; ++i) {
        const int prop = part::Prop1 + i;
        if (record.propExists[i] && (isArm || draggedPart == prop))
            RekeyPropKeysWithPreviousParents(record, record.props[i].keys, prop);
    }
}

void ClearRetimedMarks(KavMaster& master) {
    ForEachLink(master, [&](int part, int link) {
        if (KavSlaveControl* control = GetTrackControl(master, part, link)) control->ForgetRetimedKeys();
    });
}

// Keys that can't be there go back.
void SettleRetimedKeys(KavMaster& master, int part) {
    SkeletonRecord& record = *master.records.record;
    if (HasSelectedFootsteps(record)) {
        ShowResourceMessage(text::KeysOrFootsteps, AS_INFORMATION);
        return;
    }
    RetimedParts retimed;
    if (!CollectRetimedParts(master, retimed)) {
        ShowKeyEditRefused(master);
        RestoreSavedRecord(master, retimed.clonesPlaced);
        return;
    }
    RegroupLinkTrackKeys(master, false);  // footsteps follow the keys of whole legs
    if (retimed.clonesPlaced) MakeRotationsContinuous(record);
    if (!record.freeForm)
        retimed.moveFootsteps ? FollowRetimedKeys(record, part, GetMocapImport()) : NoteKeyTimes(record);
    if (record.layerBelow) return;
    for (LimbRecord* limb : retimed.limbs) FollowFormerPivots(record, *limb);
    if (retimed.moveFootsteps) Evaluate(master);
    UpdateAllIKObjectKeys(master);
    RekeyProps(record, part);
}

// ---- The rest.

// The links that this drag moved become those of the drag before.
void AgeLinkStates(KavMaster& master) {
    constexpr int UNTOUCHED = 0, MOVED_BEFORE = 1, MOVED_NOW = 2;
    for (int part = -1; NextPartId(*master.records.record, part);) {
        for (int link = 0, links = CountAllLinks(master, part); link < links; ++link) {
            const bool isMoved = GetLinkState(master, part, link) == MOVED_NOW;
            SetLinkState(master, part, link, isMoved ? MOVED_BEFORE : UNTOUCHED);
        }
    }
}

// The selected parts, with the tracks along which the body was moved. The host's axes choose one of them, but
// a move that is typed in takes no notice of these. Tracks that are locked are the user's own choice.
KeyCommand KeysOfDrag(const KavMaster& master, int part, bool isMoved) {
    KeyCommand keys;
    const PartTransformRecord& last = master.edits.lastMove;
    if (!isMoved || comTrackSelection.lock || !IsBodyTrackPartId(part) ||
        last.command != PartTransformRecord::MOVE)
        return keys;
    const Point3 way = GetMoveInRig(master, last);
    const float least = 1e-3f * Length(way);  // a parent's turn leaves a little of the other axes
    if (std::hypot(way.x, way.y) > least) keys.others.push_back(part::Horizontal);
    if (std::abs(way.z) > least) keys.others.push_back(part::Vertical);
    return keys;
}

void RefitBodyKeys(KavMaster& master) {
    SkeletonRecord& record = *master.records.record;
    if (!record.freeForm) {
        const OnOwnFigure own(record);
        FollowBodyKeys(record);
    }
    UpdateAllIKObjectKeys(master);
    Evaluate(master);
    TellMotionChanged(master, Now());
}

}  // namespace

void HearOfDrag(KavMaster& rig, int message) {
    if (message != MESSAGE_MOUSE_EDIT_BEGINS && message != MESSAGE_MOUSE_EDIT_ENDS) return;
    rig.edits.dragActive = message == MESSAGE_MOUSE_EDIT_BEGINS;
    rig.edits.feetBefore = nullptr;  // a cancelled drag has set no keys
}

void KeepFeetOfDrag(KavMaster& rig, int t) {
    if (rig.edits.feetBefore) return;
    const KeptPosture posed(*rig.records.record);
    rig.edits.feetBefore = std::make_shared<const StandingFeet>(*rig.records.record, t);
}

void KeyMovedPart(KavMaster& rig, int part, int t) {
    if (!rig.records.record) return;
    rig.edits.handRotated[0] = rig.edits.handRotated[1] = 0;
    notificationState.mouseCycleStarted = 0;
    if (std::exchange(rig.edits.justCloned, 0)) {
        rig.edits.moveRecorded = rig.edits.linksSynced = rig.edits.editedDuringDrag = 0;
        if (HasExtraTracks(rig)) {  // from now on these are added
            LetHeldKeysWait(rig);
            ForgetPose(rig);
        }
    }
    ClearKeyTrackCopiedFlags(rig);

    if (std::exchange(rig.edits.linksSynced, 0)) {
        for (int& mapped : rig.edits.keysMapped) mapped = 0;
        const bool isRefused = HasSelectedFootsteps(*rig.records.record) && !HasChangedKeys(rig);
        SettleRetimedKeys(rig, part);
        ClearRetimedMarks(rig);
        if (!isRefused) TellMotionChanged(rig, t);
    }
    const bool isMoved = std::exchange(rig.edits.moveRecorded, 0);
    if (isMoved) AgeLinkStates(rig);
    if (std::exchange(rig.edits.comRefitPending, 0)) RefitBodyKeys(rig);
    const bool isPosed = std::exchange(rig.edits.editedDuringDrag, 0) && !rig.records.record->figureMode;
    const bool isKeyed = isPosed && Animating() && !modeSwitches.moveAllMode;
    if (isKeyed) {
        MakeRotationsContinuous(*rig.records.record);
        Evaluate(rig);
        if (!SetPartKeyNow(rig, KeysOfDrag(rig, part, isMoved))) RestoreSavedRecord(rig, false);
    }
    if (rig.records.record->layerBelow && !isKeyed) return;
    rig.records.record->evaluatedAtTime = 0;
    if (isKeyed) ForgetPose(rig);  // the keys say it now, also where props are that change hands
}

}  // namespace kavel
