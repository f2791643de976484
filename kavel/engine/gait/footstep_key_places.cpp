#include "kavel/engine/gait/footstep_key_places.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <type_traits>
#include <utility>
#include <vector>

#include "kavel/engine/gait/body_key_lists.h"
#include "kavel/engine/gait/footstep_keys.h"
#include "kavel/engine/gait/footstep_times.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/gait/legs/leg_key_timing.h"
#include "kavel/engine/gait/own_figure.h"
#include "kavel/engine/gait/time_within_stride.h"
#include "kavel/engine/gait/vertical_key_heights.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/airborne_period.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

bool IsPosedInRetimedStride(const KeyTrack& track, const FootprintTrack& footsteps,
                            const std::vector<int>& times) {
    const std::vector<GaitTransition>& former = footsteps.savedTransitions;
    for (size_t i = 1; i < times.size(); ++i) {
        const Interval was(former[i - 1].time, former[i].time);
        if (times[i] - times[i - 1] != was.Length() && !HasOnlyKeysOfGait(track, was)) return true;
    }
    return false;
}

// What becomes of keys where feet land or are lifted, once several of them do so at one time. The gait makes
// those of the body's way anew.
enum class KeysOfTransitions { Merge, Stay };

// Keys of the gait around poses that somebody keyed, before and after footsteps got other times.
struct KeysAroundPoses {
    int last, next;
    Interval was, is;

    // The ways to the poses last as long as they did, and what is between them gets longer or shorter. The
    // way back leads to where the pose was.
    int TimeOf(int formerTime, const RetimedFootsteps& retimed, const RetimedFootsteps& back) const {
        const int way = std::min(kWay, int(std::min(was.Length(), is.Length()) / 3));
        const int since = formerTime - was.Start(), left = was.End() - formerTime;
        if (since <= way || is.Length() == was.Length()) return is.Start() + since;
        if (left <= way) return is.End() - left;
        const auto betweenWays = [way](const Interval& time) { return double(time.Length() - 2 * way); };
        if (is.Length() < was.Length()) {
            const int first = retimed.TimeOf(was.Start() + way), end = retimed.TimeOf(was.End() - way);
            const double part = double(retimed.TimeOf(formerTime) - first) / std::max(end - first, 1);
            return is.Start() + way + int(std::lround(part * betweenWays(is)));
        }
        const int first = back.TimeOf(is.Start() + way), end = back.TimeOf(is.End() - way);
        return retimed.TimeOf(first + (since - way) / betweenWays(was) * (end - first));
    }

    // Whether a pose beside one of them belongs to a landing or a lift-off that goes far away from that key,
    // or comes back to it.
    bool IsParted(int formerTime, int time) const {
        const bool getsLonger = was.Length() < is.Length();
        const Interval &shorter = getsLonger ? was : is, &longer = getsLonger ? is : was;
        const int inShorter = getsLonger ? formerTime : time, inLonger = getsLonger ? time : formerTime;
        const int way = std::min(kWay, int(shorter.Length() / 3));
        if (longer.Length() - shorter.Length() < kFar) return false;
        return (inShorter - shorter.Start() <= way && 2 * (inLonger - longer.Start()) > longer.Length()) ||
               (shorter.End() - inShorter <= way && 2 * (longer.End() - inLonger) > longer.Length());
    }

    static constexpr int kWay = 5 * kGaitFrame, kFar = 10 * kGaitFrame;
};

std::vector<KeysAroundPoses> FindKeysAroundPoses(const SharedList<Key>& keys,
                                                 const std::vector<int>& formerTimes) {
    std::vector<KeysAroundPoses> found;
    for (int last = 0, next = 0; next < int(keys.size()); ++next) {
        if (keys[next].posedBy != PosedBy::Gait) continue;
        if (next - last > 1 && keys[last].posedBy == PosedBy::Gait)
            found.push_back(
                {last, next, {formerTimes[last], formerTimes[next]}, {keys[last].time, keys[next].time}});
        last = next;
    }
    return found;
}

// Arms, back and head need their time for the ways between a pose and the keys of the gait around it.
template <typename List>
void KeepWaysToPoses(List& list, const std::vector<int>& formerTimes, const RetimedFootsteps& retimed) {
    constexpr int kRounding = 2;
    const SharedList<Key>& keys = list.track->keys;
    const RetimedFootsteps back = retimed.Back();
    for (const KeysAroundPoses& around : FindKeysAroundPoses(keys, formerTimes)) {
        bool arePosesParted = false;  // they stay beside their landing
        for (int k = around.last + 1; k < around.next; ++k)
            arePosesParted |= around.IsParted(formerTimes[k], keys[k].time);
        for (int k = around.last + 1; k < around.next && !arePosesParted; ++k)
            if (const int time = around.TimeOf(formerTimes[k], retimed, back);
                std::abs(time - keys[k].time) > kRounding)
                list.track->SetKeyTime(k, time);
    }
}

