#include "kavel/engine/gait/body/vertical_key_heights.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <numeric>

#include "kavel/engine/gait/body/body_dips.h"
#include "kavel/engine/gait/body/com_generation.h"
#include "kavel/engine/gait/key_posers.h"
#include "kavel/engine/gait/keys_beside_poses.h"
#include "kavel/engine/gait/legs/foot_depth.h"
#include "kavel/engine/gait/legs/leg_generation.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/two_bone_ik.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/body_on_legs.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/posture/limbs/limb_evaluation.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/airborne_period.h"
#include "kavel/engine/rig/footstep_frames.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"

namespace kavel {

namespace {

constexpr int kRedundant = 10 * kGaitFrame;
constexpr float kFlat = 50;               // tension
constexpr float kDeepestForKnee = 0.25f;  // of the leg's length

// How far a key's body comes down to where its legs reach, and what its height is measured from.
struct Lowering {
    int key;
    Dip dip;
    float wanted = 0;  // over the ground, when it needn't come down
    float ground = 0;
    float supported = 0;
    bool isBeside = false;  // the range that changes: only what lies in that follows it
};

// By the animator. The body may come down on a straight leg, or take its feet along.
bool IsRaised(const VerticalKeyRecord& key) {
    return key.heightFraction > 1.01f;
}

// How far one was raised stays, however the body comes down now: it rises again with its footsteps.
void MeasureHeight(VerticalKeyRecord& key, float ground, float supported) {
    if (!IsRaised(key)) key.heightFraction = (key.comHeight - ground) / supported;
}

void Lower(VerticalKeyList& list, const Lowering& lowering, float depth) {
    VerticalKeyRecord& key = list.records.Edit(lowering.key);
    const float highest = std::max(key.heightFraction, 1.0f);
    key.comHeight -= depth;
    key.height -= depth;
    MeasureHeight(key, lowering.ground, lowering.supported);
    key.heightFraction = std::min(key.heightFraction, highest);  // beside a pose it is out of reach
}

// How high the gait would have the body at each key: the animator's may be lower than the gait's beside it.
std::vector<float> GetUsualHeights(const VerticalKeyList& list, const std::vector<Lowering>& lowerings) {
    std::vector<float> heights(lowerings.size(), INFINITY);
    const auto follow = [&](auto lowering, auto end, auto height) {
        for (float beside = INFINITY; lowering != end; ++lowering, ++height) {
            if (list.track->keys[lowering->key].posedBy != PosedBy::Animator) beside = lowering->wanted;
            *height = std::min(*height, beside);
        }
    };
    follow(lowerings.begin(), lowerings.end(), heights.begin());
    follow(lowerings.rbegin(), lowerings.rend(), heights.rbegin());
    for (std::size_t i = 0; i < heights.size(); ++i)
        if (heights[i] == INFINITY) heights[i] = lowerings[i].wanted;
    return heights;
}

// An animator's pose on footsteps stays where he put it, however far the feet are a moment before or after
// it. The body comes down from there at a pace.
class HeightsOfPoses {
  public:
    explicit HeightsOfPoses(const SkeletonRecord& record) : legLength(GetLegLength(record)) {
        const VerticalKeyList& list = record.verticalKeys;
        for (int k = 0; k < int(list.records.size()); ++k)
            if (list.track->keys[k].posedBy == PosedBy::Animator && !IsInFlight(list.records[k]))
                poses.push_back({list.track->keys[k].time, list.records[k].comHeight});
    }
    float GetLowestAt(int time) const {
        constexpr float kPace = 0.035f / kGaitFrame;  // in leg lengths
        constexpr int kLongest = int(1 / kPace);
        float lowest = -INFINITY;
        for (auto pose = std::ranges::lower_bound(poses, time - kLongest, {}, &Pose::time);
             pose != poses.end() && pose->time <= time + kLongest; ++pose)
            lowest = std::max(lowest, pose->height - kPace * legLength * float(std::abs(time - pose->time)));
        return lowest;
    }

