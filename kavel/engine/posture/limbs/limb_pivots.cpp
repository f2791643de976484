/*
 * Finds the point about which a held hand or foot turns, moves a limb so that this point lies
 * where it is wanted, and keeps neighbouring keys in agreement about it. A key's choice of pivot
 * becomes a point through the world matrices that forward kinematics left. Placing goes the other
 * way, from the point to the IK target, the end position and SolveLimbIK. All of this passes
 * through limb.current and the limb's matrices, so these must match the posture before a pivot is
 * read. Keys store pivots in IK-object space, so points read from the matrices are converted
 * before the two are compared.
 */
#include "kavel/engine/posture/limbs/limb_pivots.h"

#include <algorithm>
#include <utility>

#include "kavel/engine/keys/key_record_operations.h"
#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/chain_kinematics.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/leg_ground.h"
#include "kavel/engine/posture/limbs/limb_evaluation.h"
#include "kavel/engine/posture/limbs/limb_key_evaluation.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

constexpr float kSamePlace = 0.001f;  // of the limb's length

// Forward kinematics of one limb down to its hand or foot: all that a pivot is found from.
void RunLinks(SkeletonRecord& record, LimbRecord& limb) {
    // A leg needs its base alone. A hand hangs on the spine, so the spine chain has to run before
    // the arm's base, and that before the forearm.
    if (IsLegLimb(limb)) return UpdateLegWorldBase(record, limb);
    PlaceOnComMatrix(record, record.spine);
    RunChainForwardKinematics(record.spine);
    UpdateArmWorldBase(record, limb);
    PlaceForearm(limb);
}

void RunEnd(const SkeletonRecord& record, LimbRecord& limb) {
    // A foot takes its turn from comMatrix and not from the shin, so bending the leg afterwards
    // doesn't turn it. A hand is carried by lastLinkWorld, which PlaceForearm must have refreshed.
    const Point end = GetLimbEndPosition(limb);
    PlaceHandFoot(limb, IsLegLimb(limb) ? record.comMatrix : limb.lastLinkWorld, end);
}

// The pivot of the current posture, whose matrices are up to date, and the way from there to the limb's end.
void GetCurrentPivot(LimbRecord& limb, Point& pivot, Vec& offset) {
    // Refreshes ikTarget on the way. As offset leads from the pivot to that target, adding it to a
    // wanted pivot gives the end that brings the pivot there, as long as the hand or foot keeps
    // its turn.
    LimbKeyRecord& pose = limb.current;
    pose.ikTarget = limb.baseWorld * pose.endPosition;
    pivot = GetPivotOf(limb, pose);
    offset = pose.ikTarget - pivot;
}

// A foot that comes down anew does so elsewhere, also where it has no key in the air since it was lifted.
bool KeepsFormerPivot(const LimbKeyRecord& former, const LimbKeyRecord& key) {
    // The new contact must not be tied to the old place, whatever the key's own flag says.
    const bool isAnew = former.footstepPhase == LiftOff && key.footstepPhase == TouchDown;
    return key.ikJoinedPivot && IsHeld(former) && !isAnew;
}

}  // namespace

bool IsHeld(const LimbKeyRecord& key) {
    return key.ikSpace && key.ikBlend > 0;
}

Point SolePivot(const LimbRecord& limb, int pivot) {
    if (pivot <= 0 || pivot >= kSolePivots) return Point();
    const auto& [front, thickness, width, heel] = limb.hand.size;
    const bool isFront = pivot > 3;
    // Maps 1, 2, 3 and 4, 5, 6 alike to -1, 0, 1 across the width. Pivot 6 gives (6 - 1) % 3 - 1 =
    // 1, so on a foot it lies at the front, half the width to one side.
    const float side = float((pivot - 1) % 3 - 1);
    if (IsLegLimb(limb)) return {thickness, isFront ? front : -heel, side * width / 2, 1};
    return {isFront ? front : 0, side * 0.4f * width, thickness * -0.11111111f, 1};
}

void PlaceForearm(LimbRecord& arm) {
    constexpr int kForearm = 1;
    BuildLimbLinkMatrix(arm, kForearm);
    arm.lastLinkWorld = arm.baseWorld * arm.links[kForearm].local;
}

