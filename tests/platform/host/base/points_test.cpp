/*
 * Checks vector arithmetic, the cut from float to integer points, and boxes that grow from nothing
 * and are then turned.
 */
#include "platform/host/base/points.h"

#include "tests/platform/host/base/near.h"

namespace {

TEST(Points, VectorProducts) {
    EXPECT_EQ(CrossProd({1, 0, 0}, {0, 1, 0}), Point3(0, 0, 1));
    EXPECT_EQ(Dot({1, 2, 3}, {4, -5, 6}), 12);
    ExpectNear(Normalize({3, 0, -4}), {0.6f, 0, -0.8f});
    EXPECT_EQ(Normalize({}), Point3());
    // Squared, 1e-30 is too small for a float, so a length summed in float would be zero.
    ExpectNear(Normalize({1e-30f, 0, 0}), {1, 0, 0});
    EXPECT_EQ(IPoint2(Point2(-1.9f, 1.9f)), IPoint2(-1, 1));
    EXPECT_EQ(IPoint2(Point2(1e20f, -1e20f)), IPoint2(2147483647, -2147483647 - 1));
}

TEST(Box3, GrowsFromNothingAndTurns) {
    Box3 box;
    EXPECT_TRUE(box.IsEmpty());
    EXPECT_TRUE((box * RotateZMatrix(1)).IsEmpty());
    box += Box3();
    EXPECT_TRUE(box.IsEmpty());
    box += Point3(5, 5, 5);
    EXPECT_EQ(box.Min(), box.Max());
    box += Point3(6, 4, 5);
    Box3 turned = box * (RotateZMatrix(90 * degree) * TranslationMatrix({0, 0, 1}));
    // The box spans (5, 4, 5) to (6, 5, 5); the quarter turn takes (x, y) to (-y, x), then z rises
    // by 1.
    ExpectNear(turned.Min(), {-5, 5, 6});
    ExpectNear(turned.Max(), {-4, 6, 6});
}

}  // namespace
