/*
 * Poses arms and legs at a time and keeps held hands and feet at their targets. For a limb with
 * keys, PoseLeg or PoseArm first brings the key state in limb.current to the time; its ikSpace
 * then decides between EvaluateLimbPosture, which follows the keys, and HoldLimb, which runs the
 * same evaluation and then moves the limb to its target. Both rely on limb.baseWorld, so the
 * functions that loop over limbs update it beforehand, and for arms the clavicles and the spine
 * before that. Limbs are split over two passes by IsInPass. Some entry points end with forward
 * kinematics for the whole rig, others leave that to the caller.
 */
#include "kavel/engine/posture/limbs/limb_evaluation.h"

#include <algorithm>
#include <array>

#include "kavel/engine/keys/key_record_operations.h"
#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/keys/rotation_curves.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/chain_kinematics.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/hand_foot_evaluation.h"
#include "kavel/engine/posture/limbs/limb_key_evaluation.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

bool HasKeys(const LimbRecord& limb) {
    return !limb.keys.records.empty();
}

// An anchored limb shows the pose of its anchor's time.
int TimeOfLimb(const LimbRecord& limb, int time) {
    return limb.holdFlag ? limb.heldTime : time;
}

// Each limb belongs to exactly one pass, so running both poses none twice. Without a layer below,
// a limb falls into BeforeLayerSum whatever its retargetState.
bool IsInPass(const SkeletonRecord& record, const LimbRecord& limb, LimbPass pass) {
    const bool waitsForLayers = record.layerBelow && limb.retargetState;
    return waitsForLayers == (pass == LimbPass::AfterLayerSum);
}

// Reads the state in limb.current, not the keys, so that state has to be brought to the wanted
// time first. While footsteps make the motion no limb counts as held.
bool IsHeldInObjectSpace(const SkeletonRecord& record, const LimbRecord& limb) {
    return !record.footsteps.makesMotion && limb.current.ikSpace == kObjectSpace;
}

// What is blended between the pose of the keys and the one that holds the hand or foot.
struct LimbPose {
    // Takes copies, so a caller can go on solving the same pose and blend back to this one
    // afterwards.
    explicit LimbPose(const LimbKeyRecord& pose)
        : upperRotation(pose.upperRotation), endRotation(pose.pose.rotation) {
        std::copy_n(pose.joint, 4, joint.begin());
    }

    std::array<float, 4> joint;
    Rotation upperRotation;
    Rotation endRotation;
};

// Draws the current pose towards the former one, all the way at weight 0.
void BlendFrom(const LimbPose& former, float weight, LimbKeyRecord& pose) {
    // A former joint of 1.0 and a current one of 2.0 give 1.25 at weight 0.25. The rotation of the
    // hand or foot isn't blended here; HoldLimb does that itself.
    for (int i = 0; i < 4; ++i) pose.joint[i] = former.joint[i] + (pose.joint[i] - former.joint[i]) * weight;
    pose.upperRotation = SlerpAligned(former.upperRotation, pose.upperRotation, weight);
}

void UpdateWorldBase(const SkeletonRecord& record, LimbRecord& limb) {
    if (IsLegLimb(limb))
        UpdateLegWorldBase(record, limb);
    else
        UpdateArmWorldBase(record, limb);
}

// The target follows the end of a limb that nothing holds.
void UpdateTargetFromEnd(LimbRecord& limb) {
    // Needs both baseWorld and endPosition to be current, so after a change of joints
    // LimbForwardKinematics runs first.
    limb.current.ikTarget = limb.baseWorld * limb.current.endPosition;
}

void UpdateFootOrientation(const SkeletonRecord& record, LimbRecord& leg) {
    HandFootPose& foot = leg.current.pose;
    foot.orientation = MatrixMultiplyQuat(record.comMatrix, foot.rotation);
}

