#include "kavel/engine/editing/footstep_changes.h"

#include <algorithm>
#include <array>
#include <climits>
#include <cmath>
#include <iterator>
#include <map>
#include <optional>
#include <set>
#include <vector>

#include "kavel/engine/editing/merged_keys.h"
#include "kavel/engine/editing/poses_between_footsteps.h"
#include "kavel/engine/editing/regenerated_motion.h"
#include "kavel/engine/editing/walks_over_gaps.h"
#include "kavel/engine/gait/com_generation.h"
#include "kavel/engine/gait/footstep_com_keys.h"
#include "kavel/engine/gait/footstep_key_places.h"
#include "kavel/engine/gait/footstep_times.h"
#include "kavel/engine/gait/footstep_update.h"
#include "kavel/engine/gait/generated_angles.h"
#include "kavel/engine/gait/legs/feet_on_footsteps.h"
#include "kavel/engine/gait/legs/leg_generation.h"
#include "kavel/engine/gait/legs/swing_ways.h"
#include "kavel/engine/gait/own_figure.h"
#include "kavel/engine/gait/values_by_time.h"
#include "kavel/engine/gait/vertical_key_heights.h"
#include "kavel/engine/gait/walks_in_air.h"
#include "kavel/engine/gait/wanted_heights.h"
#include "kavel/engine/keys/footstep_periods.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/free_form_periods.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/engine/structure/part_keys.h"

namespace kavel {
namespace {

bool AreKeysInOrder(const SkeletonRecord& record) {
    int part = 0, key = 0;
    return !FindUnorderedKeys(record, &part, &key);
}

// Footsteps that were made at another frame rate are put on whole frames as soon as one of them is retimed.
bool HadTimesBetweenFrames(const FootprintTrack& track) {
    return std::ranges::any_of(track.savedTransitions, [](const GaitTransition& transition) {
        return transition.time % KavGetTicksPerFrame() != 0;
    });
}

// Keys of the body that came near to each other with their footsteps, from when to when. It would jump from
// one to the next.
using SqueezedTimes = std::vector<Interval>;

SqueezedTimes MoveKeys(SkeletonRecord& record, const FootstepChanges& changes) {
    const KeyTrack& path = *record.horizontalKeys.track;
    std::vector<int> formerTimes;
    for (const Key& key : path.keys) formerTimes.push_back(key.time);
    ApplyKeyFootstepPhases(record, changes.newTimes);
    SqueezedTimes squeezed;
    if (!adaptLocks[AdaptLockHorizontal] && !adaptLocks[AdaptLockFreeForm])
        for (const auto& [first, last] : FindSqueezedKeys(path, formerTimes))
            squeezed.push_back(Interval(path.keys[first].time, path.keys[last].time));
    if (record.footsteps.count == 0) RescaleKeyTimesToTicksPerFrame(record);
    DeleteInvalidKeys(record);
    return squeezed;
}

void GoEvenly(SkeletonRecord& record, const SqueezedTimes& squeezed) {
    HorizontalKeyList& path = record.horizontalKeys;
    std::vector<std::pair<int, int>> keys;
    for (const Interval& times : squeezed) {
        const int first = path.track->FindKeyAtOrAfterTime(times.Start());
        const int last = path.track->FindKeyAtOrBeforeTime(times.End());
        if (first < last) keys.push_back({first, last});
    }
    GoEvenlyBetweenSqueezedKeys(path, keys);
}

// Where the footsteps place the body again afterwards, it is to go evenly there.
void GoEvenlyOverFootsteps(SkeletonRecord& record, const SqueezedTimes& squeezed) {
    if (squeezed.empty()) return;
    const OnOwnFigure own(record);
    ReapplyComKeysToFootsteps(record);
    GoEvenly(record, squeezed);
    RefitComKeysToFootsteps(record);
}

// Takes the motion around the footsteps from a new one.
void RegenerateMotionAround(SkeletonRecord& record, const FootstepChanges& changes) {
    int from = 0, to = 0;
    GetFootstepRangeTimes(record, changes.first, std::min(changes.last, record.footsteps.count - 1), &from,
                          &to);
    RegenerateMotion(record, from, to, changes.endChanged ? TakenKeys::MissingToEnd : TakenKeys::Missing);
}

// The body may still be as high over its footsteps as it was, if that was no flight, and is meant to be as
// high as before. A key that now lies higher comes down with the next update, since a foot would hang above
// its footstep.
void StoreHeightsWithinReach(SkeletonRecord& record) {
    constexpr float kOnTiptoe = 1.05f;
    SharedList<VerticalKeyRecord>& keys = record.verticalKeys.records;
    std::vector<float> highest;
    for (const VerticalKeyRecord& key : keys)
        highest.push_back(std::clamp(key.heightFraction, 1.0f, kOnTiptoe));
    const std::vector<float> wanted = GetWantedHeights(record);
    StoreVerticalKeyHeights(record);
    for (std::size_t i = 0; i < keys.size(); ++i) {
        VerticalKeyRecord& key = keys.Edit(i);
        key.legFraction = wanted[i];
        if (key.phase[0] < InAir || key.phase[1] < InAir)
            key.heightFraction = std::min(key.heightFraction, highest[i]);
    }
}

// Over a gap the body goes on as it did, and its keys lie beside the straight way there, as do the one before
// and the one behind them. Where footsteps carry it again that is no pose: it goes on their way.
class FormerGaps {
  public:
    explicit FormerGaps(const SkeletonRecord& record) {
        for (const LimbRecord& leg : record.legs)
            for (const Key& key : leg.keys.track->keys)
                if (key.footstepPeriodKind == InFreeFormPeriod) starts.insert(key.footstepPeriodStart);
    }

