#include "kavel/engine/gait/footsteps_from_keys.h"

#include <algorithm>
#include <climits>
#include <set>
#include <vector>

#include "kavel/engine/gait/body/body_key_lists.h"
#include "kavel/engine/gait/body/footstep_com_keys.h"
#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/gait/footstep_extraction.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/gait/footstep_key_places.h"
#include "kavel/engine/gait/footstep_keys.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/gait/legs/held_leg_keys.h"
#include "kavel/engine/gait/legs/leg_generation.h"
#include "kavel/engine/gait/legs/leg_key_timing.h"
#include "kavel/engine/keys/footstep_periods.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/host_points.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/airborne_period.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/footstep_search.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/own_figure.h"
#include "kavel/engine/structure/part_keys.h"

namespace kavel {

namespace {

// With other flights the body is at another height than when its legs were keyed. Feet on the ground stay
// there.
void KeepFeetOnGround(SkeletonRecord& record) {
    for (LimbRecord& leg : record.legs) {
        if (HasLimbIKObjectMatrix(leg)) continue;
        for (size_t k = 0; k < leg.keys.records.size(); ++k) {
            if (leg.keys.records[k].footstepPhase >= InAir) continue;
            EvaluateLegsAndComHeight(record, leg.keys.track->keys[k].time, FootHold::AsKeyed);
            leg.current = leg.keys.records[k];
            const Matrix toLeg = InverseRigid(leg.baseWorld);
            leg.current.endPosition = toLeg * leg.current.ikTarget;
            SolveLimbIK(leg);
            leg.keys.records.Edit(k) = leg.current;
        }
    }
}

// A foot that is put down on its way stands there for that moment only, and goes on to its own footstep.
bool IsPutDownOnItsWay(const LimbRecord& leg, size_t k) {
    constexpr float kElsewhere = 0.1f;  // in leg lengths
    const auto& keys = leg.keys.records;
    const LimbKeyRecord& key = keys[k];
    if (key.footstepPhase != InAir || k == 0 || k + 1 >= keys.size() || IsHeld(keys[k - 1])) return false;
    return keys[k + 1].footstepPhase == TouchDown && !keys[k + 1].ikJoinedPivot &&
           Distance(key.firstPivot, keys[k + 1].firstPivot) > kElsewhere * leg.totalLength;
}

struct LegKey {
    int side, key;
    bool operator==(const LegKey&) const = default;
};

// Their footsteps tell which these are.
std::vector<LegKey> FindFeetPutDownOnTheirWay(const SkeletonRecord& record) {
    std::vector<LegKey> found;
    for (int side = 0; side < 2; ++side)
        for (int k = 0; k < int(record.legs[side].keys.records.size()); ++k)
            if (IsPutDownOnItsWay(record.legs[side], k)) found.push_back({side, k});
    return found;
}

// Who is posed freely may stand, or lie, without footsteps: as long as this lives, leg keys in free-form
// periods hold no foot, nor do those of feet that are put down on their way. A lift-off that was moved there
// still does.
class FreeFeetLetGo {
  public:
    FreeFeetLetGo(SkeletonRecord& record, const std::vector<Interval>& periods,
                  const std::vector<LegKey>& putDown)
        : record(record) {
        for (int side = 0; side < 2; ++side) {
            LimbKeyList& keys = record.legs[side].keys;
            for (size_t k = 0; k < keys.records.size(); ++k) {
                const int time = keys.track->keys[k].time;
                const bool isFree = std::ranges::any_of(periods, [time](const Interval& period) {
                    return period.Start() < time && time <= period.End();
                });
                if (keys.records[k].footstepPhase != InAir || keys.records[k].ikBlend <= 0) continue;
                if (!isFree && std::ranges::find(putDown, LegKey{side, int(k)}) == putDown.end()) continue;
                held.push_back({side, k, keys.records[k].ikBlend});
                keys.records.Edit(k).ikBlend = 0;
            }
        }
    }
    ~FreeFeetLetGo() {
        for (const Held& key : held) record.legs[key.side].keys.records.Edit(key.index).ikBlend = key.blend;
    }
    FreeFeetLetGo(const FreeFeetLetGo&) = delete;
    FreeFeetLetGo& operator=(const FreeFeetLetGo&) = delete;

