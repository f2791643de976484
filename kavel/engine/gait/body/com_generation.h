// Motion made from footsteps: where the centre of mass is over the feet, and its keys at gait events.
//
// Events are the segments of the footprint track; phases are those of the feet, right first: 0 touch-down,
// 1 on the ground, 2 lift-off, 3 in the air. A segment with a flight mark belongs to running or jumping. All
// functions here work on the current posture and leave it changed.
#pragma once

#include "kavel/engine/keys/footstep_timing.h"

namespace kavel {

struct FootprintTrack;
struct SkeletonRecord;

constexpr float kLowestBody = 0.5f;  // over the ground, in leg lengths
// Who is off the ground for less doesn't fly: the body goes on as evenly as in a walk.
constexpr int kShortestFlight = 3 * kGaitFrame;
// How far a leg stretches in a gait, in its length: with a horse link it stays bent.
constexpr float LegReach(int hasHorseLink) {
    return hasHorseLink ? 0.95f : 1;
}

// What limits the height of the centre of mass.
struct ComSupport {
    int leg = -1;      // the one that must stretch; -1: none
    float filter = 1;  // how far it may
    float ground = 0;
    float bentHeight = 0;  // over feet that come down on bent knees
};

// Puts the centre of mass as high as the legs allow. In the air that is a leg's length over the ground.
ComSupport ComputeSupportComHeight(SkeletonRecord& record, int phase0, int phase1, int time);
// The current height between the ground (0) and the one above (1).
float GetComHeightFraction(SkeletonRecord& record, int time);

// Over the foot that stands, or between both. mode: the segment's flight mark.
void PlaceComOverSupport(SkeletonRecord& record, int mode, const int phases[2]);

// Pelvis, horizontal and turn keys of a segment, behind the last keys or with append off among them.
void InsertComKeysAtTransition(SkeletonRecord& record, int segment, int mode, const int phases[2],
                               bool append, int segmentCount, int time);
// The same where a flight begins or ends.
void InsertAirborneComKeys(SkeletonRecord& record, int from, int to);
// Who lands on one foot, and a moment later on the other one, doesn't stop over the first: its key goes.
void RemoveNeedlessKeysBesideFlights(SkeletonRecord& record);
// Between flights the body turns evenly. Who turns in a jump faces where his feet stand all the same, and
// leads them by little.
void FaceWhereFeetStand(SkeletonRecord& record);
// Lets the centre of mass lead: each inner key takes the place of one frame later.
void ShiftHorizontalKeysAhead(SkeletonRecord& record);

// Whether the segment begins or ends a long stand on both feet, over which the body stays meanwhile.
bool StandsStill(const FootprintTrack& track, int segment);
// Whether a period in free form lies between a horizontal key and the next one: neither follows from the
// other.
bool IsPosedBehind(const SkeletonRecord& record, int key);

}  // namespace kavel
