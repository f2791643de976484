#include "kavel/engine/gait/footstep_key_places.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <optional>
#include <type_traits>
#include <utility>
#include <vector>

#include "kavel/engine/gait/body_key_lists.h"
#include "kavel/engine/gait/footstep_keys.h"
#include "kavel/engine/gait/footstep_times.h"
#include "kavel/engine/gait/former_flights.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/gait/legs/leg_key_timing.h"
#include "kavel/engine/gait/own_figure.h"
#include "kavel/engine/gait/time_within_stride.h"
#include "kavel/engine/gait/vertical_key_heights.h"
#include "kavel/engine/gait/ways_to_landings.h"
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

// Poses between two keys of the gait, before and after footsteps got other times.
struct RowOfPoses {
    int last, next;  // those keys
    Interval was, is;

    // As far on the way from one key to the other as it was.
    int EvenTimeOf(int formerTime) const {
        return is.Start() + int(std::lround(double(formerTime - was.Start()) * is.Length() / was.Length()));
    }

    // Whether it is played much faster than it has to, or was so where it gets its time back. The ways to it
    // come first, and a long row stays with the feet beside it.
    bool IsHurried(const SharedList<Key>& keys, const std::vector<int>& even) const {
        constexpr double kMuch = 1.25;
        constexpr int kLong = 50 * kGaitFrame, kWay = 5 * kGaitFrame;
        const bool getsLonger = was.Length() < is.Length();
        if (std::max(was.Length(), is.Length()) > kLong) return false;
        const double scale = getsLonger ? double(was.Length()) / double(is.Length()) : 1;
        if ((even.front() - is.Start()) * scale < kWay || (is.End() - even.back()) * scale < kWay)
            return false;
        for (std::size_t i = 1; i < even.size(); ++i) {
            const int k = last + 1 + int(i), time = keys[k].time - keys[k - 1].time;
            const int share = even[i] - even[i - 1];
            if (getsLonger ? time > kMuch * share : kMuch * time < share) return true;
        }
        return false;
    }
};

std::vector<RowOfPoses> FindRowsOfPoses(const SharedList<Key>& keys, const std::vector<int>& formerTimes) {
    std::vector<RowOfPoses> found;
    for (int last = 0, next = 0; next < int(keys.size()); ++next) {
        if (keys[next].posedBy != PosedBy::Gait) continue;
        if (next - last > 1 && keys[last].posedBy == PosedBy::Gait)
            found.push_back(
                {last, next, {formerTimes[last], formerTimes[next]}, {keys[last].time, keys[next].time}});
        last = next;
    }
    return found;
}

// A hand that waves does so in all of the time that is left, and not in a moment of it. Poses at a landing or
// lift-off stay with that.
template <typename List>
void PlayPosesEvenly(List& list, const std::vector<int>& formerTimes,
                     const std::vector<std::optional<int>>& withLandings) {
    const SharedList<Key>& keys = list.track->keys;
    for (const RowOfPoses& row : FindRowsOfPoses(keys, formerTimes)) {
        bool staysWithFeet = false;
        std::vector<int> even;
        for (int k = row.last + 1; k < row.next; ++k) {
            staysWithFeet |= keys[k].footstepFraction == 0 || withLandings[k];
            even.push_back(row.EvenTimeOf(formerTimes[k]));
        }
        if (staysWithFeet || !row.IsHurried(keys, even)) continue;
        for (int k = row.last + 1; k < row.next; ++k) list.track->SetKeyTime(k, even[k - row.last - 1]);
    }
}

template <typename List>
void LeadUpToLandings(List& list, const std::vector<int>& formerTimes, const FootprintTrack& footsteps,
                      const std::vector<std::optional<int>>& withLandings) {
    std::vector<bool> areAtLandings;
    for (int k = 0; k < list.track->GetNumKeys(); ++k) {
        const Key& key = list.track->keys[k];
        areAtLandings.push_back(key.posedBy == PosedBy::Animator &&
                                (withLandings[k] || key.footstepFraction == 0));
    }
    const WaysToLandings ways = FindWaysToLandings(*list.track, formerTimes, areAtLandings, footsteps);
    for (const auto& [key, time] : ways.places) list.track->SetKeyTime(key, time);
    for (auto key = ways.gone.rbegin(); key != ways.gone.rend(); ++key) list.DeleteKey(*key);
}

template <typename List>
void ApplyKeyFootstepPhasesToTrack(List& list, const FootprintTrack& footsteps, const std::vector<int>& times,
                                   const RetimedFootsteps& retimed, const PosesOfLandings& landings,
                                   const NewTimes& newTimes, KeysOfTransitions merged) {
    const int count = int(times.size());
    const bool isPosed = newTimes && IsPosedInRetimedStride(*list.track, footsteps, times);
    std::vector<int> formerTimes;
    std::vector<std::optional<int>> withLandings;
    for (const Key& key : list.track->keys) {
        formerTimes.push_back(key.time);
        withLandings.push_back(landings.TimeOf(*list.track, key));
    }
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
        else if (withLandings[i])
            list.track->SetKeyTime(i, *withLandings[i]);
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
        if (!isPosed && !adaptLocks[AdaptLockTime]) {
            PlayPosesEvenly(list, formerTimes, withLandings);
            LeadUpToLandings(list, formerTimes, footsteps, withLandings);
        }
    list.PutKeysInOrder();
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
    const FormerFlights flights(record);
    const RetimedFootsteps retimed(record.footsteps);
    const PosesOfLandings landings(record.footsteps);
    ForEachBodyKeyList(record, [&](auto& list) {
        using List = std::remove_reference_t<decltype(list)>;
        constexpr bool isWay =
            std::is_same_v<List, HorizontalKeyList> || std::is_same_v<List, VerticalKeyList>;
        ApplyKeyFootstepPhasesToTrack(list, record.footsteps, times, retimed, landings, newTimes,
                                      isWay ? KeysOfTransitions::Merge : KeysOfTransitions::Stay);
    });
    KeepPosedHeights(record);
    RetimeLegKeysToFootsteps(record);
    if (!adaptLocks[AdaptLockVertical]) flights.FitHeights(record);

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