    void ReturnToFootsteps(SkeletonRecord& record) const {
        if (const std::set<int> closed = FindClosed(record.footsteps); !closed.empty())
            ReturnToWay(record.horizontalKeys, closed, record.footsteps);
    }

  private:
    // By the former gait transitions that they began with.
    std::set<int> FindClosed(const FootprintTrack& footsteps) const {
        constexpr int kLongestJump = 21 * kGaitFrame;
        std::set<int> closed;
        const std::vector<GaitTransition>& former = footsteps.savedTransitions;
        const auto stepOf = [&](const GaitTransition& transition) -> const StepEntry* {
            const StepList& steps = footsteps.sideLists[transition.eventSide];
            const int slot = transition.eventSide ? transition.slot1 : transition.slot0;
            return slot >= 0 && slot < int(steps.size()) ? &steps[slot] : nullptr;
        };
        for (int i = 0; i < int(former.size()); ++i) {
            if (former[i].support != 0) continue;
            const StepEntry* const left = stepOf(former[i]);
            if (!left) continue;
            // Behind the footstep that it led to lies another one.
            const StepEntry* const reached = i + 1 < int(former.size()) ? stepOf(former[i + 1]) : nullptr;
            const int start = left->End(), end = reached ? reached->start : INT_MAX;
            const int was = i + 1 < int(former.size()) ? former[i + 1].time - former[i].time : 0;
            const bool wasJump = was < kLongestJump || end - start > was / 2;
            if (wasJump && !starts.contains(former[i].time)) continue;
            const bool isOpen = VisitFreeFormPeriods(footsteps, [=](const FreeFormPeriod& period) {
                return start <= period.start && period.start < end;
            });
            if (!isOpen) closed.insert(i);
        }
        return closed;
    }

    static void ReturnToWay(HorizontalKeyList& path, const std::set<int>& closed,
                            const FootprintTrack& footsteps) {
        const SharedList<Key>& keys = path.track->keys;
        const int count = int(path.records.size());
        int from = INT_MAX, to = 0;
        const auto wasOverGap = [&](int k) {
            return k >= 0 && k < count && closed.contains(keys[k].footstepIndex);
        };
        for (int k = 0; k < count; ++k) {
            if (!(wasOverGap(k - 1) || wasOverGap(k) || wasOverGap(k + 1))) continue;
            HorizontalKeyRecord& key = path.records.Edit(k);
            const float aside = wasOverGap(k) ? 0 : std::sin(key.polarAngle) * key.polarDistance;
            key.polarAngle = std::copysign(kPi / 2, aside);
            key.polarDistance = std::abs(aside);
            from = std::min(from, keys[k].time);
            to = keys[k].time;
        }
        if (from <= to) JoinBesidePoses(path, footsteps, from, to);
    }

