/*
 * Reads and edits a path that holds one sample per frame. The readers go by the index of a sample,
 * not by the time stored in it: FindPlace turns a time into two neighbours and a fraction, and
 * position, velocity, rotation and heading are built on that. StoreFlowSample writes only position
 * and rotation; times and a common hemisphere come from the stamping and aligning passes, which go
 * through the samples in rising order because each one is worked out from the one before.
 */
#include "kavel/engine/posture/flow_path.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/ground_geometry.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

struct Place {
    const FlowPathSample& first;
    const FlowPathSample& second;
    float fraction;
};

// The path must have samples. With 100 ticks in a frame, time 250 is frame 2.5: samples 2 and 3,
// half way. From the last sample on, both ends are that sample and the fraction is 0.
Place FindPlace(const SkeletonRecord& record, int time) {
    const int last = int(record.flowPath.size()) - 1;
    const float frame = std::clamp(float(time) / KavGetTicksPerFrame(), 0.0f, float(last));
    const int i = int(frame);
    return {record.flowPath[i], record.flowPath[std::min(i + 1, last)], frame - i};
}

}  // namespace

void GetFlowPathPosition(float out[4], const SkeletonRecord& record, int time) {
    std::copy_n(Point().value, 4, out);
    if (record.flowPath.empty()) return;
    const Place place = FindPlace(record, time);
    LerpVector3(place.fraction, place.first.position, place.second.position, out);
}

void GetFlowPathPositionXZ(float out[4], const SkeletonRecord& record, int time) {
    GetFlowPathPosition(out, record, time);
    out[1] = 0;
}

void GetFlowPathVelocity(float out[4], const SkeletonRecord& record, int time) {
    float before[4];
    // The earlier time stops at 0, so the result is zero at time 0 and covers less than a frame
    // just after it.
    GetFlowPathPosition(before, record, std::max(time - KavGetTicksPerFrame(), 0));
    GetFlowPathPosition(out, record, time);
    VecSubtract(out, before, out);
}

void GetFlowPathRotation(const SkeletonRecord& record, int time, float out[4]) {
    if (record.flowPath.empty()) return;
    const Place place = FindPlace(record, time);
    QuatSlerp(place.first.rotation, place.second.rotation, out, place.fraction);
}

bool IsFlowPathNearlyStill(SkeletonRecord& record, int time) {
    constexpr int kFrames = 20;
    constexpr float kShareOfLeg = 0.05f;
    const int span = kFrames * KavGetTicksPerFrame();
    if (time < span) return false;
    float before[4], now[4];
    // Only both ends of the span are compared, without height. For legs 90 long the limit is 4.5.
    GetFlowPathPositionXZ(before, record, time - span);
    GetFlowPathPositionXZ(now, record, time);
    return VecDistance(before, now) < kShareOfLeg * ComputeLegLengths(record);
}

float GetHeadingChange(const float a[4], const float b[4]) {
    Matrix from, to;
    QuatToMatrix(b, from);
    QuatToMatrix(a, to);
    return SignedAngleAboutUp(from.value, to.value);
}

float GetFlowPathHeadingChange(const SkeletonRecord& record, int from, int to) {
    Rotation first, second;
    GetFlowPathRotation(record, from, first);
    GetFlowPathRotation(record, to, second);
    return GetHeadingChange(second, first);
}

void StoreFlowSample(SkeletonRecord& record, int frame, const float position[3], const float rotation[4]) {
    if (frame < 0) return;
    // Growing by more than one frame leaves default samples in between. Below, VecCopy takes its
    // source first, but QuatCopy its target.
    if (frame >= int(record.flowPath.size())) record.flowPath.resize(frame + 1);
    FlowPathSample& sample = record.flowPath[frame];
    VecCopy(position, sample.position);
    QuatCopy(sample.rotation, rotation);
}

void AlignFlowSampleRotations(SkeletonRecord& record) {
    for (std::size_t i = 1; i < record.flowPath.size(); ++i)
        QuatAlign(record.flowPath[i - 1].rotation, record.flowPath[i].rotation);
}

void StampFlowSampleTimes(SkeletonRecord& record) {
    if (record.flowPath.empty()) return;
    record.flowPath[0].time = 0;
    RestampFlowSampleTimesAfter(record, 0);
}

void RestampFlowSampleTimesAfter(SkeletonRecord& record, int index) {
    for (int i = std::max(index, 0) + 1; i < int(record.flowPath.size()); ++i)
        record.flowPath[i].time = record.flowPath[i - 1].time + KavGetTicksPerFrame();
}

void ShiftFlowPathSamples(SkeletonRecord& record, int time, const std::vector<Point>& offsets) {
    const int last = int(offsets.size()) - 1, frame = KavGetTicksPerFrame();
    for (int i = 0; i < int(record.flowPath.size()); ++i) {
        const int after = i * frame - time;
        if (after < 0) continue;
        // With 100 ticks in a frame and time 150, sample 2 lies 50 after it and gets half of
        // offset 0 and half of offset 1. The offsets must not be empty, since their last index
        // bounds both lookups.
        const int at = std::min(after / frame, last), next = std::min(at + 1, last);
        const float share = float(after % frame) / float(frame);
        for (int k = 0; k < 3; ++k)
            record.flowPath[i].position[k] += std::lerp(offsets[at][k], offsets[next][k], share);
    }
}

}  // namespace kavel
