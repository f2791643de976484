#include "kavel/engine/gait/ways_to_landings.h"

#include <algorithm>
#include <cstdlib>

#include "kavel/engine/gait/footstep_times.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/key_track.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

constexpr int kWayOut = 3 * kGaitFrame, kWayToPose = 10 * kGaitFrame, kHurried = 5 * kGaitFrame;

// From a key before the gap to the pose. The ways from the one and to the other last as long as they did, and
// what is between them gets longer or shorter.
struct TimeBeforePose {
    int start, end;
    int Length() const { return end - start; }
};

int GetPlace(int time, const TimeBeforePose& was, const TimeBeforePose& is) {
    const int shorter = std::min(was.Length(), is.Length());
    const int wayOut = std::min(kWayOut, shorter / 5), wayToPose = std::min(kWayToPose, 2 * shorter / 3);
    if (time - was.start <= wayOut) return is.start + time - was.start;
    if (was.end - time <= wayToPose) return is.end - (was.end - time);
    const double part = double(time - was.start - wayOut) / (was.Length() - wayOut - wayToPose);
    return is.start + wayOut + int(part * (is.Length() - wayOut - wayToPose) + 0.5);
}

bool IsHurried(int way, int formerWay) { return way < std::min(formerWay, kHurried); }

}  // namespace

WaysToLandings FindWaysToLandings(const KeyTrack& track, const std::vector<int>& formerTimes,
                                  const std::vector<bool>& areAtLandings, const RetimedFootsteps& back) {
    WaysToLandings ways;
    const SharedList<Key>& keys = track.keys;
    const auto isBetweenFrames = [](int time) { return time % KavGetTicksPerFrame() != 0; };
    for (int pose = 2; pose < int(keys.size()); ++pose) {
        if (!areAtLandings[pose]) continue;
        const int end = keys[pose].time, formerEnd = formerTimes[pose];
        int first = pose;
        while (first > 1 && IsHurried(end - keys[first - 1].time, formerEnd - formerTimes[first - 1]))
            --first;
        const bool closes = first < pose;
        while (!closes && first > 1 && keys[first - 1].posedBy == PosedBy::Animator &&
               isBetweenFrames(formerTimes[first - 1]))
            --first;
        const TimeBeforePose was{formerTimes[first - 1], formerEnd}, is{keys[first - 1].time, end};
        if (was.Length() <= 0 || is.Length() <= 0 || (!closes && is.Length() <= was.Length())) continue;
        for (int k = first; k < pose; ++k) {
            int time = GetPlace(formerTimes[k], was, is);
            if (closes) {
                if (keys[k].posedBy == PosedBy::Gait)
                    ways.gone.push_back(k);
                else
                    ways.places.push_back({k, isBetweenFrames(time) ? time : time + 1});
            } else if (IsHurried(formerEnd - back.TimeOf(time), end - time)) {
                const int frame = RoundToFrame(time), rounding = 2 * is.Length() / was.Length() + 2;
                if (std::abs(frame - time) <= rounding * 2) time = frame;
                ways.places.push_back({k, time});
            }
        }
    }
    return ways;
}

}  // namespace kavel
