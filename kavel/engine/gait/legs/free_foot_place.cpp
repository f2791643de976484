#include "kavel/engine/gait/legs/free_foot_place.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/gait/body/walks_in_air.h"
#include "kavel/engine/gait/key_posers.h"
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

// A foot that swings ahead of a body that came down for a long step, or is yet to land, is on its way yet.
// Stretched out for its place there, the knee would snap straight in the air and bend again before the foot
// comes down. One that was keyed so far away stays.
void KeepSwingingKneeBent(const SkeletonRecord& record, const LimbRecord& leg, int time, const Point& former,
                          Point& ankle) {
    constexpr float kMostBent = 0.93f;  // of the leg's length
    const float length = float(Length(ankle));
    const FootprintTrack& track = record.footsteps;
    const bool isFlying = track.GetPhaseAt(0, time) >= InAir && track.GetPhaseAt(1, time) >= InAir;
    const float reach = isFlying ? 0 : 1 - GetLoweringAt(record, time);
    const float longest = std::max(std::max(reach, kMostBent) * leg.totalLength, float(Length(former)));
    if (length <= longest) return;
    for (int axis = 0; axis < 3; ++axis) ankle[axis] *= longest / length;
}

// A body that comes down for a long step, or lands, takes a foot along that swings high over the ground.
// Between the hip and its place there the knee would fold up, and the leg turn over.
void KeepSwingingKneeOpen(const LimbRecord& leg, const Point& keyed, Point& ankle) {
    constexpr double kMostFolded = 0.45;  // of the leg's length
    constexpr int kParts = 20;
    const double shortest = std::min(kMostFolded * leg.totalLength, Length(keyed));
    const Point from = ankle;
    for (int i = 1; i <= kParts && Length(ankle) < shortest; ++i)
        ankle = Lerp(from, keyed, float(i) / kParts);
}

// What a foot does behind its last footstep: it goes nowhere, but where an animator puts it, or a recorded
// one went.
enum class LastWay { None, Nowhere, Posed, Recorded };

LastWay FindLastWay(const SkeletonRecord& record, const LimbRecord& leg, int side, int time) {
    const int last = record.footsteps.sideLists[side].back().End();
    const LimbKeyList& keys = leg.keys;
    if (time <= last || !keys.track->HasKeyAtTime(last)) return LastWay::None;
    const Key& key = keys.track->keys[keys.track->FindKeyAtOrBeforeTime(time)];
    if (IsNobodys(key) && IsRecorded(*keys.track, Interval(last, time))) return LastWay::Recorded;
    return key.posedBy == PosedBy::Animator ? LastWay::Posed : LastWay::Nowhere;
}

// However soon the motion ends, such a foot goes no faster than one that has just been lifted, and stays
// behind for as long as the knee needs to bend. Recorded ones may be quicker than those of a gait.
void BendInTime(const SkeletonRecord& record, const LimbRecord& leg, int side, int time, LastWay way,
                Point& ankle) {
    constexpr float kFastest = 0.35f, kFarthest = 0.15f;  // in a thirtieth of a second; in leg lengths
    constexpr float kQuicker = 1.6f;
    constexpr int kParts = 20;
    const int last = record.footsteps.sideLists[side].back().End();
    const LimbKeyRecord& lifted = leg.keys.records[leg.keys.track->FindKeyAtOrBeforeTime(last)];
    const float stretched = std::min(float(Length(lifted.endPosition)) / leg.totalLength, 1.0f);
    const float frames = (way == LastWay::Recorded ? kQuicker : 1) * float(time - last) / kGaitFrame;
    const float bent = kFastest * frames;
    const float shortest = leg.totalLength * std::sin(std::max(std::asin(stretched) - bent / 2, 0.0f));
    const Point from = ankle, behind = InverseRigid(GetBaseOfFreeFoot(record, leg)) * lifted.ikTarget;
    const float farthest = kFarthest * frames * leg.totalLength;
    for (int i = 1; i <= kParts && (Length(ankle) < shortest || Distance(ankle, behind) > farthest); ++i)
        ankle = Lerp(from, behind, float(i) / kParts);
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
    Point ankle = InverseRigid(GetBaseOfFreeFoot(record, leg)) * onFootsteps;
    // In the end it is below the body, wherever other footsteps took that from its last one.
    const LastWay way = FindLastWay(record, leg, side, time);
    const bool isEnd = way == LastWay::Nowhere && time == leg.keys.track->GetLastKeyTime();
    ankle = isEnd ? own : Lerp(own, ankle, GetFootstepWeight(record, side, key, time));
    KeepSwingingKneeBent(record, leg, time, own, ankle);
    KeepSwingingKneeOpen(leg, own, ankle);
    if (way == LastWay::Nowhere || way == LastWay::Recorded) BendInTime(record, leg, side, time, way, ankle);
    return ankle;
}

}  // namespace kavel
