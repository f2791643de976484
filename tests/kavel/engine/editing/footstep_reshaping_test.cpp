// Footsteps follow the figure's proportions and the user's scaling and bending.
#include "kavel/engine/editing/footstep_reshaping.h"

#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/skeleton_structure.h"
#include "tests/fixtures/gaits.h"

using namespace kavel;

namespace {

// A rig that walks along x, its footsteps saved.
struct Walker {
    // Has to stay in front of `track`, which refers into the rig: members are initialized in the
    // order of their declaration.
    std::unique_ptr<SkeletonRecord> rig = std::make_unique<SkeletonRecord>(true, false);
    FootprintTrack& track = rig->footsteps;
    std::vector<Point> before, path;
    int count = 0;

    Walker() {
        SetFootsteps(*rig, Walking, 6);
        InitGravityAndReferences(*rig);
        // Comes after the footsteps were set, because the path is worked out from them. The result
        // lies in the global `savedFootsteps`, and the copies taken here keep the state from
        // before a test changes anything.
        SaveFootstepComOffsets(*rig);
        before = track.positions;
        path = savedFootsteps.comPoints;
        count = track.count;
    }
};

}  // namespace

TEST(FootstepReshaping, TheCentreOfMassPassesEachFootstepBetweenTheFeet) {
    Walker walker;
    ASSERT_GT(walker.count, 4);
    for (int i = 0; i < walker.count; ++i) {
        EXPECT_NEAR(walker.path[i].x, walker.before[i].x, 25) << i;
        // The path runs nearer to the middle line than the footsteps, which lie to both sides of
        // it.
        EXPECT_LT(std::abs(walker.path[i].z), std::abs(walker.before[i].z)) << i;
        EXPECT_EQ(walker.path[i].y, 0);
    }
}

TEST(FootstepReshaping, LongerStridesLeaveTheWidthAndMoveWhatFollows) {
    Walker walker;
    constexpr int kFirst = 1, kLast = 3;
    constexpr float kFactor = 1.5f;
    ScaleFootsteps(*walker.rig, kFirst, kLast, kFactor, kFactor, true, false, true, FootstepScaling::ByUser);
    // The path between the first and the last footstep of the range gets longer by half with a
    // factor of 1.5. If these were 100 apart, all footsteps behind the range would move on by 50,
    // and those in front of it by nothing.
    const float growth = (kFactor - 1) * (walker.path[kLast].x - walker.path[kFirst].x);
    for (int i = 0; i < walker.count; ++i) {
        const float moved = i < kFirst  ? 0
                            : i > kLast ? growth
                                        : (kFactor - 1) * (walker.path[i].x - walker.path[kFirst].x);
        EXPECT_NEAR(walker.track.positions[i].x, walker.before[i].x + moved, 0.01) << i;
    }
}

TEST(FootstepReshaping, WidthsGrowBesideAPathThatStays) {
    Walker walker;
    ScaleFootsteps(*walker.rig, 0, walker.count - 1, 2, 2, false, true, true, FootstepScaling::ByUser);
    for (int i = 0; i < walker.count; ++i)
        for (int axis : {0, 2}) {
            const float centre = walker.path[i][axis];
            // Distances from the path are doubled, so a footstep 10 beside its point of the path
            // comes to lie 20 beside it.
            EXPECT_NEAR(walker.track.positions[i][axis], centre + 2 * (walker.before[i][axis] - centre),
                        0.01);
        }
}

TEST(FootstepReshaping, DifferentRatiosForBothChangeNothing) {
    Walker walker;
    ScaleFootsteps(*walker.rig, 0, walker.count - 1, 1.1f, 1.2f, true, true, true, FootstepScaling::ByUser);
    for (int i = 0; i < walker.count; ++i)
        for (int axis = 0; axis < 3; ++axis)
            EXPECT_NEAR(walker.track.positions[i][axis], walker.before[i][axis], 0.001);
}

TEST(FootstepReshaping, BendingMakesAnArc) {
    Walker walker;
    BendFootstepRange(*walker.rig, 2, 4, 0.1f, true);
    // Each of the three footsteps from 2 to 4 turns the path by 0.1 and stands halfway through its
    // own turn, which gives 0.05, 0.15 and 0.25. All that follow have the whole turn of 0.3.
    const float headings[] = {0, 0, 0.05f, 0.15f, 0.25f, 0.3f};
    for (int i = 0; i < walker.count; ++i)
        EXPECT_NEAR(walker.track.headings[i], headings[std::min(i, 5)], 1e-5) << i;
    // Distances between footsteps behind the bend stay.
    const auto distance = [](const std::vector<Point>& p, int a, int b) {
        return std::hypot(p[a].x - p[b].x, p[a].z - p[b].z);
    };
    // Starts at 6 because 5 is the first footstep behind the bend, and both ends of a distance
    // have to lie there.
    for (int i = 6; i < walker.count; ++i)
        EXPECT_NEAR(distance(walker.track.positions, i, i - 1), distance(walker.before, i, i - 1), 0.01);
}

TEST(FootstepReshaping, FootstepsFitLongerLegsOnce) {
    Walker walker;
    // Nothing is to be done while the legs are as they were when the walk was set up.
    EXPECT_FALSE(AdaptToProportionChange(*walker.rig, true));
    const float gravity = walker.rig->gravity;
    for (LimbRecord& leg : walker.rig->legs) leg.linkLength[0] = leg.linkLength[1] = 150;
    EXPECT_TRUE(AdaptToProportionChange(*walker.rig, true));
    const int last = walker.count - 1;
    const float stride = walker.track.positions[last].x - walker.track.positions[0].x;
    EXPECT_NEAR(stride, 1.5f * (walker.path[last].x - walker.path[0].x), 60);
    EXPECT_GT(walker.rig->gravity, gravity);
    // The matrices have to agree with the positions after the change; row 3 holds the place.
    EXPECT_NEAR(walker.track.matrices[last].m[3][0], walker.track.positions[last].x, 0.001);
    // The new length was noted by the call before, so the same change doesn't scale the footsteps
    // again.
    EXPECT_FALSE(AdaptToProportionChange(*walker.rig, true));
}

TEST(FootstepReshaping, WithoutMotionTheFootstepsStandForThePath) {
    Walker walker;
    walker.rig->freeForm = 1;
    SaveFootstepComOffsets(*walker.rig);
    // In free form the points are the footsteps themselves, not points between the feet as in the
    // first test.
    for (int i = 0; i < walker.count; ++i)
        EXPECT_EQ(savedFootsteps.comPoints[i].z, walker.track.positions[i].z);
}
