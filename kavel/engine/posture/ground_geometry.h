// Angles on the ground and between a leg and its footstep.
#pragma once

#include "kavel/engine/math/values.h"

namespace kavel {

// In the vertical plane through b along the direction: the point at distance radius from b that lies at
// distance reach from a, as its elevation seen from b and its height over it. Upright when there is none.
void SolveCircleReach(const Vec& a, const Vec& b, const Vec& direction, float radius, float reach,
                      float* angle, float* height);

// From a to b; negative when the turn is right-handed about the vertical.
float SignedAngleAboutUp(const Vec& a, const Vec& b);

}  // namespace kavel
