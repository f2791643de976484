// The angles of a chain's links, all at once.
#pragma once

namespace kavel {

struct Rotation;

// Three for each link, as QuatToEulerAngles has them without an order; the turns about z, y and x lie in the
// places 0, 1 and 2 that chain keys keep them in.
void ComputeChainAngles(const Rotation* rotations, int links, float* angles);

}  // namespace kavel
