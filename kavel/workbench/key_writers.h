// One value at one time becomes a key of the rig, or changes the one that is there. The values are those that curves
// show. Keys never move in time.
//
// Each write is a step of its own that can be undone, or part of the open hold. Writing may replace the rig's record
// and its keys.
#pragma once

struct Point3;
struct Quat;

namespace kavel {

class KavSlaveControl;

// `create`: a key is set where there is none; else nothing changes there.
void SetRotationKeyAtTime(int t, const Quat& rotation, KavSlaveControl& track, bool create = true);
// Angles in degrees, or the position of the centre of mass. `add`: to what the key has.
void SetValueKeyAtTime(int t, const Point3& value, KavSlaveControl& track, bool create = true, bool add = false);

}  // namespace kavel
