/*
 * Does the geometry of points and boxes that needs more than a component-wise float expression.
 * Sums and roots run in double and are rounded at the end, so squares of large floats do not
 * overflow on the way. A box grows in one place, by a point; adding a box or turning one by a
 * matrix feeds corners into that.
 */
#include "platform/host/base/points.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "platform/host/base/matrix3.h"

float Dot(const Point3& a, const Point3& b) {
    return static_cast<float>(double(a.x) * b.x + double(a.y) * b.y + double(a.z) * b.z);
}

Point3 CrossProd(const Point3& a, const Point3& b) {
    return {static_cast<float>(double(a.y) * b.z - double(a.z) * b.y),
            static_cast<float>(double(a.z) * b.x - double(a.x) * b.z),
            static_cast<float>(double(a.x) * b.y - double(a.y) * b.x)};
}

static double ExactLength(const Point3& v) {
    return std::sqrt(double(v.x) * v.x + double(v.y) * v.y + double(v.z) * v.z);
}

float Length(const Point3& v) {
    return static_cast<float>(ExactLength(v));
}

Point3 Normalize(const Point3& v) {
    double length = ExactLength(v);
    if (length == 0) return v;
    return {static_cast<float>(v.x / length), static_cast<float>(v.y / length),
            static_cast<float>(v.z / length)};
}

// Casting NaN or a float outside the range of int is undefined in C++, so NaN becomes 0 and 1e10
// becomes 2147483647. The clamp runs in double because float cannot hold the upper limit exactly.
static int Truncate(float f) {
    if (std::isnan(f)) return 0;
    return static_cast<int>(
        std::clamp<double>(f, std::numeric_limits<int>::min(), std::numeric_limits<int>::max()));
}

IPoint2::IPoint2(const Point2& p) : x(Truncate(p.x)), y(Truncate(p.y)) {}

Box3& Box3::operator+=(const Point3& p) {
    if (IsEmpty()) {
        min_ = max_ = p;
        return *this;
    }
    for (int i = 0; i < 3; ++i) {
        min_[i] = std::min(min_[i], p[i]);
        max_[i] = std::max(max_[i], p[i]);
    }
    return *this;
}

Box3& Box3::operator+=(const Box3& b) {
    // The corners of an empty box are its far limits; adding them would blow this box up.
    if (b.IsEmpty()) return *this;
    *this += b.min_;
    return *this += b.max_;
}

Box3 Box3::operator*(const Matrix3& m) const {
    Box3 turned;
    if (IsEmpty()) return turned;
    // Bits 0, 1 and 2 choose max over min for x, y and z: corner 5 is (max x, min y, max z).
    for (int corner = 0; corner < 8; ++corner) {
        turned +=
            Point3(corner & 1 ? max_.x : min_.x, corner & 2 ? max_.y : min_.y, corner & 4 ? max_.z : min_.z) *
            m;
    }
    return turned;
}
