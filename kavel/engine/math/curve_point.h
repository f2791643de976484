// Points of a function curve, and the handles and ways between them: a time in ticks and a value.
#pragma once

#include <cmath>

namespace kavel {

struct CurvePoint {
    double time = 0;
    double value = 0;
};

inline CurvePoint operator+(CurvePoint a, CurvePoint b) {
    return {a.time + b.time, a.value + b.value};
}
inline CurvePoint operator-(CurvePoint a, CurvePoint b) {
    return {a.time - b.time, a.value - b.value};
}
inline CurvePoint operator*(CurvePoint v, double factor) {
    return {v.time * factor, v.value * factor};
}
inline double Length(CurvePoint v) {
    return std::hypot(v.time, v.value);
}
// A way without length stays as it is.
inline CurvePoint Unit(CurvePoint v) {
    const double length = Length(v);
    return length > 0 ? v * (1 / length) : v;
}

}  // namespace kavel
