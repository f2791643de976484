#include "kavel/engine/gait/legs/free_foot_place.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/gait/body/walks_in_air.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/free_form_periods.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// For so long at both ends of a flight a foot is released.
constexpr int kRelease = 10 * kGaitFrame, kReleaseBesidePose = 5 * kGaitFrame;

// 1 for a foot within a quarter of the leg's length of its footstep frame, 0 from half of it.
float HeightWeight(float relativeHeight) {
    return 1 - std::clamp((relativeHeight - 0.25f) * 4, 0.0f, 1.0f);
}

// 1 while a foot is down; in a flight 1 at its ends and 0 away from them. Before its first footstep and
// behind its last one, or one beside a period in free form, a foot comes from nowhere else and goes nowhere:
// away from the footstep it stays with the body. Who poses freely needs the time for that, who walks on over
// a gap swings it as in any other stride.
float FlightWeight(const SkeletonRecord& record, int side, int time) {
    const FootprintTrack& track = record.footsteps;
    int start = 0, end = 0, previous = 0, next = 0;
    track.GetSurroundingSteps(side, time, &start, &end, &previous, &next);
    const auto awayFrom = [&](int footstep) {
        const StepEntry& step = track.EntryOf(footstep);
        return std::max(step.start - time, time - step.End());
    };
    int away = std::min(awayFrom(previous), awayFrom(next)), release = kRelease;
    const auto isPosedBetween = [&](const FreeFormPeriod& period) {
        if (period.end <= start || end <= period.start) return false;
        const bool isReleasing = 0 < away && away < kRelease;
        if (isReleasing && !WalksInAir(record, period.start, period.end)) release = kReleaseBesidePose;
        return true;
    };
    if (!VisitFreeFormPeriods(track, isPosedBetween) && previous != next) {
        track.GetSurroundingSteps(1 - side, time, &start, &end, &previous, &next);
        away = std::min({away, awayFrom(previous), awayFrom(next)});
    }
    return 1 - std::clamp(float(away) / float(release), 0.0f, 1.0f);
}

}  // namespace

Matrix GetBaseOfFreeFoot(const SkeletonRecord& record, const LimbRecord& leg) {
    return record.comMatrix * leg.baseInBody;
}

float GetFootstepWeight(const SkeletonRecord& record, int side, const LimbKeyRecord& key, int time) {
    return FlightWeight(record, side, time) * HeightWeight(key.footstepPoint.y);
}

Point PlaceFreeFoot(const SkeletonRecord& record, const LimbRecord& leg, int side, const LimbKeyRecord& key,
                    int time, const Point& onFootsteps) {
    Point own = key.keyedPosition;
    own *= leg.totalLength;
    const Point ankle = InverseRigid(GetBaseOfFreeFoot(record, leg)) * onFootsteps;
    return Lerp(own, ankle, GetFootstepWeight(record, side, key, time));
}

}  // namespace kavel
