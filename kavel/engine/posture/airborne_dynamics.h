// The height of the centre of mass while both feet are off the ground: a parabola under the rig's gravity,
// joined by cubic blends to the keyed heights before and after it.
//
// Heights are those of the vertical keys' height field, times ticks, speeds units per tick. In the blends a
// frame always has 160 ticks.
#pragma once

namespace kavel {

struct SkeletonRecord;

// The height at a time for which the vertical track was evaluated. weight: 1 when it is to be used, 0 when
// there is no flight near.
float EvaluateVerticalWithDynamics(const SkeletonRecord& record, int time, float* weight);

// The cubic Bezier curve through p0, p0 - startSpeed x startScale, p3 - endSpeed x endScale and p3.
float BlendCubic(float s, float p0, float p3, float startSpeed, float endSpeed, float startScale,
                 float endScale);

// The scale between low and high with which the curve falls by the start speed up to s, or rises by the end
// speed from there on, to 0.2 units. An end of the range when none does.
float SolveStartTangentScale(float s, float p0, float p3, float startSpeed, float endSpeed, float endScale,
                             float low, float high);
float SolveEndTangentScale(float s, float p0, float p3, float startSpeed, float endSpeed, float startScale,
                           float low, float high);

}  // namespace kavel
