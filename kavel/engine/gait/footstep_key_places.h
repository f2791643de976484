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

// After the last footstep was made to end earlier by its own keys: the body's last keys come to lie before
// that, and it ends in the pose in which it did.
void EndWithFootsteps(SkeletonRecord& record, int formerEnd);

// New footsteps before or behind what is posed freely leave less time for that. All of it is played in what
// is left: it would begin half-way through, or end there. Who is posed to lie, or to sit, where footsteps
// come stands up for them, and is down before and behind that.
void FitPosesBetweenFootsteps(SkeletonRecord& record, const FootprintTrack& former);

// Footsteps may come so near to each other that nobody could go through the poses between them, least of all
// lie down and get up. Before keys get their new times these poses go: a gait leads there then.
void DropPosesWithoutTime(SkeletonRecord& record);

// Puts footsteps that were made at another frame rate on whole frames, and the keys with them: new motion
// joins theirs there. Run it before footsteps are changed.
void SnapFootstepsAndKeys(SkeletonRecord& record);

}  // namespace kavel
