#include "kavel/engine/gait/footstep_key_places.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <utility>
#include <vector>

#include "kavel/engine/gait/footstep_keys.h"
#include "kavel/engine/gait/footstep_leg_keys.h"
#include "kavel/engine/gait/footstep_times.h"
#include "kavel/engine/gait/leg_key_timing.h"
#include "kavel/engine/gait/own_figure.h"
#include "kavel/engine/gait/vertical_key_heights.h"
#include "kavel/engine/gait/walks_in_air.h"
#include "kavel/engine/keys/footstep_periods.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/airborne_period.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/free_form_periods.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

template <typename Action>
void ForEachGaitKeyList(SkeletonRecord& record, Action action) {
    const auto visit = [&action](auto& list) {
        if (list.track) action(list);
    };
    visit(record.horizontalKeys);
    visit(record.verticalKeys);
    visit(record.turnKeys);
    visit(record.pelvisKeys);
    visit(record.spine.keys);
    visit(record.headKeys);
    for (auto& arm : record.Arms()) visit(arm.keys);
}

// The lists of all parts but the legs; those of parts that the rig lacks have no keys.
template <typename Action>
void ForEachBodyKeyList(SkeletonRecord& record, Action action) {
    ForEachGaitKeyList(record, action);
    const auto visit = [&action](auto& list) {
        if (list.track) action(list);
    };
    if (record.tailExists > 0) visit(record.tail.keys);
    if (record.pony1Exists) visit(record.ponytails[0].keys);
    if (record.pony2Exists) visit(record.ponytails[1].keys);
    for (int i = 0; i < 3; ++i)
        if (record.propExists[i]) visit(record.props[i].keys);
    for (const auto& xtra : record.xtras)
        if (xtra) visit(xtra->keys);
}

// When the figure is posed freely, from the last footstep there to the next one.
std::vector<Interval> FindPosedTimes(const FootprintTrack& footsteps) {
    std::vector<Interval> times;
    VisitFreeFormPeriods(footsteps, [&times](const FreeFormPeriod& period) {
        const Interval time(period.start, period.end + KavGetTicksPerFrame());
        if (times.empty() || !(times.back() == time)) times.push_back(time);  // both feet may leave together
        return false;
    });
    return times;
}

constexpr int kShortestPose = 10 * kGaitFrame;

constexpr int kGone = INT_MIN;

// When a saved transition happens now, by the side lists; kGone without its footstep. Of feet that landed, or
// left the ground, at one time the body lands with the first and leaves with the last.
int GetTransitionTime(const FootprintTrack& footsteps, int i) {
    const GaitTransition& transition = footsteps.savedTransitions[i];
    const int before = i > 0 ? footsteps.savedTransitions[i - 1].support : 0;
    int time = kGone;
    for (int side = 0; side < 2; ++side) {
        const bool wasDown = before >> side & 1, isDown = transition.support >> side & 1;
        const bool goesAlong = wasDown != isDown && wasDown == (transition.liftOff != 0);
        if (side != transition.eventSide && !goesAlong) continue;
        const StepList& steps = footsteps.sideLists[side];
        const int slot = side == 1 ? transition.slot1 : transition.slot0;
        if (slot < 0 || slot >= int(steps.size())) continue;
        const int own = transition.liftOff ? steps[slot].End() : steps[slot].start;
        time = time == kGone ? own : transition.liftOff ? std::max(time, own) : std::min(time, own);
    }
    return time;
}

// The times of them all. Where feet changed their order, the first of them takes the first time: the body
// goes through its poses as it did.
std::vector<int> GetTransitionTimes(const FootprintTrack& footsteps) {
    std::vector<int> times, present;
    for (int i = 0; i < int(footsteps.savedTransitions.size()); ++i) {
        times.push_back(GetTransitionTime(footsteps, i));
        if (times.back() != kGone) present.push_back(times.back());
    }
    std::ranges::sort(present);
    auto next = present.begin();
    for (int& time : times)
        if (time != kGone) time = *next++;
    return times;
}

