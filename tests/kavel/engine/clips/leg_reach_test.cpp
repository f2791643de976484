// Legs that can't add all of a way to that of their feet.
#include "kavel/engine/clips/leg_reach.h"

#include <gtest/gtest.h>

#include "kavel/engine/math/vectors.h"

namespace {

using namespace kavel;

TEST(LegReach, AStretchedLegThatLacksAHairLeavesTheFramesBesideItTheirWays) {
    const Point stretched = {60, -80, 0, 0}, bent = {0, -80, 0, 0};
    const std::vector<Point> legs = {stretched, bent, bent, bent};
    std::vector<Point> ways = {{0.1f, 0, 0, 0}, {2, 0, 0, 0}, {2, 0, 0, 0}, {2, 0, 0, 0}};
    KeepWithinReach(legs, 100, {1, 1, 1, 1}, ways);
    EXPECT_LE(Length(stretched + ways[0]), 100.001);
    for (int k = 1; k < 4; ++k) EXPECT_GT(ways[k].x, 1.8f) << k;
}

}  // namespace