template <typename List>
void ApplyKeyFootstepPhasesToTrack(List& list, const FootprintTrack& footsteps, const std::vector<int>& times,
                                   const RetimedFootsteps& retimed, const NewTimes& newTimes,
                                   KeysOfTransitions merged) {
    const int count = int(times.size());
    const bool isPosed = newTimes && IsPosedInRetimedStride(*list.track, footsteps, times);
    std::vector<int> formerTimes;
    for (const Key& key : list.track->keys) formerTimes.push_back(key.time);
    for (int i = 0; i < list.track->GetNumKeys(); ++i) {
        const Key& key = list.track->keys[i];
        const int index = key.footstepIndex;
        if (index < 0 || index >= count) continue;
        const int start = times[index], end = times[std::min(index + 1, count - 1)];
        if (start == kGoneTransition || end == kGoneTransition) continue;
        const GaitTransition& former = footsteps.savedTransitions[index];
        const int length = kGaitFrame + end - start;
        const bool stays = i > 0 && key.footstepLocked == 0 && adaptLocks[AdaptLockTime] &&
                           length != former.length && index != count - 1;
        if (stays) continue;
        const double offset = double(key.footstepFraction) * former.length;
        if (isPosed && key.footstepFraction > 0)
            list.track->SetKeyTime(i,
                                   std::clamp(newTimes(key.time), start, index < count - 1 ? end : INT_MAX));
        else if (index == count - 1)
            list.track->SetKeyTime(i, start + int(length * double(key.footstepFraction) + kRoundingError));
        else if (merged == KeysOfTransitions::Merge && std::abs(offset) < 1)
            list.track->SetKeyTime(i, start);
        else
            list.track->SetKeyTime(i, retimed.TimeOf(former.time + offset));
    }
    constexpr bool isUpperBody = std::is_same_v<List, LimbKeyList> || std::is_same_v<List, HeadKeyList> ||
                                 std::is_same_v<List, ChainKeyList>;
    if constexpr (isUpperBody)
        if (!isPosed && !adaptLocks[AdaptLockTime]) KeepWaysToPoses(list, formerTimes, retimed);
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

bool IsPosedInFlight(const SkeletonRecord& record, const AirbornePeriod& flight, int key) {
    return flight.firstAirKey < key && key < flight.landingKey &&
           record.verticalKeys.track->keys[key].posedBy == PosedBy::Animator;
}

// How high the body would fly at the animator's key without that. In leg lengths.
float GetHeightOfFlight(const SkeletonRecord& record, const AirbornePeriod& flight, int key) {
    const VerticalKeyList& list = record.verticalKeys;
    int before = key, after = key;
    while (IsPosedInFlight(record, flight, before)) --before;
    while (IsPosedInFlight(record, flight, after)) ++after;
    const auto timeTo = [&](int k) {
        return float(std::abs(list.track->keys[k].time - list.track->keys[key].time));
    };
    const float since = timeTo(before), left = timeTo(after);
    if (since + left <= 0) return list.records[key].legFraction;
    const float gravity = GravityPerTick(record) * list.records[before].dynamicsBlend;
    return std::lerp(list.records[before].legFraction, list.records[after].legFraction,
                     since / (since + left)) +
           gravity * since * left / 2 / StandingLength(record);
}

struct FormerFlight {
    AirbornePeriod period;
    std::vector<float> raises;  // how far the animator raised the body above it at each key, in leg lengths
};

std::vector<FormerFlight> FindFormerFlights(const SkeletonRecord& record) {
    std::vector<FormerFlight> flights;
    for (const AirbornePeriod& flight : FindAirbornePeriods(record)) {
        std::vector<float>& raises = flights.emplace_back(flight).raises;
        for (int k = flight.firstAirKey; k <= flight.landingKey; ++k) {
            const float above =
                record.verticalKeys.records[k].legFraction - GetHeightOfFlight(record, flight, k);
            raises.push_back(IsPosedInFlight(record, flight, k) ? std::max(above, 0.0f) : 0);
        }
    }
    return flights;
}

// Which part of a raise there is time for: nobody shoots up.
float GetRaiseIn(float duration) {
    constexpr float kLongEnough = 8 * kGaitFrame;
    const float part = std::min(duration / kLongEnough, 1.0f);
    return part * part;
}

// Who stays in the air for a shorter time rises less: heights above the way from lift-off to landing go with
// its square. Keys within a flight keep theirs otherwise, and the body would shoot up to them. Who ducks
// meanwhile does so as deeply as before, and who was raised is as far above his flight. A footstep that comes
// into the flight parts it in two. Where it is posed freely the body keeps its heights.
void FitHeightsToFlights(SkeletonRecord& record, const std::vector<FormerFlight>& flights) {
    VerticalKeyList& list = record.verticalKeys;
    const FootprintTrack& footsteps = record.footsteps;
    for (const auto& [flight, raises] : flights) {
        const auto time = [&list](int k) { return list.track->keys[k].time; };
        const int start = time(flight.firstAirKey), end = time(flight.landingKey), duration = end - start;
        if (duration <= 0 || flight.landingTime <= flight.liftOffTime) continue;
        if (footsteps.IsInFreeFormPeriod(start + duration / 2)) continue;
        const auto partAt = [=](int t) { return float(t - start) / float(duration); };
        const auto wayAt = [&](int t) {
            return std::lerp(list.records[flight.firstAirKey].legFraction,
                             list.records[flight.landingKey].legFraction, partAt(t));
        };
        std::vector<float> rises, ducks;
        for (int k = flight.firstAirKey; k <= flight.landingKey; ++k) {
            const float above = list.records[k].legFraction - raises[k - flight.firstAirKey] - wayAt(time(k));
            rises.push_back(std::max(above, 0.0f));
            ducks.push_back(std::min(above, 0.0f));
        }
        const auto riseAt = [&](float part) {
            int k = flight.firstAirKey;
            while (k + 1 < flight.landingKey && partAt(time(k + 1)) <= part) ++k;
            const float from = partAt(time(k)), to = partAt(time(k + 1));
            const float* rise = &rises[k - flight.firstAirKey];
            return to > from ? std::lerp(rise[0], rise[1], (part - from) / (to - from)) : rise[0];
        };
        const auto fit = [&](int k) {
            const Interval inAir = GetTimeInAir(footsteps, time(k), {start, end});
            const int length = inAir.End() - inAir.Start();
            const float formerLength = float(flight.landingTime - flight.liftOffTime);
            const float ratio = float(length) / formerLength;
            if (ratio == 1 && length == duration) return;
            const int i = k - flight.firstAirKey;
            const float rise = length == duration ? rises[i]
                               : length > 0       ? riseAt(float(time(k) - inAir.Start()) / float(length))
                                                  : 0;
            const float flies = raises[i] > 0 && length == duration
                                    ? GetHeightOfFlight(record, flight, k)
                                    : wayAt(time(k)) + rise * ratio * ratio + ducks[i];
            const float raise = raises[i] * GetRaiseIn(float(length)) / GetRaiseIn(formerLength);
            VerticalKeyRecord& key = list.records.Edit(k);
            const float risesBy = flies + raise - key.legFraction;
            key.legFraction += risesBy;
            key.comHeight += risesBy * StandingLength(record);
            key.height += risesBy * StandingLength(record);
        };
        for (const bool isRaised : {false, true})  // above the others
            for (int k = flight.firstAirKey + 1; k < flight.landingKey; ++k)
                if ((raises[k - flight.firstAirKey] > 0) == isRaised) fit(k);
    }
}

// Keys that come to lie at one time become one. Where the body was posed at one of them, it still is: the
// keys of its gait are no reason to rise from there. Nor does it end lower where a foot is lifted at the end.
void KeepPosedHeights(SkeletonRecord& record) {
    constexpr float kOnTiptoe = 1.05f;  // who was posed over a gap counts as flying, but is no higher
    VerticalKeyList& list = record.verticalKeys;
    if (!list.track) return;
    const SharedList<Key>& keys = list.track->keys;
    const int count = int(list.records.size());
    for (int first = 1, last = 1; first + 1 < count; first = ++last) {
        while (last + 1 < count && keys[last + 1].time == keys[first].time) ++last;
        if (last == first) continue;
        int kept = last + 1 == count ? last : -1;
        for (int k = first; k <= last; ++k) {
            const VerticalKeyRecord& key = list.records[k];
            const bool isJump = (key.airborne[0] || key.airborne[1]) && key.legFraction > kOnTiptoe;
            if (keys[k].posedBy == PosedBy::Animator && !isJump) kept = k;
        }
        if (kept < 0) continue;
        const VerticalKeyRecord pose = list.records[kept];
        const PosedBy posedBy = keys[kept].posedBy;
        for (int k = first; k <= last; ++k) {
            VerticalKeyRecord& key = list.records.Edit(k);
            const float rises = (pose.legFraction - key.legFraction) * StandingLength(record);
            key.comHeight += rises;
            key.height += rises;
            key.legFraction = pose.legFraction;
            key.heightFraction = pose.heightFraction;
            list.track->keys.Set(k, &Key::posedBy, posedBy);
        }
    }
}

}  // namespace

void RecordKeyFootstepPhases(SkeletonRecord& record) {
    if (record.freeForm || record.footsteps.count == 0) return;
    ForEachBodyKeyList(record, [&record](auto& list) { record.footsteps.RecordKeyTransitions(*list.track); });
    RecordLegKeyTiming(record);
}

void ApplyKeyFootstepPhases(SkeletonRecord& record, const NewTimes& newTimes) {
    const std::vector<int> times = GetTransitionTimes(record.footsteps);
    const std::vector<FormerFlight> flights = FindFormerFlights(record);
    const RetimedFootsteps retimed(record.footsteps);
    ForEachBodyKeyList(record, [&](auto& list) {
        using List = std::remove_reference_t<decltype(list)>;
        constexpr bool isWay =
            std::is_same_v<List, HorizontalKeyList> || std::is_same_v<List, VerticalKeyList>;
        ApplyKeyFootstepPhasesToTrack(list, record.footsteps, times, retimed, newTimes,
                                      isWay ? KeysOfTransitions::Merge : KeysOfTransitions::Stay);
    });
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