// An offset of a layer is added to the end position and bend plane of the layers below, and to where a horse
// link points.
void EvaluateLayerOffset(LimbRecord& limb, int time) {
    const KeyTrack& track = *limb.keys.track;
    const auto& keys = limb.keys.records;
    // A key index with a fraction: 2.3 at key 2 leaves a way of 0.3 towards key 3. From the last
    // key on, next is the key itself, so its values stay.
    const double parameter = track.GetEasedKeyParameter(time, true);
    InterpolateLimbEndAtKeyIndex(limb, parameter, limb.current.endPosition);
    const int key = track.FindKeyAtOrBeforeTime(time), next = std::min(key + 1, track.GetNumKeys() - 1);
    const float way = float(parameter - key);
    limb.current.swivel = CosineEaseLerp(way, keys[key].swivel, keys[next].swivel);
    for (int j = 1; j < 4; ++j) {
        const float from = keys[key].joint[j];
        // Takes the short way round: from 3.0 to -3.0 radians the joint runs up to about 3.28 and
        // not back through 0.
        const float to = from + ShortestAngleBetween(keys[next].joint[j], from);
        limb.current.joint[j] = CosineEaseLerp(way, from, to);
    }
}

// The target and the pivot of the keys, which lie in the space of the IK object, as the rig sees them.
void EvaluateObjectTarget(const SkeletonRecord& record, LimbRecord& limb, int time) {
    LimbKeyRecord& pose = limb.current;
    EvaluateLimbTargetAtTime(record, limb, time, pose.ikTarget, pose.firstPivot);
    // The order matters: limbMatrix carries the target out of the keys' space first, and for a
    // limb with an IK object the inverse of the root matrix then takes it into the rig's space.
    // The pivot is left as the keys give it.
    pose.ikTarget = limb.limbMatrix * pose.ikTarget;
    if (!HasLimbIKObjectMatrix(limb)) return;
    const Matrix toRig = InverseRigid(record.rootMatrix);
    pose.ikTarget = toRig * pose.ikTarget;
}

// The limb and its hand or foot from their keys, for a limb whose base in the world is up to date. One that
// is held in object space gets its target only.
void EvaluateLimbPosture(const SkeletonRecord& record, LimbRecord& limb, int time) {
    constexpr float kHeld = 0.002f, kFree = 0.0001f;
    LimbKeyRecord& pose = limb.current;
    RotationCurves curves;
    // On a layer that isn't solved after the sum, a leg is done with its offset and its foot. An
    // arm goes on through the full evaluation below.
    if (record.layerBelow && !limb.retargetState) {
        EvaluateLayerOffset(limb, time);
        if (IsLegLimb(limb)) return EvaluateHandOrFootAtTime(record, limb, time, curves);
    }
    // The limb comes before its hand or foot, as both share the curves gathered here. Forward
    // kinematics needs the joints of both and gives the end position used below.
    EvaluateLimbAtTime(record, limb, time, curves);
    EvaluateHandOrFootAtTime(record, limb, time, curves);
    LimbForwardKinematics(limb);

    const bool followsObject = HasLimbIKObjectMatrix(limb);
    const bool isOnGround = IsLegLimb(limb) && pose.footstepPhase != InAir;
    // A foot on the ground that follows an object outside object space keeps the target it has,
    // unless its blend is as good as zero.
    if (isOnGround && followsObject && pose.ikSpace != kObjectSpace && pose.ikBlend > kHeld) return;
    if (record.footsteps.makesMotion || (pose.ikBlend < kFree && !followsObject)) {
        UpdateTargetFromEnd(limb);
    } else if (pose.ikSpace == kObjectSpace) {
        EvaluateObjectTarget(record, limb, time);
    } else {
        // The keyed pose has to be saved before the solver overwrites the joints. With a blend of
        // 0.5 the limb ends halfway between its keyed joints and those that reach the interpolated
        // end. Blending joints moves the end again, hence the second forward kinematics before the
        // target is read.
        const LimbPose keyed(pose);
        EvaluateLimbEndAtTime(record, limb, time, pose.endPosition);
        SolveLimbIK(limb);
        BlendFrom(keyed, pose.ikBlend, pose);
        LimbForwardKinematics(limb);
        UpdateTargetFromEnd(limb);
    }
}

// The state of an arm's key at a time. Pivots belong to the key at or before it.
void UpdateArmKeyState(const SkeletonRecord& record, LimbRecord& arm, int time) {
    // The arm must have keys, since the key found here is used as an index without a check.
    const int part = GetLimbPartId(record, arm);
    const int key = FindLimbKeyAtOrBeforeTime(record, part, time);
    const LimbKeyRecord& from = arm.keys.records[key];
    const LimbKeyRecord& to = arm.keys.records[GetNextLimbKeyIndex(record, part, key)];
    LimbKeyRecord& pose = arm.current;
    CopyPivotChoice(from, pose);
    pose.ikJoinedPivot = from.ikJoinedPivot;
    pose.firstPivot = from.firstPivot;
    const bool staysHeld = from.ikSpace == kObjectSpace && to.ikSpace == kObjectSpace;
    const bool isAtKey = arm.keys.track->keys[key].time == time;
    // Between keys the arm is held if both keys hold it; at a key its own space counts. With a
    // holding key at 10 and a free one at 20 the arm is held at 10 but not at 15. IsHeldByKeys
    // follows the same rule.
    pose.ikSpace = isAtKey ? from.ikSpace : staysHeld ? kObjectSpace : 0;
}

