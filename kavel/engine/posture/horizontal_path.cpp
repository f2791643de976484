// The path of the centre of mass on the ground: its speed, its turns, and what follows from them.
#include <algorithm>
#include <cmath>
#include <vector>

#include "kavel/engine/keys/key_lists.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/posture/ground_geometry.h"
#include "kavel/engine/posture/turn_keys.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// Ticks, whatever the frame rate of the host is.
constexpr int kDisplacementSpan = 160;
// Five times the span above. This one looks ahead from a time, the other looks back.
constexpr int kTravelSpan = 800;

// From a to b on the ground.
struct GroundDirection {
    // Height is dropped, so a climb adds nothing to the length. The length has to be taken before
    // the vector is made a unit vector, or it would be lost.
    GroundDirection(const Vec& a, const Vec& b) : value{b.x - a.x, 0, b.z - a.z} {
        length = float(Length(value));
        value = Unit(value);
    }
    Vec value;
    float length;
};

// Keys beyond either end give the end key, so callers may ask for key - 1 and key + 1 without a
// check. The list must hold at least one record.
const Point& PositionOf(const HorizontalKeyList& list, int key) {
    return list.records[std::clamp(key, 0, int(list.records.size()) - 1)].position;
}

// The turn as a share of a right angle, without its side: straight on gives 0, 45 degrees 0.5, and
// 90 degrees or more 1.
float NormalisedTurn(const GroundDirection& incoming, const GroundDirection& outgoing) {
    const float angle = float(ClampedAcos(Dot(incoming.value, outgoing.value)));
    return std::min(angle, kHalfPi) / kHalfPi;
}

// The way from one time to another. Returns its length.
float GetDisplacement(const HorizontalKeyList& list, int from, int to, Vec& out) {
    const Point start = GetHorizontalPositionAtTime(list, from);
    const Point end = GetHorizontalPositionAtTime(list, to);
    out = end - start;
    out.y = 0;
    return float(Length(out));
}

int FirstKeyTime(const HorizontalKeyList& list) {
    return list.track ? list.track->GetFirstKeyTime() : 0;
}

// Where the body faces. False without turn keys.
bool GetFacing(const TurnKeyList& turnList, int time, Vec& facing) {
    TurnKeyRecord turn;
    Matrix rotation;
    if (!turnList.track ||
        !InterpolateRotationListToMatrix(turnList, float(turnList.track->GetEasedKeyParameter(time, true)),
                                         turn, rotation))
        return false;
    // The body's x axis points to its front.
    facing = rotation.x;
    facing = Unit(facing);
    return true;
}

}  // namespace

// Speed

Point GetHorizontalVelocity(const HorizontalKeyList& list, int time) {
    // Measured over one frame back from the time, in units per frame and not per second. Time 0
    // uses the frame after it instead, since no motion lies before it.
    const int frame = GetTicksPerFrame();
    const int end = time == 0 ? frame : time;
    const Point before = GetHorizontalPositionAtTime(list, end - frame);
    Point out = GetHorizontalPositionAtTime(list, end);
    out -= before;
    out.w = 1;
    return out;
}

float GetHorizontalSpeed(const HorizontalKeyList& list, int time) {
    const Point velocity = GetHorizontalVelocity(list, time);
    return float(Length(velocity));
}

float GetHorizontalDisplacementOverFrame(const HorizontalKeyList& list, int time, Vec& out) {
    out = Vec();
    // The span has to lie wholly after the first key. With that key at 0, time 160 still gives 0,
    // and 161 measures from 1 to 161.
    if (time <= FirstKeyTime(list) + kDisplacementSpan) return 0;
    return GetDisplacement(list, time - kDisplacementSpan, time, out);
}

float GetHorizontalDisplacementAhead(const HorizontalKeyList& list, int time, Vec& out) {
    out = Vec();
    if (time <= FirstKeyTime(list)) return 0;
    return GetDisplacement(list, time, time + kTravelSpan, out);
}

// Turns

PathTurn PathTurnAtKey(const HorizontalKeyList& list, int key) {
    const GroundDirection incoming(PositionOf(list, key - 1), PositionOf(list, key));
    const GroundDirection outgoing(PositionOf(list, key), PositionOf(list, key + 1));
    // The first key has no way in, so its turn is set to 0. At the last key the outgoing length is
    // 0, because PositionOf repeats that key.
    return {key > 0 ? NormalisedTurn(incoming, outgoing) : 0, incoming.length, outgoing.length};
}

float PathTurnAtPoints(const Vec& before, const Vec& point, const Vec& after) {
    return NormalisedTurn(GroundDirection(before, point), GroundDirection(point, after));
}

