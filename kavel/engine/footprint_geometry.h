// Footsteps have a position and a heading in engine axes and a matrix in host axes, which can be tilted too.
#pragma once

namespace kavel {

struct FootprintTrack;

// From positions and headings to matrices: level ones, or with the tilt that they have.
void SetFootstepMatrices(FootprintTrack& track);
void RebuildFootstepMatrices(FootprintTrack& track);

// Back from the matrix of one footstep.
void UpdateFootstepHeading(FootprintTrack& track, int footstep);

}  // namespace kavel
