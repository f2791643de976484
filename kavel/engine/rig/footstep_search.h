// What tells a foot that stands, when footsteps are sought in a motion.
#pragma once

namespace kavel {

// For the rig's own motion, in place of the import's values: how far a foot turns, in degrees, and moves, in
// percent of half a leg, until its footstep is a sliding one. The settings file keeps them.
struct SlidingFootSettings {
    int SlidingAngle = 360;
    int SlidingDist = 100;
};
inline SlidingFootSettings slidingFootSettings;

struct FootstepSearchSettings {
    float fsExtractionTol =
        0.07f;                   // how far a standing foot moves in a thirtieth of a second, in foot lengths
    float fsSlidingDist = 25;    // in percent of half a leg, and
    float fsSlidingAngle = 0;    // in degrees: farther moves make a footstep a sliding one
    int fsUseVerticalTol = 0;    // standing feet are also near the ground
    float fsVerticalTol = 0.5f;  // in foot lengths
    float fsZLevel = 0;          // height of the ground
    int reduceKeys = 0;          // keep only the keys that the motion needs; else all footsteps slide
};

}  // namespace kavel