    std::set<int> starts;
};

// Nobody stands on both of these at once.
bool AreOutOfReach(const SkeletonRecord& record, const StepEntry& a, const StepEntry& b) {
    constexpr float kFarthest = 1.05f;  // in leg lengths from one foot to the other
    const std::vector<Point>& places = record.footsteps.positions;
    return a.start < b.End() && b.start < a.End() &&
           Distance(places[a.step], places[b.step]) > kFarthest * GetLegLength(record);
}

// Footsteps that get other times stay where they are, and so does a body that was posed beside their way:
// with another gait that may lead elsewhere. Who follows it goes on as it leads now.
class PosedBody {
  public:
    explicit PosedBody(const SkeletonRecord& record) {
        const HorizontalKeyList& path = record.horizontalKeys;
        const float legLength = GetLegLength(record);
        for (size_t k = 0; k < path.records.size(); ++k)
            keys[path.track->keys[k].time] = {path.records[k], DistanceFromWay(path, int(k), legLength)};
    }

    void FollowFootsteps(SkeletonRecord& record) const {
        // In leg lengths beside the way, here or at a key next to this one: who is a little beside it stays
        // that much beside the way that the footsteps give now, and who is far from it stays where he is.
        constexpr float kLittle = 0.2f, kFar = 0.3f;
        // While a gap closes, first in time, footsteps may lie where nobody steps. The body is that far from
        // its way only then, and comes back with them.
        const float elsewhere = StandsOutOfReach(record) ? 0.3f : 0.8f;
        ReapplyComKeysToFootsteps(record);
        HorizontalKeyList& path = record.horizontalKeys;
        ValuesByTime<Vec> ways;  // to where keys were
        for (size_t k = 0; k < path.records.size(); ++k) {
            const HorizontalKeyRecord& key = path.records[k];
            const auto former = keys.find(path.track->keys[k].time);
            if (former == keys.end() || former->second.key.polarDistance != key.polarDistance) continue;
            float beside = former->second.beside;
            if (former != keys.begin()) beside = std::max(beside, std::prev(former)->second.beside);
            if (std::next(former) != keys.end()) beside = std::max(beside, std::next(former)->second.beside);
            const Vec way = former->second.key.position - key.position;
            if (Length(way) > elsewhere * GetLegLength(record)) return;
            ways[former->first] = way * std::clamp((beside - kLittle) / (kFar - kLittle), 0.0f, 1.0f);
        }
        if (ways.IsEmpty()) return;
        for (size_t k = 0; k < path.records.size(); ++k) {
            const int time = path.track->keys[k].time;
            if (IsLockedInFreeForm(record, time)) continue;
            HorizontalKeyRecord& key = path.records.Edit(k);
            if (key.polarDistance == 0 && !ways.Find(time)) continue;  // new, on the way
            const auto [before, after, part] = ways.Around(time);
            key.position += Lerp(before, after, part);
        }
        StoreHorizontalKeyPolars(path, record.scratch->horizontalKeys, GetLegLength(record),
                                 record.scratch->turnKeys);
    }

    // Farther beside its way than gaits and recordings have it.
    bool IsPosedAt(int time) const {
        constexpr float kPose = 0.1f;
        const auto key = keys.find(time);
        return key != keys.end() && key->second.beside > kPose;
    }

  private:
    struct PosedKey {
        HorizontalKeyRecord key;
        float beside;  // the way, in leg lengths
    };

    static bool StandsOutOfReach(const SkeletonRecord& record) {
        for (const StepEntry& right : record.footsteps.sideLists[0])
            for (const StepEntry& left : record.footsteps.sideLists[1])
                if (AreOutOfReach(record, left, right)) return true;
        return false;
    }

