// The gait as the body goes through it, for those who place the body over the feet.
#pragma once

#include <vector>

namespace kavel {

struct FootprintTrack;
struct StepSegment;

// Who jumps leaves the ground and lands with both feet, also where one of them does so a moment later.
// Everything else is as in the track's own segments.
std::vector<StepSegment> GetSegmentsOfBody(const FootprintTrack& track, float legLength);

}  // namespace kavel
