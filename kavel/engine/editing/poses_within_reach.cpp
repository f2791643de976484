/*
 * Brings poses of the body beside the gait's way nearer to it where footsteps have changed and
 * legs can't carry the body so far out any more. A PosesWithinReach holds the heights of the body
 * and, for times of horizontal keys, a mask of the feet that stood: bit 0 for side 0, bit 1 for
 * side 1. Keep then takes the record with its present footsteps, looks for poses where a foot
 * stands that didn't before, and shortens their distance from the way until straight legs reach
 * high enough.
 */
#include "kavel/engine/editing/poses_within_reach.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <vector>

#include "kavel/engine/editing/merged_keys.h"
#include "kavel/engine/gait/body/footstep_com_keys.h"
#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/gait/key_posers.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/footstep_frames.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// The first comes from the stored body height, the second from the leg fraction, so they differ
// where the body didn't get as high as its key asks.
struct Height {
    float reached, wanted;  // over the ground
};

// Linear between the keys around the time. Before the first key or behind the last both ends are
// the same key, the length is 0 and that key's height holds. The list mustn't be empty: Keep
// returns early for that.
Height GetHeight(const SkeletonRecord& record, const VerticalKeyList& list, int time, float ground) {
    const int last = int(list.records.size()) - 1, before = list.track->FindKeyAtOrBeforeTime(time);
    const int from = std::clamp(before, 0, last), to = std::clamp(before + 1, 0, last);
    const int start = list.track->keys[from].time, length = list.track->keys[to].time - start;
    const float part = length > 0 ? std::clamp(float(time - start) / float(length), 0.0f, 1.0f) : 0;
    const VerticalKeyRecord &a = list.records[from], &b = list.records[to];
    return {float(Lerp(a.comHeight, b.comHeight, part)) - ground,
            float(Lerp(a.legFraction, b.legFraction, part)) * StandingLength(record)};
}

// Gives 3 with both feet down and 0 in flight. A side without footsteps doesn't count as standing.
int GetStandingFeet(const FootprintTrack& footsteps, int time) {
    int feet = 0;
    for (int side = 0; side < 2; ++side)
        if (!footsteps.sideLists[side].empty() && footsteps.GetPhaseAt(side, time) < InAir) feet |= 1 << side;
    return feet;
}

// Whether a foot stands, by its keys, where its leg reaches from the body.
bool IsWithinReach(const SkeletonRecord& record, int side, int time, const Vec& body) {
    const LimbKeyList& leg = record.legs[side].keys;
    // Goes back to the touch-down that began this stand, as its pivot tells where the foot is. The
    // search ends at key 0 whatever its phase, and with no key at or before the time the foot
    // counts as out of reach.
    int k = leg.track->FindKeyAtOrBeforeTime(time);
    while (k > 0 && leg.records[k].footstepPhase != TouchDown) --k;
    if (k < 0) return false;
    const Point& foot = leg.records[k].firstPivot;
    return std::hypot(foot.x - body.x, foot.z - body.z) < GetLegLength(record);
}

// How high over the ground straight legs carry the body at a place.
float GetHeightWithinReach(const SkeletonRecord& record, int time, const Vec& place, float ground) {
    const FootprintTrack& track = record.footsteps;
    const double length = StandingLength(record);
    // With no foot down nothing limits the height but the leg's own length.
    double height = length;
    for (int side = 0; side < 2; ++side) {
        if (track.sideLists[side].empty() || track.GetPhaseAt(side, time) >= InAir) continue;
        const Point& foot = track.positions[track.GetFootstepIndexAt(side, time)];
        const double away = std::hypot(place.x - foot.x, place.z - foot.z);
        // A straight leg is the long side of a right triangle: with length 1 and the foot 0.6 away
        // the body gets 0.8 high. Farther off than the leg is long this is 0, not the root of a
        // negative number.
        const double rise = std::sqrt(std::max(length * length - away * away, 0.0));
        // The foot that allows least decides, as both have to reach.
        height = std::min(height, foot.y - ground + rise);
    }
    return float(height);
}

}  // namespace

PosesWithinReach::PosesWithinReach(const SkeletonRecord& record) {
    heights.Assign(record.verticalKeys);
    const std::vector<GaitTransition>& former = record.footsteps.savedTransitions;
    for (const Key& key : record.horizontalKeys.track->keys) {
        const int i = key.footstepIndex;
        // Such a key leaves no entry, and IsCarriedOtherwise goes by the entries around it.
        if (i < 0 || i >= int(former.size())) continue;
        const bool isLeaving = i > 0 && key.footstepFraction == 0;  // who did just then still stood
        supports[key.time] = former[i].support | (isLeaving ? former[i - 1].support : 0);
    }
}

// Here the feet come from the former footsteps' phases, at the times of the record's own keys.
PosesWithinReach::PosesWithinReach(const SkeletonRecord& record, const FootprintTrack& former) {
    heights.Assign(record.verticalKeys);
    for (const Key& key : record.horizontalKeys.track->keys)
        supports[key.time] = GetStandingFeet(former, key.time);
}

