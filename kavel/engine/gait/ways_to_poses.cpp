#include "kavel/engine/gait/ways_to_poses.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/key_track.h"

namespace kavel {
namespace {

// How readily a key gives way to others.
double GetWeight(const KeyTrack& track, int k, bool isAtStep) {
    constexpr double kGait = 1, kPose = 4, kPoseAtStep = 100, kEnd = 1e6;
    if (k == 0 || k == track.GetNumKeys() - 1) return kEnd;
    if (track.keys[k].posedBy != PosedBy::Animator) return kGait;
    return isAtStep ? kPoseAtStep : kPose;
}

// How near a key may come to the one before it.
double GetLeastWay(const KeyTrack& track, const std::vector<int>& formerTimes, int k) {
    constexpr int kLongestWay = 10 * kGaitFrame;  // that matters
    constexpr double kHurry = 0.7;
    const Key &key = track.keys[k], &before = track.keys[k - 1];
    const int former = formerTimes[k] - formerTimes[k - 1];
    const bool isWayOfPose = key.posedBy == PosedBy::Animator || before.posedBy == PosedBy::Animator;
    return kHurry *
           (isWayOfPose ? std::min(former, kLongestWay) : std::clamp(key.time - before.time, 0, former));
}

// Keys that lie as near to each other as they may, and so move together.
struct KeyRow {
    double moved;  // from where they would lie if all keys were as near to each other
    double weight;
    int count;
};

KeyRow Join(const KeyRow& a, const KeyRow& b) {
    const double weight = a.weight + b.weight;
    return {(a.moved * a.weight + b.moved * b.weight) / weight, weight, a.count + b.count};
}

}  // namespace

// All keys together stay as near to their times as these ways let them: an isotonic regression.
std::vector<int> GetTimesWithWaysToPoses(const KeyTrack& track, const std::vector<int>& formerTimes,
                                         const std::vector<bool>& areAtSteps) {
    std::vector<double> nearest;  // times, if all keys were as near to each other as they may
    std::vector<KeyRow> rows;
    for (int k = 0; k < track.GetNumKeys(); ++k) {
        nearest.push_back(k == 0 ? 0 : nearest.back() + GetLeastWay(track, formerTimes, k));
        KeyRow row{track.keys[k].time - nearest.back(), GetWeight(track, k, areAtSteps[k]), 1};
        for (; !rows.empty() && rows.back().moved > row.moved; rows.pop_back()) row = Join(rows.back(), row);
        rows.push_back(row);
    }
    std::vector<int> times;
    for (const KeyRow& row : rows)
        for (int i = 0; i < row.count; ++i)
            times.push_back(int(std::lround(nearest[times.size()] + row.moved)));
    return times;
}

}  // namespace kavel