Point GetFootPivotPosition(LimbRecord& limb, int solePivot, int digit, int digitLink, bool onDigit) {
    Point out;
    const int digits = std::min(limb.hand.digitCount, kMaxDigits);
    if (onDigit && digits > 0) {
        // With 3 digits, a choice of 4 becomes digit 2. The chain is then placed anew from the
        // world matrix of the hand or foot, with the digit angles of the current posture.
        const int d = std::clamp(digit, 0, digits - 1);
        DigitChain& chain = limb.hand.digits[d];
        chain.worldBase = limb.hand.worldMatrix * chain.base;
        chain.UpdateTransforms(limb.current.pose.digits[d], digitLink, IsLegLimb(limb));
        out = chain.linkEnd.origin;
    } else {
        out = limb.hand.worldMatrix * SolePivot(limb, solePivot);
    }
    return out;
}

Point GetPivotOf(LimbRecord& limb, const LimbKeyRecord& key) {
    // The key gives the choice of point alone; where it lies follows from the current posture. So
    // the choices of two keys can be located on one and the same pose.
    return GetFootPivotPosition(limb, key.solePivot, key.pivotDigit, key.pivotLink, key.digitPivot);
}

void GetLimbPivotWorldPosition(SkeletonRecord& record, LimbRecord& limb, Point& pivot, Vec& offset) {
    RunForwardKinematics(record, false);
    GetCurrentPivot(limb, pivot, offset);
}

void PlaceLimbPivotAt(SkeletonRecord& record, LimbRecord& limb, const Point& point, bool hasLinks) {
    LimbKeyRecord& pose = limb.current;
    Point pivot;
    Vec toEnd;
    const Point target = LimbPointFromLocal(limb, record.rootMatrix, point);
    // RunEnd reads these matrices, so stale ones would give a wrong offset; hasLinks spares the
    // work when the caller has just done it.
    if (!hasLinks) RunLinks(record, limb);
    RunEnd(record, limb);
    GetCurrentPivot(limb, pivot, toEnd);
    pose.ikTarget = target + toEnd;
    const Matrix toLimb = InverseRigid(limb.baseWorld);
    // The IK works in limb space, and pulls an end that is out of reach nearer. The pivot then
    // falls short of the point asked for.
    pose.endPosition = toLimb * pose.ikTarget;
    SolveLimbIK(limb);
    if (IsLegLimb(limb)) return;

    // The forearm has moved: the hand keeps its orientation.
    PlaceForearm(limb);
    UpdateLimbTargetRotation(limb, limb.lastLinkWorld, record.rootMatrix, false);
}

void SetLimbPivotFromKey(SkeletonRecord& record, LimbRecord& limb, int time, bool hasLinks) {
    if (limb.keys.records.empty()) return;
    const int i = FindLimbKeyAtOrBeforeTime(record, GetLimbPartId(record, limb), time);
    const LimbKeyRecord& key = limb.keys.records[i];
    CopyPivotChoice(key, limb.current);
    // Between keys the limb counts as joined to nothing. The point to hold is read from the
    // current posture after the copy, not looked up in the key.
    limb.current.ikJoinedPivot = limb.keys.track->keys[i].time == time ? key.ikJoinedPivot : 0;
    const Point pivot = limb.current.firstPivot;
    PlaceLimbPivotAt(record, limb, pivot, hasLinks);
}

