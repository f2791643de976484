// Feet on their footsteps while motion is generated: which point of the sole touches the ground, and where
// the ankle is then.
#pragma once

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
                         int mode, FootContact& contact, int& contactFlag, float point[4], float offset[4]);
// Turns the foot, and the offset, as the footstep is tilted.
void TiltFootToFootstep(const FootprintTrack& track, int time, int side, LimbRecord& leg,
                        const float comMatrix[16], float offset[4]);
// Solves the leg; the target is the ankle's.
void PlaceLegOnFootstep(SkeletonRecord& record, int side, int time, int mode, FootContact& contact,
                        int& contactFlag, float target[4]);
void PlaceLegsOnFootstepsAt(SkeletonRecord& record, int time, int mode);

// Follows the contact of both feet from one gait event to the next and stores it with them.
void SampleLegsOverTransitions(SkeletonRecord& record, int from);

}  // namespace kavel
