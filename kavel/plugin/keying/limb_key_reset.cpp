/*
 * Remakes keys that hold a hand or foot, so that their rotations agree with the held place in the
 * posture the rig has at the key's time. Either all keys of a limb are gone through, or only the
 * unbroken runs of held keys around changed times. In both ways the record is evaluated at the
 * key's time, the pivot is computed and the key is written back, with quaternions kept continuous
 * to its neighbours. The limb's anchor is off meanwhile. The record's current posture moves along,
 * so callers can't count on it afterwards, except that UpdateIKKeyRun returns to its time when it
 * solves at once.
 */
#include "kavel/plugin/keying/limb_key_reset.h"

#include <algorithm>
#include <utility>

#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/keys/key_record_operations.h"
#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/rig/switched_on_layer.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/engine/structure/limb_key_upkeep.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/plugin/keying/keyable_parts.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/limbs_in_place.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/resources.h"

namespace kavel {
namespace {

// Keys on either side that are made continuous with a changed one: for key 5 those from 3 to 7.
constexpr int kNear = 2;

// As the keys of the limb are made from it.
void EvaluateRig(KavMaster* rig, SkeletonRecord& record, const LimbRecord& limb, int time) {
    // Without a rig the keys alone give the posture. Positions are brought up to date after either
    // way, as the pivots are measured from them.
    if (rig)
        EvaluateForKeysOf(GetLimbPartId(record, limb), record, *rig, time);
    else
        EvaluatePosture(record, time);
    RunForwardKinematics(record, true);
}

// Where the key holds the hand or foot, in the posture that the rig has at its time. With convert that is the
// posture of the rotations alone.
void RenewHold(KavMaster* rig, SkeletonRecord& record, LimbRecord& limb, int i, bool convert) {
    LimbKeyRecord& key = limb.keys.records.Edit(i);
    const int time = limb.keys.track->keys[i].time;
    // Remembered because convert sets them to 0 below, so that the hold has no part in the
    // evaluation. The pose gets them back afterwards.
    const float blend = key.ikBlend;
    const int joinedPivot = key.ikJoinedPivot;
    if (convert) {
        key.ikBlend = 0;
        key.ikSpace = key.ikJoinedPivot = 0;
    }
    EvaluateRig(rig, record, limb, time);
    if (convert && !IsLegLimb(limb)) TakeEndOrientation(limb);
    Vec toEnd;
    LimbKeyRecord& pose = limb.current;
    GetLimbPivotWorldPosition(record, limb, pose.firstPivot, toEnd);
    pose.ikSpace = kObjectSpace;
    pose.ikBlend = blend;
    // Of the values set to 0, the key itself gets only the joined pivot back here. Blend and space
    // return to it when ResetKeys stores the pose.
    pose.ikJoinedPivot = key.ikJoinedPivot = joinedPivot;
    ComputeLimbPivotAtTime(record, limb, time);
}

// Tells whether one that holds the limb got another pose.
bool ResetKeys(KavMaster* rig, SkeletonRecord& record, LimbRecord& limb, bool convert) {
    // Goes forward in time, so each key is evaluated with the ones before it already renewed.
    LimbKeyList& list = limb.keys;
    bool isChanged = false;
    const int part = GetLimbPartId(record, limb);
    for (int i = 0; i < int(list.records.size()); ++i) {
        const int time = list.track->keys[i].time;
        // Objects and parent move too, so they are brought to the key's time before the limb is
        // posed against them.
        if (rig) {
            UpdateIKObjectMatrices(*rig, time);
            UpdatePlacementFromParent(*rig, time);
        }
        EvaluateRig(rig, record, limb, time);
        // Copied now, because storing the key below overwrites the place. Whether it is planted or
        // out of reach is asked here for the same reason.
        Point held = list.records[i].firstPivot;
        const bool isPlanted = StaysPlanted(limb, i), isOutOfReach = HoldsOutOfReach(limb, i);
        // An arm is posed by the place of such a key also where that doesn't hold it yet.
        const bool isHeld =
            HoldsPlace(list.records[i]) || (convert && list.records[i].ikSpace == kObjectSpace);
        if (isHeld) RenewHold(rig, record, limb, i, convert);
        // A planted key takes the place just computed, while one out of reach keeps the copy of
        // its old one.
        if (isPlanted) held = limb.current.firstPivot;
        // Compared before the key is set, while the list still has the old pose.
        isChanged = isChanged || (isHeld && !IsSamePose(limb.current, list.records[i]));
        SetPartKeyAtTime(record, part, time, SetKeyOnly, list.track->keys[i].linkTracks);
        // The stored pose has the place that the limb reaches. Without this, a hold beyond reach
        // would be pulled in to the limb with each reset. Converting lets that happen, as there
        // the rotations decide.
        if (isPlanted || (isOutOfReach && !convert)) list.records.Edit(i).firstPivot = held;
        // A quaternion and its negative are the same rotation, but interpolating between unlike
        // signs takes the long way round. The neighbours are put right at once because the next
        // key is evaluated from them.
        list.EnforceQuatContinuityNear(i - kNear, i + kNear);
        list.EnforceLinkQuatContinuityInRange(i - kNear, i + kNear);
    }
    list.EnforceQuatContinuity();
    list.EnforceLinkQuatContinuity();
    return isChanged;
}

bool HasIKObject(const KavMaster& rig, const SkeletonRecord& record, const LimbRecord& limb) {
    const int part = GetLimbPartId(record, limb);  // the objects are in the order of the arms, then the legs
    // Two part ids lie between the arms and the legs and have no object here, so leg ids move down
    // by 2.
    return rig.ik.ikObjects[part < part::LeftLeg ? part : part - 2];
}

// The posture with the pivots that belong to the key's time. The orientation is what the key holds, in the
// space of the IK object.
void StoreHeldPosture(SkeletonRecord& record, LimbRecord& limb, int i) {
    LimbKeyList& list = limb.keys;
    const Key& key = list.track->keys[i];
    ComputeLimbPivotAtTime(record, limb, key.time);
    // A copy, so that the limb's current pose keeps its own orientation.
    LimbKeyRecord pose = limb.current;
    pose.pose.orientation = list.records[i].pose.orientation;
    // Comes after the orientation was replaced, so that the Euler values are made from the one
    // that is stored.
    RefreshLimbEulerValues(limb, pose, key.time);
    list.SetKey(pose, i, key.linkTracks, IsLegLimb(limb), limb.hasExtraLink);
}

// Used before StoreHeldPosture, which writes the current pose to the key. The key then keeps its
// own hold and takes the rest from the posture.
void TakeHoldOfKey(LimbKeyRecord& pose, const LimbKeyRecord& key) {
    pose.firstPivot = key.firstPivot;
    CopyPivotChoice(key, pose);
    pose.pose.orientation = key.pose.orientation;
    pose.footstepPoint = key.footstepPoint;
    pose.keyedPosition = key.keyedPosition;
    pose.pose.footstepRotation = key.pose.footstepRotation;
}

// While one exists.
class Unanchored {
  public:
    // The old value comes back in the destructor, on early returns too. Copies are forbidden,
    // since each would put it back once more.
    explicit Unanchored(LimbRecord& limb) : limb(limb), anchored(std::exchange(limb.holdFlag, 0)) {}
    ~Unanchored() { limb.holdFlag = anchored; }
    Unanchored(const Unanchored&) = delete;
    Unanchored& operator=(const Unanchored&) = delete;

