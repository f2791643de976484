// Footsteps found in a motion: a foot that stays in place stands on one.
#pragma once

namespace kavel {

struct FootprintTrack;
struct SkeletonRecord;

// For the rig's own motion, in place of the import's values: how far a foot turns, in degrees, and moves, in
// percent of half a leg, until its footstep is a sliding one. The settings file keeps them.
struct SlidingFootSettings {
    int SlidingAngle = 360;
    int SlidingDist = 100;
};
inline SlidingFootSettings slidingFootSettings;

// Gives the target the footsteps of the source's motion, which may be the same record, in place of its own.
// With byIK a foot stands where its leg is held; the times are those of the target's keys. Otherwise, for the
// first frames of a capture, it stands where it hardly moves, by the settings of the import.
//
// False when the legs are never held. Feet that slide on their footstep mark it in keyedSteps.
bool ExtractFootstepsFromMotion(SkeletonRecord& target, SkeletonRecord& source, bool byIK, int frames = 0);

// Tells the keys where the feet are in their steps.
void StampFootstepPhasesIntoKeys(SkeletonRecord& record, FootprintTrack& footsteps, bool legKeysToo);

}  // namespace kavel
