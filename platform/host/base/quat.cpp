/*
 * Converts rotations between quaternions, matrices, Euler angles and axis with angle, and
 * interpolates between them. The work is done in double and rounded to float at the end. The
 * matrix constructor and MakeMatrix undo each other for a pure rotation, up to the sign of the
 * quaternion, and SetEuler and TransformQuat build on that constructor. LogN and Exp are a second
 * such pair.
 */
#include "platform/host/base/quat.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/host/base/euler.h"
#include "platform/host/base/matrix3.h"

static Quat Rounded(double x, double y, double z, double w) {
    return {static_cast<float>(x), static_cast<float>(y), static_cast<float>(z), static_cast<float>(w)};
}

static double VectorLength(const Quat& q) {
    return std::sqrt(double(q.x) * q.x + double(q.y) * q.y + double(q.z) * q.z);
}

static double Dot4(const Quat& a, const Quat& b) {
    return double(a.x) * b.x + double(a.y) * b.y + double(a.z) * b.z + double(a.w) * b.w;
}

Quat::Quat(const Matrix3& matrix) {
    double m[3][3];
    for (int i = 0; i < 3; ++i) {
        double length = std::hypot(double(matrix.m[i][0]), double(matrix.m[i][1]), double(matrix.m[i][2]));
        if (length == 0) return;  // a flattened matrix has no rotation
        for (int j = 0; j < 3; ++j) m[i][j] = matrix.m[i][j] / length;
    }
    double determinant = m[0][0] * (m[1][1] * m[2][2] - m[1][2] * m[2][1]) -
                         m[0][1] * (m[1][0] * m[2][2] - m[1][2] * m[2][0]) +
                         m[0][2] * (m[1][0] * m[2][1] - m[1][1] * m[2][0]);
    // A mirroring has no quaternion. Negating three rows flips the sign of the determinant:
    // diag(-1, 1, 1) becomes diag(1, -1, -1), a half turn about x.
    if (determinant < 0) {
        for (auto& row : m) {
            for (double& element : row) element = -element;
        }
    }
    // Start from the largest component, so that nothing is divided by a small number.
    double v[4];
    double trace = m[0][0] + m[1][1] + m[2][2];
    if (trace > 0) {
        // In this branch v is 4w times the quaternion: trace + 1 is 4ww, and the differences
        // across the diagonal are 4wx, 4wy and 4wz. The identity gives (0, 0, 0, 4), normalised
        // below to (0, 0, 0, 1).
        v[3] = trace + 1;
        for (int i = 0; i < 3; ++i) {
            int j = (i + 1) % 3, k = (i + 2) % 3;
            v[i] = m[k][j] - m[j][k];
        }
    } else {
        // The largest diagonal element belongs to the largest of x, y and z, and v is 4 times that
        // component times the quaternion. diag(1, -1, -1) picks i = 0 and gives (4, 0, 0, 0).
        int i = m[1][1] > m[0][0] ? 1 : 0;
        if (m[2][2] > m[i][i]) i = 2;
        int j = (i + 1) % 3, k = (i + 2) % 3;
        v[i] = m[i][i] - m[j][j] - m[k][k] + 1;
        v[j] = m[i][j] + m[j][i];
        v[k] = m[i][k] + m[k][i];
        v[3] = m[k][j] - m[j][k];
    }
    double length = std::sqrt(v[0] * v[0] + v[1] * v[1] + v[2] * v[2] + v[3] * v[3]);
    if (length > 0) *this = Rounded(v[0] / length, v[1] / length, v[2] / length, v[3] / length);
}

void Quat::MakeMatrix(Matrix3& out) const {
    out.IdentityMatrix();
    double squared = Dot4(*this, *this);
    if (squared == 0) return;
    // Dividing by the squared length makes any non-zero quaternion give a pure rotation: (0, 0, 2,
    // 2) and (0, 0, 1, 1) yield the same matrix, whose first row is (0, -1, 0).
    double s = 2 / squared;
    double xx = s * x * x, yy = s * y * y, zz = s * z * z;
    double xy = s * x * y, xz = s * x * z, yz = s * y * z;
    double wx = s * w * x, wy = s * w * y, wz = s * w * z;
    double rows[3][3] = {
        {1 - yy - zz, xy - wz, xz + wy}, {xy + wz, 1 - xx - zz, yz - wx}, {xz - wy, yz + wx, 1 - xx - yy}};
    for (int i = 0; i < 3; ++i) {
        for (int j = 0; j < 3; ++j) out.m[i][j] = static_cast<float>(rows[i][j]);
    }
    // The rotation mark stays off even if the numbers turn out to be the identity; only the zero
    // quaternion above leaves with all marks set.
    out.flags = Matrix3::PositionIdentity | Matrix3::ScaleIdentity;
}

