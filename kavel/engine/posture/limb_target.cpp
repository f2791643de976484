/*
 * Carries targets, pivots and end rotations between the rig's space and that of an IK object, and
 * makes rotations relative to a carrier or to a digit's mount. The helpers at the top settle which
 * frame applies and where a mirror image needs its z axis flipped; the functions below build on
 * them. The digit functions read the pose's orientation, so it has to be up to date and in the
 * rig's space before they run.
 */
#include "kavel/engine/posture/limb_target.h"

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
Matrix ObjectFrame(const LimbRecord& limb, const float frame[16]) {
    // Without an object the limb's own matrix is used as it stands, and frame plays no part.
    if (!HasLimbIKObjectMatrix(limb)) return limb.limbMatrix;
    Matrix object;
    MatrixInverseMultiply(frame, limb.limbMatrix, object);
    return object;
}

Matrix InverseObjectFrame(const LimbRecord& limb, const float frame[16]) {
    Matrix inverse = ObjectFrame(limb, frame);
    MatrixInvertRigid(inverse, inverse);
    return inverse;
}

// m + 8 is the third column. Flipping it turns a mirror image into a proper rotation, which a
// quaternion can hold, and back again.
void NegateColumnZ(Matrix& m) {
    VecScale(-1, m + 8);
}

// Its matrix is a mirror image.
bool IsRightHand(const LimbRecord& limb) {
    return limb.limbSide != kLeftSide && limb.hand.kind == 0;
}

// The left limbs are mirror images.
void MirrorRotation(const LimbRecord& limb, float q[4]) {
    if (limb.limbSide == kLeftSide) QuatMirror(q);
}

Matrix EndRotation(const LimbRecord& limb) {
    Matrix turn;
    MatrixSetRotationFromQuat(limb.current.pose.orientation, turn);
    return turn;
}

// How a digit is mounted on the hand or foot as it stands now.
Rotation DigitMount(const LimbRecord& limb, const Matrix& endRotation, int digit) {
    Matrix base = limb.hand.digits[digit].base;
    if (limb.limbSide == kLeftSide) NegateColumnZ(base);
    MatrixMultiply(endRotation, base, base);
    Rotation mount;
    MatrixToQuat(base, mount);
    return mount;
}

// As far as their turns go.
bool HasSameMountAsLast(const LimbRecord& limb, int digit) {
    // The first twelve floats are the three axes; the translation after them is left out. digit
    // must be at least 1.
    const float *base = limb.hand.digits[digit].base, *last = limb.hand.digits[digit - 1].base;
    return std::equal(base, base + 12, last);
}

}  // namespace

bool HasLimbIKObjectMatrix(const LimbRecord& limb) {
    return limb.limbMatrix.exists;
}

bool IsHeldByIKObject(const LimbRecord& limb, const LimbKeyRecord& key) {
    return key.ikSpace == kObjectSpace && key.ikBlend > 0 && HasLimbIKObjectMatrix(limb);
}

void LimbPointToLocal(const LimbRecord& limb, const float frame[16], const float point[4], float out[4]) {
    MatrixTransformVec4(InverseObjectFrame(limb, frame), point, out);
}

void LimbPointFromLocal(const LimbRecord& limb, const float frame[16], const float point[4], float out[4]) {
    MatrixTransformVec4(ObjectFrame(limb, frame), point, out);
}

void LimbRotationToLocal(const LimbRecord& limb, const float frame[16], const float rotation[4],
                         float out[4]) {
    MatrixMultiplyQuat(InverseObjectFrame(limb, frame), rotation, out);
}

// Also leaves the target in the pose, as it is before it goes into the object's space. firstPivot
// must already be in the rig's space.
void ConvertLimbKeyToObjectSpace(LimbRecord& limb, float target[4], float pivot[4], float orientation[4],
                                 const float frame[16]) {
    LimbKeyRecord& pose = limb.current;
    MatrixTransformVec4(limb.linkWorld[4], pose.endPosition, pose.ikTarget);
    const Matrix toObject = InverseObjectFrame(limb, frame);
    MatrixTransformVec4(toObject, pose.ikTarget, target);
    MatrixTransformVec4(toObject, pose.firstPivot, pivot);
    MatrixMultiplyQuat(toObject, pose.pose.orientation, orientation);
}