// Poses a limb that is held in object space: its hand or foot stays at the target of the keys. Leaves the
// matrices of the rest of the rig as they are.
void HoldLimb(SkeletonRecord& record, LimbRecord& limb, int time, FootHold hold) {
    const bool isLeg = IsLegLimb(limb);
    LimbKeyRecord& pose = limb.current;
    time = TimeOfLimb(limb, time);
    // Stays false for a limb without keys, which is then held from whatever limb.current contains.
    bool isAtKey = false;
    if (HasKeys(limb)) {
        const int key = FindLimbKeyAtOrBeforeTime(record, GetLimbPartId(record, limb), time);
        isAtKey = limb.keys.track->keys[key].time == time;
        EvaluateLimbPosture(record, limb, time);
        if (!isLeg) PlaceForearm(limb);
    }
    // A limb can't be held by something that hangs from it, as each would wait for the other's
    // place. It keeps its keyed pose and the target follows its end.
    if (CarriesItsObject(record, limb, time)) {
        if (isLeg) UpdateFootOrientation(record, limb);
        return UpdateTargetFromEnd(limb);
    }
    // A foot's rotation is relative to the centre of mass, a hand's to the last link of its arm.
    const Matrix& carrier = isLeg ? record.comMatrix : limb.lastLinkWorld;
    // A key that holds the limb has the held pose itself, also one that holds it in part.
    const bool isBlended = pose.ikBlend < 1 && !(isAtKey && pose.ikBlend > 0);
    UpdateLimbTargetRotation(limb, carrier, record.rootMatrix, isBlended);
    if (isLeg) UpdateFootOrientation(record, limb);

    if (isBlended) LimbForwardKinematics(limb);
    // Taken after the first update of the target rotation and before the solving below, so it is
    // the end of the blend that stands for weight 0.
    const LimbPose keyed(pose);

    // For an arm the first update was made as for a limb held in part. It is repeated as for one
    // held in full, to give the other end of the blend.
    if (!isLeg && isBlended && pose.ikSpace != 0)
        UpdateLimbTargetRotation(limb, carrier, record.rootMatrix, false);
    // Arms go to their pivots whatever hold says; legs do so with FootHold::OnPivots alone.
    if (!isLeg || hold == FootHold::OnPivots) SetLimbPivotFromKey(record, limb, time, true);
    if (isLeg && hold == FootHold::OnPivots) {
        // The leg is told by its address, so it has to be an element of record.legs: a copy of the
        // first leg would be taken for the second.
        KeepLegPivotContinuous(record, time, &limb == &record.legs[0] ? 0 : 1);
        if (IsLimbKeyBodySpaceAtTime(record, limb, time))
            ComputeLimbLinkRelativeRotations(limb, record.rootMatrix, isBlended ? pose.ikBlend : 1);
    }
    if (!isBlended) return;
    // The end rotation needs its own blend, and the changed joints need forward kinematics again,
    // or endPosition would still belong to the solved pose.
    BlendFrom(keyed, pose.ikBlend, pose);
    pose.pose.rotation = SlerpAligned(keyed.endRotation, pose.pose.rotation, pose.ikBlend);
    LimbForwardKinematics(limb);
}

// The key state comes first because the test for object space reads it. HoldLimb gets the plain
// time, as it looks up the held time of an anchored limb itself.
void PoseLeg(SkeletonRecord& record, LimbRecord& leg, int time, FootHold hold) {
    UpdateLimbKeyStateAtTime(record, leg, TimeOfLimb(leg, time));
    if (IsHeldInObjectSpace(record, leg)) return HoldLimb(record, leg, time, hold);
    EvaluateLimbPosture(record, leg, TimeOfLimb(leg, time));
    UpdateFootOrientation(record, leg);
}

