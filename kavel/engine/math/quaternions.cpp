#include "kavel/engine/math/quaternions.h"

#include <cmath>

namespace kavel {

bool QuatNearlyEqual(const float a[4], const float b[4]) {
    for (int i = 0; i < 4; ++i)
        if (!(std::abs(a[i] - b[i]) <= 0.0001f)) return false;
    return true;
}

void QuatMultiply(const float a[4], const float b[4], float out[4]) {
    const float x = a[3] * b[0] + a[0] * b[3] + a[1] * b[2] - a[2] * b[1];
    const float y = a[3] * b[1] + a[1] * b[3] + a[2] * b[0] - a[0] * b[2];
    const float z = a[3] * b[2] + a[2] * b[3] + a[0] * b[1] - a[1] * b[0];
    const float w = a[3] * b[3] - a[0] * b[0] - a[1] * b[1] - a[2] * b[2];
    out[0] = x;
    out[1] = y;
    out[2] = z;
    out[3] = w;
}

void QuatInverse(const float q[4], float out[4]) {
    const double squared = QuatDot(q, q);
    const double scale = squared > 0 ? 1 / squared : 1;
    for (int i = 0; i < 3; ++i) out[i] = float(-q[i] * scale);
    out[3] = float(q[3] * scale);
}

void QuatMultiplyInverse(const float a[4], const float b[4], float out[4]) {
    float inverse[4];
    QuatInverse(b, inverse);
    QuatMultiply(a, inverse, out);
}

void QuatSlerp(const float a[4], const float b[4], float out[4], float t) {
    constexpr double kNearlyParallel = 0.0001;
    constexpr double kHalfTurn = 3.14159265358979323846;
    const double cosine = QuatDot(a, b);
    double fromA = 1 - double(t);
    double fromB = t;
    float target[4] = {b[0], b[1], b[2], b[3]};
    if (cosine + 1 <= kNearlyParallel) {
        // Opposite ends fix no great circle: take the one through a quaternion that is perpendicular to a.
        target[0] = -a[1];
        target[1] = a[0];
        target[2] = -a[3];
        target[3] = a[2];
        fromA = std::cos(kHalfTurn * t);
        fromB = std::sin(kHalfTurn * t);
    } else if (1 - cosine > kNearlyParallel) {
        const double angle = std::acos(cosine);
        fromA = std::sin((1 - double(t)) * angle) / std::sin(angle);
        fromB = std::sin(t * angle) / std::sin(angle);
    }
    for (int i = 0; i < 4; ++i) out[i] = float(fromA * a[i] + fromB * target[i]);
}

void SlerpAligned(float t, const float a[4], const float b[4], float out[4]) {
    float aligned[4] = {b[0], b[1], b[2], b[3]};
    QuatAlign(a, aligned);
    QuatSlerp(a, aligned, out, t);
}

void QuatSquad(const float q0[4], const float q1[4], const float q2[4], const float q3[4], float out[4],
               float t) {
    float outer[4], inner[4];
    QuatSlerp(q0, q3, outer, t);
    QuatSlerp(q1, q2, inner, t);
    QuatSlerp(outer, inner, out, 2 * t * (1 - t));
}

}  // namespace kavel
