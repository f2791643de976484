// Motions with layers, for those who play them without being their rig: clips of flows and mixes.
#pragma once

namespace kavel {

struct SkeletonRecord;

// Poses the motion with all its layers. The answer has the sum: the motion itself, when it is the only layer.
SkeletonRecord& PoseWholeMotion(SkeletonRecord& motion, int time);

// Of its centre of mass. Without layers nothing else is posed.
float GetWholeComHeight(SkeletonRecord& motion, int time);

}  // namespace kavel
