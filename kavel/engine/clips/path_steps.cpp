#include "kavel/engine/clips/path_steps.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "kavel/engine/clips/flow_path.h"
#include "kavel/engine/clips/posture_blending.h"
#include "kavel/engine/clips/whole_motion.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/turn_keys.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/structure/object_space_keys.h"

namespace kavel {
namespace {

bool GetTurn(SkeletonRecord& clip, int time, TurnKeyRecord& turn) {
    if (HasOtherLayers(clip)) {
        turn = PoseWholeMotion(clip, time).turnCurrent;
        return true;
    }
    if (clip.turnKeys.records.empty()) return false;
    Matrix rotation;
    const float parameter = float(clip.turnKeys.track->GetEasedKeyParameter(time, true));
    return InterpolateRotationListToMatrix(clip.turnKeys, parameter, turn, rotation);
}

float GetTurnHeading(const ClipMoment& moment) {
    TurnKeyRecord turn;
    if (!GetTurn(*moment.clip, moment.time, turn)) return 0;
    Vec angles = QuatToEulerFields(turn.rotation);
    return angles[1];
}

// Without layers it is read from its keys.
Point GetPlace(SkeletonRecord& clip, int time) {
    Point place = HasOtherLayers(clip) ? PoseWholeMotion(clip, time).horizontalCurrent.position
                                       : GetHorizontalPositionAtTime(clip.horizontalKeys, time);
    place.y = 0;
    return place;
}

Rotation GetTurnOnPath(const ClipMoment& moment) {
    TurnKeyRecord turn;
    GetTurn(*moment.clip, moment.time, turn);
    const Matrix heading = EulerToMatrix(moment.heading, 0, 0);
    return MatrixMultiplyQuat(heading, turn.rotation);
}

// The turns of both clips, blended, in the hemisphere of the reference.
Rotation BlendTurnRotations(const ClipMoment& from, const ClipMoment& to, float weight,
                            const Rotation& reference) {
    Rotation a = GetTurnOnPath(from);
    const Rotation b = GetTurnOnPath(to);
    a = Aligned(a, reference);
    Rotation out = SlerpAligned(a, b, weight);
    out = Aligned(out, reference);
    return out;
}

}  // namespace

void TurnWay(float heading, Point& way) {
    const Matrix turn = EulerToMatrix(heading, 0, 0);
    way = turn * way;
}

void LayOnPath(const ClipMoment& moment, Point& way) {
    TurnWay(moment.heading, way);
    way.x *= moment.strides;
    way.z *= moment.strides;
}

ClipStep GetClipStep(const ClipMoment& moment) {
    ClipStep step;
    const HorizontalKeyList& path = moment.clip->horizontalKeys;
    if (path.records.empty()) return step;
    const Point now = GetPlace(*moment.clip, moment.time);
    step.position = now;
    if (moment.before <= moment.time && moment.time <= path.track->GetFirstKeyTime()) return step;
    step.way = now - GetPlace(*moment.clip, moment.before);
    if (moment.before > moment.time) step.way *= -1;
    return step;
}

void IntegrateFlowStep(SkeletonRecord& record, int frame, const ClipMoment& from, const ClipMoment& to,
                       float weight) {
    Point& position = record.horizontalCurrent.position;
    ClipStep source = GetClipStep(from), destination = GetClipStep(to);
    LayOnPath(from, source.way);
    LayOnPath(to, destination.way);
    const bool hasNoFrameBefore = to.before < 0 || to.time == 0;
    const Point& entering = hasNoFrameBefore ? source.way : destination.way;
    for (int i : {0, 2})
        if (frame > 0) position[i] += std::lerp(source.way[i], entering[i], weight);
    const Rotation rotation = BlendTurnRotations(from, to, weight, record.turnCurrent.rotation);
    StoreFlowSample(record, frame, {position.x, 0, position.z}, rotation);
    record.turnCurrent.rotation = rotation;
}

// The ground is where a foot is down nearest to that time: the body may be in the air, and the next stairs
// lie higher or lower. A foot that is down was no lower a moment before, and won't be so a moment later;
// where the clip doesn't show that, it stands. Who flies up or down far from any ground takes it along.
//
// It may be down for a moment only. All look for it at the same times, whenever they ask, or they would not
// find the same ground.
float GetGroundUnder(SkeletonRecord& clip, int time) {
    constexpr int kStep = kGaitFrame / 2, kMoment = 3 * kGaitFrame, kFlight = 15 * kGaitFrame;
    constexpr float kStill = 0.003f, kStanding = 0.01f, kSinking = 0.005f;  // of a leg
    const int first = std::min(time, GetMotionStartTime(clip)), last = std::max(time, GetMotionEndTime(clip));
    const auto isInClip = [&](int t) { return t >= first && t <= last; };
    std::map<int, float> lowestFeet;  // by time
    const auto lowerFoot = [&](int t) {
        const auto [foot, isNew] = lowestFeet.try_emplace(t);
        if (isNew) foot->second = MeasureStance(PoseWholeMotion(clip, t)).lowest;
        return foot->second;
    };
    const float leg = ComputeLegLengths(clip);
    const auto isDown = [&](int t) {
        const bool isAtEnd = !isInClip(t - kMoment) || !isInClip(t + kMoment);
        for (int other = t - kMoment; other <= t + kMoment; other += kStep) {
            if (!isInClip(other)) continue;
            const float above = lowerFoot(other) - lowerFoot(t);
            if (above < -kStill * leg || (isAtEnd && above > kStanding * leg)) return false;
        }
        return true;
    };
    // Who pushes off or lands sinks in a little.
    const auto groundAt = [&](int t) {
        float ground = lowerFoot(t);
        for (int other = t - kMoment; other <= t + kMoment; other += kStep)
            if (isInClip(other) && lowerFoot(other) - lowerFoot(t) < kSinking * leg)
                ground = std::max(ground, lowerFoot(other));
        return ground;
    };
    const int here = int(std::lround(float(time) / kStep)) * kStep;
    for (int away = 0; away <= kFlight; away += kStep)
        for (int t : {here - away, here + away})
            if (isInClip(t) && isDown(t)) return groundAt(t);
    return lowerFoot(time);
}

float MeasureStairsUp(SkeletonRecord& left, int leftTime, SkeletonRecord& entered, int enteredTime,
                      bool withRecordings) {
    constexpr float kLowestStair = 0.05f, kDrift = 0.25f;  // of a leg
    const float leg = ComputeLegLengths(left);
    const auto groundOf = [&](SkeletonRecord& clip, int time) {
        const bool stands = HoldsInAnyLayer(clip, part::LeftLeg) || HoldsInAnyLayer(clip, part::RightLeg);
        if (!stands && !withRecordings) return 0.0f;
        const float ground = GetGroundUnder(clip, time);
        return stands || std::abs(ground) > kDrift * leg ? ground : 0;
    };
    const float step = groundOf(left, leftTime) - groundOf(entered, enteredTime);
    return std::abs(step) > kLowestStair * leg ? step : 0;
}

float ComputeTransitionHeading(const ClipMoment& from, const ClipMoment& to, float angle) {
    return from.heading + GetTurnHeading(from) - GetTurnHeading(to) - angle * kRadiansPerDegree;
}

}  // namespace kavel
