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

// What tells a foot that stands.
struct FootstepSearchSettings {
    float fsExtractionTol = 0.07f;  // how far a standing foot moves in a thirtieth of a second, in foot lengths
    float fsSlidingDist = 25;       // in percent of half a leg, and
    float fsSlidingAngle = 0;       // in degrees: farther moves make a footstep a sliding one
    int fsUseVerticalTol = 0;       // standing feet are also near the ground
    float fsVerticalTol = 0.5f;     // in foot lengths
    float fsZLevel = 0;             // height of the ground
    int reduceKeys = 0;             // keep only the keys that the motion needs; else all footsteps slide
};

// What tells where feet stand. Capture: that they hardly move in its first frames. Motion: leg keys that hold
// them, and that they hardly move where each frame has a key, or in a motion that holds no foot at all.
// EditedKeys: only the keys that hold them, since the footsteps of others were let go.
enum class FootstepOrigin { Capture, Motion, EditedKeys };

// Gives the target the footsteps of the source's motion, which may be the same record, in place of its own.
// But for a capture the times are those of the target's keys.
//
// False when it finds none. Feet that slide on their footstep mark it in keyedSteps.
bool ExtractFootstepsFromMotion(SkeletonRecord& target, SkeletonRecord& source,
                                const FootstepSearchSettings& search, FootstepOrigin standing, int frames = 0);

// Whether the motion's feet stand still while these footsteps say so.
bool StandsOnFootsteps(const FootprintTrack& footsteps, SkeletonRecord& motion);

// Moves the footsteps to where the motion has the feet in the middle of each.
void PutFootstepsUnderFeet(FootprintTrack& footsteps, SkeletonRecord& motion);

// Tells the keys where the feet are in their steps.
void StampFootstepPhasesIntoKeys(SkeletonRecord& record, FootprintTrack& footsteps, bool legKeysToo);

}  // namespace kavel
