#include "kavel/engine/gait/ways_to_landings.h"

#include <algorithm>
#include <utility>

#include "kavel/engine/gait/footstep_times.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/key_track.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

constexpr int kWayOut = 3 * kGaitFrame, kWayToPose = 10 * kGaitFrame, kHurried = 7 * kGaitFrame;
// Runs fly for less than the one. A stride that got longer, and is as long as before, leaves no more than the
// other: poses around a swing stay there.
constexpr int kGap = 8 * kGaitFrame, kLongGap = 20 * kGaitFrame;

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

// How long no foot had been on the ground before the last landing up to a time, as it was and as it is.
int GetFormerTimeInAir(const FootprintTrack& footsteps, int time) {
    const std::vector<GaitTransition>& former = footsteps.savedTransitions;
    int inAir = 0;
    for (std::size_t i = 1; i < former.size() && former[i].time <= time; ++i)
        if (former[i].support & ~former[i - 1].support)
            inAir = former[i - 1].support == 0 ? former[i].time - former[i - 1].time : 0;
    return inAir;
}

int GetTimeInAir(const FootprintTrack& footsteps, int time) {
    int landing = 0, liftOff = 0;
    for (const StepList& steps : footsteps.sideLists)
        for (const StepEntry& step : steps)
            if (step.start <= time) landing = std::max(landing, step.start);
    for (const StepList& steps : footsteps.sideLists)
        for (const StepEntry& step : steps)
            if (step.start < landing) liftOff = std::max(liftOff, step.End());
    return landing - liftOff;
}

bool IsHurried(int way, int formerWay) {
    return way < std::min(formerWay, kHurried);
}

}  // namespace

WaysToLandings FindWaysToLandings(const KeyTrack& track, const std::vector<int>& formerTimes,
                                  const std::vector<bool>& areAtLandings, const FootprintTrack& footsteps) {
    WaysToLandings ways;
    const SharedList<Key>& keys = track.keys;
    int last = 1;  // up to this one they have their places
    for (int pose = 2; pose < int(keys.size()); ++pose) {
        if (!areAtLandings[pose]) continue;
        const int end = keys[pose].time, formerEnd = formerTimes[pose];
        const int wasInAir = GetFormerTimeInAir(footsteps, formerEnd), isInAir = GetTimeInAir(footsteps, end);
        if (isInAir >= wasInAir || wasInAir < kGap) continue;
        int first = pose;
        while (first > last && IsHurried(end - keys[first - 1].time, formerEnd - formerTimes[first - 1]))
            --first;
        const auto getTimes = [&] {
            return std::pair(TimeBeforePose{formerTimes[first - 1], formerEnd},
                             TimeBeforePose{keys[first - 1].time, end});
        };
        // From a key of the gait right before all this the part would leap into it.
        const int begin = int(std::find_if(keys.begin() + first, keys.begin() + pose,
                                           [](const Key& key) { return key.posedBy == PosedBy::Animator; }) -
                              keys.begin());
        const auto leapsFromGait = [&] {
            const auto [was, is] = getTimes();
            return keys[first - 1].posedBy == PosedBy::Gait && was.Length() > 0 && is.Length() > 0 &&
                   IsHurried(GetPlace(formerTimes[begin], was, is) - is.start,
                             formerTimes[begin] - was.start);
        };
        while (begin < pose && first > last && leapsFromGait()) --first;
        if (keys[first - 1].posedBy != PosedBy::Gait && wasInAir < kLongGap) continue;
        const auto [was, is] = getTimes();
        if (was.Length() <= 0 || is.Length() <= 0) continue;
        for (int k = first; k < pose; ++k)
            if (keys[k].posedBy == PosedBy::Gait)
                ways.gone.push_back(k);
            else
                ways.places.push_back({k, GetPlace(formerTimes[k], was, is)});
        last = pose;
    }
    return ways;
}

}  // namespace kavel
