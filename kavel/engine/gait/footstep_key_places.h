// Every key keeps its place in the gait when footsteps change their times: a third of the way between two
// transitions, it stays there.
#pragma once

#include <functional>

namespace kavel {

struct FootprintTrack;
struct SkeletonRecord;

// Run it whenever keys were set or footsteps rebuilt. Does nothing in free form.
void RecordKeyFootstepPhases(SkeletonRecord& record);

// What an edit of time makes of a time.
using NewTimes = std::function<int(int)>;

// Moves the keys to the same places between the new times of the transitions that were saved. A part that is
// posed within a stride that got longer or shorter goes to the new times instead, if these are given: its
// poses have to do with other things than the gait.
void ApplyKeyFootstepPhases(SkeletonRecord& record, const NewTimes& newTimes = {});

// After the last footstep was made to end earlier by its own keys: the body's last keys come to lie before
// that, and it ends in the pose in which it did.
void EndWithFootsteps(SkeletonRecord& record, int formerEnd);

// Puts footsteps that were made at another frame rate on whole frames, and the keys with them: new motion
// joins theirs there. Run it before footsteps are changed.
void SnapFootstepsAndKeys(SkeletonRecord& record);

}  // namespace kavel
