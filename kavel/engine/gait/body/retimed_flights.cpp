/*
 * Takes the gait's height keys along when footsteps get other times, and clears away those that no
 * longer serve a flight. FindKeysOfFlights picks the keys, and FlyWithRetimedSteps works out their
 * new times from the saved transitions, holding back those that would pass a key that stays.
 * KeysSetForFlights notes the times of locked keys when it is constructed; DeleteWithoutFlight
 * later looks at those times again and deletes keys that have lost their lock.
 */
#include "kavel/engine/gait/body/retimed_flights.h"

#include <algorithm>
#include <climits>
#include <cstdlib>

#include "kavel/engine/gait/footstep_times.h"
#include "kavel/engine/gait/key_posers.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

// Locked gait keys are always found. Unlocked ones count with the span between locked keys that
// holds them: with 2 and 5 locked, 3 and 4 are found too, but not if the animator posed one of
// them.
std::vector<bool> FindKeysOfFlights(const KeyTrack& heights) {
    const SharedList<Key>& keys = heights.keys;
    const int count = int(keys.size());
    const auto isOfGait = [](const Key& key) { return key.posedBy == PosedBy::Gait; };
    std::vector<bool> found(count);
    for (int k = 0; k < count; ++k) found[k] = keys[k].footstepLocked && isOfGait(keys[k]);
    for (int from = 0, to = 1; to < count; ++to) {
        // The last key closes a span even when it is not locked.
        if (!keys[to].footstepLocked && to != count - 1) continue;
        const int ends = (keys[from].footstepLocked != 0) + (keys[to].footstepLocked != 0);
        const bool isOneStand = keys[to].footstepIndex - keys[from].footstepIndex <= 1;
        // A span at the start or end of the list may have one locked end only; it counts if the
        // footstep indices of its ends are at most one apart.
        if ((ends == 2 || (ends == 1 && isOneStand)) &&
            std::all_of(keys.begin() + from, keys.begin() + to + 1, isOfGait))
            std::fill(found.begin() + from, found.begin() + to + 1, true);
        from = to;
    }
    return found;
}

void FlyWithRetimedSteps(SkeletonRecord& record) {
    const RetimedFootsteps retimed(record.footsteps);
    VerticalKeyList& list = record.verticalKeys;
    const SharedList<Key>& keys = list.track->keys;
    const int count = int(keys.size());
    std::vector<bool> goesAlong = FindKeysOfFlights(*list.track);
    const std::vector<GaitTransition>& former = record.footsteps.savedTransitions;
    // The key's place in its former transition, carried over to the new steps: a fraction of 0.25
    // in one that began at 100 and took 40 is time 110, which is then mapped. A key without a
    // saved transition keeps its time.
    const auto timeOf = [&](const Key& key) {
        const int i = key.footstepIndex;
        if (i < 0 || i >= int(former.size())) return key.time;
        return retimed.TimeOf(former[i].time + double(key.footstepFraction) * former[i].length);
    };
    std::vector<int> times;
    for (int k = 0; k < count; ++k) times.push_back(goesAlong[k] ? timeOf(keys[k]) : keys[k].time);
    // Gives a key its former time back, along with the unlocked moving keys joined to it on both
    // sides. Locked keys end that run.
    const auto stay = [&](int key) {
        const auto isBetween = [&](int k) {
            return k >= 0 && k < count && goesAlong[k] && !keys[k].footstepLocked;
        };
        int first = key, last = key;
        while (isBetween(first - 1)) --first;
        while (isBetween(last + 1)) ++last;
        for (int k = first; k <= last; ++k) times[k] = keys[k].time, goesAlong[k] = false;
    };
    for (int k = 1; k < count;) {
        // Checks only pairs of a moving and a staying key; equal times count as passing as well.
        const bool passes = goesAlong[k - 1] != goesAlong[k] && times[k - 1] >= times[k];
        if (passes) stay(goesAlong[k] ? k : k - 1);
        // Starts over, as keys put back may now clash with earlier ones. This ends because each
        // round leaves at least one key fewer that moves, and none starts moving again.
        k = passes ? 1 : k + 1;
    }
    // The new times are complete before the first is written, so the order checks above saw no
    // half-changed track.
    for (int k = 0; k < count; ++k) list.track->SetKeyTime(k, times[k]);
    list.DeleteInvalidKeys(0, INT_MAX, false);
}

KeysSetForFlights::KeysSetForFlights(const SkeletonRecord& record) {
    const SharedList<Key>& keys = record.verticalKeys.track->keys;
    // Leaves out the first and last key, so both neighbours exist.
    for (int k = 1; k + 1 < int(keys.size()); ++k) {
        if (!keys[k].footstepLocked) continue;
        if (keys[k].posedBy == PosedBy::Gait) ofGait.push_back(keys[k].time);
        if (IsNobodys(keys[k]) && !IsNobodys(keys[k - 1]) && !IsNobodys(keys[k + 1]))
            nobodys.push_back(keys[k].time);
    }
}

void KeysSetForFlights::DeleteWithoutFlight(SkeletonRecord& record) const {
    VerticalKeyList& list = record.verticalKeys;
    const auto isOfNoUse = [&](int key) {
        constexpr int kMoment = 2 * kGaitFrame;
        const SharedList<Key>& keys = list.track->keys;
        const auto isBeside = [&](int other) {
            return other >= 0 && other < int(keys.size()) &&
                   std::abs(keys[other].time - keys[key].time) <= kMoment;
        };
        const auto& phase = list.records[key].phase;
        // The gait's key is of no use once it is unlocked and either has no touch-down or lift-off
        // on any foot or has another key within two gait frames.
        const bool isBetweenEvents =
            std::ranges::none_of(phase, [](int state) { return state == TouchDown || state == LiftOff; });
        return !keys[key].footstepLocked && (isBetweenEvents || isBeside(key - 1) || isBeside(key + 1));
    };
    for (const int time : nobodys) {
        // Searched by time for each entry, since every deletion shifts the indices behind it.
        const int key = list.track->FindKeyAtOrAfterTime(time);
        if (!list.track->keys[key].footstepLocked) list.DeleteKey(key);
    }
    for (const int time : ofGait) {
        const int key = list.track->FindKeyAtOrAfterTime(time);
        if (isOfNoUse(key)) list.DeleteKey(key);
    }
}

}  // namespace kavel
