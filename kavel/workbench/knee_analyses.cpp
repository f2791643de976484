/*
 * Finds where a leg's knee wobbles or is stretched too far, and reports the times as results for
 * the filters to work on. Both detectors get the leg from the calf's track, turn the time range
 * into key indices and pass these with their limits in radians to the search. Tracks other than a
 * calf's are passed over.
 */
#include <algorithm>
#include <climits>

#include "kavel/engine/math/scalars.h"
#include "kavel/engine/posture/limbs/knee_tools.h"
#include "kavel/engine/rig/limb_record.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/workbench/analyses.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// The keys of a leg in a range, first and last. The same twice where there are less than two.
std::pair<int, int> KeysWithin(const LimbRecord& leg, const Interval& range) {
    // With keys at 0, 160, 320 and 480, a range from 100 to 400 gives first 1 and behind 3, so
    // keys 1 and 2. A range from 170 to 300 holds none: both searches give 2, and the maximum
    // keeps the last from falling below the first.
    const SharedList<Key>& keys = leg.keys.track->keys;
    const int first = int(std::ranges::lower_bound(keys, range.Start(), {}, &Key::time) - keys.begin());
    const int behind = int(std::ranges::upper_bound(keys, range.End(), {}, &Key::time) - keys.begin());
    return {first, std::max(first, behind - 1)};
}

}  // namespace

LimbRecord* GetKneeLimbRecord(KavSlaveControl& track) {
    constexpr int kCalf = 1;
    if ((track.part != part::LeftLeg && track.part != part::RightLeg) || track.link != kCalf) return nullptr;
    const NodeKeys keys(track);
    return keys ? GetLimbRecordOfPart(*keys.record, track.part) : nullptr;
}

KneeWobbleSearch KneeWobbleLimits::Among(int firstKey, int lastKey) const {
    // The limit keeps the product below within an int. At 160 ticks per frame it is 13421772
    // frames.
    const int frames = std::clamp(frameThreshold, 0, INT_MAX / GetTicksPerFrame());
    return {fluctuationThreshold * kRadiansPerDegree, frames * GetTicksPerFrame(), firstKey, lastKey};
}

void KneeWobbleDetector::Analyze(KavSlaveControl& track, const Interval& range) {
    const LimbRecord* leg = GetKneeLimbRecord(track);
    if (!leg) return;
    const auto [first, last] = KeysWithin(*leg, range);
    SetResults(CollectKneeWobbleTimes(*leg, limits.Among(first, last)));
}

void KneeWobbleDetector::AnalyzeTrack(KavSlaveControl& track, bool) {
    Analyze(track, Interval::AllTime());
}

void KneeExtensionDetector::Analyze(KavSlaveControl& track, const Interval& range) {
    const LimbRecord* leg = GetKneeLimbRecord(track);
    if (!leg) return;
    const auto [first, last] = KeysWithin(*leg, range);
    SetResults(CollectKneeExtensionTimes(*leg, first, last, limits.kneeAngle * kRadiansPerDegree));
}

void KneeExtensionDetector::AnalyzeTrack(KavSlaveControl& track, bool) {
    Analyze(track, Interval::AllTime());
}

}  // namespace kavel
