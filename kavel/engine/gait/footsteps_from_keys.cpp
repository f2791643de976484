#include "kavel/engine/gait/footsteps_from_keys.h"

#include <algorithm>
#include <array>
#include <climits>
#include <vector>

#include "kavel/engine/gait/body/footstep_com_keys.h"
#include "kavel/engine/gait/body/retimed_flights.h"
#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/gait/footstep_extraction.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/gait/footstep_key_places.h"
#include "kavel/engine/gait/footstep_keys.h"
#include "kavel/engine/gait/footstep_update.h"
#include "kavel/engine/gait/legs/feet_between_poses.h"
#include "kavel/engine/gait/legs/foot_depth.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/gait/legs/leg_generation.h"
#include "kavel/engine/gait/legs/leg_key_timing.h"
#include "kavel/engine/gait/legs/limb_key_solving.h"
#include "kavel/engine/gait/own_figure.h"
#include "kavel/engine/gait/retimed_stands.h"
#include "kavel/engine/gait/values_by_time.h"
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
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

namespace {

// With other flights the body is at another height than when its legs were keyed. Feet on the ground stay
// there.
void KeepFeetOnGround(SkeletonRecord& record) {
    for (LimbRecord& leg : record.legs) {
        if (HasLimbIKObjectMatrix(leg)) continue;
        for (size_t k = 0; k < leg.keys.records.size(); ++k) {
            if (leg.keys.records[k].footstepPhase >= InAir) continue;
            EvaluateLegsAndComHeight(record, leg.keys.track->keys[k].time, 0);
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

// True when the steps got other times.
bool TakeTimesFromLegKeys(SkeletonRecord& record, StepList (&steps)[2]) {
    const FreeFeetLetGo footsteps(record, record.footsteps.GetStoredFreeFormPeriods(),
                                  FindFeetPutDownOnTheirWay(record));
    bool retimed = false;
    for (int side = 0; side < 2; ++side) {
        const LimbRecord& leg = record.legs[side];
        retimed |= RebuildSideStepsFromLegKeys(steps[side], leg.keys, HasLimbIKObjectMatrix(leg));
    }
    return retimed;
}

// Which footsteps of a side are left after its keys were retimed, told by the places that most of these hold:
// one may have come from another footstep. Some may have gone, all from one gap. Nothing where there are more
// than before.
std::vector<int> FindFormerSteps(const SkeletonRecord& record, int side, const FootprintTrack& former) {
    const StepList &steps = record.footsteps.sideLists[side], &formerSteps = former.sideLists[side];
    if (steps.size() > formerSteps.size()) return {};
    const size_t gone = formerSteps.size() - steps.size();
    const LimbKeyList& keys = record.legs[side].keys;
    size_t gap = 0;
    double way = 0, shortest = 0;
    for (size_t i = 0; gone > 0 && i < steps.size(); ++i) {
        const int last = keys.track->FindKeyAtOrBeforeTime(steps[i].End());
        int first = last;
        while (first > 0 && keys.track->keys[first - 1].time >= steps[i].start) --first;
        for (int k = first; k <= last; ++k) {
            const Point& ankle = keys.records[k].ikTarget;
            const auto awayFrom = [&](const StepEntry& step) {
                const Vec off = ankle - former.positions[step.step];
                return std::hypot(off.x, off.z);
            };
            way += (awayFrom(formerSteps[i]) - awayFrom(formerSteps[i + gone])) / float(last - first + 1);
        }
        if (way < shortest) shortest = way, gap = i + 1;
    }
    std::vector<int> left;
    for (size_t i = 0; i < steps.size(); ++i) left.push_back(formerSteps[i < gap ? i : i + gone].step);
    return left;
}

// Footsteps that only got other times stay where they are.
void KeepPlaces(FootprintTrack& track, const FootprintTrack& former,
                const std::array<std::vector<int>, 2>& formerSteps) {
    for (int side = 0; side < 2; ++side) {
        const StepList& steps = track.sideLists[side];
        if (steps.size() != formerSteps[side].size()) continue;
        for (size_t i = 0; i < steps.size(); ++i)
            LayFootstepAs(track, steps[i].step, former, formerSteps[side][i]);
    }
}

// Who lies or sits between footsteps does so from the last one before that to the next one, wherever these
// are in time now.
std::vector<Interval> MoveFreeFormPeriods(const std::vector<Interval>& periods, const FootprintTrack& track,
                                          const FootprintTrack& former,
                                          const std::array<std::vector<int>, 2>& formerSteps) {
    std::vector<Interval> moved;
    for (const Interval& period : periods) {
        int start = period.Start(), end = period.End(), last = INT_MIN, next = INT_MAX;
        for (int side = 0; side < 2; ++side) {
            for (size_t i = 0; i < formerSteps[side].size(); ++i) {
                const StepEntry &was = former.EntryOf(formerSteps[side][i]), &is = track.sideLists[side][i];
                if (was.End() <= period.Start() && was.End() > last)
                    last = was.End(), start = period.Start() + is.End() - was.End();
                if (was.start >= period.End() && was.start < next)
                    next = was.start, end = period.End() + is.start - was.start;
            }
        }
        if (start < end) moved.emplace_back(start, end);
    }
    return moved;
}

// Whether a leg key was on the footstep that it is on now. Where another key joins this one with the next,
// one that wasn't moved still is.
bool IsOnItsFootstep(const SkeletonRecord& record, int side, const Key& key, const FootprintTrack& former,
                     const std::vector<int>& formerSteps) {
    if (key.footstepPeriodKind != OnFootstep) return false;
    if (!IsMovedInTime(key)) return true;
    const KeyTiming now = record.footsteps.GetKeyTiming(side, key.time, key.time);
    const StepList& steps = former.sideLists[side];
    return now.kind == OnFootstep && key.footstepIndex < int(steps.size()) &&
           steps[key.footstepIndex].step == formerSteps[now.index];
}

// A held foot whose key was moved to the time of another footstep stands on that one. Where it stood before,
// the keys behind it would join it there, and the foot would leap on from the wrong place. Tells which keys
// these are.
std::vector<LegKey> TakeKeysToTheirFootsteps(SkeletonRecord& record, const FootprintTrack& former,
                                             const std::array<std::vector<int>, 2>& formerSteps) {
    constexpr float kElsewhere = 0.25f;  // in leg lengths: a foot rolls
    const FootprintTrack& track = record.footsteps;
    std::vector<LegKey> taken;
    for (int side = 0; side < 2; ++side) {
        LimbRecord& leg = record.legs[side];
        if (formerSteps[side].empty()) continue;
        for (int k = 0; k < int(leg.keys.records.size()); ++k) {
            const int time = leg.keys.track->keys[k].time;
            const LimbKeyRecord& keyed = leg.keys.records[k];
            if (!IsHeld(keyed) || IsHeldByIKObject(leg, keyed) || track.GetPhaseAt(side, time) >= InAir)
                continue;
            if (IsOnItsFootstep(record, side, leg.keys.track->keys[k], former, formerSteps[side])) continue;
            const Point& footstep = track.positions[track.GetFootstepIndexAt(side, time)];
            const Vec sole = GetFootGroundPointAtKey(record, side, time);
            Point pivot;
            Vec toAnkle;
            GetLimbPivotWorldPosition(record, leg, pivot, toAnkle);
            Vec way = footstep - sole + pivot - keyed.firstPivot;
            way.y = footstep.y - keyed.firstPivot.y;
            if (std::hypot(way.x, way.z) < kElsewhere * leg.totalLength) continue;
            LimbKeyRecord& key = leg.keys.records.Edit(k);
            for (Point* point : {&key.firstPivot, &key.secondPivot, &key.ikTarget}) *point += way;
            FootstepKeyFromWorld(key, track, side, leg.totalLength, time);
            taken.push_back({side, k});
        }
    }
    return taken;
}

enum class LegEdit { Keys, KeyTimes, WholeTracks };

// How high the animator has raised the body. Where its keys only got other times it may be behind feet that
// come down in their places, too high for its legs: that counts as raised as little as before, and it comes
// down with the next update. Where its legs reach, also over the toes of a foot that leaves, it stays.
class RaisedBody {
  public:
    explicit RaisedBody(const SkeletonRecord& record) {
        const VerticalKeyList& keys = record.verticalKeys;
        for (size_t k = 0; k < keys.records.size(); ++k)
            fractions[keys.track->keys[k].time] = std::max(keys.records[k].heightFraction, 1.0f);
    }

    void Restore(SkeletonRecord& record) const {
        constexpr float kLunge = 0.1f;  // for feet so far away it would drop within a few frames
        if (fractions.IsEmpty()) return;
        VerticalKeyList& keys = record.verticalKeys;
        std::vector<float> restored;
        for (size_t k = 0; k < keys.records.size(); ++k) {
            const VerticalKeyRecord& key = keys.records[k];
            const int time = keys.track->keys[k].time;
            restored.push_back(IsInFlight(key) || DoLegsReach(record, time)
                                   ? key.heightFraction
                                   : std::min(key.heightFraction, GetAt(time)));
            if (key.heightFraction - restored.back() > kLunge) return;
        }
        for (size_t k = 0; k < restored.size(); ++k)
            keys.records.Set(k, &VerticalKeyRecord::heightFraction, restored[k]);
    }

  private:
    static bool DoLegsReach(SkeletonRecord& record, int time) {
        constexpr float kHovers = 0.01f;  // in leg lengths
        const float most = kHovers * GetLegLength(record);
        return GetHeightOfShortLeg(record, 0, time) < most && GetHeightOfShortLeg(record, 1, time) < most;
    }
    float GetAt(int time) const {
        const auto beside = fractions.Around(time);
        return std::max(beside.before, beside.after);
    }

    ValuesByTime<float> fractions;
};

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
            if ((k >= flight.firstAirKey && k <= flight.landingKey) || !IsInFlight(record.verticalKeys, k))
                keys.Edit(k).dynamicsBlend = 0;
    }
}

void FollowLegKeys(SkeletonRecord& record, const FootstepSearchSettings& search, LegEdit edit) {
    const bool force = edit == LegEdit::WholeTracks;
    FootprintTrack& track = record.footsteps;
    if (track.count == 0) return;
    const OnOwnFigure own(record);
    constexpr float kSamePlace = 0.1f;  // in leg lengths: there a foot that loses its keys in the air stays
    if (!force) RenewLostSwings(record, kSamePlace);
    std::vector<Interval> freeFormPeriods = track.GetStoredFreeFormPeriods();
    const FootprintTrack former = track;
    const RaisedBody raised(record);
    const bool retimed = TakeTimesFromLegKeys(record, track.sideLists);
    const std::array formerSteps = {FindFormerSteps(record, 0, former), FindFormerSteps(record, 1, former)};
    // Where there are fewer or more steps than footsteps, these have to be found anew.
    const auto hasAllSteps = [&](int side) {
        return track.sideLists[side].size() == former.sideLists[side].size();
    };
    const bool isComplete = hasAllSteps(0) && hasAllSteps(1);
    const bool onlyMoved = edit == LegEdit::KeyTimes && isComplete && !FindClosedUpTime(former, track);
    if (onlyMoved) track.SortByStartTime(true);  // one may begin before another one of the other foot now
    track.SaveTransitions();
    track.Rebuild();
    std::vector<LegKey> taken;
    if (edit == LegEdit::KeyTimes) {
        if (!freeFormPeriods.empty() && retimed) {
            freeFormPeriods = MoveFreeFormPeriods(freeFormPeriods, track, former, formerSteps);
            if (isComplete) track.KeepFreeFormPeriods(freeFormPeriods);
        }
        KeepPlaces(track, former, formerSteps);
        if (onlyMoved) EndWithFootsteps(record, former.GetEndTime());
        taken = TakeKeysToTheirFootsteps(record, former, formerSteps);
    }
    if (onlyMoved || (track.TransitionsUnchanged() && !force)) {
        for (const auto& [side, key] : taken) AdaptLegKeyToFootsteps(record, side, key);
        if (!retimed) return;
        if (edit == LegEdit::KeyTimes && isComplete) FlyWithRetimedSteps(record);
        FollowRetimedSteps(record);
        if (edit == LegEdit::KeyTimes) raised.Restore(record);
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
    if (edit == LegEdit::KeyTimes) KeepPlaces(track, former, formerSteps);

    track.allFreeForm = record.freeForm = 0;
    track.KeepFreeFormPeriods(freeFormPeriods);
    StampFootstepPhasesIntoKeys(record, track, false);
    MakeRotationsContinuous(record);
    track.UnwrapHeadings();
    RebuildFootstepMatrices(track);
    SetVerticalKeysAtStepBoundaries(record);
    UpdateKeyFootstepPhases(record);
    RecordKeyFootstepPhases(record);
    if (edit == LegEdit::Keys) StayDownWhereFeetStood(record, former);
    StoreVerticalKeyHeights(record);
    KeepFeetOnGround(record);
    RegenerateLegFootstepKeys(record);
    // Whoever deletes footsteps does so before that.
    if (!force) LowerFeetOverGaps(record, 0, record.motionEndFrame);
    UpdateLegKeysFromFootsteps(record, 0, record.motionEndFrame);
    RefitComKeysToFootsteps(record);
    RecomputeFootstepMotion(record, false, 0, record.motionEndFrame);
    if (edit == LegEdit::KeyTimes) raised.Restore(record);
}

}  // namespace

bool DoLegKeysFitFootsteps(SkeletonRecord& record) {
    StepList steps[] = {record.footsteps.sideLists[0], record.footsteps.sideLists[1]};
    return !TakeTimesFromLegKeys(record, steps);
}

void UpdateAnimationAfterFootstepEdit(SkeletonRecord& record, const FootstepSearchSettings& search,
                                      bool force) {
    FollowLegKeys(record, search, force ? LegEdit::WholeTracks : LegEdit::Keys);
    StandLeastTime(record);
}

void UpdateAnimationAfterKeysMoved(SkeletonRecord& record, const FootstepSearchSettings& search) {
    FollowLegKeys(record, search, LegEdit::KeyTimes);
    StandLeastTime(record);
}

void UpdateFootstepsAfterTrackEdit(SkeletonRecord& record, const FootstepSearchSettings& search,
                                   const std::vector<int>& parts) {
    if (record.freeForm || record.footsteps.count == 0 || record.footsteps.HasInactiveFootsteps()) return;
    bool feetMove = false, hipsMove = false;
    for (int part : parts) {
        const KeyTrack* track = GetPartKeyTrack(record, part);
        const bool isOtherWay = IsBodyTrackPartId(part) && track && track->GetNumKeys() > 0;
        feetMove |= IsLegGroupPartId(part) || isOtherWay;
        hipsMove |= part == part::Spine || part == part::Pelvis || IsBodyTrackPartId(part);
    }
    if (feetMove) {
        UpdateAnimationAfterFootstepEdit(record, search, true);
    } else if (hipsMove) {
        RecomputeFootstepMotion(record, false, 0, record.motionEndFrame);
    }
    UpdateActiveFootsteps(record);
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
    EvaluatePosture(record, time, 0);
    leg.current.pose.orientation = MatrixMultiplyQuat(record.comMatrix, leg.current.pose.rotation);
    RunForwardKinematics(record, true);
    const Point underAnkle = {leg.hand.size[AnkleHeight], 0, 0, 1};  // on the sole
    leg.current.ikTarget = leg.hand.worldMatrix * underAnkle;
    return leg.current.ikTarget;
}

}  // namespace kavel
