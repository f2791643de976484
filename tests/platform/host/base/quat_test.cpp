/*
 * Ties the sign and order of quaternions to those of the matrices. A product of quaternions runs
 * in the same order as the product of their matrices, while QFromAngAxis and AngAxisFromQ measure
 * angles in the opposite sense to the rotation matrices. The shared samples include a half turn, a
 * negative w and the identity, so the loops also meet these edges.
 */
#include "platform/host/base/quat.h"

#include <cmath>
#include <iterator>

#include "tests/platform/host/base/near.h"

namespace {

const Quat quarterAboutZ(0, 0, -half, half);
const Quat quarterAboutX(-half, 0, 0, half);
const Quat samples[] = {
    quarterAboutZ, quarterAboutX, Quat(1, 0, 0, 0), Quat(0, 0.6f, 0, -0.8f), Quat(0.1f, -0.7f, 0.5f, 0.5f),
    Quat()};

TEST(Quat, MeansTheTurnOfItsMatrix) {
    ExpectNear(Matrix3(quarterAboutZ), RotateZMatrix(90 * degree));
    ExpectNear(Matrix3(quarterAboutX), RotateXMatrix(90 * degree));
    for (const Quat& q : samples) ExpectSameTurn(Quat(Matrix3(q)), q);
    // Turns of more than 120 degrees come back as themselves, not as their inverse.
    ExpectSameTurn(Quat(RotateZMatrix(150 * degree)), {0, 0, -0.9659258f, 0.2588190f});
    // The scale stretches the rows by 2, 5 and 0.1, and none of it may reach the quaternion.
    ExpectNear(Quat(ScaleMatrix({2, 5, 0.1f}) * RotateZMatrix(90 * degree)), quarterAboutZ);
    EXPECT_EQ(Quat(Matrix3::Zero()), Quat());
}

TEST(Quat, ProductKeepsTheOrderOfMatrices) {
    ExpectNear(quarterAboutZ * quarterAboutX, {-0.5f, 0.5f, -0.5f, 0.5f});
    ExpectNear(quarterAboutX * quarterAboutZ, {-0.5f, -0.5f, -0.5f, 0.5f});
    for (const Quat& a : samples) {
        for (const Quat& b : samples) ExpectNear(Matrix3(a * b), Matrix3(a) * Matrix3(b));
        ExpectNear(a / a, Quat());
    }
}

TEST(Quat, LogarithmIsHalfTheAngle) {
    ExpectNear(LogN(quarterAboutZ), {0, 0, -0.7853982f, 0});
    ExpectNear(LogN(-Quat()), {0, 0, 0, 0});
    for (const Quat& p : samples) {
        ExpectNear(Exp(LogN(p)), p);
        for (const Quat& q : samples) ExpectNear(p * Exp(LnDif(p, q)), q);
    }
}

TEST(Quat, SlerpReachesBothEndsAndNeverFlips) {
    for (const Quat& a : samples) {
        for (const Quat& b : {samples[3], a, -a}) {
            ExpectNear(Slerp(a, b, 0), a);
            ExpectNear(Slerp(a, b, 1), b);
            // For b = -a, equal products with both ends mean that the middle is at right angles to
            // a, yet it must still have unit length.
            Quat middle = Slerp(a, b, 0.5f);
            EXPECT_NEAR(middle % middle, 1, 1e-5f);
            EXPECT_NEAR(middle % a, middle % b, 1e-5f);
        }
    }
    EXPECT_EQ(MakeClosest(-quarterAboutX, quarterAboutX), quarterAboutX);
}

TEST(Quat, AxisAndAngleTravelInItsOwnSense) {
    ExpectNear(QFromAngAxis(90 * degree, {0, 0, 1}), {0, 0, half, half});
    // RotateZMatrix(90 * degree) would take x to y; this quaternion takes it to -y.
    ExpectNear(Point3(1, 0, 0) * Matrix3(QFromAngAxis(90 * degree, {0, 0, 1})), {0, -1, 0});
    float angle;
    Point3 axis;
    AngAxisFromQ(quarterAboutZ, angle, axis);
    EXPECT_NEAR(angle, 90 * degree, 1e-5f);
    ExpectNear(axis, {0, 0, -1});
    for (const Quat& q : samples) {
        AngAxisFromQ(q, angle, axis);
        ExpectNear(QFromAngAxis(angle, axis), q);
        ExpectNear(Matrix3(QFromAngAxis(angle, axis)), RotAngleAxisMatrix(axis, -angle));
    }
}

TEST(Quat, SeenThroughAMatrixTurnsTheAxis) {
    Matrix3 m = ScaleMatrix({2, 2, 2}) * RotateZMatrix(90 * degree);
    // The matrix takes x to y, so the turn about x becomes one about y, and the even scale leaves
    // no trace.
    ExpectNear(TransformQuat(m, quarterAboutX), {0, -half, 0, half});
    for (const Quat& q : samples) {
        Matrix3 r(Quat(0.1f, -0.7f, 0.5f, 0.5f));
        ExpectNear(Matrix3(TransformQuat(r, q)), Inverse(r) * Matrix3(q) * r);
    }
}

}  // namespace
