#include "kavel/engine/math/matrices.h"

#include <gtest/gtest.h>

#include <vector>

#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/values.h"
#include "kavel/engine/math/vectors.h"
#include "platform/host/base/euler.h"
#include "platform/host/base/matrix3.h"

namespace kavel {
namespace {

constexpr float kRoot = 0.70710678f;
constexpr float kQuarterAboutZ[4] = {0, 0, -kRoot, kRoot};  // x to y
constexpr float kQuarterAboutX[4] = {-kRoot, 0, 0, kRoot};  // y to z

void ExpectNear(const float* actual, std::vector<float> expected, const char* what, float tolerance = 1e-4f) {
    for (std::size_t i = 0; i < expected.size(); ++i)
        EXPECT_NEAR(actual[i], expected[i], tolerance) << what << ", element " << i;
}

void ExpectSameTurn(const float* a, const float* b, const char* what) {
    EXPECT_NEAR(std::abs(QuatDot(a, b)), 1, 1e-5) << what;
}

// The same twelve numbers in the same order.
void ExpectSame(const float m[16], const Matrix3& host, const char* what) {
    for (int row = 0; row < 4; ++row)
        for (int i = 0; i < 3; ++i)
            EXPECT_NEAR(m[4 * row + i], host.m[row][i], 1e-5) << what << " " << row << i;
}

Quat ToHost(const float q[4]) {
    return {q[0], q[1], q[2], q[3]};
}

// Rotations of every kind, half turns and the neighbourhood of right angles among them.
std::vector<Rotation> ManyRotations() {
    std::vector<Rotation> rotations;
    for (float a : {-3.1f, -kHalfPi, -0.4f, 0.0f, 0.7f, kHalfPi, 2.5f, kPi})
        for (float b : {-kHalfPi, -1.5700f, -0.8f, 0.0f, 0.3f, 1.2f, kHalfPi})
            for (float c : {-2.0f, 0.0f, 0.2f, kHalfPi, kPi}) {
                Matrix m;
                EulerToMatrix(a, b, c, m);
                Rotation q;
                MatrixToQuat(m, q);
                rotations.push_back(q);
            }
    return rotations;
}

TEST(Matrices, QuarterTurnsFollowTheConventions) {
    Matrix z, x, product;
    QuatToMatrix(kQuarterAboutZ, z);
    QuatToMatrix(kQuarterAboutX, x);
    ExpectNear(z, {0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 1}, "x goes to y");

    Rotation both;
    QuatMultiply(kQuarterAboutZ, kQuarterAboutX, both);
    ExpectNear(both, {-0.5f, 0.5f, -0.5f, 0.5f}, "z first, then x");
    QuatMultiplyRev(kQuarterAboutZ, kQuarterAboutX, both);
    ExpectNear(both, {-0.5f, -0.5f, -0.5f, 0.5f}, "x first, then z");

    MatrixMultiply(x, z, product);
    ExpectNear(product, {0, 0, 1}, "x to y to z");
    AffineMultiply(z, x, z);
    ExpectNear(z, {0, 0, 1}, "the factors in the order in which they act, in place");

    const float zAxis[3] = {0, 0, 1}, xAxis[3] = {1, 0, 0};
    float turned[3];
    AxisAngleToMatrix(zAxis, kHalfPi, z);
    ExpectNear(z, {0, 1, 0}, "right-handed");
    RotateVectorAboutAxis(xAxis, zAxis, kHalfPi, turned);
    ExpectNear(turned, {0, -1, 0}, "against it");
}

TEST(Matrices, AgreeWithTheHostNumberByNumber) {
    const std::vector<Rotation> rotations = ManyRotations();
    for (std::size_t i = 0; i < rotations.size(); ++i) {
        const float* a = rotations[i];
        const float* b = rotations[(7 * i + 3) % rotations.size()];
        Matrix ma, mb, product;
        QuatToMatrix(a, ma);
        QuatToMatrix(b, mb);
        for (int j = 0; j < 3; ++j) ma[12 + j] = float(j + 1), mb[12 + j] = float(5 - j);
        Matrix3 ha(ToHost(a)), hb(ToHost(b));
        ha.SetTranslation({1, 2, 3});
        hb.SetTranslation({5, 4, 3});
        ExpectSame(ma, ha, "quaternion to matrix");
        AffineMultiply(ma, mb, product);
        ExpectSame(product, ha * hb, "product");
        MatrixInvertRigid(product, ma);
        ExpectSame(product, Inverse(ha), "inverse");

        Rotation q;
        QuatMultiply(a, b, q);
        const Quat expected = ToHost(a) * ToHost(b);
        ExpectNear(q, {expected.x, expected.y, expected.z, expected.w}, "quaternion product");
    }

    const float angles[3] = {0.5f, 0.7f, 0.9f}, reversed[3] = {0.9f, 0.7f, 0.5f};
    Matrix m;
    Matrix3 host;
    EulerToMatrix(0.5f, 0.7f, 0.9f, m);
    ::EulerToMatrix(angles, host, 2);
    ExpectSame(m, host, "about y, z, x");
    EulerToMatrixReversed(0.5f, 0.7f, 0.9f, m);
    ::EulerToMatrix(reversed, host, 1);
    ExpectSame(m, host, "about x, z, y");
}

TEST(Matrices, ExchangeTheHostsUpAxisForTheEngines) {
    Matrix3 host = RotateXMatrix(0.3f) * RotateZMatrix(1.1f);
    host.SetTranslation({1, 2, 3});
    Matrix m, turn;
    Matrix3ToMatrix4SwapYZ(host, m);
    ExpectNear(m + 12, {1, 3, -2}, "position");
    Matrix3 back;
    Matrix4ToMatrix3SwapYZ(m, back);
    EXPECT_TRUE(back.Equals(host, 1e-6f));

    // A turn about the host's z is one about the engine's y.
    Matrix3ToMatrix4SwapYZ(RotateZMatrix(0.4f), m);
    AffineRotationY(turn, 0.4f);
    EXPECT_TRUE(MatrixNearlyEqual(m, turn));
}

TEST(Matrices, EveryRotationSurvivesTheWayThroughOtherForms) {
    // 150 degrees about z: beyond 120 degrees the diagonal alone decides how the quaternion is found.
    Matrix m;
    Rotation q;
    AffineRotationZ(m, 150 * kPi / 180);
    MatrixToQuat(m, q);
    ExpectSameTurn(q, Rotation{{0, 0, -0.9659258f, 0.2588190f}}, "150 degrees");

    for (const Rotation& rotation : ManyRotations()) {
        float triple[3], fields[3], a, b, c;
        QuatToMatrix(rotation, m);
        MatrixToQuat(m, q);
        ExpectSameTurn(q, rotation, "matrix");
        QuatToEulerTriple(rotation, triple);
        EulerToQuat(triple, q);
        ExpectSameTurn(q, rotation, "angles about y, z, x");
        QuatToEulerFields(rotation, fields);
        EulerFieldsToQuat(fields, q);
        ExpectSameTurn(q, rotation, "angles about x, z, y");
        MatrixToEulerReversed(&a, &b, &c, m);
        EulerToMatrixReversed(a, b, c, m);
        MatrixToQuat(m, q);
        ExpectSameTurn(q, rotation, "angles of the matrix");
    }

    // Exactly upright, where only one of the outer angles counts.
    for (float upright : {1.0f, -1.0f}) {
        const Matrix exact = {{0, upright, 0, 0, -upright, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}};
        float a, b, c;
        MatrixToEulerReversed(&a, &b, &c, exact);
        EulerToMatrixReversed(a, b, c, m);
        EXPECT_TRUE(MatrixNearlyEqual(m, exact)) << upright;
    }
}

TEST(Matrices, QuatRotateByEulerTurnsByTheAnglesFirst) {
    Rotation q = {{-kRoot, 0, 0, kRoot}};
    const float aboutZ[3] = {0, 0, kHalfPi};
    QuatRotateByEuler(q, aboutZ);
    ExpectSameTurn(q, Rotation{{-0.5f, 0.5f, -0.5f, 0.5f}}, "z first, then x");
}

TEST(Quaternions, SlerpRunsEvenlyAndEndsWhereItShould) {
    const Rotation start = {{0.5f, -0.5f, 0.1f, 0.7f}}, identity;
    Rotation q, opposite, half;
    QuatSlerp(identity, kQuarterAboutZ, half, 0.5f);
    ExpectNear(half, {0, 0, -0.3826834f, 0.9238795f}, "an eighth turn");

    Rotation unit = start;
    const float scale = float(1 / std::sqrt(QuatDot(start, start)));
    for (float& x : unit.value) x *= scale;
    opposite = unit;
    QuatNegate(opposite);
    for (float t : {0.0f, 0.25f, 0.5f, 1.0f}) {
        QuatSlerp(unit, opposite, q, t);
        EXPECT_NEAR(QuatDot(q, q), 1, 1e-5) << t;
        EXPECT_NEAR(QuatDot(q, unit), std::cos(kPi * t), 1e-5) << "opposite ends, t = " << t;
    }
    QuatAlign(unit, opposite);
    EXPECT_TRUE(QuatNearlyEqual(unit, opposite));
}

TEST(Vectors, AnglesAndDirectionsAreInverse) {
    for (float pitch : {-kHalfPi, -1.0f, 0.0f, 0.5f, 1.5f})
        for (float yaw : {-3.0f, 0.0f, 2.0f}) {
            Point direction, again;
            float p, y;
            AnglesToDirection(pitch, yaw, direction);
            DirectionToAngles(&p, &y, direction);
            AnglesToDirection(p, y, again);
            EXPECT_LT(VecDistance(direction, again), 1e-6) << pitch << " " << yaw;
        }
    const float up[3] = {0, 1, 0}, x[3] = {2, 5, 0}, z[3] = {0, -1, 3};
    EXPECT_NEAR(VecAngleXZ(x, z), kHalfPi, 1e-6);
    EXPECT_EQ(VecAngleXZ(up, x), 0);

    float small[3] = {0.00005f, 0, 0}, untouched[3] = {7, 8, 9};
    EXPECT_NEAR(VecNormalizeTo(small, untouched), 0.00005, 1e-9);
    EXPECT_EQ(untouched[0], 7);
}

}  // namespace
}  // namespace kavel
