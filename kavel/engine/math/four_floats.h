// Four numbers computed with at once: both compilers turn this into vector instructions.
#pragma once

#include <cstdint>
#include <cstring>
#include <limits>

#include "kavel/engine/math/scalars.h"

namespace kavel {

using FourFloats [[gnu::vector_size(16)]] = float;

inline FourFloats LoadFour(const float* from) {
    FourFloats four;
    std::memcpy(&four, from, sizeof four);
    return four;
}

inline void StoreFour(const FourFloats& four, float* to) {
    std::memcpy(to, &four, sizeof four);
}

// From one quaternion in each place to one component in each, and back.
struct FourRotations {
    FourFloats x, y, z, w;
};
inline FourRotations Transposed(FourFloats a, FourFloats b, FourFloats c, FourFloats d) {
    const FourFloats ab = __builtin_shufflevector(a, b, 0, 4, 1, 5);
    const FourFloats cd = __builtin_shufflevector(c, d, 0, 4, 1, 5);
    const FourFloats abEnd = __builtin_shufflevector(a, b, 2, 6, 3, 7);
    const FourFloats cdEnd = __builtin_shufflevector(c, d, 2, 6, 3, 7);
    return {__builtin_shufflevector(ab, cd, 0, 1, 4, 5), __builtin_shufflevector(ab, cd, 2, 3, 6, 7),
            __builtin_shufflevector(abEnd, cdEnd, 0, 1, 4, 5),
            __builtin_shufflevector(abEnd, cdEnd, 2, 3, 6, 7)};
}

// The angles of four points, as std::atan2 has them, exact to the last digits of a float.
inline FourFloats ArcTangents(FourFloats y, FourFloats x) {
    using Bits [[gnu::vector_size(16)]] = std::int32_t;
    constexpr float kSeries[] = {1.0f,          -0.333332763f,  0.199980753f, -0.142600161f,
                                 0.109323415f,  -0.0834972497f, 0.057089556f, -0.0303518648f,
                                 0.0104876493f, -0.00170117007f};
    const FourFloats none = {};
    const FourFloats width = x < none ? -x : x, height = y < none ? -y : y;
    const auto isSteep = height > width;
    const FourFloats longer = isSteep ? height : width, shorter = isSteep ? width : height;
    const FourFloats slope = longer > none ? shorter / longer : none, square = slope * slope;
    FourFloats sum = none + kSeries[9];
    for (int i = 8; i >= 0; --i) sum = sum * square + kSeries[i];
    FourFloats angle = slope * sum;
    angle = isSteep ? kHalfPi - angle : angle;
    angle = x < none ? kPi - angle : angle;
    const Bits sign = reinterpret_cast<Bits>(y) & std::numeric_limits<std::int32_t>::min();
    return reinterpret_cast<FourFloats>(reinterpret_cast<Bits>(angle) | sign);
}

}  // namespace kavel
