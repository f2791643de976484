/*
 * Converts rotations to angles in degrees per axis and back, and limits angles that were edited.
 * In between, the angles are Turns: radians in the order of turning, which ORDERS maps to axes.
 * Each function reads the chosen order from curveDisplay anew, so angles obtained under one order
 * must not be converted back under another.
 */
#include "kavel/curves/curve_angles.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "kavel/engine/math/scalars.h"
#include "kavel/workbench/curve_display.h"
#include "platform/host/base/euler.h"
#include "platform/host/base/matrix3.h"
#include "platform/host/base/quat.h"

namespace kavel {
namespace {

struct RotationOrder {
    int hostOrder;
    int axes[3];  // first, middle, last
    // Where the middle turn is a right angle the first one alone counts: the tangent of the signed matrix
    // entries.
    struct {
        int sign, row, column;
    } sine, cosine;
};
// The index is the workbench's setting, not the host's number: entries 2 and 3 have host orders 3
// and 2.
constexpr RotationOrder ORDERS[] = {
    {0, {0, 1, 2}, {-1, 2, 1}, {1, 1, 1}}, {1, {0, 2, 1}, {1, 1, 2}, {1, 2, 2}},
    {3, {1, 0, 2}, {1, 2, 0}, {1, 0, 0}},  {2, {1, 2, 0}, {-1, 0, 2}, {1, 2, 2}},
    {4, {2, 0, 1}, {-1, 1, 0}, {1, 0, 0}}, {5, {2, 1, 0}, {1, 0, 1}, {1, 1, 1}},
};

const RotationOrder& CurrentOrder() {
    return ORDERS[std::clamp(curveDisplay.rotationOrder, 0, 5)];
}

using Turns = std::array<float, 3>;  // radians, in their order

// With axes {1, 0, 2} the first turn goes to y, the second to x and the third to z. ToTurns is the
// inverse.
Point3 ToAxes(const Turns& turns, const RotationOrder& order) {
    Point3 angles;
    for (int i = 0; i < 3; ++i) angles[order.axes[i]] = turns[i] * kDegreesPerRadian;
    return angles;
}

Turns ToTurns(const Point3& angles, const RotationOrder& order) {
    return {angles[order.axes[0]] * kRadiansPerDegree, angles[order.axes[1]] * kRadiansPerDegree,
            angles[order.axes[2]] * kRadiansPerDegree};
}

}  // namespace

Point3 QuatToCurveAngles(const Quat& rotation) {
    constexpr float ALMOST_RIGHT = 1.5707949f, NEAR = 0.001f;
    const RotationOrder& order = CurrentOrder();
    Matrix3 matrix;
    rotation.MakeMatrix(matrix);
    Turns turns;
    MatrixToEuler(matrix, turns.data(), order.hostOrder);
    // Near a right angle the first and last turns act about the same line, so only their
    // combination is determined. The first takes all of it and the last becomes 0; the middle turn
    // keeps its sign.
    if (std::abs(std::cos(turns[1])) <= NEAR) {
        const auto entry = [&matrix](const auto& place) {
            return float(place.sign) * matrix.Row(place.row)[place.column];
        };
        turns = {std::atan2(entry(order.sine), entry(order.cosine)), std::copysign(ALMOST_RIGHT, turns[1]),
                 0};
    }
    return ToAxes(turns, order);
}

Point3 QuatToCurveAnglesNear(const Quat& rotation, const Point3& before) {
    const RotationOrder& order = CurrentOrder();
    // The earlier angles go in as the starting point and are overwritten with the result.
    Turns turns = ToTurns(before, order);
    ContinuousQuatToEuler(rotation, turns.data(), order.hostOrder);
    return ToAxes(turns, order);
}

Quat CurveAnglesToQuat(const Point3& angles) {
    const RotationOrder& order = CurrentOrder();
    Matrix3 matrix;
    EulerToMatrix(ToTurns(angles, order).data(), matrix, order.hostOrder);
    return Quat(matrix);
}

Point3 ConstrainEditedAngles(const Point3& edited, const Point3& before) {
    constexpr float HALF_TURN = 180, QUARTER = 90, FREE = 89;
    const auto& [first, middle, last] = CurrentOrder().axes;
    Point3 angles = edited;
    // Under the limit the middle turn may reach 90 itself. Without it the first and last turns are
    // free.
    if (curveDisplay.Limit180) {
        for (int axis : {first, last}) angles[axis] = std::clamp(angles[axis], -HALF_TURN, HALF_TURN);
        angles[middle] = std::clamp(angles[middle], -QUARTER, QUARTER);
    } else {
        // A curve that went on past a right angle stays on that side too.
        const float side = std::round(before[middle] / HALF_TURN) * HALF_TURN;
        // A middle angle of 170 before the edit gives side 180 and a range of 91 to 269; one of 40
        // gives side 0 and -89 to 89.
        angles[middle] = std::clamp(angles[middle], side - FREE, side + FREE);
    }
    return angles;
}

}  // namespace kavel
