/*
 * Finds the pair of times at which the legs of two clips are most alike over the length of a
 * transition. ComputeTransitionSearchWindow sets the ranges to try, and may shorten the length
 * that SearchTransitionPoints is then to be given. The search samples both clips into arrays of
 * leg ends and slides one over the other. Posing writes into the current pose of the records, so
 * what was evaluated there before is lost. The standing threshold and the ball positions of the
 * feet serve to tell when a foot keeps its place.
 */
#include "kavel/engine/clips/transition_search.h"

#include <algorithm>
#include <vector>

#include "kavel/engine/clips/whole_motion.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/keys/key_track.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_key_evaluation.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// Also the first bound of the search: a pair that costs this much or more is not taken.
constexpr float kNothingFound = 1e6f;

struct LegEnds {
    Vec end[2] = {};
};

// With other layers the legs depend on more than their own keys, so the whole motion is posed;
// otherwise evaluating the two legs is enough.
LegEnds EvaluateLegEnds(SkeletonRecord& record, int time) {
    LegEnds ends;
    if (HasOtherLayers(record)) {
        const SkeletonRecord& posed = PoseWholeMotion(record, time);
        for (int i = 0; i < 2; ++i) ends.end[i] = posed.legs[i].current.endPosition;
        return ends;
    }
    for (int i = 0; i < 2; ++i) {
        LimbRecord& leg = record.legs[i];
        EvaluateLimbAtTime(record, leg, time);
        LimbForwardKinematics(leg);
        ends.end[i] = leg.current.endPosition;
    }
    return ends;
}

// The ends of a clip's legs at each frame from a time on.
std::vector<LegEnds> SampleLegEnds(SkeletonRecord& record, const ClipTimes& times, int from, int to) {
    std::vector<LegEnds> samples;
    // Steps run in clip time and are mapped one by one, so a warped clip is sampled where it
    // really plays.
    for (int time = from; time < to; time += GetTicksPerFrame())
        samples.push_back(EvaluateLegEnds(record, times ? times(time) : time));
    return samples;
}

// The cost of one pair of places: the distances between matching leg ends, summed over the frames
// for each leg, of which the larger sum counts. Both pointers must have that many frames behind
// them.
float SumDifferences(const LegEnds* source, const LegEnds* destination, int frames, float threshold,
                     float bound) {
    float sums[2] = {0, 0};
    for (int frame = 0; frame < frames; ++frame) {
        bool isStill[2], moves[2];
        for (int leg = 0; leg < 2; ++leg) {
            const auto movesIn = [&](const LegEnds* clip) {
                // The first frame has none before it to compare with, so there both legs pass as
                // still and are counted.
                return frame > 0 && Distance(clip[frame].end[leg], clip[frame - 1].end[leg]) > threshold;
            };
            const bool inSource = movesIn(source), inDestination = movesIn(destination);
            // A leg that moves in just one of the clips is neither still nor moving here: it is
            // always counted, and doesn't cause the other to be skipped.
            isStill[leg] = !inSource && !inDestination;
            moves[leg] = inSource && inDestination;
        }
        for (int leg = 0; leg < 2; ++leg) {
            if ((isStill[0] || isStill[1]) && moves[leg]) continue;
            sums[leg] += float(Distance(source[frame].end[leg], destination[frame].end[leg]));
            // Sums never shrink, so this pair can't win any more. The partial sum is above the
            // bound, and the caller drops it.
            if (sums[leg] > bound) return sums[leg];
        }
    }
    return std::max(sums[0], sums[1]);
}

// Rounds up and gives at least one: with 160 ticks per frame, a length of 400 makes 3 frames and a
// length of 0 makes 1.
int FramesOf(int length) {
    const int frame = GetTicksPerFrame();
    return (std::max(length, 1) + frame - 1) / frame;
}

// Of a way for each frame, which is shorter where frames are.
float PerFrame(float shareOfLeg, SkeletonRecord& record) {
    return shareOfLeg * ComputeLegLengths(record) * GetTicksPerFrame() / kGaitFrame;
}

}  // namespace

