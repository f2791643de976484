// Footsteps on slopes. Where feet lie tells of the ground under them, though they roll, and stand on their
// toes.
#pragma once

namespace kavel {

struct FootprintTrack;
struct SkeletonRecord;

// Lays the footsteps that were found in a motion as its feet lie on them. One that was moved off the slope
// still lies as those around it, and so do others beside that one.
void TiltFootstepsToFeet(FootprintTrack& track, SkeletonRecord& motion);

}  // namespace kavel
