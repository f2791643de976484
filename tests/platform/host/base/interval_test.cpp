/*
 * Checks time intervals that include both of their ends, and the empty interval, which holds no
 * time and changes nothing when added to another.
 */
#include "platform/host/base/interval.h"

#include <gtest/gtest.h>

namespace {

TEST(Interval, EmptyHoldsNoTime) {
    for (Interval none : {Interval(), Interval(-1, -2)}) {
        EXPECT_TRUE(none.IsEmpty());
        for (int t : {EarliestTime, -2, -1, 0, LatestTime}) EXPECT_FALSE(none.InInterval(t));
        // Adding a time to an empty interval gives just that time; the old ends do not count.
        EXPECT_EQ(none += 7, Interval(7, 7));
    }
    EXPECT_EQ(Interval(-1, -2).Start(), -1);
    EXPECT_EQ(Interval(-1, -2).End(), -2);
    EXPECT_TRUE(Interval::AllTime().InInterval(EarliestTime));
    // The full range spans 2^32 - 1, more than an int can hold.
    EXPECT_EQ(Interval::AllTime().Length(), 4294967295);
}

TEST(Interval, WidensAndNarrows) {
    Interval a(0, 10);
    a += Interval(20, 30);
    a += Interval();
    // Widening also covers the gap from 10 to 20.
    EXPECT_EQ(a, Interval(0, 30));
    // Intervals that touch at 30 share that one instant.
    EXPECT_EQ(a & Interval(30, 40), Interval(30, 30));
    EXPECT_EQ(a & Interval(31, 40), Interval());
    EXPECT_EQ(a & Interval::AllTime(), a);
    EXPECT_EQ(a & Interval(), Interval());
}

}  // namespace
