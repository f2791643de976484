#include "kavel/engine/gait/keys_beside_poses.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <vector>

#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/gait/key_posers.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// Those that are near enough to follow a pose, with how far away they are.
template <typename Action>
void ForEachKeyAround(const SharedList<Key>& keys, int key, const Action& action) {
    constexpr int kFarthest = 15 * kGaitFrame;
    for (const int way : {-1, 1})
        for (int k = key + way; k >= 0 && k < int(keys.size()); k += way) {
            const int away = std::abs(keys[k].time - keys[key].time);
            if (away > kFarthest) break;
            action(k, away);
        }
}

// One that took the place of a key of the gait, where a foot lands or leaves, is as far from the next ones as
// that was. In a flight the body goes its own way.
bool IsFollowed(const SkeletonRecord& record, int pose) {
    const VerticalKeyRecord& key = record.verticalKeys.records[pose];
    const int time = record.verticalKeys.track->keys[pose].time;
    const bool flies = IsInFlight(key) && key.dynamicsBlend > 0 && !IsFreeFormAtTime(record, time);
    const auto isEdge = [](int phase) { return phase == TouchDown || phase == LiftOff; };
    return MayBeFollowed(*record.verticalKeys.track, pose) && !flies &&
           std::ranges::none_of(key.phase, isEdge);
}

}  // namespace

bool MayBeFollowed(const KeyTrack& track, int key) {
    return track.keys[key].posedBy == PosedBy::Animator && !IsKeyedFrameByFrame(track, key);
}

float GetWayFromPose(int time) {
    constexpr float kPace = 0.07f, kQuickens = 0.015f;  // in a frame
    constexpr float kQuickening = kPace / (2 * kQuickens);
    const float frames = float(time) / kGaitFrame;
    if (frames < kQuickening) return kQuickens * frames * frames;
    return kPace * (frames - kQuickening / 2);
}

HeightsBesidePoses GetHeightsBesidePoses(const SkeletonRecord& record, int key) {
    const VerticalKeyList& list = record.verticalKeys;
    const SharedList<Key>& keys = list.track->keys;
    HeightsBesidePoses heights;
    if (keys[key].posedBy != PosedBy::Gait) return heights;
    ForEachKeyAround(keys, key, [&](int k, int away) {
        if (!IsFollowed(record, k)) return;
        const float height = list.records[k].legFraction, way = GetWayFromPose(away);
        heights.lowest = std::max(heights.lowest, height - way);
        heights.highest = std::min(heights.highest, height + way);
    });
    return heights;
}

}  // namespace kavel