void PoseArm(SkeletonRecord& record, LimbRecord& arm, int time) {
    UpdateArmKeyState(record, arm, TimeOfLimb(arm, time));
    // The hold has no effect on an arm; some value has to be passed.
    if (IsHeldInObjectSpace(record, arm)) return HoldLimb(record, arm, time, FootHold::OnPivots);
    EvaluateLimbPosture(record, arm, TimeOfLimb(arm, time));
}

// Clavicle angles of the arms in this pass come first, then the matrices of both clavicles, then
// the spine, and then each arm's base, which is built from the last two. Moving a step up would
// place the arms on the shoulders of an earlier pose.
void PoseArms(SkeletonRecord& record, int time, LimbPass pass) {
    for (LimbRecord& arm : record.Arms()) {
        if (IsInPass(record, arm, pass) && HasKeys(arm))
            InterpolateLimbKeyScalars(arm.keys, TimeOfLimb(arm, time), arm.current.clavicle);
    }
    UpdateClavicleMatrices(record);
    RunChainForwardKinematics(record.spine);  // the shoulders hang from its end
    for (LimbRecord& arm : record.Arms()) {
        if (!IsInPass(record, arm, pass)) continue;
        UpdateArmWorldBase(record, arm);
        if (HasKeys(arm))
            PoseArm(record, arm, time);
        else if (IsHeldInObjectSpace(record, arm))
            HoldLimb(record, arm, time, FootHold::OnPivots);
    }
}

}  // namespace

bool IsHeldByKeys(const SkeletonRecord& record, const LimbRecord& limb, int time) {
    KeySegment s;
    // Without keys the current state decides.
    if (!GetLimbKeySegment(record, GetLimbPartId(record, limb), time, &s))
        return IsHeldInObjectSpace(record, limb);
    const auto isHeld = [&limb](int key) { return limb.keys.records[key].ikSpace == kObjectSpace; };
    return isHeld(s.first) && (isHeld(s.second) || limb.keys.track->keys[s.first].time == time);
}

int FindLimbThatMoves(const SkeletonRecord& record, int moved, int time) {
    if (IsPropPartId(moved)) {
        const PropRecord& prop = GetBaseLayer(record).props[moved - part::Prop1];
        const PropKeyRecord& pose =
            prop.keys.records.empty()
                ? prop.current
                : prop.keys.records[prop.keys.track->GetLinkTrackSegment(time, 0).first];
        // The position's space is looked at before the rotation's: a prop placed by the left hand
        // and turned by the right one moves with the left arm. Between keys the earlier key
        // counts.
        for (const int hand : {pose.posSpace, pose.rotSpace}) {
            if (hand == PropOnRightHand) return part::RightArm;
            if (hand == PropOnLeftHand) return part::LeftArm;
        }
        return -1;
    }
    int part = -1, digits = -1;
    return GetLimbGroupParts(moved, &part, &digits) ? part : -1;
}

bool CarriesItsObject(const SkeletonRecord& record, const LimbRecord& limb, int time) {
    return FindLimbThatMoves(record, limb.limbMatrix.carrier, time) == GetLimbPartId(record, limb);
}

bool PoseLegs(SkeletonRecord& record, int time, FootHold hold, LimbPass pass) {
    bool isOneHeld = false;
    for (LimbRecord& leg : record.Legs()) {
        if (!IsInPass(record, leg, pass)) continue;
        UpdateLegWorldBase(record, leg);
        if (!HasKeys(leg)) continue;
        PoseLeg(record, leg, time, hold);
        // Asked after PoseLeg, which has just set the state for this time. Legs of the other pass
        // and legs without keys don't count.
        isOneHeld |= IsHeldInObjectSpace(record, leg);
    }
    return isOneHeld;
}

void EvaluateLimbs(SkeletonRecord& record, int time, FootHold hold, LimbPass pass) {
    PoseLegs(record, time, hold, pass);
    PoseArms(record, time, pass);
}

bool HasLimbsAfterLayerSum(const SkeletonRecord& record) {
    const auto isAfter = [&record](const LimbRecord& limb) {
        return IsInPass(record, limb, LimbPass::AfterLayerSum);
    };
    return std::ranges::any_of(record.Legs(), isAfter) || std::ranges::any_of(record.Arms(), isAfter);
}

