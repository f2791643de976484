// Rotations as quaternions.
//
// The quaternion (n sin(t/2), cos(t/2)) is the right-handed turn by minus t about n. Products keep the
// order of matrices: a * b turns by a first. Any four floats are a legal value (sums and logarithms live
// in the same type), and the sign of a rotation is never normalised: who needs aligned signs aligns them.
#pragma once

#include "platform/host/base/points.h"

struct Quat {
    float x = 0, y = 0, z = 0, w = 1;

    constexpr Quat() = default;
    constexpr Quat(float x, float y, float z, float w) : x(x), y(y), z(z), w(w) {}
    // The rotation of the matrix, a unit quaternion: scale is taken out, as is a mirroring of all axes.
    explicit Quat(const Matrix3& m);

    void MakeMatrix(Matrix3& out) const;       // rotation only, translation zero
    void SetEuler(float x, float y, float z);  // right-handed turns about x, then y, then z

    constexpr float& operator[](int i) { return i == 0 ? x : i == 1 ? y : i == 2 ? z : w; }
    constexpr float operator[](int i) const { return i == 0 ? x : i == 1 ? y : i == 2 ? z : w; }
    constexpr bool operator==(const Quat&) const = default;
    constexpr Quat operator-() const { return {-x, -y, -z, -w}; }
    constexpr Quat operator+(const Quat& b) const { return {x + b.x, y + b.y, z + b.z, w + b.w}; }
    constexpr Quat operator-(const Quat& b) const { return {x - b.x, y - b.y, z - b.z, w - b.w}; }
    constexpr Quat operator*(float f) const { return {x * f, y * f, z * f, w * f}; }
    constexpr Quat operator/(float f) const { return {x / f, y / f, z / f, w / f}; }
    constexpr Quat operator*(const Quat& b) const {
        const double ax = x, ay = y, az = z, aw = w;
        return {float(aw * b.x + ax * b.w + ay * b.z - az * b.y),
                float(aw * b.y + ay * b.w + az * b.x - ax * b.z),
                float(aw * b.z + az * b.w + ax * b.y - ay * b.x),
                float(aw * b.w - ax * b.x - ay * b.y - az * b.z)};
    }
    Quat operator/(const Quat& b) const;   // *this * Inverse(b)
    float operator%(const Quat& b) const;  // the dot product of all four components
};
constexpr Quat operator*(float f, const Quat& q) {
    return q * f;
}

// A turn as axis and angle, in the sense of quaternions: about the same axis, QFromAngAxis(t, n) is the
// inverse of RotAngleAxisMatrix(n, t).
struct AngAxis {
    Point3 axis{0, 0, 1};
    float angle = 0;

    constexpr AngAxis() = default;
    constexpr AngAxis(const Point3& axis, float angle) : axis(axis), angle(angle) {}
};

// The conjugate over the squared length.
constexpr Quat Inverse(const Quat& q) {
    const double squared = double(q.x) * q.x + double(q.y) * q.y + double(q.z) * q.z + double(q.w) * q.w;
    if (squared == 0) return q;
    return {float(-q.x / squared), float(-q.y / squared), float(-q.z / squared), float(q.w / squared)};
}
Quat LogN(const Quat& q);                                      // (axis * half the angle, 0)
Quat Exp(const Quat& v);                                       // the inverse of LogN
Quat LnDif(const Quat& p, const Quat& q);                      // p * Exp(LnDif(p, q)) is q
Quat Slerp(const Quat& a, const Quat& b, float u);             // keeps the signs as they are
Quat MakeClosest(const Quat& q, const Quat& to);               // q or -q, whichever lies nearer
void AngAxisFromQ(const Quat& q, float& angle, Point3& axis);  // angle from 0 to 2 pi
Quat QFromAngAxis(float angle, const Point3& axis);   // gives back exactly what AngAxisFromQ was given
Quat TransformQuat(const Matrix3& m, const Quat& q);  // the same turn seen through m
