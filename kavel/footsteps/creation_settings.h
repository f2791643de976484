// How the next footsteps are made. Gaits: 1 walk, 2 run, 3 jump.
#pragma once

#include "kavel/engine/keys/footstep_timing.h"

namespace kavel {

struct FootprintTrack;

// A row of footsteps. Lengths and widths are also given as multiples of the figure's, from which the actual
// ones are computed.
struct MultFprintParams {
    int numFootsteps = 4;
    float actualStrideWidth = 7.229f;
    float paramStrideWidth = 1;        // of the pelvis
    float actualStrideLength1 = 0;     // of the first footstep
    float paramStrideLength1 = 0.75f;  // of the legs
    float actualStrideHeight1 = 0;
    int cycle1 = 0;                 // ticks from one footstep's start to the next one's
    float actualStrideLength2 = 0;  // of the last one
    float paramStrideLength2 = 0.75f;
    float actualStrideHeight2 = 0;
    int cycle2 = 0;
    int autoTiming = 1;         // from stride and cycle
    int interpTiming = 0;       // from the first values to the last
    int alternate = 1;          // run and jump change sides
    int multiInsertInTime = 0;  // begins at the current time instead of the end

    void init(int gait);
};

struct FootstepCreationSettings {
    FootstepCreationSettings() { Reset(); }
    void Reset();  // gait and the three rows; the rest stays

    int gait = 1;
    int nextSide = 1;          // 0 right, 1 left
    FootstepTiming endTiming;  // of the last footstep of a row; that of all others: FootstepTimingOf
    int insertIndex = 0;
    int createAtCurrentTime = 0;
    MultFprintParams rows[3];
    float scaleLength = 1;  // which way footsteps are scaled
    float scaleWidth = 1;
};

FootstepCreationSettings& GetFootstepCreationSettings();  // made on first use

// The next footstep is of the other foot than the last one. A rig without footsteps begins with the left one,
// whatever others did before.
void ContinueWithOtherFoot(const FootprintTrack& track);

MultFprintParams* GetMultFprintParams(int gait);  // null for no gait

}  // namespace kavel
