/*
 * Builds, combines and takes apart matrices of sixteen floats, stored column after column with the
 * translation in elements 12 to 14; vectors stand on the right. Quaternions and Euler angles are
 * converted by way of a matrix: one function fills its nine rotation elements, another reads them.
 * Some functions fill little more than those nine, so ClearTranslation has to complete such a
 * matrix before it is multiplied. The Euler functions form two families with opposite orders of
 * turns, and angles must go back through the family they came from. The last two functions change
 * to the host's axes and back.
 */
#include "kavel/engine/math/matrices.h"

#include <cmath>
#include <cstring>

#include "kavel/engine/math/four_floats.h"
#include "kavel/engine/math/scalars.h"
#include "platform/host/base/matrix3.h"

namespace kavel {
namespace {

using Column = FourFloats;

// Clears what a rotation built from nine elements leaves open, but for the translation.
void ClearLastRow(float m[16]) {
    // Element 15 is left to the caller. MatrixSetRotationFromQuat and both functions from Euler
    // angles end with this call, so they keep whatever elements 12 to 15 held.
    m[3] = m[7] = m[11] = 0;
}

void ClearTranslation(float m[16]) {
    ClearLastRow(m);
    m[12] = m[13] = m[14] = 0;
    m[15] = 1;
}

}  // namespace

void MatrixIdentity(float m[16]) {
    AffineScale(m, 1, 1, 1);
}

// The product a * b: b acts first, then a. The output may be either factor, because a is loaded
// whole and each column of b is read before it is overwritten.
void MatrixMultiply(const float a[16], const float b[16], float out[16]) {
    const Column x = LoadFour(a), y = LoadFour(a + 4), z = LoadFour(a + 8), w = LoadFour(a + 12);
    for (int column = 0; column < 16; column += 4) {
        const float* factors = b + column;
        StoreFour(x * factors[0] + y * factors[1] + z * factors[2] + w * factors[3], out + column);
    }
}

void MatrixTransformVec4(const float m[16], const float v[4], float out[4]) {
    const float x = v[0], y = v[1], z = v[2], w = v[3];
    for (int row = 0; row < 4; ++row)
        out[row] = m[row] * x + m[4 + row] * y + m[8 + row] * z + m[12 + row] * w;
}

// Transposing inverts a rotation only while its axes are perpendicular and have length 1, so a
// scaled matrix comes out wrong. The translation is negated and turned back: a quarter turn about
// z placed at (5, 0, 0) gets the inverse translation (0, 5, 0). The result is built aside, so out
// may be source.
void MatrixInvertRigid(float out[16], const float source[16]) {
    float inverse[16];
    for (int column = 0; column < 3; ++column)
        for (int row = 0; row < 3; ++row) inverse[4 * column + row] = source[4 * row + column];
    ClearLastRow(inverse);
    for (int i = 0; i < 3; ++i)
        inverse[12 + i] =
            -(source[4 * i] * source[12] + source[4 * i + 1] * source[13] + source[4 * i + 2] * source[14]);
    inverse[15] = 1;
    MatrixCopy(out, inverse);
}

// Gives b as seen from within a, which must be rigid.
void MatrixInverseMultiply(const float a[16], const float b[16], float out[16]) {
    float inverse[16];
    MatrixInvertRigid(inverse, a);
    MatrixMultiply(inverse, b, out);
}

// The tolerance is absolute, the same for axes and translation. The negated test makes a NaN count
// as different.
bool MatrixNearlyEqual(const float a[16], const float b[16]) {
    for (int i = 0; i < 16; ++i)
        if (!(std::abs(a[i] - b[i]) <= 0.001f)) return false;
    return true;
}

// Here the first argument acts first, so this is second * first, the reverse of MatrixMultiply's
// order. The last row of first isn't read, and what that of second brings into the sums is
// overwritten at the end.
void AffineMultiply(const float first[16], const float second[16], float out[16]) {
    const Column x = LoadFour(second), y = LoadFour(second + 4), z = LoadFour(second + 8);
    const Column origin = LoadFour(second + 12);
    Column product[4];
    for (int column = 0; column < 4; ++column) {
        const float* factors = first + 4 * column;
        product[column] = x * factors[0] + y * factors[1] + z * factors[2];
    }
    product[3] += origin;
    for (int column = 0; column < 4; ++column) StoreFour(product[column], out + 4 * column);
    ClearLastRow(out);
    out[15] = 1;
}

void AffineTranslation(float m[16], float x, float y, float z) {
    MatrixIdentity(m);
    m[12] = x;
    m[13] = y;
    m[14] = z;
}

void AffineScale(float m[16], float x, float y, float z) {
    std::fill_n(m, 16, 0.0f);
    m[0] = x;
    m[5] = y;
    m[10] = z;
    m[15] = 1;
}

// Right-handed: a positive quarter turn takes y to z. About y it takes z to x, about z it takes x
// to y.
void AffineRotationX(float m[16], float angle) {
    MatrixIdentity(m);
    m[5] = m[10] = std::cos(angle);
    m[6] = std::sin(angle);
    m[9] = -m[6];
}

void AffineRotationY(float m[16], float angle) {
    MatrixIdentity(m);
    m[0] = m[10] = std::cos(angle);
    m[8] = std::sin(angle);
    m[2] = -m[8];
}

void AffineRotationZ(float m[16], float angle) {
    MatrixIdentity(m);
    m[0] = m[5] = std::cos(angle);
    m[1] = std::sin(angle);
    m[4] = -m[1];
}

// Rodrigues' formula. The axis must have length 1, or the result is no rotation; for (0, 0, 1) it
// equals AffineRotationZ.
void AxisAngleToMatrix(const float unitAxis[3], float angle, float m[16]) {
    const float x = unitAxis[0], y = unitAxis[1], z = unitAxis[2];
    const float cosine = std::cos(angle), sine = std::sin(angle), rest = 1 - cosine;
    m[0] = x * x * rest + cosine;
    m[1] = x * y * rest + z * sine;
    m[2] = x * z * rest - y * sine;
    m[4] = x * y * rest - z * sine;
    m[5] = y * y * rest + cosine;
    m[6] = y * z * rest + x * sine;
    m[8] = x * z * rest + y * sine;
    m[9] = y * z * rest - x * sine;
    m[10] = z * z * rest + cosine;
    ClearTranslation(m);
}

void AffineTransformPoint(const float point[3], const float m[16], float out[3]) {
    const float x = point[0], y = point[1], z = point[2];
    for (int row = 0; row < 3; ++row) out[row] = m[row] * x + m[4 + row] * y + m[8 + row] * z + m[12 + row];
}

// The sense is opposite to that of AxisAngleToMatrix: (0, 0, 0.7071, 0.7071) gives m[1] = -1,
// where AffineRotationZ has 1 for a quarter turn. MatrixToQuat and Turned in frames.h rely on the
// same signs. Dividing by the squared length admits quaternions of other lengths, and a zero one
// gives no turn.
void QuatToMatrix(const float q[4], float m[16]) {
    const double x = q[0], y = q[1], z = q[2], w = q[3];
    const double squared = x * x + y * y + z * z + w * w;
    const double s = squared > 0 ? 2 / squared : 0;
    m[0] = float(1 - s * (y * y + z * z));
    m[1] = float(s * (x * y - w * z));
    m[2] = float(s * (x * z + w * y));
    m[4] = float(s * (x * y + w * z));
    m[5] = float(1 - s * (x * x + z * z));
    m[6] = float(s * (y * z - w * x));
    m[8] = float(s * (x * z - w * y));
    m[9] = float(s * (y * z + w * x));
    m[10] = float(1 - s * (x * x + y * y));
}

// One component comes from a square root and the others are divided by it, so it must not be near
// zero: w while the trace is positive, else the one with the largest diagonal element. A half turn
// about z has the diagonal -1, -1, 1, thus squared = 4, root = 2 and z = 1. A round trip may
// return the negated quaternion, which is the same turn.
void MatrixToQuat(const float m[16], float q[4]) {
    const double diagonal[3] = {m[0], m[5], m[10]};
    const double trace = diagonal[0] + diagonal[1] + diagonal[2];
    if (trace > 0) {
        const double root = std::sqrt(trace + 1);
        const double factor = 0.5 / root;
        q[0] = float((m[9] - m[6]) * factor);
        q[1] = float((m[2] - m[8]) * factor);
        q[2] = float((m[4] - m[1]) * factor);
        q[3] = float(0.5 * root);
        return;
    }
    int i = diagonal[1] > diagonal[0] ? 1 : 0;
    if (diagonal[2] > diagonal[i]) i = 2;
    const int j = (i + 1) % 3, k = (i + 2) % 3;
    const double squared = diagonal[i] - diagonal[j] - diagonal[k] + 1;
    // The negated test also brings a NaN on the diagonal here.
    if (!(squared > 0)) {  // no rotation at all, a matrix of zeros scaled away
        q[0] = q[1] = q[2] = 0;
        q[3] = 1;
        return;
    }
    const double root = std::sqrt(squared);
    const double factor = 0.5 / root;
    q[i] = float(0.5 * root);
    q[j] = float((m[4 * i + j] + m[4 * j + i]) * factor);
    q[k] = float((m[4 * i + k] + m[4 * k + i]) * factor);
    q[3] = float((m[4 * k + j] - m[4 * j + k]) * factor);
}

void MatrixSetRotationFromQuat(const float q[4], float m[16]) {
    QuatToMatrix(q, m);
    ClearLastRow(m);
}

// Here q acts first, then m; in QuatMultiplyMatrix m acts first. Both write the product over one
// of its factors, which MatrixMultiply allows.
void MatrixMultiplyQuat(const float m[16], const float q[4], float out[4]) {
    float rotation[16];
    QuatToMatrix(q, rotation);
    ClearTranslation(rotation);
    MatrixMultiply(m, rotation, rotation);
    MatrixToQuat(rotation, out);
}

void QuatMultiplyMatrix(const float m[16], const float q[4], float out[4]) {
    float rotation[16];
    QuatToMatrix(q, rotation);
    ClearTranslation(rotation);
    MatrixMultiply(rotation, m, rotation);
    MatrixToQuat(rotation, out);
}

// Turns about y by a, then about z by b, then about x by c.
void EulerToMatrix(float a, float b, float c, float m[16]) {
    const float sa = std::sin(a), ca = std::cos(a), sb = std::sin(b), cb = std::cos(b);
    const float sc = std::sin(c), cc = std::cos(c);
    m[0] = ca * cb;
    m[1] = cc * sb * ca + sc * sa;
    m[2] = sc * sb * ca - cc * sa;
    m[4] = -sb;
    m[5] = cc * cb;
    m[6] = sc * cb;
    m[8] = cb * sa;
    m[9] = cc * sb * sa - sc * ca;
    m[10] = sc * sb * sa + cc * ca;
    ClearLastRow(m);
}

// The opposite order: about x by c, then z by b, then y by a. With a and c at a quarter turn and b
// at 0, the x axis ends up at -z, but at y in EulerToMatrix.
void EulerToMatrixReversed(float a, float b, float c, float m[16]) {
    const float sa = std::sin(a), ca = std::cos(a), sb = std::sin(b), cb = std::cos(b);
    const float sc = std::sin(c), cc = std::cos(c);
    m[0] = ca * cb;
    m[1] = sb;
    m[2] = -sa * cb;
    m[4] = sc * sa - cc * sb * ca;
    m[5] = cb * cc;
    m[6] = cc * sb * sa + sc * ca;
    m[8] = sc * sb * ca + cc * sa;
    m[9] = -sc * cb;
    m[10] = cc * ca - sc * sb * sa;
    ClearLastRow(m);
}

void MatrixToEuler(const float m[16], float angles[3]) {
    // Takes the turn about x back out and reads the other two from what remains. They are fitted
    // to angles[0], so this must run again whenever that changes.
    const auto solveRest = [&m, angles] {
        const float sine = std::sin(angles[0]), cosine = std::cos(angles[0]);
        const float b = std::atan2(-m[4], sine * m[6] + cosine * m[5]);
        angles[1] = std::atan2(sine * m[1] - cosine * m[2], cosine * m[10] - sine * m[9]);
        angles[2] = b;
    };
    angles[0] = std::atan2(m[6], m[5]);
    solveRest();

    // Two half turns are the third one: take the solution with small angles, which interpolates well.
    const auto isHalfTurn = [](float angle) { return IsNearZeroCoarse(std::abs(angle) - kPi); };
    // A half turn about z first comes out as half turns about x and y. Moving angles[0] from pi to
    // 0 and solving again leaves 0, 0 and a half turn about z.
    if (isHalfTurn(angles[0]) && (isHalfTurn(angles[1]) || isHalfTurn(angles[2]))) {
        if (std::abs(angles[0]) > std::abs(angles[0] - kPi)) angles[0] -= kPi;
        if (std::abs(angles[0]) > std::abs(angles[0] + kPi)) angles[0] += kPi;
        solveRest();
    }
}

void MatrixToEulerReversed(float* a, float* b, float* c, const float m[16]) {
    if (m[0] == 0 && m[2] == 0) {  // z at a right angle: only one of the other two counts
        *a = std::atan2(m[8], m[10]);
        *b = m[1] > 0 ? kHalfPi : -kHalfPi;
        *c = 0;
        return;
    }
    // The last angle comes from the columns that keep their size when z is close to a right angle.
    const bool isTurnedOver = m[5] < 0;
    // Both carry the cosine of b as a factor, which drops out in the arc tangent as long as it
    // isn't negative. Flipping both signs matches the half turn added to a below, and keeps c
    // within a quarter turn: a half turn about z gives b = pi with a and c at 0.
    const float sine = isTurnedOver ? m[2] : -m[2], cosine = isTurnedOver ? -m[0] : m[0];
    const Column angles =
        ArcTangents(Column{-m[2], m[1], m[4] * sine + m[6] * cosine, 0},
                    Column{m[0], std::sqrt(m[0] * m[0] + m[2] * m[2]), m[8] * sine + m[10] * cosine, 1});
    *a = isTurnedOver ? angles[0] + kPi : angles[0];
    *b = isTurnedOver ? kPi - angles[1] : angles[1];
    *c = angles[2];
}

void QuatToEulerTriple(const float q[4], float angles[3]) {
    float m[16];
    QuatToMatrix(q, m);
    MatrixToEuler(m, angles);
}

// The array holds the turns about x, y and z, while the matrix functions take y, z, x: hence the
// indices 1, 2, 0.
void EulerToQuat(const float angles[3], float q[4]) {
    float m[16];
    EulerToMatrix(angles[1], angles[2], angles[0], m);
    MatrixToQuat(m, q);
}

// The new turn acts before the one q already holds, thus within its axes.
void QuatRotateByEuler(float q[4], const float angles[3]) {
    float turn[16];
    EulerToMatrix(angles[1], angles[2], angles[0], turn);
    ClearTranslation(turn);
    QuatMultiplyMatrix(turn, q, q);
}

void QuatToEulerFields(const float q[4], float angles[3]) {
    float m[16];
    QuatToMatrix(q, m);
    MatrixToEulerReversed(&angles[1], &angles[2], &angles[0], m);
}

void EulerFieldsToQuat(const float angles[3], float q[4]) {
    float m[16];
    EulerToMatrixReversed(angles[1], angles[2], angles[0], m);
    MatrixToQuat(m, q);
}

// Axes and components are both exchanged, so an identity stays one. A host position (1, 2, 3)
// becomes (1, 3, -2), and the function below turns it back.
void Matrix3ToMatrix4SwapYZ(const Matrix3& host, float m[16]) {
    const auto store = [](const float row[3], float sign, float out[3]) {
        out[0] = sign * row[0];
        out[1] = sign * row[2];
        out[2] = -sign * row[1];
    };
    store(host.m[0], 1, m);
    store(host.m[2], 1, m + 4);
    store(host.m[1], -1, m + 8);
    store(host.m[3], 1, m + 12);
    ClearLastRow(m);
    m[15] = 1;
}

void Matrix4ToMatrix3SwapYZ(const float m[16], Matrix3& host) {
    host = Matrix3({m[0], -m[2], m[1]}, {-m[8], m[10], -m[9]}, {m[4], -m[6], m[5]}, {m[12], -m[14], m[13]});
}

}  // namespace kavel
