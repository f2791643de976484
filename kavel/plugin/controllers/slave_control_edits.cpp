// What the user does to a node, and what happens to the nodes and tracks that it follows.
#include <utility>
#include <vector>

#include "kavel/curves/curve_handler.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/sub_anim_options.h"
#include "kavel/plugin/extra_tracks/sub_anims.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/notification_state.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/transforms/carriers.h"
#include "kavel/plugin/transforms/drag_keying.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/held_keys.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/transforms/transform_setting.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/panel_editing.h"
#include "kavel/ui/pivot_selection.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"

namespace kavel {

void KavSlaveControl::SetValue(int t, void* value, int commit, int method) {
    if (!master || !value) return;
    SetPartValue(*master, part, link, t, *static_cast<PartTransformRecord*>(value), commit, method, this);
    if (master->edits.batchOpen) return;
    // The extra tracks know of this edit, and keep what they have.
    const int wasNotifying = std::exchange(notificationState.notifying, 1);
    NotifyDependents(Interval::AllTime(), PART_VALUE, MESSAGE_CHANGED);
    notificationState.notifying = wasNotifying;
}

void KavSlaveControl::MouseCycleStarted(int t) {
    if (!master) return;
    master->MouseCycleStarted(t);
    const SkeletonRecord* record = master->records.record;
    const bool isHand = IsLimbPartId(part) && IsArmGroupPartId(part) && link == kHandLink;
    if (!record || !record->foreFeet || !isHand) return;
    // Fingers that stand on the ground stay there when the hand turns.
    const int fingers = part | 2, perFinger = GetLinkCount(*record, fingers);
    Matrix3(&saved)[5] = master->edits.foreFootSaved[part == part::RightArm];
    for (int finger = 0; finger < GetDigitCount(*record, fingers); ++finger)
        GetLinkTransform(*record, fingers, finger * perFinger, saved[finger]);
}

void KavSlaveControl::MouseCycleCompleted(int t) {
    // Values that were dragged on the curve become keys first: footsteps follow these, and then the curves
    // again.
    const bool writesValues = curveHandler->HasPendingEdit() && !timesEdited;
    if (writesValues) curveHandler->MouseCycleCompleted(t);
    if (!master) return curveHandler->MouseCycleCompleted(t);
    std::vector<TVCurveHandler*> retimed;  // links of a limb that have keys of their own are dragged together
    ForEachLink(*master, [&](int part, int link) {
        KavSlaveControl* control = GetTrackControl(*master, part, link);
        if (control && control->timesEdited) retimed.push_back(control->curveHandler.get());
    });
    KeyMovedPart(*master, part, t);
    for (TVCurveHandler* curve : retimed) curve->MouseCycleCompleted(t);
    if (!writesValues) curveHandler->MouseCycleCompleted(t);
}

void KavSlaveControl::BeginEditParams(IObjParam* ip, unsigned flags, Animatable* previous) {
    if (!master) return;
    master->BeginEditParams(ip, flags, previous);
    if (subAnims) subAnims->BeginEditTracks(master, ip, flags, previous);
}

void KavSlaveControl::EndEditParams(IObjParam* ip, unsigned flags, Animatable* next) {
    EndPivotSelection();
    EndPanelOf(master, ip, flags, next);
    if (master && subAnims) subAnims->EndEditTracks(master, ip, flags, next);
}

void KavSlaveControl::SaveUndo(unsigned flags) {
    if (master) kavel::SaveUndo(*master, flags);
}

int KavSlaveControl::NotifyRefChanged(Interval, ReferenceTarget* target, unsigned, int message) {
    if (!master || !master->records.record) return REFERENCE_SUCCEEDED;
    if (message == MESSAGE_TARGET_DELETED && target && target == targetNode) {
        ForgetTarget();
    } else if (message == MESSAGE_CHANGED && GetNode()) {
        if (target && target == targetNode) {
            TargetMoved();
        } else if (target == subAnims && subAnimOptions.enableSubAnims &&
                   master->evaluation.extraTrackEnable) {
            // The rig comes back with its own record, and keeps its pose for the way back: that may have no
            // keys.
            if (!theHold.RunningRecords()) ForgetPose(*master);
        }
    }
    return REFERENCE_SUCCEEDED;
}

// Without its IK object a limb is held by nothing, and without its target the head looks nowhere.
void KavSlaveControl::ForgetTarget() {
    kavel::SaveUndo(*master, 0);
    targetNode = nullptr;
    if (const int limb = GetIKObjectIndex(part); limb >= 0) {
        master->ik.ikObjects[limb] = nullptr;
        master->ik.ikObjectValidity[limb].SetEmpty();
        LetGoOfFollowedNode(*master, part);
    } else if (part == part::Head) {
        master->ik.headTarget = nullptr;
        LetGoOfFollowedNode(*master, part);
    }
    UpdateDependentIKObjectKeys(*master);
    ForgetPoseOfKeys(*master);
}

void KavSlaveControl::TargetMoved() {
    const int limb = GetIKObjectIndex(part);
    if (theHold.RunningRecords() || (limb < 0 && part != part::Head)) return;
    // A rig tells of its keys itself, but neither of a pose without any nor of its figure.
    if (!GetNodeMaster(targetNode)) {
        kavel::SaveUndo(*master, 0);
        if (limb >= 0) LetKeysFollow(*targetNode);
    }
    // Where no clip plays, the own motion begins, which holds on to the target.
    if (IsMotionFromClips(*master)) PlayClipsAnew(*master);
}

}  // namespace kavel
