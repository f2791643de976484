/*
 * Reduces the way a figure covers to a few points on the ground and bends that path while keeping
 * the detail of the motion. BuildClipPathFromSamples picks the points, ComputeFlowSampleOffsets
 * stores each flow sample relative to a path, and RedirectClipPath makes the copy that may be
 * bent. RebuildFlowSamplesFromPath then lays the samples along that copy, so their offsets must
 * exist before it runs. As time goes on, AdvanceRedirectedPath turns what is left of the copy.
 * Sample i stands for frame i throughout.
 */
#include "kavel/engine/posture/redirected_path.h"

#include <algorithm>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/posture/flow_path.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/ground_geometry.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

constexpr float kUp[3] = {0, 1, 0};

int Count(const HorizontalKeyList& path) {
    return int(path.records.size());
}

const float* PositionOf(const HorizontalKeyList& path, int i) {
    return path.records[i].position;
}

// Track and records run in parallel: the new key's index is the count before the record is added,
// so the insertion has to come first. The height is not taken over.
void AppendPoint(HorizontalKeyList& path, const float position[3], int time) {
    HorizontalKeyRecord point;
    point.position[0] = position[0];
    point.position[2] = position[2];
    path.track->InsertKey(Count(path), time);
    path.records.push_back(point);
}

// On the ground, of length 1 unless both lie in one place.
void GroundDirection(float out[4], const HorizontalKeyList& path, int from, int to) {
    VecSubtract(PositionOf(path, to), PositionOf(path, from), out);
    out[1] = 0;
    out[3] = 1;
    VecNormalize(out);
}

float GroundDistance(const float a[3], const float b[3]) {
    return std::hypot(a[0] - b[0], a[2] - b[2]);
}

}  // namespace

void BuildClipPathFromSamples(SkeletonRecord& record) {
    constexpr float kStepInLegs = 0.2f;
    HorizontalKeyList& path = record.clipPath;
    path.Clear();
    if (record.flowPath.empty()) return;
    const float step = kStepInLegs * ComputeLegLengths(record);
    const int last = int(record.flowPath.size()) - 1;
    const float* kept = record.flowPath[0].position;
    AppendPoint(path, kept, 0);
    for (int i = 1; i <= last; ++i) {
        const float* position = record.flowPath[i].position;
        // Distance counts from the last point kept, not from the last sample. With a step of 20,
        // samples at 0, 15, 25, 40 and 50 along a line leave 0, 25 and 50.
        if (GroundDistance(position, kept) <= step) continue;
        AppendPoint(path, position, i * KavGetTicksPerFrame());
        kept = position;
    }
    if (Count(path) > 1) {
        // The last point moves to where the samples end, so that the path covers the whole way.
        // Its time stays that of the sample it was made from.
        float* end = path.records.Edit(path.records.size() - 1).position;
        end[0] = record.flowPath[last].position[0];
        end[2] = record.flowPath[last].position[2];
        return;
    }
    // Who stands has a direction all the same.
    Matrix heading;
    QuatToMatrix(record.flowPath[last].rotation, heading);
    float ahead[3] = {heading[0], 0, heading[2]};
    VecNormalize(ahead);
    VecScale(step / 2, ahead);
    VecAdd(ahead, kept, ahead);
    // With a single sample last is 0, and the key would fall on the time of the first point; one
    // frame is the least distance between them.
    AppendPoint(path, ahead, std::max(last, 1) * KavGetTicksPerFrame());
}

// RebuildFlowSamplesFromPath does the reverse with the factors in the same order. The offset is a
// difference of places, so it is turned with w at 0, and w is set to 1 only for storage.
void ComputeFlowSampleOffsets(SkeletonRecord& record, const HorizontalKeyList& path) {
    for (int i = 0; i < int(record.flowPath.size()); ++i) {
        FlowPathSample& sample = record.flowPath[i];
        const int time = i * KavGetTicksPerFrame();
        float position[4] = {0, 0, 0, 1}, inverse[4];
        GetHorizontalPositionAtTime(position, path, time);
        Matrix frame;
        Rotation rotation;
        GetPathFrameAtTime(path, time, frame, rotation);
        QuatInverse(rotation, inverse);
        QuatMultiply(sample.rotation, inverse, sample.relativeRotation);
        MatrixInvertRigid(frame, frame);
        VecSubtract(sample.position, position, position);
        position[3] = 0;
        MatrixTransformVec4(frame, position, sample.localOffset);
        sample.localOffset[3] = 1;
    }
}

