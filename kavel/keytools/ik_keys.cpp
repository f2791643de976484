// How the keys of hands and feet are held.
#include "kavel/engine/structure/kept_posture.h"
#include "kavel/keytools/ik_key_kinds.h"
#include "kavel/keytools/pages/followed_node_choice.h"
#include "kavel/keytools/pages/ik_key_controls.h"

#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/key_record_operations.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/planted_pivot.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/ik_keys.h"
#include "kavel/keytools/pages/key_info_selection.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/keying/keyable_parts.h"
#include "kavel/plugin/keying/limb_key_reset.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/keying/selected_links.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

void SetIKKeyKindOnSelection(KavMaster& rig, int kind, bool useCurrentTime, int t);
void ApplyKindTCBDefaults(KavMaster& rig, int part, int kind);

// Digits yield the limb that they belong to, and parts outside a limb group yield -1.
int LimbOf(int part) {
    int limb = 0, digits = 0;
    return GetLimbGroupParts(part, &limb, &digits) ? limb : -1;
}

// Callers must have made sure that the rig has a record, as it is dereferenced here without a
// test.
template <typename Action>
void ForEachSelectedLimb(KavMaster& rig, Action action) {
    for (int limb : GetSelectedLimbs(rig)) action(limb, *GetLimbRecordOfPart(*rig.records.record, limb));
}

struct KindDefaults {
    float tension, continuity, bias;
};

KindDefaults GetKindDefaults(int kind) {
    const IKKeyDefaults& d = ikKeyDefaults;
    if (kind == PlantedKey) return {d.PlantedTension, d.PlantedContinuity, d.PlantedBias};
    if (kind == SlidingKey) return {d.SlidingTension, d.SlidingContinuity, d.SlidingBias};
    return {d.FreeTension, d.FreeContinuity, d.FreeBias};
}

// Planted gives blend 1, object space and a joined pivot. Sliding gives the same without the join,
// and free sets all three to 0.
void TakeKind(LimbKeyRecord& pose, int kind) {
    pose.ikBlend = kind == FreeKey ? 0 : 1;
    pose.ikSpace = kind == FreeKey ? 0 : kObjectSpace;
    pose.ikJoinedPivot = kind == PlantedKey;
}

// The footstep that a foot swings to stays its own contact when the foot is put down before it.
void KeepNextFootstep(LimbRecord& limb, int time) {
    // An index at or past the end of the records means that no key follows.
    const std::size_t next = limb.keys.track->FindKeyAfterTime(time);
    if (next >= limb.keys.records.size()) return;
    LimbKeyRecord& key = limb.keys.records.Edit(next);
    if (key.footstepPhase == TouchDown) key.ikJoinedPivot = 0;
}

// A foot that stands longer has to come to its next key from further back. The gait doesn't kick it there in
// a few frames: it swings on without that key.
void LeaveTimeToSwing(LimbRecord& leg, int key) {
    // The limits work in units of kGaitFrame: a key more than five of them away is left alone,
    // however far the leg has to go.
    constexpr int kSoon = 5 * kGaitFrame;
    constexpr double kFastest = 0.25;  // leg lengths in a thirtieth of a second
    LimbKeyList& keys = leg.keys;
    // Only a leg that is in the air now and was held by the key before is concerned. The first key
    // has none before it.
    if (key == 0 || !IsHeld(keys.records[key - 1]) || leg.current.footstepPhase != InAir) return;
    const Point stands = keys.records[key - 1].ikTarget;
    // Deleting moves the following key into place key + 1, so the index stays the same. Each round
    // either shortens the list or returns.
    while (key + 1 < int(keys.records.size())) {
        const LimbKeyRecord& next = keys.records[key + 1];
        const int time = keys.track->keys[key + 1].time - keys.track->keys[key].time;
        const bool isPosed = keys.track->keys[key + 1].posedBy == PosedBy::Animator;
        // The first key that the animator posed, that is out of the air phase, that is held or
        // that comes late enough ends the search, and later ones stay untouched.
        if (isPosed || next.footstepPhase != InAir || IsHeld(next) || time > kSoon) return;
        // With a leg length of 40 and a gap of 2 gait frames the leg may cover 0.25 * 40 * 2 = 20.
        // A key 15 away stays and ends the loop, one 30 away is deleted.
        if (Distance(next.ikTarget, stands) <= kFastest * leg.totalLength * time / kGaitFrame) return;
        keys.DeleteKey(key + 1);
    }
}

