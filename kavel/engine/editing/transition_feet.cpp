#include "kavel/engine/editing/transition_feet.h"

#include <algorithm>

#include "kavel/engine/gait/key_setting.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limb_pivots.h"
#include "kavel/engine/posture/limb_target.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/posture/transition_search.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

constexpr int kLegs[2] = {part::RightLeg, part::LeftLeg};
constexpr int kBall = 5;

struct Slide {
    float offset[3] = {0, 0, 0};
    float length = 0;
};

void GetFootOnGround(SkeletonRecord& record, int foot, float position[4]) {
    RunForwardKinematics(record, true);
    GetFootPivotPosition(record.legs[foot], 0, 0, 0, true, position);
    position[1] = 0;
}

Slide MeasureSlide(SkeletonRecord& record, int foot, int from, int to, const std::function<void(int)>& pose) {
    float before[4], after[4];
    pose(from);
    GetFootOnGround(record, foot, before);
    pose(to);
    GetFootOnGround(record, foot, after);
    Slide slide;
    VecSubtract(before, after, slide.offset);
    slide.length = float(VecLength(slide.offset));
    return slide;
}

// The last time up to which the foot keeps its place. It is known to do so before the given one.
int FindPlantEnd(SkeletonRecord& record, int foot, int from) {
    const float threshold = GetStandingFootThreshold(record);
    const int frame = KavGetTicksPerFrame();
    int first = 0, last = 0, end = from - frame;
    GetKeyRange(record, &first, &last);
    for (int t = from; t <= last; t += frame) {
        float before[2][4], now[2][4];
        GetFootPivotPositions(record, t - frame, before);
        GetFootPivotPositions(record, t, now);
        if (VecDistance(before[foot], now[foot]) >= threshold) break;
        end = t;
    }
    return end;
}

void PlantKey(SkeletonRecord& record, int foot, int time) {
    LimbRecord& leg = record.legs[foot];
    EvaluateLegsAndComHeight(record, time, 1);
    RunForwardKinematics(record, true);
    TakeEndOrientation(leg);
    LimbKeyRecord& pose = leg.current;
    pose.solePivot = kBall;
    pose.pivotDigit = pose.pivotLink = pose.digitPivot = 0;
    ComputeLimbPivotAtTime(record, leg, time);
    pose.ikBlend = 1;
    pose.ikSpace = 2;
    pose.ikJoinedPivot = 1;
    SetPartKeyAtTime(record, kLegs[foot], time, SetKeyOnly, GetPartAllLinkTracksMask(record, kLegs[foot]));
}

void ThinKeysBehind(LimbKeyList& keys, int key, int window) {
    constexpr int kFrames = 5;
    const int start = keys.track->keys[key].time;
    const int end = keys.track->FindKeyAtOrBeforeTime(start + window);
    for (int i = end - 1; i > key; --i)
        if (keys.track->keys[i].time - start < kFrames * KavGetTicksPerFrame()) keys.DeleteKey(i);
}

void HoldPlantedFeet(SkeletonRecord& record, const TransitionFeet& feet, int window) {
    for (int foot = 0; foot < 2; ++foot) {
        const int start = feet.plantStart[foot];
        if (start == -1) continue;
        const int end =
            FindPlantEnd(record, foot, feet.plantEnd[foot] == -1 ? feet.end : feet.plantEnd[foot]);
        LimbKeyList& keys = record.legs[foot].keys;
        const int first = keys.track->FindKeyAtOrBeforeTime(start),
                  last = keys.track->FindKeyAtOrBeforeTime(end);
        if (start >= end || first < 0 || last < 0) continue;
        for (int key = first; key <= last; ++key) PlantKey(record, foot, keys.track->keys[key].time);
        ThinKeysBehind(keys, last, window);
    }
}

}  // namespace

TransitionKind GetTransitionKind(int start, int end, int right, int left) {
    constexpr int kEarlyFrames = 3;
    const int early = start + kEarlyFrames * KavGetTicksPerFrame();
    if (right <= early && left <= early) return BothFeetPlant;
    if (right == end && left == end) return NoFootPlants;
    return right < left ? RightFootPlantsFirst : LeftFootPlantsFirst;
}

bool MeasureFootSlide(SkeletonRecord& record, const TransitionFeet& feet,
                      const std::function<void(int)>& pose, float offset[3]) {
    constexpr float kLargestInLegs = 2.5f;
    int from[2], to[2];
    for (int i = 0; i < 2; ++i) {
        from[i] = feet.plantStart[i] == -1 ? feet.end : feet.plantStart[i];
        to[i] = feet.plantEnd[i] == -1 ? feet.end : feet.plantEnd[i] - KavGetTicksPerFrame();
        to[i] = std::max(from[i], to[i]);
    }
    const int kind = feet.focus ? feet.focus : GetTransitionKind(feet.start, feet.end, from[0], from[1]);
    if (kind == NoFootPlants) return false;
    Slide slide;
    if (kind == BothFeetPlant) {
        const Slide left = MeasureSlide(record, 1, from[1], to[1], pose);
        const Slide right = MeasureSlide(record, 0, from[0], to[0], pose);
        slide = right.length < left.length ? right : left;
    } else {
        const int foot = kind == RightFootPlantsFirst ? 0 : 1;
        slide = MeasureSlide(record, foot, from[foot], to[foot], pose);
    }
    VecCopy(slide.offset, offset);
    return slide.length > 0 && slide.length <= kLargestInLegs * ComputeLegLengths(record);
}

void FixLegsAcrossClipTransitions(SkeletonRecord& record, const std::vector<TransitionFeet>& transitions,
                                  int window) {
    for (const TransitionFeet& feet : transitions) HoldPlantedFeet(record, feet, window);
    for (LimbRecord& leg : record.legs) {
        leg.keys.EnforceQuatContinuity();
        leg.keys.EnforceLinkQuatContinuity();
    }
}

}  // namespace kavel
