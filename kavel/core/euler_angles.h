// Three angles in one of the host's six Euler orders: 0 xyz, 1 xzy, 2 yzx, 3 yxz, 4 zxy, 5 zyx. Radians,
// slot 0 for the axis that turns first.
#pragma once

struct Quat;

namespace kavel {

// The quaternion of the angles, in the hemisphere of the reference.
void EulerToQuatAligned(float out[4], const float reference[4], const float angles[3], int order);

// Replaces the angles by those of q that lie nearest to them, so that curves run on without jumps. Angles
// that are not finite count as 0.
void QuatToEulerOrdered(const Quat& q, float angles[3], int order);

// Curves and tangents keep the three components in an order of their own. SwapEulerAxes goes there and back.
void SwapEulerAxes(const float angles[3], float out[3]);

// Where the tangents of a slot are kept: the component, and the sign of its values.
struct EulerComponent {
    int axis;
    int sign;
};
EulerComponent ReorderEulerComponents(int slot, int order);
EulerComponent ReorderEulerComponentsInverse(int slot, int order);

// Puts a, b and -c into the slots of an order.
void ArrangeEulerForOrder(float out[3], float a, float b, float c, int order);

}  // namespace kavel
