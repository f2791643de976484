/*
 * Works out where a prop is from the parent that carries it and, the other way round, which
 * offsets give that place from each parent. In a pose, index 0 of rotations and points is the
 * prop's own place, 1 to 3 are the offsets to the centre of mass, right hand and left hand, and
 * points 4 and 5 are hand offsets along the body's axes. The own place must be current before
 * offsets are taken, since they are computed from index 0. Both directions read the rig's current
 * matrices, so recomputing the keys of a list poses the rig at each key's time first.
 */
#include "kavel/engine/posture/prop_keys.h"

#include <algorithm>
#include <utility>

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

// False for NoPropParent, so that a prop that hangs from nothing keeps its own place in
// ComputePropFromParents.
bool IsParent(int space) {
    return space >= PropOnCentreOfMass && space <= PropOnLeftHand;
}

// The place in a pose's points of a hand's offset along the axes of the centre of mass.
int BodyAxesOffset(PropParent hand) {
    // Right hand 2 gives point 4 and left hand 3 gives point 5. Pass hands only: the centre of
    // mass would give 3, which is the left hand's ordinary offset.
    return hand + 2;
}

// Offsets do not depend on how the rig is displayed.
Matrix3 ParentTransform(const SkeletonRecord& record, PropParent parent) {
    Matrix3 transform;
    GetLinkTransform(record, PartOf(parent), IsHand(parent) ? kHandLink : 0, transform);
    transform.NoScale();
    return transform;
}

Rotation RotationOf(const Matrix3& m) {
    Rotation out;
    const Quat q(m);
    for (int i = 0; i < 4; ++i) out[i] = q[i];
    return out;
}

Point3 ToPoint3(const Vec& p) {
    return {p.x, p.y, p.z};
}

Point StorePoint(const Point3& p) {
    Point out;
    for (int i = 0; i < 3; ++i) out[i] = p[i];
    out.w = 1;
    return out;
}

// GetPropPlacementForParent multiplies this offset by the parent's rotation to get the prop's
// rotation back, so the order of the factors has to match there.
void ComputePropRotationOffset(const SkeletonRecord& record, PropParent parent, PropKeyRecord& pose) {
    const Rotation of = RotationOf(ParentTransform(record, parent));
    pose.rotations[parent] = pose.rotations[0] * Inverse(of);
}

void ComputePropPointOffsets(const SkeletonRecord& record, PropParent parent, PropKeyRecord& pose) {
    const Point3 own = ToPoint3(pose.points[0]);
    const Matrix3 transform = ParentTransform(record, parent);
    pose.points[parent] = StorePoint(own * Inverse(transform));
    if (!IsHand(parent)) return;
    const Matrix3 toBody = Inverse(ParentTransform(record, PropOnCentreOfMass));
    // Both places are taken into the axes of the centre of mass and subtracted, which leaves the
    // way from hand to prop without the hand's own rotation. A prop at (5, 0, 2) and a hand at (3,
    // 0, 1) in those axes give (2, 0, 1).
    pose.points[BodyAxesOffset(parent)] = StorePoint(own * toBody - transform.Translation() * toBody);
}

// From the right hand to the left, along the axes of the centre of mass.
Point ComputeHandToHandVector(const SkeletonRecord& record) {
    const Matrix toBody = InverseRigid(record.comMatrix);
    const Point right = AffineTransformPoint(record.arms[0].current.ikTarget, toBody);
    const Point left = AffineTransformPoint(record.arms[1].current.ikTarget, toBody);
    Point out = left - right;
    out.w = 1;
    return out;
}

void ShowPostureAt(SkeletonRecord& record, int time) {
    EvaluatePosture(record, time);
    RunForwardKinematics(record, true);
}

}  // namespace

void EvaluatePropAtTime(const PropKeyList& list, int time, PropKeyRecord& out) {
    EvaluatePropAtTime(list, time, {}, out);
}

