/*
 * Builds a profile of the ground under a foot in the air, along the level way from its previous
 * footstep to its next one. The constructor returns as soon as something rules stairs out, so
 * Exist has to be asked before the heights mean anything. Two treads are set up first, and a third
 * is put between them if the other foot's footstep fits.
 */
#include "kavel/engine/gait/legs/stairs_under_swing.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

StairsUnderSwing::StairsUnderSwing(const SkeletonRecord& record, int side, int time) {
    constexpr float kStair = 0.05f, kNarrowest = 0.22f;  // in leg lengths
    const FootprintTrack& track = record.footsteps;
    const StepList& steps = track.sideLists[side];
    if (steps.empty() || time < steps.front().start) return;
    int from = 0, to = 0, previous = 0, next = 0;
    track.GetSurroundingSteps(side, time, &from, &to, &previous, &next);
    const int other = track.sideLists[1 - side].empty() ? -1 : track.GetFootstepIndexAt(1 - side, time);
    // After its last footstep the foot has no next one of its own, so the other foot's footstep
    // gives the goal.
    const bool comesBeside = time > steps.back().End() && other >= 0;
    // Lifted over them in a moment, the knee would fold and stretch within two frames: it goes there
    // straight.
    constexpr int kMoment = 3 * kGaitFrame;
    if (!comesBeside && to - from <= kMoment) return;
    if (comesBeside) next = other;
    const LimbRecord& leg = record.legs[side];
    const Point& first = track.positions[previous];
    Point last = track.positions[next];
    if (comesBeside)  // not onto that foot: the edge lies square to its way
        last += GetFootstepMatrix(track, next).z * ((side == 0 ? 2 : -2) * record.pelvisDims[CentreToHip]);
    const Vec way = {last.x - first.x, 0, last.z - first.z};
    const float length = float(Length(way)), narrowest = kNarrowest * leg.totalLength;
    const auto isLevel = [&](int k) { return GetFootstepMatrix(track, k).y.y > 0.999f; };
    if (std::abs(last.y - first.y) < kStair * leg.totalLength || length < narrowest || !isLevel(previous) ||
        !isLevel(next))
        return;
    exists_ = true;
    stride_ = length;
    start_ = first;
    ahead_ = way * (1 / length);
    // The toes are farther from the ankle than the heel.
    const float heading = track.headings[previous];
    // A foot that points along the way moves the edges on by half its front length, one that
    // stands across it by nothing, and one that points back moves them nearer.
    const float middle =
        0.5f * leg.hand.size[FrontLength] * float(Dot(ahead_, Vec{std::cos(heading), 0, -std::sin(heading)}));
    heights_ = {first.y, last.y, last.y};
    // With two treads the second has no end, so the third height isn't reached.
    ends_ = {length / 2 + middle, INFINITY};
    if (other < 0 || !isLevel(other)) return;
    const Point& between = track.positions[other];
    const float place = float(Dot(between - first, ahead_));
    const auto [low, high] = std::minmax(first.y, last.y);
    // If the other footstep doesn't fit, the two treads from above remain.
    if (place < narrowest || place > length - narrowest || between.y < low || between.y > high) return;
    heights_[1] = between.y;
    // With a length of 1, the other foot at 0.4 and a middle of 0.05, the treads end at 0.25 and
    // 0.75.
    ends_ = {place / 2 + middle, (place + length) / 2 + middle};
}

}  // namespace kavel