bool IsHorizontalPathTurnAtKey(const HorizontalKeyList& list, int key, float threshold) {
    // The end keys lack a neighbour on one side and never count as turns.
    if (key < 1 || key >= int(list.records.size()) - 1) return false;
    const GroundDirection incoming(PositionOf(list, key - 1), PositionOf(list, key));
    const GroundDirection outgoing(PositionOf(list, key), PositionOf(list, key + 1));
    return std::abs(SignedAngleAboutUp(incoming.value, outgoing.value)) > threshold;
}

// Facing

bool IsFacingTravelDirection(const HorizontalKeyList& list, const TurnKeyList& turnList, float legLength,
                             int time) {
    constexpr double kFacing = 0.87;    // within 30 degrees
    constexpr float kOnTheSpot = 1e-3;  // of the legs: what rounding, or a stance that settles, comes to
    Vec travel, facing;
    // For legs of 90 units, less than 0.09 units over the span counts as standing. At the first
    // key the displacement is 0, so the answer there is false for any positive leg length.
    if (GetHorizontalDisplacementAhead(list, time, travel) < kOnTheSpot * legLength) return false;
    travel = Unit(travel);
    return GetFacing(turnList, time, facing) && Dot(travel, facing) >= kFacing;
}

// Takes the time of record i from key i of the track, so the two must run in parallel.
void UpdateHorizontalKeyFacing(HorizontalKeyList& list, const TurnKeyList& turnList, float legLength) {
    for (std::size_t i = 0; i < list.records.size(); ++i)
        list.records.Edit(i).facing =
            IsFacingTravelDirection(list, turnList, legLength, list.track->keys[i].time);
}

// Leaning

constexpr float kMostLean = 0.7853982f;

// Where the path turns back, it has no side to lean to.
float LeanAngleAtKey(const HorizontalKeyList& list, int key, const Vec& facing) {
    const Point &before = PositionOf(list, key - 1), &point = PositionOf(list, key),
                &after = PositionOf(list, key + 1);
    // The sum of two unit vectors is the mean direction through the key. Its length is 2 on a
    // straight path, about 1.41 in a right angle and 0 where the path doubles back, so clearness
    // fades the lean out only for turns sharper than 120 degrees.
    Vec direction = GroundDirection(before, point).value + GroundDirection(point, after).value;
    const float clearness = std::min(float(Length(direction)), 1.0f);
    direction = Unit(direction);
    const Vec across = Cross(facing, direction);
    // In a right angle, with the body still facing along the way in, the mean direction is 45
    // degrees off: 0.785 * 1 * 0.785 * 1 gives a lean of about 0.62 radians.
    const float lean =
        float(ClampedAsin(Length(across))) * PathTurnAtPoints(before, point, after) * kMostLean * clearness;
    // The cross product has lost its sign in the length, so its height component tells the side.
    return across.y > 0 ? -lean : lean;
}

void ComputeTurnLeanKeys(const HorizontalKeyList& list, TurnKeyList& turnList, float speedScale) {
    constexpr float kFullLeanAtSpeed = 0.2f;  // of the scale, per 160 ticks
    constexpr float kUsualScale = 87;  // a person's legs in centimetres; figures of all sizes lean alike
    if (turnList.records.empty()) return;
    // The first and last keys get no lean, and the loops below leave them out. With a single
    // record both lines edit the same key.
    turnList.records.Edit(0).eulers[BodyLean] = 0;
    turnList.records.Edit(turnList.records.size() - 1).eulers[BodyLean] = 0;
    for (int i = 1; i < int(turnList.records.size()) - 1; ++i) {
        const int time = turnList.track->keys[i].time;
        TurnKeyRecord& key = turnList.records.Edit(i);
        Vec displacement, facing;
        const float speed = GetHorizontalDisplacementOverFrame(list, time, displacement);
        // With a scale of 87 and a speed of 8.7, the factor is 8.7 / 87 / 0.2 = 0.5, and its
        // square below lets a quarter of the lean through. A scale of 0 or less gives no lean.
        const float factor = speedScale > 0 ? std::min(1.0f, speed / speedScale / kFullLeanAtSpeed) : 0;
        key.eulers[BodyLean] = 0;
        if (factor == 0 || list.records.empty() || !GetFacing(turnList, time, facing)) continue;
        // Negative when the body moves backwards, which turns the lean to the other side. Dividing
        // by the scale makes the result independent of the figure's size.
        const float forward = float(Dot(displacement, facing)) / speedScale * kUsualScale;
        // Turn keys and path keys have their own tracks, so the path key is looked up by time and
        // not by index.
        const float lean = LeanAngleAtKey(list, list.track->FindKeyAtOrBeforeTime(time), facing);
        key.eulers[BodyLean] = std::clamp(lean * factor * factor * forward, -kMostLean, kMostLean);
    }
    // The rotations are rebuilt only after all leans are known, because GetFacing in the loop
    // above still reads them.
    for (std::size_t i = 1; i + 1 < turnList.records.size(); ++i)
        turnList.records.Edit(i).rotation = EulerFieldsToQuat(LoadVec(turnList.records[i].eulers));
    // A quaternion and its negative are the same turn, but a rebuilt one may have the opposite
    // sign to its neighbour, and interpolation would then take the long way round.
    turnList.EnforceQuatContinuity();
}