void EvaluatePropAtTime(const PropKeyList& list, int time, std::span<const ChangedPropKey> changed,
                        PropKeyRecord& out) {
    if (list.records.empty()) return;
    const KeySegment s = list.track->GetLinkTrackSegment(time, 0);
    // A changed pose stands in for the stored one at the ends of the segment and at its neighbours
    // alike, and the list itself stays untouched. If a key is given twice, the first entry counts.
    const auto at = [&](int key) -> const PropKeyRecord& {
        const auto found = std::ranges::find(changed, key, &ChangedPropKey::key);
        return found == changed.end() ? list.records[key] : found->pose;
    };
    const PropKeyRecord &first = at(s.first), &second = at(s.second);
    // What hangs from a parent lies still there, whatever it does before and after: a key on another parent
    // doesn't bend its way.
    const auto neighbour = [&](int key, const PropKeyRecord& other,
                               int PropKeyRecord::*space) -> const PropKeyRecord& {
        // Example: the first key is on the right hand (2) and the previous one on the centre of
        // mass (1), so the first key serves as its own predecessor. If the first key has no
        // parent, its neighbours are used as they are.
        const PropKeyRecord& record = at(key);
        return first.*space && record.*space != first.*space ? other : record;
    };
    const PropKeyRecord& turnedBefore = neighbour(s.previous, first, &PropKeyRecord::rotSpace);
    const PropKeyRecord& turnedAfter = neighbour(s.following, second, &PropKeyRecord::rotSpace);
    const PropKeyRecord& placedBefore = neighbour(s.previous, first, &PropKeyRecord::posSpace);
    const PropKeyRecord& placedAfter = neighbour(s.following, second, &PropKeyRecord::posSpace);

    // Parents are not blended: those of the first key hold until the segment ends. The offsets to
    // all parents are interpolated meanwhile, so that the next parent's are ready at the switch.
    out.posSpace = first.posSpace;
    out.rotSpace = first.rotSpace;
    for (int i = 0; i < 4; ++i) {
        // A quaternion and its negative are the same rotation. Each key is brought to the sign of
        // the one beside it, or the curve could take the long way round.
        const Rotation &from = first.rotations[i], to = Aligned(second.rotations[i], from);
        InterpolateTCBQuat(*list.track, Aligned(turnedBefore.rotations[i], from), from, to,
                           Aligned(turnedAfter.rotations[i], to), 0, s, out.rotations[i]);
    }
    for (int i = 0; i < 7; ++i)
        out.points[i] = InterpolateTCBVector(*list.track, placedBefore.points[i], first.points[i],
                                             second.points[i], placedAfter.points[i], 0, s);
}

// The parents change over only when t reaches 1; at 0.99 they are still those of a. Points 0 to 5
// are blended, while the one after them stays as it was in out.
void BlendPropKeyRecords(float t, const PropKeyRecord& a, const PropKeyRecord& b, PropKeyRecord& out) {
    constexpr int kBlendedPoints = 6;
    const PropKeyRecord& holding = t < 1 ? a : b;
    out.posSpace = holding.posSpace;
    out.rotSpace = holding.rotSpace;
    for (int i = 0; i < 4; ++i) out.rotations[i] = SlerpAligned(a.rotations[i], b.rotations[i], t);
    for (int i = 0; i < kBlendedPoints; ++i) out.points[i] = Lerp(a.points[i], b.points[i], t);
}

void GetPropPlacementForParent(const SkeletonRecord& record, const PropKeyRecord& pose, int parentPart,
                               Rotation& rotation, Point& point) {
    const PropParent parent = ParentOfPart(record, parentPart);
    // The prop may take its rotation from the body while its place follows something else. With
    // rotSpace 1, posSpace 2 and the right arm as part, rotations[1] and points[4] are used; with
    // rotSpace 2 it would be rotations[2] and points[2].
    const bool turnsWithBody = pose.rotSpace == PropOnCentreOfMass && pose.posSpace != PropOnCentreOfMass;
    const PropParent turning = turnsWithBody ? PropOnCentreOfMass : parent;
    const Matrix3 turningTransform = ParentTransform(record, turning);
    rotation = RotationOf(turningTransform);
    rotation = pose.rotations[turning] * rotation;

    const Matrix3 transform = turning == parent ? turningTransform : ParentTransform(record, parent);
    if (turnsWithBody && IsHand(parent)) {
        // Goes where the hand goes, but does not swing round it when the hand turns.
        const Point3 hand = transform.Translation() * Inverse(turningTransform);
        // A hand at (3, 0, 1) in the body's axes and an offset of (2, 0, 1) make (5, 0, 2),
        // whichever way the hand is turned. The body's transform then takes that back to the
        // world.
        point = StorePoint((hand + ToPoint3(pose.points[BodyAxesOffset(parent)])) * turningTransform);
    } else {
        point = StorePoint(ToPoint3(pose.points[parent]) * transform);
    }
}

