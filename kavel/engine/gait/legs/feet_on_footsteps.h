// Feet on their footsteps while motion is generated: which point of the sole touches the ground, and where
// the ankle is then.
#pragma once

#include "kavel/engine/math/values.h"

namespace kavel {

struct FootContact;
struct FootprintTrack;
struct LimbRecord;
struct SkeletonRecord;

enum FootContactMode : int {
    FindContact = 0,     // the lowest point of the sole
    SampledContact = 1,  // the contact stored for the time
    RollingContact = 2   // found at touch-down, then rolled on
};

// The footstep's position, and from there to the ankle.
void PlaceFootOnFootstep(LimbRecord& leg, const FootprintTrack& track, int time, int phase, int side,
                         int mode, FootContact& contact, int& contactFlag, Point& point, Point& offset);
// Turns the foot, and the offset, as the footstep is tilted.
void TiltFootToFootstep(const FootprintTrack& track, int time, int side, LimbRecord& leg,
                        const Matrix& comMatrix, Point& offset);
// Solves the leg; the target is the ankle's.
Point PlaceLegOnFootstep(SkeletonRecord& record, int side, int time, int mode, FootContact& contact,
                         int& contactFlag);
void PlaceLegsOnFootstepsAt(SkeletonRecord& record, int time, int mode);

// Follows the contact of both feet from one gait event to the next and stores it with them.
void SampleLegsOverTransitions(SkeletonRecord& record, int from);

}  // namespace kavel