PosesWithinReach PosesWithinReach::OfMovedFootsteps(const SkeletonRecord& record) {
    PosesWithinReach poses;
    poses.heights.Assign(record.verticalKeys);
    for (int k = 0; k < int(poses.heights.records.size()); ++k) {
        // Beside feet out of reach the body was lower than it is meant to be.
        VerticalKeyRecord& key = poses.heights.records.Edit(k);
        // Measured from the same ground, reached and wanted are now equal at this key.
        key.comHeight = GetLowerFootstepHeightAt(record.footsteps, poses.heights.track->keys[k].time,
                                                 GetLegLength(record)) +
                        key.legFraction * StandingLength(record);
    }
    const HorizontalKeyList& path = record.horizontalKeys;
    for (int k = 0; k < int(path.records.size()); ++k) {
        const int time = path.track->keys[k].time;
        // A foot that is down but too far off loses its bit, so 3 becomes 1 without side 1. Keep
        // then takes it for one that didn't carry the body.
        int& feet = poses.supports[time] = GetStandingFeet(record.footsteps, time);
        for (int side = 0; side < 2; ++side)
            if (!IsWithinReach(record, side, time, path.records[k].position)) feet &= ~(1 << side);
    }
    return poses;
}

bool PosesWithinReach::IsCarriedOtherwise(const SkeletonRecord& record, int time) const {
    const auto next = supports.lower_bound(time);
    int stood = next == supports.end() ? 0 : next->second;
    // Between two entries only feet that stood at both count. Before the first entry that one
    // holds alone; behind the last nothing counts, so any standing foot is new.
    if (next == supports.end() || next->first != time)
        stood &= next == supports.begin() ? stood : std::prev(next)->second;
    // Only a foot that was added matters: 3 now against 1 before leaves 2, while 1 against 3
    // leaves 0.
    return (GetStandingFeet(record.footsteps, time) & ~stood) != 0;
}

void PosesWithinReach::Keep(SkeletonRecord& record) const {
    constexpr float kLower = 0.08f, kBesideWay = 0.05f;  // in leg lengths
    constexpr int kParts = 16;
    const SharedList<HorizontalKeyRecord>& keys = record.horizontalKeys.records;
    const auto isBesideWay = [](const HorizontalKeyRecord& key) { return key.polarDistance > kBesideWay; };
    if (adaptLocks[AdaptLockHorizontal] || std::ranges::none_of(keys, isBesideWay) || heights.records.empty())
        return;
    UpdateFootstepMotionInScratch(record);
    HorizontalKeyList path;
    path.Assign(record.horizontalKeys);
    ReapplyHorizontalKeys(record, path, record.scratch->horizontalKeys, GetLegLength(record),
                          record.scratch->turnKeys);
    const SharedList<Key>& times = path.track->keys;
    // Over the ground, but no higher than the pose.
    const auto isHighEnough = [&](int time, const Vec& beside, float posed) {
        const float ground = GetLowerFootstepHeightAt(record.footsteps, time, GetLegLength(record));
        const Vec way = GetPlaceOverFootsteps(record, time);
        const Height was = GetHeight(record, heights, time, ground);
        const float onWay = GetHeightWithinReach(record, time, way, ground);
        // With leg lengths of 1, reached and wanted 0.95, 1 on the way and a pose at 0.9, the body
        // may sink to 0.82. If it was lower already, that is low enough.
        const float lowest =
            std::min(was.reached, std::min({was.wanted, onWay, posed}) - kLower * GetLegLength(record));
        return GetHeightWithinReach(record, time, way + beside, ground) >= lowest;
    };
    // Beside a pose the body is still on its way there, or back, where feet come down and are lifted.
    const auto isHighEnoughAround = [&](int k, const Vec& beside) {
        const int time = times[k].time, before = k > 0 ? times[k - 1].time : time,
                  behind = k + 1 < int(times.size()) ? times[k + 1].time : time;
        const float ground = GetLowerFootstepHeightAt(record.footsteps, time, GetLegLength(record));
        const float posed = GetHeight(record, heights, time, ground).wanted;
        return isHighEnough(time, beside, posed) &&
               std::ranges::all_of(record.verticalKeys.track->keys, [&](const Key& height) {
                   if (height.time <= before || height.time >= behind || height.time == time) return true;
                   const int end = height.time < time ? before : behind;
                   // The lean fades to nothing at the neighbouring key: with keys at 60 and 100,
                   // half of it is left at 80. Times at or beyond the neighbours were passed over,
                   // so this never divides by zero.
                   const float part = float(height.time - end) / float(time - end);
                   return isHighEnough(height.time, beside * part, posed);
               });
    };
    // A recorded body has a way of its own, which is no pose: it would leap where single keys leave that.
    const auto isRecorded = [&](int k) { return IsNobodys(times[k]) && IsRecorded(*path.track, k); };
    std::vector<KeyRow> nearer;
    for (int k = 0; k < int(times.size()); ++k) {
        const int time = times[k].time;
        if (isRecorded(k) || !isBesideWay(path.records[k]) || record.footsteps.IsInFreeFormPeriod(time) ||
            !IsCarriedOtherwise(record, time))
            continue;
        const Vec pose = path.records[k].position - GetPlaceOverFootsteps(record, time);
        // Tries the whole distance first, then a sixteenth less each time. Where 0.57 is the
        // farthest that is high enough, a lean of 0.8 ends at 11 parts, 0.55. At 0 parts nothing
        // is tested: the body is on the way itself.
        int part = kParts;
        while (part > 0 && !isHighEnoughAround(k, pose * (float(part) / kParts))) --part;
        // A pose that fits as it is stays out of the rows, so only shortened keys are joined
        // below.
        if (part == kParts) continue;
        record.horizontalKeys.records.Edit(k).polarDistance *= float(part) / kParts;
        AddToRows(nearer, k, 1);
    }
    for (const auto [first, last] : nearer)  // keys beside them stay as they are
        JoinBesidePath(record.horizontalKeys, times[first].time, times[last].time);
}

}  // namespace kavel
