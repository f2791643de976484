/*
 * Changes the bend of a knee while the foot stays on one support point. AdjustLegForGround turns
 * the wanted and the former knee angle into distances from hip to ankle, refuses or damps what the
 * leg's position doesn't allow, and hands the distance to PivotLimbToDistance. That swings the
 * ankle about the point, turns the foot along with it and solves the limb again.
 * EvaluateLegBendWithGround gets the wanted angle from the knee's keys first. These three work on
 * leg.current, which has to hold a complete pose already, and on an up-to-date leg.baseWorld.
 */
#include "kavel/engine/posture/limbs/leg_ground.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/keys/interpolation.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/two_bone_ik.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/limbs/hand_foot_pose.h"
#include "kavel/engine/posture/limbs/limb_key_evaluation.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/rig/limb_record.h"

namespace kavel {
namespace {

// Height of the sole above a point.
float SoleHeight(const LimbRecord& leg, const Vec& point) {
    const Point end = GetLimbEndPosition(leg);
    return end.y - point.y - leg.hand.size[AnkleHeight];
}

// Unit vector between two world points, in the frame that the foot's rotation is relative to.
Vec DirectionInFrame(const Matrix& worldToFrame, const Vec& from, const Vec& to) {
    const Vec start = AffineTransformPoint(from, worldToFrame);
    Vec out = AffineTransformPoint(to, worldToFrame);
    out -= start;
    out = Unit(out);
    return out;
}

// The nearest distance from the hip at which the ankle can be while the foot is on a point: a knee that would
// stay too much bent for a point further away opens as far as it has to.
float FitIntoReach(const LimbRecord& leg, float distance, const Vec& point) {
    constexpr float kWithin = 1e-4f;  // of the way to the point
    const Point pivot = InverseRigid(leg.baseWorld) * Point(point);
    const float way = float(Length(pivot)), radius = float(Distance(leg.current.endPosition, pivot));
    // Hip, ankle and pivot form a triangle, so the ankle's distance lies between these two. A way
    // of 0.9 and a radius of 0.1 give 0.8 to 1.0, less a margin of 0.00009 at both ends. Half the
    // span caps the margin, because std::clamp needs a lower bound that isn't above the upper one.
    const float nearest = std::abs(way - radius), farthest = way + radius;
    const float margin = std::min(kWithin * way, (farthest - nearest) / 2);
    return std::clamp(distance, nearest + margin, farthest - margin);
}

}  // namespace

// A front length of 20 gives a margin of 2, so a sole 0.5 above the point weighs 0.75. A sole
// below the point counts as height 0 and weighs 1. With a margin of 0 the comparison fails, so
// there is no division by it.
float FootGroundWeight(const LimbRecord& leg, const Vec& point) {
    const float margin = 0.1f * leg.hand.size[FrontLength];
    const float height = std::max(SoleHeight(leg, point), 0.0f);
    return height < margin ? (margin - height) / margin : 0;
}

bool AdjustLegForGround(LimbRecord& leg, float bend, float formerBend, const Vec& formerEnd,
                        const Matrix& frame, const Vec& point, bool needGround, bool strict) {
    const float reach = float(TwoBoneReach(bend, leg.linkLength));
    const float formerReach = float(TwoBoneReach(formerBend, leg.linkLength));
    const float growth = reach - formerReach;
    const float height = SoleHeight(leg, point);
    if (needGround && height < 0) return false;

    // The closer the point lies to the far side of the ankle, and the flatter the leg's plane stands to it,
    // the less the leg may move.
    const Point end = GetLimbEndPosition(leg);
    Vec toHip = leg.baseWorld.origin - end;
    Vec toPoint = point - end;
    toHip = Unit(toHip);
    toPoint = Unit(toPoint);
    constexpr double kBehind = -0.98;
    // Near -1 the point lies opposite the hip as seen from the ankle. The weight falls from 1 at a
    // cosine of -0.98 to 0 at -0.881; at -0.9305 the opening is 0.025 and the weight 0.5.
    const double cosine = Dot(toHip, toPoint);
    if (cosine < kBehind) return false;
    const double opening = (cosine - kBehind) / (1 - kBehind);
    double weight = opening < 0.05 ? 1 - 20 * opening : 0;

    Point pole = leg.current.pole;
    // With w at 0 the pole is carried into the world as a direction, without the translation of
    // baseWorld.
    pole.w = 0;
    pole = leg.baseWorld * pole;
    const Vec normal = Cross(toHip, toPoint);
    double side = Dot(pole, normal);
    // Flipped for the left leg, so that one test serves both: a negative side is refused, 0.15
    // adds 0.5 to the weight, and from 0.3 on nothing is added.
    if (leg.limbSide == kLeftSide) side = -side;
    if (side < 0) return false;
    if (side < 0.3) weight += 1 - side / 0.3;
    weight = std::min(weight, 1.0);
    // Tested before the former bend counts, so a strongly bent knee alone is no reason for strict
    // to refuse. That bend adds 0 from 2.0 radians up, 0.5 at 1.65 and 1 from 1.3 down.
    if (strict && weight > 0) return false;
    weight += std::clamp((2.0 - formerBend) / 0.7, 0.0, 1.0);  // a leg that was bent much stays

    float distance = reach;
    // The sole's height bounds the step. With a former reach of 80 and the sole 3 above the point,
    // bending to 70 stops at 74 unless strict is set, and stretching to 90 with needGround stops
    // at 83.
    if (growth < 0) {
        if (!strict && height > 0 && -growth > 2 * height) distance = formerReach - 2 * height;
    } else if (needGround && growth > height) {
        distance = formerReach + height;
    }
    // A horse link lies between the two bones and the end.
    if (leg.hasExtraLink) distance += float(Length(leg.current.endPosition)) - formerReach;
    if (needGround) distance = FitIntoReach(leg, distance, point);
    return PivotLimbToDistance(leg, distance, frame, point, formerEnd, float(std::min(weight, 1.0)));
}

void EvaluateLegBendWithGround(LimbRecord& leg, int time, const Matrix& frame, const Vec& point) {
    constexpr int kBendTrack = 1;
    const auto& keys = leg.keys.records;
    if (keys.empty()) return;
    const KeyTrack& track = *leg.keys.track;
    const KeySegment s = track.GetLinkTrackSegment(time, kBendTrack);
    const auto bendOf = [&keys](int key) { return keys[key].joint[ElbowOrKnee]; };
    const float keyed = leg.keys.eulerMode
                            ? InterpolateKeysBezier(track, bendOf(s.first), bendOf(s.second), kBendTrack,
                                                    kBendComponent, s, false)
                            : InterpolateTCB(track, bendOf(s.previous), bendOf(s.first), bendOf(s.second),
                                             bendOf(s.following), kBendTrack, s);
    const float tension =
        CosineEaseLerp(s.fraction, keys[s.first].ikAnkleTension, keys[s.second].ikAnkleTension);
    // At 1 the knee keeps the angle it has, at 0 it takes that of its keys: keyed 2.4, former 2.0
    // and held 0.25 give 2.3. Without the cap a sum above 1 would carry the knee past its former
    // angle.
    const float held = std::min(tension + FootGroundWeight(leg, point), 1.0f);
    const float former = leg.current.joint[ElbowOrKnee];
    const Point formerEnd = leg.current.endPosition;
    AdjustLegForGround(leg, keyed + (former - keyed) * held, former, formerEnd, frame, point, true, false);
}

bool PivotLimbToDistance(LimbRecord& leg, float distance, const Matrix& frame, const Vec& point,
                         const Vec& formerEnd, float weight) {
    LimbKeyRecord& pose = leg.current;
    const Matrix& toWorld = leg.baseWorld;
    constexpr Vec kHip = {0, 0, 0};
    const Matrix toLimb = InverseRigid(toWorld);
    const Matrix worldToFrame = InverseRigid(frame);
    Vec end;
    const Vec pivot = AffineTransformPoint(point, toLimb);
    const float radius = float(Distance(pose.endPosition, pivot));
    if (!SolveMiddleJointOnSide(kHip, pose.endPosition, end, pose.pole, pivot, distance, radius))
        return false;
    if (weight > 0) {
        end = Lerp(end, formerEnd, weight);
        // The straight blend cuts inside the circle about the pivot: halfway between two ankle
        // positions 60 degrees apart at radius 10 it is 8.66 away. Scaling back to the radius
        // keeps the foot's length.
        end -= pivot;
        end = Unit(end);
        end *= radius;
        end += pivot;
    }

    // Has to be read before endPosition is overwritten below. The foot turns by the angle through
    // which the line from ankle to point swings, so the point keeps its place on the foot.
    Vec worldEnd = AffineTransformPoint(pose.endPosition, toWorld);
    const Vec before = DirectionInFrame(worldToFrame, worldEnd, point);
    worldEnd = AffineTransformPoint(end, toWorld);
    const Vec after = DirectionInFrame(worldToFrame, worldEnd, point);
    const Vec axis = Unit(Cross(before, after));
    const double half = -0.5 * AngleBetween(after, before);
    const Rotation turn = {float(axis.x * std::sin(half)), float(axis.y * std::sin(half)),
                           float(axis.z * std::sin(half)), float(std::cos(half))};
    pose.pose.rotation = pose.pose.rotation * turn;

    // The new end goes in before the limb is solved for it. Orientation and angles are derived
    // from the rotation, so they come last.
    pose.endPosition = end;
    SolveLimbIK(leg);
    pose.pose.orientation = MatrixMultiplyQuat(frame, pose.pose.rotation);
    UpdateAnglesFromQuat(pose.pose);
    return true;
}

}  // namespace kavel
