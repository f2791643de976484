/*
 * Checks the solver for a limb of two links from the angle side: Solve runs the solver, then
 * rebuilds the limb from the bend and the upper rotation alone, and the tests measure that rebuilt
 * end. They cover targets within reach, at its limits and beyond, links without length, the side
 * of the bend and smoothness over time. Directions supplies the targets and poles for most of
 * this. The last two tests cover the separate helpers for a middle joint and for turning one
 * direction onto another.
 */
#include "kavel/engine/math/two_bone_ik.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/values.h"
#include "kavel/engine/math/vectors.h"

namespace kavel {
namespace {

struct Solution {
    // Angle between the links at the middle joint: pi when straight, 0 when folded back.
    float bend = 0;
    Point pole, middle, end;
    Rotation upper;
};

// Solves, then goes the way back from the angles alone.
Solution Solve(const float lengths[2], const Vec& target, const Vec& pole) {
    Solution s;
    // The solver takes the wanted pole here and leaves the actual normal of the bending plane in
    // its place, so a copy goes in.
    s.pole = pole;
    SolveTwoBoneIK(&s.bend, lengths, target, s.pole, s.middle, s.upper);
    Point middle;
    Vec normal;
    TwoBoneForward(s.bend, lengths, s.end, normal, middle, s.upper);
    // Scales with the limb and allows equality, since two links of length 0 leave a tolerance of
    // 0.
    EXPECT_LE(Distance(middle, s.middle), 1e-5 * (lengths[0] + lengths[1]));
    EXPECT_LT(Distance(normal, s.pole), 1e-5);
    return s;
}

bool IsFinite(const Solution& s) {
    return std::isfinite(s.bend) && std::isfinite(Dot(s.upper, s.upper)) && std::isfinite(Length(s.middle)) &&
           std::isfinite(Length(s.end)) && std::isfinite(Length(s.pole));
}

const std::vector<Point>& Directions() {
    static const std::vector<Point> directions = [] {
        std::vector<Point> all;
        // 13 pitches by 12 yaws, 15 and 30 degrees apart. The first and last twelve are the two
        // vertical directions, repeated.
        for (int pitch = -6; pitch <= 6; ++pitch)
            for (int yaw = 0; yaw < 12; ++yaw) {
                Point direction;
                direction = AnglesToDirection(pitch * kPi / 12, yaw * kPi / 6);
                all.push_back(direction);
            }
        return all;
    }();
    return directions;
}

TEST(TwoBoneIK, ReachesEveryTargetWithinReach) {
    const float limbs[][2] = {{100, 100}, {47.3f, 52.1f}, {30, 90}, {1, 1}, {0.02f, 0.03f}, {4000, 2500}};
    double worst = 0;
    for (const auto& lengths : limbs) {
        const float total = lengths[0] + lengths[1], least = std::abs(lengths[0] - lengths[1]);
        for (float part : {0.0f, 0.0001f, 0.01f, 0.3f, 0.7f, 0.99f, 0.99999f, 1.0f})
            for (const Point& direction : Directions())
                for (const Point& pole : {Directions()[0], Directions()[40], Directions()[77], direction}) {
                    Vec target;
                    // Runs from the nearest to the farthest reachable distance. Links of 30 and 90
                    // reach from 60 to 120, so a part of 0.3 lies at 78.
                    target = direction * (least + (total - least) * part);
                    // Equal links folded completely put the target on the root, where it has no
                    // direction.
                    if (Length(target) == 0) continue;
                    const Solution s = Solve(lengths, target, pole);
                    ASSERT_TRUE(IsFinite(s));
                    ASSERT_LT(std::abs(Dot(s.pole, direction)), 1e-5);
                    worst = std::max(worst, Distance(s.end, target) / total);
                }
    }
    EXPECT_LT(worst, 1e-4);
}

TEST(TwoBoneIK, BendsToTheSideOfThePole) {
    const float lengths[2] = {1, 1};
    // Links of 1 and a distance of root 2 make a right angle at the middle joint. The pole is the
    // normal of the bending plane, so turning it over mirrors the joint from -y to +y.
    const Vec target = {std::sqrt(2.0f), 0, 0}, up = {0, 0, 1}, down = {0, 0, -1};
    Solution s = Solve(lengths, target, up);
    EXPECT_NEAR(s.bend, kHalfPi, 1e-5);
    EXPECT_NEAR(s.middle.y, -std::sqrt(0.5), 1e-5);
    s = Solve(lengths, target, down);
    EXPECT_NEAR(s.middle.y, std::sqrt(0.5), 1e-5);
}

TEST(TwoBoneIK, ComesAsCloseAsItCan) {
    const Vec pole = {0, 0, 1};
    struct Case {
        float lengths[2];
        Vec target, end;
        float bend;
    };
    const Case cases[] = {
        {{1, 1}, {3, 0, 0}, {2, 0, 0}, kPi},                                       // too far
        {{1, 1}, {0, -2, 0}, {0, -2, 0}, kPi},                                     // just there
        {{3, 1}, {0, 1, 0}, {0, 2, 0}, 0},                                         // too near
        {{1, 3}, {0, 1, 0}, {0, 2, 0}, 0},     {{2, 0}, {1, 0, 0}, {2, 0, 0}, 0},  // a link without length
        {{0, 2}, {1, 0, 0}, {2, 0, 0}, 0},     {{0, 0}, {1, 0, 0}, {0, 0, 0}, 0},
    };
    for (const Case& test : cases) {
        const Solution s = Solve(test.lengths, test.target, pole);
        EXPECT_LT(Distance(s.end, test.end), 2e-5) << test.lengths[0] << " " << test.lengths[1];
        if (test.lengths[0] > 0 && test.lengths[1] > 0) {
            // Much coarser than the check of the end, because near the straight limb the distance
            // hardly depends on the angle: 0.01 radians off shortens two links of 1 by just
            // 0.000025. Without length in a link the angle means nothing.
            EXPECT_NEAR(s.bend, test.bend, 0.01);
        }
    }

    // At the root a limb of 10 and 8 ends half-way out, whatever the pole.
    const float lengths[2] = {10, 8};
    // The links can't come closer to the root than 2, and a target there gives no direction
    // either. Even a zero pole must produce finite numbers.
    const Vec root = {0, 0, 0};
    for (const Point& normal : Directions()) {
        const Solution s = Solve(lengths, root, normal);
        ASSERT_TRUE(IsFinite(s));
        EXPECT_NEAR(Length(s.end), 8.925, 1e-4);
    }
    EXPECT_TRUE(IsFinite(Solve(lengths, root, root)));
}

TEST(TwoBoneIK, TurnsSmoothlyAsTheTargetMoves) {
    const float lengths[2] = {50, 45};
    for (const Point& pole : Directions()) {
        // A circle about the pole at every latitude, and one up to it and back beside it.
        Vec side = {0.3f, -0.8f, 0.5f}, other;
        // Makes side, other and pole a frame of perpendicular axes for the circle.
        side = MakePerpendicular(pole, side);
        other = Cross(pole, side);
        for (float latitude : {-1.2f, -0.5f, 0.0f, 0.9f, 1.3f}) {
            Solution before;
            constexpr int kSteps = 200;
            for (int i = 0; i <= kSteps; ++i) {
                // Stays between 35 and 85, clear of the limits 5 and 95, so that jumps can't come
                // from a limb that is straight or folded.
                const float angle = kTwoPi * i / kSteps, distance = 60 + 25 * std::sin(angle);
                Vec target;
                for (int j = 0; j < 3; ++j)
                    target[j] = distance * (std::sin(latitude) * pole[j] +
                                            std::cos(latitude) *
                                                (std::cos(angle) * side[j] + std::sin(angle) * other[j]));
                const Solution now = Solve(lengths, target, pole);
                if (i > 0) {
                    // The target itself moves less than 3 a step. 0.998 below corresponds to a
                    // turn of about 7 degrees, whichever sign the quaternion has.
                    ASSERT_LT(Distance(now.middle, before.middle), 4) << latitude << " " << i;
                    ASSERT_GT(std::abs(Dot(now.upper, before.upper)), 0.998) << latitude << " " << i;
                }
                before = now;
            }
        }
    }
}

TEST(TwoBoneIK, MiddleJointKeepsItsDistancesAndItsSide) {
    const Vec root = {0, 0, 0}, joint = {2, -1, 0}, normal = {0, 0, 1};
    const float behind[3] = {0, 0, -1};
    // These ends lie 3.6 to 4 from the root, within the 0.5 to 5.5 that distances of 3 and 2.5
    // allow.
    for (const auto& end : {Point{4, 0, 0, 0}, Point{0, 4, 0, 0}, Point{-2, -3, 0, 0}, Point{3, 2, 1, 0}})
        for (const float* side : {normal.Floats(), behind}) {
            Vec out = {};
            ASSERT_TRUE(SolveMiddleJointOnSide(root, joint, out, LoadVec(side), end, 3, 2.5f));
            EXPECT_NEAR(Distance(out, root), 3, 1e-5);
            EXPECT_NEAR(Distance(out, end), 2.5, 1e-5);
            // Tells on which side of the line from root to end a joint lies, seen along side. For
            // the end (4, 0, 0) the joint (2, -1, 0) gives -4 along z: false for normal, true for
            // behind.
            const auto bend = [&](const float* at) {
                Vec toRoot, toEnd, across;
                toRoot = root - LoadVec(at);
                toEnd = end - LoadVec(at);
                across = Cross(toRoot, toEnd);
                return Dot(across, LoadVec(side)) > 0;
            };
            EXPECT_EQ(bend(out.Floats()), bend(joint.Floats()));
        }
    Vec untouched = {7, 7, 7};
    // 10 is more than 3 + 2.5, so there is no solution and the output must keep its old value.
    const Vec far = {10, 0, 0};
    EXPECT_FALSE(SolveMiddleJointOnSide(root, joint, untouched, normal, far, 3, 2.5f));
    EXPECT_EQ(untouched.x, 7);
}

TEST(TwoBoneIK, RotateByArcCarriesOneDirectionOntoAnother) {
    for (const Point& from : Directions())
        for (const Point& to :
             {Directions()[3], Directions()[90], from, Point{-from.x, -from.y, -from.z, 1}}) {
            Vec out;
            out = RotateByArc(to, from, from);
            ASSERT_LT(Distance(out, to), 1e-5);
        }
}

}  // namespace
}  // namespace kavel
