/*
 * Judges whether a motion turns at a point, either from seven rotations or from three places on
 * the ground. For rotations it compares how the matrix axes move towards the middle one and away
 * from it, at growing distances in time. No state is kept between calls.
 */
#include "kavel/mocap/key_significance.h"

#include <algorithm>

#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/values.h"
#include "kavel/engine/math/vectors.h"

namespace kavel {
namespace {

// Whether any axis of the rotations turns back sharply. What stands still trembles in its last digits.
bool HasAxisReversal(const float* q0, const float* q1, const float* q2) {
    constexpr double kSharp = -0.3, kStill = 1e-4;
    Matrix m0 = QuatToMatrix(LoadRotation(q0));
    Matrix m1 = QuatToMatrix(LoadRotation(q1));
    Matrix m2 = QuatToMatrix(LoadRotation(q2));
    for (int axis : {0, 1, 2}) {
        Vec way = m1.Column(axis) - m0.Column(axis);
        Vec onward = m2.Column(axis) - m1.Column(axis);
        // An axis that the turn goes around hardly moves, and the direction of so short a step
        // would be noise.
        if (std::min(Length(way), Length(onward)) < kStill) continue;
        way = Unit(way);
        onward = Unit(onward);
        if (Dot(way, onward) < kSharp) return true;
    }
    return false;
}

}  // namespace

bool IsRotationTurningPoint(std::span<const float* const, 2 * kTurningFrames + 1> rotations) {
    constexpr int MIDDLE = kTurningFrames;
    // Rotations 2 and 4, then 1 and 5, then 0 and 6 are set against 3. Each pair must show a
    // reversal, though not on the same axis.
    for (int away = 1; away <= kTurningFrames; ++away)
        if (!HasAxisReversal(rotations[MIDDLE - away], rotations[MIDDLE], rotations[MIDDLE + away]))
            return false;
    return true;
}

bool IsWayBack(const Vec& before, const Vec& point, const Vec& after) {
    const Vec way = {point.x - before.x, 0, point.z - before.z};
    const Vec onward = {after.x - point.x, 0, after.z - point.z};
    // A right angle or a point that stands still gives 0 and is no way back.
    return Dot(way, onward) < 0;
}

}  // namespace kavel
