/*
 * Keeps each vertical key's height in line with two relative measures: legFraction, the height
 * over the ground that the body is meant to have, in standing lengths, and heightFraction, its
 * height against what the legs support. For new heights the fractions are measured from the
 * height; after a change of legs or footsteps ReapplyVerticalKeyHeights goes the other way and
 * derives the height from legFraction. legFraction may thus lie above the present height, and that
 * difference is the lowering that spreads to keys nearby. Measuring evaluates postures in the
 * record itself, so its current posture is another one afterwards.
 */
#include "kavel/engine/gait/body/vertical_key_heights.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numeric>

#include "kavel/engine/gait/body/com_generation.h"
#include "kavel/engine/gait/keys_beside_poses.h"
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
#include "platform/host/core/scene_time.h"

namespace kavel {

namespace {

// Measured to the neighbouring touch-down or lift-off. The comparison is strict, so a key exactly
// this far away stays.
constexpr int kRedundant = 10 * kGaitFrame;

// By the animator. The body may come down on a straight leg, or take its feet along.
bool IsRaised(const VerticalKeyRecord& key) {
    // At 1 the body is just as high as its legs support it; up to a hundredth more still counts as
    // supported.
    return key.heightFraction > 1.01f;
}

// How far one was raised stays, however the body comes down now: it rises again with its footsteps.
void MeasureHeight(VerticalKeyRecord& key, float ground, float supported) {
    // With the ground at 0, a supported height of 0.8 and a body at 0.6 this gives 0.75. A key at
    // 1.2 keeps its 1.2.
    if (!IsRaised(key)) key.heightFraction = (key.comHeight - ground) / supported;
}

float GetGroundAt(const SkeletonRecord& record, int key) {
    return GetLowerFootstepHeightAt(record.footsteps, record.verticalKeys.track->keys[key].time,
                                    GetLegLength(record));
}

// How much lower the body is at a key than it would be over nearer footsteps.
float GetLoweringOfKey(const SkeletonRecord& record, int key) {
    // The wanted height is capped by the poses nearby, so what they take off it doesn't count as
    // lowering. With a standing length of 1, a wanted 0.95 and a body 0.85 over the ground the
    // result is 0.1. A body above the wanted height gives 0, never a negative lowering.
    const VerticalKeyRecord& pose = record.verticalKeys.records[key];
    const float wanted = std::min(pose.legFraction, GetHeightsBesidePoses(record, key).highest);
    return std::max(StandingLength(record) * wanted - (pose.comHeight - GetGroundAt(record, key)), 0.0f);
}

// To each lowered key around a time, with how far the body has come down for it by then.
template <typename Action>
void ForEachWayDown(const SkeletonRecord& record, int time, const Action& action) {
    // The depth shrinks with distance on either side. A key lowered by 0.1 leg lengths still
    // counts for 0.049 three gait frames away and for nothing at six. The window of 30 frames
    // covers lowerings of up to 0.51 leg lengths; the slope of a deeper one is cut off at its
    // edge.
    constexpr float kPace = 0.017f / kGaitFrame;  // in leg lengths
    constexpr int kLongest = 30 * kGaitFrame;
    const KeyTrack& track = *record.verticalKeys.track;
    for (int k = track.FindKeyAtOrAfterTime(time - kLongest);
         k < track.GetNumKeys() && track.keys[k].time <= time + kLongest; ++k) {
        const float depth = GetLoweringOfKey(record, k) -
                            kPace * float(std::abs(track.keys[k].time - time)) * GetLegLength(record);
        if (depth > 0) action(k, depth);
    }
}

}  // namespace

float StandingLength(const SkeletonRecord& record) {
    const auto length = [](const LimbRecord& leg) { return leg.hand.size[AnkleHeight] + leg.totalLength; };
    return std::min(length(record.legs[0]), length(record.legs[1]));
}

// Both ends of the range are clamped, so the defaults take in the whole list and an empty one is
// left alone. legFraction is overwritten here; whoever needs the former one has to fetch it first,
// as UpdateVerticalKeyHeights does.
void StoreVerticalKeyHeights(SkeletonRecord& record, int firstKey, int lastKey) {
    VerticalKeyList& list = record.verticalKeys;
    lastKey = std::min(lastKey, int(list.records.size()) - 1);
    for (int k = std::max(firstKey, 0); k <= lastKey; ++k) {
        VerticalKeyRecord& key = list.records.Edit(k);
        const int time = list.track->keys[k].time;
        EvaluatePosture(record, time);
        // The fraction is to be measured for the key's own height, not for the one at which the
        // evaluation left the body.
        record.comMatrix.origin.y = key.comHeight;
        // The two heights of a key differ by the body's offset at that moment. Code that later
        // moves one has to move the other by the same amount.
        key.height = record.comOffset.y + key.comHeight;
        key.heightFraction = GetComHeightFraction(record, time);
        const float ground =
            ComputeSupportComHeight(record, record.legStates[0], record.legStates[1], time).ground;
        // Whatever the calls above left in the matrix, the record ends with the body at the key's
        // height.
        record.comMatrix.origin.y = key.comHeight;
        key.legFraction = (key.comHeight - ground) / StandingLength(record);
    }
}

void UpdateVerticalKeyHeights(SkeletonRecord& record, int firstKey, int lastKey) {
    // Fetched before the keys are measured, which overwrites them. Afterwards the greater value
    // wins: a wanted 0.95 outlasts a measured 0.85, but a measured 0.97 replaces it.
    const std::vector<float> wanted = GetWantedHeights(record);
    StoreVerticalKeyHeights(record, firstKey, lastKey);
    KeepWantedHeights(record, wanted);
}

std::vector<float> GetWantedHeights(const SkeletonRecord& record) {
    std::vector<float> wanted;
    for (const VerticalKeyRecord& key : record.verticalKeys.records) wanted.push_back(key.legFraction);
    return wanted;
}

// Values and keys are matched by index, so no key may be inserted or deleted since
// GetWantedHeights. If the lengths differ, the surplus is ignored.
void KeepWantedHeights(SkeletonRecord& record, const std::vector<float>& wanted) {
    SharedList<VerticalKeyRecord>& heights = record.verticalKeys.records;
    for (size_t k = 0; k < std::min(heights.size(), wanted.size()); ++k)
        if (wanted[k] > heights[k].legFraction) heights.Edit(k).legFraction = wanted[k];
}

void UpdateVerticalKeysAndLegReach(SkeletonRecord& record, int from, int to) {
    VerticalKeyList& list = record.verticalKeys;
    if (!list.records.empty()) {
        int first = 0, last = 0;
        list.track->GetKeyRangeForTimes(from, to, &first, &last);
        last = std::min(last, int(list.records.size()) - 1);
        UpdateVerticalKeyHeights(record, first, last);
        for (int k = std::max(first, 0); k <= last; ++k) {
            VerticalKeyRecord& key = list.records.Edit(k);
            const int time = list.track->keys[k].time;
            EvaluatePosture(record, time);
            // The legs are evaluated from the pelvis, and that from the body, so the key's height
            // has to be in place before either. A foot in the air keeps the reach that was stored
            // for it.
            record.comMatrix.origin.y = key.comHeight;
            EvaluatePelvisKeys(record, time);
            EvaluateLegs(record, time, FootHold::OnPivots, LimbPass::BeforeLayerSum);
            for (int side = 0; side < 2; ++side)
                if (key.phase[side] < InAir)
                    key.reach[side] = float(Length(record.legs[side].current.endPosition));
        }
    }
    // Leg keys in the range need this even if there are no vertical keys.
    UpdateLegKeyWorldTargets(record, from, to);
}

// The first pass gives each key in the range its height from legFraction, within reach if asked.
// The second one smooths the way down to lowered keys, and takes in just those that the first one
// collected: none for LegLengths, and none that an animator posed.
void ReapplyVerticalKeyHeights(SkeletonRecord& record, int from, int to, HeightOf heightOf) {
    VerticalKeyList& list = record.verticalKeys;
    struct Height {
        int key;
        float ground, supported;
    };
    std::vector<Height> heights;
    for (size_t k = 0; k < list.records.size(); ++k) {
        const int time = list.track->keys[k].time;
        if (time < from || time > to) continue;
        VerticalKeyRecord& key = list.records.Edit(k);
        EvaluateBodyOnLegs(record, time, FootHold::AsKeyed);
        const ComSupport support = ComputeSupportComHeight(record, record.legs[0].current.footstepPhase,
                                                           record.legs[1].current.footstepPhase, time);
        const float ground = support.ground;
        const float supported = record.comMatrix.origin.y - ground;  // at least half a leg's length
        // Freely posed keys under this lock keep their height, and both fractions are measured
        // anew from it, even that of a raised body.
        if (adaptLocks[AdaptLockFreeForm] && !record.freeForm && IsFreeFormAtTime(record, time)) {
            key.heightFraction = (key.comHeight - ground) / supported;
            key.legFraction = (key.comHeight - ground) / StandingLength(record);
            continue;
        }
        const float highest = std::min(key.legFraction, GetHeightsBesidePoses(record, int(k)).highest);
        key.comHeight = StandingLength(record) * highest + ground;
        const bool isOnFoot =
            record.legs[0].current.footstepPhase < InAir || record.legs[1].current.footstepPhase < InAir;
        const bool isPosed = list.track->keys[k].posedBy == PosedBy::Animator;
        const bool mayComeDown = heightOf == HeightOf::LegLengthsWithinReach && !isPosed;
        if (heightOf == HeightOf::LegLengthsWithinReach && isOnFoot) {
            // The legs' support caps the height, times heightFraction if that is above 1: with 0.9
            // supported, a fraction of 1.2 allows 1.08, while one of 0.8 still allows 0.9. A
            // gait's key that isn't raised has to stay below bentHeight as well. An animator's key
            // is capped here, too, though it is left out of the second pass.
            const bool mayStretch = IsRaised(key) || list.track->keys[k].posedBy != PosedBy::Gait;
            key.comHeight = std::min({key.comHeight, supported * std::max(key.heightFraction, 1.0f) + ground,
                                      mayStretch ? INFINITY : support.bentHeight});
        }
        MeasureHeight(key, ground, supported);
        key.height = record.comOffset.y + key.comHeight;
        if (mayComeDown) heights.push_back({int(k), ground, supported});
    }
    // It would drop in the frame in which a foot lifts off or comes down far away, and jump up behind it. On
    // its way there it comes no lower than it gets, and from a pose only as fast as it rises to one.
    std::vector<float> heightsOnWay;
    for (const Height& own : heights) {
        // Adding its own lowering gives the height that the key would have without any. In leg
        // lengths: if that is 0.95, and a key three gait frames away came down by 0.1 to 0.85,
        // this one may be at 0.901. The other key's own height is the limit, however deep the
        // slope would lead.
        const float wanted = list.records[own.key].comHeight - own.ground + GetLoweringOfKey(record, own.key);
        float lowest = wanted;
        ForEachWayDown(record, list.track->keys[own.key].time, [&](int k, float depth) {
            const float dip = list.records[k].comHeight - GetGroundAt(record, k);
            lowest = std::min(lowest, std::max(wanted - depth, dip));
        });
        const float besidePoses = StandingLength(record) * GetHeightsBesidePoses(record, own.key).lowest;
        // Poses nearby set a floor, but not above the wanted height.
        lowest = std::max(lowest, std::min(wanted, besidePoses));
        // Collected before any key is changed, so that each is compared with the heights of the
        // first pass and not with neighbours that have already sunk.
        heightsOnWay.push_back(lowest + own.ground);
    }
    for (std::size_t i = 0; i < heights.size(); ++i) {
        const auto [k, ground, supported] = heights[i];
        // This is negative where the floor beside poses lies above the key, which then rises.
        const float sinks = list.records[k].comHeight - heightsOnWay[i];
        if (sinks == 0) continue;
        VerticalKeyRecord& key = list.records.Edit(k);
        key.comHeight -= sinks;
        key.height -= sinks;
        MeasureHeight(key, ground, supported);
    }
}

float GetLoweringAt(const SkeletonRecord& record, int time) {
    float deepest = 0;
    // Ways down that overlap don't add up; the deepest one counts. Without any the result is 0.
    ForEachWayDown(record, time, [&](int, float depth) { deepest = std::max(deepest, depth); });
    return deepest / GetLegLength(record);
}

// Without footsteps there is no ground to measure from, and the height counts from 0. Otherwise a
// body at 0.85 over the ground that is lowered by 0.1 gives 0.95 for AsBefore and 0.85 for Posed,
// with a standing length of 1.
float GetWantedHeight(const SkeletonRecord& record, int time, float height, BodyIs body) {
    if (record.footsteps.count == 0) return height / StandingLength(record);
    const float legLength = GetLegLength(record);
    const float lowering = body == BodyIs::AsBefore ? GetLoweringAt(record, time) * legLength : 0;
    return (height - GetLowerFootstepHeightAt(record.footsteps, time, legLength) + lowering) /
           StandingLength(record);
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
    // The first key and the last one are never candidates, so each candidate has a neighbour on
    // both sides.
    int k = 1;
    while (k < int(list.records.size()) - 1) {
        const VerticalKeyRecord& key = list.records[k];
        // A key at which both feet are on the ground in different phases marks a step and stays.
        const bool feetChange = key.phase[0] < InAir && key.phase[1] < InAir && key.phase[0] != key.phase[1];
        const bool inFlight = runsAt(list.track->keys[k].time) && !feetChange;
        const auto gap = [&](int a, int b) { return list.track->keys[b].time - list.track->keys[a].time; };
        bool redundant = false;
        // A key that isn't a lift-off may go shortly after a touch-down, and one that isn't a
        // touch-down shortly before a lift-off. Only the first case that fits is tested.
        if (touchesDown(list.records[k - 1]) && !liftsOff(key))
            redundant = inFlight && gap(k - 1, k) < kRedundant;
        else if (liftsOff(list.records[k + 1]) && !touchesDown(key))
            redundant = inFlight && gap(k, k + 1) < kRedundant;
        // After a deletion the next key moves to this index and is compared with the same
        // predecessor. Behind a touch-down at frame 0, candidates at 4 and 8 both go, while one at
        // 12 stays.
        if (redundant)
            list.DeleteKey(k);
        else
            ++k;
    }
}

ComHeights SampleComHeights(SkeletonRecord& record) {
    ComHeights heights;
    const SharedList<Key>& keys = record.verticalKeys.track->keys;
    const int frame = GetTicksPerFrame();
    VerticalKeyRecord keyed;
    const auto heightAt = [&](int time) {
        if (time < record.footsteps.GetStartTime() || time > record.footsteps.GetEndTime()) {
            EvaluateVerticalAtTime(record, record.verticalKeys, keyed, time);
            return keyed.comHeight;
        }
        EvaluatePosture(record, time);
        return record.comMatrix.origin.y;
    };
    for (const Key& key : keys) heights.atKeys.push_back(heightAt(key.time));
    // Frames are counted from the first key. If the last one lies 3.5 frames behind it, the
    // samples end at 3, and its own height is found in atKeys alone.
    for (int i = 0; !keys.empty() && keys.front().time + i * frame <= keys.back().time; ++i)
        heights.atFrames.push_back(heightAt(keys.front().time + i * frame));
    return heights;
}

// The heights have to be sampled from these same keys, since they are matched by index and by
// frames from the first key. The keys get their heights first; then each span gets a key where the
// curve strays farthest, until none is off by more than a hundredth of a leg length.
void KeyComHeights(SkeletonRecord& record, const ComHeights& heights) {
    VerticalKeyList& list = record.verticalKeys;
    if (heights.atKeys.empty()) return;
    const int frame = GetTicksPerFrame(), start = list.track->keys.front().time;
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
        // frameOf rounds down, so a key at 2.5 frames gives 2 and the search begins at 3. Frames
        // on which a key lies are left out.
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
        // The new key takes its other values from the curve as it is, and just its height from the
        // samples.
        EvaluateVerticalAtTime(record, list, pose, start + farthest * frame);
        setHeight(pose, heights.atFrames[farthest]);
        // The frame lies strictly between two keys, so a span runs out of frames at the latest
        // when each has a key, and the loop ends.
        list.InsertKeyAtTime(pose, start + farthest * frame);
        RecomputeLinkKeyTangentsAtTime(record, part::Vertical, LinkTrackSet::All(), k + 1, true);
        k = std::max(k - 1, 0);  // the curve before it has changed, too
    }
}

void GetWidenedKeyRange(const SkeletonRecord& record, int from, int to, int* first, int* last) {
    *first = from;
    *last = to;
    // Each track widens the range that was asked for, not what another track made of it, and the
    // results are united. Empty tracks add nothing.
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