void TakeEndOrientation(LimbRecord& limb) {
    // Flipped in a copy, so the hand's own matrix stays mirrored.
    Matrix end = limb.hand.worldMatrix;
    if (IsRightHand(limb)) NegateColumnZ(end);
    MatrixToQuat(end, limb.current.pose.orientation);
}

// The way from a held orientation to the rotation: out of the object's space, mirrored again for a
// right hand, then relative to the carrier. With ease and an ikBlend of 0.25 the rotation goes a
// quarter of the way from the present one; at 1 it is replaced.
void UpdateLimbTargetRotation(LimbRecord& limb, const float carrier[16], const float frame[16], bool ease) {
    HandFootPose& pose = limb.current.pose;
    Matrix held;
    MatrixSetRotationFromQuat(pose.orientation, held);
    MatrixMultiply(ObjectFrame(limb, frame), held, held);
    if (IsRightHand(limb)) NegateColumnZ(held);
    MatrixInverseMultiply(carrier, held, held);
    Rotation rotation;
    MatrixToQuat(held, rotation);
    if (ease && limb.current.ikBlend < 1)
        SlerpAligned(limb.current.ikBlend, pose.rotation, rotation, pose.rotation);
    else
        pose.rotation = rotation;
}

void MirrorHandRotation(LimbRecord& limb, const float m[16]) {
    HandFootPose& pose = limb.current.pose;
    QuatMirror(pose.rotation);
    MatrixMultiplyQuat(m, pose.rotation, pose.orientation);
}

// Expresses the first link of each digit in the object's space, where it no longer depends on how
// the hand turns. A left limb's rotation is mirrored in a copy, so the link's own is unchanged.
void ComputeDigitRotations(LimbRecord& limb, const float frame[16]) {
    const Matrix toObject = InverseObjectFrame(limb, frame), endRotation = EndRotation(limb);
    for (int digit = 0; digit < limb.hand.digitCount; ++digit) {
        DigitRecord::Link& link = limb.current.pose.digits[digit].links[0];
        Rotation local = link.rotation;
        MirrorRotation(limb, local);
        QuatMultiplyRev(DigitMount(limb, endRotation, digit), local, local);
        MatrixMultiplyQuat(toObject, local, link.derivedRotation);
    }
}

// Takes the steps of ComputeDigitRotations backwards: out of the object's space, off the mount,
// and mirrored last. Without an object the kept rotation is taken as it is.
void ComputeLimbLinkRelativeRotations(LimbRecord& limb, const float frame[16]) {
    const bool hasObject = HasLimbIKObjectMatrix(limb);
    const Matrix fromObject = ObjectFrame(limb, frame), endRotation = EndRotation(limb);
    Rotation toMount;
    for (int digit = 0; digit < limb.hand.digitCount; ++digit) {
        // Toes are mounted side by side, all turned alike.
        if (digit == 0 || !HasSameMountAsLast(limb, digit))
            QuatInverse(DigitMount(limb, endRotation, digit), toMount);
        DigitRecord::Link& link = limb.current.pose.digits[digit].links[0];
        Rotation held = link.derivedRotation;
        if (hasObject) MatrixMultiplyQuat(fromObject, held, held);
        QuatMultiply(held, toMount, link.rotation);
        MirrorRotation(limb, link.rotation);
    }
}

void HandKindMatrix(float out[16], const LimbRecord& limb) {
    MatrixIdentity(out);
    if (limb.hand.kind == 0)
        EulerToMatrix(0, -kHalfPi, 0, out);
    else
        EulerToMatrix(kPi, kHalfPi, 0, out);
}

void ComputeHandOffsetMatrix(float out[16], const LimbRecord& limb) {
    constexpr float kZAxis[3] = {0, 0, 1};
    Matrix quarterTurn, halfTurn, mount;
    AxisAngleToMatrix(kZAxis, kHalfPi, quarterTurn);
    EulerToMatrix(0, 0, kPi, halfTurn);
    MatrixMultiply(quarterTurn, halfTurn, halfTurn);
    HandKindMatrix(mount, limb);
    // The mount's inverse comes first, so the mount times this result gives the combined turn
    // again.
    MatrixInverseMultiply(mount, halfTurn, out);
}

}  // namespace kavel