// A key that begins to hold a hand or foot takes no other one along, which held it elsewhere.
void KeepNextHold(const SkeletonRecord& record, LimbRecord& limb, int key) {
    // Compares the stored key, which must still have its old hold, with limb.current, which must
    // already have the new one. Call it between those two changes, or the beginning of a hold goes
    // unnoticed.
    const int next = key + 1;
    if (next >= int(limb.keys.records.size()) || IsHeld(limb.keys.records[key]) || !IsHeld(limb.current))
        return;
    const LimbKeyRecord& held = limb.keys.records[next];
    // The join is dropped only where the limb now is somewhere else than the next key holds it. If
    // the places agree, the two keys may share the pivot.
    if (IsHeld(held) && held.ikJoinedPivot && !IsWhereKeyHoldsIt(record, limb, held))
        limb.keys.records.Edit(next).ikJoinedPivot = 0;
}

// On footsteps a foot that is put down in the air needs a pivot, and one that is let go is in the air.
void FollowFootstepPhase(SkeletonRecord& record, LimbRecord& limb, LimbKeyRecord& key, int kind, int time) {
    const bool isInAir = limb.current.footstepPhase == InAir;
    if (kind == FreeKey && !isInAir) {
        // Key and current posture take the phase together, so that a later keying from
        // limb.current agrees with the stored key.
        key.footstepPhase = limb.current.footstepPhase = InAir;
    } else if (kind != FreeKey && isInAir) {
        // The next touch-down is released from the join before this foot gets its pivot. The pivot
        // must be chosen before it is copied to the key and computed for this time.
        KeepNextFootstep(limb, time);
        ChoosePlantedPivot(record, limb);
        CopyPivotChoice(limb.current, key);  // by which it goes on from the key before
        ComputeLimbPivotAtTime(record, limb, time);
    }
}

// From the posture that the rig's record has.
void SetKindAt(KavMaster& rig, int t, int kind, int part, int link) {
    // The range test relies on the three kinds having consecutive numbers, with PlantedKey lowest
    // and FreeKey highest.
    if (!rig.records.record || LimbOf(part) < 0 || kind < PlantedKey || kind > FreeKey) return;
    SkeletonRecord& record = *rig.records.record;
    if (record.layerBelow) kind = FreeKey;  // a layer turns the limb that the base layer holds
    KeyTrack* track = GetPartKeyTrack(record, part);
    if (!track) return;
    LimbRecord& limb = *GetLimbRecordOfPart(record, part);
    if (!MayKeyPart(rig, part, t, true)) return;
    UpdateIKObjectMatrixForPart(rig, part, t);

    const RigEdit step(rig, text::SetKeyUndo);
    // A missing key is first made by the ordinary keying, which finds the wanted kind in
    // newKeyKindSet and newKeyIsIK. The flag is cleared before the check for refusal, so that it
    // can't leak into the next new key.
    if (!track->HasKeyAtTime(t)) {
        limb.newKeyKindSet = 1;
        limb.newKeyIsIK = kind != FreeKey;
        if (kind == FreeKey) TakeKind(limb.current, kind);  // a held one would take the keys behind it along
        SetPartKey(rig, t, {part, link});
        limb.newKeyKindSet = 0;
        if (!track->HasKeyAtTime(t)) return;  // it was refused
        PoseRigAt(rig, t);                    // with its extra tracks, which were taken off for the key
    }
    // ApplyKindTCBDefaults finds its key through keyInfoSelection.currentKey, so that points at
    // this key for a while and gets its former value back below.
    const int formerKey = keyInfoSelection.currentKey;
    const int i = keyInfoSelection.currentKey = track->FindKeyAtOrBeforeTime(t);
    // This removes only keys behind i, so the index stays valid. It comes before the reference to
    // the key is taken, as deleting changes the list that holds it.
    if (kind == PlantedKey && !record.freeForm && IsLegGroupPartId(part)) LeaveTimeToSwing(limb, i);
    LimbKeyRecord& key = limb.keys.records.Edit(i);
    TakeKind(limb.current, kind);
    // Stands after limb.current took the kind and before the key does, because KeepNextHold
    // compares the two.
    KeepNextHold(record, limb, i);
    key.ikBlend = limb.current.ikBlend;
    key.ikAnkleTension = limb.current.ikAnkleTension;
    key.ikJoinedPivot = limb.current.ikJoinedPivot;  // a sliding foot doesn't go back to the last footstep
    if (!record.freeForm) FollowFootstepPhase(record, limb, key, kind, t);
    if (ikKeyDefaults.UseTcbIkDefaults) ApplyKindTCBDefaults(rig, part, kind);
    KeyPartsAt(rig, t, part, link);
    // The anchor has come here, and leaves the key so.
    if (limb.heldTime == t)
        limb.keyedWhileHeld = GetKeyUnderAnchor(limb.keys.records[track->FindKeyAtOrBeforeTime(t)]);
    keyInfoSelection.currentKey = formerKey;
    GetCOREInterface()->Redraw(GetCOREInterface()->GetTime());
    RefreshIKKeyControls(rig);
}

