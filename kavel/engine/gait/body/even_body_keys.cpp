/*
 * Finds rows of keys whose times drew together and pulls their places together as well, so that
 * the speed within a row comes near that around it. Rows are key indices: no key may be added or
 * removed between the two steps. Times stay as they are; only horizontal places change.
 */
#include "kavel/engine/gait/body/even_body_keys.h"

#include <algorithm>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

constexpr int kClose = 3 * kGaitFrame, kMostSqueezed = 4 * kGaitFrame;

float GetSpeed(const HorizontalKeyList& path, int a, int b) {
    if (a < 0 || b >= int(path.records.size())) return 0;
    const int ticks = path.track->keys[b].time - path.track->keys[a].time;
    return float(Length(Level(path.records[b].position - path.records[a].position))) /
           float(std::max(ticks, 1));
}

// So that the body goes no faster from one key to the other. Where the motion begins or ends there, it sets
// off or comes to rest nearer to the others.
void GoNoFaster(HorizontalKeyList& path, int first, int last, float fastest) {
    const float own = GetSpeed(path, first, last);
    if (own <= fastest) return;
    // Part 1 keeps the last key in place, 0 the first; within the path both ends give way equally.
    const float part = first == 0 ? 1 : last + 1 == int(path.records.size()) ? 0 : 0.5f;
    const Vec middle = Lerp(path.records[first].position, path.records[last].position, part);
    for (int k = first; k <= last; ++k) {
        Point& position = path.records.Edit(k).position;
        // With own 4 and fastest 1 each key goes 0.75 of the way, which leaves a quarter of the
        // distance.
        position += Level(middle - position) * (1 - fastest / own);
    }
}

float GetSpeedAround(const HorizontalKeyList& path, int first, int last) {
    // Beyond either end of the path the speed counts as 0, so the other side decides.
    return std::max(GetSpeed(path, first - 1, first), GetSpeed(path, last, last + 1));
}

}  // namespace

std::vector<std::pair<int, int>> FindSqueezedKeys(const KeyTrack& path, const std::vector<int>& formerTimes) {
    const SharedList<Key>& keys = path.keys;
    const int count = int(keys.size());
    std::vector<std::pair<int, int>> squeezed;
    if (int(formerTimes.size()) != count || count < 3) return squeezed;
    const auto isSqueezed = [&](int k) {
        return keys[k + 1].time - keys[k].time < formerTimes[k + 1] - formerTimes[k];
    };
    // Rows may share a key: gaps cut from 5 frames to 2 at 0, 2, 4, 6 give {0, 2} and {2, 3}, as 6
    // frames exceed the limit.
    for (int first = 0, last; first + 1 < count; first = std::max(last, first + 1)) {
        last = first;
        while (last + 1 < count && isSqueezed(last) && keys[last + 1].time - keys[last].time <= kClose &&
               keys[last + 1].time - keys[first].time <= kMostSqueezed)
            ++last;
        if (last > first) squeezed.push_back({first, last});
    }
    return squeezed;
}

void GoEvenlyBetweenSqueezedKeys(HorizontalKeyList& path, const std::vector<std::pair<int, int>>& squeezed) {
    constexpr float kFaster = 2;  // less is no jerk, and the animator's keys stay
    constexpr int kTimes = 4;
    for (const auto& [first, last] : squeezed) {
        // Taken before any key of the row moves, since moving the ends changes the speeds around.
        const float fastest = kFaster * GetSpeedAround(path, first, last);
        GoNoFaster(path, first, last, fastest);
        // Slowing one pair shifts a key of the next, hence several rounds; two keys are done
        // already.
        for (int i = 0; i < kTimes && last - first > 1; ++i)
            for (int k = first; k < last; ++k) GoNoFaster(path, k, k + 1, fastest);
    }
}

}  // namespace kavel
