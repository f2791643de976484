#include "kavel/copypaste/retargeting.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <set>
#include <vector>

#include "kavel/copypaste/layers_page.h"
#include "kavel/copypaste/resources.h"
#include "kavel/copypaste/retarget_reference.h"
#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/keys/key_record_operations.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_evaluation.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/posture_arithmetic.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/kept_posture.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/engine/structure/own_figure.h"
#include "kavel/keytools/motion_baking.h"
#include "kavel/keytools/motion_placement.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/keying/limb_key_reset.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/edit/hold.h"

namespace kavel {
namespace {

int& StateOf(KavMaster& master, int limb) {
    return master.retarget.limbRetargetState[IsLegGroupPartId(limb)][IsNotRightSidePartId(limb)];
}

bool IsKeyedOnLayer(const SkeletonRecord& record, int part) {
    return record.layerBelow && !GetLimbRecordOfPart(record, part)->keys.records.empty();
}

// A flag tells how the keys of its layer are read. It changes only where new ones are made.
void SetFlags(KavMaster& master, SkeletonRecord& record, bool on) {
    for (int part : kLimbs) {
        const bool isMarked = on && StateOf(master, part),
                   isRekeyed = isMarked && &record == master.records.record;
        if (isRekeyed || !IsKeyedOnLayer(record, part))
            GetLimbRecordOfPart(record, part)->retargetState = isMarked;
    }
}

// Sets the keys of one limb again, from the body as it is now and the hand or foot of the source.
class LimbRetargeting {
  public:
    LimbRetargeting(KavMaster& master, SkeletonRecord& source, int part)
        : master(master),
          record(*master.records.record),
          source(source),
          part(part),
          limb(*GetLimbRecordOfPart(record, part)),
          sourceLimb(*GetLimbRecordOfPart(source, part)) {}

    void Run(RetargetProgress& progress) {
        limb.keys.Assign(FindKeysBelow().keys);
        ResizePartTrackToStructure(record, part);  // the source's leg may have a link more or less
        LetGoOfOthersObject(master, sourceLimb, part);
        if (FindReference() && !HasLimbIKObjectMatrix(limb))
            if (const auto wayAt = FindWayFromReference(master)) MoveHeldPlaces(limb, wayAt);
        for (int time : times) {
            progress.Advance();
            Rekey(time);
        }
    }

  private:
    // Whose motion the source is; null: the rig's own.
    KavMaster* FindReference() const {
        KavMaster* const reference = master.retarget.retargetMaster;
        return reference && reference->records.record == &source ? reference : nullptr;
    }

    // Those of the nearest layer that has any. Where it adds to the ones below, these move the limb, too.
    const LimbRecord& FindKeysBelow() {
        const LimbRecord* found = nullptr;
        for (SkeletonRecord* layer = &source; layer; layer = layer->layerBelow) {
            const LimbRecord& below = *GetLimbRecordOfPart(*layer, part);
            for (const Key& key : below.keys.track->keys) times.insert(key.time);
            if (below.keys.records.empty() && layer->layerBelow) continue;
            const bool isPosed = !layer->layerBelow || below.retargetState;
            if (!found) {
                found = &below;
                addsToLayers = !isPosed;
            }
            posed = &below;
            if (isPosed) break;
        }
        return *found;
    }

    void Rekey(int time) {
        UpdateIKObjectMatrices(master, time);
        if (KavMaster* const reference = FindReference())
            UpdateIKObjectMatrices(*reference, time);  // it may hold on to something, too
        EvaluatePosture(record, time);
        EvaluatePosture(source, time);
        if (addsToLayers) {
            limb.current = sourceLimb.current;
            LimbForwardKinematics(limb);
            UpdateClavicleMatrices(record);
        }
        RunForwardKinematics(record, true);
        if (!IsLegGroupPartId(part)) TakeEndOrientation(limb);

        const Point held = limb.keys.records[limb.keys.track->FindKeyAtOrBeforeTime(time)].firstPivot;
        const bool isMarked = StateOf(master, part);
        const bool isHeld = limb.current.ikSpace == kObjectSpace;
        if (isMarked && !isHeld && !master.retarget.retargetOption && !GetIKObject(master, part)) Pin(time);
        if (!isMarked && !isHeld) return;
        if (addsToLayers) HoldAsBelow();
        SetPartKeyAtTime(record, part, time, SetKeyOnly, limb.keys.track->GetAllLinkTracksMask());
        const int key = limb.keys.track->FindKeyAtOrBeforeTime(time);
        if (isHeld && !addsToLayers) limb.keys.records.Edit(key).firstPivot = held;  // it may be out of reach
        limb.keys.EnforceQuatContinuityNear(key - 2, key + 2);
        limb.keys.EnforceLinkQuatContinuityInRange(key - 2, key + 2);
    }