  private:
    struct Pose {
        int time;
        float height;
    };
    std::vector<Pose> poses;
    float legLength;
};

// Keys beside a lowered one come down on the way there, and only at a pace from where the body was posed.
void ComeDownOnTheWay(SkeletonRecord& record, std::vector<Lowering> lowerings,
                      const std::vector<int>& posedTimes) {
    const HeightsOfPoses poses(record);
    const auto getLowest = [&poses](const Lowering& own) {
        return std::min(own.wanted, poses.GetLowestAt(own.dip.time) - own.ground);
    };
    std::vector<Dip> keys;
    for (Lowering& own : lowerings) {
        if (const float rises = getLowest(own) - own.dip.height; rises > 0 && !own.isBeside) {
            own.dip.height += rises;
            own.dip.depth = std::max(own.dip.depth - rises, 0.0f);
            const float keyed = record.verticalKeys.records[own.key].comHeight - own.ground;
            if (keyed < own.dip.height) Lower(record.verticalKeys, own, keyed - own.dip.height);
        }
        keys.push_back(own.dip);
    }
    const BodyDips dips(std::move(keys), GetLegLength(record));
    const auto comesDownBy = [&](int time) {
        int away = INT_MAX;
        for (const int posed : posedTimes) away = std::min(away, std::abs(time - posed));
        return kPaceFromPose * float(away) * GetLegLength(record);
    };
    const std::vector<float> usual = GetUsualHeights(record.verticalKeys, lowerings);
    for (std::size_t i = 0; i < lowerings.size(); ++i) {
        const Lowering& own = lowerings[i];
        if (own.isBeside) continue;
        const int time = own.dip.time;
        const float onWay =
            std::max(dips.GetHeightOnWay(time, own.wanted, usual[i]), own.wanted - comesDownBy(time));
        const float height = std::min(own.dip.height, std::max(onWay, getLowest(own))) + own.ground;
        const float sinks = record.verticalKeys.records[own.key].comHeight - height;
        if (sinks > 0) Lower(record.verticalKeys, own, sinks);
    }
}

// How much nearer to the ankle the hip has to be, for the knee to turn slowly enough between two times. It
// turns the faster the straighter the leg is; bent, it would turn as fast with the hip still nearer.
float FindLowering(const LimbRecord& leg, float kneeAtEdge, float kneeBeside, float fastest) {
    constexpr float kStep = 0.005f, kBent = 0.85f;  // of the leg's length
    const float* lengths = leg.linkLength;
    const auto kneeAt = [&](double reach) {
        const double cosine = (lengths[0] * lengths[0] + lengths[1] * lengths[1] - reach * reach) /
                              (2 * lengths[0] * lengths[1]);
        return ClampedAcos(cosine);
    };
    const double atEdge = TwoBoneReach(kneeAtEdge, lengths), beside = TwoBoneReach(kneeBeside, lengths);
    float depth = 0;
    const double deepest =
        std::min<double>(kDeepestForKnee * leg.totalLength, atEdge - kBent * leg.totalLength);
    while (depth < deepest && kneeAt(atEdge - depth) - kneeAt(beside - depth) > fastest)
        depth += kStep * leg.totalLength;
    return depth;
}

// How far feet hover over footsteps that a straight leg doesn't reach, by the body's key that is nearest in
// time. Where they come down and are lifted it has to reach farthest, also between these keys.
std::vector<float> GetHeightsOfShortLegs(SkeletonRecord& record, int from, int to) {
    const KeyTrack& track = *record.verticalKeys.track;
    std::vector<float> heights(track.keys.size());
    const auto look = [&](int side, int time, int key) {
        heights[key] = std::max(heights[key], GetHeightOfShortLeg(record, side, time));
    };
    for (int side = 0; side < 2; ++side) {
        for (int k = 0; k < int(heights.size()); ++k)
            if (track.keys[k].time >= from && track.keys[k].time <= to) look(side, track.keys[k].time, k);
        for (const StepEntry& step : record.footsteps.sideLists[side])
            for (int time : {step.start, step.End()}) {
                const int before = track.FindKeyAtOrBeforeTime(time), after = before + 1;
                if (time < from || time > to || before < 0 || after >= int(heights.size())) continue;
                if (track.keys[before].time == time) continue;  // seen above
                const bool isNext = track.keys[after].time - time < time - track.keys[before].time;
                look(side, time, isNext ? after : before);
            }
    }
    return heights;
}

}  // namespace

float StandingLength(const SkeletonRecord& record) {
    const auto length = [](const LimbRecord& leg) { return leg.hand.size[AnkleHeight] + leg.totalLength; };
    return std::min(length(record.legs[0]), length(record.legs[1]));
}

void StoreVerticalKeyHeights(SkeletonRecord& record, int firstKey, int lastKey) {
    VerticalKeyList& list = record.verticalKeys;
    lastKey = std::min(lastKey, int(list.records.size()) - 1);
    for (int k = std::max(firstKey, 0); k <= lastKey; ++k) {
        VerticalKeyRecord& key = list.records.Edit(k);
        const int time = list.track->keys[k].time;
        EvaluatePosture(record, time, 1);
        record.comMatrix.origin.y = key.comHeight;
        key.height = record.comOffset.y + key.comHeight;
        key.heightFraction = GetComHeightFraction(record, time);
        const float ground =
            ComputeSupportComHeight(record, record.legStates[0], record.legStates[1], time).ground;
        record.comMatrix.origin.y = key.comHeight;
        key.legFraction = (key.comHeight - ground) / StandingLength(record);
    }
}

void UpdateVerticalKeyHeights(SkeletonRecord& record, int firstKey, int lastKey) {
    const std::vector<float> wanted = GetWantedHeights(record);
    StoreVerticalKeyHeights(record, firstKey, lastKey);
    KeepWantedHeights(record, wanted);
}

std::vector<float> GetWantedHeights(const SkeletonRecord& record) {
    std::vector<float> wanted;
    for (const VerticalKeyRecord& key : record.verticalKeys.records) wanted.push_back(key.legFraction);
    return wanted;
}

void KeepWantedHeights(SkeletonRecord& record, const std::vector<float>& wanted) {
    SharedList<VerticalKeyRecord>& heights = record.verticalKeys.records;
    for (size_t k = 0; k < std::min(heights.size(), wanted.size()); ++k)
        if (wanted[k] > heights[k].legFraction) heights.Edit(k).legFraction = wanted[k];
}

void UpdateVerticalKeysAndLegReach(SkeletonRecord& record, int from, int to, int mode) {
    VerticalKeyList& list = record.verticalKeys;
    if (!list.records.empty()) {
        int first = 0, last = 0;
        list.track->GetKeyRangeForTimes(from, to, &first, &last);
        last = std::min(last, int(list.records.size()) - 1);
        UpdateVerticalKeyHeights(record, first, last);
        for (int k = std::max(first, 0); k <= last; ++k) {
            VerticalKeyRecord& key = list.records.Edit(k);
            const int time = list.track->keys[k].time;
            EvaluatePosture(record, time, mode);
            record.comMatrix.origin.y = key.comHeight;
            EvaluatePelvisKeys(record, time);
            EvaluateLegs(record, time, mode, LimbPass::BeforeLayerSum);
            for (int side = 0; side < 2; ++side)
                if (key.phase[side] < InAir)
                    key.reach[side] = float(Length(record.legs[side].current.endPosition));
        }
    }
    UpdateLegKeyWorldTargets(record, from, to, mode);
}

void ReapplyVerticalKeyHeights(SkeletonRecord& record, int from, int to, HeightOf heightOf) {
    VerticalKeyList& list = record.verticalKeys;
    const int beside = heightOf == HeightOf::LegLengthsWithinReach ? int(TimeToComeDown(INFINITY)) : 0;
    const std::int64_t earliest = std::int64_t(from) - beside, latest = std::int64_t(to) + beside;
    std::vector<Lowering> lowerings;
    std::vector<int> posedTimes;
    for (size_t k = 0; k < list.records.size(); ++k) {
        const int time = list.track->keys[k].time;
        if (time < earliest || time > latest) continue;
        const bool isBeside = time < from || time > to;
        VerticalKeyRecord unchanged;
        if (isBeside) unchanged = list.records[k];
        VerticalKeyRecord& key = isBeside ? unchanged : list.records.Edit(k);
        EvaluateBodyOnLegs(record, time, 0);
        const ComSupport support = ComputeSupportComHeight(record, record.legs[0].current.footstepPhase,
                                                           record.legs[1].current.footstepPhase, time);
        const float ground = support.ground;
        const float supported = record.comMatrix.origin.y - ground;  // at least half a leg's length
        if (adaptLocks[AdaptLockFreeForm] && !record.freeForm && IsFreeFormAtTime(record, time)) {
            key.heightFraction = (key.comHeight - ground) / supported;
            key.legFraction = (key.comHeight - ground) / StandingLength(record);
            posedTimes.push_back(time);
            continue;
        }
        const float highest = std::min(key.legFraction, GetHighestBesidePoses(record, int(k)));
        key.comHeight = StandingLength(record) * highest + ground;
        const bool isOnFoot =
            record.legs[0].current.footstepPhase < InAir || record.legs[1].current.footstepPhase < InAir;
        if (heightOf == HeightOf::LegLengthsWithinReach) {
            constexpr float kNoticeable = 0.001f;  // in leg lengths
            const float wanted = key.comHeight;
            const bool mayStretch = IsRaised(key) || list.track->keys[k].posedBy == PosedBy::Animator;
            const float reached = std::min(supported * std::max(key.heightFraction, 1.0f) + ground,
                                           mayStretch ? INFINITY : support.bentHeight);
            if (isOnFoot && reached < wanted - kNoticeable * GetLegLength(record)) key.comHeight = reached;
            // Knees that snap are only looked for within the range: beside it the body stays as low as it
            // was.
            if (isBeside) key.comHeight = std::min(key.comHeight, list.records[k].comHeight);
            lowerings.push_back({int(k),
                                 {time, wanted - key.comHeight, key.comHeight - ground},
                                 wanted - ground,
                                 ground,
                                 supported,
                                 isBeside});
        }
        MeasureHeight(key, ground, supported);
        key.height = record.comOffset.y + key.comHeight;
    }
    ComeDownOnTheWay(record, lowerings, posedTimes);
}

float GetLoweringAt(const SkeletonRecord& record, int time) {
    float deepest = 0;
    const int before = record.verticalKeys.track->FindKeyAtOrBeforeTime(time);
    for (int k = std::max(before, 0); k <= std::min(before + 1, int(record.verticalKeys.records.size()) - 1);
         ++k)
        deepest = std::max(deepest, GetLoweringOfKey(record, k));
    return deepest / GetLegLength(record);
}

bool LowerBodyOverSnappingKnees(SkeletonRecord& record, int from, int to) {
    constexpr float kFastest = 0.45f;  // in a thirtieth of a second
    constexpr int kBeside = 3 * kGaitFrame;
    constexpr float kHovers = 0.01f, kLowerBy = 1.2f;  // in leg lengths; of what a foot does beyond that
    constexpr float kHangs = 0.05f, kAtAll = 1e-5f;    // in leg lengths
    constexpr int step = kGaitFrame;  // at any frame rate: the same motion bends the same knees
    const auto kneesAt = [&](int time) {
        EvaluateBodyOnLegs(record, time, 1);
        return std::array{record.legs[0].current.joint[ElbowOrKnee],
                          record.legs[1].current.joint[ElbowOrKnee]};
    };
    VerticalKeyList& list = record.verticalKeys;
    const SharedList<Key>& keys = list.track->keys;
    // Who lowers a recording key by key would lower these twice.
    const auto isPosedInRecording = [&](int k) {
        return k >= 0 && k < int(keys.size()) && keys[k].posedBy == PosedBy::Animator &&
               IsKeyedFrameByFrame(*list.track, k);
    };
    const std::vector<float> hovers = GetHeightsOfShortLegs(record, from, to);
    const HeightsOfPoses poses(record);
    std::vector<Lowering> lowerings;
    bool isLowered = false;
    for (int k = 0; k < int(list.records.size()); ++k) {
        const int time = list.track->keys[k].time;
        if (std::int64_t(time) < std::int64_t(from) - kAroundDips || time - kAroundDips > to) continue;
        const Dip dip = GetDipOfKey(record, k);
        const float wanted = dip.height + GetLoweringOfKey(record, k);
        if (time < from || time > to) {
            lowerings.push_back({.key = k, .dip = dip, .wanted = wanted, .isBeside = true});
            continue;
        }
        float depth = 0;
        // Feet that hang far over their footsteps stay out of reach: no knee turns more slowly for that. A
        // raised body takes them along before it would crouch for them.
        const float farthest = IsRaised(list.records[k]) ? kHangs : kDeepestForKnee;
        const bool isInReach = hovers[k] < farthest * GetLegLength(record);
        // Over the steps that the feet stand on, and in the frame in which one lands.
        for (int way : {-1, 1}) {
            if (!isInReach) break;
            const auto isWatched = [&](int side, int away) {
                const int phase = list.records[k].phase[side];
                if (way < 0 && phase == TouchDown) return away <= 2 * step;
                return phase != InAir && (way < 0 || phase != LiftOff);
            };
            if (!isWatched(0, step) && !isWatched(1, step)) continue;
            const int next = k + way;
            if (isPosedInRecording(next)) continue;
            auto knees = kneesAt(time);
            const int untilNext = next >= 0 && next < int(list.records.size())
                                      ? std::abs(list.track->keys[next].time - time)
                                      : kBeside;
            // What lies beyond the next key is up to that one.
            for (int away = step; away <= kBeside && away - step < untilNext; away += step) {
                const auto beside = kneesAt(time + way * away);
                for (int side = 0; side < 2; ++side)
                    if (isWatched(side, away))
                        depth = std::max(
                            depth, FindLowering(record.legs[side], knees[side], beside[side], kFastest));
                knees = beside;
            }
        }
        if (!IsRaised(list.records[k]))
            depth = std::max(depth, kLowerBy * (hovers[k] - kHovers * GetLegLength(record)));
        EvaluateBodyOnLegs(record, time, 0);
        const float ground = ComputeSupportComHeight(record, record.legs[0].current.footstepPhase,
                                                     record.legs[1].current.footstepPhase, time)
                                 .ground;
        const float lowest = std::max(ground + kLowestBody * GetLegLength(record), poses.GetLowestAt(time));
        const float most = std::max(list.records[k].comHeight - lowest, 0.0f);
        isLowered |= std::min(depth, most) > kAtAll * GetLegLength(record);
        // Once the body comes down it does so for feet that hover less, too.
        if (!IsRaised(list.records[k])) depth = std::max(depth, hovers[k]);
        depth = std::min(depth, most);
        lowerings.push_back({k,
                             {time, dip.depth + depth, dip.height - depth},
                             wanted,
                             ground,
                             record.comMatrix.origin.y - ground});
    }
    if (isLowered) ComeDownOnTheWay(record, lowerings, {});
    return isLowered;
}

void RemoveRedundantVerticalKeys(SkeletonRecord& record) {
    VerticalKeyList& list = record.verticalKeys;
    const auto liftsOff = [](const VerticalKeyRecord& key) {
        return key.phase[0] == LiftOff || key.phase[1] == LiftOff;
    };
    const auto touchesDown = [](const VerticalKeyRecord& key) {
        return key.phase[0] == TouchDown || key.phase[1] == TouchDown;
    };
    const auto runsAt = [&record](int time) {
        const auto isThere = [time](const StepSegment& s) { return s.time == time && s.flightMark; };
        return std::ranges::any_of(record.footsteps.segments, isThere);
    };
    int k = 1;
    while (k < int(list.records.size()) - 1) {
        const VerticalKeyRecord& key = list.records[k];
        const bool feetChange = key.phase[0] < InAir && key.phase[1] < InAir && key.phase[0] != key.phase[1];
        const bool inFlight = runsAt(list.track->keys[k].time) && !feetChange;
        const auto gap = [&](int a, int b) { return list.track->keys[b].time - list.track->keys[a].time; };
        bool redundant = false;
        if (touchesDown(list.records[k - 1]) && !liftsOff(key))
            redundant = inFlight && gap(k - 1, k) < kRedundant;
        else if (liftsOff(list.records[k + 1]) && !touchesDown(key))
            redundant = inFlight && gap(k, k + 1) < kRedundant;
        if (redundant)
            list.DeleteKey(k);
        else
            ++k;
    }
}

void FlattenSummits(VerticalKeyList& list) {
    constexpr float kSameHeight = 1.0001f;
    for (size_t k = 1; k + 1 < list.records.size(); ++k) {
        const VerticalKeyRecord& key = list.records[k];
        const float highest = key.comHeight * kSameHeight;
        if (IsInFlight(list, int(k)) || list.records[k - 1].comHeight > highest ||
            list.records[k + 1].comHeight > highest)
            continue;
        list.track->keys.Edit(k).tcb.tension = kFlat;
    }
}

ComHeights SampleComHeights(SkeletonRecord& record) {
    ComHeights heights;
    const SharedList<Key>& keys = record.verticalKeys.track->keys;
    const int frame = KavGetTicksPerFrame();
    VerticalKeyRecord keyed;
    const auto heightAt = [&](int time) {
        if (time < record.footsteps.GetStartTime() || time > record.footsteps.GetEndTime()) {
            EvaluateVerticalAtTime(record, record.verticalKeys, keyed, time);
            return keyed.comHeight;
        }
        EvaluatePosture(record, time, 1);
        return record.comMatrix.origin.y;
    };
    for (const Key& key : keys) heights.atKeys.push_back(heightAt(key.time));
    for (int i = 0; !keys.empty() && keys.front().time + i * frame <= keys.back().time; ++i)
        heights.atFrames.push_back(heightAt(keys.front().time + i * frame));
    return heights;
}

void KeyComHeights(SkeletonRecord& record, const ComHeights& heights) {
    VerticalKeyList& list = record.verticalKeys;
    if (heights.atKeys.empty()) return;
    const int frame = KavGetTicksPerFrame(), start = list.track->keys.front().time;
    const float tolerance = 0.01f * GetLegLength(record);
    const auto frameOf = [&](int k) { return (list.track->keys[k].time - start) / frame; };
    const auto setHeight = [&](VerticalKeyRecord& key, float height) {
        key.height += height - key.comHeight;
        key.comHeight = height;
    };
    for (int k = 0; k < int(list.records.size()); ++k) setHeight(list.records.Edit(k), heights.atKeys[k]);
    RecomputePartTangents(record, part::Vertical, false);

    VerticalKeyRecord pose = list.records[0];
    for (int k = 0; k + 1 < int(list.records.size());) {
        int farthest = -1;
        float distance = tolerance;
        for (int i = frameOf(k) + 1; start + i * frame < list.track->keys[k + 1].time; ++i) {
            EvaluateVerticalAtTime(record, list, pose, start + i * frame);
            if (std::abs(pose.comHeight - heights.atFrames[i]) <= distance) continue;
            distance = std::abs(pose.comHeight - heights.atFrames[i]);
            farthest = i;
        }
        if (farthest < 0) {
            ++k;
            continue;
        }
        EvaluateVerticalAtTime(record, list, pose, start + farthest * frame);
        setHeight(pose, heights.atFrames[farthest]);
        list.InsertKeyAtTime(pose, start + farthest * frame);
        RecomputeLinkKeyTangentsAtTime(record, part::Vertical, LinkTrackSet::All(), k + 1, true);
        k = std::max(k - 1, 0);  // the curve before it has changed, too
    }
}

void GetWidenedKeyRange(const SkeletonRecord& record, int from, int to, int* first, int* last) {
    *first = from;
    *last = to;
    const auto widen = [&](const KeyTrack& track, bool twoKeys) {
        if (track.keys.empty()) return;
        int start = from, end = to;
        if (twoKeys)
            track.ExpandTimeRangeByTwoKeys(from, to, &start, &end);
        else
            track.ExpandTimeRangeByOneKey(from, to, &start, &end);
        *first = std::min(*first, start);
        *last = std::max(*last, end);
    };
    widen(*record.horizontalKeys.track, true);
    widen(*record.turnKeys.track, true);
    widen(*record.verticalKeys.track, false);
}

bool IsInFlight(const VerticalKeyRecord& key) {
    return key.phase[0] == InAir && key.phase[1] == InAir;
}

}  // namespace kavel