// Changing the path

void SmoothHorizontalPath(HorizontalKeyList& list, float maximumStep, int first, int last) {
    constexpr float kMostOfSegment = 0.48f;
    const int count = int(list.records.size());
    // The end keys stay in place. With fewer than three records the range is empty and nothing
    // moves.
    first = std::max(first, 1);
    last = std::min(last, count - 2);
    // New positions are gathered first and written at the end, so each key is measured against its
    // neighbours' old places.
    std::vector<Point> moved;
    for (int i = first; i <= last; ++i) {
        const Point &before = PositionOf(list, i - 1), &after = PositionOf(list, i + 1);
        Point point = list.records[i].position;
        const Vec middle = Lerp(before, after, 0.5f);
        const GroundDirection inward(point, middle);
        const PathTurn path = PathTurnAtKey(list, i);
        // A key moves by less than half of either segment beside it. With segments of 10 and 20
        // and a maximum of 6, a right angle moves it by 4.8, a turn of 45 degrees by 2.4, and a
        // straight path not at all.
        const float step =
            std::min({kMostOfSegment * path.incoming, kMostOfSegment * path.outgoing, maximumStep}) *
            path.turn;
        for (int c : {0, 2}) point[c] += step * inward.value[c];
        moved.push_back(point);
    }
    for (int i = first; i <= last; ++i) list.records.Edit(i).position = moved[i - first];
}

// Finds where the path is at a time on the segment before the key, or after it when side is 2, and
// returns its distance from the key. An empty list returns 0 and leaves out as it was.
float PointOnPathNearKey(const HorizontalKeyList& list, int key, int time, int side, float maximumDistance,
                         Vec& out) {
    constexpr int kBehindKey = 2;
    constexpr float kCornerCut = 0.3f;  // of the way to the key, in a right angle
    const int count = int(list.records.size());
    if (count == 0) return 0;
    key = std::clamp(key, 0, count - 1);
    const int from = side == kBehindKey ? key : std::max(key - 1, 0);
    const int to = std::min(side == kBehindKey ? key + 1 : key, count - 1);
    const double start = list.track->keys[from].time, length = list.track->keys[to].time - start;
    // Two keys at the same time, or an end key without a neighbour, give 0 in place of a division
    // by zero.
    const float fraction = length > 0 ? float(std::clamp((time - start) / length, 0.0, 1.0)) : 0;

    const Point& corner = PositionOf(list, key);
    Vec point = Lerp(PositionOf(list, from), PositionOf(list, to), fraction);
    // A sharper turn pulls the point closer to the corner. Halfway along a segment of 10 into a
    // right angle, the distance of 5 shrinks to 3.5.
    point = Lerp(point, corner, kCornerCut * PathTurnAtKey(list, key).turn);
    const GroundDirection away(corner, point);
    const float distance = std::min(away.length, maximumDistance);
    // Only x and z are written; the height of out stays with the caller.
    for (int c : {0, 2}) out[c] = corner[c] + away.value[c] * distance;
    return distance;
}

void RotateMotionAfter(HorizontalKeyList& list, TurnKeyList& turnList, int time, float angle) {
    if (list.records.empty()) return;
    const Matrix turn = EulerToMatrixReversed(angle, 0, 0);
    const int centreKey = list.track->FindKeyAtOrBeforeTime(time);
    // A copy, so that the centre holds still while the records are edited.
    const Point centre = list.records[centreKey].position;
    for (std::size_t i = centreKey + 1; i < list.records.size(); ++i) {
        Point& position = list.records.Edit(i).position;
        // Moving the centre to the origin and back makes the turn go about that key and not about
        // the origin of the scene.
        position -= centre;
        position = AffineTransformPoint(position, turn);
        position += centre;
    }
    // The turn is multiplied on the left, so it acts in the world after the key's own rotation. A
    // key exactly at the time keeps its rotation.
    for (std::size_t i = 0; i < turnList.records.size(); ++i)
        if (turnList.track->keys[i].time > time)
            turnList.records.Edit(i).rotation = MatrixMultiplyQuat(turn, turnList.records[i].rotation);
    turnList.EnforceQuatContinuity();
}

}  // namespace kavel
