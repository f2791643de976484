// The rig whose hands and feet others follow.
#include <memory>

#include "kavel/copypaste/layers_page.h"
#include "kavel/copypaste/resources.h"
#include "kavel/copypaste/retarget_reference.h"
#include "kavel/copypaste/retargeting.h"
#include "kavel/engine/editing/former_figure.h"
#include "kavel/engine/editing/free_form.h"
#include "kavel/engine/editing/other_figure.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/kept_posture.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/engine/structure/part_copies.h"
#include "kavel/engine/structure/part_keys.h"
#include "kavel/engine/structure/rotation_mode.h"
#include "kavel/engine/structure/skeleton_structure.h"
#include "kavel/files/motions/motion_saving.h"
#include "kavel/keytools/followed_node_picks.h"
#include "kavel/keytools/motion_baking.h"
#include "kavel/keytools/motion_placement.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/keying/keyable_parts.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/edit/command_modes.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"
#include "platform/host/views/view_exp.h"

namespace kavel {
namespace {

bool IsValidRetargetReference(KavMaster& rig, INode* node);

class RefKavCMode : public FollowedNodePick {
  public:
    using FollowedNodePick::FollowedNodePick;
    bool Filter(INode* node) override {
        return node && Master() && IsValidRetargetReference(*Master(), node);
    }
    using FollowedNodePick::Filter;

  protected:
    bool Choose(KavMaster& master, INode* node) override {
        theHold.Begin();
        SetRetargetReference(master, node);
        AcceptUndo(text::PickReferenceRigUndo);
        return true;
    }
    void ShowButton(bool checked) const override { ShowReferencePick(checked); }
    int Prompt() const override { return text::ClickReferenceRig; }
};

bool IsValidRetargetReference(KavMaster& rig, INode* node) {
    const KavMaster* reference = GetNodeMaster(node);
    return !node || (reference && reference != &rig);
}

}  // namespace

void StartReferencePick(KavMaster& master) {
    StartNodePick(std::make_unique<RefKavCMode>(master));
}

int SetRetargetReference(KavMaster& rig, INode* node) {
    if (!rig.records.record || !IsValidRetargetReference(rig, node) || IsOwnMotionHidden(rig) ||
        HasNoKeysToRetarget(rig, GetNodeMaster(node)))
        return 0;
    if (node && node->DependsOn(&rig)) {
        ShowResourceMessage(text::CantBeFollowed, AS_INFORMATION);
        return 0;
    }
    SaveUndo(rig, 0);
    rig.ReplaceReference(2, node);
    SkeletonRecord* reference =
        rig.retarget.retargetMaster ? rig.retarget.retargetMaster->records.record : nullptr;
    rig.retarget.retargetMode = reference ? RetargetToReference : RetargetToLayerBelow;
    if (reference) {
        rig.retarget.retargetOption = 0;
        if (!rig.records.record->layerBelow) AdoptReferenceAnimation(rig, *rig.retarget.retargetMaster);
        for (int limb : kLimbs) {
            const bool isArm = IsArmGroupPartId(limb);
            if ((!isArm || reference->armCount) && !HoldsInAnyLayer(*reference, limb))
                SetLimbRetargetFlag(rig, *GetLimbRecordOfPart(*rig.records.record, limb), true);
        }
        RetargetLimbs(rig, *reference);
    }
    TellRigChanged(rig, RigChange::Motion);
    GetCOREInterface()->Redraw(GetCOREInterface()->GetTime());
    return 1;
}

// The hips come to the height that the own legs carry; the path stays, so that the feet find what they stood
// on.
static void AdoptAnimation(KavMaster& rig, const SkeletonRecord& reference) {
    SkeletonRecord& record = *rig.records.record;
    CopySkeletonRecord(record, reference);
    CopyXtraTracks(record, reference);
    for (int limb : kLimbs) LetGoOfOthersObject(rig, *GetLimbRecordOfPart(reference, limb), limb);
    record.freeForm = reference.freeForm;
    if (!reference.freeForm) PoseWithoutFootsteps(record);
    record.freeForm = record.footsteps.allFreeForm = 1;
    HangPropsOnParents(record);
    FitChainKeys(record);
    ResizeAllTracksToStructure(record);
    kavel::SyncLinkTrackCounts(record);
    record.footsteps.refHeight = reference.footsteps.refHeight;
    const FormerFigure former(reference);
    if (HasFigureChanged(record, former)) RefitAnimationToFigure(record, former, false, false);
    MakeRotationsContinuous(record);
    record.footsteps.Clear();  // a scene would put the rig back onto them
}

static void AdoptShownAnimation(KavMaster& rig, KavMaster& reference) {
    SkeletonRecord& shown = *reference.records.record;
    if (!shown.layerBelow) return AdoptAnimation(rig, shown);
    // A layer alone holds only what it adds.
    SkeletonRecord sum(true, shown.scaledDisplay != 0);
    const ShownPose ofReference(reference);
    const KeptPosture kept(shown);
    const Interval range = GetMotionRange(reference);
    if (BakeMotionSourceToKeys(shown, reference, sum, range.Start(), range.End(), {.keyEveryFrame = true}))
        AdoptAnimation(rig, sum);
}

// Feet of another length stand where the other's did, on legs that are bent otherwise than these: their keys
// know both, and a motion file tells by it whether a foot still holds its place.
static void BendHeldLegs(SkeletonRecord& record) {
    const SolvedLegs legs(record);
    for (LimbRecord& leg : record.legs) {
        if (HasLimbIKObjectMatrix(leg)) continue;
        for (std::size_t k = 0; k < leg.keys.records.size(); ++k) {
            if (!HoldsPlace(leg.keys.records[k])) continue;
            EvaluatePosture(record, leg.keys.track->keys[k].time);
            RunForwardKinematics(record, false);
            LimbKeyRecord key = leg.keys.records[k];
            key.endPosition = leg.current.endPosition;
            key.ikTarget = leg.baseWorld * key.endPosition;
            leg.current = key;
            SolveLimbIK(leg);
            leg.keys.records.Edit(k) = leg.current;
        }
        leg.keys.EnforceQuatContinuity();
        leg.keys.EnforceLinkQuatContinuity();
    }
}

void AdoptReferenceAnimation(KavMaster& rig, KavMaster& reference) {
    TakeAllExtraTracksOff(rig, rig.evaluation.evalTime);  // parts without keys stay as they are now
    AdoptShownAnimation(rig, reference);
    // Hands and feet go to their places in the scene: so does the body.
    if (const auto wayAt = FindWayFromReference(rig))
        MoveKeys(*rig.records.record, wayAt, rig.evaluation.evalTime);
    BendHeldLegs(*rig.records.record);
}

}  // namespace kavel