  private:
    LimbRecord& limb;
    const int anchored;
};

// Keys around a time that hold the limb without a break.
struct HeldRun {
    // The end is the key behind the last held one, so equal values mean no run.
    int first = 0, end = 0;
    bool IsEmpty() const { return first == end; }
};

// With keys at 0, 10, 20 and 30, of which 10 and 20 hold, time 15 gives first 1 and end 3. Time 0
// gives the same, as its key lets go there and the next one holds. Time 5 gives an empty run.
HeldRun FindHeldRun(const LimbKeyList& list, int time) {
    const int count = int(list.records.size());
    if (count == 0) return {};
    int i = list.track->FindKeyAtOrBeforeTime(time);
    // What is held behind a key that lets the limb go, goes on from there.
    if (list.track->keys[i].time == time && !IsHeld(list.records[i]) && i + 1 < count) ++i;
    if (!IsHeld(list.records[i])) return {};
    HeldRun run = {i, i};
    while (run.first > 0 && IsHeld(list.records[run.first - 1])) --run.first;
    while (run.end < count && IsHeld(list.records[run.end])) ++run.end;
    return run;
}

void SolveHeldRuns(KavMaster& rig, SkeletonRecord& record, LimbRecord& limb, const ChangedTimes& times) {
    LimbKeyList& list = limb.keys;
    // Needed here too, since this may run as a follow-up when the one in UpdateIKKeyRun is already
    // gone.
    const Unanchored now(limb);
    // Keys before this index are skipped: if 1 and 2 form a run, key 1 solves both and sets 3, and
    // key 2 is passed over. This counts on changed times in ascending order.
    int solved = 0;  // where the last run ends
    for (const Interval& changed : times)
        for (int i = list.track->FindKeyAtOrBeforeTime(changed.Start());
             i >= 0 && i < int(list.records.size()) && list.track->keys[i].time <= changed.End(); ++i) {
            if (i < solved) continue;
            // The first key may lie before the change. With a free key at 0, a held one at 10 and
            // a change from 5 to 7, asking at 5 finds no run, while asking at 0 would solve the
            // key at 10 for nothing.
            const HeldRun run = FindHeldRun(list, std::max(list.track->keys[i].time, changed.Start()));
            for (int k = run.first; k < run.end; ++k) SolveHeldKey(rig, record, limb, k, true);
            solved = run.end;
        }
    list.EnforceQuatContinuity();
    list.EnforceLinkQuatContinuity();
}

}  // namespace

// The order matters: the parent's placement goes into the evaluation, and the IK object then
// corrects the evaluated limb before it is stored. withSubAnims decides whether the rig takes part
// in the evaluation.
void SolveHeldKey(KavMaster& rig, SkeletonRecord& record, LimbRecord& limb, int i, bool withSubAnims) {
    LimbKeyList& list = limb.keys;
    const int time = list.track->keys[i].time;
    UpdatePlacementFromParent(rig, time);
    EvaluateRig(withSubAnims ? &rig : nullptr, record, limb, time);
    if (HasIKObject(rig, record, limb)) UpdateLimbFromIKObject(rig, GetLimbPartId(record, limb), time);
    StoreHeldPosture(record, limb, i);
    list.EnforceQuatContinuityNear(i - kNear, i + kNear);
    list.EnforceLinkQuatContinuityInRange(i - kNear, i + kNear);
}

// Without convert, a limb that has no key in object space is left as it is. With it, each key is
// gone through.
void ResetLimbKeys(KavMaster* rig, SkeletonRecord& record, LimbRecord& limb, bool convert) {
    const auto& keys = limb.keys.records;
    const bool isHeld = std::any_of(keys.begin(), keys.end(),
                                    [](const LimbKeyRecord& key) { return key.ikSpace == kObjectSpace; });
    if (keys.empty() || (!convert && !isHeld)) return;
    const int anchored = std::exchange(limb.holdFlag, 0);
    // A key that joins the pivot of the one before it needs that one as it will be.
    const bool isConverted = convert && ResetKeys(rig, record, limb, true);
    // ResetKeys stands first in the condition, so that the second pass runs even if converting has
    // changed something already.
    const bool isChanged = ResetKeys(rig, record, limb, false) || isConverted;
    // Tangents are computed anew only for Euler keys, and only if a held pose has really changed.
    if (isHeld && isChanged && limb.keys.eulerMode)
        RecomputePartTangents(record, GetLimbPartId(record, limb), false);
    limb.holdFlag = anchored;
}

// The rig may be null, and the keys are then evaluated without it. The layer stays switched on
// until the function returns.
void ResetAllLimbKeys(SkeletonRecord& record, KavMaster* rig) {
    const SwitchedOnLayer itself(record);
    const auto reset = [&](LimbRecord& limb) {
        // A retargeted limb with an IK object is left out, but only if there is a rig to ask for
        // the object.
        const bool isSolvedOnLayer = limb.retargetState && rig && HasIKObject(*rig, record, limb);
        if (!isSolvedOnLayer) ResetLimbKeys(rig, record, limb, false);
    };
    for (LimbRecord& leg : record.legs) reset(leg);
    for (int i = 0; i < record.armCount; ++i) reset(record.arms[i]);
}

// Goes through limbs that exist and have an IK object, legs before arms.
void ResetFollowersKeys(SkeletonRecord& record, KavMaster& rig, bool convert) {
    for (int part : {part::RightLeg, part::LeftLeg, part::RightArm, part::LeftArm})
        if (PartExists(record, part) && GetIKObject(rig, part))
            ResetLimbKeys(&rig, record, *GetLimbRecordOfPart(record, part), convert);
}

// The held key at this time takes the current posture but keeps its own hold, unless keepKey is
// set. Then the run around it is solved. Without a run nothing is done.
void UpdateIKKeyRun(KavMaster& rig, SkeletonRecord& record, LimbRecord& limb, int time, bool keepKey) {
    LimbKeyList& list = limb.keys;
    if (FindHeldRun(list, time).IsEmpty()) return;
    const int part = GetLimbPartId(record, limb);
    const Unanchored now(limb);
    UpdatePlacementFromParent(rig, time);
    const int i = list.track->FindKeyAtOrBeforeTime(time);
    // The search may have found an earlier key, and that one must not take a posture of another
    // time.
    if (!keepKey && list.track->keys[i].time == time && IsHeld(list.records[i])) {
        TakeHoldOfKey(limb.current, list.records[i]);
        StoreHeldPosture(record, limb, i);
        UpdateLimbKeyTypes(list);
        RecomputeLinkKeyTangentsAtTime(record, part, list.track->keys[i].linkTracks, i, false);
    }
    list.EnforceQuatContinuity();
    list.EnforceLinkQuatContinuity();
    // The solving waits until the keys set together are done. The limb is looked up again by its
    // part then, while rig and record are held by reference and have to live that long.
    if (KeysSetTogether* all = KeysSetTogether::FindOf(record)) {
        all->AddFollowUp(part, time, [&rig, &record, part](const ChangedTimes& times) {
            SolveHeldRuns(rig, record, *GetLimbRecordOfPart(record, part), times);
        });
        return;
    }
    SolveHeldRuns(rig, record, limb, {Interval(time, time)});
    // Solving has left the record at the time of the last solved key, so the posture of the asked
    // time is evaluated again.
    EvaluatePostureWithSubAnims(record, rig, time);
    RunForwardKinematics(record, true);
}

// Solves the first key alone, and without the rig in the evaluation. Quaternions are made
// continuous before, as the evaluation reads them, and after, as the new key may have the other
// sign.
void UpdateFirstIKKey(SkeletonRecord& record, KavMaster& rig, LimbRecord& limb) {
    LimbKeyList& list = limb.keys;
    if (list.records.empty()) return;
    list.EnforceQuatContinuity();
    list.EnforceLinkQuatContinuity();
    if (!IsHeld(list.records[0])) return;
    SolveHeldKey(rig, record, limb, 0, false);
    list.EnforceQuatContinuity();
    list.EnforceLinkQuatContinuity();
}

void KavMaster::ResetAllLimbKeys() {
    // The record is tested first, because IsOwnMotionHidden uses it without asking.
    if (!records.record || IsOwnMotionHidden(*this)) return;
    // Made before the first change and kept to the end of the method, so that the whole reset is
    // one step.
    const RigEdit step(*this, text::ResetLimbKeysUndo);
    // The namespace is needed, since the method hides the function of the same name.
    kavel::ResetAllLimbKeys(*records.record, this);
    TellRigChanged(*this, RigChange::Motion);
}

}  // namespace kavel
