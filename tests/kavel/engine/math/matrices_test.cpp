/*
 * Pins down the conventions of the engine's matrices, quaternions and angles, and compares them
 * with the host's own types. Fixed quarter turns settle signs and the order of factors; a grid of
 * 280 rotations then goes through products, inverses and conversions there and back. Results are
 * compared as turns or matrices instead of angle by angle, because different angles can describe
 * the same turn.
 */
#include "kavel/engine/math/matrices.h"

#include <gtest/gtest.h>

#include <span>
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
// Stored as x, y, z, w with the half angle, here 45 degrees. The vector part is negative for a
// turn that is right-handed about its axis.
constexpr Rotation kQuarterAboutZ = {0, 0, -kRoot, kRoot};  // x to y
constexpr Rotation kQuarterAboutX = {-kRoot, 0, 0, kRoot};  // y to z

// Compares only as many floats as are expected, so three numbers check just the first row of a
// matrix, the image of the x axis.
void ExpectNear(const float* actual, std::vector<float> expected, const char* what, float tolerance = 1e-4f) {
    for (std::size_t i = 0; i < expected.size(); ++i)
        EXPECT_NEAR(actual[i], expected[i], tolerance) << what << ", element " << i;
}

void ExpectSameTurn(const float* a, const float* b, const char* what) {
    // A quaternion and its negative are the same turn, so the product may be 1 or -1.
    EXPECT_NEAR(std::abs(Dot(LoadRotation(a), LoadRotation(b))), 1, 1e-5) << what;
}

// The same twelve numbers in the same order.
void ExpectSame(const Matrix& m, const Matrix3& host, const char* what) {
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
    // With the middle angle b at a right angle the two outer ones act about the same line and
    // can't be told apart; -1.5700 lies 0.0008 beside it, where rounding hurts most.
    for (float a : {-3.1f, -kHalfPi, -0.4f, 0.0f, 0.7f, kHalfPi, 2.5f, kPi})
        for (float b : {-kHalfPi, -1.5700f, -0.8f, 0.0f, 0.3f, 1.2f, kHalfPi})
            for (float c : {-2.0f, 0.0f, 0.2f, kHalfPi, kPi}) {
                Matrix m;
                SetTurn(m, EulerToMatrix(a, b, c));
                Rotation q;
                q = MatrixToQuat(m);
                rotations.push_back(q);
            }
    return rotations;
}

TEST(Matrices, QuarterTurnsFollowTheConventions) {
    Matrix z, x, product;
    SetTurn(z, QuatToMatrix(kQuarterAboutZ));
    SetTurn(x, QuatToMatrix(kQuarterAboutX));
    ExpectNear(z.Floats(), {0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 1}, "x goes to y");

    Rotation both;
    // Between quaternions the left factor acts first.
    both = kQuarterAboutZ * kQuarterAboutX;
    ExpectNear(both.Floats(), {-0.5f, 0.5f, -0.5f, 0.5f}, "z first, then x");
    both = kQuarterAboutX * kQuarterAboutZ;
    ExpectNear(both.Floats(), {-0.5f, -0.5f, -0.5f, 0.5f}, "x first, then z");

    // With this operator the right matrix acts first: z takes x to y, then x takes y to z.
    // AffineMultiply below takes the same two turns the other way round, so the two can't be
    // exchanged without swapping their arguments.
    product = x * z;
    ExpectNear(product.Floats(), {0, 0, 1}, "x to y to z");
    z = AffineMultiply(z, x);
    ExpectNear(z.Floats(), {0, 0, 1}, "the factors in the order in which they act, in place");

    const Vec zAxis = {0, 0, 1}, xAxis = {1, 0, 0};
    Vec turned;
    z = AxisAngleToMatrix(zAxis, kHalfPi);
    ExpectNear(z.Floats(), {0, 1, 0}, "right-handed");
    // Turns the opposite way to AxisAngleToMatrix for the same axis and angle: x goes to -y here
    // and to y there.
    turned = RotateVectorAboutAxis(xAxis, zAxis, kHalfPi);
    ExpectNear(turned.Floats(), {0, -1, 0}, "against it");
}

