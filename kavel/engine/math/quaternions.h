// Quaternions x, y, z, w. (n sin(t/2), cos(t/2)) is the turn by minus t about n in the right-handed sense,
// as in the host. Outputs may share storage with inputs.
#pragma once

#include <algorithm>

namespace kavel {

inline void QuatIdentity(float q[4]) {
    q[0] = q[1] = q[2] = 0;
    q[3] = 1;
}

// The destination comes first.
inline void QuatCopy(float out[4], const float source[4]) {
    std::copy_n(source, 4, out);
}

inline void QuatNegate(float q[4]) {
    for (int i = 0; i < 4; ++i) q[i] = -q[i];
}

// The same rotation on the other side of the body, which lies along z.
inline void QuatMirror(float q[4]) {
    q[0] = -q[0];
    q[1] = -q[1];
}

inline double QuatDot(const float a[4], const float b[4]) {
    return double(a[0]) * b[0] + double(a[1]) * b[1] + double(a[2]) * b[2] + double(a[3]) * b[3];
}

// Negates q when it lies in the other hemisphere than the reference: the same rotation, and the short way.
inline void QuatAlign(const float reference[4], float q[4]) {
    if (QuatDot(reference, q) < 0) QuatNegate(q);
}

// Every component within a ten-thousandth; q and -q differ.
bool QuatNearlyEqual(const float a[4], const float b[4]);

// The Hamilton product a b. Its matrix is that of b times that of a: the turn a comes first.
void QuatMultiply(const float a[4], const float b[4], float out[4]);

// b a
inline void QuatMultiplyRev(const float a[4], const float b[4], float out[4]) {
    QuatMultiply(b, a, out);
}

void QuatInverse(const float q[4], float out[4]);

// a times the inverse of b
void QuatMultiplyInverse(const float a[4], const float b[4], float out[4]);

// From a at t = 0 to b at t = 1 along the great circle. Takes no short cut over the other hemisphere:
// align first.
void QuatSlerp(const float a[4], const float b[4], float out[4], float t);

// The same after aligning b to a.
void SlerpAligned(float t, const float a[4], const float b[4], float out[4]);

// The way of QuatSlerp, for whoever follows it more than once: most of the work is done when it is made.
struct SlerpArc {
    SlerpArc() = default;
    SlerpArc(const float a[4], const float b[4]);
    void At(float t, float out[4]) const;

    enum Kind { Straight, Curved, HalfTurn };
    Kind kind;
    float from[4];
    float to[4];
    double angle;
    double sine;
};

}  // namespace kavel
