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
    bool isHeld = false;  // at that time: it goes on over the ground, but no higher or lower
};

// How far the clip goes from the earlier time to the later one, and where it is then. The body starts one
// frame behind the first key. Height: of the centre of mass, else 0.
struct ClipStep {
    Point way = {0, 0, 0, 0};
    Vec position = {0, 0, 0};
};
ClipStep GetClipStep(const ClipMoment& moment, bool withHeight);

void TurnWay(float heading, Point& way);  // as the clip lies on the path
void LayOnPath(const ClipMoment& moment, Point& way);  // the same, in strides of the rig

// Moves the record's centre of mass on by what both clips go, and stores the frame in its flow path. The
// first frame takes the height of the outgoing clip.
void IntegrateFlowStep(SkeletonRecord& record, int frame, const ClipMoment& from, const ClipMoment& to,
                       float weight, bool withHeight);

float GetGroundUnder(SkeletonRecord& clip, int time);  // where the feet of the clip are down

// The heading with which a clip goes on where another one is left. The angle is what the user adds, in
// degrees.
float ComputeTransitionHeading(const ClipMoment& from, const ClipMoment& to, float angle);

}  // namespace kavel
