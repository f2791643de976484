/*
 * Chooses the time at which a track is cut when a stretch of time is taken out of it. The
 * animator's keys are first gathered into rows of poses that belong together. Each possible cut is
 * then rated by the poses it loses, next by how much it hurries the ways to and from them, and
 * last by its distance from the time asked for. The tests at the end ask the same keys whether
 * poses lie at or beside the ends of a range.
 */
#include "kavel/engine/gait/time_of_cut.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <tuple>
#include <vector>

#include "kavel/engine/gait/cut_strides.h"
#include "kavel/engine/keys/key_track.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// What an animator posed in one go, with the ways there and on as far as they matter.
struct OwnPoses {
    std::vector<int> times;
    int from, to;
};

std::vector<OwnPoses> FindOwnPoses(const KeyTrack& track) {
    constexpr int kNear = 10 * kGaitFrame;
    std::vector<OwnPoses> rows;
    const SharedList<Key>& keys = track.keys;
    for (int k = 0, last = -1; k < int(keys.size()); ++k) {
        if (keys[k].posedBy != PosedBy::Animator) continue;
        const int time = keys[k].time, before = keys[std::max(k - 1, 0)].time,
                  behind = keys[std::min(k + 1, int(keys.size()) - 1)].time;
        const bool goesOn = last >= 0 && (last == k - 1 || time - keys[last].time <= kNear);
        // A way counts from the key before, but for 12 frames at most. For a single pose at frame
        // 50 between keys at 30 and 56, from is 38 and to is 56.
        if (!goesOn) rows.push_back({{}, std::max(before, time - kLongestWay), 0});
        rows.back().times.push_back(time);
        rows.back().to = std::min(behind, time + kLongestWay);
        last = k;
    }
    return rows;
}

}  // namespace

int GetTimeOfCut(const KeyTrack& track, int time, const CutGap& gap, int earliest, int latest) {
    const int gone = gap.gone, landing = gap.NextLanding(), halfStride = (landing - gap.lastLanding) / 2;
    const int frame = KavGetTicksPerFrame();
    const std::vector<OwnPoses> rows = FindOwnPoses(track);
    const auto getLoss = [&](int cut) {
        int lost = 0, hurried = 0;
        for (const OwnPoses& row : rows) {
            const int count = int(row.times.size()), middle = (row.times.front() + row.times.back()) / 2;
            const int within = int(
                std::ranges::count_if(row.times, [=](int pose) { return cut <= pose && pose < cut + gone; }));
            // With landings at 100 and 140 and 80 gone, half a stride is 20, and rows whose middle
            // lies from 140 up to 200 belong to the footsteps that go.
            const bool isOfGone = landing <= middle && middle < landing - halfStride + gone;
            // Of four such poses it costs one if only three are cut out, and nothing if all are.
            // Of any other row each pose cut out is lost.
            if (within > 0 && !(isOfGone && within == count)) lost += isOfGone ? count - within : within;
            if (within > 0) continue;
            const auto next = std::ranges::lower_bound(row.times, cut);
            if (next == row.times.end()) {
                hurried += std::max(row.to - cut, 0);
            } else if (next == row.times.begin()) {
                hurried += std::max(cut + gone - row.from, 0);
            } else {
                // The cut lies between two poses, which end up way - gone apart. For a way of 30
                // frames and 20 gone, 10 are left of the 12 that matter, so 2 are hurried.
                const int way = *next - *std::prev(next);
                hurried += std::max(std::min(way, kLongestWay) - (way - gone), 0);
            }
        }
        return std::tuple(lost, hurried, std::abs(cut - time));
    };
    int best = time;
    auto least = getLoss(time);
    // Cuts lie whole frames away from the time asked for. With 100, an earliest of 43 and frames
    // of 10, the first is 50. The time itself is the fallback and wins when losses and ways are
    // equal.
    for (int cut = time - (time - earliest) / frame * frame; cut <= latest; cut += frame)
        if (const auto loss = getLoss(cut); cut > track.GetFirstKeyTime() && loss < least)
            best = cut, least = loss;
    return best;
}

bool IsPosed(const KeyTrack& track, int from, int to) {
    return std::ranges::any_of(track.keys, [=](const Key& key) {
        return key.posedBy == PosedBy::Animator && from <= key.time && key.time < to;
    });
}

bool CutsPosesApart(const KeyTrack& track, int from, int to) {
    constexpr int kBeside = 3 * kGaitFrame;
    return IsPosed(track, from, to) &&
           (IsPosed(track, from - kBeside, from) || IsPosed(track, to, to + kBeside));
}

bool GoOnBehind(const KeyTrack& track, int from, int until) {
    constexpr int kDense = 2 * kGaitFrame;
    return IsPosed(track, from, from + kDense) && IsPosed(track, until, until + kDense);
}

}  // namespace kavel