template <typename List>
void ApplyKeyFootstepPhasesToTrack(List& list, const FootprintTrack& footsteps, const std::vector<int>& times) {
    const int count = int(times.size());
    for (int i = 0; i < list.track->GetNumKeys(); ++i) {
        const Key& key = list.track->keys[i];
        const int index = key.footstepIndex;
        if (index < 0 || index >= count) continue;
        const int start = times[index], end = times[std::min(index + 1, count - 1)];
        if (start == kGone || end == kGone) continue;
        const int length = kGaitFrame + end - start;
        const bool stays = i > 0 && key.footstepLocked == 0 && adaptLocks[AdaptLockTime] &&
                           length != footsteps.savedTransitions[index].length && index != count - 1;
        if (stays) continue;
        const int time = start + int(length * double(key.footstepFraction) + kRoundingError);
        list.track->SetKeyTime(i, index == count - 1 ? time : std::min(time, end));
    }
    list.PutKeysInOrder();
}

// When both feet are off the ground around a time, between the ends of a former flight. No time while one is
// down.
Interval GetTimeInAir(const FootprintTrack& footsteps, int time, Interval flight) {
    for (const StepList& steps : footsteps.sideLists)
        for (const StepEntry& step : steps) {
            if (step.start < time && time < step.End()) return {time, time};
            if (step.End() <= time) flight.SetStart(std::max(flight.Start(), step.End()));
            if (step.start >= time) flight.SetEnd(std::min(flight.End(), step.start));
        }
    return flight;
}

// Who stays in the air for a shorter time rises less: heights above the way from lift-off to landing go with
// its square. Keys within a flight keep theirs otherwise, and the body would shoot up to them. A footstep
// that comes into the flight parts it in two. Where it is posed freely the body keeps its heights.
void FitHeightsToFlights(SkeletonRecord& record, const std::vector<AirbornePeriod>& flights) {
    VerticalKeyList& list = record.verticalKeys;
    const FootprintTrack& footsteps = record.footsteps;
    for (const AirbornePeriod& flight : flights) {
        const auto time = [&list](int k) { return list.track->keys[k].time; };
        const int start = time(flight.firstAirKey), end = time(flight.landingKey), duration = end - start;
        if (duration <= 0 || flight.landingTime <= flight.liftOffTime) continue;
        if (footsteps.IsInFreeFormPeriod(start + duration / 2)) continue;
        const auto partAt = [=](int t) { return float(t - start) / float(duration); };
        const auto wayAt = [&](int t) {
            return std::lerp(list.records[flight.firstAirKey].legFraction,
                             list.records[flight.landingKey].legFraction, partAt(t));
        };
        std::vector<float> rises;
        for (int k = flight.firstAirKey; k <= flight.landingKey; ++k)
            rises.push_back(list.records[k].legFraction - wayAt(time(k)));
        const auto riseAt = [&](float part) {
            int k = flight.firstAirKey;
            while (k + 1 < flight.landingKey && partAt(time(k + 1)) <= part) ++k;
            const float from = partAt(time(k)), to = partAt(time(k + 1));
            const float* rise = &rises[k - flight.firstAirKey];
            return to > from ? std::lerp(rise[0], rise[1], (part - from) / (to - from)) : rise[0];
        };
        for (int k = flight.firstAirKey + 1; k < flight.landingKey; ++k) {
            const Interval inAir = GetTimeInAir(footsteps, time(k), {start, end});
            const int length = inAir.End() - inAir.Start();
            const float ratio = float(length) / float(flight.landingTime - flight.liftOffTime);
            if (ratio == 1 && length == duration) continue;
            const float rise = length == duration ? rises[k - flight.firstAirKey]
                               : length > 0       ? riseAt(float(time(k) - inAir.Start()) / float(length))
                                                  : 0;
            VerticalKeyRecord& key = list.records.Edit(k);
            const float risesBy = wayAt(time(k)) + rise * ratio * ratio - key.legFraction;
            key.legFraction += risesBy;
            key.comHeight += risesBy * StandingLength(record);
            key.height += risesBy * StandingLength(record);
        }
    }
}

