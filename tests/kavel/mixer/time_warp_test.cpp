/*
 * Checks that a warp maps a played time back to the clip's own time without running backwards, and
 * still does so once Trim has cut the clip and moved both times to a new start.
 */
#include "kavel/mixer/time_warp.h"

#include <gtest/gtest.h>

namespace {

using namespace kavel;

TEST(TimeWarps, NeverRunBack) {
    TimeWarp warp;
    warp.points = {{0, 0}, {1600, 1600}, {1800, 3200}, {4000, 4000}};  // a pose is nearly held
    int last = 0;
    for (int t = 0; t <= 4000; t += 10) {
        int org = -1;
        ASSERT_TRUE(warp.ToOrg(t, org));
        EXPECT_GE(org, last) << "at " << t;
        last = org;
    }
    EXPECT_EQ(last, 4000);
}

TEST(TimeWarps, StillEndEarlyWhenTheClipIsCutAtItsStart) {
    TimeWarp warp;
    warp.points = {{0, 0}, {1600, 1600}, {4000, 3200}};
    warp.Trim(0, 160, 4000);
    int org = 0;
    ASSERT_TRUE(warp.ToOrg(3200 - 160, org));
    EXPECT_EQ(org, 4000 - 160);
}

TEST(TimeWarps, HoldTheirFrameWhenTheClipIsCutDownToWhereItIsHeld) {
    // In the first case org stays 0 until 2000, behind the cut's end. In the second it reaches
    // 4000 at 2000 and stays there; less the start of 2400, that is 1600.
    const struct {
        std::vector<WarpPoint> points;
        int start, end, held;
    } cases[] = {{{{0, 2000}, {4000, 4000}}, 0, 1600, 0}, {{{0, 0}, {4000, 2000}}, 2400, 4000, 1600}};
    for (const auto& [points, start, end, held] : cases) {
        TimeWarp warp;
        warp.points = points;
        warp.Trim(0, start, end);
        for (int t = 0; t <= end - start; t += 160) {
            int org = -1;
            EXPECT_TRUE(warp.ToOrg(t, org));
            EXPECT_EQ(org, held) << "from " << start << " at " << t;
        }
    }
}

}  // namespace