// A null node stands for the whole selection. A given node must belong to this rig and lie in a
// limb group, otherwise nothing is keyed.
void SetKindOfNode(KavMaster& rig, int t, INode* node, int kind) {
    if (IsMovedByMixer(rig)) return;
    if (!node) return SetIKKeyKindOnSelection(rig, kind, false, t);
    int part = 0, link = 0;
    if (GetNodePartLink(rig, node, part, link) && LimbOf(part) >= 0)
        SetIKKeyKindAtTime(rig, t, kind, part, link);
}

void SetIKKeyKindOnSelection(KavMaster& rig, int kind, bool useCurrentTime, int t) {
    // With useCurrentTime the t that was passed in is ignored, which is why KeySelectionAs can
    // pass 0.
    if (useCurrentTime) t = GetCOREInterface()->GetTime();
    if (!MaySetKeys(rig, t)) return;
    SkeletonRecord& record = *rig.records.record;
    PoseRigAt(rig, t);
    {
        const RigEdit step(rig, text::SetKeyUndo);
        ForEachSelectedLimb(rig, [&](int part, LimbRecord& limb) {
            // Both values are read while shown still exists and written back after it has restored
            // the posture. Otherwise what SetKindAt did to them would be lost with the rest.
            int freeForm = 0, heldTime = 0;
            {
                // Keying one limb poses the rig anew; the next one is keyed as it was.
                const KeptPosture shown(record);
                SetKindAt(rig, t, kind, part, -1);
                freeForm = record.freeForm;
                heldTime = limb.heldTime;
            }
            record.freeForm = freeForm;
            limb.heldTime = heldTime;  // an anchor goes along to its new key
            UpdateIKObjectMatrixForPart(rig, part, t);
        });
    }
    TellRigChanged(rig, RigChange::Motion);
    GetCOREInterface()->Redraw(GetCOREInterface()->GetTime());
}

// The key is the one that keyInfoSelection.currentKey names, so callers must set it first. An
// index outside the track changes nothing.
void ApplyKindTCBDefaults(KavMaster& rig, int part, int kind) {
    KeyTrack* track = rig.records.record ? GetPartKeyTrack(*rig.records.record, part) : nullptr;
    const int key = keyInfoSelection.currentKey;
    if (!track || key < 0 || key >= track->GetNumKeys()) return;
    const auto apply = [defaults = GetKindDefaults(kind)](TCBParams& tcb) {
        tcb.tension = defaults.tension;
        tcb.continuity = defaults.continuity;
        tcb.bias = defaults.bias;
    };
    // Without separate tracks the key has one set of values for the whole part. With them, only
    // links whose nodes are selected take the defaults, and the others keep theirs.
    if (!track->separateTracks) return apply(track->keys.Edit(key).tcb);
    for (int link = 0, count = CountAllLinks(rig, part); link < count; ++link) {
        const INode* node = rig.GetNode(part, link);
        if (node && node->Selected())
            apply(track->LinkKeyTCB(key, kavel::GetLinkTrackIndex(*rig.records.record, part, link, false)));
    }
}

}  // namespace

void KeySelectionAs(KavMaster& rig, int kind) {
    if (keyInfoSelection.limbOrDigitSelectionOnly)
        SetIKKeyKindOnSelection(rig, kind, true, 0);
    else
        SetPartKeyNow(rig, {.withUndo = true});
}

