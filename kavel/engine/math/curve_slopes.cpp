#include "kavel/engine/math/curve_slopes.h"

#include <algorithm>

namespace kavel {
namespace {

double Slope(CurvePoint way) {
    return way.value / (way.time == 0 ? 1 : way.time);
}

bool IsPeak(CurvePoint before, CurvePoint after) {
    return before.value * after.value <= 0;
}

// The nearest slope that a point between these ways may have.
double LimitSlope(double slope, CurvePoint before, CurvePoint after) {
    const double least = std::min(std::abs(Slope(before)), std::abs(Slope(after)));
    // The curve rises beyond a peak by an eighth of the way at most, as the parabola does that is three times
    // as steep as the way at its other end. Else so steep a curve doesn't leave the way at all.
    if (IsPeak(before, after)) return std::clamp(slope, -least, least);
    const double most = 3 * least;
    return before.value > 0 ? std::clamp(slope, 0.0, most) : std::clamp(slope, -most, 0.0);
}

}  // namespace

double GetLineSlope(CurvePoint before, CurvePoint after) {
    return Slope(before + after);
}

double GetSmoothSlope(CurvePoint before, CurvePoint after) {
    if (!IsPeak(before, after)) return LimitSlope(GetLineSlope(before, after), before, after);
    const double time = before.time + after.time;
    if (time == 0) return 0;
    const double slope = (after.time * Slope(before) + before.time * Slope(after)) / time;
    return LimitSlope(slope, before, after);
}

double GetEndSlope(CurvePoint nearest, CurvePoint further) {
    if (further.time == 0) return Slope(nearest);
    const double share = nearest.time / (nearest.time + further.time);
    return LimitSlope((1 + share) * Slope(nearest) - share * Slope(further), nearest, nearest);
}

}  // namespace kavel
