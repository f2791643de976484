// Motions with layers, for those who play them without being their rig: clips of flows and mixes.
#pragma once

namespace kavel {

struct SkeletonRecord;
struct Point;

// Poses the motion with all its layers. The answer has the sum: the motion itself, when it is the only layer.
SkeletonRecord& PoseWholeMotion(SkeletonRecord& motion, int time);

// As the motion is posed. A foot high over the body doesn't stand, however still it is: hands carry the body
// then.
bool IsOverBody(SkeletonRecord& motion, const Point& foot);

}  // namespace kavel
