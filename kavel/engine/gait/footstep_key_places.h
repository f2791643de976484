// Every key keeps its place in the gait when footsteps change their times: a third of the way between two
// transitions, it stays there.
#pragma once

namespace kavel {

struct FootprintTrack;
struct SkeletonRecord;

// Run it whenever keys were set or footsteps rebuilt. Does nothing in free form.
void RecordKeyFootstepPhases(SkeletonRecord& record);

// Moves the keys to the same places between the new times of the transitions that were saved.
void ApplyKeyFootstepPhases(SkeletonRecord& record);
void TakeHeightsAlong(SkeletonRecord& record);  // the same for the body's heights alone

// Puts footsteps that were made at another frame rate on whole frames, and the keys with them: new motion
// joins theirs there. Run it before footsteps are changed.
void SnapFootstepsAndKeys(SkeletonRecord& record);

}  // namespace kavel
