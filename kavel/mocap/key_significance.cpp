#include "kavel/mocap/key_significance.h"

#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/values.h"
#include "kavel/engine/math/vectors.h"

namespace kavel {
namespace {

// Whether any axis of the rotations turns back sharply.
bool HasAxisReversal(const float* q0, const float* q1, const float* q2) {
    constexpr double kSharp = -0.3;
    Matrix m0, m1, m2;
    QuatToMatrix(q0, m0);
    QuatToMatrix(q1, m1);
    QuatToMatrix(q2, m2);
    for (int axis : {0, 4, 8}) {
        float way[3], onward[3];
        VecSubtract(m1 + axis, m0 + axis, way);
        VecSubtract(m2 + axis, m1 + axis, onward);
        VecNormalize(way);
        VecNormalize(onward);
        if (VecDot(way, onward) < kSharp) return true;
    }
    return false;
}

}  // namespace

bool IsRotationTurningPoint(std::span<const float* const, 2 * kTurningFrames + 1> rotations) {
    constexpr int MIDDLE = kTurningFrames;
    for (int away = 1; away <= kTurningFrames; ++away)
        if (!HasAxisReversal(rotations[MIDDLE - away], rotations[MIDDLE], rotations[MIDDLE + away]))
            return false;
    return true;
}

bool IsWayBack(const float before[3], const float point[3], const float after[3]) {
    const float way[3] = {point[0] - before[0], 0, point[2] - before[2]};
    const float onward[3] = {after[0] - point[0], 0, after[2] - point[2]};
    return VecDot(way, onward) < 0;
}

}  // namespace kavel
