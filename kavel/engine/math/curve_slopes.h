// How steeply a smooth curve passes its points. It leads hardly beyond those that have a near neighbour, and
// a level stretch stays level.
#pragma once

#include "kavel/engine/math/curve_point.h"

namespace kavel {

// By the ways to a point and on from it: that of the line between its neighbours.
double GetLineSlope(CurvePoint before, CurvePoint after);
// The same within limits, but at a peak that of the parabola.
double GetSmoothSlope(CurvePoint before, CurvePoint after);
// At the first or last point as the parabola, by the ways between it, the next one and that beyond.
double GetEndSlope(CurvePoint nearest, CurvePoint further);

}  // namespace kavel
