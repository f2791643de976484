/*
 * Lets a recorded flow follow a path that is bent while it plays. A thin row of ground points is
 * drawn from the flow samples, and each sample is stored by its place and turn against that path.
 * The redirected path starts as a shifted copy; later the points ahead are turned, and the samples
 * are rebuilt from it with the stored offsets. So the offsets have to be computed before the first
 * rebuild. There is one sample for each frame, and its index times the ticks per frame is its time
 * on both paths.
 */
#include "kavel/engine/clips/redirected_path.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/clips/flow_path.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/ground_geometry.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

constexpr Vec kUp = {0, 1, 0};

// Signed, so that the last index of an empty path is -1 and the comparisons below hold.
int Count(const HorizontalKeyList& path) {
    return int(path.records.size());
}

const Point& PositionOf(const HorizontalKeyList& path, int i) {
    return path.records[i].position;
}

// Keys and records run side by side under one index, so the key is inserted while the count is
// still the old one. The height isn't taken over.
void AppendPoint(HorizontalKeyList& path, const Vec& position, int time) {
    HorizontalKeyRecord point;
    point.position.x = position.x;
    point.position.z = position.z;
    path.track->InsertKey(Count(path), time);
    path.records.push_back(point);
}

// On the ground, of length 1 unless both lie in one place.
Point GroundDirection(const HorizontalKeyList& path, int from, int to) {
    Point out = PositionOf(path, to) - PositionOf(path, from);
    out.y = 0;
    out.w = 1;
    out = Unit(out);
    return out;
}

// The ground rises and falls evenly from point to point.
float GetGroundHeight(const HorizontalKeyList& path, int time) {
    // The path needs at least one point. Before the first and behind the last the height stays
    // that of the end point. With heights 0 at time 0 and 10 at time 800, time 200 gives 2.5.
    const int last = Count(path) - 1;
    const int key = std::clamp(path.track->FindKeyAtOrBeforeTime(time), 0, last);
    const int next = std::min(key + 1, last);
    const int from = path.track->keys[key].time, to = path.track->keys[next].time;
    const float share = to > from ? std::clamp(float(time - from) / float(to - from), 0.0f, 1.0f) : 0;
    return std::lerp(PositionOf(path, key).y, PositionOf(path, next).y, share);
}

float GroundDistance(const Vec& a, const Vec& b) {
    return std::hypot(a.x - b.x, a.z - b.z);
}

}  // namespace

void BuildClipPathFromSamples(SkeletonRecord& record) {
    constexpr float kStepInLegs = 0.2f;
    HorizontalKeyList& path = record.clipPath;
    path.Clear();
    if (record.flowPath.empty()) return;
    const float step = kStepInLegs * ComputeLegLengths(record);
    const int last = int(record.flowPath.size()) - 1;
    Vec kept = record.flowPath[0].position;
    AppendPoint(path, kept, 0);
    for (int i = 1; i <= last; ++i) {
        const Vec position = record.flowPath[i].position;
        // Measured from the last point kept, not from the sample before, so that a slow walk adds
        // up to a step as well. Legs of 90 give a step of 18.
        if (GroundDistance(position, kept) <= step) continue;
        AppendPoint(path, position, i * GetTicksPerFrame());
        kept = position;
    }
    // The rest of the way, shorter than a step, gets no point of its own; the last point is moved
    // to where the flow ends. A lone first point has to stay, and is handled below.
    if (Count(path) > 1) {
        Point& end = path.records.Edit(path.records.size() - 1).position;
        end.x = record.flowPath[last].position.x;
        end.z = record.flowPath[last].position.z;
        return;
    }
    // Who stands has a direction all the same.
    const Matrix heading = QuatToMatrix(record.flowPath[last].rotation);
    // The second point lies half a step along the x axis of the body, flattened to the ground.
    Vec ahead = {heading.x.x, 0, heading.x.z};
    ahead = Unit(ahead);
    ahead *= step / 2;
    ahead += kept;
    // At least one frame later: with a single sample both points would otherwise have time 0.
    AppendPoint(path, ahead, std::max(last, 1) * GetTicksPerFrame());
}

