/*
 * Checks 4 by 3 matrices that act on row vectors, and their decomposition into translation,
 * rotation, stretch and sign. In a product the left factor acts first, and the expected values
 * throughout rest on that order. The constants below serve as known turns, and placed as a general
 * rotation with a translation. Further tests cover singular input, the flags that mark a part as
 * identity, and the repair of skewed axes.
 */
#include "platform/host/base/matrix3.h"

#include <cmath>

#include "tests/platform/host/base/near.h"

namespace {

// Each row is the image of one axis: this turn takes x to y and y to -x. The last row is the
// translation.
const Matrix3 quarterAboutZ({0, 1, 0}, {-1, 0, 0}, {0, 0, 1}, {});
const Matrix3 quarterAboutX({1, 0, 0}, {0, 0, 1}, {0, -1, 0}, {});
const Matrix3 placed = RotAngleAxisMatrix(Normalize({1, 2, 3}), 1) * TranslationMatrix({4, 5, 6});

TEST(Matrix3, LeftFactorActsFirstOnRowVectors) {
    // The first factor takes x to y and the second takes y on to z. In the other order x is first
    // left alone and then goes to y.
    ExpectNear((quarterAboutZ * quarterAboutX).Row(0), {0, 0, 1});
    ExpectNear((quarterAboutX * quarterAboutZ).Row(0), {0, 1, 0});
    Point3 p(1, 2, 3);
    ExpectNear(p * (quarterAboutZ * placed), (p * quarterAboutZ) * placed);
    ExpectNear(placed * p, p * placed);
    // A vector is turned but not moved, so the result differs from that for a point by the
    // translation.
    ExpectNear(TransformVector(p, placed), p * placed - Point3(4, 5, 6));
}

TEST(Matrix3, PlainAnglesTurnRightHanded) {
    ExpectNear(RotateZMatrix(90 * degree), quarterAboutZ);
    ExpectNear(RotateXMatrix(90 * degree), quarterAboutX);
    ExpectNear(RotateYMatrix(90 * degree).Row(2), {1, 0, 0});
    ExpectNear(RotAngleAxisMatrix({0, 0, 1}, 90 * degree), quarterAboutZ);
    ExpectNear(RotAngleAxisMatrix(Normalize({1, 1, 1}), 120 * degree).Row(0), {0, 1, 0});

    Matrix3 m = TranslationMatrix({1, 2, 3});
    // The turn is put in front of the translation, so the position stays where it was.
    m.PreRotateZ(90 * degree);
    ExpectNear(m, quarterAboutZ * TranslationMatrix({1, 2, 3}));
    // SetRotate replaces the earlier turn about z and keeps the translation.
    m.SetRotate(90 * degree, 0, 0);
    ExpectNear(m, quarterAboutX * TranslationMatrix({1, 2, 3}));
}

TEST(Matrix3, InverseUndoesAndSingularBecomesIdentity) {
    Matrix3 m = ScaleMatrix({2, 0.5f, -3}) * placed;
    ExpectNear(m * Inverse(m), Matrix3());
    Matrix3 flat = ScaleMatrix({1, 0, 1}) * placed;
    // The zero tolerance asks for the exact identity, not for something close to it.
    EXPECT_TRUE(Inverse(flat).Equals(Matrix3(), 0));
    // The determinant is about 1e-90, far below what a float can hold, yet no element may become
    // infinite or NaN.
    Matrix3 tiny = ScaleMatrix({1e-30f, 1e-30f, 1e-30f}) * placed;
    for (const auto& row : Inverse(tiny).m) {
        for (float element : row) EXPECT_TRUE(std::isfinite(element));
    }
}

TEST(Matrix3, MarksHoldOnlyForExactParts) {
    Matrix3 m;
    EXPECT_TRUE(m.IsIdentity());
    m.SetTranslation({1, 0, 0});
    // Setting the translation drops the position mark alone, and the scaling after it drops the
    // scale mark too.
    EXPECT_EQ(m.flags, Matrix3::RotationIdentity | Matrix3::ScaleIdentity);
    EXPECT_EQ((m * ScaleMatrix({2, 2, 2})).flags, Matrix3::RotationIdentity);
    EXPECT_EQ(RotateXMatrix(1).flags, Matrix3::PositionIdentity | Matrix3::ScaleIdentity);
    m.SetRow(1, {0, 1, 0});
    // The row written is the one already there, but all marks go: they are cleared by the write,
    // without a look at the values.
    EXPECT_EQ(m.flags, 0u);
    EXPECT_EQ((Matrix3() + Matrix3()).flags, 0u);
    EXPECT_EQ(Matrix3::Zero().flags, 0u);
    // Twelve floats and the flags, 4 bytes each.
    EXPECT_EQ(sizeof(Matrix3), 52u);
}

TEST(Matrix3, ScaleAndRotationComeOutWithoutTheTranslation) {
    Matrix3 m = ScaleMatrix({2, 3, 4}) * placed;
    Matrix3 unscaled = m, unrotated = m;
    unscaled.NoScale();
    unrotated.NoRotation();
    ExpectNear(unscaled, placed);
    ExpectNear(unrotated, ScaleMatrix({2, 3, 4}) * TranslationMatrix({4, 5, 6}));
    Matrix3 prescaled = placed;
    prescaled.PreScale({2, 3, 4});
    ExpectNear(prescaled, m);
}

TEST(Matrix3, OrthogonalizeSharesTheCorrection) {
    // Two axes that lean toward each other by 10 degrees each step back by the same angle.
    float lean = 10 * degree;
    // The first two rows are 70 degrees apart, and the three are 1, 2 and 3 long. If the first
    // axis were kept and only the second corrected, the result would stay turned by 10 degrees.
    Matrix3 m({std::cos(lean), std::sin(lean), 0}, {2 * std::sin(lean), 2 * std::cos(lean), 0}, {0, 0, 3},
              {7, 8, 9});
    m.Orthogonalize();
    ExpectNear(m, TranslationMatrix({7, 8, 9}));

    // Two equal rows and a zero row fix no single answer, so the test asks only for unit length
    // and right angles.
    Matrix3 flat({1, 0, 0}, {1, 0, 0}, {}, {});
    flat.Orthogonalize();
    for (int i = 0; i < 3; ++i) {
        EXPECT_NEAR(Length(flat.Row(i)), 1, 1e-5f);
        EXPECT_NEAR(Dot(flat.Row(i), flat.Row((i + 1) % 3)), 0, 1e-5f);
    }
}

TEST(Matrix3, TurnAboutADistantCentre) {
    Matrix3 turn = XFormMat(Inverse(TranslationMatrix({1, 0, 0})), quarterAboutZ);
    ExpectNear(Point3(1, 0, 0) * turn, {1, 0, 0});
    // Seen from the centre the origin lies at (-1, 0, 0). The quarter turn takes that to (0, -1,
    // 0), and adding the centre gives (1, -1, 0).
    ExpectNear(Point3(0, 0, 0) * turn, {1, -1, 0});
}

// Reverses decomp_affine: stretch by k along the axes given by u, then the rotation q, the sign f
// and the translation t. The order matters, as the left factor acts first.
Matrix3 Assembled(const AffineParts& parts) {
    Matrix3 stretch;
    ScaleValue(parts.k, parts.u).MakeMatrix(stretch);
    return stretch * Matrix3(parts.q) * ScaleMatrix({parts.f, parts.f, parts.f}) * TranslationMatrix(parts.t);
}

TEST(AffineParts, PutTogetherGiveTheMatrix) {
    Matrix3 slanted({1, 0.2f, 0}, {0, 2, -0.5f}, {0.3f, 0, 1}, {1, 2, 3});
    const Matrix3 cases[] = {placed,
                             ScaleMatrix({3, 1, 2}) * placed,
                             ScaleMatrix({2, 2, 0.5f}) * placed,
                             slanted,
                             slanted * placed,
                             ScaleMatrix({-1, 1, 1}) * placed,
                             ScaleMatrix({1, 0, 1}) * placed,
                             ScaleMatrix({0, 0, 2}) * placed,
                             Matrix3::Zero()};
    for (const Matrix3& m : cases) {
        AffineParts parts;
        decomp_affine(m, &parts);
        ExpectNear(Assembled(parts), m, 1e-5f);
        // Both quaternions must have unit length even for the singular cases at the end of the
        // list, where the matrix does not determine the rotation.
        EXPECT_NEAR(parts.q % parts.q, 1, 1e-5f);
        EXPECT_NEAR(parts.u % parts.u, 1, 1e-5f);
    }
}

TEST(AffineParts, StretchAlongTheOwnAxesKeepsTheirOrder) {
    // Equal factors leave the stretch axes undetermined, and unequal ones could be listed in
    // another order with a turned u. In both cases k must match the factors as given and u must be
    // the identity.
    for (Point3 factors : {Point3(1, 1, 1), Point3(1, 2, 3), Point3(3, 2, 1), Point3(2, 1, 2)}) {
        AffineParts parts;
        decomp_affine(ScaleMatrix(factors) * placed, &parts);
        ExpectNear(parts.k, factors);
        ExpectNear(parts.u, Quat());
        EXPECT_EQ(parts.f, 1);
    }
    AffineParts mirrored;
    decomp_affine(ScaleMatrix({-2, -2, -2}) * placed, &mirrored);
    ExpectNear(mirrored.k, {2, 2, 2});
    // Three negative factors mirror the space, which no rotation can do. The sign goes into f, so
    // k stays positive and q is the plain rotation of placed.
    EXPECT_EQ(mirrored.f, -1);
    ExpectSameTurn(mirrored.q, Quat(placed));
}

}  // namespace
