// Makes a rig's motion from its footsteps. The footprint track's segments say when feet touch down and lift
// off; at each of them the centre of mass, the legs and the upper body get their keys, and passes over the
// whole record turn these into a motion.
#pragma once

#include "kavel/engine/math/values.h"

namespace kavel {

struct SkeletonRecord;

// The whole motion, in place of what there was.
void GenerateFootstepAnimation(SkeletonRecord& record);

// What follows from keys and footsteps after either changed: of the whole motion, or over a time range.
void RecomputeFootstepMotion(SkeletonRecord& record, bool whole, int from, int to);
// The same over a range without the heights over the footsteps, which stay as they are stored.
void AdaptMotionToFootsteps(SkeletonRecord& record, int from, int to);

// Steps of it.
void GenerateComKeysFromSegments(SkeletonRecord& record);  // place and heading alone
void GenerateSegmentKeys(SkeletonRecord& record, int from, int to);
bool IsSegmentKeyPoint(const SkeletonRecord& record, int segment, int from, int to);
void ComputeSupportHeadings(SkeletonRecord& record);
// The feet's footsteps now and next; the legs' targets are set to them. A side without footsteps gives -1.
void LoadSegmentStepPositions(SkeletonRecord& record, int segment, int current[2], int next[2],
                              Point nextPositions[2]);
void SetSegmentHeading(SkeletonRecord& record, int segment, const int current[2]);

}  // namespace kavel
