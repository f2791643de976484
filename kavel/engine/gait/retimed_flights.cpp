/*
 * Keeps the body's vertical keys in line with footsteps whose times changed. FlyWithRetimedSteps
 * moves the gait's own keys along with the steps and leaves other keys where they are.
 * KeysSetForFlights works in two stages: it notes key times while the locks are still those of the
 * former steps, and deletes keys that lost their use once locks and phases are up to date.
 */
#include "kavel/engine/gait/retimed_flights.h"

#include <algorithm>
#include <climits>
#include <cstdlib>

#include "kavel/engine/gait/footstep_times.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

void FlyWithRetimedSteps(SkeletonRecord& record) {
    const RetimedFootsteps retimed(record.footsteps);
    VerticalKeyList& list = record.verticalKeys;
    const SharedList<Key>& keys = list.track->keys;
    const int count = int(keys.size());
    std::vector<bool> goesAlong(count);
    std::vector<int> times;
    // Unlocked gait keys go along only between two locked ones. Of locked, unlocked, locked all
    // three move; if the middle key isn't the gait's, `first` is reset and only the outer two do.
    for (int k = 0, first = count; k < count; ++k) {
        times.push_back(keys[k].time);
        if (keys[k].posedBy != PosedBy::Gait) first = count;
        if (keys[k].posedBy != PosedBy::Gait || !keys[k].footstepLocked) continue;
        for (first = std::min(first, k); first < k; ++first) goesAlong[first] = true;
        goesAlong[k] = true;
    }
    for (int k = 0; k < count; ++k)
        if (goesAlong[k]) times[k] = retimed.TimeOf(keys[k].time);
    // Puts a key back to its own time, together with the unlocked keys next to it that went along.
    const auto stay = [&](int key) {
        const auto isBetween = [&](int k) {
            return k >= 0 && k < count && goesAlong[k] && !keys[k].footstepLocked;
        };
        int first = key, last = key;
        while (isBetween(first - 1)) --first;
        while (isBetween(last + 1)) ++last;
        for (int k = first; k <= last; ++k) times[k] = keys[k].time, goesAlong[k] = false;
    };
    // A moved key mustn't reach or pass one that stayed: moved from 100 to 130 before a key at
    // 120, it returns to 100. That may upset an earlier pair, so the scan starts again. Each
    // return clears a mark, so it ends.
    for (int k = 1; k < count;) {
        const bool passes = goesAlong[k - 1] != goesAlong[k] && times[k - 1] >= times[k];
        if (passes) stay(goesAlong[k] ? k : k - 1);
        k = passes ? 1 : k + 1;
    }
    for (int k = 0; k < count; ++k) list.track->SetKeyTime(k, times[k]);
    list.DeleteInvalidKeys(0, INT_MAX, false);
}

KeysSetForFlights::KeysSetForFlights(const SkeletonRecord& record) {
    const SharedList<Key>& keys = record.verticalKeys.track->keys;
    const auto isNobodys = [&](int k) { return keys[k].posedBy == PosedBy::Unknown; };
    for (int k = 1; k + 1 < int(keys.size()); ++k) {
        if (!keys[k].footstepLocked) continue;
        if (keys[k].posedBy == PosedBy::Gait) ofGait.push_back(keys[k].time);
        if (isNobodys(k) && !isNobodys(k - 1) && !isNobodys(k + 1)) nobodys.push_back(keys[k].time);
    }
}

void KeysSetForFlights::DeleteWithoutFlight(SkeletonRecord& record) const {
    VerticalKeyList& list = record.verticalKeys;
    // An unlocked gait key is kept only if it marks a touch down or lift off and has no other key
    // within two gait frames.
    const auto isOfNoUse = [&](int key) {
        constexpr int kMoment = 2 * kGaitFrame;
        const SharedList<Key>& keys = list.track->keys;
        const auto isBeside = [&](int other) {
            return other >= 0 && other < int(keys.size()) &&
                   std::abs(keys[other].time - keys[key].time) <= kMoment;
        };
        const auto& phase = list.records[key].phase;
        const bool isBetweenEvents =
            std::ranges::none_of(phase, [](int state) { return state == TouchDown || state == LiftOff; });
        return !keys[key].footstepLocked && (isBetweenEvents || isBeside(key - 1) || isBeside(key + 1));
    };
    // Keys are found by time, as indices shift with each deletion. These go first, so that they
    // don't count as neighbours of the gait's keys below.
    for (const int time : nobodys) {
        const int key = list.track->FindKeyAtOrAfterTime(time);
        if (!list.track->keys[key].footstepLocked) list.DeleteKey(key);
    }
    for (const int time : ofGait) {
        const int key = list.track->FindKeyAtOrAfterTime(time);
        if (isOfNoUse(key)) list.DeleteKey(key);
    }
}

}  // namespace kavel
