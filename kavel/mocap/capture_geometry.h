// Geometry of recorded bodies: segments from rough axes, and points that no marker shows.
#pragma once

#include "platform/host/base/matrix3.h"

namespace kavel {

struct SolvedFrame;

// The axis that stays as it is, and which of the two others is made perpendicular to it first. The other one
// steers that, and is then made anew.
enum class KeptAxis { XThenY, XThenZ, YThenZ, YThenX, ZThenY, ZThenX, All };
Matrix3 BuildFrameFromAxes(Point3 x, Point3 y, Point3 z, KeptAxis kept);

// side: 0 left, 1 right.
Point3 SolveHeelPoint(const Point3& knee, const Point3& ankle, const Point3& toe, int side);
Point3 SolveFifthMetatarsalPoint(const Point3& knee, const Point3& heel, const Point3& ankle,
                                 const Point3& toe, int side);
// How far the toes are bent against the foot: 0 when heel, ball and toe lie in line.
float SolveToeAngle(const Point3& toe, const Point3& innerBall, const Point3& outerBall, const Point3& heel,
                    bool useMiddle);

// How far the thighs lean: 0 for a person who stands, 1 for one who bends the hips well.
float PelvisFrameScale(const SolvedFrame& frame);

float PointLineDistance(const Point3& point, const Point3& b, const Point3& a);

}  // namespace kavel
