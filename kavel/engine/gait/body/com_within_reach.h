// The legs have to reach the feet that stand while the body goes from one to the other: where its way leads
// too far from them it would sink.
#pragma once

#include "kavel/engine/math/values.h"

namespace kavel {

struct FootprintTrack;
struct SkeletonRecord;
struct StepSegment;

// The feet that are about to leave the ground or just came down.
struct SupportingFeet {
    SupportingFeet(const FootprintTrack& track, const StepSegment& segment);

    int count = 0;
    Vec place;  // between them
    Vec apart;  // from one to the other
    Vec ahead;
};

// Horizontal keys where somebody steps from one foot onto the other: the legs still have to reach the feet,
// and who walks needn't go down for that.
void InsertComKeysWithinReach(SkeletonRecord& record);

}  // namespace kavel
