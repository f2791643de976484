// A leg may add ways of its own to that of its foot, so that this stands or takes a step. They must not
// stretch it: a foot out of reach is dragged along, and the knee snaps as it comes back. One leg and one way
// for each frame, both from the hip on, as the world lies.
#pragma once

#include <vector>

#include "kavel/engine/math/values.h"

namespace kavel {

// How far the foot is out of reach, at most.
double MeasureDrag(const std::vector<Point>& legs, float length, const std::vector<Point>& ways);

// What is out of reach comes nearer little by little, before and after. In the air, where the foot isn't
// held, a leg that is nearly stretched keeps its knee bent a little. What the frames behind the last leg add
// is small.
void KeepWithinReach(const std::vector<Point>& legs, float length, const std::vector<float>& held,
                     std::vector<Point>& ways);

}  // namespace kavel