// Keys that come to lie at one time become one. Where the body was posed at one of them, it still is: the
// keys of its gait are no reason to rise from there.
void KeepPosedHeights(SkeletonRecord& record) {
    constexpr float kPosed = 0.03f;  // in leg lengths, beside the way from the key before to the next one
    VerticalKeyList& list = record.verticalKeys;
    if (!list.track) return;
    const SharedList<Key>& keys = list.track->keys;
    const int count = int(list.records.size());
    for (int first = 1, last = 1; first + 1 < count; first = ++last) {
        while (last + 1 < count && keys[last + 1].time == keys[first].time) ++last;
        if (last == first || last + 1 == count) continue;
        const float way = (list.records[first - 1].legFraction + list.records[last + 1].legFraction) / 2;
        const auto awayFrom = [&](int k) { return std::abs(list.records[k].legFraction - way); };
        int posed = first;
        bool isFlight = false;
        for (int k = first; k <= last; ++k) {
            if (awayFrom(k) > awayFrom(posed)) posed = k;
            isFlight |= list.records[k].airborne[0] || list.records[k].airborne[1];
        }
        if (isFlight || awayFrom(posed) < kPosed) continue;
        const VerticalKeyRecord pose = list.records[posed];
        for (int k = first; k <= last; ++k) {
            VerticalKeyRecord& key = list.records.Edit(k);
            const float rises = (pose.legFraction - key.legFraction) * StandingLength(record);
            key.comHeight += rises;
            key.height += rises;
            key.legFraction = pose.legFraction;
            key.heightFraction = pose.heightFraction;
        }
    }
}

// Who is posed to lie, or to sit, can't stand on footsteps that come there. He may be bending down as one
// begins, or land on it from above.
bool LiesOnFootsteps(SkeletonRecord& record, const Interval& posed) {
    constexpr float kUpright = 0.5f;  // cosine
    constexpr float kSitting = 0.6f;  // in leg lengths
    const FootprintTrack& track = record.footsteps;
    for (const StepList& steps : track.sideLists)
        for (const StepEntry& step : steps) {
            const int middle = step.start + step.duration / 2;
            const float ground =
                std::min(track.positions[step.step].y, track.positions[std::max(step.step - 1, 0)].y);
            for (const int time : {step.start, middle, step.End()}) {
                if (time <= posed.Start() || time >= posed.End()) continue;
                EvaluatePosture(record, time, 1);
                RunForwardKinematics(record, true);
                const float height = record.comMatrix.origin.y - ground;
                if (record.comMatrix.y.y < kUpright) return true;
                if (time == middle && height < kSitting * GetLegLength(record)) return true;
            }
        }
    return false;
}

bool LiesWithin(const TurnKeyList& turns, const Interval& posed) {
    constexpr float kUpright = 0.5f;
    for (int k = 0; k < int(turns.records.size()); ++k) {
        const int time = turns.track->keys[k].time;
        if (posed.Start() < time && time < posed.End() &&
            QuatToMatrix(turns.records[k].rotation).y.y < kUpright)
            return true;
    }
    return false;
}

// Whether a foot comes from other poses without having stood, or goes on to them. Any other foot gets its
// swing anew where it walked in the air.
bool IsPosedElsewhereInSwing(const LimbKeyList& leg, const Interval& posed) {
    const SharedList<Key>& keys = leg.track->keys;
    const auto isPosed = [&](int k) {
        return keys[k].footstepPeriodKind == InFreeFormPeriod && keys[k].footstepPeriodStart != posed.Start();
    };
    const auto isInAir = [&](int k) {
        return k >= 0 && k < int(keys.size()) && leg.records[k].footstepPhase == InAir;
    };
    int before = leg.track->FindKeyAtOrBeforeTime(posed.Start()), behind = before + 1;
    while (isInAir(before) && !isPosed(before)) --before;
    while (isInAir(behind) && !isPosed(behind)) ++behind;
    return isInAir(before) || isInAir(behind);
}

// How long it takes somebody to lie down, or to get up.
int GetTimeToLieDown(const Interval& posed) {
    constexpr int kLongest = 40 * kGaitFrame;
    return std::min(kLongest, (posed.End() - posed.Start()) / 2);
}

