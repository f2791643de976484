// Steering along a flow path. The clip path is a coarse picture of the way that the clips go; the redirected
// path is its copy, which crowds turn and move. The frames of the flow path hang from it and follow.
#pragma once

#include "kavel/engine/math/values.h"

namespace kavel {

struct HorizontalKeyList;
struct SkeletonRecord;

// Building.
void BuildClipPathFromSamples(SkeletonRecord& record);  // a key wherever the body got far enough
void ComputeFlowSampleOffsets(SkeletonRecord& record, const HorizontalKeyList& path);  // from the path
void InitializeRedirectedPath(SkeletonRecord& record, const Vec& start);
void RebuildFlowSamplesFromPath(SkeletonRecord& record);

// Directions on the ground. Nothing is written for a path of fewer than two keys.
void GetPathDirectionAtTime(Point& out, const HorizontalKeyList& path, int time);
void GetPathFrameAtTime(const HorizontalKeyList& path, int time, Matrix& matrix, Rotation& rotation);
void GetRedirectedPathDirection(Point& out, const SkeletonRecord& record, int time);
void GetRedirectedPathEndDirection(Point& out, const SkeletonRecord& record);
float GetAngleToPathEnd(const SkeletonRecord& record, int time);
void GetDesiredPathDirection(Point& out, const SkeletonRecord& record, int time);

// What a crowd asks for at a time.
struct DesiredProperties {
    bool useTarget = false;  // go to the target, else with the velocity
    Vec position = {};
    Vec velocity = {};
    Vec target = {};
    bool stopAtTarget = false;
    int intParameter = 0;
    float distanceToTarget = 0;
    float speedFactor = 0;
};
void StoreDesiredProperties(SkeletonRecord& record, int time, const DesiredProperties& desired);

// Turns what lies behind a time to go on as the clips do from there. Returns the angle.
float RealignRedirectedPath(SkeletonRecord& record, int time);
Point AdvanceRedirectedPath(SkeletonRecord& record, int time);

}  // namespace kavel
