// Leg keys that were dragged to where the foot does something else: a pose in the air into the time of a
// footstep, a foot that stands into a swing, a lift-off past its landing or to another footstep. They would
// part a footstep in two, leave nothing of it, or hold the foot in mid-air. Footsteps keep their times
// instead, and the foot stands or swings at such keys as it does without them.
#pragma once

namespace kavel {

struct SkeletonRecord;

// Run it before keys at one time become one. A landing or lift-off that strayed leaves a key where it was,
// and a strayed key takes the pose of one that it was dragged onto.
void KeepKeysUnderStrayedOnes(SkeletonRecord& record, int part);

// Run it after that, before footsteps take the times of leg keys.
void AdaptStrayedLegKeys(SkeletonRecord& record);

}  // namespace kavel
