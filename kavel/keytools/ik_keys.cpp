// How the keys of hands and feet are held.
#include "kavel/keytools/ik_key_kinds.h"

#include "kavel/engine/gait/planted_pivot.h"
#include "kavel/engine/posture/limb_pivots.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/key_info_sections.h"
#include "kavel/keytools/key_info_selection.h"
#include "kavel/keytools/selected_limbs.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

constexpr int SET_KEY_UNDO = 94;
constexpr int EDIT_KEY_UNDO = 287;

int LimbOf(int part) {
    int limb = 0, digits = 0;
    return GetLimbGroupParts(part, &limb, &digits) ? limb : -1;
}

template <typename Action>
void ForEachSelectedLimb(KavMaster& master, Action action) {
    for (int limb : GetSelectedLimbs(master)) action(limb, *GetLimbRecordOfPart(*master.records.record, limb));
}

void TakeKind(LimbKeyRecord& pose, int kind) {
    pose.ikBlend = kind == FreeKey ? 0 : 1;
    pose.ikSpace = kind == FreeKey ? 0 : kObjectSpace;
    pose.ikJoinedPivot = kind == PlantedKey;
}

// The footstep that a foot swings to stays its own contact when the foot is put down before it.
void KeepNextFootstep(LimbRecord& limb, int time) {
    const std::size_t next = limb.keys.track->FindKeyAfterTime(time);
    if (next >= limb.keys.records.size()) return;
    LimbKeyRecord& key = limb.keys.records[next];
    if (key.footstepPhase == TouchDown) key.ikJoinedPivot = 0;
}

// On footsteps a foot that is put down in the air needs a pivot, and one that is let go is in the air.
void FollowFootstepPhase(SkeletonRecord& record, LimbRecord& limb, LimbKeyRecord& key, int kind, int time) {
    const bool isInAir = limb.current.footstepPhase == InAir;
    if (kind == FreeKey && !isInAir) {
        key.footstepPhase = limb.current.footstepPhase = InAir;
    } else if (kind != FreeKey && isInAir) {
        KeepNextFootstep(limb, time);
        ChoosePlantedPivot(record, limb);
        ComputeLimbPivotAtTime(record, limb, time);
    }
}

// From the posture that the rig's record has.
void SetKindAt(KavMaster& master, int t, int kind, int part, int link) {
    if (!master.records.record || LimbOf(part) < 0 || kind < PlantedKey || kind > FreeKey) return;
    SkeletonRecord& record = *master.records.record;
    if (record.layerBelow) kind = FreeKey;  // a layer turns the limb that the base layer holds
    KeyTrack* track = GetPartKeyTrack(record, part);
    if (!track) return;
    LimbRecord& limb = *GetLimbRecordOfPart(record, part);
    master.UpdateIKObjectMatrixForPart(part, t);

    const RigEdit step(master, SET_KEY_UNDO);
    if (!track->HasKeyAtTime(t)) {
        limb.newKeyKindSet = 1;
        limb.newKeyIsIK = kind != FreeKey;
        master.SetPartKey(t, false, true, false, part, link, true);
        limb.newKeyKindSet = 0;
        if (!track->HasKeyAtTime(t)) return;  // it was refused
    }
    const int formerKey = keyInfoSelection.currentKey;
    const int i = keyInfoSelection.currentKey = track->FindKeyAtOrBeforeTime(t);
    LimbKeyRecord& key = limb.keys.records[i];
    TakeKind(limb.current, kind);
    key.ikBlend = limb.current.ikBlend;
    key.ikAnkleTension = limb.current.ikAnkleTension;
    key.ikJoinedPivot = limb.current.ikJoinedPivot;  // a sliding foot doesn't go back to the last footstep
    if (!record.freeForm) FollowFootstepPhase(record, limb, key, kind, t);
    if (ikKeyDefaults.UseTcbIkDefaults) master.ApplyKindTCBDefaults(part, kind);
    master.KeySelectedParts(false, t, part, link);
    keyInfoSelection.currentKey = formerKey;
    GetCOREInterface()->Redraw(GetCOREInterface()->GetTime());
    master.RefreshIKKeyControls();
}