    // At another frame rate the body may be ahead on its way, or behind, by what rounding to frames comes to.
    static float DistanceFromWay(const HorizontalKeyList& path, int k, float legLength) {
        const float halfFrame = float(std::max(KavGetTicksPerFrame(), kGaitFrame)) / 2;
        float rounding = 0;
        for (int next = std::max(k, 1); next <= std::min(k + 1, int(path.records.size()) - 1); ++next) {
            const Vec way = path.records[next].position - path.records[next - 1].position;
            const int time = path.track->keys[next].time - path.track->keys[next - 1].time;
            if (time > 0) rounding = std::max(rounding, std::hypot(way.x, way.z) * halfFrame / float(time));
        }
        const HorizontalKeyRecord& key = path.records[k];
        const float ahead = std::abs(std::cos(key.polarAngle)) * key.polarDistance - rounding / legLength;
        return std::hypot(std::max(ahead, 0.0f), std::sin(key.polarAngle) * key.polarDistance);
    }

    std::map<int, PosedKey> keys;
};

// Where the last footsteps were deleted the body ends ahead of its feet, mostly in mid-stride. When the edit
// leaves it the time to come to rest there, or another foot on the ground, it stands over them.
class UnfinishedStride {
  public:
    explicit UnfinishedStride(const SkeletonRecord& record) : stood(StandingAtEnd(record)) {
        const HorizontalKeyList& path = record.horizontalKeys;
        if (record.footsteps.count == 0 || path.records.empty()) return;
        const int last = int(path.records.size()) - 1;
        const HorizontalKeyRecord& end = path.records[last];
        isAhead = std::cos(end.polarAngle) * end.polarDistance > kAhead;
        const int before = path.track->FindKeyAtOrBeforeTime(StartOfFootstep(record, 1));
        if (before < 1 || before >= last) return;
        stride = Length(VelocityTo(path, before));
        goesOn = stride > 0 && IsStriding(path);
    }

    void ComeToRest(SkeletonRecord& record) const {
        const HorizontalKeyList& path = record.horizontalKeys;
        if (!(goesOn || isAhead) || path.records.size() < 2 || adaptLocks[AdaptLockHorizontal]) return;
        const std::array<bool, 2> stands = StandingAtEnd(record);
        const bool isHeldBack = (stands[0] && !stood[0]) || (stands[1] && !stood[1]);
        if (!isHeldBack && (!goesOn || IsStriding(path))) return;
        PlaceOverFootsteps(record, StartOfFootstep(record, 2));  // where it comes to the two it stands on
    }

  private:
    static constexpr float kAhead = 0.2f;  // in leg lengths: farther than people pose it

    static int StartOfFootstep(const SkeletonRecord& record, int fromEnd) {
        return record.footsteps.EntryOf(std::max(record.footsteps.count - fromEnd, 0)).start;
    }
    // As the body's keys have it, which follow their footsteps.
    static std::array<bool, 2> StandingAtEnd(const SkeletonRecord& record) {
        const SharedList<VerticalKeyRecord>& keys = record.verticalKeys.records;
        if (keys.empty()) return {};
        const VerticalKeyRecord& last = keys[keys.size() - 1];
        return {last.phase[0] < InAir, last.phase[1] < InAir};
    }
    static Vec VelocityTo(const HorizontalKeyList& path, int key) {
        Vec way = path.records[key].position - path.records[key - 1].position;
        way.y = 0;
        const int time = path.track->keys[key].time - path.track->keys[key - 1].time;
        return way * (1.0f / float(std::max(time, 1)));  // an edit that is refused may have them out of order
    }
    bool IsStriding(const HorizontalKeyList& path) const {
        return Length(VelocityTo(path, int(path.records.size()) - 1)) > stride / 2;
    }

