// A rotation as the three angles that a rotation curve shows: about x, y and z, in the order of turns that
// the workbench has chosen. Any order can show any rotation.
#pragma once

struct Point3;
struct Quat;

namespace kavel {

// Within 180 degrees, the middle turn within 90.
Point3 QuatToCurveAngles(const Quat& rotation);
// The ones nearest to others: a curve that turns on and on has no jumps.
Point3 QuatToCurveAnglesNear(const Quat& rotation, const Point3& before);
Quat CurveAnglesToQuat(const Point3& angles);

// Angles as the user edited them, kept away from where the first and the last turn become one. With the limit
// of 180 degrees all are kept within that.
Point3 ConstrainEditedAngles(const Point3& edited, const Point3& before);

}  // namespace kavel
