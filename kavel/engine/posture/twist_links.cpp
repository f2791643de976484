/*
 * Places twist links along a limb link and turns each by its share of the link's twist. The link's
 * own transform and that of the next one are fetched first; then the twist comes either from
 * blended poses or from the way the next joint is turned. Poses are compared in the turn frame
 * with left limbs mirrored, so one table serves both sides. A bias curve reshapes the share before
 * it scales the angle.
 */
#include "kavel/engine/posture/twist_links.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/twist_bias_curve.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/base/matrix3.h"

namespace kavel {
namespace {

Matrix3 TransformOf(const SkeletonRecord& record, int part, int link) {
    Matrix3 transform;
    GetLinkTransform(record, part, link, transform);
    return transform;
}

Point3 ToPoint(const Vec& v) {
    return {v.x, v.y, v.z};
}

// The part of the twist that has been reached at one of the twist links.
struct Twist {
    float angle = 0;  // of the whole link
    float share = 0;  // before the bias
    float bias = 0;
};

// Links next to the body turn most near the body.
Twist TwistByPoses(const SkeletonRecord& record, int twistLink, int count, int limbPart) {
    const TwistPoseTable& table = record.twistPoses[IsLegGroupPartId(limbPart)];
    // Fewer than two poses mean no twist at all: the angle of the empty result is 0, whatever the
    // curve makes of its share.
    if (table.poses.size() < 2) return {};
    const LimbDirections limb = GetLimbDirections(record, limbPart);
    const BlendedTwistPose pose = BlendTwistPoses(table, limb.axis);
    const float angle = SignedAngleAboutAxis(pose.side, limb.side, limb.axis);
    // The angle leads from the link's y axis back to the untwisted direction, so the links near
    // the body undo most of the twist. With 3 links the shares are 3/4, 2/4 and 1/4. Mirroring
    // reversed the sense of rotation, hence the minus.
    return {IsNotRightSidePartId(limbPart) ? -angle : angle, float(count - twistLink) / (count + 1),
            pose.bias};
}

// The others turn with the hand or foot, and most near it.
Twist TwistByNextLink(const Matrix3& own, const Matrix3& next, int twistLink, int count, float bias,
                      int limbPart) {
    const Point3 across = limbPart == part::LeftArm ? next.Row(2) : -next.Row(2);
    const Point3 reference = own.Row(IsLegGroupPartId(limbPart) ? 1 : 2);
    float angle = -SignedAngleAboutAxis(across, reference, own.Row(0));
    // An angle of a quarter turn means no twist. Moving the range to start at -kHalfPi keeps the
    // result within half a turn either way: -2.0 becomes 4.283 and gives -2.712, where it would
    // otherwise give 3.571.
    if (angle < -kHalfPi) angle += kTwoPi;
    return {kHalfPi - angle, float(twistLink + 1) / (count + 1), bias};
}

}  // namespace

void ComputeTwistLinkTransform(const SkeletonRecord& record, int twistLink, Matrix3& out, int count,
                               float bias, int limbPart, int limbLink) {
    const Matrix3 own = TransformOf(record, limbPart, limbLink);
    const Matrix3 next = TransformOf(record, limbPart, limbLink + 1);
    const Twist twist = limbLink == TwistPoseLink(limbPart)
                            ? TwistByPoses(record, twistLink, count, limbPart)
                            : TwistByNextLink(own, next, twistLink, count, bias, limbPart);
    out = own;
    out.PreRotateX(TwistBiasCurve(twist.share, twist.bias) * twist.angle);
    // With 4 links they stand at 0, 1/4, 1/2 and 3/4 of the way, so the first sits on the link's
    // own joint and none on the next.
    const float way = count > 0 ? float(twistLink) / count : 0;
    out.SetTranslation(own.Translation() + (next.Translation() - own.Translation()) * way);
}

int TwistPoseLink(int limbPart) {
    return IsLegGroupPartId(limbPart) ? 0 : 1;
}

LimbDirections GetLimbDirections(const SkeletonRecord& record, int limbPart) {
    const Matrix3 link = TransformOf(record, limbPart, TwistPoseLink(limbPart));
    // Only directions are transformed, so the position of the rig has no effect.
    const Matrix3 toTurnFrame = Inverse(TransformOf(record, part::Turn, 0));
    LimbDirections limb{TransformVector(link.Row(0), toTurnFrame), TransformVector(link.Row(1), toTurnFrame)};
    if (IsNotRightSidePartId(limbPart)) {
        limb.axis.y = -limb.axis.y;
        limb.side.y = -limb.side.y;
    }
    return limb;
}

BlendedTwistPose BlendTwistPoses(const TwistPoseTable& table, const Point3& limbAxis) {
    constexpr float SAME = 1e-9f;
    const auto distanceTo = [&](const TwistPose& pose) { return Length(limbAxis - ToPoint(pose.axis)); };
    const auto sideOf = [&](const TwistPose& pose) {
        return ToPoint(pose.direction) *
               RotAngleAxisMatrix(ToPoint(pose.axis), pose.twist * kRadiansPerDegree);
    };

    float farthest = 0;
    for (const TwistPose& pose : table.poses) {
        const float distance = distanceTo(pose);
        // A pose that the limb meets exactly is returned alone, as its weight would divide by
        // zero. Among duplicates the first wins.
        if (distance < SAME) return {sideOf(pose), pose.bias};
        farthest = std::max(farthest, distance);
    }

    // The farthest pose doesn't count; poses that are all equally far count the same.
    const auto weightOf = [&](const TwistPose& pose) { return 1 / distanceTo(pose) - 1 / farthest; };
    float sum = 0;
    for (const TwistPose& pose : table.poses) sum += weightOf(pose);

    BlendedTwistPose blend;
    for (const TwistPose& pose : table.poses) {
        // Distances 0.5, 1 and 2 give weights 1.5, 0.5 and 0, thus 0.75, 0.25 and 0 after division
        // by the sum. With just two poses at different distances the nearer one takes everything.
        const float weight = sum > 0 ? weightOf(pose) / sum : 1.0f / table.poses.size();
        blend.side += sideOf(pose) * weight;
        blend.bias += pose.bias * weight;
    }
    return blend;
}

float SignedAngleAboutAxis(const Point3& a, const Point3& b, const Point3& axis) {
    constexpr float NOTHING = 1e-12f;
    // For a unit axis this double product is a without its component along the axis.
    const Point3 across = CrossProd(axis, CrossProd(a, axis));
    if (LengthSquared(across) < NOTHING) return 0;
    const Point3 to = Normalize(across);
    const Point3 normal = CrossProd(to, b);
    // With the axis along z, a along x and b along y, the normal points along the axis and the
    // result is minus a quarter turn. The length of b cancels out in atan2.
    const float side = Dot(normal, axis) > 0 ? -1.0f : 1.0f;
    return std::atan2(side * Length(normal), Dot(to, b));
}

}  // namespace kavel
