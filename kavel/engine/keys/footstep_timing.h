// How long new footsteps last, until the user changes it.
#pragma once

namespace kavel {

enum Gait : int { Walking = 1, Running = 2, Jumping = 3 };

struct FootstepTiming {
    int ground = 0;  // ticks on the ground
    int air = 0;     // ticks between two footsteps; walking: with both feet down
};

// One for each gait, shared by all rigs. An unknown gait counts as walking.
FootstepTiming& FootstepTimingOf(int gait);

// Sets the defaults at the host's frame rate. Only the first call does: later ones must not undo what the
// user has set.
void InitFootstepTimingDefaults();

void ResetFootstepTimings();  // to the same defaults, at any time

// For other plug-ins.
extern "C" int KavGetTicksPerFrame();

}  // namespace kavel
