/*
 * Converts between quaternions and Euler angles in six orders, and rearranges or mirrors such
 * triples. The host does the bare conversion; the code here then picks, among the triples that
 * give the same rotation, the one that continues the former angles, whole turns included. The
 * remaining functions look up per order which axis or component a slot stands for.
 */
#include "kavel/core/euler_angles.h"

#include <cmath>

#include "kavel/core/quaternions.h"
#include "kavel/core/scalars.h"
#include "platform/host/base/euler.h"
#include "platform/host/base/matrix3.h"

namespace kavel {
namespace {

constexpr int kOrders = 6;

constexpr EulerComponent kReordered[kOrders][3] = {
    {{0, 1}, {1, 1}, {2, 1}}, {{2, -1}, {1, 1}, {0, -1}}, {{2, -1}, {0, 1}, {1, -1}},
    {{1, 1}, {0, 1}, {2, 1}}, {{1, 1}, {2, -1}, {0, -1}}, {{0, 1}, {2, -1}, {1, -1}},
};
// Undoes the table above. Orders 2 and 4 trade their rows; the other four are their own inverse.
constexpr EulerComponent kReorderedInverse[kOrders][3] = {
    {{0, 1}, {1, 1}, {2, 1}}, {{2, -1}, {1, 1}, {0, -1}}, {{1, 1}, {2, -1}, {0, -1}},
    {{1, 1}, {0, 1}, {2, 1}}, {{2, -1}, {0, 1}, {1, -1}}, {{0, 1}, {2, -1}, {1, -1}},
};

// For each slot of an order which of a, b and -c it takes.
constexpr int kArranged[kOrders][3] = {{1, 0, 2}, {1, 2, 0}, {0, 2, 1}, {0, 1, 2}, {2, 1, 0}, {2, 0, 1}};

// An order outside 0 to 5 is read as 0, which keeps the table lookups in range.
int KnownOrder(int order) {
    return order >= 0 && order < kOrders ? order : 0;
}

// An angle as its place in a turn that starts at "from", and the number of whole turns it is away.
struct WrappedAngle {
    // The value lies from "from" up to, but not including, a turn later. From 0, -90 degrees
    // becomes 270 with -1 turns.
    WrappedAngle(double angle, double from) {
        if (!std::isfinite(angle)) angle = 0;
        turns = std::floor((angle - from) / kTwoPi);
        value = angle - turns * kTwoPi;
    }
    double turns;
    double value;
};

// The shorter way round, for angles at most one turn apart: 350 and 10 degrees are 20 apart.
double CircleDistance(double a, double b) {
    const double distance = std::abs(a - b);
    return distance <= kPi ? distance : kTwoPi - distance;
}

}  // namespace

void EulerToQuatAligned(float out[4], const float reference[4], const float angles[3], int order) {
    Matrix3 m;
    ::EulerToMatrix(angles, m, order);
    const Quat q(m);
    float result[4] = {q.x, q.y, q.z, q.w};
    QuatAlign(reference, result);
    // Written last, so "out" may be the same array as "reference".
    QuatCopy(out, result);
}

void QuatToEulerOrdered(const Quat& q, float angles[3], int order) {
    float found[3];
    ::QuatToEuler(q, found, order, false);
    double e[3];
    for (int i = 0; i < 3; ++i) e[i] = WrappedAngle(found[i], 0).value;

    constexpr double kGimbalMargin = 0.001;
    // With the middle angle at 90 or 270 degrees the outer axes coincide, and the host's split
    // between them is arbitrary.
    const bool locked = CircleDistance(e[1], kHalfPi) < kGimbalMargin ||
                        CircleDistance(e[1], 3 * double(kHalfPi)) < kGimbalMargin;
    if (locked) {
        // Only the difference or the sum of the outer angles counts: both take half of its change.
        double change[3], former[3];
        for (int i = 0; i < 3; ++i) {
            former[i] = std::isfinite(angles[i]) ? angles[i] : 0;
            change[i] = WrappedAngle(e[i] - former[i], -kPi).value;
        }
        const bool evenOrder = KnownOrder(order) % 2 == 0;
        // For order 0 and a middle angle of 90 degrees the sign is -1, so the difference counts.
        // Former outer angles 10 and 20, found 40 and 0: the changes 30 and -20 give a half of 25,
        // and the result 35 and -5 keeps the difference of 40.
        const double sign = evenOrder == (e[1] <= kPi) ? -1 : 1;
        const double half = WrappedAngle(change[0] + sign * change[2], -kPi).value / 2;
        angles[0] = float(former[0] + half);
        angles[1] = float(former[1] + change[1]);
        angles[2] = float(former[2] + sign * half);
        return;
    }

    // The same rotation has a second triple: take the one nearer to the former angles.
    const double other[3] = {e[0] < kPi ? e[0] + kPi : e[0] - kPi,
                             e[1] <= kPi ? kPi - e[1] : 3 * double(kPi) - e[1],
                             e[2] < kPi ? e[2] + kPi : e[2] - kPi};
    const WrappedAngle former[3] = {{angles[0], 0}, {angles[1], 0}, {angles[2], 0}};
    const auto distance = [&former](const double candidate[3]) {
        return CircleDistance(former[0].value, candidate[0]) +
               2 * CircleDistance(former[1].value, candidate[1]) +
               CircleDistance(former[2].value, candidate[2]);
    };
    // The triple 10, 20, 30 degrees equals 190, 160, 210. The middle angle weighs double, and a
    // tie keeps the host's triple.
    const double* nearest = distance(e) > distance(other) ? other : e;
    for (int i = 0; i < 3; ++i) {
        double angle = nearest[i];
        // Brings the angle within half a turn of the former one before its turns are added back.
        // Former 370 and found 350 degrees: 350 becomes -10, and with one turn 350.
        if (angle - former[i].value >= kPi)
            angle -= kTwoPi;
        else if (former[i].value - angle > kPi)
            angle += kTwoPi;
        angles[i] = float(angle + former[i].turns * kTwoPi);
    }
}

int EulerAxis(int slot, int order) {
    constexpr int kAxes[6][3] = {{0, 1, 2}, {0, 2, 1}, {1, 2, 0}, {1, 0, 2}, {2, 0, 1}, {2, 1, 0}};
    return kAxes[KnownOrder(order)][slot];
}

void MirrorEulerAngles(float angles[3], int order) {
    // Only the turn about z keeps its sign: in order 2, where z is slot 1, 10, 20, 30 becomes -10,
    // 20, -30.
    for (int slot = 0; slot < 3; ++slot)
        if (EulerAxis(slot, order) != 2) angles[slot] = -angles[slot];
}

void SwapEulerAxes(const float angles[3], float out[3]) {
    // Kept aside so that "out" may be the same array as "angles".
    const float first = angles[0];
    out[0] = angles[1];
    out[1] = first;
    out[2] = -angles[2];
}

EulerComponent ReorderEulerComponents(int slot, int order) {
    return kReordered[KnownOrder(order)][slot];
}

EulerComponent ReorderEulerComponentsInverse(int slot, int order) {
    return kReorderedInverse[KnownOrder(order)][slot];
}

// In order 2 the values 10, 20, 30 come out as 10, -30, 20.
void ArrangeEulerForOrder(float out[3], float a, float b, float c, int order) {
    const float components[3] = {a, b, -c};
    for (int slot = 0; slot < 3; ++slot) out[slot] = components[kArranged[KnownOrder(order)][slot]];
}

}  // namespace kavel