// All that is posed in a time is played in each part that is left of it. It begins and ends as fast as it did
// as far as there is time for that.
template <typename List>
void PlayWithin(List& list, const Interval& was, const std::vector<Interval>& left) {
    List former;
    former.Assign(list);
    const SharedList<Key>& keys = former.track->keys;
    const int first = former.track->FindKeyAtOrAfterTime(was.Start() + 1);
    const int next = former.track->FindKeyAtOrAfterTime(was.End());
    list.TruncateKeys(first);
    const int length = was.End() - was.Start(), end = GetTimeToLieDown(was);
    for (const Interval& part : left) {
        const int partLength = part.End() - part.Start();
        const int lying = std::min(length - 2 * end, partLength / 3);  // at least
        const int partEnd = std::min(end, (partLength - lying) / 2);
        const auto fit = [=](int time) {
            const auto scaled = [](int t, int from, int to) { return int(double(t) * to / from); };
            if (time <= end) return scaled(time, end, partEnd);
            if (time >= length - end) return partLength - scaled(length - time, end, partEnd);
            return partEnd + scaled(time - end, length - 2 * end, partLength - 2 * partEnd);
        };
        for (int i = first; i < next; ++i) {
            const int time = part.Start() + fit(keys[i].time - was.Start());
            if (list.track->GetLastKeyTime() < time) list.AppendKey(former, i, time);
        }
    }
    for (int i = next; i < int(keys.size()); ++i) list.AppendKey(former, i, keys[i].time);
}

}  // namespace

void RecordKeyFootstepPhases(SkeletonRecord& record) {
    if (record.freeForm || record.footsteps.count == 0) return;
    ForEachBodyKeyList(record, [&record](auto& list) { record.footsteps.RecordKeyTransitions(*list.track); });
    RecordLegKeyTiming(record);
}

void ApplyKeyFootstepPhases(SkeletonRecord& record) {
    const std::vector<int> times = GetTransitionTimes(record.footsteps);
    const std::vector<AirbornePeriod> flights = FindAirbornePeriods(record);
    ForEachBodyKeyList(record,
                       [&](auto& list) { ApplyKeyFootstepPhasesToTrack(list, record.footsteps, times); });
    KeepPosedHeights(record);
    RetimeLegKeysToFootsteps(record);
    if (!adaptLocks[AdaptLockVertical]) FitHeightsToFlights(record, flights);

    SharedList<VerticalKeyRecord>& heights = record.verticalKeys.records;
    std::vector<bool> flew;
    for (int k = 0; k < int(heights.size()); ++k) flew.push_back(IsAirborneKey(record, k));
    UpdateKeyFootstepPhases(record);
    // Where a foot stands now, the body is no higher than its leg.
    for (int k = 0; k < int(heights.size()); ++k)
        if (flew[k] && !IsAirborneKey(record, k))
            heights.Edit(k).heightFraction = std::min(heights[k].heightFraction, 1.0f);
}

void EndWithFootsteps(SkeletonRecord& record, int formerEnd) {
    const FootprintTrack& footsteps = record.footsteps;
    const int end = footsteps.GetEndTime();
    if (end >= formerEnd) return;
    int last = footsteps.GetStartTime();  // when a foot came down or left the ground before the end
    for (const StepList& steps : footsteps.sideLists)
        for (const StepEntry& step : steps)
            for (const int time : {step.start, step.End()})
                if (time < end) last = std::max(last, time);
    ForEachBodyKeyList(record, [&](auto& list) {
        for (int i = 0; i < list.track->GetNumKeys(); ++i) {
            const int time = list.track->keys[i].time;
            const double part = double(time - last) / (formerEnd - last);
            if (adaptLocks[AdaptLockTime])
                list.track->SetKeyTime(i, std::min(time, end));
            else if (part > 0)
                list.track->SetKeyTime(i, last + int(part * (end - last) + kRoundingError));
        }
        list.DeleteInvalidKeys(0, end, false);  // of several at one time the last one stays
    });
}

