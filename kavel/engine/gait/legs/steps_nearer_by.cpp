#include "kavel/engine/gait/legs/steps_nearer_by.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/host_points.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// One end of a footstep, where the foot comes down or is lifted.
struct StepEnd {
    int time;
    int away;       // to the keys of the swing beside it: -1 or 1
    float reach;    // from the hip, in leg lengths
    float fastest;  // leg lengths in a thirtieth of a second, to or from the key beside it
};

// A foot that leaves rolls over its toes: that takes it farther, and away sooner.
StepEnd LandingOf(const StepEntry& step) {
    return {step.start, -1, 0.4f, 0.14f};
}
StepEnd LiftOffOf(const StepEntry& step) {
    return {step.End(), 1, 0.65f, 0.25f};
}

Matrix HipAt(SkeletonRecord& record, const LimbRecord& leg, int time) {
    EvaluateComTracks(record, time);
    return record.comMatrix * leg.baseInBody;
}

// How far the footstep is too far away, along the way of the body: less than 0 where it could be farther.
float GetExcess(SkeletonRecord& record, int side, const Point& footstep, const StepEnd& end,
                const Vec& ahead) {
    const LimbRecord& leg = record.legs[side];
    const LimbKeyList& keys = leg.keys;
    const auto wayTo = [&](const Point& point) { return float(end.away * Dot(point - footstep, ahead)); };
    const int key = keys.track->FindKeyAtOrBeforeTime(end.time), beside = key + end.away;
    // It was keyed to stand as far away as it did.
    const Point& ankle = keys.records[key].endPosition;
    const float reach = std::max(end.reach * leg.totalLength, std::hypot(ankle.y, ankle.z));
    const float excess = wayTo(HipAt(record, leg, end.time).origin) - reach;
    if (beside < 0 || beside >= int(keys.records.size()) || keys.records[beside].footstepPhase != InAir)
        return excess;
    const int swings = keys.track->keys[beside].time;
    const Point foot = HipAt(record, leg, swings) * keys.records[beside].endPosition;
    const float frames = float(std::abs(swings - end.time)) / kGaitFrame;
    return std::max(excess, wayTo(foot) - end.fastest * leg.totalLength * frames);
}

// From where a footstep lies to where it is within reach. One that would be too far away at its other end
// lies in the middle.
Vec FindWayNearer(SkeletonRecord& record, int side, const StepEntry& step, const StepEntry& former) {
    const LimbRecord& leg = record.legs[side];
    const Point footstep = record.footsteps.positions[step.step];
    Vec passed = HipAt(record, leg, step.End()).origin - HipAt(record, leg, step.start).origin;
    passed.y = 0;
    if (Length(passed) == 0) return {};
    const Vec ahead = Unit(passed);
    float back = GetExcess(record, side, footstep, LandingOf(step), ahead);
    float on = GetExcess(record, side, footstep, LiftOffOf(step), ahead);
    float& ofEndThatStayed = former.start == step.start ? back : on;
    ofEndThatStayed = std::min(ofEndThatStayed, 0.0f);  // it is as good as it was
    const float middle = (on - back) / 2;
    if (back > 0) return ahead * std::max(-back, std::min(middle, 0.0f));
    return ahead * std::min(std::max(on, 0.0f), std::max(middle, 0.0f));
}

void MoveFootstepWithKeys(SkeletonRecord& record, int side, const StepEntry& step, const Vec& way) {
    FootprintTrack& track = record.footsteps;
    track.positions[step.step] += way;
    track.matrices[step.step].SetTranslation(ToHostPoint(track.positions[step.step]));
    LimbKeyList& keys = record.legs[side].keys;
    for (size_t k = 0; k < keys.records.size(); ++k) {
        const int time = keys.track->keys[k].time;
        if (time < step.start || time > step.End() || !IsHeld(keys.records[k])) continue;
        LimbKeyRecord& key = keys.records.Edit(k);
        for (Point* point : {&key.firstPivot, &key.secondPivot, &key.ikTarget}) *point += way;
    }
}

}  // namespace

void StepNearerBy(SkeletonRecord& record, const FootprintTrack& former) {
    for (int side = 0; side < 2; ++side) {
        if (HasLimbIKObjectMatrix(record.legs[side])) continue;
        const StepList& formerSteps = former.sideLists[side];
        for (const StepEntry& step : record.footsteps.sideLists[side]) {
            const auto hasOneSameEnd = [&step](const StepEntry& was) {
                return (was.start == step.start) != (was.End() == step.End());
            };
            const auto was = std::ranges::find_if(formerSteps, hasOneSameEnd);
            if (was == formerSteps.end()) continue;
            const Vec way = FindWayNearer(record, side, step, *was);
            if (Length(way) > 0) MoveFootstepWithKeys(record, side, step, way);
        }
    }
}

}  // namespace kavel