    std::array<bool, 2> stood;
    bool goesOn = false, isAhead = false;
    double stride = 0;  // way per tick, up to the last footstep
};

void FinishRegeneratedMotion(SkeletonRecord& record, bool bodyStays, const PosedBody& posed) {
    record.footsteps.Rebuild();
    RecordKeyFootstepPhases(record);
    ClearHorizontalKeyMarks(record.horizontalKeys);
    record.footsteps.StoreEndTime(record);
    bodyStays ? RefitComKeysToFootsteps(record) : posed.FollowFootsteps(record);
    SampleLegsOverTransitions(record, record.footsteps.GetStartTime());
    StoreHeightsWithinReach(record);
}

// Poses of arms, spine and head. They have their places between the footsteps, and need no others.
class UpperBody {
  public:
    explicit UpperBody(const SkeletonRecord& record) {
        for (int i = 0; i < record.armCount; ++i) arms[i].Assign(record.arms[i].keys);
        spine.Assign(record.spine.keys);
        head.Assign(record.headKeys);
    }
    void Restore(SkeletonRecord& record) const {
        for (int i = 0; i < record.armCount; ++i) record.arms[i].keys.Assign(arms[i]);
        record.spine.keys.Assign(spine);
        record.headKeys.Assign(head);
    }

  private:
    std::array<LimbKeyList, 2> arms;
    ChainKeyList spine;
    HeadKeyList head;
};

// The body's way to where the animator posed it, through his poses, and back.
class WayThroughPoses {
  public:
    WayThroughPoses(const SkeletonRecord& record, const PosedBody& posed) {
        former.Assign(record.horizontalKeys);
        for (int k = 0; k < int(former.records.size()); ++k) {
            if (!posed.IsPosedAt(former.track->keys[k].time)) continue;
            if (!rows.empty() && k - rows.back().last <= 2)
                rows.back().last = k;
            else
                rows.push_back({k, k});
        }
    }

    void RestoreIn(SkeletonRecord& record, const FootstepSpan& span) const {
        HorizontalKeyList& path = record.horizontalKeys;
        const SharedList<Key>& keys = former.track->keys;
        for (const auto [first, last] : rows) {
            if (keys[last].time < span.start || span.end < keys[first].time) continue;
            const int before = std::max(first - 1, 0), behind = std::min(last + 1, int(keys.size()) - 1);
            for (int k = int(path.records.size()) - 1; k >= 0; --k) {
                const int time = path.track->keys[k].time;
                if (keys[before].time <= time && time <= keys[behind].time) path.DeleteKey(k);
            }
            for (int k = before; k <= behind; ++k) InsertKeyOf(path, former, k);
            if (before < first) JoinBesidePath(path, keys[before].time, keys[first].time - 1);
            if (last < behind) JoinBesidePath(path, keys[last].time + 1, keys[behind].time);
        }
        ReapplyComKeysToFootsteps(record);
    }