TEST(Matrices, AgreeWithTheHostNumberByNumber) {
    const std::vector<Rotation> rotations = ManyRotations();
    for (std::size_t i = 0; i < rotations.size(); ++i) {
        const Rotation& a = rotations[i];
        // Pairs 0 with 3, 1 with 10 and so on. 6 * i + 3 is odd and 280 even, so no rotation meets
        // itself.
        const Rotation& b = rotations[(7 * i + 3) % rotations.size()];
        Matrix ma, mb, product;
        SetTurn(ma, QuatToMatrix(a));
        SetTurn(mb, QuatToMatrix(b));
        // Row vectors keep the translation in the fourth row, elements 12 to 14; these are the
        // values the host matrices get below.
        for (int j = 0; j < 3; ++j) ma[12 + j] = float(j + 1), mb[12 + j] = float(5 - j);
        Matrix3 ha(ToHost(a.Floats())), hb(ToHost(b.Floats()));
        ha.SetTranslation({1, 2, 3});
        hb.SetTranslation({5, 4, 3});
        ExpectSame(ma, ha, "quaternion to matrix");
        product = AffineMultiply(ma, mb);
        ExpectSame(product, ha * hb, "product");
        product = InverseRigid(ma);
        ExpectSame(product, Inverse(ha), "inverse");

        Rotation q;
        q = a * b;
        const Quat expected = ToHost(a.Floats()) * ToHost(b.Floats());
        ExpectNear(q.Floats(), {expected.x, expected.y, expected.z, expected.w}, "quaternion product");
    }

    // Both engine functions take the angles in the same places and differ in the order in which
    // the turns act. The host expects them in the order of action, so its second call gets them
    // reversed.
    const float angles[3] = {0.5f, 0.7f, 0.9f}, reversed[3] = {0.9f, 0.7f, 0.5f};
    Matrix m;
    Matrix3 host;
    SetTurn(m, EulerToMatrix(0.5f, 0.7f, 0.9f));
    ::EulerToMatrix(angles, host, 2);
    ExpectSame(m, host, "about y, z, x");
    SetTurn(m, EulerToMatrixReversed(0.5f, 0.7f, 0.9f));
    ::EulerToMatrix(reversed, host, 1);
    ExpectSame(m, host, "about x, z, y");
}

TEST(Matrices, ExchangeTheHostsUpAxisForTheEngines) {
    Matrix3 host = RotateXMatrix(0.3f) * RotateZMatrix(1.1f);
    host.SetTranslation({1, 2, 3});
    Matrix m, turn;
    m = Matrix3ToMatrix4SwapYZ(host);
    // The engine's y is the host's z, and its z is the host's y negated: (1, 2, 3) becomes (1, 3,
    // -2).
    ExpectNear(m.origin.Floats(), {1, 3, -2}, "position");
    Matrix3 back;
    Matrix4ToMatrix3SwapYZ(m, back);
    EXPECT_TRUE(back.Equals(host, 1e-6f));

    // A turn about the host's z is one about the engine's y.
    m = Matrix3ToMatrix4SwapYZ(RotateZMatrix(0.4f));
    turn = AffineRotationY(0.4f);
    EXPECT_TRUE(MatrixNearlyEqual(m, turn));
}

