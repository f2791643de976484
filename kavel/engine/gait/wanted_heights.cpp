/*
 * Converts between the height of the body and the fraction of the standing leg length that a
 * vertical key asks for, and keeps those fractions through an edit. The wanted height is that
 * fraction of the standing length above the lower footstep; a key's lowering is how far the body
 * lies below it. A WantedHeights object must be made before the keys change, since it copies their
 * fractions by time, and its two Restore methods write them back into the changed list.
 */
#include "kavel/engine/gait/wanted_heights.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/gait/vertical_key_heights.h"
#include "kavel/engine/rig/footstep_frames.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

float GetLoweringOfKey(const SkeletonRecord& record, int key) {
    const VerticalKeyList& list = record.verticalKeys;
    const float ground =
        GetLowerFootstepHeightAt(record.footsteps, list.track->keys[key].time, GetLegLength(record));
    const float wanted = StandingLength(record) * list.records[key].legFraction + ground;
    // At standing length 40, fraction 0.9 and ground 2, 38 is wanted: a body at 35 is lowered by
    // 3, one at 39 by 0.
    return std::max(wanted - list.records[key].comHeight, 0.0f);
}

float GetWantedHeightAt(const SkeletonRecord& record, int time, float height) {
    const KeyTrack& track = *record.verticalKeys.track;
    if (record.footsteps.count == 0 || track.keys.empty()) return 0;
    const int found = track.FindKeyAtOrBeforeTime(time);
    // Before the first key and behind the last one both indices meet on that key, the length is 0,
    // and its lowering holds unchanged.
    const int before = std::max(found, 0), after = std::min(found + 1, track.GetNumKeys() - 1);
    const int length = track.keys[after].time - track.keys[before].time;
    const float part = length > 0 ? float(time - track.keys[before].time) / float(length) : 0;
    const float lowering = std::lerp(GetLoweringOfKey(record, before), GetLoweringOfKey(record, after), part);
    const float ground = GetLowerFootstepHeightAt(record.footsteps, time, GetLegLength(record));
    return (height + lowering - ground) / StandingLength(record);
}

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
        // Keys may have new times: between 0.8 at 10 and 1.0 at 30, one at 15 gets 0.85.
        const auto [before, after, part] = heights.Around(time);
        list.records.Edit(k).legFraction = std::lerp(before.legFraction, after.legFraction, part);
    }
}

void WantedHeights::RestorePoses(SkeletonRecord& record) const {
    VerticalKeyList& list = record.verticalKeys;
    for (size_t k = 0; k < list.records.size(); ++k) {
        const Height* wanted = heights.Find(list.track->keys[k].time);
        if (!wanted || !wanted->isPosed) continue;
        // Only raises: a key that already asks for more than the pose did keeps its value.
        list.records.Edit(k).legFraction = std::max(list.records[k].legFraction, wanted->legFraction);
    }
}

}  // namespace kavel
