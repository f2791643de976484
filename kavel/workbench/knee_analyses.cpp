#include <algorithm>

#include "kavel/engine/posture/knee_tools.h"
#include "kavel/engine/rig/limb_record.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/workbench/analyses.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

constexpr float kDegree = 0.017453277f;

// The keys of a leg in a range, first and last. The same twice where there are less than two.
std::pair<int, int> KeysWithin(const LimbRecord& leg, const Interval& range) {
    const std::vector<Key>& keys = leg.keys.track->keys;
    const auto isBefore = [](const Key& key, int t) { return key.time < t; };
    const auto isAfter = [](int t, const Key& key) { return t < key.time; };
    const int first = int(std::lower_bound(keys.begin(), keys.end(), range.Start(), isBefore) - keys.begin());
    const int behind = int(std::upper_bound(keys.begin(), keys.end(), range.End(), isAfter) - keys.begin());
    return {first, std::max(first, behind - 1)};
}

}  // namespace

LimbRecord* GetKneeLimbRecord(KavSlaveControl& track) {
    constexpr int kCalf = 1;
    if ((track.part != part::LeftLeg && track.part != part::RightLeg) || track.link != kCalf) return nullptr;
    const NodeKeys keys(track);
    return keys ? GetLimbRecordOfPart(*keys.record, track.part) : nullptr;
}

void KneeWobbleDetector::Analyze(KavSlaveControl& track, const Interval& range) {
    const LimbRecord* leg = GetKneeLimbRecord(track);
    if (!leg) return;
    const auto [first, last] = KeysWithin(*leg, range);
    SetResults(CollectKneeWobbleTimes(*leg, {limits.fluctuationThreshold * kDegree,
                                             limits.frameThreshold * GetTicksPerFrame(), first, last}));
}

void KneeWobbleDetector::AnalyzeTrack(KavSlaveControl& track, bool) {
    Analyze(track, Interval::AllTime());
}

void KneeExtensionDetector::Analyze(KavSlaveControl& track, const Interval& range) {
    const LimbRecord* leg = GetKneeLimbRecord(track);
    if (!leg) return;
    const auto [first, last] = KeysWithin(*leg, range);
    SetResults(CollectKneeExtensionTimes(*leg, first, last, limits.kneeAngle * kDegree));
}

void KneeExtensionDetector::AnalyzeTrack(KavSlaveControl& track, bool) {
    Analyze(track, Interval::AllTime());
}

}  // namespace kavel
