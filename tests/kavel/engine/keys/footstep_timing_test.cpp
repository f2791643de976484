#include "kavel/engine/keys/footstep_timing.h"

#include <gtest/gtest.h>

#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

TEST(FootstepTiming, KeepsTheFrameRateOfTheFirstRig) {
    SetFrameRate(24);
    InitFootstepTimingDefaults();
    EXPECT_EQ(FootstepTimingOf(Walking).ground, 18 * 200);
    EXPECT_EQ(FootstepTimingOf(Walking).air, 3 * 200);
    EXPECT_EQ(FootstepTimingOf(Running).ground, 6 * 200);
    EXPECT_EQ(FootstepTimingOf(Running).air, 9 * 200);
    EXPECT_EQ(FootstepTimingOf(Jumping).ground, 5 * 200);
    EXPECT_EQ(FootstepTimingOf(Jumping).air, 15 * 200);
    SetFrameRate(30);
    FootstepTimingOf(Running).air = 7;
    InitFootstepTimingDefaults();
    EXPECT_EQ(FootstepTimingOf(Walking).ground, 18 * 200);
    EXPECT_EQ(FootstepTimingOf(Running).air, 7);
}

}  // namespace
}  // namespace kavel