    // Between keys that hold it the limb stays in place, as it does where the layers only add to it.
    void HoldAsBelow() {
        const LimbKeyRecord& held = posed->current;
        LimbKeyRecord& pose = limb.current;
        pose.ikSpace = held.ikSpace;
        pose.ikBlend = held.ikBlend;
        pose.ikJoinedPivot = 0;
        CopyPivotChoice(held, pose);
    }

    // Turns the limb until the pivot of its key is where the source has it. The two rigs may stand in
    // different places.
    void Pin(int time) {
        const LimbKeyRecord& key = limb.keys.records[limb.keys.track->FindKeyAtOrBeforeTime(time)];
        RunForwardKinematics(source, true);
        Point pivot = GetPivotOf(sourceLimb, key);
        const Point inScene = source.rootMatrix * pivot;
        const Matrix toRecord = InverseRigid(record.rootMatrix);
        LimbKeyRecord& pose = limb.current;
        pivot = toRecord * inScene;
        pose.firstPivot = LimbPointToLocal(limb, record.rootMatrix, pivot);
        pose.ikSpace = kObjectSpace;
        pose.ikBlend = 1;
        pose.footstepPhase = InAir;
        SetLimbPivotFromKey(record, limb, time);
        pose.ikSpace = 0;
        pose.ikBlend = 0;
        RunForwardKinematics(record, true);
    }

