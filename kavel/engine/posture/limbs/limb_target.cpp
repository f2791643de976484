/*
 * Converts targets, pivots and turns of hands and feet between the rig's space, IK-object space
 * and the frame of what carries them. The conversions share one matrix, ObjectFrame, and its
 * inverse, so what is stored through the one is read back through the other. Mirrored limbs need
 * extra steps: a mirror image has no quaternion, so an axis is flipped before such a matrix
 * becomes a rotation. The digit functions build on the orientation in the current posture, which
 * must be up to date when they are called.
 */
#include "kavel/engine/posture/limbs/limb_target.h"

#include <algorithm>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/limb_record.h"

namespace kavel {
namespace {

// The space in which targets and pivots are kept, seen from the rig's placement.
Matrix ObjectFrame(const LimbRecord& limb, const Matrix& frame) {
    if (!HasLimbIKObjectMatrix(limb)) return limb.limbMatrix;
    // Takes the rig's placement out of the object's matrix. The inverse therefore leads a point
    // first through frame and then into the object. Without an object, frame plays no part.
    return InverseRigid(frame) * limb.limbMatrix;
}

Matrix InverseObjectFrame(const LimbRecord& limb, const Matrix& frame) {
    Matrix inverse = ObjectFrame(limb, frame);
    inverse = InverseRigid(inverse);
    return inverse;
}

void NegateColumnZ(Matrix& m) {
    m.z *= -1;
}

// Its matrix is a mirror image.
bool IsRightHand(const LimbRecord& limb) {
    return limb.limbSide != kLeftSide && limb.hand.kind == 0;
}

// The left limbs are mirror images.
void MirrorRotation(const LimbRecord& limb, Rotation& q) {
    if (limb.limbSide == kLeftSide) q = Mirrored(q);
}

Matrix EndRotation(const LimbRecord& limb) {
    return QuatToMatrix(limb.current.pose.orientation);
}

// How a digit is mounted on the hand or foot as it stands now.
Rotation DigitMount(const LimbRecord& limb, const Matrix& endRotation, int digit) {
    // Works on a copy: flipping z turns the mirrored base of a left digit into a proper turn,
    // which a quaternion can hold.
    Matrix base = limb.hand.digits[digit].base;
    if (limb.limbSide == kLeftSide) NegateColumnZ(base);
    base = endRotation * base;
    return MatrixToQuat(base);
}

// As far as their turns go.
bool HasSameMountAsLast(const LimbRecord& limb, int digit) {
    const Matrix& base = limb.hand.digits[digit].base;
    const Point& last = limb.hand.digits[digit - 1].base.x;
    // Runs over the floats of the axes and stops at the origin, so digits that sit apart but are
    // turned alike count as equal.
    return std::equal(base.Floats(), base.origin.Floats(), last.Floats());
}

}  // namespace

bool HasLimbIKObjectMatrix(const LimbRecord& limb) {
    return limb.limbMatrix.exists;
}

bool IsHeldByIKObject(const LimbRecord& limb, const LimbKeyRecord& key) {
    return key.ikSpace == kObjectSpace && key.ikBlend > 0 && HasLimbIKObjectMatrix(limb);
}

Point LimbPointToLocal(const LimbRecord& limb, const Matrix& frame, const Point& point) {
    return InverseObjectFrame(limb, frame) * point;
}

Point LimbPointFromLocal(const LimbRecord& limb, const Matrix& frame, const Point& point) {
    return ObjectFrame(limb, frame) * point;
}

Rotation LimbRotationToLocal(const LimbRecord& limb, const Matrix& frame, const Rotation& rotation) {
    return MatrixMultiplyQuat(InverseObjectFrame(limb, frame), rotation);
}

void ConvertLimbKeyToObjectSpace(LimbRecord& limb, Point& target, Point& pivot, Rotation& orientation,
                                 const Matrix& frame) {
    // Expects firstPivot in world space, as ChoosePlantedPivot leaves it, not in object space as
    // keys keep it. The converted values go to the parameters.
    LimbKeyRecord& pose = limb.current;
    pose.ikTarget = limb.baseWorld * pose.endPosition;
    const Matrix toObject = InverseObjectFrame(limb, frame);
    target = toObject * pose.ikTarget;
    pivot = toObject * pose.firstPivot;
    orientation = MatrixMultiplyQuat(toObject, pose.pose.orientation);
}

void TakeEndOrientation(LimbRecord& limb) {
    Matrix end = limb.hand.worldMatrix;
    // Without the flip a right hand's matrix would be no rotation. UpdateLimbTargetRotation flips
    // the axis again on the way back.
    if (IsRightHand(limb)) NegateColumnZ(end);
    limb.current.pose.orientation = MatrixToQuat(end);
}

void TurnOrientationAlong(const LimbRecord& limb, const Rotation& former, HandFootPose& pose) {
    // What has come on top of the former rotation: from 30 to 50 degrees about one axis, a turn of
    // 20. If nothing changed it is the identity, and both products leave their values alone.
    const Rotation turn = pose.rotation * Inverse(former);
    pose.orientation = (IsRightHand(limb) ? Mirrored(turn) : turn) * pose.orientation;
    pose.footstepRotation = turn * pose.footstepRotation;
}

void UpdateLimbTargetRotation(LimbRecord& limb, const Matrix& carrier, const Matrix& frame, bool ease) {
    HandFootPose& pose = limb.current.pose;
    // The orientation goes from object space to the rig's, then into that of the carrier. The
    // carrier's matrix must belong to the new pose already, as an old one would let the hand turn
    // along with the limb.
    Matrix held = ObjectFrame(limb, frame) * QuatToMatrix(pose.orientation);
    if (IsRightHand(limb)) NegateColumnZ(held);
    held = InverseRigid(carrier) * held;
    const Rotation rotation = MatrixToQuat(held);
    // An IK blend of 0.25 goes a quarter of the way from the present rotation to the held one.
    if (ease && limb.current.ikBlend < 1)
        pose.rotation = SlerpAligned(pose.rotation, rotation, limb.current.ikBlend);
    else
        pose.rotation = rotation;
}

void MirrorHandRotation(LimbRecord& limb, const Matrix& m) {
    HandFootPose& pose = limb.current.pose;
    pose.rotation = Mirrored(pose.rotation);
    // Derived from the rotation just mirrored, so the order of these two lines matters.
    pose.orientation = MatrixMultiplyQuat(m, pose.rotation);
}

void ComputeDigitRotations(LimbRecord& limb, const Matrix& frame) {
    const Matrix toObject = InverseObjectFrame(limb, frame), endRotation = EndRotation(limb);
    for (int digit = 0; digit < limb.hand.digitCount; ++digit) {
        DigitRecord::Link& link = limb.current.pose.digits[digit].links[0];
        Rotation local = link.rotation;
        MirrorRotation(limb, local);
        // Puts the digit's turn on its mount before going to object space.
        // ComputeLimbLinkRelativeRotations undoes these steps in the opposite order, mirroring
        // last, so the two must change together.
        local = local * DigitMount(limb, endRotation, digit);
        link.derivedRotation = MatrixMultiplyQuat(toObject, local);
    }
}

void ComputeLimbLinkRelativeRotations(LimbRecord& limb, const Matrix& frame, float weight) {
    const bool hasObject = HasLimbIKObjectMatrix(limb);
    const Matrix fromObject = ObjectFrame(limb, frame), endRotation = EndRotation(limb);
    // Kept from one digit to the next. Side and end rotation are the same throughout the loop, so
    // if digit 1 matches 0 and 2 matches 1, one inverse serves all three.
    Rotation toMount;
    for (int digit = 0; digit < limb.hand.digitCount; ++digit) {
        // Toes are mounted side by side, all turned alike.
        if (digit == 0 || !HasSameMountAsLast(limb, digit))
            toMount = Inverse(DigitMount(limb, endRotation, digit));
        DigitRecord::Link& link = limb.current.pose.digits[digit].links[0];
        Rotation held = link.derivedRotation;
        if (hasObject) held = MatrixMultiplyQuat(fromObject, held);
        held = held * toMount;
        MirrorRotation(limb, held);
        link.rotation = weight < 1 ? SlerpAligned(link.rotation, held, weight) : held;
    }
}

Matrix HandKindMatrix(const LimbRecord& limb) {
    Matrix out;
    if (limb.hand.kind == 0)
        SetTurn(out, EulerToMatrix(0, -kHalfPi, 0));
    else
        SetTurn(out, EulerToMatrix(kPi, kHalfPi, 0));
    return out;
}

Matrix ComputeHandOffsetMatrix(const LimbRecord& limb) {
    constexpr Vec kZAxis = {0, 0, 1};
    const Matrix quarterTurn = AxisAngleToMatrix(kZAxis, kHalfPi);
    const Matrix halfTurn = quarterTurn * EulerToMatrix(0, 0, kPi);
    const Matrix mount = HandKindMatrix(limb);
    // Starts by undoing HandKindMatrix, so a change to the mount changes this result too.
    return InverseRigid(mount) * halfTurn;
}

}  // namespace kavel
