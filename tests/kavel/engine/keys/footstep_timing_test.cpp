#include "kavel/engine/keys/footstep_timing.h"

#include <gtest/gtest.h>

#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// In ticks. The user's own values stay.
TEST(FootstepTiming, IsTheSameAtEveryFrameRate) {
    SetFrameRate(24);
    InitFootstepTimingDefaults();
    const struct {
        Gait gait;
        FootstepTiming timing, at24, at60;
    } cases[] = {{Walking, {2880, 480}, {2800, 400}, {2880, 480}},
                 {Running, {960, 1440}, {1000, 1400}, {960, 1440}},
                 {Jumping, {800, 2400}, {800, 2400}, {800, 2400}}};
    const auto expect = [](const FootstepTiming& timing, const FootstepTiming& expected) {
        EXPECT_EQ(timing.ground, expected.ground);
        EXPECT_EQ(timing.air, expected.air);
    };
    for (const auto& [gait, timing, at24, at60] : cases) {
        SCOPED_TRACE(gait);
        SetFrameRate(24);
        expect(FootstepTimingOf(gait), timing);
        expect(FootstepTimingInFrames(gait), at24);
        SetFrameRate(60);
        expect(FootstepTimingInFrames(gait), at60);
    }
    SetFrameRate(30);
    FootstepTimingOf(Running).air = 7;
    InitFootstepTimingDefaults();
    EXPECT_EQ(FootstepTimingOf(Running).air, 7);
}

}  // namespace
}  // namespace kavel
