/*
 * Takes the steepest change of legFraction per tick between neighbouring recorded keys, then
 * lowers keys of a retimed list until no such pair is noticeably steeper.
 */
#include "kavel/engine/editing/recorded_pace.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/gait/key_posers.h"
#include "kavel/engine/keys/key_lists.h"

namespace kavel {
namespace {

// Needs a key before it, so the loops leave out key 0.
float GetRiseTo(const VerticalKeyList& list, int key) {
    return list.records[key].legFraction - list.records[key - 1].legFraction;
}

// From the key before it; 0 when these aren't both recorded.
int GetTicksTo(const VerticalKeyList& list, int key) {
    const SharedList<Key>& keys = list.track->keys;
    return IsNobodys(keys[key - 1]) && IsNobodys(keys[key]) ? keys[key].time - keys[key - 1].time : 0;
}

}  // namespace

RecordedPace::RecordedPace(const VerticalKeyList& former) {
    for (int k = 1; k < int(former.records.size()); ++k)
        if (const int ticks = GetTicksTo(former, k); ticks > 0)
            fastest = std::max(fastest, std::abs(GetRiseTo(former, k)) / float(ticks));
}

void RecordedPace::Keep(VerticalKeyList& list) const {
    constexpr float kNoticeable = 0.001f;  // in leg lengths
    const auto lower = [&](int k, float by) {
        // Keys are only ever lowered; an excess of 0.001 or less stays.
        if (by > kNoticeable) list.records.Edit(k).legFraction -= by;
    };
    const int count = int(list.records.size());
    // Forwards, since each limit builds on the key before, already lowered: at 0.001 per tick, a
    // rise of 0.3 in 100 ticks loses 0.2.
    for (int k = 1; k < count; ++k)
        if (const int ticks = GetTicksTo(list, k); ticks > 0)
            lower(k, GetRiseTo(list, k) - fastest * float(ticks));
    // Backwards for sinking: the earlier key comes down, which can't steepen the rise to it.
    for (int k = count - 1; k > 0; --k)
        if (const int ticks = GetTicksTo(list, k); ticks > 0)
            lower(k - 1, -GetRiseTo(list, k) - fastest * float(ticks));
}

}  // namespace kavel