// The inverse of RebuildFlowSamplesFromPath: rebuilt from the same path, a sample gets back its
// turn and its place on the ground. Call it again whenever the samples or the path they are
// measured against change.
void ComputeFlowSampleOffsets(SkeletonRecord& record, const HorizontalKeyList& path) {
    for (int i = 0; i < int(record.flowPath.size()); ++i) {
        FlowPathSample& sample = record.flowPath[i];
        const int time = i * GetTicksPerFrame();
        Point position = {0, 0, 0, 1};
        position = GetHorizontalPositionAtTime(path, time);
        Matrix frame;
        Rotation rotation;
        GetPathFrameAtTime(path, time, frame, rotation);
        const Rotation inverse = Inverse(rotation);
        sample.relativeRotation = sample.rotation * inverse;
        frame = InverseRigid(frame);
        position = sample.position - position;
        // A way between two places, not a place: with w at 0 only the turn of the frame acts on
        // it.
        position.w = 0;
        sample.localOffset = frame * position;
        sample.localOffset.w = 1;
    }
}

// Moves points, but doesn't add any: the redirected path must have its points and times already.
// The samples aren't rebuilt here.
void InitializeRedirectedPath(SkeletonRecord& record, const Vec& start) {
    if (record.clipPath.records.empty()) return;
    const int count = std::min(Count(record.clipPath), Count(record.redirectedPath));
    const Vec offset = start - PositionOf(record.clipPath, 0);
    for (int i = 0; i < count; ++i)
        record.redirectedPath.records.Edit(i).position = PositionOf(record.clipPath, i) + offset;
}

void RebuildFlowSamplesFromPath(SkeletonRecord& record) {
    if (record.redirectedPath.records.empty()) return;
    for (int i = 0; i < int(record.flowPath.size()); ++i) {
        FlowPathSample& sample = record.flowPath[i];
        const int time = i * GetTicksPerFrame();
        Point position = {0, 0, 0, 1};
        position = GetHorizontalPositionAtTime(record.redirectedPath, time);
        position.y = GetGroundHeight(record.redirectedPath, time);
        Matrix frame;
        Rotation rotation;
        GetPathFrameAtTime(record.redirectedPath, time, frame, rotation);
        // A quaternion and its negative are the same turn. The path's is brought to the side of
        // the stored one before they are multiplied, and the row of samples is aligned at the end,
        // so that blending between frames takes the short way.
        rotation = Aligned(rotation, sample.relativeRotation);
        sample.rotation = sample.relativeRotation * rotation;
        Point offset = {sample.localOffset.x, sample.localOffset.y, sample.localOffset.z, 0};
        // A sample with offset z = 3 beside a path along x lies 3 towards z. Once the path runs
        // along z, the frame's z axis is -x, and the sample lies 3 towards -x: still on the same
        // side.
        offset = frame * offset;
        sample.position = position + offset;
    }
    AlignFlowSampleRotations(record);
}

// At a point the direction is that of the segment beginning there, and it goes over evenly into
// that of the next one. Halfway from x to z it is (0.5, 0, 0.5), so it may be shorter than 1. The
// last segment keeps its direction, and with fewer than two points out stays as it was.
void GetPathDirectionAtTime(Point& out, const HorizontalKeyList& path, int time) {
    const int last = Count(path) - 2;  // segment
    if (last < 0) return;
    const int key = std::max(path.track->FindKeyAtOrBeforeTime(time), 0);
    const int first = std::min(key, last), second = std::min(key + 1, last);
    out = GroundDirection(path, first, first + 1);
    const int from = path.track->keys[first].time, to = path.track->keys[second].time;
    if (to <= from) return;
    const Point next = GroundDirection(path, second, second + 1);
    out = Lerp(out, next, float(time - from) / (to - from));
}

// The x axis runs along the path, y up and z to the side. Without a direction the matrix keeps its
// default, so that standing still gives a usable frame too.
void GetPathFrameAtTime(const HorizontalKeyList& path, int time, Matrix& matrix, Rotation& rotation) {
    Point direction = {0, 0, 0, 1};
    GetPathDirectionAtTime(direction, path, time);
    direction = Unit(direction);
    matrix = Matrix();
    if (Length(direction) > 0) {
        matrix.x = Vec(direction);
        matrix.y = kUp;
        matrix.z = Cross(direction, kUp);
    }
    rotation = MatrixToQuat(matrix);
}

void GetRedirectedPathDirection(Point& out, const SkeletonRecord& record, int time) {
    GetPathDirectionAtTime(out, record.redirectedPath, time);
}

