/*
 * Measures angles between directions, converts directions to pitch and yaw and back, and turns
 * vectors about an axis.
 */
#include "kavel/core/vectors.h"

#include "kavel/core/matrices.h"

namespace kavel {

double VecAngleXZ(const float a[3], const float b[3]) {
    // The negated test catches NaN as well as a zero length before the division.
    const double lengths = std::hypot(a[0], a[2]) * std::hypot(b[0], b[2]);
    if (!(lengths > 0)) return 0;
    return ClampedAcos((double(a[0]) * b[0] + double(a[2]) * b[2]) / lengths);
}

void AnglesToDirection(float pitch, float yaw, float out[4]) {
    out[0] = std::sin(yaw) * std::cos(pitch);
    out[1] = -std::sin(pitch);
    out[2] = std::cos(pitch) * std::cos(yaw);
    out[3] = 1;
}

// Expects a unit vector, since the pitch comes from y alone.
void DirectionToAngles(float* pitch, float* yaw, const float direction[3]) {
    *pitch = float(-ClampedAsin(direction[1]));
    *yaw = std::atan2(direction[0], direction[2]);
}

void RotateVectorAboutAxis(const float v[3], const float axis[3], float angle, float out[3]) {
    // The axis may have any length but zero; the caller's copy is not changed.
    float unit[3] = {axis[0], axis[1], axis[2]};
    VecNormalize(unit);
    float rotation[16];
    AxisAngleToMatrix(unit, -angle, rotation);
    AffineTransformPoint(v, rotation, out);
}

}  // namespace kavel