// Looks at the last 40% of the source and the first 40% of the destination. With frames of 100
// ticks, a source from 0 to 1000, a destination from 0 to 2000 and a length of 600, the shares are
// 400 and 800. The length shrinks to 200, and the windows become 600 to 800 and 0 to 600.
TransitionWindow ComputeTransitionSearchWindow(int sourceStart, int sourceEnd, int destinationStart,
                                               int destinationEnd, int& length) {
    constexpr double kShare = 0.4;
    const int source = int(kShare * (sourceEnd - sourceStart));
    const int destination = int(kShare * (destinationEnd - destinationStart));
    if (source < length) length = source / 2;
    // Compares with the length that the source may already have shortened, so the result suits
    // both.
    if (destination < length) length = destination / 2;
    length = RoundToFrame(length);
    // The length is taken off the upper ends so that a transition starting there still fits into
    // the share.
    return {sourceEnd - RoundToFrame(source), sourceEnd - length, destinationStart,
            destinationStart + RoundToFrame(destination) - length};
}

// Each frame is posed once, however many places it is compared at.
float SearchTransitionPoints(SkeletonRecord& source, SkeletonRecord& destination,
                             const TransitionWindow& window, int length, const ClipTimes& sourceTimes,
                             const ClipTimes& destinationTimes, int& sourceTime, int& destinationTime) {
    float best = kNothingFound;
    // An empty window leaves before anything is posed, with both times as they were.
    if (window.sourceLow >= window.sourceHigh || window.destinationLow >= window.destinationHigh) return best;
    const int frame = GetTicksPerFrame(), frames = FramesOf(length), span = frames * frame;
    // Samples reach one transition beyond the window, since a comparison that starts at the last
    // place reads that many frames on.
    const auto a = SampleLegEnds(source, sourceTimes, window.sourceLow, window.sourceHigh + span);
    const auto b =
        SampleLegEnds(destination, destinationTimes, window.destinationLow, window.destinationHigh + span);
    const float threshold = PerFrame(0.25f, source);
    const int sourcePlaces = FramesOf(window.sourceHigh - window.sourceLow);
    const int destinationPlaces = FramesOf(window.destinationHigh - window.destinationLow);
    for (int i = 0; i < sourcePlaces; ++i) {
        for (int j = 0; j < destinationPlaces; ++j) {
            // The best cost so far is the bound, which cuts most of the work on poor pairs short.
            const float cost = SumDifferences(&a[i], &b[j], frames, threshold, best);
            // Equal costs don't replace the best, so the earliest source time wins, and for it the
            // earliest destination time.
            if (cost >= best) continue;
            best = cost;
            // Clip times are handed back, not the motion times that the maps made of them.
            sourceTime = window.sourceLow + i * frame;
            destinationTime = window.destinationLow + j * frame;
        }
    }
    return best;
}

// A leg that swings passes 0.15 of its length in many a frame without ever standing, most of all in a run.
float GetStandingFootThreshold(SkeletonRecord& record) {
    return PerFrame(0.03f, record);
}

void GetFootPivotPositions(SkeletonRecord& record, int time, Point positions[2]) {
    const bool hasLayers = HasOtherLayers(record);
    SkeletonRecord& posed = hasLayers ? PoseWholeMotion(record, time) : record;
    if (!hasLayers) EvaluateLegsAndComHeight(record, time);
    for (int i = 0; i < 2; ++i) {
        LimbRecord& leg = posed.legs[i];
        // Set after posing and before the pivot is computed, so that the ball is measured
        // whichever pivot the pose had. This changes the current pose only, not the keys.
        leg.current.solePivot = kBallPivot;
        leg.current.pivotDigit = leg.current.pivotLink = leg.current.digitPivot = 0;
        Vec offset;
        GetLimbPivotWorldPosition(posed, leg, positions[i], offset);
    }
}

}  // namespace kavel