void ComputeLimbPivotAtTime(SkeletonRecord& record, LimbRecord& limb, int time) {
    if (limb.keys.records.empty()) return;
    const int part = GetLimbPartId(record, limb);
    const int i = FindLimbKeyAtOrBeforeTime(record, part, time);
    const LimbKeyRecord &key = limb.keys.records[i],
                        &former = limb.keys.records[GetPrevLimbKeyIndex(record, part, i)];
    LimbKeyRecord& pose = limb.current;
    const auto toLocal = [&](Point& point) { point = LimbPointToLocal(limb, record.rootMatrix, point); };
    RunForwardKinematics(record, false);
    // Where the point chosen by the former key lies on the present pose, in the space in which
    // keys store it.
    Point formerPivot = GetPivotOf(limb, former);
    toLocal(formerPivot);
    if (i > 0 && KeepsFormerPivot(former, key) && !CarriesItsObject(record, limb, time)) {
        // Both points belong to the same hand or foot, so the way between them is kept while the
        // former one returns to its stored place. If that was stored at x = 10 and is found at
        // 10.2, a new pivot found at 12.2 is held at 12, and the limb moves by -0.2.
        Point pivot = GetPivotOf(limb, key);
        toLocal(pivot);
        pivot -= formerPivot;
        pivot += former.firstPivot;
        pose.firstPivot = pose.secondPivot = pivot;
        PlaceLimbPivotAt(record, limb, pivot);
    } else {
        pose.secondPivot = formerPivot;
        pose.ikTarget = limb.baseWorld * pose.endPosition;
    }
    // Both branches leave ikTarget in world space, while a key stores it in object space.
    toLocal(pose.ikTarget);
}

bool StaysPlanted(const LimbRecord& limb, int i) {
    const auto& keys = limb.keys.records;
    return i > 0 && keys[i].ikJoinedPivot && keys[i].ikBlend == 1 && IsHeld(keys[i]) && IsHeld(keys[i - 1]);
}

static bool IsStretched(const LimbRecord& limb) {
    constexpr float STRETCHED = 0.999f;  // of the limb's length
    // The end is measured from shoulder or hip, so its length is the reach in use. With a straight
    // length of 40, more than 39.96 counts as stretched.
    return Length(limb.current.endPosition) > STRETCHED * GetStraightLength(limb);
}

bool HoldsOutOfReach(const LimbRecord& limb, int i) {
    // Space and blend come from the key but the stretch from the current posture, which must have
    // been evaluated for this key beforehand.
    const LimbKeyRecord& key = limb.keys.records[i];
    return key.ikSpace == kObjectSpace && key.ikBlend == 1 && IsStretched(limb);
}

static Vec GetWayToHold(const SkeletonRecord& record, LimbRecord& limb, const LimbKeyRecord& key) {
    return LimbPointFromLocal(limb, record.rootMatrix, key.firstPivot) - GetPivotOf(limb, key);
}

bool IsWhereKeyHoldsIt(const SkeletonRecord& record, LimbRecord& limb, const LimbKeyRecord& key) {
    return IsHeld(key) && Length(GetWayToHold(record, limb, key)) <= kSamePlace * limb.totalLength;
}

// Both hold the hand or foot in one place.
static bool StaysAtPivotOf(const LimbRecord& limb, const LimbKeyRecord& former, const LimbKeyRecord& key) {
    // When the keys turn about different points, their first pivots can't be compared; secondPivot
    // then tells where the former key's point lies at this key. With a total length of 40 the two
    // places may differ by 0.04.
    const Point& place = LimbKeyIKStateDiffers(former, key) ? key.secondPivot : key.firstPivot;
    return Distance(place, former.firstPivot) <= kSamePlace * limb.totalLength;
}

void FollowFormerPivot(SkeletonRecord& record, LimbRecord& limb, int i) {
    LimbKeyList& list = limb.keys;
    const int formerKey = GetPrevLimbKeyIndex(record, GetLimbPartId(record, limb), i);
    // Nothing to do without an earlier key, or for a free key, which has no pivot to follow.
    if (formerKey >= i || !IsHeld(list.records[i])) return;
    const LimbKeyRecord& former = list.records[formerKey];
    LimbKeyRecord& key = list.records.Edit(i);
    key.secondPivot = key.firstPivot;
    if (LimbKeyIKStateDiffers(former, key)) {
        // Replaces the current posture by that of the key's time. A caller that works at another
        // time has to evaluate again.
        EvaluatePosture(record, list.track->keys[i].time);
        RunForwardKinematics(record, false);
        const auto find = [&](const LimbKeyRecord& choice) {
            return LimbPointToLocal(limb, record.rootMatrix, GetPivotOf(limb, choice));
        };
        key.secondPivot = find(former);
        // The pose found may lie off the place that the key has stored. Its own pivot shows by how
        // much, and the former one is shifted alike: stored at 5 and found at 5.3, both move by
        // -0.3.
        if (limb.limbMatrix.exists)
            key.secondPivot += key.firstPivot - find(key);  // it is where its object is now
    }
    // The flag is cleared here but not set, so a key that slides goes on sliding even where the
    // places coincide.
    if (IsHeld(former) && !StaysAtPivotOf(limb, former, key)) key.ikJoinedPivot = 0;
}