  private:
    struct Held {
        int side;
        size_t index;
        float blend;
    };
    SkeletonRecord& record;
    std::vector<Held> held;
};

// Who lies or sits between footsteps does so up to the next one, wherever its key is in time now.
std::vector<Interval> GetFreeFormPeriods(const SkeletonRecord& record) {
    const auto timeNow = [&record](int former) {
        int next = INT_MAX, moved = 0;
        for (const LimbRecord& leg : record.legs)
            for (const Key& key : leg.keys.track->keys)
                if (const int was = GetFormerTime(key); former <= was && was < next)
                    next = was, moved = key.time - was;
        return former + moved;
    };
    std::vector<Interval> periods = record.footsteps.GetStoredFreeFormPeriods();
    for (Interval& period : periods) period = Interval(timeNow(period.Start()), timeNow(period.End()));
    return periods;
}

// True when the steps got other times.
bool TakeTimesFromLegKeys(SkeletonRecord& record, StepList (&steps)[2]) {
    const FreeFeetLetGo footsteps(record, GetFreeFormPeriods(record), FindFeetPutDownOnTheirWay(record));
    bool retimed = false;
    for (int side = 0; side < 2; ++side) {
        const LimbRecord& leg = record.legs[side];
        retimed |= RebuildSideStepsFromLegKeys(steps[side], leg.keys, HasLimbIKObjectMatrix(leg));
    }
    return retimed;
}

// The motion ends with its footsteps, in the pose in which it did.
void EndWithFootsteps(SkeletonRecord& record) {
    record.footsteps.StoreEndTime(record);
    const int end = record.motionEndFrame;
    const auto endEarlier = [end](auto& list) {
        for (int i = list.track->GetNumKeys() - 1; i >= 0 && list.track->keys[i].time > end; --i)
            list.track->SetKeyTime(i, end);
        list.DeleteInvalidKeys(0, end, false);  // of several at one time the last one stays
    };
    ForEachBodyKeyList(record, endEarlier);
    for (LimbRecord& leg : record.legs) endEarlier(leg.keys);
}

// Nobody jumps because a foot was let go where it stood alone: the body stays where its keys have it, until
// the animator gives that flight its dynamics.
void StayDownWhereFeetStood(SkeletonRecord& record, const FootprintTrack& former) {
    SharedList<VerticalKeyRecord>& keys = record.verticalKeys.records;
    const auto stood = [&former](int from, int to) {
        for (int t = from + 1; t < to; t += kGaitFrame)
            if (former.GetPhaseAt(0, t) < InAir || former.GetPhaseAt(1, t) < InAir) return true;
        return false;
    };
    for (const AirbornePeriod& flight : FindAirbornePeriods(record)) {
        if (!stood(flight.liftOffTime, flight.landingTime)) continue;
        // It springs beside a flight, too.
        const int first = std::max(flight.firstAirKey - 1, 0),
                  last = std::min(flight.landingKey + 1, int(keys.size()) - 1);
        for (int k = first; k <= last; ++k)
            if ((k >= flight.firstAirKey && k <= flight.landingKey) || !IsAirborneKey(record.verticalKeys, k))
                keys.Edit(k).dynamicsBlend = 0;
    }
}

void FollowRetimedSteps(SkeletonRecord& record, const FootprintTrack* stood) {
    TakeHeightsAlong(record);  // it leaves the ground, and lands, with its feet
    EndWithFootsteps(record);
    SetVerticalKeysAtStepBoundaries(record);
    UpdateKeyFootstepPhases(record);
    if (stood) StayDownWhereFeetStood(record, *stood);
    UpdateLegKeysFromFootsteps(record, 0, record.motionEndFrame);
    RefitComKeysToFootsteps(record);
    RecomputeFootstepMotion(record, false, 0, record.motionEndFrame);  // else the next edit would
}

// A foot that lands or leaves at another time swings anew: its keys of the gait in between would be passed,
// or take it there and back within a frame. True when one does.
bool DropSwingsOfMovedKeys(SkeletonRecord& record) {
    bool isAnyMoved = false;
    for (LimbRecord& leg : record.legs) {
        std::set<int> swings;  // by the footstep before
        for (const Key& key : leg.keys.track->keys)
            if (IsFootstepEdge(key) && IsMovedInTime(key))
                swings.insert(key.footstepIndex - (key.footstepFraction <= 0));
        isAnyMoved |= !swings.empty();
        for (int k = leg.keys.track->GetNumKeys() - 1; k >= 0; --k) {
            const Key& key = leg.keys.track->keys[k];
            if (key.posedBy == PosedBy::Gait && key.footstepPeriodKind == AfterFootstep &&
                swings.contains(key.footstepIndex))
                leg.keys.DeleteKey(k);
        }
    }
    return isAnyMoved;
}

}  // namespace

bool DoLegKeysFitFootsteps(SkeletonRecord& record) {
    StepList steps[] = {record.footsteps.sideLists[0], record.footsteps.sideLists[1]};
    return !TakeTimesFromLegKeys(record, steps);
}

void UpdateAnimationAfterFootstepEdit(SkeletonRecord& record, const FootstepSearchSettings& search,
                                      bool force) {
    FootprintTrack& track = record.footsteps;
    if (track.count == 0) return;
    const OnOwnFigure own(record);
    constexpr float kSamePlace = 0.1f;  // in leg lengths: there a foot that loses its keys in the air stays
    bool staysDown = false;
    if (!force) {
        staysDown = !DropSwingsOfMovedKeys(record);
        RenewLostSwings(record, kSamePlace);
    }
    const std::vector<Interval> freeFormPeriods = GetFreeFormPeriods(record);
    const FootprintTrack former = track;
    const bool retimed = TakeTimesFromLegKeys(record, track.sideLists);
    const bool areAllThere = track.sideLists[0].size() == former.sideLists[0].size() &&
                             track.sideLists[1].size() == former.sideLists[1].size();
    if (areAllThere && !force) {
        track.SortByStartTime(true);  // one may begin before another one of the other foot now
        track.KeepFreeFormPeriods(freeFormPeriods);
        track.SaveTransitions();
        track.Rebuild();
        if (retimed) FollowRetimedSteps(record, staysDown ? &former : nullptr);
        return;
    }

    // The gait is another one: find the footsteps in the motion that the keys give by themselves. A foot that
    // comes down at another time does so in its place, not where the body has got to by then.
    const std::vector<LegKey> putDown = FindFeetPutDownOnTheirWay(record);
    track.Clear();
    track.allFreeForm = record.freeForm = 1;
    KeepFeetOnGround(record);
    RegenerateLegFootstepKeys(record);
    // With hardly any ground contact left, the motion goes on without footsteps.
    {
        const FreeFeetLetGo footsteps(record, freeFormPeriods, putDown);
        if (!ExtractFootstepsFromMotion(record, record, search, FootstepOrigin::EditedKeys)) return;
    }
    track.allFreeForm = record.freeForm = 0;
    track.KeepFreeFormPeriods(freeFormPeriods);
    StampFootstepPhasesIntoKeys(record, track, false);
    MakeRotationsContinuous(record);
    track.UnwrapHeadings();
    RebuildFootstepMatrices(track);
    SetVerticalKeysAtStepBoundaries(record);
    UpdateKeyFootstepPhases(record);
    RecordKeyFootstepPhases(record);
    if (staysDown) StayDownWhereFeetStood(record, former);
    StoreVerticalKeyHeights(record);
    KeepFeetOnGround(record);
    RegenerateLegFootstepKeys(record);
    UpdateLegKeysFromFootsteps(record, 0, record.motionEndFrame);
    RefitComKeysToFootsteps(record);
    RecomputeFootstepMotion(record, false, 0, record.motionEndFrame);
}

void UpdateActiveFootsteps(SkeletonRecord& record) {
    FootprintTrack& track = record.footsteps;
    for (int i = 0; i < track.count; ++i) track.keyedSteps.Clear(i);
    if (record.freeForm || track.allFreeForm) return;
    for (int side = 0; side < 2; ++side) {
        if (track.sideLists[side].empty()) continue;
        const LimbKeyList& keys = record.legs[side].keys;
        for (size_t k = 0; k < keys.records.size(); ++k) {
            const int time = keys.track->keys[k].time;
            if (keys.records[k].footstepPhase < InAir && !keys.records[k].ikJoinedPivot &&
                !track.IsInFreeFormPeriod(time))
                track.keyedSteps.Set(track.GetFootstepIndexAt(side, time));
        }
    }
}

// By the shortest turn that takes one direction to another one. A foot that comes down on its toes or its
// heel rolls onto its sole so.
static Vec TurnAlong(const Vec& point, const Vec& from, const Vec& to) {
    constexpr float kOpposite = -0.99f;
    const float cosine = float(Dot(from, to));
    if (cosine < kOpposite) return point;
    const Vec axis = Cross(from, to);
    return point * cosine + Cross(axis, point) + axis * float(Dot(axis, point) / (1 + cosine));
}

int UpdateFootstepFromLegKey(SkeletonRecord& record, int side, int key) {
    FootprintTrack& track = record.footsteps;
    const LimbKeyList& keys = record.legs[side].keys;
    const int time = keys.track->keys[key].time;
    if (track.sideLists[side].empty()) return time;
    const int footstep = track.GetFootstepIndexAt(side, time);
    Point& position = track.positions[footstep];
    Matrix3& matrix = track.matrices[footstep];
    const bool isOnFootstep = !IsHeldByIKObject(record.legs[side], keys.records[key]);
    if (keys.records[key].footstepPhase == TouchDown && isOnFootstep) {
        position = GetFootGroundPointAtKey(record, side, time);
        // A foot that its leg doesn't take there belongs where it was keyed all the same.
        Point pivot;
        Vec offset;
        GetLimbPivotWorldPosition(record, record.legs[side], pivot, offset);
        const Point& onGround = keys.records[key].firstPivot;
        position += onGround - pivot;
        const Vec up = GetFootstepMatrix(track, footstep).y;
        const Vec sole = position - onGround;
        const bool rolls = keys.records[key].ikSpace != 0;
        const Vec flat = rolls ? TurnAlong(sole, record.legs[side].hand.worldMatrix.x * -1.0f, up) : sole;
        position = onGround + flat - up * float(Dot(flat, up));
        matrix.SetTranslation(ToHostPoint(position));
    } else {
        const Point3 place = matrix.Translation();
        position.x = place.x;
        position.y = place.z;
        position.z = -place.y;
    }
    return time;
}

void UpdateFootstepsFromLegKeys(SkeletonRecord& record) {
    for (int side = 0; side < 2; ++side)
        for (int k = 0; k < int(record.legs[side].keys.records.size()); ++k)
            UpdateFootstepFromLegKey(record, side, k);
    RebuildFootstepMatrices(record.footsteps);
}

Vec GetFootGroundPointAtKey(SkeletonRecord& record, int side, int time) {
    LimbRecord& leg = record.legs[side];
    EvaluatePosture(record, time, FootHold::AsKeyed);
    leg.current.pose.orientation = MatrixMultiplyQuat(record.comMatrix, leg.current.pose.rotation);
    RunForwardKinematics(record, true);
    const Point underAnkle = {leg.hand.size[AnkleHeight], 0, 0, 1};  // on the sole
    leg.current.ikTarget = leg.hand.worldMatrix * underAnkle;
    return leg.current.ikTarget;
}

}  // namespace kavel
