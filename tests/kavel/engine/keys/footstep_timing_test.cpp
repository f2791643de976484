/*
 * Checks the ground and air times of each gait at three frame rates, all through one shared frame
 * rate and one shared set of timings.
 */
#include "kavel/engine/keys/footstep_timing.h"

#include <gtest/gtest.h>

#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// In ticks. The user's own values stay.
TEST(FootstepTiming, TakesWholeFramesAndKeepsThePaceAtEveryFrameRate) {
    InitFootstepTimingDefaults();
    const struct {
        Gait gait;
        // A frame lasts 200 ticks at 24 per second, and times go to the nearest one: 2880 is 14.4
        // frames and becomes 2800, 960 is 4.8 and becomes 1000.
        FootstepTiming timing, at24;
    } cases[] = {{Walking, {2880, 480}, {2800, 400}},
                 {Running, {960, 1440}, {1000, 1400}},
                 {Jumping, {800, 2400}, {800, 2400}}};
    const auto expect = [](const FootstepTiming& timing, const FootstepTiming& expected) {
        EXPECT_EQ(timing.ground, expected.ground);
        EXPECT_EQ(timing.air, expected.air);
    };
    for (int rate : {24, 60, 30}) {
        SetFrameRate(rate);
        for (const auto& [gait, timing, at24] : cases) {
            SCOPED_TRACE(gait);
            // This has to run before the reset, while the timings from the setup still stand,
            // which is why 24 is the first rate.
            if (rate == 24) expect(FootstepTimingInFrames(gait), at24);  // of what was set at 30
            ResetFootstepTimings();
            expect(FootstepTimingOf(gait), rate == 24 ? at24 : timing);
        }
    }
    FootstepTimingOf(Running).air = 7;
    InitFootstepTimingDefaults();
    EXPECT_EQ(FootstepTimingOf(Running).air, 7);
}

}  // namespace
}  // namespace kavel