void SetKindOfNode(KavMaster& master, int t, INode* node, int kind) {
    if (!node) return master.SetIKKeyKindOnSelection(kind, false, t);
    int part = 0, link = 0;
    if (master.GetNodePartLink(node, part, link) && LimbOf(part) >= 0)
        master.SetIKKeyKindAtTime(t, kind, part, link);
}

}  // namespace

void KeySelectionAs(KavMaster& master, int kind) {
    if (keyInfoSelection.limbOrDigitSelectionOnly)
        master.SetIKKeyKindOnSelection(kind, true, 0);
    else
        master.SetPartKeyNow(false, true, true, -1, -1);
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

void KavMaster::SetIKKeyKindAtTime(int t, int kind, int part, int link) {
    PoseRigAt(*this, t);
    SetKindAt(*this, t, kind, part, link);
}

void KavMaster::SetIKKeyKindOnSelection(int kind, bool useCurrentTime, int t) {
    if (!records.record) return;
    SkeletonRecord& record = *records.record;
    if (useCurrentTime) t = GetCOREInterface()->GetTime();
    PoseRigAt(*this, t);
    {
        const RigEdit step(*this, SET_KEY_UNDO);
        ForEachSelectedLimb(*this, [&](int part, LimbRecord&) {
            int freeForm = 0;
            {
                // Keying one limb poses the rig anew; the next one is keyed as it was.
                const KeptPosture shown(record);
                SetKindAt(*this, t, kind, part, -1);
                freeForm = record.freeForm;
            }
            record.freeForm = freeForm;
            UpdateIKObjectMatrixForPart(part, t);
        });
    }
    evaluation.evalValid = 0;
    GetCOREInterface()->Redraw(GetCOREInterface()->GetTime());
}

void KavMaster::ApplyKindTCBDefaults(int part, int kind) {
    KeyTrack* track = records.record ? GetPartKeyTrack(*records.record, part) : nullptr;
    const int key = keyInfoSelection.currentKey;
    if (!track || key < 0 || key >= track->GetNumKeys()) return;
    const IKKeyDefaults& d = ikKeyDefaults;
    const auto apply = [&](TCBParams& tcb) {
        tcb.tension = kind == PlantedKey ? d.PlantedTension : kind == SlidingKey ? d.SlidingTension : d.FreeTension;
        tcb.continuity = kind == PlantedKey   ? d.PlantedContinuity
                         : kind == SlidingKey ? d.SlidingContinuity
                                              : d.FreeContinuity;
        tcb.bias = kind == PlantedKey ? d.PlantedBias : kind == SlidingKey ? d.SlidingBias : d.FreeBias;
    };
    if (!track->separateTracks) return apply(track->keys[key].tcb);
    for (int link = 0, count = CountAllLinks(*this, part); link < count; ++link) {
        const INode* node = GetNode(part, link);
        if (node && node->Selected())
            apply(track->LinkKeyTCB(key, kavel::GetLinkTrackIndex(*records.record, part, link, false)));
    }
}

void KavMaster::SetIKSpaceOrJoinOnSelection(int control, int value) {
    if (!records.record) return;
    const RigEdit step(*this, EDIT_KEY_UNDO);
    ForEachSelectedLimb(*this, [&](int, LimbRecord& limb) {
        if (control == BodySpace || control == ObjectSpace) limb.current.ikSpace = value;
        if (control == JoinPivot) limb.current.ikJoinedPivot = value;
    });
    KeySelectedParts(true, 0, -1, -1);
}

void KavMaster::SetIKBlendOrTensionOnSelection(int control, float value) {
    if (!records.record || (control != BlendSpinner && control != TensionSpinner)) return;
    float LimbKeyRecord::*const field =
        control == BlendSpinner ? &LimbKeyRecord::ikBlend : &LimbKeyRecord::ikAnkleTension;
    ForEachSelectedLimb(*this, [&](int part, LimbRecord& limb) {
        if (limb.keys.records.empty()) return;
        const int key = limb.keys.track->FindKeyAtOrBeforeTime(GetCOREInterface()->GetTime());
        limb.current.*field = limb.keys.records[key].*field = value;
        RefreshPartKeyInfo(part, 0);
    });
}

void KavMaster::OnIKSpinnerReleased(int control) {
    if (control != BlendSpinner && control != TensionSpinner) return;
    KeySelectedParts(true, 0, -1, -1);
    AcceptUndo(EDIT_KEY_UNDO);
}

}  // namespace kavel
