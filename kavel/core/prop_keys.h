// Props hang from the centre of mass or a hand, in position and rotation apart. A pose of a prop holds its
// own place and its offsets to every parent, so that it can change hands without a jump.
#pragma once

namespace kavel {

struct PropKeyList;
struct PropKeyRecord;
struct SkeletonRecord;

void EvaluatePropAtTime(const PropKeyList& list, int time, PropKeyRecord& out);

// Where a parent holds the prop. The parent is a part: turn, right arm or left arm.
void GetPropPlacementForParent(const SkeletonRecord& record, const PropKeyRecord& pose, int parent,
                               float rotation[4], float point[4]);

// Places a prop that hangs from something, then renews its offsets to the other parents.
void ComputePropParentOffsets(const SkeletonRecord& record, PropKeyRecord& pose);
// The offsets alone: to the parents that the prop does not hang from, or to all of them.
void ComputePropParentOffsetsEx(const SkeletonRecord& record, PropKeyRecord& pose, bool all);

// Keys from first on, before end: their offsets from the posture at their times.
void RecomputePropKeyOffsets(SkeletonRecord& record, PropKeyList& list, int first, int end);

}  // namespace kavel
