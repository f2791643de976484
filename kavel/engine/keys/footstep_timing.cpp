#include "kavel/engine/keys/footstep_timing.h"

#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

FootstepTiming timings[3];

}  // namespace

FootstepTiming& FootstepTimingOf(int gait) {
    return timings[gait >= Walking && gait <= Jumping ? gait - Walking : 0];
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
        timings[i] = {kFrames[i].ground * GetTicksPerFrame(), kFrames[i].air * GetTicksPerFrame()};
}

int KavGetTicksPerFrame() {
    return GetTicksPerFrame();
}

}  // namespace kavel
