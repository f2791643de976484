/*
 * Measures how far a foot is sunk as the negated smallest height of its sole points over a ground
 * function, so a positive depth lies below the ground and a negative one above it. Swinging and
 * standing feet both start from the depth under footsteps, which poses the body at the time it is
 * asked for and leaves it posed so. The check against stairs reads that same pose and therefore
 * has to come after it.
 */
#include "kavel/engine/gait/legs/foot_depth.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/gait/legs/stairs_under_swing.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/body_on_legs.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// The height of a footstep's plane, which a slope tilts, below or above a point.
float HeightOfFootstepAt(const FootprintTrack& track, int footstep, const Point& point) {
    // The division by up.y would blow up on a nearly upright plane, so below this limit the
    // footstep's own height counts. With up = (0.6, 0.8, 0), a point 0.4 further along x gets a
    // plane 0.6 * 0.4 / 0.8 = 0.3 lower.
    constexpr float kSteepest = 0.2f;
    const Vec up = GetFootstepMatrix(track, footstep).y;
    const Point& place = track.positions[footstep];
    if (up.y < kSteepest) return place.y;
    return place.y - (up.x * (point.x - place.x) + up.z * (point.z - place.z)) / up.y;
}

}  // namespace

float GetHeightOfFootOver(LimbRecord& leg, const std::function<float(const Point&)>& groundAt) {
    float lowest = INFINITY;
    const auto look = [&](int solePivot, int digit, bool onDigit) {
        const int links = onDigit ? leg.hand.digits[digit].linkCount : 0;
        const Point point = GetFootPivotPosition(leg, solePivot, digit, links, onDigit);
        lowest = std::min(lowest, point.y - groundAt(point));
    };
    for (int corner = 1; corner <= 6; ++corner) look(corner, 0, false);
    for (int digit = 0; digit < leg.hand.digitCount; ++digit) look(0, digit, true);
    return lowest;
}

float GetDepthUnderFootsteps(SkeletonRecord& record, int side, int time) {
    LimbRecord& leg = record.legs[side];
    const FootprintTrack& track = record.footsteps;
    const StepList& steps = track.sideLists[side];
    int start = 0, end = 0, previous = 0, next = 0;
    // A leg without footsteps borrows the steps of the other side here.
    track.GetSurroundingSteps(steps.empty() ? 1 - side : side, time, &start, &end, &previous, &next);
    const bool comesFromNowhere = !steps.empty() && time < steps.front().start;
    float first = 0;  // how high the foot is as the motion begins
    if (comesFromNowhere) {
        // This has to be measured before the body is posed at the asked time, as the second
        // evaluation replaces the pose.
        EvaluateBodyOnLegs(record, track.GetStartTime());
        first = GetHeightOfFootOver(leg, [](const Point&) { return 0.0f; });
    }
    EvaluateBodyOnLegs(record, time);
    const int other = std::max(track.GetFootstepIndexAt(1 - side, time), 0);
    if (comesFromNowhere) previous = other;
    if (!steps.empty() && time > steps.back().End()) next = other;
    return -GetHeightOfFootOver(leg, [&](const Point& point) {
        const float a = HeightOfFootstepAt(track, previous, point),
                    b = HeightOfFootstepAt(track, next, point);
        // Before the first footstep, a is the other foot's and 2 * a - b the stair as far below
        // it. With a = 0.2 and b = 0.4 that stair is at 0; a foot that begins at 0.05 raises the
        // ground to 0.05, one at -0.3 leaves it at 0.
        return std::min(comesFromNowhere ? std::max(2 * a - b, std::min(first, a)) : a, b);
    });
}

float GetDepthOfSwingingFoot(SkeletonRecord& record, int side, int time) {
    const StairsUnderSwing stairs(record, side, time);
    const float depth = GetDepthUnderFootsteps(record, side, time);
    // In the last moment before it stands it may touch the edge: from above that it would fall.
    constexpr int kLastMoment = 5 * kGaitFrame / 4;  // a frame of a film
    const bool comesDown = record.footsteps.GetPhaseAt(side, time + kLastMoment) < InAir;
    if (!stairs.Exist() || (comesDown && !stairs.LeadUp())) return depth;
    // Reads the pose that GetDepthUnderFootsteps left at this time.
    return -GetHeightOfFootOver(record.legs[side],
                                [&](const Point& point) { return stairs.HeightAt(point); });
}

float GetDepthOfStandingFoot(SkeletonRecord& record, int side, int time) {
    if (record.footsteps.sideLists[side].empty()) return 0;
    int start = 0, end = 0, previous = 0, next = 0;
    record.footsteps.GetSurroundingSteps(side, time, &start, &end, &previous, &next);
    const float lifted = GetDepthUnderFootsteps(record, side, record.footsteps.EntryOf(previous).End());
    const float landed = GetDepthUnderFootsteps(record, side, record.footsteps.EntryOf(next).start);
    // The zero keeps a foot that hovers at both moments from counting as a negative depth.
    return std::max({lifted, landed, 0.0f});
}

}  // namespace kavel
