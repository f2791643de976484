// What is posed freely between footsteps, when these leave less time for it.
#pragma once

namespace kavel {

struct FootprintTrack;
struct SkeletonRecord;

// New footsteps before or behind what is posed freely leave less time for that. All of it is played in what
// is left: it would begin half-way through, or end there. Who is posed to lie, or to sit, where footsteps
// come stands up for them, and is down before and behind that.
void FitPosesBetweenFootsteps(SkeletonRecord& record, const FootprintTrack& former);

// Footsteps may come so near to each other that nobody could go through the poses between them, least of all
// lie down and get up. Before keys get their new times these poses go: a gait leads there then.
void DropPosesWithoutTime(SkeletonRecord& record);

}  // namespace kavel
