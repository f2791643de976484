// Where a foot is in its step.
#pragma once

namespace kavel {

struct SkeletonRecord;

enum FootstepPhase : int { TouchDown = 0, OnGround = 1, LiftOff = 2, InAir = 3 };
constexpr int kFreeFormSupport = -1;  // what carries the body where there are no footsteps

// The phase at a time, from the phase and time of the key at or before it. A touch-down lasts one frame, a
// lift-off only its own tick.
int FootstepStateAtTime(int keyPhase, int keyTime, int time);

// In free form there are no footsteps, either for the whole motion or for a period.
bool IsFreeFormAtTime(const SkeletonRecord& record, int time);

}  // namespace kavel
