#include "kavel/engine/editing/poses_within_reach.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "kavel/engine/editing/merged_keys.h"
#include "kavel/engine/gait/footstep_com_keys.h"
#include "kavel/engine/gait/vertical_key_heights.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/footstep_frames.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// Between the keys of the body's height.
template <typename Height>
float GetBetweenKeys(const VerticalKeyList& list, int time, const Height& heightOf) {
    const int last = int(list.records.size()) - 1, before = list.track->FindKeyAtOrBeforeTime(time);
    const int from = std::clamp(before, 0, last), to = std::clamp(before + 1, 0, last);
    const int start = list.track->keys[from].time, length = list.track->keys[to].time - start;
    const float part = length > 0 ? std::clamp(float(time - start) / float(length), 0.0f, 1.0f) : 0;
    return Lerp(heightOf(list.records[from]), heightOf(list.records[to]), part);
}

// How high straight legs carry the body at a place.
float GetHeightWithinReach(const SkeletonRecord& record, int time, const Vec& place) {
    const FootprintTrack& track = record.footsteps;
    const double length = StandingLength(record);
    double height = length;
    for (int side = 0; side < 2; ++side) {
        if (track.sideLists[side].empty() || track.GetPhaseAt(side, time) >= InAir) continue;
        const Point& foot = track.positions[track.GetFootstepIndexAt(side, time)];
        const double away = std::hypot(place.x - foot.x, place.z - foot.z);
        height = std::min(height, std::sqrt(std::max(length * length - away * away, 0.0)));
    }
    return float(height);
}

}  // namespace

PosesWithinReach::PosesWithinReach(const SkeletonRecord& record) {
    if (record.verticalKeys.records.empty()) return;
    for (const Key& key : record.horizontalKeys.track->keys)
        heights[key.time] = {
            GetBetweenKeys(record.verticalKeys, key.time,
                           [](const VerticalKeyRecord& height) { return height.comHeight; }) -
                GetLowerFootstepHeightAt(record.footsteps, key.time, GetLegLength(record)),
            GetBetweenKeys(record.verticalKeys, key.time, [](const VerticalKeyRecord& height) {
                return height.legFraction;
            }) * StandingLength(record)};
}

void PosesWithinReach::Keep(SkeletonRecord& record) const {
    constexpr float kLower = 0.1f, kBesideWay = 0.05f;  // in leg lengths
    constexpr int kParts = 16;
    const SharedList<HorizontalKeyRecord>& keys = record.horizontalKeys.records;
    const auto isBesideWay = [](const HorizontalKeyRecord& key) { return key.polarDistance > kBesideWay; };
    if (adaptLocks[AdaptLockHorizontal] || std::ranges::none_of(keys, isBesideWay)) return;
    UpdateFootstepMotionInScratch(record);
    HorizontalKeyList path;
    path.Assign(record.horizontalKeys);
    ReapplyHorizontalKeys(record, path, record.scratch->horizontalKeys, GetLegLength(record),
                          record.scratch->turnKeys);
    std::vector<KeyRow> nearer;
    for (int k = 0; k < int(path.records.size()); ++k) {
        const int time = path.track->keys[k].time;
        const auto former = heights.find(time);
        if (former == heights.end() || !isBesideWay(path.records[k]) ||
            record.footsteps.IsInFreeFormPeriod(time))
            continue;
        const Vec way = GetPlaceOverFootsteps(record, time), pose = path.records[k].position;
        const float wanted = std::min(former->second.wanted, GetHeightWithinReach(record, time, way));
        const float lowest = std::min(former->second.reached, wanted - kLower * GetLegLength(record));
        int part = kParts;
        while (part > 0 && GetHeightWithinReach(record, time, Lerp(way, pose, float(part) / kParts)) < lowest)
            --part;
        if (part == kParts) continue;
        record.horizontalKeys.records.Edit(k).polarDistance *= float(part) / kParts;
        if (!nearer.empty() && nearer.back().last == k - 1)
            nearer.back().last = k;
        else
            nearer.push_back({k, k});
    }
    for (const auto [first, last] : nearer)  // keys beside them stay as they are
        JoinBesidePath(record.horizontalKeys, path.track->keys[first].time, path.track->keys[last].time);
}

}  // namespace kavel
