/*
 * Carries leg keys along when footsteps change. Storing expresses a key's pivot and foot rotation
 * in its footstep frame; adapting brings them back through the present frames, then fits the
 * foot's rotation in the body, the ankle and the leg's joints to the posed body. The two
 * directions must mirror each other, or a key would drift with every pass. Most steps pose the
 * body at the key's time first and read its matrices afterwards, while leg.current holds the key
 * being worked on until it is written back to the list.
 */
#include "kavel/engine/gait/legs/footstep_leg_keys.h"

#include <algorithm>
#include <climits>
#include <cmath>

#include "kavel/engine/gait/legs/free_foot_place.h"
#include "kavel/engine/gait/legs/leg_generation.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/body_on_legs.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/footstep_frames.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/keyed_footsteps.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/engine/structure/rotation_mode.h"

namespace kavel {

namespace {

constexpr float kNoBlend = 1e-7f;

// Storing and restoring both go through here, so they agree on the height: where footsteps make
// the motion, the frame's origin lies at 0 and a footstep's own height isn't taken out of the key.
void FrameForKey(const FootprintTrack& track, int side, int time, Matrix& frame) {
    GetFootstepFrameAt(track, side, time, frame);
    if (track.makesMotion) frame.origin.y = 0;
}

// Also a foot on the ground may stand there by its rotations alone, as that of a leg that follows an object.
bool IsFree(const SkeletonRecord& record, const LimbKeyRecord& key) {
    // Being off the IK isn't enough while footsteps make the motion: a planted key without blend
    // then still counts as bound to its footstep.
    return key.ikBlend <= kNoBlend && (key.footstepPhase == InAir || !record.footsteps.makesMotion);
}

// Leaves the body's matrix and the leg's base as they are at the key, which the callers read next.
void EvaluateAtKey(SkeletonRecord& record, const LimbRecord& leg, int key) {
    EvaluateLegsAndComHeight(record, leg.keys.track->keys[key].time, FootHold::AsKeyed);
}

// A rotation and its negation are the same turn, but blending between opposite signs takes the
// long way round. A changed key can upset its neighbours on both sides, hence the range.
void EnforceContinuityNear(LimbKeyList& list, int key) {
    list.EnforceQuatContinuityNear(key - 2, key + 2);
    list.EnforceLinkQuatContinuityInRange(key - 2, key + 2);
}

void EnforceContinuity(LimbKeyList& list) {
    list.EnforceQuatContinuity();
    list.EnforceLinkQuatContinuity();
}

// Changes the keys between two times one after the other: changeKey(key, time).
template <typename Change>
void ChangeKeysBetween(LimbKeyList& list, int from, int to, Change changeKey) {
    // The whole list is made continuous before the first change, the surroundings of a key after
    // each one, since changing the next key may evaluate the legs from those already changed.
    EnforceContinuity(list);
    const auto& keys = list.track->keys;
    // The first key at or after the start; if there is none, no key is changed.
    const int first = int(std::ranges::lower_bound(keys, from, {}, &Key::time) - keys.begin());
    for (int k = first; k < int(keys.size()) && keys[k].time <= to; ++k) {
        changeKey(k, keys[k].time);
        EnforceContinuityNear(list, k);
    }
    EnforceContinuity(list);
}

// A foot that was held until it comes down on its next footstep, as an animator had it, stands there anew.
bool LandsFromHold(const LimbKeyList& list, int k) {
    return k > 0 && list.records[k].footstepPhase == TouchDown && IsHeld(list.records[k - 1]);
}

// At its place, which may be that of the key before.
void StandOnPivot(SkeletonRecord& record, LimbRecord& leg, int k, int time) {
    // The foot is tried at its own place first, and that state is kept. Then the pivot is
    // computed, which may join that of the key before. Only if the foot lands from a hold or would
    // sink is the join cleared, in the stored key as well as in the current one, and the pivot
    // computed again from the kept state.
    SetLimbPivotFromKey(record, leg, time);
    const LimbKeyRecord placed = leg.current;
    ComputeLimbPivotAtTime(record, leg, time);
    if (!LandsFromHold(leg.keys, k) && !SinksAboutFormerPivot(leg, k, placed.firstPivot)) return;
    leg.keys.records.Edit(k).ikJoinedPivot = 0;
    leg.current = placed;
    leg.current.ikJoinedPivot = 0;
    ComputeLimbPivotAtTime(record, leg, time);
}

// Holds the foot where its footstep now has it.
void AdaptPlantedKey(SkeletonRecord& record, LimbRecord& leg, int k, int time) {
    LimbKeyRecord& key = leg.keys.records.Edit(k);
    EvaluateComTracks(record, time);
    key.pose.orientation = MatrixMultiplyQuat(record.comMatrix, key.pose.rotation);
    const float blend = key.ikBlend;
    // The key counts as off the IK while the body is posed, so that its new target comes from the
    // ankle's position in the body. The blend is put back before the key is copied to the leg.
    key.ikBlend = 0;
    EvaluateBodyOnLegs(record, time, FootHold::AsKeyed);
    key.ikTarget = leg.baseWorld * key.endPosition;
    key.ikBlend = blend;
    leg.current = key;
    ComputeDigitRotations(leg, record.rootMatrix);  // toes on the ground turn with their foot
    StandOnPivot(record, leg, k, time);
    leg.keys.records.Edit(k) = leg.current;
}

// A foot that is still held, as after a lift-off, keeps the place of its pivot instead.
Point AnkleOnFootsteps(SkeletonRecord& record, LimbRecord& leg, const LimbKeyRecord& key) {
    // Without an IK space the pivot is the ankle itself, as FootstepKeyFromWorld stores it, so
    // there is no offset to add.
    if (key.ikSpace == 0) return key.firstPivot;
    Point pivot;
    Vec toAnkle;
    GetLimbPivotWorldPosition(record, leg, pivot, toAnkle);
    return key.firstPivot + toAnkle;
}

// Expects the pivot and orientation already brought to the present footsteps. From them it gets a
// wished ankle place, turns that into a position in the body, solves the leg, and at last sets the
// world target anew for a free foot that its footsteps don't wholly govern.
void AdaptFreeKey(SkeletonRecord& record, LimbRecord& leg, int side, int k, int time) {
    LimbKeyRecord& key = leg.keys.records.Edit(k);
    const Point former = key.endPosition;
    EvaluateAtKey(record, leg, k);
    key.ikTarget = AnkleOnFootsteps(record, leg, key);
    // Held where no leg reaches, since the footsteps around it went elsewhere: it stays with the body.
    constexpr float kFarthest = 1.02f;  // in leg lengths: before that it only stretches
    // For a leg length of 0.9 the limit is 0.918, measured from the base to the wished ankle. Only
    // a key with an IK space can be left behind.
    const bool isLeftBehind =
        key.ikSpace != 0 &&
        Distance(key.ikTarget, GetBaseOfFreeFoot(record, leg).origin) > kFarthest * leg.totalLength;
    // What holds a foot wholly poses its leg, too.
    const bool isHeld = key.ikSpace != 0 && key.ikBlend >= 1 && !isLeftBehind;
    key.endPosition = isHeld ? InverseRigid(GetBaseOfFreeFoot(record, leg)) * key.ikTarget
                             : PlaceFreeFoot(record, leg, side, key, time, key.ikTarget);
    const float weight = GetFootstepWeight(record, side, key, time);
    leg.current = key;
    // When the footsteps have no weight and the ankle hasn't moved in the body, the solver is
    // skipped and the keyed joint rotations stay exactly as they were.
    if (weight > 0 || !(leg.current.endPosition == former)) SolveLimbIK(leg);
    LimbForwardKinematics(leg);
    key = leg.current;
    // The pivot moves to where the posed foot has it now, so that the key holds the foot there and
    // no longer at the place out of reach.
    if (isLeftBehind && weight == 0 && record.footsteps.IsInFreeFormPeriod(time)) {
        Vec toAnkle;
        GetLimbPivotWorldPosition(record, leg, key.firstPivot, toAnkle);
        key.ikTarget = key.firstPivot + toAnkle;
        return;
    }
    if (!IsFree(record, key) || weight >= 1) return;
    // The solved position decides, not the wished one: the target is taken back from the body so
    // that both describe the same ankle.
    key.ikTarget = GetBaseOfFreeFoot(record, leg) * key.endPosition;
    if (key.ikSpace == 0) key.firstPivot = key.ikTarget;
}

// The same measure as a key's footstepPoint, so that the results can be added to it.
Point OnFootsteps(const FootprintTrack& track, int side, const Point& place, float legLength, int time) {
    Matrix frame;
    FrameForKey(track, side, time, frame);
    Point point = InverseRigid(frame) * place;
    point *= 1 / legLength;
    return point;
}

}  // namespace

// With an ankle height of 0.1 the foot must be more than 0.002 too low. If it is also 0.05 away
// from its own place on the ground, it must have sunk by more than 0.2 * 0.05 = 0.01. The first
// key has none before it and is compared with its own stored pivot.
bool SinksAboutFormerPivot(const LimbRecord& leg, int k, const Point& ownPlace) {
    constexpr float kSunk = 0.02f;  // in ankle heights
    constexpr float kSlid = 0.2f;   // of the way to its own place: rather than slide, it sinks that little
    const float former = leg.keys.records[std::max(k - 1, 0)].firstPivot.y;
    const Point& place = leg.current.firstPivot;
    // Measured from the lower of both places, so a foot that merely steps down to its own place
    // hasn't sunk.
    const float sunk = std::min(ownPlace.y, former) - place.y;
    return sunk > kSunk * leg.hand.size[AnkleHeight] &&
           sunk > kSlid * std::hypot(ownPlace.x - place.x, ownPlace.z - place.z);
}

// The key's target, end position and orientation must be up to date, as they are read here.
// Without an IK space the target replaces the pivot. Dividing by the leg length lets a key fit
// other legs: 0.45 ahead with a leg of 0.9 is stored as 0.5, which a leg of 0.8 turns into 0.4.
void FootstepKeyFromWorld(LimbKeyRecord& key, const FootprintTrack& track, int side, float legLength,
                          int time) {
    Matrix frame;
    FrameForKey(track, side, time, frame);
    if (key.ikSpace == 0) key.firstPivot = key.ikTarget;
    const Matrix inverse = InverseRigid(frame);
    key.footstepPoint = inverse * key.firstPivot;
    key.footstepPoint *= 1 / legLength;
    key.keyedPosition = key.endPosition;
    key.keyedPosition *= 1 / legLength;
    const Rotation rotation = MatrixToQuat(frame);
    key.pose.footstepRotation = key.pose.orientation * Inverse(rotation);
}

Point GetKeyedPlace(const LimbKeyRecord& key, const FootprintTrack& track, int side, float legLength,
                    int time) {
    Matrix frame;
    FrameForKey(track, side, time, frame);
    Point point = key.footstepPoint;
    point *= legLength;
    return frame * point;
}

// Undoes the storing for the pivot and the orientation only. The target and the end position keep
// their former values until the caller fits them.
void FootstepKeyToWorld(LimbKeyRecord& key, const FootprintTrack& track, int side, float legLength,
                        int time) {
    Matrix frame;
    FrameForKey(track, side, time, frame);
    key.firstPivot = GetKeyedPlace(key, track, side, legLength, time);
    const Rotation rotation = MatrixToQuat(frame);
    key.pose.orientation = key.pose.footstepRotation * rotation;
}

// The orientation is renewed for every key it is given, the target only for a free one: a held
// foot must keep its place in the world when the body moves.
void UpdateLegKeyWorldFromBody(SkeletonRecord& record, int side, int key) {
    LimbRecord& leg = record.legs[side];
    LimbKeyRecord& k = leg.keys.records.Edit(key);
    EvaluateAtKey(record, leg, key);
    if (IsFree(record, k)) k.ikTarget = GetBaseOfFreeFoot(record, leg) * k.endPosition;
    k.pose.orientation = MatrixMultiplyQuat(record.comMatrix, k.pose.rotation);
}

void UpdateLegKeyBodyRotation(SkeletonRecord& record, int side, int key) {
    LimbRecord& leg = record.legs[side];
    LimbKeyRecord& k = leg.keys.records.Edit(key);
    EvaluateAtKey(record, leg, key);
    const Matrix inverse = InverseRigid(record.comMatrix);
    const Rotation rotation = MatrixMultiplyQuat(inverse, k.pose.orientation);
    const Matrix before = QuatToMatrix(k.pose.rotation);
    const Matrix after = QuatToMatrix(rotation);
    const bool planted = record.footsteps.GetPhaseAt(side, leg.keys.track->keys[key].time) < InAir;
    // A foot doesn't flip backwards, but may turn back from there.
    const bool turnsAhead = after.y.x > std::max(before.y.x, 0.0f);
    // A planted foot takes the new rotation in any case. In the air it is refused when the z axis
    // has turned by 90 degrees or more and the foot doesn't turn ahead; then the orientation is
    // made anew from the kept rotation, so that the two still agree.
    if (planted || turnsAhead || Dot(before.z, after.z) > 0)
        k.pose.rotation = rotation;
    else
        UpdateLegKeyWorldFromBody(record, side, key);
}

// The world values are renewed first because the footstep place is derived from them.
void StoreLegKeyOnFootsteps(SkeletonRecord& record, int side, int key) {
    LimbRecord& leg = record.legs[side];
    UpdateLegKeyWorldFromBody(record, side, key);
    LimbKeyRecord& k = leg.keys.records.Edit(key);
    FootstepKeyFromWorld(k, record.footsteps, side, leg.totalLength, leg.keys.track->keys[key].time);
    leg.current.pose.footstepRotation = k.pose.footstepRotation;
}

// Stores the key like any other, then shifts it by the difference between where the neighbours
// were keyed and where they are shown. Otherwise the new key would fix the lift or roll that only
// fitted the neighbours to the body.
void StoreLegKeyBetweenOthers(SkeletonRecord& record, int side, int key) {
    StoreLegKeyOnFootsteps(record, side, key);
    LimbRecord& leg = record.legs[side];
    const FootprintTrack& track = record.footsteps;
    const SharedList<Key>& times = leg.keys.track->keys;
    // The first and the last key have no neighbour on one side and stay as they were just stored.
    if (key < 1 || key + 1 >= int(times.size())) return;
    const LimbKeyRecord &last = leg.keys.records[key - 1], &next = leg.keys.records[key + 1];
    // The share of the time between the neighbours: a key at 30 between keys at 0 and 120 gets
    // 0.25.
    const float part =
        float(times[key].time - times[key - 1].time) / float(times[key + 1].time - times[key - 1].time);
    LimbKeyRecord& own = leg.keys.records.Edit(key);
    own.keyedPosition = Lerp(last.keyedPosition, next.keyedPosition, part);

    // Where the ankle is on the footsteps at a key beside it, and where it was keyed to be: lifted, or out of
    // reach, it takes the curve between them along, and the foot that rolled for it turns back.
    struct Ankle {
        Point shown, keyed;
        Rotation turn, keyedTurn;
    };
    // Poses the body at the neighbour's time, so the record is no longer posed at the inserted key
    // afterwards. The neighbour itself isn't changed; the work is done on copies.
    const auto ankleAt = [&](int k) {
        const LimbKeyRecord& beside = leg.keys.records[k];
        const int time = times[k].time;
        EvaluateAtKey(record, leg, k);
        Point held = GetBaseOfFreeFoot(record, leg) * beside.endPosition;
        Vec toAnkle, keyedToAnkle;
        LimbKeyRecord onFootsteps = beside;
        FootstepKeyToWorld(onFootsteps, track, side, leg.totalLength, time);
        if (beside.ikSpace != 0) {
            // The pivot stays the same point of the foot. The way from it to the ankle is turned
            // out of the shown orientation and into the keyed one, which gives the ankle as it was
            // before the foot rolled.
            GetLimbPivotWorldPosition(record, leg, held, toAnkle);
            const Matrix shown = QuatToMatrix(beside.pose.orientation);
            keyedToAnkle =
                QuatToMatrix(onFootsteps.pose.orientation) * (InverseRigid(shown) * Point(toAnkle));
        }
        LimbKeyRecord asShown = beside;
        FootstepKeyFromWorld(asShown, track, side, leg.totalLength, time);
        return Ankle{OnFootsteps(track, side, held + toAnkle, leg.totalLength, time),
                     OnFootsteps(track, side, onFootsteps.firstPivot + keyedToAnkle, leg.totalLength, time),
                     asShown.pose.footstepRotation, beside.pose.footstepRotation};
    };
    const Ankle before = ankleAt(key - 1), after = ankleAt(key + 1);
    const Point keyed = Lerp(before.keyed, after.keyed, part);
    // If both neighbours were keyed at 0.20 along an axis but are shown at 0.25, the new key moves
    // by -0.05 there.
    own.footstepPoint += keyed - Lerp(before.shown, after.shown, part);
    // The same difference for the turn: the blended shown turn is taken off and the blended keyed
    // one put on. Where both agree they cancel out and the key keeps its own rotation.
    own.pose.footstepRotation = SlerpAligned(before.keyedTurn, after.keyedTurn, part) *
                                Inverse(SlerpAligned(before.turn, after.turn, part)) *
                                own.pose.footstepRotation;
    // The height isn't shifted but taken straight from the line between the keyed ankles, so
    // nothing of a lift at this key remains in it.
    own.footstepPoint.y = keyed.y;
}

// Stores the keys and moves no foot. Keys held by an IK object are left out, as are legs without
// footsteps.
void UpdateLegKeysFromFootsteps(SkeletonRecord& record, int from, int to) {
    for (int side = 0; side < 2; ++side) {
        LimbRecord& leg = record.legs[side];
        const bool hasFootsteps = !record.footsteps.sideLists[side].empty();
        ChangeKeysBetween(leg.keys, from, to, [&](int k, int) {
            if (hasFootsteps && !IsHeldByIKObject(leg, leg.keys.records[k]))
                StoreLegKeyOnFootsteps(record, side, k);
        });
    }
}

void StoreLegKeysOnFootsteps(SkeletonRecord& record) {
    const WithoutNewFootsteps own(record);
    UpdateLegKeysFromFootsteps(record, 0, INT_MAX);
}

void AdaptLegKeyToFootsteps(SkeletonRecord& record, int side, int k) {
    if (record.footsteps.sideLists[side].empty()) return;  // the foot goes along with the body
    LimbRecord& leg = record.legs[side];
    const int time = leg.keys.track->keys[k].time;
    const bool planted = record.footsteps.GetPhaseAt(side, time) < InAir;
    leg.current = leg.keys.records[k];
    // The former end and the turns of the leg are taken before anything changes, for the last
    // step: if the ankle has moved in the body by then, the leg is solved with these turns.
    const Point formerEnd = leg.current.endPosition;
    const LegTurns turns = GetLegTurns(leg);
    // Gives the key its world values from the body first; the next step then overwrites the pivot
    // and the orientation with those from the footsteps.
    UpdateLegKeyWorldFromBody(record, side, k);
    LimbKeyRecord& key = leg.keys.records.Edit(k);
    FootstepKeyToWorld(key, record.footsteps, side, leg.totalLength, time);
    const float weight = planted ? 1 : GetFootstepWeight(record, side, key, time);
    // Who lies there was posed so: the feet turn with the body, not with the footsteps.
    if (record.footsteps.IsInFreeFormPeriod(time) && weight == 0)
        UpdateLegKeyWorldFromBody(record, side, k);
    else
        UpdateLegKeyBodyRotation(record, side, k);
    // Where footsteps don't make the motion, a planted key without IK blend goes the way of a free
    // one.
    if (planted && !IsFree(record, leg.keys.records[k]))
        AdaptPlantedKey(record, leg, k, time);
    else
        AdaptFreeKey(record, leg, side, k, time);
    leg.current = leg.keys.records[k];
    // Who sits or kneels between footsteps has his feet where he planted them. Each key for itself would go
    // along with the footsteps beside it, and the feet would leap from one to the next.
    // One that holds on elsewhere knows where the key before has its place.
    const bool holdsOnElsewhere = IsHeld(leg.current) && !leg.current.ikJoinedPivot;
    if (record.footsteps.IsInFreeFormPeriod(time) && (holdsOnElsewhere || StaysPlanted(leg, k)))
        ComputeLimbPivotAtTime(record, leg, time);
    if (!(leg.current.endPosition == formerEnd)) SolveLegIK(leg, turns);
    leg.keys.records.Edit(k) = leg.current;
}

bool IsLegLocked(int side) {
    return adaptLocks[side == 0 ? AdaptLockRightLeg : AdaptLockLeftLeg] != 0;
}

void AdaptLegKeysToFootsteps(SkeletonRecord& record, int from, int to) {
    const SolvedLegs legs(record);
    const FootprintTrack& track = record.footsteps;
    for (int side = 0; side < 2; ++side) {
        if (track.sideLists[side].empty()) continue;
        LimbRecord& leg = record.legs[side];
        ChangeKeysBetween(leg.keys, from, to, [&](int k, int time) {
            if (IsHeldByIKObject(leg, leg.keys.records[k])) return;
            const bool planted = track.GetPhaseAt(side, time) < InAir;
            // The pose of a locked leg in the air stays, but its place on the changed footsteps is
            // stored anew, so that a later change starts from what is shown. Planted keys are
            // adapted even when the leg is locked.
            if (!planted && IsLegLocked(side)) {
                UpdateLegKeyWorldFromBody(record, side, k);
                FootstepKeyFromWorld(leg.keys.records.Edit(k), track, side, leg.totalLength, time);
                return;
            }
            AdaptLegKeyToFootsteps(record, side, k);
        });
    }
}

// Takes each kept key from its former footstep frame into the world and from there into the
// present one, so that its stored place means the same spot as before.
void KeepKeyedFeet(SkeletonRecord& record, const std::array<LimbKeyList, 2>& formerKeys,
                   const FootprintTrack& former) {
    const FootprintTrack& track = record.footsteps;
    const auto isSameSwing = [&](int side, int time) {
        int was[4], is[4];  // its start and end, and the footsteps there
        former.GetSurroundingSteps(side, time, &was[0], &was[1], &was[2], &was[3]);
        track.GetSurroundingSteps(side, time, &is[0], &is[1], &is[2], &is[3]);
        // Only the times at which the swing starts and ends are compared, not the footsteps around
        // it.
        return was[0] == is[0] && was[1] == is[1];
    };
    for (int side = 0; side < 2; ++side) {
        if (track.sideLists[side].empty() || former.sideLists[side].empty()) continue;
        LimbKeyList& keys = record.legs[side].keys;
        const LimbKeyList& keyed = formerKeys[side];
        const float legLength = record.legs[side].totalLength;
        for (int k = 0; k < int(keys.records.size()); ++k) {
            const int time = keys.track->keys[k].time;
            // Keys are matched by their exact time; one that didn't exist before keeps what it
            // has.
            if (!keyed.track->HasKeyAtTime(time)) continue;
            const LimbKeyRecord& formerKey = keyed.records[keyed.track->FindKeyAtOrBeforeTime(time)];
            const bool isInAir = keys.records[k].footstepPhase == InAir;
            const bool isOwn = keys.track->keys[k].posedBy == PosedBy::Animator;
            // A key that changed between ground and air keeps its new values. So does one in the
            // air that no animator posed, once its swing has other times.
            if (isInAir != (formerKey.footstepPhase == InAir) ||
                (isInAir && !isOwn && !isSameSwing(side, time)))
                continue;
            LimbKeyRecord place = formerKey;
            FootstepKeyToWorld(place, former, side, legLength, time);
            // Without an IK space the storing step copies the target over the pivot, so the target
            // has to hold the restored pivot first.
            place.ikTarget = place.firstPivot;
            FootstepKeyFromWorld(place, track, side, legLength, time);
            LimbKeyRecord& key = keys.records.Edit(k);
            key.pose.footstepRotation = place.pose.footstepRotation;
            // A planted key takes over only the turn of the foot.
            if (!isInAir) continue;
            key.footstepPoint = place.footstepPoint;
            // Taken from the former key itself: in the copy, the storing step has replaced this by
            // the end position, which may be lifted.
            key.keyedPosition = formerKey.keyedPosition;
        }
    }
}

bool LegKeyHasIKBlend(const SkeletonRecord& record, int side, int time) {
    const LimbKeyList& keys = record.legs[side].keys;
    if (keys.records.empty()) return false;
    // The key where the footstep starts decides for the whole contact, even if a later key lies
    // closer to the asked time.
    const int start = FindFootstepStartKey(keys, keys.track->FindKeyAtOrBeforeTime(time));
    return keys.records[start].ikBlend > 0.0001f;
}

}  // namespace kavel
