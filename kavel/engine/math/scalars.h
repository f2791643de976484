// Single numbers: comparison with zero, easing, angles in radians, cubic equations.
#pragma once

#include <algorithm>
#include <cmath>

namespace kavel {

constexpr float kPi = 3.1415927f;
constexpr float kHalfPi = 1.5707964f;
constexpr float kTwoPi = 6.2831855f;

// What users see and files hold has always been converted with these, which are a little off.
constexpr float kDegreesPerRadian = 57.29583f;
constexpr float kRadiansPerDegree = 0.017453277f;

inline bool IsNearZero(float x) {
    return std::abs(double(x)) < 0.0001;
}
inline bool IsNearZeroCoarse(float x) {
    return std::abs(double(x)) < 0.001;
}

// Arc functions that take what rounding left outside [-1, 1].
inline double ClampedAcos(double x) {
    return std::acos(std::clamp(x, -1.0, 1.0));
}
inline double ClampedAsin(double x) {
    return std::asin(std::clamp(x, -1.0, 1.0));
}

// 0 when both are 0.
inline double SafeAtan2(float y, float x) {
    return y == 0 && x == 0 ? 0 : std::atan2(double(y), double(x));
}

// From a at t = 0 to b at t = 1: straight, or slow at both ends.
inline double Lerp(float a, float b, float t) {
    return a + (double(b) - a) * t;
}
double SineEaseLerp(float a, float b, float t);
float CosineEaseLerp(float t, float a, float b);

// The eased fraction of u, which is clamped to 0..1 first. The curve accelerates over the first easeFrom,
// slows down over the last easeTo and has constant speed between; the two sum to at most 1.
float EaseCurve(float u, float easeFrom, float easeTo);

// The angle in [0, 2 pi]; what is inside stays as it is. A number that is not finite counts as 0.
float WrapAngle(float angle);

// a - b, the shorter way round.
float ShortestAngleBetween(float a, float b);

// From a to b the shorter way round; not wrapped.
double LerpAngle(float a, float b, float t);

// The distinct real roots of c[3] x^3 + c[2] x^2 + c[1] x + c[0] = 0. Returns how many there are. c[3] may
// be 0, down to a linear equation; a constant has none.
int SolveCubic(const double c[4], double roots[3]);

}  // namespace kavel
