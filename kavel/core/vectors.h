// Vectors of three floats x, y, z. Outputs may share storage with inputs.
#pragma once

#include <algorithm>
#include <cmath>

#include "kavel/core/scalars.h"

namespace kavel {

inline void VecCopy(const float source[3], float out[3]) {
    std::copy_n(source, 3, out);
}

// Scales v in place.
inline void VecScale(float factor, float v[3]) {
    for (int i = 0; i < 3; ++i) v[i] *= factor;
}

inline void VecScaleTo(const float v[3], float factor, float out[3]) {
    for (int i = 0; i < 3; ++i) out[i] = v[i] * factor;
}

inline void VecAdd(const float a[3], const float b[3], float out[3]) {
    for (int i = 0; i < 3; ++i) out[i] = a[i] + b[i];
}

// a - b
inline void VecSubtract(const float a[3], const float b[3], float out[3]) {
    for (int i = 0; i < 3; ++i) out[i] = a[i] - b[i];
}

inline void LerpVector3(float t, const float a[3], const float b[3], float out[3]) {
    for (int i = 0; i < 3; ++i) out[i] = a[i] + (b[i] - a[i]) * t;
}

inline double VecDot(const float a[3], const float b[3]) {
    return double(a[0]) * b[0] + double(a[1]) * b[1] + double(a[2]) * b[2];
}

// a x b, right-handed
inline void VecCross(const float a[3], const float b[3], float out[3]) {
    const float x = a[1] * b[2] - a[2] * b[1];
    const float y = a[2] * b[0] - a[0] * b[2];
    const float z = a[0] * b[1] - a[1] * b[0];
    out[0] = x;
    out[1] = y;
    out[2] = z;
}

inline double VecLength(const float v[3]) {
    return std::sqrt(VecDot(v, v));
}

inline double VecDistance(const float a[3], const float b[3]) {
    const double x = double(a[0]) - b[0], y = double(a[1]) - b[1], z = double(a[2]) - b[2];
    return std::sqrt(x * x + y * y + z * z);
}

// Gives v the length 1; a zero vector stays as it is.
inline void VecNormalize(float v[3]) {
    const double length = VecLength(v);
    if (length > 0)
        for (int i = 0; i < 3; ++i) v[i] = float(v[i] / length);
}

// Returns the length of v. Below a ten-thousandth there is no direction, and out is left untouched.
inline double VecNormalizeTo(const float v[3], float out[3]) {
    const double length = VecLength(v);
    if (length > 0.0001)
        for (int i = 0; i < 3; ++i) out[i] = float(v[i] / length);
    return length;
}

// The angle between two unit vectors, 0 to pi.
inline double VecAngle(const float a[3], const float b[3]) {
    return ClampedAcos(VecDot(a, b));
}

// The angle between the projections of a and b on the ground; 0 when either is vertical.
double VecAngleXZ(const float a[3], const float b[3]);

// The unit vector (w = 1) of a pitch, negative upwards, and a yaw, measured from z towards x.
void AnglesToDirection(float pitch, float yaw, float out[4]);
void DirectionToAngles(float* pitch, float* yaw, const float direction[3]);

// Turns v about an axis in the sense of quaternions: against AxisAngleToMatrix.
void RotateVectorAboutAxis(const float v[3], const float axis[3], float angle, float out[3]);

}  // namespace kavel
