// Feet that swing over the ground and over stairs, not through them.
#pragma once

class Interval;

namespace kavel {

struct LiftedFeet;
struct SkeletonRecord;

// Feet that would pass through the ground between two times. A swing may get a key for that. An edit leaves
// swings as they were shaped, unless a foot plainly sinks. Tells whether one got a key.
enum class Swings { New, Edited };
bool LiftSwingingFeet(SkeletonRecord& record, int from, int to, Swings swings);
// Farther away than the edit itself legs only follow the body, and where they were posed they don't.
bool LiftSwingingFeet(SkeletonRecord& record, int from, int to, Swings swings, const Interval& edited,
                      const LiftedFeet& lifted);
// The same for a single swing that was made anew.
void LiftNewSwing(SkeletonRecord& record, int side, int liftOff, int touchDown);

}  // namespace kavel
