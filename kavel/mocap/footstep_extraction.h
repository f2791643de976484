// Footsteps found in a motion: a foot that stays in place stands on one.
#pragma once

namespace kavel {

struct FootprintTrack;
struct SkeletonRecord;

// Gives the target the footsteps of the source's motion, which may be the same record, in place of its own.
// With byIK a foot stands where its leg is held, else where it hardly moves. False when no foot ever stands.
bool ExtractFootstepsFromMotion(SkeletonRecord& target, SkeletonRecord& source, bool byIK);

// Tells the keys where the feet are in their steps.
void StampFootstepPhasesIntoKeys(SkeletonRecord& record, const FootprintTrack& footsteps, bool legKeysToo);

}  // namespace kavel
