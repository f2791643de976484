/*
 * Measures how far the body is lowered at its vertical keys, and spreads each dip that stands for
 * itself over the time around it as a straight ramp. Keys become dips by their lowering, less what
 * a step up accounts for; the constructor then drops those that a deeper neighbour explains.
 * Heights are taken over the lower footstep. What is left must stay sorted by time, since lookups
 * search it that way.
 */
#include "kavel/engine/gait/body/body_dips.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numeric>
#include <utility>

#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/gait/keys_beside_poses.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/rig/footstep_frames.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

float GetHeightOverGround(const SkeletonRecord& record, int key) {
    const int time = record.verticalKeys.track->keys[key].time;
    return record.verticalKeys.records[key].comHeight -
           GetLowerFootstepHeightAt(record.footsteps, time, GetLegLength(record));
}

}  // namespace

float TimeToComeDown(float depthInLegLengths) {
    constexpr float kBentKnee = 0.05f, kLunge = 0.25f;
    constexpr float kMoment = 6 * kGaitFrame, kWholeStep = 15 * kGaitFrame;
    // Half-way between the two, at 0.15 leg lengths, it takes 10.5 frames. An infinite depth gives
    // the longest time, 15 frames, which bounds the searches below.
    const float share = std::clamp((depthInLegLengths - kBentKnee) / (kLunge - kBentKnee), 0.0f, 1.0f);
    return kMoment + (kWholeStep - kMoment) * share;
}

// A key that lies on the way to a deeper one has none of its own.
BodyDips::BodyDips(std::vector<Dip> keys, float legLength) : legLength(legLength) {
    constexpr float kNoticeable = 0.001f;  // in leg lengths
    const int count = int(keys.size());
    std::vector<int> deepestFirst(count);
    std::iota(deepestFirst.begin(), deepestFirst.end(), 0);
    // Whether a key is a dip of its own depends on deeper ones, so these have to be settled first.
    // Of equal keys the earlier one goes first.
    std::ranges::stable_sort(deepestFirst, std::greater(), [&](int i) { return keys[i].depth; });
    std::vector<bool> isOwn(count);
    const float longest = TimeToComeDown(INFINITY), least = kNoticeable * legLength;
    for (const int k : deepestFirst) {
        if (keys[k].depth <= least) break;
        const auto isBeside = [&](int other) {
            return other >= 0 && other < count && std::abs(keys[other].time - keys[k].time) < longest;
        };
        const auto isOnWayTo = [&](int other) {
            // With legs of length 1, a dip of 0.25 takes 15 frames: 3 frames beside it the way is
            // 0.2 deep. A key there that is 0.2 deep is dropped, one of 0.22 stays.
            return isOwn[other] && GetDepthOnWay(keys[other], keys[k].time) >= keys[k].depth - least;
        };
        bool isOnWay = false;
        for (const int way : {-1, 1})
            for (int other = k + way; !isOnWay && isBeside(other); other += way) isOnWay = isOnWayTo(other);
        isOwn[k] = !isOnWay;
    }
    for (int k = 0; k < count; ++k)
        if (isOwn[k]) dips.push_back(keys[k]);
}

float BodyDips::GetDepthOnWay(const Dip& dip, int time) const {
    // Below zero farther away than the dip's own time, which callers have to sort out.
    return dip.depth * (1 - float(std::abs(dip.time - time)) / TimeToComeDown(dip.depth / legLength));
}

template <typename Action>
void BodyDips::ForEachWay(int time, Action action) const {
    const float longest = TimeToComeDown(INFINITY);
    const auto first = std::ranges::lower_bound(dips, time - int(longest), {}, &Dip::time);
    for (auto dip = first; dip != dips.end() && float(dip->time - time) <= longest; ++dip)
        if (const float depth = GetDepthOnWay(*dip, time); depth > 0) action(*dip, depth);
}

