/*
 * Moves a rig along a path frame by frame while one clip passes into another. IntegrateFlowStep
 * reads the step of both clips with GetClipStep, turns them by the headings of their moments with
 * TurnWay, adds the weighted mix to the position in the record and blends the rotations beside it.
 * Position and rotation carry over from call to call, so frames must come in ascending order from
 * 0.
 */
#include "kavel/engine/posture/path_steps.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/posture/flow_path.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/posture/turn_keys.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// False without turn keys; turn is then left as the caller made it.
bool GetTurn(SkeletonRecord& clip, int time, TurnKeyRecord& turn) {
    if (clip.turnKeys.records.empty()) return false;
    Matrix rotation;
    const float parameter = float(clip.turnKeys.track->GetEasedKeyParameter(time, true));
    return InterpolateRotationListToMatrix(clip.turnKeys, parameter, turn, rotation);
}

float GetTurnHeading(const ClipMoment& moment) {
    TurnKeyRecord turn;
    if (!GetTurn(*moment.clip, moment.time, turn)) return 0;
    float angles[3];
    QuatToEulerFields(turn.rotation, angles);
    return angles[1];
}

void GetTurnOnPath(const ClipMoment& moment, float out[4]) {
    TurnKeyRecord turn;
    GetTurn(*moment.clip, moment.time, turn);
    Matrix heading;
    EulerToMatrix(moment.heading, 0, 0, heading);
    MatrixMultiplyQuat(heading, turn.rotation, out);
}

}  // namespace

void TurnWay(float heading, float way[4]) {
    Matrix turn;
    EulerToMatrix(heading, 0, 0, turn);
    MatrixTransformVec4(turn, way, way);
}

ClipStep GetClipStep(const ClipMoment& moment, bool withHeight) {
    ClipStep step;
    const HorizontalKeyList& path = moment.clip->horizontalKeys;
    if (path.records.empty() || (withHeight && moment.clip->verticalKeys.records.empty())) return step;
    float now[4] = {0, 0, 0, 1}, before[4] = {0, 0, 0, 1};
    GetHorizontalPositionAtTime(now, path, moment.time);
    now[1] = withHeight ? EvaluateComHeight(*moment.clip, moment.time) : 0;
    VecCopy(now, step.position);
    // Played forward, a moment less than one frame after the first key has nothing to step from,
    // so way stays as ClipStep sets it up.
    if (moment.before <= moment.time && moment.time < path.track->GetFirstKeyTime() + KavGetTicksPerFrame())
        return step;
    GetHorizontalPositionAtTime(before, path, moment.before);
    before[1] = withHeight ? EvaluateComHeight(*moment.clip, moment.before) : 0;
    VecSubtract(now, before, step.way);
    // Played backwards, the moment before is the later one. With x at 2 now and 5 before, the
    // difference of -3 becomes 3, the direction in which the clip itself moves.
    if (moment.before > moment.time) VecScale(-1, step.way);
    return step;
}

void IntegrateFlowStep(SkeletonRecord& record, int frame, const ClipMoment& from, const ClipMoment& to,
                       float weight, bool withHeight) {
    Point& position = record.horizontalCurrent.position;
    ClipStep source = GetClipStep(from, withHeight), destination = GetClipStep(to, withHeight);
    TurnWay(from.heading, source.way);
    TurnWay(to.heading, destination.way);
    // At its start the entering clip has no step yet. With the source's way on both sides of the
    // mix, the weight has no effect.
    const bool hasNoFrameBefore = to.before < 0 || to.time == 0;
    const float* enteringWay = hasNoFrameBefore ? source.way : destination.way;
    if (frame == 0) {
        position[1] = EvaluateComHeight(*from.clip, from.time);
    } else {
        for (int i = 0; i < 3; ++i)
            if (i != 1 || withHeight) position[i] += std::lerp(source.way[i], enteringWay[i], weight);
    }
    Rotation rotation;
    BlendTurnRotations(from, to, weight, record.turnCurrent.rotation, rotation);
    const float sample[3] = {position[0], withHeight ? position[1] : 0, position[2]};
    StoreFlowSample(record, frame, sample, rotation);
    record.turnCurrent.rotation = rotation;
}

void BlendTurnRotations(const ClipMoment& from, const ClipMoment& to, float weight, const float reference[4],
                        float out[4]) {
    Rotation a, b;
    GetTurnOnPath(from, a);
    GetTurnOnPath(to, b);
    // A quaternion and its negative are the same turn, so the sign is matched to the reference
    // before the blend and again after it.
    QuatAlign(reference, a);
    SlerpAligned(weight, a, b, out);
    QuatAlign(reference, out);
}

// The heading at which both clips face alike, less the angle, which is in degrees. With
// from.heading 0, turns of 1.0 and 0.4 and no angle it is 0.6, and 0.6 + 0.4 is 1.0 again.
float ComputeTransitionHeading(const ClipMoment& from, const ClipMoment& to, float angle) {
    return from.heading + GetTurnHeading(from) - GetTurnHeading(to) - angle * kRadiansPerDegree;
}

}  // namespace kavel
