#include "kavel/engine/clips/path_steps.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "kavel/engine/clips/flow_path.h"
#include "kavel/engine/clips/transition_search.h"
#include "kavel/engine/clips/whole_motion.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/posture/turn_keys.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"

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

Rotation GetTurnOnPath(const ClipMoment& moment) {
    TurnKeyRecord turn;
    GetTurn(*moment.clip, moment.time, turn);
    const Matrix heading = EulerToMatrix(moment.heading, 0, 0);
    return MatrixMultiplyQuat(heading, turn.rotation);
}

// Without layers it is read from its keys. Height: of the centre of mass, else 0.
Point GetPlace(SkeletonRecord& clip, int time, bool withHeight) {
    Point place;
    if (HasOtherLayers(clip)) {
        const SkeletonRecord& posed = PoseWholeMotion(clip, time);
        place = posed.horizontalCurrent.position;
        place.y = withHeight ? posed.comMatrix.origin.y : 0;
    } else {
        place = GetHorizontalPositionAtTime(clip.horizontalKeys, time);
        place.y = withHeight ? EvaluateComHeight(clip, time) : 0;
    }
    return place;
}

}  // namespace

void TurnWay(float heading, Point& way) {
    const Matrix turn = EulerToMatrix(heading, 0, 0);
    way = turn * way;
}

ClipStep GetClipStep(const ClipMoment& moment, bool withHeight) {
    ClipStep step;
    const HorizontalKeyList& path = moment.clip->horizontalKeys;
    if (path.records.empty() || (withHeight && moment.clip->verticalKeys.records.empty())) return step;
    const Point now = GetPlace(*moment.clip, moment.time, withHeight);
    step.position = now;
    if (moment.before <= moment.time && moment.time < path.track->GetFirstKeyTime() + KavGetTicksPerFrame())
        return step;
    step.way = now - GetPlace(*moment.clip, moment.before, withHeight);
    if (moment.before > moment.time) step.way *= -1;
    return step;
}

void IntegrateFlowStep(SkeletonRecord& record, int frame, const ClipMoment& from, const ClipMoment& to,
                       float weight, bool withHeight) {
    Point& position = record.horizontalCurrent.position;
    ClipStep source = GetClipStep(from, withHeight), destination = GetClipStep(to, withHeight);
    TurnWay(from.heading, source.way);
    TurnWay(to.heading, destination.way);
    const bool hasNoFrameBefore = to.before < 0 || to.time == 0;
    const float* enteringWay = hasNoFrameBefore ? source.way.Floats() : destination.way.Floats();
    if (frame == 0) {
        position.y = GetWholeComHeight(*from.clip, from.time);
    } else {
        for (int i = 0; i < 3; ++i)
            if (i != 1 || withHeight) position[i] += std::lerp(source.way[i], enteringWay[i], weight);
    }
    const Rotation rotation = BlendTurnRotations(from, to, weight, record.turnCurrent.rotation);
    const Vec sample = {position.x, withHeight ? position.y : 0, position.z};
    StoreFlowSample(record, frame, sample, rotation);
    record.turnCurrent.rotation = rotation;
}

// The ground is where a foot comes down around that time: the body may be in the air.
float BodyOverGround::At(SkeletonRecord& clip, int time) {
    constexpr int kFlight = 15;  // frames
    const int frame = KavGetTicksPerFrame();
    const int from = std::min(time, std::max(time - kFlight * frame, GetMotionStartTime(clip))),
              until = std::max(time, std::min(time + kFlight * frame, GetMotionEndTime(clip)));
    float ground = std::numeric_limits<float>::max();
    for (int t = from; t <= until; t += frame) {
        const auto [foot, isNew] = lowestFeet.try_emplace({&clip, t});
        if (isNew) {
            Point feet[2];
            GetFootPivotPositions(clip, t, feet);
            foot->second = std::min(feet[0].y, feet[1].y);
        }
        ground = std::min(ground, foot->second);
    }
    return GetWholeComHeight(clip, time) - ground;
}

Rotation BlendTurnRotations(const ClipMoment& from, const ClipMoment& to, float weight,
                            const Rotation& reference) {
    Rotation a = GetTurnOnPath(from);
    const Rotation b = GetTurnOnPath(to);
    a = Aligned(a, reference);
    Rotation out = SlerpAligned(a, b, weight);
    out = Aligned(out, reference);
    return out;
}

float ComputeTransitionHeading(const ClipMoment& from, const ClipMoment& to, float angle) {
    return from.heading + GetTurnHeading(from) - GetTurnHeading(to) - angle * kRadiansPerDegree;
}

}  // namespace kavel