void RedirectClipPath(SkeletonRecord& record) {
    record.redirectedPath.Assign(record.clipPath);
    InitializeRedirectedPath(record, record.flowStartPosition);
}

// Starts again from the clip path, so earlier bends are lost. A first clip point (10, 0, 0) and a
// start (13, 0, 5) give the offset (3, 0, 5), and the point (20, 0, 0) goes to (23, 0, 5).
void InitializeRedirectedPath(SkeletonRecord& record, const float start[3]) {
    if (record.clipPath.records.empty()) return;
    const int count = std::min(Count(record.clipPath), Count(record.redirectedPath));
    float offset[3];
    VecSubtract(start, PositionOf(record.clipPath, 0), offset);
    for (int i = 0; i < count; ++i)
        VecAdd(PositionOf(record.clipPath, i), offset, record.redirectedPath.records.Edit(i).position);
}

void RebuildFlowSamplesFromPath(SkeletonRecord& record) {
    if (record.redirectedPath.records.empty()) return;
    for (int i = 0; i < int(record.flowPath.size()); ++i) {
        FlowPathSample& sample = record.flowPath[i];
        const int time = i * KavGetTicksPerFrame();
        float position[4] = {0, 0, 0, 1};
        GetHorizontalPositionAtTime(position, record.redirectedPath, time);
        Matrix frame;
        Rotation rotation;
        GetPathFrameAtTime(record.redirectedPath, time, frame, rotation);
        QuatAlign(sample.relativeRotation, rotation);
        QuatMultiply(sample.relativeRotation, rotation, sample.rotation);
        float offset[4] = {sample.localOffset[0], sample.localOffset[1], sample.localOffset[2], 0};
        MatrixTransformVec4(frame, offset, offset);
        VecAdd(position, offset, sample.position);
    }
    AlignFlowSampleRotations(record);
}

void GetPathDirectionAtTime(float out[4], const HorizontalKeyList& path, int time) {
    const int last = Count(path) - 2;  // segment
    // With fewer than two points nothing is written, so a caller has to fill out with a default
    // first.
    if (last < 0) return;
    const int key = std::max(path.track->FindKeyAtOrBeforeTime(time), 0);
    const int first = std::min(key, last), second = std::min(key + 1, last);
    GroundDirection(out, path, first, first + 1);
    const int from = path.track->keys[first].time, to = path.track->keys[second].time;
    // On the last segment first and second are the same, and its direction holds to the end.
    if (to <= from) return;
    float next[4];
    GroundDirection(next, path, second, second + 1);
    // The direction swings towards that of the next segment, so it doesn't jump at the key.
    // Halfway between (1, 0, 0) and (0, 0, 1) it is (0.5, 0, 0.5), which is shorter than 1;
    // normalize it where length matters.
    LerpVector3(float(time - from) / (to - from), out, next, out);
}

void GetPathFrameAtTime(const HorizontalKeyList& path, int time, float matrix[16], float rotation[4]) {
    float direction[4] = {0, 0, 0, 1};
    GetPathDirectionAtTime(direction, path, time);
    VecNormalize(direction);
    MatrixIdentity(matrix);
    // Without a direction the identity stays, which is also the frame of a path along +x.
    if (VecLength(direction) > 0) {
        VecCopy(direction, matrix);
        VecCopy(kUp, matrix + 4);
        VecCross(direction, kUp, matrix + 8);
    }
    MatrixToQuat(matrix, rotation);
}

void GetRedirectedPathDirection(float out[4], const SkeletonRecord& record, int time) {
    GetPathDirectionAtTime(out, record.redirectedPath, time);
}

