#include "platform/host/base/euler.h"

#include <cmath>
#include <numbers>

#include "platform/host/base/matrix3.h"

namespace {

constexpr double pi = std::numbers::pi;

struct Order {
    int first, middle, last;
    double sense;  // 1 when the axes follow each other as x, y, z do, else -1
};

const Order& OrderOf(int order) {
    static constexpr Order orders[6] = {{0, 1, 2, 1},  {0, 2, 1, -1}, {1, 2, 0, 1},
                                        {1, 0, 2, -1}, {2, 0, 1, 1},  {2, 1, 0, -1}};
    return orders[order >= 0 && order < 6 ? order : 0];
}

double Nearest(double angle, double to) {
    return angle + 2 * pi * std::round((to - angle) / (2 * pi));
}

}  // namespace

void EulerToMatrix(const float angles[3], Matrix3& out, int order) {
    const Order& o = OrderOf(order);
    // The turns of an order against the cycle x, y, z are those of a cycle with all angles negated.
    double s0 = std::sin(o.sense * angles[0]), c0 = std::cos(double(angles[0]));
    double s1 = std::sin(o.sense * angles[1]), c1 = std::cos(double(angles[1]));
    double s2 = std::sin(o.sense * angles[2]), c2 = std::cos(double(angles[2]));
    const int i = o.first, j = o.middle, k = o.last;
    out.IdentityMatrix();
    auto set = [&](int row, int column, double value) { out.m[row][column] = static_cast<float>(value); };
    set(i, i, c1 * c2);
    set(i, j, c1 * s2);
    set(i, k, -s1);
    set(j, i, s0 * s1 * c2 - c0 * s2);
    set(j, j, s0 * s1 * s2 + c0 * c2);
    set(j, k, s0 * c1);
    set(k, i, c0 * s1 * c2 + s0 * s2);
    set(k, j, c0 * s1 * s2 - s0 * c2);
    set(k, k, c0 * c1);
    out.flags = Matrix3::PositionIdentity | Matrix3::ScaleIdentity;
}

void MatrixToEuler(const Matrix3& m, float angles[3], int order) {
    QuatToEuler(Quat(m), angles, order);
}

void QuatToEuler(const Quat& q, float angles[3], int order, bool) {
    const Order& o = OrderOf(order);
    const int i = o.first, j = o.middle, k = o.last;
    Matrix3 r(q);
    double across = std::hypot(double(r.m[i][i]), double(r.m[i][j]));
    constexpr double locked = 2e-6;
    double last = across > locked ? std::atan2(double(r.m[i][j]), double(r.m[i][i])) : 0;
    double middle = std::atan2(-double(r.m[i][k]), across);
    // The first angle is read with the last turn taken back, which stays exact near the lock.
    double s = std::sin(last), c = std::cos(last);
    double first = std::atan2(r.m[k][i] * s - r.m[k][j] * c, r.m[j][j] * c - r.m[j][i] * s);
    angles[0] = static_cast<float>(o.sense * first);
    angles[1] = static_cast<float>(o.sense * middle);
    angles[2] = static_cast<float>(o.sense * last);
}

void ContinuousQuatToEuler(const Quat& q, float angles[3], int order) {
    float found[3];
    QuatToEuler(q, found, order);
    const double before[3] = {angles[0], angles[1], angles[2]};
    // The same rotation once more, turned over the middle axis.
    double triples[2][3] = {{found[0], found[1], found[2]}, {found[0] + pi, pi - found[1], found[2] + pi}};
    double distances[2];
    for (int n = 0; n < 2; ++n) {
        double* triple = triples[n];
        for (int i = 0; i < 3; ++i) triple[i] = Nearest(triple[i], before[i]);
        constexpr double nearLock = 0.001;
        if (std::fabs(std::cos(triple[1])) < nearLock) {
            // Only the sum or the difference of the outer angles counts: both share the way.
            bool difference = (std::sin(triple[1]) > 0) == (OrderOf(order).sense > 0);
            double sign = difference ? -1 : 1;
            double way = Nearest(triple[0] - before[0] + sign * (triple[2] - before[2]), 0);
            triple[0] = before[0] + way / 2;
            triple[2] = before[2] + sign * way / 2;
        }
        distances[n] = std::fabs(triple[0] - before[0]) + 2 * std::fabs(triple[1] - before[1]) +
                       std::fabs(triple[2] - before[2]);
    }
    const double* nearest = triples[distances[1] < distances[0] ? 1 : 0];
    for (int i = 0; i < 3; ++i) angles[i] = static_cast<float>(nearest[i]);
}
