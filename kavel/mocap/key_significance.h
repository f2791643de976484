// Where a motion turns.
#pragma once

#include <span>

#include "kavel/engine/math/values.h"

namespace kavel {

// The motion is looked at so many frames before and behind.
constexpr int kTurningFrames = 3;

// Seven rotations, a frame apart: their axes go back at the middle one.
bool IsRotationTurningPoint(std::span<const float* const, 2 * kTurningFrames + 1> rotations);
// On the ground, from the first point over the second to the third.
bool IsWayBack(const Vec& before, const Vec& point, const Vec& after);

}  // namespace kavel
