/*
 * Remembers legFraction by time instead of by index, so that it can be given back after keys were
 * inserted, deleted or moved; the constructor therefore has to run before the edit.
 */
#include "kavel/engine/gait/body/wanted_heights.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

WantedHeights::WantedHeights(const SkeletonRecord& record) {
    const VerticalKeyList& list = record.verticalKeys;
    for (size_t k = 0; k < list.records.size(); ++k) {
        const int time = list.track->keys[k].time;
        heights[time] = {list.records[k].legFraction, record.footsteps.IsInFreeFormPeriod(time)};
    }
}

void WantedHeights::RestoreOverFootsteps(SkeletonRecord& record) const {
    VerticalKeyList& list = record.verticalKeys;
    for (size_t k = 0; k < list.records.size() && !heights.IsEmpty(); ++k) {
        const int time = list.track->keys[k].time;
        if (record.footsteps.IsInFreeFormPeriod(time)) continue;
        // A key between two remembered ones gets a value between theirs: halfway from 0.9 to 1.0
        // it is 0.95.
        const auto [before, after, part] = heights.Around(time);
        list.records.Edit(k).legFraction = std::lerp(before.legFraction, after.legFraction, part);
    }
}

void WantedHeights::RestorePoses(SkeletonRecord& record) const {
    VerticalKeyList& list = record.verticalKeys;
    for (size_t k = 0; k < list.records.size(); ++k) {
        const Height* wanted = heights.Find(list.track->keys[k].time);
        // Poses need a remembered key at exactly their time, and one that was in a free-form
        // period then. The greater fraction wins, so this never lowers one.
        if (!wanted || !wanted->isPosed) continue;
        list.records.Edit(k).legFraction = std::max(list.records[k].legFraction, wanted->legFraction);
    }
}

}  // namespace kavel
