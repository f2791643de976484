#include "kavel/engine/editing/posed_body.h"

#include <algorithm>
#include <iterator>
#include <vector>

#include "kavel/engine/gait/body/footstep_com_keys.h"
#include "kavel/engine/gait/key_posers.h"
#include "kavel/engine/gait/values_by_time.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

bool StandsOutOfReach(const SkeletonRecord& record) {
    for (const StepEntry& right : record.footsteps.sideLists[0])
        for (const StepEntry& left : record.footsteps.sideLists[1])
            if (AreOutOfReach(record, left, right)) return true;
    return false;
}

}  // namespace

bool AreOutOfReach(const SkeletonRecord& record, const StepEntry& a, const StepEntry& b) {
    constexpr float kFarthest = 1.05f;  // in leg lengths from one foot to the other
    const std::vector<Point>& places = record.footsteps.positions;
    return a.start < b.End() && b.start < a.End() &&
           Distance(places[a.step], places[b.step]) > kFarthest * GetLegLength(record);
}

PosedBody::PosedBody(const SkeletonRecord& record) {
    const HorizontalKeyList& path = record.horizontalKeys;
    for (size_t k = 0; k < path.records.size(); ++k) keys[path.track->keys[k].time] = path.records[k];
}

void PosedBody::FollowFootsteps(SkeletonRecord& record) const {
    // In leg lengths beside the way, here or at a key next to this one: who is a little beside it stays
    // that much beside the way that the footsteps give now, and who is far from it stays where he is.
    constexpr float kLittle = 0.2f, kFar = 0.3f;
    // By less than the longest step a way may move where the other foot lands first now.
    constexpr float kElsewhere = 1.1f;
    ReapplyComKeysToFootsteps(record);
    // While a gap closes, first in time, footsteps may lie where nobody steps. The body comes back with them.
    if (StandsOutOfReach(record)) return;
    HorizontalKeyList& path = record.horizontalKeys;
    ValuesByTime<Vec> ways;  // to where keys were
    for (size_t k = 0; k < path.records.size(); ++k) {
        const HorizontalKeyRecord& key = path.records[k];
        const auto former = keys.find(path.track->keys[k].time);
        if (former == keys.end() || former->second.polarDistance != key.polarDistance) continue;
        float beside = former->second.polarDistance;
        if (former != keys.begin()) beside = std::max(beside, std::prev(former)->second.polarDistance);
        if (std::next(former) != keys.end())
            beside = std::max(beside, std::next(former)->second.polarDistance);
        const Vec way = former->second.position - key.position;
        if (Length(way) > kElsewhere * GetLegLength(record)) return;
        const bool isPosed = IsOwn(path.track->keys[k], [&] { return !IsRecorded(*path.track, int(k)); });
        ways[former->first] =
            isPosed ? way : way * std::clamp((beside - kLittle) / (kFar - kLittle), 0.0f, 1.0f);
    }
    if (ways.IsEmpty()) return;
    for (size_t k = 0; k < path.records.size(); ++k) {
        const int time = path.track->keys[k].time;
        if (IsLockedInFreeForm(record, time)) continue;
        HorizontalKeyRecord& key = path.records.Edit(k);
        if (key.polarDistance == 0 && !ways.Find(time)) continue;  // new, on the way
        const auto [before, after, part] = ways.Around(time);
        key.position += Lerp(before, after, part);
    }
    StoreHorizontalKeyPolars(path, record.scratch->horizontalKeys, GetLegLength(record),
                             record.scratch->turnKeys);
}

}  // namespace kavel