  private:
    HorizontalKeyList former;
    std::vector<KeyRow> rows;
};

// With the body's way, but for where that is posed. Without one only the swings are new.
void RenewWaysAstray(SkeletonRecord& record, const SwingWays& ways, const PosedBody* body) {
    const std::optional<NewWays> astray = ways.LeaveWaysAstray(record);
    if (!astray) return;
    FootstepSpan span = GetSpanToRenew(record, astray->footsteps.first, astray->footsteps.last);
    span.end = std::min(span.end, record.motionEndFrame - 1);  // the motion ends as it did
    {
        const QuaternionsOnly quaternions(record);
        const WantedHeights heights(record);
        const UpperBody upperBody(record);
        if (body) {
            const WayThroughPoses poses(record, *body);
            RenewMotion(record, span, astray->sides);
            if (!astray->closesGap) poses.RestoreIn(record, span);
        }
        if (!astray->closesGap) upperBody.Restore(record);
        heights.RestorePoses(record);
        RenewLostSwings(record);
    }
    SettleFootstepMotion(record, span.start, span.end);  // it came down for knees that snapped on the way
    const NewKeys newKeys = {span.start, span.end};
    body ? TakeGeneratedAngles(record, newKeys) : TakeGeneratedLegAngles(record, newKeys);
}

// Where the feet come down, by side.
std::array<std::vector<Vec>, 2> GetLandings(const SkeletonRecord& record) {
    std::array<std::vector<Vec>, 2> landings;
    for (int side = 0; side < 2; ++side)
        for (const LimbKeyRecord& key : record.legs[side].keys.records)
            if (key.footstepPhase == TouchDown) landings[side].push_back(key.ikTarget);
    return landings;
}

// By far, and not all of them: a foot rolls and swings otherwise for such strides.
bool WereMovedApart(const SkeletonRecord& record, const std::array<std::vector<Vec>, 2>& former) {
    constexpr float kFar = 0.9f;  // in leg lengths
    const std::array<std::vector<Vec>, 2> landings = GetLandings(record);
    std::optional<Vec> first;
    for (int side = 0; side < 2; ++side)
        for (std::size_t i = 0; i < std::min(landings[side].size(), former[side].size()); ++i) {
            const Vec moved = landings[side][i] - former[side][i];
            if (!first) first = moved;
            if (Distance(moved, *first) > kFar * GetLegLength(record)) return true;
        }
    return false;
}

bool IsMadeByGaits(const SkeletonRecord& record, const FootstepSpan& span) {
    constexpr float kPosed = 0.04f;  // in leg lengths beside the way
    const auto isWithin = [&span](const Key& key) { return span.start <= key.time && key.time <= span.end; };
    for (const LimbRecord& leg : record.legs)
        for (int k = 0; k < int(leg.keys.records.size()); ++k) {
            const LimbKeyRecord& key = leg.keys.records[k];
            const bool isHeld = key.footstepPhase == InAir && key.ikBlend > 0;
            if (isWithin(leg.keys.track->keys[k]) && (isHeld || key.posedBy != PosedBy::Gait)) return false;
        }
    const HorizontalKeyList& path = record.horizontalKeys;
    for (int k = 0; k < int(path.records.size()); ++k)
        if (isWithin(path.track->keys[k]) && (path.records[k].polarDistance > kPosed ||
                                              record.footsteps.IsInFreeFormPeriod(path.track->keys[k].time)))
            return false;
    return true;
}

// Where nobody posed the legs, nor the body beside its way, both go as for new footsteps. While these are out
// of reach there is no way that would be right.
void RenewMotionOfGaits(SkeletonRecord& record, int first, int last) {
    if (first > 0 &&
        AreOutOfReach(record, record.footsteps.EntryOf(first - 1), record.footsteps.EntryOf(first)))
        return;
    constexpr int kBeside = 3;  // up to the stand that a foot leaves for them
    FootstepSpan span = GetSpanToRenew(record, std::max(first - kBeside, 0),
                                       std::min(last + kBeside, record.footsteps.count - 1));
    span.end = std::min(span.end, record.motionEndFrame - 1);
    if (!IsMadeByGaits(record, span)) return;
    {
        const QuaternionsOnly quaternions(record);
        for (LimbRecord& leg : record.legs)
            for (int k = int(leg.keys.records.size()) - 1; k >= 0; --k) {
                const int time = leg.keys.track->keys[k].time;
                if (leg.keys.records[k].footstepPhase == InAir && span.start < time && time < span.end)
                    leg.keys.DeleteKey(k);
            }
        PelvisKeyList pelvis;  // follows them already, as does the body's turn, and may be posed
        TurnKeyList turns;
        pelvis.Assign(record.pelvisKeys);
        turns.Assign(record.turnKeys);
        RenewMotion(record, span);
        record.pelvisKeys.Assign(pelvis);
        record.turnKeys.Assign(turns);
        RenewLostSwings(record);
    }
    SettleFootstepMotion(record, span.start, span.end);
    TakeGeneratedAngles(record, {span.start, span.end});
}

// The body or a leg, whose keys would not stay if all motion were made anew.
bool IsPartLocked() {
    return std::ranges::any_of(std::array{AdaptLockHorizontal, AdaptLockVertical, AdaptLockTurn,
                                          AdaptLockLeftLeg, AdaptLockRightLeg},
                               [](AdaptLock lock) { return adaptLocks[lock] != 0; });
}

}  // namespace

bool ApplyFootstepChanges(SkeletonRecord& record, const FootstepChanges& changes) {
    if (record.freeForm || record.footsteps.allFreeForm) return true;
    const bool isWholeTrackMoved = HadTimesBetweenFrames(record.footsteps);
    record.footsteps.StoreEndTime(record);
    const UnfinishedStride last(record);
    const FormerGaps gaps(record);
    std::optional<SwingWays> ways;
    if (!changes.bodyStays && !adaptLocks[AdaptLockTime] && FollowsFootsteps(record))
        ways = SwingWays::ToEdited(record, {changes.first, changes.last});
    if (!changes.bodyStays && !IsPartLocked()) DropPosesWithoutTime(record);
    const SqueezedTimes squeezed = MoveKeys(record, changes);
    if (changes.regenerates || changes.bodyStays)
        GoEvenly(record, squeezed);
    else
        GoEvenlyOverFootsteps(record, squeezed);
    if (!changes.bodyStays) EndWalksInAir(record);
    const OnOwnFigure own(record);  // held feet are solved for it, once they have their footsteps again
    if (!changes.bodyStays) last.ComeToRest(record);
    if (!changes.bodyStays) gaps.ReturnToFootsteps(record);
    const PosedBody posed(record);
    if (changes.regenerates && record.footsteps.count > 0) RegenerateMotionAround(record, changes);
    if (!AreKeysInOrder(record)) return false;
    if (changes.regenerates)
        FinishRegeneratedMotion(record, changes.bodyStays, posed);
    else if (changes.bodyStays)
        RefitComKeysToFootsteps(record);
    if (changes.regenerates && !changes.bodyStays) GoEvenlyOverFootsteps(record, squeezed);
    // With another gait the body also comes to the next footsteps on another way.
    const int next = isWholeTrackMoved ? record.footsteps.count : 2;
    if (changes.bodyStays)
        UpdateFootstepMotion(record, -1, -1);
    else
        UpdateFootstepMotion(record, std::max(changes.first - next, 0),
                             std::min(changes.last + next, record.footsteps.count - 1));
    const bool isBodyOnItsWay = changes.newTimes || IsPartLocked();
    if (ways) RenewWaysAstray(record, *ways, isBodyOnItsWay ? nullptr : &posed);
    int from = 0, to = record.motionEndFrame;
    if (!isWholeTrackMoved) GetFootstepSpanTimes(record, changes.first, changes.last, &from, &to);
    StandStillBesideFreeForm(record, from, to);
    return true;
}

void FollowMovedFootsteps(SkeletonRecord& record, int first, int last) {
    if (!FollowsFootsteps(record)) return;
    const SwingWays ways = SwingWays::ToEdited(record, {first, last});
    const std::array<std::vector<Vec>, 2> formerLandings = GetLandings(record);
    std::optional<WalksOverGaps> walks;
    if (!IsPartLocked() && !adaptLocks[AdaptLockFreeForm]) walks.emplace(record, last);
    UpdateFootstepMotion(record, first, last);
    if (walks) walks->GoToFootsteps(record);
    RenewWaysAstray(record, ways, nullptr);
    if (!IsPartLocked() && WereMovedApart(record, formerLandings)) RenewMotionOfGaits(record, first, last);
}

void SwingToRetimedFootsteps(SkeletonRecord& record, const FootprintTrack& former,
                             const std::array<std::vector<int>, 2>& draggedTo) {
    if (!FollowsFootsteps(record)) return;
    const std::optional<NewWays> astray =
        SwingWays::ToRetimed(record, former, draggedTo).LeaveWaysAstray(record);
    if (!astray) return;
    const FootstepSpan span = GetSpanToRenew(record, astray->footsteps.first, astray->footsteps.last);
    {
        const QuaternionsOnly quaternions(record);
        RenewLostSwings(record);
    }
    TakeGeneratedLegAngles(record, {span.start, std::min(span.end, record.motionEndFrame - 1)});
}

}  // namespace kavel