void EvaluateLegs(SkeletonRecord& record, int time, FootHold hold, LimbPass pass) {
    // If no leg is held, the legs are posed but the matrices of the rig aren't renewed here.
    if (PoseLegs(record, time, hold, pass)) RunForwardKinematics(record, false);
}

// Goes by the ikSpace already in leg.current and doesn't fetch it from the keys for this time, so
// the legs must have been evaluated before.
void EvaluateLegsInObjectSpace(SkeletonRecord& record, int time, LimbPass pass) {
    for (LimbRecord& leg : record.Legs()) {
        if (!IsInPass(record, leg, pass)) continue;
        UpdateLegWorldBase(record, leg);
        if (HasKeys(leg) && IsHeldInObjectSpace(record, leg)) EvaluateLimbInObjectSpace(record, leg, time);
    }
}

void EvaluateArmsInObjectSpace(SkeletonRecord& record, int time, LimbPass pass) {
    // Runs even if no arm turns out to be held, so the rig's matrices are renewed in either case.
    RunForwardKinematics(record, false);
    for (LimbRecord& arm : record.Arms()) {
        if (IsInPass(record, arm, pass) && IsHeldInObjectSpace(record, arm))
            EvaluateLimbInObjectSpace(record, arm, time);
    }
}

void EvaluateLimbInObjectSpace(SkeletonRecord& record, LimbRecord& limb, int time) {
    if (!IsLegLimb(limb)) {  // the body may have moved
        // The arm's base is taken from the end of the spine, so the spine has to be in place
        // before UpdateWorldBase. A leg needs the centre of mass alone.
        PlaceOnComMatrix(record, record.spine);
        RunChainForwardKinematics(record.spine);
    }
    UpdateWorldBase(record, limb);
    HoldLimb(record, limb, time, FootHold::OnPivots);
    RunForwardKinematics(record, false);
}

void UpdateClavicleMatrices(SkeletonRecord& record) {
    for (LimbRecord& arm : record.Arms()) {
        const bool isRight = &arm == &record.arms[0];
        const float side = isRight ? 1 : -1;
        float angles[2];
        for (int a = 0; a < 2; ++a) {
            float& angle = arm.current.clavicle[a];
            // The limit is written back into the current pose, so later readers see the clamped
            // angle as well.
            angle = std::clamp(angle, -kHalfPi, kHalfPi);
            // Mirrors the left side: 0.2 with a second angle of 0.1 gives 0.3 on the right and
            // -0.3 on the left. In figure mode the second angles are left out.
            angles[a] = side * (record.figureMode ? angle : angle + arm.second.clavicle[a]);
        }
        Matrix& clavicle = arm.clavicleLocal;
        SetTurn(clavicle, EulerToMatrixReversed(angles[0], 0, angles[1]));
        // Turns the bone's axis round for the left arm, so the end can be given as a positive
        // length along z on both sides.
        if (!isRight) clavicle.z *= -1;
        clavicle.origin = arm.baseOffset * side;
        const Vec end = {0, 0, arm.baseSize[0]};
        arm.baseInBody.origin = AffineTransformPoint(end, clavicle);
    }
}

void UpdateHipAttachPoints(SkeletonRecord& record) {
    SetTurn(record.pelvisLocal, QuatToMatrix(record.pelvisCurrent.rotation));
    for (int i = 0; i < 2; ++i) {
        // The first leg lies on the positive side of the pelvis' z axis, the second on the
        // negative: 10 from the centre gives +10 and -10.
        const float side = i == 0 ? 1 : -1;
        record.legs[i].baseInBody.origin = record.pelvisLocal.z * (side * record.pelvisDims[CentreToHip]);
    }
}

void UpdateLegWorldBase(const SkeletonRecord& record, LimbRecord& leg) {
    Matrix base = leg.baseInBody;
    // The offset is added before the centre of mass is applied, so it turns with the body.
    base.origin += leg.legOffset;
    leg.baseWorld = record.comMatrix * base;
}

// Turns with the body, not with the spine that carries it.
void UpdateArmWorldBase(const SkeletonRecord& record, LimbRecord& arm) {
    arm.baseWorld = record.comMatrix * arm.baseInBody;
    // Replaces the origin from the line above and keeps its turn. It needs the clavicle's end from
    // UpdateClavicleMatrices and an up-to-date spine.
    arm.baseWorld.origin = AffineTransformPoint(arm.baseInBody.origin, record.spine.endWorld);
}

}  // namespace kavel
