// Props hang from the centre of mass or a hand, in position and rotation apart. A pose of a prop holds its
// own place and its offsets to every parent, so that it can change hands without a jump.
//
// Run forward kinematics before placing props or taking their offsets.
#pragma once

#include <span>

#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/math/values.h"

class Matrix3;

namespace kavel {

struct PropKeyList;
struct SkeletonRecord;

enum PropParent : int { NoPropParent, PropOnCentreOfMass, PropOnRightHand, PropOnLeftHand };

// The pose at a time. Without keys nothing is written.
void EvaluatePropAtTime(const PropKeyList& list, int time, PropKeyRecord& out);
// The same where some keys have another pose.
struct ChangedPropKey {
    int key = 0;
    PropKeyRecord pose;
};
void EvaluatePropAtTime(const PropKeyList& list, int time, std::span<const ChangedPropKey> changed,
                        PropKeyRecord& out);
void BlendPropKeyRecords(float t, const PropKeyRecord& a, const PropKeyRecord& b, PropKeyRecord& out);

// Where a parent holds the prop. The parent is a part: turn, right arm or left arm.
void GetPropPlacementForParent(const SkeletonRecord& record, const PropKeyRecord& pose, int parent,
                               Rotation& rotation, Point& point);
// The prop's own place, from the parents that it hangs from.
void ComputePropFromParents(const SkeletonRecord& record, PropKeyRecord& pose);
void SetPropKeyFromMatrix(PropKeyRecord& pose, const Matrix3& node);

// Places a prop that hangs from something, then renews its offsets to the other parents.
void ComputePropParentOffsets(const SkeletonRecord& record, PropKeyRecord& pose);
// The offsets alone: to the parents that the prop does not hang from, or to all of them.
void ComputePropParentOffsetsEx(const SkeletonRecord& record, PropKeyRecord& pose, bool all);

// Whether a key lets go of a prop that a hand held, to fly to the next key. What is put down has the same
// place there, or there is none.
bool IsThrownAtKey(const SkeletonRecord& record, const PropKeyList& list, int key);
// A key as it would be if the body and hands were at its time as they are now. What is thrown starts from the
// hand.
PropKeyRecord GetPropKeyInPosture(const SkeletonRecord& record, const PropKeyList& list, int key);

// How far it is from what carries it. On layers its place in the world is an offset as well: they begin with
// that.
void ScalePropOffsets(PropKeyRecord& pose, float ratio, int firstOffset = PropOnCentreOfMass);

// A prop on the other side of the body: what one rig holds in a hand the other one gets into the other hand.
PropKeyRecord MirrorPropOnto(const SkeletonRecord& record, const SkeletonRecord& source, PropKeyRecord pose);

// Keys, each with the posture at its time: the rig is then left in the last of them.
// Offsets of the keys from first on, before end. Those of upper layers stay.
void RecomputePropKeyOffsets(SkeletonRecord& record, PropKeyList& list, int first, int end);
// Of all keys of all props. Whoever changes how hands move runs it, or a prop jumps where it changes hands.
void RecomputeAllPropKeyOffsets(SkeletonRecord& record);
// Each key hangs from the hand that the line along the prop passes nearer, or from the centre of mass when
// neither is in reach.
void AssignPropParentsByHandDistance(SkeletonRecord& record, int part, PropKeyList& list);

// Files. The keys only: read the track too and let the list check both.
void WritePropKeyRecord(const PropKeyRecord& pose);
void ReadPropKeyRecord(PropKeyRecord& pose);
void WritePropKeyList(const PropKeyList& list);
void ReadPropKeyList(PropKeyList& list);

}  // namespace kavel
