/*
 * Tells where keys come from, by the mark each one carries and by how closely they lie in time,
 * and keeps these marks up to date. Recorded stretches are found from both, frame-by-frame keying
 * from the spacing alone. Whether a part was really posed is found by comparing the current
 * posture with the one that its keys give at that time.
 */
#include "kavel/engine/gait/key_posers.h"

#include <algorithm>
#include <vector>

#include "kavel/engine/gait/pose_turns.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/all_key_lists.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/kept_posture.h"
#include "kavel/engine/structure/object_space_keys.h"

namespace kavel {
namespace {

// Toes bend with their foot, unless somebody bends them.
std::vector<Rotation> GetTurns(const SkeletonRecord& record, int part) {
    if (const LimbRecord* limb = GetLimbRecordOfPart(record, part))
        return IsLegLimb(*limb) && !IsToesPartId(part)
                   ? std::vector{limb->current.upperRotation, limb->current.pose.rotation}
                   : TurnsOf(limb->current);
    // Head and neck are compared as one, so turning either of them counts for both.
    if (part == part::Head || part == part::Neck) {
        std::vector<Rotation> turns = TurnsOf(record.neck.current);
        turns.push_back(record.headCurrent.rotation);
        return turns;
    }
    if (part == part::Pelvis) return {record.pelvisCurrent.rotation};
    if (part == part::Turn) return {record.turnCurrent.rotation};
    const ChainRecord* chain = GetChainRecord(record, part);
    // Parts without turns of their own give an empty list, so that only their place can differ.
    return chain ? TurnsOf(chain->current) : std::vector<Rotation>();
}

// Of the limb's end or the body, in leg lengths.
Vec GetPlace(const SkeletonRecord& record, int part) {
    if (const LimbRecord* limb = GetLimbRecordOfPart(record, part))
        return limb->current.endPosition * (1 / limb->totalLength);
    // Divided by the leg length, one threshold fits rigs of any size. Vertical then keeps only the
    // height and Horizontal only the ground plane, so moving the body along one doesn't count as
    // posing the other.
    const Vec place = record.comMatrix.origin * (1 / GetLegLength(record));
    if (part == part::Vertical) return {0, place.y, 0};
    return part == part::Horizontal ? Vec{place.x, 0, place.z} : Vec();
}

// An arm that is planted at one of its keys, or let go, does so also where it stays as it is.
bool IsHeldAnew(const SkeletonRecord& record, int part, int time) {
    const LimbRecord* limb = GetLimbRecordOfPart(record, part);
    if (!limb || IsLegLimb(*limb) || !limb->keys.track->HasKeyAtTime(time)) return false;
    const LimbKeyRecord& key = limb->keys.records[limb->keys.track->FindKeyAtOrBeforeTime(time)];
    return HoldsPlace(key) != HoldsPlace(limb->current);
}

}  // namespace

// Without a mark, any three neighbouring keys that include this one must span less than four gait
// frames. Keys at frames 0, 1 and 3 pass, those at 0, 2 and 4 don't. A negative key gives false.
bool IsRecorded(const KeyTrack& track, int key) {
    const SharedList<Key>& keys = track.keys;
    if (key >= 0 && keys[key].posedBy == PosedBy::Recording) return true;
    for (int first = std::max(key - 2, 0); first <= key && first + 2 < int(keys.size()); ++first)
        if (keys[first + 2].time - keys[first].time < 4 * kGaitFrame) return true;
    return false;
}

bool IsRecorded(const KeyTrack& track, const Interval& time) {
    constexpr int kFarthest = 3 * kGaitFrame;
    const SharedList<Key>& keys = track.keys;
    const auto goesOn = [&](int k) {
        return keys[k + 1].time - keys[k].time <= kFarthest ||
               (keys[k].posedBy == PosedBy::Recording && keys[k + 1].posedBy == PosedBy::Recording);
    };
    // Walks from the key at or before the start to the first one at or behind the end, and fails
    // at a gap that is too wide. From frame 10 to 20, keys at 9, 12, 15, 18 and 21 pass. Without
    // the one at 18 the walk stops at 15, unless both keys beside the gap are marked as recorded.
    int k = track.FindKeyAtOrBeforeTime(time.Start());
    if (time.Length() <= 0 || k < 0 || keys[k].time > time.Start()) return false;
    while (k + 1 < track.GetNumKeys() && keys[k].time < time.End() && goesOn(k)) ++k;
    return keys[k].time >= time.End();
}

bool IsKeyedFrameByFrame(const KeyTrack& track, int key) {
    constexpr int kAround = 5 * kGaitFrame;
    constexpr int kFewest = 4;  // on one side at least: such keys may begin or end there
    if (key < 0) return false;
    const SharedList<Key>& keys = track.keys;
    int before = 0, after = 0;
    while (key - before > 0 && keys[key].time - keys[key - before - 1].time <= kAround) ++before;
    while (key + after + 1 < int(keys.size()) && keys[key + after + 1].time - keys[key].time <= kAround)
        ++after;
    // The larger side counts, not the sum: keys at every other frame have two on each side and
    // don't pass, while the first of five keys in successive frames does.
    return std::max(before, after) >= kFewest;
}

bool IsPosedAnew(SkeletonRecord& record, int part, int time) {
    constexpr float kSamePlace = 0.005f;
    constexpr double kSameTurn = 0.04;
    if (record.layerBelow) return true;
    if (record.footsteps.makesMotion || GetPartKeyTrack(record, part)->keys.empty()) return false;
    if (IsHeldAnew(record, part, time)) return true;
    // Turns and place have to be read before EvaluatePosture, which puts the posture of the keys
    // where the posed one was.
    const std::vector<Rotation> turns = GetTurns(record, part);
    const Vec place = GetPlace(record, part);
    const KeptPosture posed(record);
    EvaluatePosture(record, time);
    const auto isSame = [](const Rotation& a, const Rotation& b) { return AngleBetween(a, b) < kSameTurn; };
    return Distance(place, GetPlace(record, part)) >= kSamePlace ||
           !std::ranges::equal(GetTurns(record, part), turns, isSame);
}

void TellPosed(SkeletonRecord& record, int part, int key) {
    SharedList<Key>& keys = GetPartKeyTrack(record, part)->keys;
    // Poses between footsteps, like those on a layer, are marked Unknown, so that they don't count
    // as an animator's later.
    const bool isBetweenFootsteps = !record.freeForm && record.footsteps.IsInFreeFormPeriod(keys[key].time);
    keys.Set(key, &Key::posedBy,
             record.layerBelow || isBetweenFootsteps ? PosedBy::Unknown : PosedBy::Animator);
}

void ForgetPosersBesideFootsteps(SkeletonRecord& record) {
    constexpr int kGettingUp = 5 * kGaitFrame;
    const FootprintTrack& footsteps = record.footsteps;
    // Getting up still counts for five frames behind a free-form period: if that ends at frame 40,
    // a key at 43 is beside the footsteps, since 43 - 5 = 38 lies in it.
    const auto isBeside = [&](int time) {
        return footsteps.IsInFreeFormPeriod(time) || footsteps.IsInFreeFormPeriod(time - kGettingUp) ||
               time > footsteps.GetEndTime();
    };
    ForEachKeyList(record, [&](auto& list) {
        // The minimum can only lower a mark, so one that already ranks below Unknown keeps its
        // value.
        for (Key& key : list.track->keys.EditAll())
            if (isBeside(key.time)) key.posedBy = std::min(key.posedBy, PosedBy::Unknown);
    });
}

}  // namespace kavel