void ComputePropFromParents(const SkeletonRecord& record, PropKeyRecord& pose) {
    // Rotation and position can hang from different parents, so each gets its own call and the
    // half that belongs to the other is dropped. Where there is no parent, the copy made here goes
    // back unchanged.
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
    pose.rotations[0] = RotationOf(node);
    pose.points[0] = StorePoint(node.Translation());
}

void ComputePropParentOffsets(const SkeletonRecord& record, PropKeyRecord& pose) {
    ComputePropFromParents(record, pose);
    ComputePropParentOffsetsEx(record, pose, false);
}

void ComputePropParentOffsetsEx(const SkeletonRecord& record, PropKeyRecord& pose, bool all) {
    for (const PropParent parent : kParents) {
        // Without arms there is no hand to measure from, and the stored hand offsets keep their
        // old values.
        if (IsHand(parent) && record.armCount == 0) continue;
        // Unless all is set, what is stored for the parent in use stays as keyed, because the
        // prop's own place is derived from it.
        if (all || pose.rotSpace != parent) ComputePropRotationOffset(record, parent, pose);
        if (all || pose.posSpace != parent) ComputePropPointOffsets(record, parent, pose);
    }
}

// Both limits scale with the arm. With an arm of 60, the offset to the holding hand may differ by
// at most 30 between the key before and this one, and the prop must then travel at least 0.6 to
// the next key. The first and the last key never count, as each lacks a neighbour.
bool IsThrownAtKey(const SkeletonRecord& record, const PropKeyList& list, int key) {
    constexpr float FLIES = 0.01f, IN_REACH = 0.5f;  // of an arm's length
    if (key < 1 || key + 1 >= int(list.records.size())) return false;
    const PropKeyRecord &held = list.records[key - 1], &thrown = list.records[key];
    if (held.posSpace <= PropOnCentreOfMass || thrown.posSpace != NoPropParent) return false;
    const float arm = record.arms[0].totalLength;
    return Distance(held.points[held.posSpace], thrown.points[held.posSpace]) <= IN_REACH * arm &&
           Distance(thrown.points[0], list.records[key + 1].points[0]) >= FLIES * arm;
}

PropKeyRecord GetPropKeyInPosture(const SkeletonRecord& record, const PropKeyList& list, int key) {
    const PropKeyRecord& keyed = list.records[key];
    PropKeyRecord placed = keyed;
    // A thrown key has no parent to be placed by, so it borrows that of the key before, and its
    // own stored offset to that hand gives the place. The rotation's parent is borrowed only if
    // the key has none. Both are put back before returning.
    if (IsThrownAtKey(record, list, key)) {
        const PropKeyRecord& before = list.records[key - 1];
        placed.posSpace = before.posSpace;
        if (!placed.rotSpace) placed.rotSpace = before.rotSpace;
    }
    ComputePropParentOffsets(record, placed);
    placed.posSpace = keyed.posSpace;
    placed.rotSpace = keyed.rotSpace;
    return placed;
}

// The default start leaves point 0, the prop's own place, as it is. Rotations have no length to
// scale.
void ScalePropOffsets(PropKeyRecord& pose, float ratio, int firstOffset) {
    for (int offset = firstOffset; offset <= kHandToHand; ++offset) pose.points[offset] *= ratio;
}

