// Footsteps found in a motion: a foot that stays in place stands on one.
#pragma once

namespace kavel {

struct FootprintTrack;
struct SkeletonRecord;

// How far a foot may turn, in degrees, and move, in percent, and still stand.
struct FootstepExtractionLimits {
    int SlidingAngle = 360;  // of the rig's own motion, as the settings file has them
    int SlidingDist = 100;
    float slidingAngle = 360;  // of the extraction in hand
    float slidingDistance = 100;
};
inline FootstepExtractionLimits footstepExtractionLimits;

// Gives the target the footsteps of the source's motion, which may be the same record, in place of its own.
// With byIK a foot stands where its leg is held; the times are those of the target's keys. Otherwise, for the
// first frames of a capture, it stands where it hardly moves, by the settings of the import.
//
// False when the legs are never held. Feet that slide on their footstep mark it in keyedSteps.
bool ExtractFootstepsFromMotion(SkeletonRecord& target, SkeletonRecord& source, bool byIK, int frames = 0);

// Tells the keys where the feet are in their steps.
void StampFootstepPhasesIntoKeys(SkeletonRecord& record, FootprintTrack& footsteps, bool legKeysToo);

}  // namespace kavel
