#include "kavel/engine/editing/poses_within_reach.h"

#include <algorithm>
#include <cmath>
#include <iterator>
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

struct Height {
    float reached, wanted;  // over the ground
};

Height GetHeight(const SkeletonRecord& record, const VerticalKeyList& list, int time, float ground) {
    const int last = int(list.records.size()) - 1, before = list.track->FindKeyAtOrBeforeTime(time);
    const int from = std::clamp(before, 0, last), to = std::clamp(before + 1, 0, last);
    const int start = list.track->keys[from].time, length = list.track->keys[to].time - start;
    const float part = length > 0 ? std::clamp(float(time - start) / float(length), 0.0f, 1.0f) : 0;
    const VerticalKeyRecord &a = list.records[from], &b = list.records[to];
    return {float(Lerp(a.comHeight, b.comHeight, part)) - ground,
            float(Lerp(a.legFraction, b.legFraction, part)) * StandingLength(record)};
}

int GetStandingFeet(const FootprintTrack& footsteps, int time) {
    int feet = 0;
    for (int side = 0; side < 2; ++side)
        if (!footsteps.sideLists[side].empty() && footsteps.GetPhaseAt(side, time) < InAir) feet |= 1 << side;
    return feet;
}

// How high over the ground straight legs carry the body at a place.
float GetHeightWithinReach(const SkeletonRecord& record, int time, const Vec& place, float ground) {
    const FootprintTrack& track = record.footsteps;
    const double length = StandingLength(record);
    double height = length;
    for (int side = 0; side < 2; ++side) {
        if (track.sideLists[side].empty() || track.GetPhaseAt(side, time) >= InAir) continue;
        const Point& foot = track.positions[track.GetFootstepIndexAt(side, time)];
        const double away = std::hypot(place.x - foot.x, place.z - foot.z);
        const double rise = std::sqrt(std::max(length * length - away * away, 0.0));
        height = std::min(height, foot.y - ground + rise);
    }
    return float(height);
}

}  // namespace

PosesWithinReach::PosesWithinReach(const SkeletonRecord& record) {
    heights.Assign(record.verticalKeys);
    const std::vector<GaitTransition>& former = record.footsteps.savedTransitions;
    for (const Key& key : record.horizontalKeys.track->keys) {
        const int i = key.footstepIndex;
        if (i < 0 || i >= int(former.size())) continue;
        const bool isLeaving = i > 0 && key.footstepFraction == 0;  // who did just then still stood
        supports[key.time] = former[i].support | (isLeaving ? former[i - 1].support : 0);
    }
}

PosesWithinReach::PosesWithinReach(const SkeletonRecord& record, const FootprintTrack& former) {
    heights.Assign(record.verticalKeys);
    for (const Key& key : record.horizontalKeys.track->keys)
        supports[key.time] = GetStandingFeet(former, key.time);
}

bool PosesWithinReach::IsCarriedOtherwise(const SkeletonRecord& record, int time) const {
    const auto next = supports.lower_bound(time);
    int stood = next == supports.end() ? 0 : next->second;
    if (next == supports.end() || next->first != time)
        stood &= next == supports.begin() ? stood : std::prev(next)->second;
    return (GetStandingFeet(record.footsteps, time) & ~stood) != 0;
}

void PosesWithinReach::Keep(SkeletonRecord& record) const {
    constexpr float kLower = 0.1f, kBesideWay = 0.05f;  // in leg lengths
    constexpr int kParts = 16;
    const SharedList<HorizontalKeyRecord>& keys = record.horizontalKeys.records;
    const auto isBesideWay = [](const HorizontalKeyRecord& key) { return key.polarDistance > kBesideWay; };
    if (adaptLocks[AdaptLockHorizontal] || std::ranges::none_of(keys, isBesideWay) || heights.records.empty())
        return;
    UpdateFootstepMotionInScratch(record);
    HorizontalKeyList path;
    path.Assign(record.horizontalKeys);
    ReapplyHorizontalKeys(record, path, record.scratch->horizontalKeys, GetLegLength(record),
                          record.scratch->turnKeys);
    const SharedList<Key>& times = path.track->keys;
    const auto isHighEnough = [&](int time, const Vec& beside) {
        const float ground = GetLowerFootstepHeightAt(record.footsteps, time, GetLegLength(record));
        const Vec way = GetPlaceOverFootsteps(record, time);
        const Height was = GetHeight(record, heights, time, ground);
        const float onWay = GetHeightWithinReach(record, time, way, ground);
        const float lowest =
            std::min(was.reached, std::min(was.wanted, onWay) - kLower * GetLegLength(record));
        return GetHeightWithinReach(record, time, way + beside, ground) >= lowest;
    };
    std::vector<KeyRow> nearer;
    for (int k = 0; k < int(times.size()); ++k) {
        const int time = times[k].time;
        if (!isBesideWay(path.records[k]) || record.footsteps.IsInFreeFormPeriod(time) ||
            !IsCarriedOtherwise(record, time))
            continue;
        const Vec pose = path.records[k].position - GetPlaceOverFootsteps(record, time);
        int part = kParts;
        while (part > 0 && !isHighEnough(time, pose * (float(part) / kParts))) --part;
        if (part == kParts) continue;
        record.horizontalKeys.records.Edit(k).polarDistance *= float(part) / kParts;
        AddToRows(nearer, k, 1);
    }
    for (const auto [first, last] : nearer)  // keys beside them stay as they are
        JoinBesidePath(record.horizontalKeys, times[first].time, times[last].time);
}

}  // namespace kavel