void Quat::SetEuler(float x, float y, float z) {
    const float angles[3] = {x, y, z};
    Matrix3 m;
    EulerToMatrix(angles, m, 0);
    *this = Quat(m);
}

Quat Quat::operator/(const Quat& b) const {
    return *this * Inverse(b);
}

float Quat::operator%(const Quat& b) const {
    return static_cast<float>(Dot4(*this, b));
}

Quat LogN(const Quat& q) {
    double length = VectorLength(q);
    // Without a vector part there is no axis. (0, 0, 0, -1) ends here too, so Exp brings it back
    // with the other sign.
    if (length == 0) return {0, 0, 0, 0};
    double scale = std::atan2(length, double(q.w)) / length;
    return Rounded(q.x * scale, q.y * scale, q.z * scale, 0);
}

Quat Exp(const Quat& v) {
    double angle = VectorLength(v);
    // 1 is the limit of sin(a) / a at zero.
    double scale = angle == 0 ? 1 : std::sin(angle) / angle;
    return Rounded(v.x * scale, v.y * scale, v.z * scale, std::cos(angle));
}

Quat LnDif(const Quat& p, const Quat& q) {
    return LogN(Inverse(p) * q);
}

Quat Slerp(const Quat& a, const Quat& b, float u) {
    Quat difference = b - a, sum = a + b;
    // For unit quaternions the two lengths are 2 sin and 2 cos of half the angle between them.
    // This stays accurate near 0 and pi, where an arc cosine would not.
    double angle = 2 * std::atan2(std::sqrt(Dot4(difference, difference)), std::sqrt(Dot4(sum, sum)));
    constexpr double tiny = 1e-6;
    // Near 0 and near pi the sine used as divisor below vanishes, so both ends are handled apart.
    // Here the chord is as good as the arc.
    if (angle < tiny) return a + difference * u;
    if (angle > std::numbers::pi - tiny) {
        // Every great circle leads from a to -a; take the one through this perpendicular.
        Quat perpendicular(-a.y, a.x, -a.w, a.z);
        return a * static_cast<float>(std::cos(u * std::numbers::pi)) +
               perpendicular * static_cast<float>(std::sin(u * std::numbers::pi));
    }
    double toA = std::sin((1 - double(u)) * angle) / std::sin(angle);
    double toB = std::sin(u * angle) / std::sin(angle);
    return Rounded(a.x * toA + b.x * toB, a.y * toA + b.y * toB, a.z * toA + b.z * toB,
                   a.w * toA + b.w * toB);
}

// Both signs are the same rotation, but Slerp goes the long way round when the dot product is
// negative, so align first for the short way.
Quat MakeClosest(const Quat& q, const Quat& to) {
    return Dot4(q, to) < 0 ? -q : q;
}

void AngAxisFromQ(const Quat& q, float& angle, Point3& axis) {
    double length = VectorLength(q);
    // The sign of q matters: -q gives 2 pi minus the angle, about the opposite axis.
    angle = static_cast<float>(2 * std::atan2(length, double(q.w)));
    axis = length == 0 ? Point3(0, 0, 1)
                       : Point3(static_cast<float>(q.x / length), static_cast<float>(q.y / length),
                                static_cast<float>(q.z / length));
}

// The axis must have length 1, or the result is not a unit quaternion.
Quat QFromAngAxis(float angle, const Point3& axis) {
    double sine = std::sin(angle * 0.5);
    return Rounded(axis.x * sine, axis.y * sine, axis.z * sine, std::cos(angle * 0.5));
}

// Keeps the angle of q and turns its axis by the rotation of m; the scale of m drops out in the
// constructor.
Quat TransformQuat(const Matrix3& m, const Quat& q) {
    Quat seen(m);
    return Inverse(seen) * q * seen;
}
