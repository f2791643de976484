// Footsteps have a position and a heading in engine axes and a matrix in host axes, which can be tilted too.
#pragma once

#include <climits>

#include "kavel/engine/math/values.h"

class Matrix3;

namespace kavel {

struct FootprintTrack;

// From positions and headings to matrices: level ones, or with the tilt that they have.
void SetFootstepMatrices(FootprintTrack& track);
void RebuildFootstepMatrices(FootprintTrack& track);

// Lays a footstep onto a slope, with its heading.
void TiltFootstep(FootprintTrack& track, int footstep, const Vec& up);
bool IsTilted(const FootprintTrack& track, int footstep);

// Puts a footstep where another one lies, with its heading and tilt.
void LayFootstepAs(FootprintTrack& track, int footstep, const FootprintTrack& former, int same);

// The rotation of a footstep in engine axes; and in two steps, first the tilt, then the heading.
Matrix GetFootstepMatrix(const FootprintTrack& track, int footstep);
void GetFootstepHeadingAndTilt(const FootprintTrack& track, int footstep, Matrix& heading, Matrix& tilt);

// Back from the matrix of one footstep.
void UpdateFootstepHeading(FootprintTrack& track, int footstep);
// Those that begin behind a time.
void TransformFootsteps(FootprintTrack& track, const Matrix3& change, int behind = INT_MIN);

float GetStartHeight(const FootprintTrack& track);  // of the lower foot, when both stand from the beginning

// Scripts may give anything: also the place of a node that is scaled or mirrored, which no footprint is.
bool IsFinite(const Matrix3& matrix);
Matrix3 WithoutScale(const Matrix3& place);

}  // namespace kavel