TEST(Matrices, EveryRotationSurvivesTheWayThroughOtherForms) {
    // 150 degrees about z: beyond 120 degrees the diagonal alone decides how the quaternion is found.
    Matrix m;
    Rotation q;
    m = AffineRotationZ(150 * kPi / 180);
    q = MatrixToQuat(m);
    // Half of 150 degrees is 75, with sine 0.966 and cosine 0.259.
    ExpectSameTurn(q.Floats(), Rotation{0, 0, -0.9659258f, 0.2588190f}.Floats(), "150 degrees");

    for (const Rotation& rotation : ManyRotations()) {
        EulerAngles triple, fields;
        float a, b, c;
        SetTurn(m, QuatToMatrix(rotation));
        q = MatrixToQuat(m);
        ExpectSameTurn(q.Floats(), rotation.Floats(), "matrix");
        // The triple and the fields belong to different axis orders, so each must go back through
        // its own counterpart.
        triple = QuatToEulerTriple(rotation);
        q = EulerToQuat(triple);
        ExpectSameTurn(q.Floats(), rotation.Floats(), "angles about y, z, x");
        fields = QuatToEulerFields(rotation);
        q = EulerFieldsToQuat(fields);
        ExpectSameTurn(q.Floats(), rotation.Floats(), "angles about x, z, y");
        // Reads the matrix of this rotation, which the next line overwrites.
        MatrixToEulerReversed(&a, &b, &c, m);
        SetTurn(m, EulerToMatrixReversed(a, b, c));
        q = MatrixToQuat(m);
        ExpectSameTurn(q.Floats(), rotation.Floats(), "angles of the matrix");
    }

    // Exactly upright, where only one of the outer angles counts.
    for (float upright : {1.0f, -1.0f}) {
        // The entries are exactly 0 and 1, so the middle angle is exactly a quarter turn, with no
        // rounding to keep the decomposition off the special case.
        const Matrix exact = {{0, upright, 0, 0}, {-upright, 0, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
        float a, b, c;
        MatrixToEulerReversed(&a, &b, &c, exact);
        SetTurn(m, EulerToMatrixReversed(a, b, c));
        EXPECT_TRUE(MatrixNearlyEqual(m, exact)) << upright;
    }
}

TEST(Matrices, QuatRotateByEulerTurnsByTheAnglesFirst) {
    Rotation q = {-kRoot, 0, 0, kRoot};
    const EulerAngles aboutZ = {0, 0, kHalfPi};
    // Gives the same as kQuarterAboutZ * kQuarterAboutX, with the result written over its own
    // input.
    q = QuatRotateByEuler(q, aboutZ);
    ExpectSameTurn(q.Floats(), Rotation{-0.5f, 0.5f, -0.5f, 0.5f}.Floats(), "z first, then x");
}

TEST(Quaternions, SlerpRunsEvenlyAndEndsWhereItShould) {
    // A default Rotation serves as the identity. The squares of start add up to 1 only within
    // float rounding, hence the scaling below.
    const Rotation start = {0.5f, -0.5f, 0.1f, 0.7f}, identity;
    Rotation q, opposite, half;
    half = Slerp(identity, kQuarterAboutZ, 0.5f);
    ExpectNear(half.Floats(), {0, 0, -0.3826834f, 0.9238795f}, "an eighth turn");

    Rotation unit = start;
    const float scale = float(1 / std::sqrt(Dot(start, start)));
    for (float& x : std::span(unit.Floats(), 4)) x *= scale;
    opposite = unit;
    opposite = -opposite;
    for (float t : {0.0f, 0.25f, 0.5f, 1.0f}) {
        // Both ends are the same turn with opposite signs, and Slerp still goes the long way of
        // 180 degrees between them. At t = 0.5 the result is perpendicular to the start, where a
        // plain linear blend would be zero.
        q = Slerp(unit, opposite, t);
        EXPECT_NEAR(Dot(q, q), 1, 1e-5) << t;
        EXPECT_NEAR(Dot(q, unit), std::cos(kPi * t), 1e-5) << "opposite ends, t = " << t;
    }
    // Flips the sign to the side of unit, which undoes the negation.
    opposite = Aligned(opposite, unit);
    EXPECT_TRUE(QuatNearlyEqual(unit, opposite));
}

TEST(Vectors, AnglesAndDirectionsAreInverse) {
    for (float pitch : {-kHalfPi, -1.0f, 0.0f, 0.5f, 1.5f})
        for (float yaw : {-3.0f, 0.0f, 2.0f}) {
            Point direction, again;
            float p, y;
            direction = AnglesToDirection(pitch, yaw);
            DirectionToAngles(&p, &y, direction);
            again = AnglesToDirection(p, y);
            // Compares directions, because straight up or down the yaw has no effect and need not
            // come back.
            EXPECT_LT(Distance(direction, again), 1e-6) << pitch << " " << yaw;
        }
}

}  // namespace
}  // namespace kavel