KeyUnderAnchor GetKeyUnderAnchor(const LimbKeyRecord& key) {
    if (!IsHeld(key)) return FreeUnderAnchor;
    return key.ikJoinedPivot ? PlantedUnderAnchor : SlidingUnderAnchor;
}

// When the key still has the place of the one before it.
static void JoinFormerPivot(const SkeletonRecord& record, LimbRecord& limb, int i) {
    LimbKeyRecord& key = limb.keys.records.Edit(i);
    const int former = GetPrevLimbKeyIndex(record, GetLimbPartId(record, limb), i);
    // Unlike FollowFormerPivot, this can set the flag as well as clear it. A free key, or one
    // without a key before it, counts as joined.
    key.ikJoinedPivot = !IsHeld(key) || former == i || StaysAtPivotOf(limb, limb.keys.records[former], key);
}

void GiveBackAnchoredKeys(const SkeletonRecord& record, LimbRecord& limb) {
    const KeyTrack& track = *limb.keys.track;
    // Taken and cleared ahead of the early return, so that it takes effect once, even when no keys
    // are left.
    const bool isNextJoined = std::exchange(limb.savedJoinedPivot, 0);
    if (limb.keys.records.empty()) return;
    if (limb.keyedWhileHeld && track.HasKeyAtTime(limb.heldTime)) {
        const int i = track.FindKeyAtOrBeforeTime(limb.heldTime);
        // A key that was sliding matches neither case and stays as it is.
        if (limb.keyedWhileHeld == FreeUnderAnchor) {
            LimbKeyRecord& key = limb.keys.records.Edit(i);
            key.ikBlend = 0;
            key.ikSpace = key.ikJoinedPivot = 0;
        } else if (limb.keyedWhileHeld == PlantedUnderAnchor) {
            JoinFormerPivot(record, limb, i);
        }
    }
    // Behind the last key the index lies past the end of the list, hence the bound.
    const int next = track.FindKeyAfterTime(limb.heldTime);
    if (isNextJoined && next < int(limb.keys.records.size())) JoinFormerPivot(record, limb, next);
}

bool IsOnTiltedFootstep(const SkeletonRecord& record, int side, int time) {
    const FootprintTrack& track = record.footsteps;
    if (IsFreeFormAtTime(record, time) || track.sideLists[side].empty()) return false;
    // Relies on the phases with ground contact being numbered below InAir.
    return track.GetPhaseAt(side, time) < InAir && IsTilted(track, track.GetFootstepIndexAt(side, time));
}

void KeepLegPivotContinuous(SkeletonRecord& record, int time, int side) {
    LimbRecord& leg = record.legs[side];
    // At a key the pose is the key's own; the knee needs matching to the pivot between keys.
    if (leg.hasExtraLink || leg.keys.records.empty() || leg.keys.track->HasKeyAtTime(time)) return;
    const LimbKeyRecord& key = leg.keys.records[leg.keys.track->FindKeyAtOrBeforeTime(time)];
    if (!key.ikSpace || key.ikBlend == 0 || IsOnTiltedFootstep(record, side, time)) return;
    const bool isHeldInAir = key.footstepPhase == InAir && !IsFreeFormAtTime(record, time);
    if (isHeldInAir) return;  // it goes on to its footstep, and rolls over nothing
    Point pivot;
    Vec toEnd;
    // The pivot is found from the foot's world matrix, so the foot has to be placed first.
    RunEnd(record, leg);
    GetCurrentPivot(leg, pivot, toEnd);
    EvaluateLegBendWithGround(leg, time, record.comMatrix, pivot);
}

}  // namespace kavel
