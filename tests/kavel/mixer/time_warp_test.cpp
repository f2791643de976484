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

}  // namespace