void GetRedirectedPathEndDirection(Point& out, const SkeletonRecord& record) {
    const HorizontalKeyList& path = record.redirectedPath;
    if (Count(path) < 2) return;
    // Taken over the last two segments, which evens out a short last one: of five points from the
    // third to the fifth, of two from the first to the second.
    const int from = std::max(Count(path) - 3, 0);
    out = GroundDirection(path, from, std::min(from + 2, Count(path) - 1));
}

float GetAngleToPathEnd(const SkeletonRecord& record, int time) {
    // Both begin as the same direction, so a path with fewer than two points gives no angle.
    Point end = {1, 0, 0, 1}, now = {1, 0, 0, 1};
    GetRedirectedPathEndDirection(end, record);
    GetRedirectedPathDirection(now, record, time);
    return SignedAngleAboutUp(end, now);
}

void GetDesiredPathDirection(Point& out, const SkeletonRecord& record, int time) {
    constexpr float kRightAngle = 1.5707964f;
    const int key = record.clipPath.records.empty() ? 0 : record.clipPath.track->FindKeyAtOrBeforeTime(time);
    // Looks two keys back and two ahead. The turn is sought in the clip's path, which steering
    // doesn't bend, but the direction comes from the redirected one.
    for (int i = key - 2; i <= key + 2; ++i)
        if (IsHorizontalPathTurnAtKey(record.clipPath, i, kRightAngle))
            return GetRedirectedPathEndDirection(out, record);
    GetRedirectedPathDirection(out, record, time);
}

void StoreDesiredProperties(SkeletonRecord& record, int time, const DesiredProperties& desired) {
    DesiredMotion& motion = record.desiredMotion;
    if (desired.useTarget) {
        motion.desiredVector = desired.target - desired.position;
    } else {
        motion.desiredVector = desired.velocity;
    }
    Point direction = {1, 0, 0, 1};
    GetDesiredPathDirection(direction, record, time);
    // The angle lies between the wish and the direction in which the path would lead anyway. If
    // the path has no direction, the x axis stands in for it.
    motion.desiredTurn = SignedAngleAboutUp(motion.desiredVector, direction);
    motion.speedFactor = desired.speedFactor;
    motion.intParameter = desired.intParameter;
    motion.stopDistance = desired.distanceToTarget;
    // A speed factor of 0 asks for a stop as well, even without a target.
    motion.stopRequest = desired.stopAtTarget || desired.speedFactor == 0 ? 1.0f : 0.0f;
}

// Points up to the next key stay, so that the segment under way isn't bent. With keys at 0, 200,
// 400, 600 and 800 and time 300, those up to 400 stay and the two behind are laid anew. In the
// first frame only the first point stays. If nothing lies ahead, the angle is 0 and the samples
// aren't rebuilt.
float RealignRedirectedPath(SkeletonRecord& record, int time) {
    HorizontalKeyList& path = record.redirectedPath;
    const HorizontalKeyList& clips = record.clipPath;
    const int last = std::min(Count(path), Count(clips)) - 1;
    const int key = time <= GetTicksPerFrame() || last < 0 ? 0 : path.track->FindKeyAtOrBeforeTime(time) + 1;
    if (key + 1 > last) return 0;
    const int before = std::max(key - 1, 0);
    const Point steered = GroundDirection(path, before, before + 1);
    const Point planned = GroundDirection(clips, before, before + 1);
    // How far the segment under way has been steered from the clip's own. The rest of the path
    // gets the same turn, so it goes on without a new bend.
    const float angle = SignedAngleAboutUp(steered, planned);
    const Matrix turn = EulerToMatrix(angle, 0, 0);
    for (int i = key + 1; i <= last; ++i) {
        // Each point is laid from the key with the clip's own shape, not from its former place, so
        // repeated calls don't pile up errors.
        Point way = PositionOf(clips, i) - PositionOf(clips, key);
        way.w = 0;
        way = turn * way;
        path.records.Edit(i).position = PositionOf(path, key) + way;
    }
    RebuildFlowSamplesFromPath(record);
    return angle;
}

Point AdvanceRedirectedPath(SkeletonRecord& record, int time) {
    // Has to come first: the velocity is read from the samples that it rebuilds.
    RealignRedirectedPath(record, time);
    return GetFlowPathVelocity(record, time);
}

}  // namespace kavel
