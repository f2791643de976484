// The frame of a side's footsteps at any time: on a footstep its own, between two of them on the way from
// one to the next. Leg keys are kept relative to it, and so follow when footsteps move.
//
// Side 0 is the right foot. Frames are in engine axes. A side without footsteps has none, and the output
// stays as it is.
#pragma once

#include "kavel/engine/math/values.h"

namespace kavel {

struct FootprintTrack;

void GetFootstepFrameAt(const FootprintTrack& track, int side, int time, Matrix& frame);
void InterpolateFootstepFrame(const FootprintTrack& track, int side, int time, Matrix& frame);

// The lower of both sides' frames; 0 without footsteps. A body comes down to a lower footstep by a part of
// its leg length only while it stands on a higher one.
float GetLowerFootstepHeightAt(const FootprintTrack& track, int time, float legLength);

}  // namespace kavel
