// The path of the centre of mass on the ground: its speed, its turns, and what follows from them.
#include <algorithm>
#include <cmath>
#include <vector>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/key_lists.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/posture/ground_geometry.h"
#include "kavel/engine/posture/turn_keys.h"

namespace kavel {
namespace {

// Ticks, whatever the frame rate of the host is.
constexpr int kDisplacementSpan = 160;
constexpr int kTravelSpan = 800;

// From a to b on the ground.
struct GroundDirection {
    GroundDirection(const float a[3], const float b[3]) : value{b[0] - a[0], 0, b[2] - a[2]} {
        length = float(VecLength(value));
        VecNormalize(value);
    }
    float value[3];
    float length;
};

const float* PositionOf(const HorizontalKeyList& list, int key) {
    return list.records[std::clamp(key, 0, int(list.records.size()) - 1)].position;
}

float NormalisedTurn(const GroundDirection& incoming, const GroundDirection& outgoing) {
    const float angle = float(ClampedAcos(VecDot(incoming.value, outgoing.value)));
    return std::min(angle, kHalfPi) / kHalfPi;
}

// The way from one time to another. Returns its length.
float GetDisplacement(const HorizontalKeyList& list, int from, int to, float out[3]) {
    float start[4], end[4];
    GetHorizontalPositionAtTime(start, list, from);
    GetHorizontalPositionAtTime(end, list, to);
    VecSubtract(end, start, out);
    out[1] = 0;
    return float(VecLength(out));
}

int FirstKeyTime(const HorizontalKeyList& list) {
    return list.track ? list.track->GetFirstKeyTime() : 0;
}

// Where the body faces. False without turn keys.
bool GetFacing(const TurnKeyList& turnList, int time, float facing[3]) {
    TurnKeyRecord turn;
    Matrix rotation;
    if (!turnList.track ||
        !InterpolateRotationListToMatrix(turnList, float(turnList.track->GetEasedKeyParameter(time, true)),
                                         turn, rotation))
        return false;
    std::copy_n(rotation.value, 3, facing);
    VecNormalize(facing);
    return true;
}

}  // namespace

// Speed

void GetHorizontalVelocity(float out[4], const HorizontalKeyList& list, int time) {
    const int frame = KavGetTicksPerFrame();
    const int end = time == 0 ? frame : time;
    float before[4];
    GetHorizontalPositionAtTime(before, list, end - frame);
    GetHorizontalPositionAtTime(out, list, end);
    VecSubtract(out, before, out);
    out[3] = 1;
}

float GetHorizontalSpeed(const HorizontalKeyList& list, int time) {
    float velocity[4];
    GetHorizontalVelocity(velocity, list, time);
    return float(VecLength(velocity));
}

float GetHorizontalDisplacementOverFrame(const HorizontalKeyList& list, int time, float out[3]) {
    std::fill_n(out, 3, 0.0f);
    if (time <= FirstKeyTime(list) + kDisplacementSpan) return 0;
    return GetDisplacement(list, time - kDisplacementSpan, time, out);
}

float GetHorizontalDisplacementAhead(const HorizontalKeyList& list, int time, float out[3]) {
    std::fill_n(out, 3, 0.0f);
    if (time <= FirstKeyTime(list)) return 0;
    return GetDisplacement(list, time, time + kTravelSpan, out);
}

// Turns

PathTurn PathTurnAtKey(const HorizontalKeyList& list, int key) {
    const GroundDirection incoming(PositionOf(list, key - 1), PositionOf(list, key));
    const GroundDirection outgoing(PositionOf(list, key), PositionOf(list, key + 1));
    return {key > 0 ? NormalisedTurn(incoming, outgoing) : 0, incoming.length, outgoing.length};
}

float PathTurnAtPoints(const float before[3], const float point[3], const float after[3]) {
    return NormalisedTurn(GroundDirection(before, point), GroundDirection(point, after));
}

bool IsHorizontalPathTurnAtKey(const HorizontalKeyList& list, int key, float threshold) {
    if (key < 1 || key >= int(list.records.size()) - 1) return false;
    const GroundDirection incoming(PositionOf(list, key - 1), PositionOf(list, key));
    const GroundDirection outgoing(PositionOf(list, key), PositionOf(list, key + 1));
    return std::abs(SignedAngleAboutUp(incoming.value, outgoing.value)) > threshold;
}

// Facing

bool GetHorizontalKeyFacingAtTime(const HorizontalKeyList& list, int time) {
    return list.records.empty() || list.records[list.track->FindKeyAtOrBeforeTime(time)].facing;
}

bool IsFacingTravelDirection(const HorizontalKeyList& list, const TurnKeyList& turnList, int time) {
    constexpr double kFacing = 0.87;  // within 30 degrees
    float travel[3], facing[3];
    GetHorizontalDisplacementAhead(list, time, travel);
    VecNormalize(travel);
    return GetFacing(turnList, time, facing) && VecDot(travel, facing) >= kFacing;
}

void UpdateHorizontalKeyFacing(HorizontalKeyList& list, const TurnKeyList& turnList) {
    for (std::size_t i = 0; i < list.records.size(); ++i)
        list.records.Edit(i).facing = IsFacingTravelDirection(list, turnList, list.track->keys[i].time);
}

// Leaning

constexpr float kMostLean = 0.7853982f;

// Where the path turns back, it has no side to lean to.
float LeanAngleAtKey(const HorizontalKeyList& list, int key, const float facing[3]) {
    const float *before = PositionOf(list, key - 1), *point = PositionOf(list, key),
                *after = PositionOf(list, key + 1);
    float direction[3], across[3];
    VecAdd(GroundDirection(before, point).value, GroundDirection(point, after).value, direction);
    const float clearness = std::min(float(VecLength(direction)), 1.0f);
    VecNormalize(direction);
    VecCross(facing, direction, across);
    const float lean = float(ClampedAsin(VecLength(across))) * PathTurnAtPoints(before, point, after) *
                       kMostLean * clearness;
    return across[1] > 0 ? -lean : lean;
}

void ComputeTurnLeanKeys(const HorizontalKeyList& list, TurnKeyList& turnList, float speedScale) {
    constexpr float kFullLeanAtSpeed = 0.2f;  // of the scale, per 160 ticks
    constexpr float kUsualScale = 87;  // a person's legs in centimetres; figures of all sizes lean alike
    if (turnList.records.empty()) return;
    turnList.records.Edit(0).eulers[0] = 0;
    turnList.records.Edit(turnList.records.size() - 1).eulers[0] = 0;
    for (int i = 1; i < int(turnList.records.size()) - 1; ++i) {
        const int time = turnList.track->keys[i].time;
        TurnKeyRecord& key = turnList.records.Edit(i);
        float displacement[3], facing[3];
        const float speed = GetHorizontalDisplacementOverFrame(list, time, displacement);
        const float factor = speedScale > 0 ? std::min(1.0f, speed / speedScale / kFullLeanAtSpeed) : 0;
        key.eulers[0] = 0;
        if (factor == 0 || list.records.empty() || !GetFacing(turnList, time, facing)) continue;
        const float forward = float(VecDot(displacement, facing)) / speedScale * kUsualScale;
        const float lean = LeanAngleAtKey(list, list.track->FindKeyAtOrBeforeTime(time), facing);
        key.eulers[0] = std::clamp(lean * factor * factor * forward, -kMostLean, kMostLean);
    }
    for (std::size_t i = 1; i + 1 < turnList.records.size(); ++i)
        EulerFieldsToQuat(turnList.records[i].eulers, turnList.records.Edit(i).rotation);
    turnList.EnforceQuatContinuity();
}

// Changing the path

void SmoothHorizontalPath(HorizontalKeyList& list, float maximumStep, int first, int last) {
    constexpr float kMostOfSegment = 0.48f;
    const int count = int(list.records.size());
    first = std::max(first, 1);
    last = std::min(last, count - 2);
    std::vector<Point> moved;
    for (int i = first; i <= last; ++i) {
        const float *before = PositionOf(list, i - 1), *after = PositionOf(list, i + 1);
        Point point = list.records[i].position;
        float middle[3];
        LerpVector3(0.5f, before, after, middle);
        const GroundDirection inward(point, middle);
        const PathTurn path = PathTurnAtKey(list, i);
        const float step =
            std::min({kMostOfSegment * path.incoming, kMostOfSegment * path.outgoing, maximumStep}) *
            path.turn;
        for (int c : {0, 2}) point[c] += step * inward.value[c];
        moved.push_back(point);
    }
    for (int i = first; i <= last; ++i) list.records.Edit(i).position = moved[i - first];
}

float PointOnPathNearKey(const HorizontalKeyList& list, int key, int time, int side, float maximumDistance,
                         float out[3]) {
    constexpr int kBehindKey = 2;
    constexpr float kCornerCut = 0.3f;  // of the way to the key, in a right angle
    const int count = int(list.records.size());
    if (count == 0) return 0;
    key = std::clamp(key, 0, count - 1);
    const int from = side == kBehindKey ? key : std::max(key - 1, 0);
    const int to = std::min(side == kBehindKey ? key + 1 : key, count - 1);
    const double start = list.track->keys[from].time, length = list.track->keys[to].time - start;
    const float fraction = length > 0 ? float(std::clamp((time - start) / length, 0.0, 1.0)) : 0;

    const float* corner = PositionOf(list, key);
    float point[3];
    LerpVector3(fraction, PositionOf(list, from), PositionOf(list, to), point);
    LerpVector3(kCornerCut * PathTurnAtKey(list, key).turn, point, corner, point);
    const GroundDirection away(corner, point);
    const float distance = std::min(away.length, maximumDistance);
    for (int c : {0, 2}) out[c] = corner[c] + away.value[c] * distance;
    return distance;
}

void RotateMotionAfter(HorizontalKeyList& list, TurnKeyList& turnList, int time, float angle) {
    if (list.records.empty()) return;
    Matrix turn;
    EulerToMatrixReversed(angle, 0, 0, turn);
    const int centreKey = list.track->FindKeyAtOrBeforeTime(time);
    const Point centre = list.records[centreKey].position;
    for (std::size_t i = centreKey + 1; i < list.records.size(); ++i) {
        float* position = list.records.Edit(i).position;
        VecSubtract(position, centre, position);
        AffineTransformPoint(position, turn, position);
        VecAdd(position, centre, position);
    }
    for (std::size_t i = 0; i < turnList.records.size(); ++i)
        if (turnList.track->keys[i].time > time)
            MatrixMultiplyQuat(turn, turnList.records[i].rotation, turnList.records.Edit(i).rotation);
    turnList.EnforceQuatContinuity();
}

}  // namespace kavel
