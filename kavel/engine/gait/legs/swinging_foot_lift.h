// Feet that swing over the ground and over stairs, not through them.
#pragma once

#include <array>
#include <vector>

class Interval;

namespace kavel {

struct SkeletonRecord;
struct Vec;

// How high a foot hovers over its footstep that its leg, stretched out, doesn't reach. Poses the rig.
float GetHeightOfShortLeg(SkeletonRecord& record, int side, int time);

// How far a foot is below the ground, or the stairs, that it swings over; negative above them. Poses the rig.
float GetDepthOfSwingingFoot(SkeletonRecord& record, int side, int time);

// Whether a foot plainly sinks into the stairs that it swings over. Poses the rig.
bool GoesThroughStairs(SkeletonRecord& record, int side, int liftOff, int touchDown);

// Feet that would pass through the ground between two times. A swing may get a key for that. An edit leaves
// swings as they were shaped, unless a foot plainly sinks. Tells whether one got a key.
enum class Swings { New, Edited };
bool LiftSwingingFeet(SkeletonRecord& record, int from, int to, Swings swings);
// Keys of feet that are lifted on their way between poses. Once the legs follow their footsteps again these
// are back where they were keyed, and have to be lifted anew.
struct LiftedFeet {
    LiftedFeet() = default;
    explicit LiftedFeet(const SkeletonRecord& record);

    std::array<std::vector<int>, 2> times;
};
// Farther away than the edit itself legs only follow the body, and where they were posed they don't.
bool LiftSwingingFeet(SkeletonRecord& record, int from, int to, Swings swings, const Interval& edited,
                      const LiftedFeet& lifted);
// The same for a single swing that was made anew.
void LiftNewSwing(SkeletonRecord& record, int side, int liftOff, int touchDown);

// Where footsteps were deleted feet go as they were keyed again, however the ground lifts them. For whoever
// stores the legs as they are shown: the end of an edit lifts them anew.
void LowerFeetOverGaps(SkeletonRecord& record, int from, int to);

// Moves the foot of a key in the world, for as long as its footsteps are where they are: the place that the
// key was made for stays. A foot that an object holds stays there.
void MoveSwingingFoot(SkeletonRecord& record, int side, int key, const Vec& way);

}  // namespace kavel