    KavMaster& master;
    SkeletonRecord& record;
    SkeletonRecord& source;
    const int part;
    LimbRecord& limb;
    LimbRecord& sourceLimb;
    const LimbRecord* posed = nullptr;  // that of the layer which the others add to
    std::set<int> times;                // of the keys
    bool addsToLayers = false;          // they hold what a layer adds, not a pose
};

// The keys of a limb that a layer solved by itself then hold what the layer adds to the ones below.
void KeepWhatLayerAdds(KavMaster& master, int part) {
    SkeletonRecord& record = *master.records.record;
    LimbRecord& limb = *GetLimbRecordOfPart(record, part);
    if (!record.layerBelow || !limb.retargetState) return;
    const SharedList<Key> former = limb.keys.track->keys;
    for (const Key& key : former) {
        limb.retargetState = 1;
        EvaluatePosture(record, key.time);
        limb.retargetState = 0;
        limb.current.ikSpace = 0;
        limb.current.ikBlend = 0;
        DiffSkeletonPostures(record, *record.layerBelow, record);
        SetPartKeyAtTime(record, part, key.time, SetKeyOnly, limb.keys.track->GetAllLinkTracksMask());
    }
    limb.keys.EnforceQuatContinuity();
    limb.keys.EnforceLinkQuatContinuity();
}

}  // namespace

void LetGoOfOthersObject(KavMaster& rig, const LimbRecord& other, int part) {
    if (HasLimbIKObjectMatrix(other) && !GetIKObject(rig, part))
        ClearLimbObjectSpaceKeys(*rig.records.record, part);
}

bool IsRetargetedLimbWithIKObjectMatrix(const LimbRecord& limb) {
    return limb.retargetState && HasLimbIKObjectMatrix(limb);
}

// ---- Marked limbs.

void SetLimbRetargetFlag(KavMaster& rig, LimbRecord& limb, bool on) {
    limb.retargetState = on;
    for (int part : kLimbs) {
        if (!rig.records.record || GetLimbRecordOfPart(*rig.records.record, part) != &limb) continue;
        StateOf(rig, part) = on;
        ShowLimbRetargeted(part, on);
    }
}

void ChangeLimbRetargetState(KavMaster& rig, int limb, bool on) {
    if (!rig.records.record || !IsLimbPartId(limb) || IsMovedByMixer(rig)) return;
    SkeletonRecord& record = *rig.records.record;
    SaveUndo(rig, 0);
    LimbRecord& marked = *GetLimbRecordOfPart(record, limb);
    if (!on) KeepWhatLayerAdds(rig, limb);
    SetLimbRetargetFlag(rig, marked, on);
    if (on) {
        if (record.layerBelow) marked.keys.ClearLinkTracks(GetPartAllLinkTracksMask(record, limb));
        marked.retargetState = 0;
    }
    MarkIKObjectLimbsRetargeted(rig);
    TellRigChanged(rig, RigChange::Motion);
}

void ToggleLimbRetarget(KavMaster& rig, int limb) {
    if (!IsLimbPartId(limb)) return;
    theHold.Begin();
    ChangeLimbRetargetState(rig, limb, !StateOf(rig, limb));
    AcceptUndo(text::MarkLimbForRetargeting);
    RedrawNow();
}

void MarkIKObjectLimbsRetargeted(KavMaster& rig) {
    if (!rig.records.record || !HasOtherLayers(*rig.records.record)) return;
    for (int limb : kLimbs) {
        if (!GetIKObject(rig, limb)) continue;
        LimbRecord& follower = *GetLimbRecordOfPart(*rig.records.record, limb);
        if (follower.keys.records.empty()) follower.retargetState = 1;
        StateOf(rig, limb) = 1;
    }
}

// All layers between the base and the top, and the current one.
void ApplyRetargetFlagsToLayers(KavMaster& rig, bool on) {
    if (!rig.records.record) return;
    SkeletonRecord* layer = rig.records.record;
    SetFlags(rig, *layer, on);
    for (; layer->layerBelow; layer = layer->layerBelow) SetFlags(rig, *layer, on);
    for (; layer->layerAbove; layer = layer->layerAbove) SetFlags(rig, *layer, on);
}

// ---- Retargeting.

std::function<Matrix(int time)> FindWayFromReference(KavMaster& rig) {
    KavMaster* const reference = rig.retarget.retargetMaster;
    const auto wayAt = [follower = &rig, reference](int time) {
        const auto placeOf = [time](KavMaster* placed) {
            return Matrix3ToMatrix4SwapYZ(GetPlacementAt(*placed, time));
        };
        return InverseRigid(placeOf(follower)) * placeOf(reference);
    };
    const bool mayMove = IsCarriedByParent(rig) || IsCarriedByParent(*reference);
    if (!mayMove && MatrixNearlyEqual(wayAt(0), Matrix())) return {};
    return wayAt;
}

bool AnyLimbRetargeted(const KavMaster& rig) {
    for (const auto& pair : rig.retarget.limbRetargetState)
        if (pair[0] || pair[1]) return true;
    return false;
}

bool HasNoKeysToRetarget(const KavMaster& rig, const KavMaster* reference) {
    return IsMovedByMixer(rig) || (reference && ShowsMix(*reference) && IsMovedByMixer(*reference));
}

// What the current layer's limbs are retargeted to; null: nothing.
static SkeletonRecord* FindSource(const KavMaster& rig) {
    const KavMaster* const reference = rig.retarget.retargetMaster;
    switch (rig.retarget.retargetMode) {
        case RetargetToLayerBelow: return rig.records.record->layerBelow;
        case RetargetToReference: return reference ? reference->records.record : nullptr;
        default: return nullptr;
    }
}

bool Retarget(KavMaster& rig) {
    if (!rig.records.record) return false;
    const bool followsRig = rig.retarget.retargetMode == RetargetToReference;
    SkeletonRecord* const source = FindSource(rig);
    if (!source) return false;
    if (HasNoKeysToRetarget(rig, followsRig ? rig.retarget.retargetMaster : nullptr)) return false;
    const bool takesWholeMotion = followsRig && !rig.records.record->layerBelow;
    if (!takesWholeMotion && !AnyLimbRetargeted(rig)) return false;
    SaveUndo(rig, 0);
    if (takesWholeMotion) AdoptReferenceAnimation(rig, *rig.retarget.retargetMaster);
    ApplyRetargetFlagsToLayers(rig, true);
    RetargetLimbs(rig, *source);
    return true;
}

void RetargetLimbs(KavMaster& rig, SkeletonRecord& source) {
    SkeletonRecord& record = *rig.records.record;
    std::vector<int> limbs;
    for (int part : kRightLimbsFirst)
        if (GetLimbRecordOfPart(record, part)->retargetState &&
            (StateOf(rig, part) || !IsKeyedOnLayer(record, part)))  // a loaded motion's may be unmarked
            limbs.push_back(part);
    if (!record.armCount || !source.armCount) std::erase_if(limbs, IsArmGroupPartId);
    std::optional<ShownPose> reference;
    if (rig.retarget.retargetMaster) reference.emplace(*rig.retarget.retargetMaster);
    const KeptPosture shown(source);  // in figure mode it is the figure
    const KeptFigure shaped(record);  // and so is this one
    int keys = 0;
    for (int part : limbs) keys += int(GetLimbRecordOfPart(source, part)->keys.records.size());
    RetargetProgress progress(keys);
    for (int part : limbs) LimbRetargeting(rig, source, part).Run(progress);
    // The source's links may have no tracks of their own; a scene couldn't be read again.
    SyncLinkTrackCounts(record);
    for (int part : limbs) ResetLimbKeys(&rig, record, *GetLimbRecordOfPart(record, part), false);
    ForgetPose(rig);
    if (rig.retarget.retargetMaster) ForgetPose(*rig.retarget.retargetMaster);  // it was posed, too
}

}  // namespace kavel