float BodyDips::GetHeightOnWay(int time, float wanted, float usual) const {
    float lowest = wanted;
    ForEachWay(time, [&](const Dip& dip, float depth) {
        // Wanted 0.85, usually 1, near a dip at 0.7 that is 0.2 deep: the way starts from 0.9, and
        // where it is 0.1 deep the body is at 0.8, not 0.75. It ends at the dip's own height.
        const float from = std::max(wanted, std::min(usual, dip.height + dip.depth));
        lowest = std::min(lowest, std::max(from - depth, dip.height));
    });
    return lowest;
}

float BodyDips::GetDepthAt(int time, float height) const {
    float deepest = 0;
    ForEachWay(time, [&](const Dip& dip, float depth) {
        // A body that is no higher than the dip hasn't come down towards it. Ways that overlap
        // don't add up: the deepest counts.
        if (dip.height < height) deepest = std::max(deepest, depth);
    });
    return deepest;
}

StepUp FindStepUp(const SkeletonRecord& record, int landingKey) {
    constexpr float kStair = 0.1f;  // in leg lengths
    const VerticalKeyList& list = record.verticalKeys;
    const FootprintTrack& footsteps = record.footsteps;
    if (footsteps.sideLists[0].empty() || footsteps.sideLists[1].empty()) return {};
    const auto& phase = list.records[landingKey].phase;
    const int side = phase[0] == TouchDown ? 0 : 1, other = 1 - side;
    if (phase[side] != TouchDown || phase[other] != OnGround) return {};
    int lifted = landingKey + 1;
    while (lifted < int(list.records.size()) && list.records[lifted].phase[other] == OnGround) ++lifted;
    // The keys may end, or the foot be in another phase already, before one has its lift-off.
    if (lifted == int(list.records.size()) || list.records[lifted].phase[other] != LiftOff) return {};
    const auto heightOf = [&](int foot) {
        return footsteps.positions[footsteps.GetFootstepIndexAt(foot, list.track->keys[landingKey].time)].y;
    };
    const float rise = heightOf(side) - heightOf(other);
    // Half a stair, 0.05 leg lengths, gives 0.5; level ground or a step down gives 0, though the
    // lifted key is still told.
    return {lifted, std::clamp(rise / (kStair * GetLegLength(record)), 0.0f, 1.0f)};
}

float GetLoweringOfKey(const SkeletonRecord& record, int key) {
    const VerticalKeyRecord& pose = record.verticalKeys.records[key];
    const float wanted = std::min(pose.legFraction, GetHighestBesidePoses(record, key));
    return std::max(StandingLength(record) * wanted - GetHeightOverGround(record, key), 0.0f);
}

Dip GetDipOfKey(const SkeletonRecord& record, int key) {
    // At half a stair 0.015 leg lengths are forgiven: a lowering of 0.02 leaves a dip of 0.005.
    // The height stays the real one.
    const float forStepUp = FindStepUp(record, key).share * kMostForStepUp * GetLegLength(record);
    return {record.verticalKeys.track->keys[key].time,
            std::max(GetLoweringOfKey(record, key) - forStepUp, 0.0f), GetHeightOverGround(record, key)};
}

float GetWantedHeight(const SkeletonRecord& record, int time, float height, BodyIs body) {
    const float legLength = GetLegLength(record);
    const float overGround =
        height -
        (record.footsteps.count > 0 ? GetLowerFootstepHeightAt(record.footsteps, time, legLength) : 0);
    float depth = 0;
    if (body == BodyIs::AsBefore && record.footsteps.count > 0) {
        const KeyTrack& track = *record.verticalKeys.track;
        std::vector<Dip> keys;
        // Keys are gathered from farther away than a way is long, because a neighbour may itself
        // lie on the way to a deeper key beyond it.
        for (int k = std::max(track.FindKeyAtOrBeforeTime(time - kAroundDips), 0);
             k < track.GetNumKeys() && track.keys[k].time <= time + kAroundDips; ++k)
            keys.push_back(GetDipOfKey(record, k));
        depth = BodyDips(std::move(keys), legLength).GetDepthAt(time, overGround);
    }
    // Adding the depth undoes the dip: at 0.8 on a way 0.1 deep, with a standing length of 1, the
    // result is 0.9.
    return (overGround + depth) / StandingLength(record);
}

}  // namespace kavel
