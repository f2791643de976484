// How long new footsteps last, until the user changes it.
#pragma once

namespace kavel {

enum Gait : int { Walking = 1, Running = 2, Jumping = 3 };

// The defaults count in these frames, and take the same time at every rate, as far as whole frames can.
constexpr int kGaitFrame = 160;  // ticks: 30 frames a second

struct FootstepTiming {
    int ground = 0;  // ticks on the ground
    int air = 0;     // ticks between two footsteps; walking: with both feet down
};

// One for each gait, shared by all rigs. An unknown gait counts as walking. They stay when the frame rate
// changes.
FootstepTiming& FootstepTimingOf(int gait);

// In whole frames of the present rate. From one footstep to the next it stays as long as it can, since that
// is what the eye follows.
FootstepTiming InWholeFrames(int gait, const FootstepTiming& timing);
inline FootstepTiming FootstepTimingInFrames(int gait) {
    return InWholeFrames(gait, FootstepTimingOf(gait));
}

// Sets the defaults. Only the first call does: later ones must not undo what the user has set.
void InitFootstepTimingDefaults();

void ResetFootstepTimings();  // to the same defaults, at any time

// For other plug-ins.
extern "C" int KavGetTicksPerFrame();

}  // namespace kavel
