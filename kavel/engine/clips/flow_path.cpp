/*
 * Reads, writes and shifts a path that has one sample per frame, indexed by frame number. Queries
 * go through FindPlace, which turns ticks into two neighbouring samples and a fraction, and hold
 * the end samples outside the path. Storing sets position and rotation, while times are stamped in
 * a separate pass. FlowPathShifts carries a running offset forward and needs Finish to bring it to
 * the last frame.
 */
#include "kavel/engine/clips/flow_path.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/ground_geometry.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

struct Place {
    const FlowPathSample& first;
    const FlowPathSample& second;
    float fraction;
};

// The path must not be empty. At 160 ticks per frame, time 400 is frame 2.5 and gives samples 2
// and 3 with fraction 0.5; on the last frame both are the same sample. The references die when the
// path is resized.
Place FindPlace(const SkeletonRecord& record, int time) {
    const int last = int(record.flowPath.size()) - 1;
    const float frame = std::clamp(float(time) / GetTicksPerFrame(), 0.0f, float(last));
    const int i = int(frame);
    return {record.flowPath[i], record.flowPath[std::min(i + 1, last)], frame - i};
}

}  // namespace

Point GetFlowPathPosition(const SkeletonRecord& record, int time) {
    Point out;
    if (record.flowPath.empty()) return out;
    const Place place = FindPlace(record, time);
    out = Lerp(place.first.position, place.second.position, place.fraction);
    return out;
}

Point GetFlowPathPositionXZ(const SkeletonRecord& record, int time) {
    Point out = GetFlowPathPosition(record, time);
    out.y = 0;
    return out;
}

// The way covered in the last frame, not per second. It is zero at time 0, where both positions
// coincide.
Point GetFlowPathVelocity(const SkeletonRecord& record, int time) {
    const Point before = GetFlowPathPosition(record, std::max(time - GetTicksPerFrame(), 0));
    Point out = GetFlowPathPosition(record, time);
    out -= before;
    return out;
}

void GetFlowPathRotation(const SkeletonRecord& record, int time, Rotation& out) {
    // An empty path leaves the caller's rotation as it was.
    if (record.flowPath.empty()) return;
    const Place place = FindPlace(record, time);
    out = Slerp(place.first.rotation, place.second.rotation, place.fraction);
}

// Compares the two ends of the last 20 frames, so a path that leaves and returns counts as still.
// Earlier than frame 20 the answer is false.
bool IsFlowPathNearlyStill(SkeletonRecord& record, int time) {
    constexpr int kFrames = 20;
    constexpr float kShareOfLeg = 0.05f;
    const int span = kFrames * GetTicksPerFrame();
    if (time < span) return false;
    const Point before = GetFlowPathPositionXZ(record, time - span);
    const Point now = GetFlowPathPositionXZ(record, time);
    return Distance(before, now) < kShareOfLeg * ComputeLegLengths(record);
}

// The angle runs from b to a, which is why GetFlowPathHeadingChange passes its later rotation
// first.
float GetHeadingChange(const Rotation& a, const Rotation& b) {
    const Matrix from = QuatToMatrix(b);
    const Matrix to = QuatToMatrix(a);
    return SignedAngleAboutUp(from.x, to.x);
}

float GetFlowPathHeadingChange(const SkeletonRecord& record, int from, int to) {
    Rotation first, second;
    GetFlowPathRotation(record, from, first);
    GetFlowPathRotation(record, to, second);
    return GetHeadingChange(second, first);
}

void StoreFlowSample(SkeletonRecord& record, int frame, const Vec& position, const Rotation& rotation) {
    if (frame < 0) return;
    // Frames skipped by the resize hold default samples until they are stored themselves.
    if (frame >= int(record.flowPath.size())) record.flowPath.resize(frame + 1);
    FlowPathSample& sample = record.flowPath[frame];
    sample.position = position;
    sample.rotation = rotation;
}

void AlignFlowSampleRotations(SkeletonRecord& record) {
    // Goes forward, as each rotation is aligned to a predecessor that has already been aligned.
    for (std::size_t i = 1; i < record.flowPath.size(); ++i)
        record.flowPath[i].rotation = Aligned(record.flowPath[i].rotation, record.flowPath[i - 1].rotation);
}

void StampFlowSampleTimes(SkeletonRecord& record) {
    if (record.flowPath.empty()) return;
    record.flowPath[0].time = 0;
    RestampFlowSampleTimesAfter(record, 0);
}

// The sample at the index keeps its time and is the base for those after it. A negative index
// counts as 0.
void RestampFlowSampleTimesAfter(SkeletonRecord& record, int index) {
    for (int i = std::max(index, 0) + 1; i < int(record.flowPath.size()); ++i)
        record.flowPath[i].time = record.flowPath[i - 1].time + GetTicksPerFrame();
}

// Adds the total of earlier shifts to frames not yet reached, each once; count is exclusive.
void FlowPathShifts::ReachFrame(int count) {
    for (; reached < count; ++reached)
        for (int k = 0; k < 3; ++k) record.flowPath[reached].position[k] += way[k];
}

void FlowPathShifts::Reach(int time) {
    // At 160 ticks per frame, time 400 gives 2 + 2 = 4, so frames 0 to 3 are reached, including
    // both neighbours of the time.
    ReachFrame(std::min(time / GetTicksPerFrame() + 2, int(record.flowPath.size())));
}

void FlowPathShifts::Finish() {
    ReachFrame(int(record.flowPath.size()));
}

void FlowPathShifts::Shift(int time, const std::vector<Point>& offsets, double apart) {
    const int last = int(offsets.size()) - 1, frame = GetTicksPerFrame();
    // Earlier shifts must arrive before this one is added to the running total, or these frames
    // would receive its last offset twice.
    Reach(time + int(last * apart));
    // Starts at the first frame at or after the time, rounding up. Frames beyond the last offset
    // keep that offset in full.
    for (int i = (std::max(time, 0) + frame - 1) / frame; i < reached; ++i) {
        const double after = std::min((i * frame - time) / apart, double(last));
        const int at = int(after), next = std::min(at + 1, last);
        const float share = float(after - at);
        for (int k = 0; k < 3; ++k)
            record.flowPath[i].position[k] += std::lerp(offsets[at][k], offsets[next][k], share);
    }
    way += offsets.back();
}

}  // namespace kavel
