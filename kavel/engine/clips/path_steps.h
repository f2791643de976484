// The way that two clips go together, frame by frame, while one goes over into the other.
//
// A clip's own way is turned by the heading that it has on the path.
#pragma once

#include "kavel/engine/math/values.h"

namespace kavel {

struct SkeletonRecord;

// A clip at a time of its own, and one frame before it.
struct ClipMoment {
    SkeletonRecord* clip = nullptr;
    int time = 0;
    int before = 0;
    float heading = 0;  // radians
    float strides = 1;  // of the rig, whose legs may have another length: in those of the clip
};

// How far the clip goes over the ground from the earlier time to the later one, and where it is then. The
// body starts one frame behind the first key.
struct ClipStep {
    Point way = {0, 0, 0, 0};
    Vec position = {0, 0, 0};
};
ClipStep GetClipStep(const ClipMoment& moment);

void TurnWay(float heading, Point& way);               // as the clip lies on the path
void LayOnPath(const ClipMoment& moment, Point& way);  // the same, in strides of the rig

// Moves the record's centre of mass on by what both clips go over the ground, and stores the frame in its
// flow path.
void IntegrateFlowStep(SkeletonRecord& record, int frame, const ClipMoment& from, const ClipMoment& to,
                       float weight);

float GetGroundUnder(SkeletonRecord& clip, int time);  // where the feet of the clip are down

// How much higher the ground is in the clip that is left: who climbed stairs there goes on up there. Where no
// key holds the feet of a recording its floor drifts, though by less than two stairs: these count on demand.
float MeasureStairsUp(SkeletonRecord& left, int leftTime, SkeletonRecord& entered, int enteredTime,
                      bool withRecordings);

// The heading with which a clip goes on where another one is left. The angle is what the user adds, in
// degrees.
float ComputeTransitionHeading(const ClipMoment& from, const ClipMoment& to, float angle);

}  // namespace kavel