PropKeyRecord MirrorPropOnto(const SkeletonRecord& record, const SkeletonRecord& source, PropKeyRecord pose) {
    const auto otherHand = [](int space) {
        return space == PropOnRightHand ? PropOnLeftHand : space == PropOnLeftHand ? PropOnRightHand : space;
    };
    // All offsets are renewed on the source, since the ones along the body's axes are read below
    // and the pose may not have kept them current.
    ComputePropFromParents(source, pose);
    ComputePropParentOffsetsEx(source, pose, true);
    // It is turned as the body sees it, and lies in the other hand as it did in its own.
    const bool hasParent = source.armCount > 0 && IsParent(pose.posSpace);
    PropKeyRecord onBody = pose;
    // A position on a hand with a rotation on the body makes GetPropPlacementForParent read points
    // 4 and 5, the pair that is swapped next. A prop without a parent, or from a rig without arms,
    // goes by the body alone.
    onBody.posSpace = hasParent ? otherHand(pose.posSpace) : PropOnCentreOfMass;
    onBody.rotSpace = PropOnCentreOfMass;
    const int right = BodyAxesOffset(PropOnRightHand), left = BodyAxesOffset(PropOnLeftHand);
    std::swap(onBody.points[right], onBody.points[left]);
    // The mirror flips the body's y axis: an offset of (1, 2, 3) becomes (1, -2, 3).
    for (int point : {int(PropOnCentreOfMass), right, left}) onBody.points[point].y *= -1;
    // In a mirrored rotation the part along the flipped axis stays and the two others change sign:
    // (0.1, 0.2, 0.3, w) becomes (-0.1, 0.2, -0.3, w).
    for (int axis : {0, 2}) onBody.rotations[PropOnCentreOfMass][axis] *= -1;
    ComputePropFromParents(record, onBody);
    pose.points[0] = onBody.points[0];
    pose.rotations[0] = onBody.rotations[0];

    pose.posSpace = otherHand(pose.posSpace);
    pose.rotSpace = otherHand(pose.rotSpace);
    // The offsets in the pose were measured on the source, so all of them are taken again from the
    // new place and this rig's posture.
    ComputePropParentOffsetsEx(record, pose, true);
    return pose;
}

void RecomputePropKeyOffsets(SkeletonRecord& record, PropKeyList& list, int first, int end) {
    if (record.layerBelow) return;  // what a layer adds to them doesn't depend on its posture
    // The range may reach past the list: from -2 to 100 with five keys covers keys 0 to 4.
    for (int i = std::max(first, 0); i < std::min(end, int(list.records.size())); ++i) {
        ShowPostureAt(record, list.track->keys[i].time);
        list.records.Edit(i).points[kHandToHand] = ComputeHandToHandVector(record);
        ComputePropParentOffsets(record, list.records.Edit(i));
    }
    // Rotations taken from matrices can come back with the opposite sign, so neighbours are
    // matched once all keys are written.
    list.EnforceQuatContinuity();
}

void RecomputeAllPropKeyOffsets(SkeletonRecord& record) {
    if (record.layerBelow) return;
    for (int i = 0; i < 3; ++i) {
        PropKeyList& list = record.props[i].keys;
        for (int key = 0; record.propExists[i] && key < int(list.records.size()); ++key) {
            ShowPostureAt(record, list.track->keys[key].time);
            // Keys are renewed in rising order and written back at once. The throw test thus
            // compares a key with a renewed predecessor and with a successor that is still as
            // stored.
            PropKeyRecord renewed = GetPropKeyInPosture(record, list, key);
            renewed.points[kHandToHand] = ComputeHandToHandVector(record);
            list.records.Edit(key) = renewed;
        }
        if (record.propExists[i]) list.EnforceQuatContinuity();
    }
}

// Only the two parents of each key are written; its offsets stay as they are stored.
void AssignPropParentsByHandDistance(SkeletonRecord& record, int part, PropKeyList& list) {
    const float reach = record.legs[0].linkLength[0];
    for (std::size_t i = 0; i < list.records.size(); ++i) {
        ShowPostureAt(record, list.track->keys[i].time);
        Matrix3 prop;
        GetLinkTransform(record, part, 0, prop);
        const Point3 along = Normalize(prop.Row(2));
        const auto distance = [&](PropParent hand) {
            const Point3 toHand = prop.Translation() - ParentTransform(record, hand).Translation();
            // With an axis of length 1, the cross product's length is the hand's distance from the
            // endless line along the prop. Axis (0, 0, 1) and a hand (3, 4, 10) away give 5; the
            // 10 along the axis doesn't count.
            return Length(CrossProd(along, toHand));
        };
        const float right = distance(PropOnRightHand), left = distance(PropOnLeftHand);
        // At equal distances the left hand gets the prop.
        const PropParent nearer = left > right ? PropOnRightHand : PropOnLeftHand;
        const bool isHeld = record.armCount > 0 && std::min(right, left) <= reach;
        list.records.Edit(i).posSpace = isHeld ? nearer : PropOnCentreOfMass;
        list.records.Edit(i).rotSpace = PropOnCentreOfMass;
    }
}

}  // namespace kavel
