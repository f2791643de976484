/*
 * Holds one timing for each gait in a shared table and fits timings to whole frames of the present
 * rate.
 */
#include "kavel/engine/keys/footstep_timing.h"

#include "kavel/engine/keys/key_track.h"
#include "kavel/engine/keys/step_lists.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

FootstepTiming timings[3];

}  // namespace

FootstepTiming& FootstepTimingOf(int gait) {
    return timings[gait >= Walking && gait <= Jumping ? gait - Walking : 0];
}

FootstepTiming InWholeFrames(int gait, const FootstepTiming& timing) {
    const int sign = gait == Walking ? -1 : 1;  // who walks has both feet down in that time
    const int ground = LimitStepTime(timing.ground), air = LimitStepTime(timing.air);
    const int airFrames = RoundToFrame(air);
    // Rounds the stride, not the ground time. Walking with 2880 on the ground and 480 in both-feet
    // time has a stride of 2400; at 200 ticks a frame the 480 becomes 400 and the ground time
    // 2800, so the stride is still 2400.
    return {RoundToFrame(ground + sign * air) - sign * airFrames, airFrames};
}

void InitFootstepTimingDefaults() {
    static bool done = false;
    if (done) return;
    done = true;
    ResetFootstepTimings();
}

void ResetFootstepTimings() {
    constexpr FootstepTiming kFrames[3] = {{18, 3}, {6, 9}, {5, 15}};
    for (int i = 0; i < 3; ++i)
        timings[i] =
            InWholeFrames(Walking + i, {kFrames[i].ground * kGaitFrame, kFrames[i].air * kGaitFrame});
}

int KavGetTicksPerFrame() {
    return GetTicksPerFrame();
}

}  // namespace kavel
