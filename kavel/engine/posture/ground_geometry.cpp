#include "kavel/engine/posture/ground_geometry.h"

#include <cmath>

#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"

namespace kavel {

void SolveCircleReach(const Vec& a, const Vec& b, const Vec& direction, float radius, float reach,
                      float* angle, float* height) {
    constexpr float kUpright = 1.5629815f;  // a little below a right angle
    *angle = kUpright;
    *height = radius;

    // In the plane through b, x against the direction and y up: a lies at (ax, ay), the point on the circle
    // around b. The difference of both circles is a line, y = m x + q.
    const double heading = SafeAtan2(direction.x, -direction.z);
    const double c = std::cos(heading), s = std::sin(heading);
    const Vec v = a - b;
    const double ax = v.z * c - v.x * s;
    const double side = v.z * s + v.x * c;
    const double ay = v.y;
    if (ay == 0) return;
    const double r2 = double(radius) * radius;
    const double q = (ax * ax + ay * ay + side * side + r2 - double(reach) * reach) / (2 * ay);
    const double m = -ax / ay;
    const double discriminant = 4 * m * m * q * q - 4 * (1 + m * m) * (q * q - r2);
    if (!(discriminant >= 0)) return;
    const double root = std::sqrt(discriminant);
    double x = (root - 2 * m * q) / (2 * (1 + m * m));
    double y = m * x + q;
    if (y < 0) {
        x = (-root - 2 * m * q) / (2 * (1 + m * m));
        y = m * x + q;
    }
    if (y < 0) {
        *angle = *height = 0;
        return;
    }
    const double elevation = SafeAtan2(float(y), float(x));
    if (elevation > kUpright) return;
    *angle = float(elevation);
    *height = float(y);
}

float SignedAngleAboutUp(const Vec& a, const Vec& b) {
    Vec from = a;
    Vec to = b;
    from = Unit(from);
    to = Unit(to);
    const Vec cross = Cross(from, to);
    const float angle = float(AngleBetween(from, to));
    return cross.y >= 0 ? -angle : angle;
}

}  // namespace kavel
