#include "kavel/engine/editing/heights_beside_poses.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <vector>

#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/key_lists.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// Over footsteps that are gone all keys count as flying, but are no higher than he stands.
constexpr float kOnTiptoe = 1.05f;

std::pair<int, float> GetPlaceInGait(const Key& key) {
    return {key.footstepIndex, key.footstepFraction};
}

}  // namespace

HeightsBesidePoses::HeightsBesidePoses(const VerticalKeyList& former) {
    const SharedList<Key>& keys = former.track->keys;
    for (int k = 0; k < int(keys.size()); ++k) {
        heights[keys[k].time] = former.records[k].legFraction;
        times[GetPlaceInGait(keys[k])] = keys[k].time;
    }
}

std::optional<int> HeightsBesidePoses::FindFormerTime(const Key& key) const {
    const auto found = times.find(GetPlaceInGait(key));
    return found == times.end() ? std::nullopt : std::optional(found->second);
}

void HeightsBesidePoses::LeadOverToPoses(VerticalKeyList& list) const {
    DropPosesBesideEdges(list);
    for (int k = 0; k < int(list.records.size()); ++k)
        if (list.track->keys[k].posedBy == PosedBy::Animator && list.records[k].legFraction <= kOnTiptoe)
            RiseFromPose(list, k);
}

// A pose over a footstep that is gone may come to lie a moment beside that of a landing or lift-off: the hips
// would leap from one to the other.
void HeightsBesidePoses::DropPosesBesideEdges(VerticalKeyList& list) const {
    constexpr int kMoment = 3 * kGaitFrame;
    constexpr float kAlike = 0.05f;  // in leg lengths
    const SharedList<Key>& keys = list.track->keys;
    std::vector<int> edges, others;
    for (int k = 0; k < int(keys.size()); ++k)
        if (keys[k].posedBy == PosedBy::Animator && FindFormerTime(keys[k]))
            (keys[k].footstepFraction == 0 ? edges : others).push_back(k);
    const auto cameNear = [&](int pose, int edge) {
        return std::abs(keys[pose].time - keys[edge].time) <= kMoment &&
               std::abs(*FindFormerTime(keys[pose]) - *FindFormerTime(keys[edge])) > kMoment &&
               std::abs(list.records[pose].legFraction - list.records[edge].legFraction) > kAlike;
    };
    std::erase_if(others, [&](int pose) {
        return std::ranges::none_of(edges, [&](int edge) { return cameNear(pose, edge); });
    });
    for (auto pose = others.rbegin(); pose != others.rend(); ++pose) list.DeleteKey(*pose);
}

// Keys of the gait that came nearer to a crouch lead over into it. One that came past it lies on the way that
// led there, or on from there: a level crouch stays level.
void HeightsBesidePoses::RiseFromPose(VerticalKeyList& list, int pose) const {
    const SharedList<Key>& keys = list.track->keys;
    const std::optional<int> posedAt = FindFormerTime(keys[pose]);
    for (const int next : {-1, 1})
        for (int k = pose + next; posedAt && k >= 0 && k < int(keys.size()); k += next) {
            const std::optional<int> time = FindFormerTime(keys[k]);
            if (keys[k].posedBy != PosedBy::Gait || list.records[k].legFraction > kOnTiptoe || !time) break;
            const int way = keys[k].time - keys[pose].time, formerWay = *time - *posedAt;
            const bool camePast = formerWay * next < 0;
            if (!camePast && std::abs(way) >= std::abs(formerWay)) break;
            float highest = list.records[pose].legFraction + kPaceFromPose * float(std::abs(way));
            if (camePast) {
                const auto [before, after, part] = heights.Around(*posedAt + way);
                highest = std::min(highest, std::lerp(before, after, part));
            }
            if (list.records[k].legFraction > highest) list.records.Edit(k).legFraction = highest;
        }
}

}  // namespace kavel
