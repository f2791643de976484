/*
 * Multiplies, inverts and interpolates quaternions stored as x, y, z, w. An arc is classified once
 * from its two ends and can then be evaluated at many times; the slerp functions build one for a
 * single use.
 */
#include "kavel/engine/math/quaternions.h"

#include <cmath>

namespace kavel {

// A quaternion and its negative count as different here, though they are the same turn.
bool QuatNearlyEqual(const float a[4], const float b[4]) {
    for (int i = 0; i < 4; ++i)
        if (!(std::abs(a[i] - b[i]) <= 0.0001f)) return false;
    return true;
}

// In the sense of QuatToMatrix, a acts first, then b. The sums are finished before out is written,
// so it may be a or b.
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

// Dividing by the squared length inverts other lengths too: (0, 0, 0, 2) gives (0, 0, 0, 0.5).
// Zero stays zero.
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

// Expects ends of length 1. Nearly equal ones stay Straight, as the sine to divide by would
// vanish; this and the test for opposite ends also keep rounding errors beyond 1 or -1 away from
// acos.
SlerpArc::SlerpArc(const float a[4], const float b[4]) : kind(Straight), angle(0), sine(0) {
    constexpr double kNearlyParallel = 0.0001;
    constexpr double kHalfTurn = 3.14159265358979323846;
    QuatCopy(from, a);
    QuatCopy(to, b);
    const double cosine = QuatDot(a, b);
    if (cosine + 1 <= kNearlyParallel) {
        // Opposite ends fix no great circle: take the one through a quaternion that is perpendicular to a.
        kind = HalfTurn;
        angle = kHalfTurn;
        to[0] = -from[1];
        to[1] = from[0];
        to[2] = -from[3];
        to[3] = from[2];
    } else if (1 - cosine > kNearlyParallel) {
        kind = Curved;
        angle = std::acos(cosine);
        sine = std::sin(angle);
    }
}

void SlerpArc::At(float t, float out[4]) const {
    double share = 1 - double(t), toShare = t;
    if (kind == Curved) {
        share = std::sin(share * angle) / sine;
        toShare = std::sin(t * angle) / sine;
    } else if (kind == HalfTurn) {
        // With a perpendicular second end these weights trace a circle: at t = 0.5 it is to, at t
        // = 1 it is -from.
        share = std::cos(angle * t);
        toShare = std::sin(angle * t);
    }
    for (int i = 0; i < 4; ++i) out[i] = float(share * from[i] + toShare * to[i]);
}

void QuatSlerp(const float a[4], const float b[4], float out[4], float t) {
    SlerpArc(a, b).At(t, out);
}

// The slerp takes signs as they are and goes the long way if the dot product is negative, so a
// copy of b is aligned first. Note that t comes first here, but last in QuatSlerp.
void SlerpAligned(float t, const float a[4], const float b[4], float out[4]) {
    float aligned[4] = {b[0], b[1], b[2], b[3]};
    QuatAlign(a, aligned);
    QuatSlerp(a, aligned, out, t);
}

}  // namespace kavel
