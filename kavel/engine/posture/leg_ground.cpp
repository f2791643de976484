/*
 * Moves a foot about a ground point until the hip is at the distance that a wanted knee bend
 * gives. EvaluateLegBendWithGround mixes the keyed bend with the present one, AdjustLegForGround
 * limits how far the leg may follow, and PivotLimbToDistance moves the foot and solves the leg
 * again. The current posture is both input and result, so its matrices and end position must fit
 * together before a call. Ground points are in world space, end positions in that of linkWorld[4],
 * whose origin is the hip.
 */
#include "kavel/engine/posture/leg_ground.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/keys/interpolation.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/two_bone_ik.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/hand_foot_pose.h"
#include "kavel/engine/posture/limb_key_evaluation.h"
#include "kavel/engine/posture/limb_kinematics.h"
#include "kavel/engine/rig/limb_record.h"

namespace kavel {
namespace {

// Height of the sole above a point.
float SoleHeight(const LimbRecord& leg, const float point[3]) {
    Point end;
    GetLimbEndPosition(leg, end);
    return end[1] - point[1] - leg.hand.size[1];
}

// Unit vector between two world points, in the frame that the foot's rotation is relative to.
void DirectionInFrame(const float worldToFrame[16], const float from[3], const float to[3], float out[3]) {
    float start[3];
    AffineTransformPoint(from, worldToFrame, start);
    AffineTransformPoint(to, worldToFrame, out);
    VecSubtract(out, start, out);
    VecNormalize(out);
}

}  // namespace

// Full weight at or below the point, none from a tenth of size[0] above it. With a size of 30 the
// margin is 3, and a sole 0.75 above gives (3 - 0.75) / 3 = 0.75. A size of zero gives 0 without
// dividing.
float FootGroundWeight(const LimbRecord& leg, const float point[3]) {
    const float margin = 0.1f * leg.hand.size[0];
    const float height = std::max(SoleHeight(leg, point), 0.0f);
    return height < margin ? (margin - height) / margin : 0;
}

bool AdjustLegForGround(LimbRecord& leg, float bend, float formerBend, const float formerEnd[3],
                        const float frame[16], const float point[3], bool needGround, bool strict) {
    const float reach = float(TwoBoneReach(bend, leg.linkLength));
    const float formerReach = float(TwoBoneReach(formerBend, leg.linkLength));
    const float growth = reach - formerReach;
    const float height = SoleHeight(leg, point);
    if (needGround && height < 0) return false;

    // The closer the point lies to the far side of the ankle, and the flatter the leg's plane stands to it,
    // the less the leg may move.
    Point end;
    GetLimbEndPosition(leg, end);
    float toHip[3], toPoint[3], normal[3];
    VecSubtract(leg.linkWorld[4] + 12, end, toHip);
    VecSubtract(point, end, toPoint);
    VecNormalize(toHip);
    VecNormalize(toPoint);
    constexpr double kBehind = -0.98;
    const double cosine = VecDot(toHip, toPoint);
    if (cosine < kBehind) return false;
    // Runs from 0 at the limit to 1 where both directions agree. Below 0.05, a cosine of about
    // -0.88, the weight climbs to 1 at the limit, so the leg slows down before it is refused.
    const double opening = (cosine - kBehind) / (1 - kBehind);
    double weight = opening < 0.05 ? 1 - 20 * opening : 0;

    Point pole = leg.current.pole;
    pole[3] = 0;
    MatrixTransformVec4(leg.linkWorld[4], pole, pole);
    VecCross(toHip, toPoint, normal);
    // The cross product isn't normalised, so side also shrinks as hip, ankle and point come into
    // line.
    double side = VecDot(pole, normal);
    if (leg.limbSide == kLeftSide) side = -side;
    if (side < 0) return false;
    if (side < 0.3) weight += 1 - side / 0.3;
    weight = std::min(weight, 1.0);
    if (strict && weight > 0) return false;
    weight += std::clamp((2.0 - formerBend) / 0.7, 0.0, 1.0);  // a leg that was bent much stays

    float distance = reach;
    // While the sole is above the point and strict is off, reach shrinks by twice that height at
    // most: from 90 with a height of 2, a wanted 80 becomes 86. Where ground is needed it grows by
    // the height at most, so 95 becomes 92.
    if (growth < 0) {
        if (!strict && height > 0 && -growth > 2 * height) distance = formerReach - 2 * height;
    } else if (needGround && growth > height) {
        distance = formerReach + height;
    }
    return PivotLimbToDistance(leg, distance, frame, point, formerEnd, float(std::min(weight, 1.0)));
}

void EvaluateLegBendWithGround(LimbRecord& leg, int time, const float frame[16], const float point[3]) {
    constexpr int kBendTrack = 1;
    const auto& keys = leg.keys.records;
    if (keys.empty()) return;
    const KeyTrack& track = *leg.keys.track;
    const KeySegment s = track.GetLinkTrackSegment(time, kBendTrack);
    const auto bendOf = [&keys](int key) { return keys[key].joint[0]; };
    const float keyed = leg.keys.eulerMode
                            ? InterpolateKeysBezier(track, bendOf(s.first), bendOf(s.second), kBendTrack,
                                                    kBendComponent, s, false)
                            : InterpolateTCB(track, bendOf(s.previous), bendOf(s.first), bendOf(s.second),
                                             bendOf(s.following), kBendTrack, s);
    const float tension =
        CosineEaseLerp(s.fraction, keys[s.first].ikAnkleTension, keys[s.second].ikAnkleTension);
    // Share of the present bend that stays. With keyed 2.4, former 2.0 and held 0.75 the leg is
    // asked for 2.1.
    const float held = std::min(tension + FootGroundWeight(leg, point), 1.0f);
    const float former = leg.current.joint[0];
    const Point formerEnd = leg.current.endPosition;
    AdjustLegForGround(leg, keyed + (former - keyed) * held, former, formerEnd, frame, point, true, false);
}

bool PivotLimbToDistance(LimbRecord& leg, float distance, const float frame[16], const float point[3],
                         const float formerEnd[3], float weight) {
    LimbKeyRecord& pose = leg.current;
    const float* toWorld = leg.linkWorld[4];
    constexpr float kHip[3] = {0, 0, 0};
    Matrix toLimb, worldToFrame;
    MatrixInvertRigid(toLimb, toWorld);
    MatrixInvertRigid(worldToFrame, frame);
    float pivot[3], end[3], worldEnd[3], before[3], after[3];
    AffineTransformPoint(point, toLimb, pivot);
    const float radius = float(VecDistance(pose.endPosition, pivot));
    // The new end keeps its distance from the point and takes the wanted one from the hip. Without
    // a solution the stored end and rotation stay.
    if (!SolveMiddleJointOnSide(kHip, pose.endPosition, end, pose.pole, pivot, distance, radius))
        return false;
    if (weight > 0) {
        // A straight blend cuts inside the sphere about the point: halfway between ends 60 degrees
        // apart, a radius of 10 shrinks to 8.66. Scaling back keeps the foot's distance to the
        // point.
        LerpVector3(weight, end, formerEnd, end);
        VecSubtract(end, pivot, end);
        VecNormalize(end);
        VecScale(radius, end);
        VecAdd(end, pivot, end);
    }

    // The foot turns by the angle through which its line to the point has swung. The old end must
    // be read before the new one is stored.
    AffineTransformPoint(pose.endPosition, toWorld, worldEnd);
    DirectionInFrame(worldToFrame, worldEnd, point, before);
    AffineTransformPoint(end, toWorld, worldEnd);
    DirectionInFrame(worldToFrame, worldEnd, point, after);
    float axis[3];
    VecCross(before, after, axis);
    VecNormalize(axis);
    const double half = -0.5 * VecAngle(after, before);
    const float turn[4] = {float(axis[0] * std::sin(half)), float(axis[1] * std::sin(half)),
                           float(axis[2] * std::sin(half)), float(std::cos(half))};
    QuatMultiply(pose.pose.rotation, turn, pose.pose.rotation);

    VecCopy(end, pose.endPosition);
    SolveLimbIK(leg);
    MatrixMultiplyQuat(frame, pose.pose.rotation, pose.pose.orientation);
    UpdateAnglesFromQuat(pose.pose);
    return true;
}

}  // namespace kavel
