// Twist links lie along a link of a limb and share its twist.
#pragma once

class Matrix3;

namespace kavel {

struct SkeletonRecord;

// The transform of one of them; count is how many there are.
void ComputeTwistLinkTransform(const SkeletonRecord& record, int twistLink, Matrix3& out, int count,
                               float bias, int limbPart, int limbLink);

}  // namespace kavel