void FitPosesBetweenFootsteps(SkeletonRecord& record, const FootprintTrack& former) {
    if (adaptLocks[AdaptLockTime]) return;
    const auto length = [](const Interval& time) { return time.End() - time.Start(); };
    const std::vector<Interval> now = FindPosedTimes(record.footsteps);
    for (const Interval& was : FindPosedTimes(former)) {
        std::vector<Interval> left;
        bool isWhole = false;  // or longer
        int longest = 0;
        for (const Interval& time : now) {
            if (time.End() <= was.Start() || was.End() <= time.Start()) continue;
            left.push_back(time);
            longest = std::max(longest, length(time));
            isWhole |= time == was || time.Start() < was.Start() || was.End() < time.End();
        }
        if (isWhole) continue;
        const bool isLie = LiesOnFootsteps(record, was);
        if (!isLie && (left.size() != 1 || WalksInAir(record, was.Start(), was.End()))) continue;
        // In so short a time nobody goes through all of them. A lie that hurries is better than none.
        const int whole = GetTimeToLieDown(was);
        const int shortest = isLie ? std::max(whole / 2, std::min(whole, longest)) : kShortestPose;
        std::erase_if(left, [=](const Interval& time) { return length(time) < shortest; });
        const auto play = [&](auto& list) { PlayWithin(list, was, left); };
        if (!left.empty())
            ForEachBodyKeyList(record, play);
        else if (isLie)
            ForEachGaitKeyList(record, play);  // what he carries goes on as it did
        else
            continue;
        for (LimbRecord& leg : record.legs) play(leg.keys);
    }
}

void DropPosesWithoutTime(SkeletonRecord& record) {
    if (adaptLocks[AdaptLockTime]) return;
    const std::vector<GaitTransition>& former = record.footsteps.savedTransitions;
    const std::vector<int> times = GetTransitionTimes(record.footsteps);
    for (int i = 0; i + 1 < int(former.size()); ++i) {
        if (former[i].support != 0 || times[i] == kGone || times[i + 1] == kGone) continue;
        const Interval posed(former[i].time, former[i + 1].time);
        const int length = times[i + 1] - times[i];
        const auto isPosed = [&posed](const LimbRecord& leg) {
            return std::ranges::any_of(leg.keys.track->keys, [&posed](const Key& key) {
                return key.footstepPeriodKind == InFreeFormPeriod && key.footstepPeriodStart == posed.Start();
            });
        };
        if (2 * length >= posed.End() - posed.Start() || std::ranges::none_of(record.legs, isPosed)) continue;
        const int shortest = LiesWithin(record.turnKeys, posed) ? GetTimeToLieDown(posed) / 2 : kShortestPose;
        if (length >= shortest) continue;
        const auto drop = [&posed](auto& list) {
            for (int k = int(list.records.size()) - 1; k >= 0; --k) {
                const int time = list.track->keys[k].time;
                if (posed.Start() < time && time < posed.End()) list.DeleteKey(k);
            }
        };
        if (WalksInAir(record, posed.Start(), posed.End())) {
            for (LimbRecord& leg : record.legs)
                if (IsPosedElsewhereInSwing(leg.keys, posed)) drop(leg.keys);
            continue;
        }
        ForEachGaitKeyList(record, drop);  // what he carries goes on as it did
        for (LimbRecord& leg : record.legs) drop(leg.keys);
    }
}

void SnapFootstepsAndKeys(SkeletonRecord& record) {
    FootprintTrack& track = record.footsteps;
    if (!track.HasUnalignedTimes()) return;
    const SuspendedAdaptLocks unlocked;
    // New ones may lie in the time of poses, which know nothing of them yet.
    FootprintTrack all = track;
    track = GetKeyedFootsteps(record);
    RecordKeyFootstepPhases(record);
    track.SaveTransitions();
    SnapFootstepTimes(track);
    if (!record.freeForm && track.count > 0) ApplyKeyFootstepPhases(record);
    SnapFootstepTimes(all);
    track = std::move(all);
    track.Rebuild();
    track.StoreEndTime(record);
    if (record.freeForm || track.HasInactiveFootsteps()) return;
    const OnOwnFigure own(record);
    AdaptLegKeysToFootsteps(record, 0, record.motionEndFrame);  // the body is elsewhere at their new times
}

}  // namespace kavel