void KavMaster::SetPlantedKey(int t, INode* node) {
    SetKindOfNode(*this, t, node, PlantedKey);
}

void KavMaster::SetSlidingKey(int t, INode* node) {
    SetKindOfNode(*this, t, node, SlidingKey);
}

void KavMaster::SetFreeKey(int t, INode* node) {
    SetKindOfNode(*this, t, node, FreeKey);
}

// SetKindAt keys the posture that the record holds, so the rig has to be posed at t first.
void SetIKKeyKindAtTime(KavMaster& rig, int t, int kind, int part, int link) {
    PoseRigAt(rig, t);
    SetKindAt(rig, t, kind, part, link);
}

// The rig must have a record and part must be in a limb. A time without a key is left unchanged,
// as this never makes a new key.
void ChangeHoldOfKey(KavMaster& rig, int t, int part,
                     const std::function<void(LimbKeyRecord& pose)>& change) {
    SkeletonRecord& record = *rig.records.record;
    LimbRecord& limb = *GetLimbRecordOfPart(record, part);
    const KeyTrack& track = *limb.keys.track;
    if (!track.HasKeyAtTime(t)) return;
    const int key = track.FindKeyAtOrBeforeTime(t);
    const KeptPosture shown(record);
    limb.holdFlag = 0;  // until then: the key would take the pose of the anchor
    UpdateIKObjectMatrixForPart(rig, part, t);
    // With the hold off, this brings the limb to where the key itself has it at t. Only then does
    // change alter the hold, so the key is set again from the same place.
    EvaluatePosture(record, t);
    RunForwardKinematics(record, true);
    change(limb.current);
    if (limb.heldTime == t) limb.keyedWhileHeld = GetKeyUnderAnchor(limb.current);
    KeepNextHold(record, limb, key);
    // Has to be worked out before SetPartKeyAtTime writes the new hold into the key, after which
    // both sides would look held.
    const bool beginsToHold = IsHeld(limb.current) && !IsHeld(limb.keys.records[key]);
    if (!record.freeForm && IsLegGroupPartId(part) && beginsToHold)
        FollowFootstepPhase(record, limb, limb.keys.records.Edit(key), SlidingKey, t);
    // Passing on the key's own linkTracks keeps it on the links that it was keyed for.
    SetPartKeyAtTime(record, part, t, SetKeyAndUpdate, track.keys[key].linkTracks);
    UpdateIKKeyRun(rig, record, limb, t, true);
}

void SetIKSpaceOrJoinOnSelection(KavMaster& rig, int control, int value) {
    if (!rig.records.record) return;
    const RigEdit step(rig, text::EditKey);
    // Posing comes before the change, as it would otherwise write over the new value in
    // limb.current, which KeySelectedParts then keys.
    PoseRigNow(rig);
    ForEachSelectedLimb(rig, [&](int, LimbRecord& limb) {
        if (control == ik_key_section::BodySpace || control == ik_key_section::ObjectSpace)
            limb.current.ikSpace = value;
        if (control == ik_key_section::JoinPivot) limb.current.ikJoinedPivot = value;
    });
    KeySelectedParts(rig);
}

void SetIKBlendOrTensionOnSelection(KavMaster& rig, int control, float value) {
    if (!rig.records.record ||
        (control != ik_key_section::BlendSpinner && control != ik_key_section::TensionSpinner))
        return;
    // The member pointer lets both spinners share one loop: TensionSpinner leads to
    // ikAnkleTension, BlendSpinner to ikBlend.
    float LimbKeyRecord::*const field =
        control == ik_key_section::BlendSpinner ? &LimbKeyRecord::ikBlend : &LimbKeyRecord::ikAnkleTension;
    ForEachSelectedLimb(rig, [&](int, LimbRecord& limb) {
        if (limb.keys.records.empty()) return;
        const int key = limb.keys.track->FindKeyAtOrBeforeTime(GetCOREInterface()->GetTime());
        // Writes the stored key and the current posture alike without keying, so it can run for
        // every step of a drag. OnIKSpinnerReleased does the keying at the end.
        limb.current.*field = limb.keys.records.Edit(key).*field = value;
    });
}

void OnIKSpinnerReleased(KavMaster& rig, int control) {
    if (control != ik_key_section::BlendSpinner && control != ik_key_section::TensionSpinner) return;
    KeySelectedParts(rig);
}

}  // namespace kavel