void GetRedirectedPathEndDirection(float out[4], const SkeletonRecord& record) {
    const HorizontalKeyList& path = record.redirectedPath;
    if (Count(path) < 2) return;
    // Spans the last two segments, so that a short final one doesn't decide alone: of five points
    // it takes 2 to 4, of two points 0 to 1.
    const int from = std::max(Count(path) - 3, 0);
    GroundDirection(out, path, from, std::min(from + 2, Count(path) - 1));
}

float GetAngleToPathEnd(const SkeletonRecord& record, int time) {
    float end[4] = {1, 0, 0, 1}, now[4] = {1, 0, 0, 1};
    GetRedirectedPathEndDirection(end, record);
    GetRedirectedPathDirection(now, record, time);
    return SignedAngleAboutUp(end, now);
}

void GetDesiredPathDirection(float out[4], const SkeletonRecord& record, int time) {
    constexpr float kRightAngle = 1.5707964f;
    const int key = record.clipPath.records.empty() ? 0 : record.clipPath.track->FindKeyAtOrBeforeTime(time);
    // Turns are sought on the clip path, which keeps its shape while the redirected one is bent,
    // up to two keys either side of the current one.
    for (int i = key - 2; i <= key + 2; ++i)
        if (IsHorizontalPathTurnAtKey(record.clipPath, i, kRightAngle))
            return GetRedirectedPathEndDirection(out, record);
    GetRedirectedPathDirection(out, record, time);
}

void StoreDesiredProperties(SkeletonRecord& record, int time, const DesiredProperties& desired) {
    DesiredMotion& motion = record.desiredMotion;
    if (desired.useTarget) {
        VecSubtract(desired.target, desired.position, motion.desiredVector);
    } else {
        VecCopy(desired.velocity, motion.desiredVector);
    }
    float direction[4] = {1, 0, 0, 1};
    GetDesiredPathDirection(direction, record, time);
    // The turn is measured from desiredVector, so that has to be filled before this.
    motion.desiredTurn = SignedAngleAboutUp(motion.desiredVector, direction);
    motion.speedFactor = desired.speedFactor;
    motion.intParameter = desired.intParameter;
    motion.stopDistance = desired.distanceToTarget;
    motion.stopRequest = desired.stopAtTarget || desired.speedFactor == 0 ? 1.0f : 0.0f;
}

float RealignRedirectedPath(SkeletonRecord& record, int time) {
    HorizontalKeyList& path = record.redirectedPath;
    const HorizontalKeyList& clips = record.clipPath;
    const int last = std::min(Count(path), Count(clips)) - 1;
    // This is the point that ends the segment under way; it and those before it stay put. A time
    // between points 2 and 3 gives key 3, compares the segment from 2 to 3, and moves the points
    // from 4 on. In the first frame key is 0.
    const int key =
        time <= KavGetTicksPerFrame() || last < 0 ? 0 : path.track->FindKeyAtOrBeforeTime(time) + 1;
    if (key + 1 > last) return 0;
    const int before = std::max(key - 1, 0);
    float steered[4], planned[4];
    GroundDirection(steered, path, before, before + 1);
    GroundDirection(planned, clips, before, before + 1);
    const float angle = SignedAngleAboutUp(steered, planned);
    Matrix turn;
    EulerToMatrix(angle, 0, 0, turn);
    for (int i = key + 1; i <= last; ++i) {
        float way[4];
        // The way is taken from the clip path and not from the bent one, so that turns don't pile
        // up over repeated calls.
        VecSubtract(PositionOf(clips, i), PositionOf(clips, key), way);
        way[3] = 0;
        MatrixTransformVec4(turn, way, way);
        VecAdd(PositionOf(path, key), way, path.records.Edit(i).position);
    }
    RebuildFlowSamplesFromPath(record);
    return angle;
}

void AdvanceRedirectedPath(float velocity[4], SkeletonRecord& record, int time) {
    // Realigning rewrites the flow samples, so it comes before the flow path is asked for its
    // velocity.
    RealignRedirectedPath(record, time);
    GetFlowPathVelocity(velocity, record, time);
}

}  // namespace kavel
