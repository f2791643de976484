// Twist links lie along a link of a limb and share its twist: how far a mesh must turn between the link's two
// joints. For forearms and lower legs the next joint tells it, for upper arms and thighs the twist poses.
#pragma once

#include "platform/host/base/points.h"

class Matrix3;

namespace kavel {

struct SkeletonRecord;
struct TwistPoseTable;

// The transform of one of them; count is how many there are, bias that of the twist part.
void ComputeTwistLinkTransform(const SkeletonRecord& record, int twistLink, Matrix3& out, int count,
                               float bias, int limbPart, int limbLink);

// The link of an arm or leg that takes its twist from poses: the upper arm or the thigh.
int TwistPoseLink(int limbPart);

// How that link lies, as the poses see it: the same for both sides and for every heading of the rig.
struct LimbDirections {
    Point3 axis;  // x axis of the link in the rig's turn frame, mirrored to the right side
    Point3 side;  // its y axis
};
LimbDirections GetLimbDirections(const SkeletonRecord& record, int limbPart);

// Where the y axis of the link points without twist when its x axis lies along limbAxis: the poses' own
// directions, the nearer ones counting more. The table must have poses.
struct BlendedTwistPose {
    Point3 side;  // of any length
    float bias = 0;
};
BlendedTwistPose BlendTwistPoses(const TwistPoseTable& table, const Point3& limbAxis);

// Right-handed about the axis, a unit vector, from b to the part of a that is perpendicular to the axis. 0
// when nothing of a is.
float SignedAngleAboutAxis(const Point3& a, const Point3& b, const Point3& axis);

}  // namespace kavel
