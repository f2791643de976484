// The path of a rig whose motion is put together from clips: where its centre of mass is at each frame, and
// how it is turned. Times count from the start of the path. Engine axes.
#pragma once

#include <vector>

#include "kavel/engine/math/values.h"

namespace kavel {

struct FlowPathSample;
struct SkeletonRecord;

// Between two frames the path is straight; before the first and after the last one it stands. Without samples
// the position is the origin, and no rotation is written.
void GetFlowPathPosition(float out[4], const SkeletonRecord& record, int time);
void GetFlowPathPositionXZ(float out[4], const SkeletonRecord& record, int time);  // on the ground
void GetFlowPathVelocity(float out[4], const SkeletonRecord& record, int time);    // travel of the last frame
void GetFlowPathRotation(const SkeletonRecord& record, int time, float out[4]);
bool IsFlowPathNearlyStill(SkeletonRecord& record, int time);  // for 20 frames now

// Signed, about the vertical: from b to a, and from the first time to the second.
float GetHeadingChange(const float a[4], const float b[4]);
float GetFlowPathHeadingChange(const SkeletonRecord& record, int from, int to);

// Sets the sample of a frame; the path grows as far.
void StoreFlowSample(SkeletonRecord& record, int frame, const float position[3], const float rotation[4]);

void AlignFlowSampleRotations(SkeletonRecord& record);  // each in the hemisphere of the one before
void StampFlowSampleTimes(SkeletonRecord& record);      // one frame apart
void RestampFlowSampleTimesAfter(SkeletonRecord& record, int index);

// Moves the path from a time on, each frame by its offset, and all behind by the last one.
void ShiftFlowPathSamples(SkeletonRecord& record, int time, const std::vector<Point>& offsets);

}  // namespace kavel
