#include "kavel/engine/posture/prop_keys.h"

#include <algorithm>

#include "kavel/engine/keys/interpolation.h"
#include "kavel/engine/keys/key_lists.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/base/matrix3.h"

namespace kavel {
namespace {

constexpr PropParent kParents[] = {PropOnCentreOfMass, PropOnRightHand, PropOnLeftHand};

int PartOf(PropParent parent) {
    return parent == PropOnRightHand ? part::RightArm : parent == PropOnLeftHand ? part::LeftArm : part::Turn;
}

// What hung from a hand hangs from the body once the arms are taken away.
PropParent ParentOfPart(const SkeletonRecord& record, int id) {
    if (record.armCount == 0) return PropOnCentreOfMass;
    return id == part::RightArm ? PropOnRightHand : id == part::LeftArm ? PropOnLeftHand : PropOnCentreOfMass;
}

bool IsHand(PropParent parent) {
    return parent != PropOnCentreOfMass;
}

bool IsParent(int space) {
    return space >= PropOnCentreOfMass && space <= PropOnLeftHand;
}

// The place in a pose's points of a hand's offset along the axes of the centre of mass.
int BodyAxesOffset(PropParent hand) {
    return hand + 2;
}

// Offsets do not depend on how the rig is displayed.
Matrix3 ParentTransform(const SkeletonRecord& record, PropParent parent) {
    Matrix3 transform;
    GetLinkTransform(record, PartOf(parent), IsHand(parent) ? kHandLink : 0, transform);
    transform.NoScale();
    return transform;
}

void RotationOf(const Matrix3& m, float out[4]) {
    const Quat q(m);
    for (int i = 0; i < 4; ++i) out[i] = q[i];
}

Point3 ToPoint3(const float p[3]) {
    return {p[0], p[1], p[2]};
}

void StorePoint(const Point3& p, float out[4]) {
    for (int i = 0; i < 3; ++i) out[i] = p[i];
    out[3] = 1;
}

void ComputePropRotationOffset(const SkeletonRecord& record, PropParent parent, PropKeyRecord& pose) {
    Rotation of;
    RotationOf(ParentTransform(record, parent), of);
    QuatMultiplyInverse(pose.rotations[0], of, pose.rotations[parent]);
}

void ComputePropPointOffsets(const SkeletonRecord& record, PropParent parent, PropKeyRecord& pose) {
    const Point3 own = ToPoint3(pose.points[0]);
    const Matrix3 transform = ParentTransform(record, parent);
    StorePoint(own * Inverse(transform), pose.points[parent]);
    if (!IsHand(parent)) return;
    const Matrix3 toBody = Inverse(ParentTransform(record, PropOnCentreOfMass));
    StorePoint(own * toBody - transform.Translation() * toBody, pose.points[BodyAxesOffset(parent)]);
}

// From the right hand to the left, along the axes of the centre of mass.
void ComputeHandToHandVector(const SkeletonRecord& record, float out[4]) {
    Matrix toBody;
    Point right, left;
    MatrixInvertRigid(toBody, record.comMatrix);
    AffineTransformPoint(record.arms[0].current.ikTarget, toBody, right);
    AffineTransformPoint(record.arms[1].current.ikTarget, toBody, left);
    VecSubtract(left, right, out);
    out[3] = 1;
}

void ShowPostureAt(SkeletonRecord& record, int time) {
    EvaluatePosture(record, time, 1);
    RunForwardKinematics(record, true);
}

}  // namespace

void EvaluatePropAtTime(const PropKeyList& list, int time, PropKeyRecord& out) {
    if (list.records.empty()) return;
    const KeySegment s = list.track->GetLinkTrackSegment(time, 0);
    const PropKeyRecord *first = &list.records[s.first], *second = &list.records[s.second];
    const PropKeyRecord *previous = &list.records[s.previous], *following = &list.records[s.following];
    // A key without a parent says nothing about the way to it.
    if (first->posSpace && !previous->posSpace) previous = first;
    if (first->posSpace && !following->posSpace) following = second;

    out.posSpace = first->posSpace;
    out.rotSpace = first->rotSpace;
    for (int i = 0; i < 4; ++i)
        InterpolateTCBQuat(*list.track, previous->rotations[i], first->rotations[i], second->rotations[i],
                           following->rotations[i], 0, s, out.rotations[i]);
    for (int i = 0; i < 7; ++i)
        InterpolateTCBVector(*list.track, previous->points[i], first->points[i], second->points[i],
                             following->points[i], 0, s, out.points[i]);
}

void BlendPropKeyRecords(float t, const PropKeyRecord& a, const PropKeyRecord& b, PropKeyRecord& out) {
    constexpr int kBlendedPoints = 6;
    out.posSpace = a.posSpace;
    out.rotSpace = a.rotSpace;
    for (int i = 0; i < 4; ++i) SlerpAligned(t, a.rotations[i], b.rotations[i], out.rotations[i]);
    for (int i = 0; i < kBlendedPoints; ++i) LerpVector3(t, a.points[i], b.points[i], out.points[i]);
}

void GetPropPlacementForParent(const SkeletonRecord& record, const PropKeyRecord& pose, int parentPart,
                               float rotation[4], float point[4]) {
    const PropParent parent = ParentOfPart(record, parentPart);
    const bool turnsWithBody = pose.rotSpace == PropOnCentreOfMass && pose.posSpace != PropOnCentreOfMass;
    const PropParent turning = turnsWithBody ? PropOnCentreOfMass : parent;
    const Matrix3 turningTransform = ParentTransform(record, turning);
    RotationOf(turningTransform, rotation);
    QuatMultiplyRev(rotation, pose.rotations[turning], rotation);

    const Matrix3 transform = turning == parent ? turningTransform : ParentTransform(record, parent);
    if (turnsWithBody && IsHand(parent)) {
        // Goes where the hand goes, but does not swing round it when the hand turns.
        const Point3 hand = transform.Translation() * Inverse(turningTransform);
        StorePoint((hand + ToPoint3(pose.points[BodyAxesOffset(parent)])) * turningTransform, point);
    } else {
        StorePoint(ToPoint3(pose.points[parent]) * transform, point);
    }
}

void ComputePropFromParents(const SkeletonRecord& record, PropKeyRecord& pose) {
    Rotation rotation = pose.rotations[0], unusedRotation;
    Point point = pose.points[0], unusedPoint;
    if (IsParent(pose.rotSpace))
        GetPropPlacementForParent(record, pose, PartOf(PropParent(pose.rotSpace)), rotation, unusedPoint);
    if (IsParent(pose.posSpace))
        GetPropPlacementForParent(record, pose, PartOf(PropParent(pose.posSpace)), unusedRotation, point);
    pose.rotations[0] = rotation;
    pose.points[0] = point;
}

void SetPropKeyFromMatrix(PropKeyRecord& pose, const Matrix3& node) {
    RotationOf(node, pose.rotations[0]);
    StorePoint(node.Translation(), pose.points[0]);
}

void ComputePropParentOffsets(const SkeletonRecord& record, PropKeyRecord& pose) {
    ComputePropFromParents(record, pose);
    ComputePropParentOffsetsEx(record, pose, false);
}

void ComputePropParentOffsetsEx(const SkeletonRecord& record, PropKeyRecord& pose, bool all) {
    for (const PropParent parent : kParents) {
        if (IsHand(parent) && record.armCount == 0) continue;
        if (all || pose.rotSpace != parent) ComputePropRotationOffset(record, parent, pose);
        if (all || pose.posSpace != parent) ComputePropPointOffsets(record, parent, pose);
    }
}

PropKeyRecord MirrorPropOnto(const SkeletonRecord& record, const SkeletonRecord& source, PropKeyRecord pose) {
    ComputePropFromParents(source, pose);
    ComputePropParentOffsetsEx(source, pose, true);
    PropKeyRecord onBody = pose;
    onBody.posSpace = onBody.rotSpace = PropOnCentreOfMass;
    onBody.points[PropOnCentreOfMass][1] *= -1;
    for (int axis : {0, 2}) onBody.rotations[PropOnCentreOfMass][axis] *= -1;
    ComputePropFromParents(record, onBody);
    pose.points[0] = onBody.points[0];
    pose.rotations[0] = onBody.rotations[0];

    const auto otherHand = [](int space) {
        return space == PropOnRightHand ? PropOnLeftHand : space == PropOnLeftHand ? PropOnRightHand : space;
    };
    pose.posSpace = otherHand(pose.posSpace);
    pose.rotSpace = otherHand(pose.rotSpace);
    ComputePropParentOffsetsEx(record, pose, true);
    return pose;
}

void RecomputePropKeyOffsets(SkeletonRecord& record, PropKeyList& list, int first, int end) {
    if (record.layerBelow) return;  // what a layer adds to them doesn't depend on its posture
    for (int i = std::max(first, 0); i < std::min(end, int(list.records.size())); ++i) {
        ShowPostureAt(record, list.track->keys[i].time);
        ComputeHandToHandVector(record, list.records.Edit(i).points[kHandToHand]);
        ComputePropParentOffsets(record, list.records.Edit(i));
    }
    list.EnforceQuatContinuity();
}

void AssignPropParentsByHandDistance(SkeletonRecord& record, int part, PropKeyList& list) {
    const float reach = record.legs[0].linkLength[0];
    for (std::size_t i = 0; i < list.records.size(); ++i) {
        ShowPostureAt(record, list.track->keys[i].time);
        Matrix3 prop;
        GetLinkTransform(record, part, 0, prop);
        const Point3 along = Normalize(prop.Row(2));
        const auto distance = [&](PropParent hand) {
            const Point3 toHand = prop.Translation() - ParentTransform(record, hand).Translation();
            return Length(CrossProd(along, toHand));
        };
        const float right = distance(PropOnRightHand), left = distance(PropOnLeftHand);
        const PropParent nearer = left > right ? PropOnRightHand : PropOnLeftHand;
        list.records.Edit(i).posSpace = std::min(right, left) > reach ? PropOnCentreOfMass : nearer;
        list.records.Edit(i).rotSpace = PropOnCentreOfMass;
    }
}

}  // namespace kavel
