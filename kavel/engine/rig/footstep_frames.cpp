#include "kavel/engine/rig/footstep_frames.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/interpolation.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/footprint_track.h"
#include "kavel/engine/rig/footstep_phases.h"

namespace kavel {

namespace {

Matrix FootstepFrame(const FootprintTrack& track, int footstep) {
    Matrix frame;
    if (track.makesMotion)  // on level ground, before it is laid onto the footsteps
        SetTurn(frame, EulerToMatrix(track.headings[footstep], 0, 0));
    else
        frame = GetFootstepMatrix(track, footstep);
    frame.origin = Vec(track.positions[footstep]);
    return frame;
}

// While one foot stands and the other one goes from a step to the next, the ground under the body goes evenly
// from the lower footstep before to the lower one after: on stairs it would rise within a few frames. Who
// comes flying, or flies off, lands on a bent knee where that foot is still lower. He doesn't squat down to
// the floor from which he jumps onto a box.
bool GetHeightDuringStep(const FootprintTrack& track, int standing, int time, float legLength,
                         float* height) {
    constexpr float kDeepest = 0.15f;         // in leg lengths
    constexpr int kFalling = 6 * kGaitFrame;  // a shorter flight leaves no time to come down
    const int swinging = 1 - standing;
    if (track.sideLists[standing].empty() || track.sideLists[swinging].empty()) return false;
    if (track.GetPhaseAt(standing, time) == InAir || track.GetPhaseAt(swinging, time) < InAir) return false;
    int from = 0, to = 0, previous = 0, next = 0;
    track.GetSurroundingSteps(swinging, time, &from, &to, &previous, &next);
    if (previous == next) return false;
    const int footstep = track.GetFootstepIndexAt(standing, time);
    const StepEntry& step = track.EntryOf(footstep);
    const float ground = track.positions[footstep].y;
    const int first = std::max(step.start, from), last = std::min(step.End(), to);
    const auto heightAt = [&](int edge) {
        const float part = float(edge - from) / float(to - from);
        const float swung = track.positions[previous].y * (1 - part) + track.positions[next].y * part;
        const float drawn = std::min(ground, swung), bent = std::max(drawn, ground - kDeepest * legLength);
        const int flight = std::min(edge - from, to - edge);
        return drawn + (bent - drawn) * std::min(float(flight) / kFalling, 1.0f);
    };
    const float before = heightAt(first), after = heightAt(last);
    *height = last > first ? before + (after - before) * float(time - first) / float(last - first) : before;
    return true;
}

// Before its first footstep and behind its last one a foot is beside the other one, which may stand a stair
// higher or lower.
void JoinOtherFoot(const FootprintTrack& track, int time, float (&heights)[2]) {
    constexpr int kShortest = 6 * kGaitFrame, kLongest = 12 * kGaitFrame;
    const auto join = [&](int side, int away, int other) {
        if (away <= 0 || other == 0) return;
        const float length = float(std::clamp(other, kShortest, kLongest));
        heights[side] += (heights[1 - side] - heights[side]) * std::min(float(away) / length, 1.0f);
    };
    const StepEntry first[] = {track.sideLists[0].front(), track.sideLists[1].front()};
    const StepEntry last[] = {track.sideLists[0].back(), track.sideLists[1].back()};
    const int late = first[0].start > first[1].start ? 0 : 1, early = last[0].End() < last[1].End() ? 0 : 1;
    join(late, first[late].start - time, first[late].start - first[1 - late].start);
    join(early, time - last[early].End(), last[1 - early].End() - last[early].End());
}

}  // namespace

void GetFootstepFrameAt(const FootprintTrack& track, int side, int time, Matrix& frame) {
    if (track.sideLists[side].empty()) return;
    if (track.GetPhaseAt(side, time) < InAir)
        frame = FootstepFrame(track, track.GetFootstepIndexAt(side, time));
    else
        InterpolateFootstepFrame(track, side, time, frame);
}

void InterpolateFootstepFrame(const FootprintTrack& track, int side, int time, Matrix& frame) {
    if (track.sideLists[side].empty()) return;
    int end = 0, start = 0, previous = 0, next = 0;
    track.GetSurroundingSteps(side, time, &end, &start, &previous, &next);
    if (previous == next) {
        frame = FootstepFrame(track, previous);
        return;
    }

    const float f = start - end >= 1 ? float(time - end) / float(start - end) : 0;
    const Matrix from = FootstepFrame(track, previous);
    const Matrix to = FootstepFrame(track, next);
    const Rotation a = MatrixToQuat(from);
    const Rotation b = MatrixToQuat(to);
    const Rotation rotation = SlerpAligned(a, b, f);
    frame = Matrix();
    SetTurn(frame, QuatToMatrix(rotation));

    int steps[4] = {previous, previous, next, next};
    track.GetStepQuad(side, time, &steps[0], &steps[1], &steps[2], &steps[3]);
    frame.origin = CatmullRomVector(track.positions[steps[0]], track.positions[steps[1]],
                                    track.positions[steps[2]], track.positions[steps[3]], f);
}

float GetLowerFootstepHeightAt(const FootprintTrack& track, int time, float legLength) {
    float height = 0;
    for (int side = 0; side < 2; ++side)
        if (GetHeightDuringStep(track, side, time, legLength, &height)) return height;
    float heights[2] = {};
    for (int side = 0; side < 2; ++side) {
        Matrix frame;
        GetFootstepFrameAt(track, side, time, frame);
        heights[side] = frame.origin.y;
    }
    for (int side = 0; side < 2; ++side)
        if (track.sideLists[side].empty()) return heights[1 - side];
    JoinOtherFoot(track, time, heights);
    return std::min(heights[0], heights[1]);
}

}  // namespace kavel
