#include "kavel/engine/editing/recognised_gait.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <vector>

#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/gait/footstep_update.h"
#include "kavel/engine/gait/key_posers.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/gait/pose_turns.h"
#include "kavel/engine/gait/upper_body_generation.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/key_track.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/kept_posture.h"
#include "kavel/engine/structure/work_records.h"

namespace kavel {
namespace {

// Over footsteps that were edited one by one a gait is a little otherwise than a new one. An animator may
// pose a foot by hardly more.
constexpr float kSamePlace = 0.012f;  // in leg lengths
constexpr double kSameTurn = 0.05;

template <typename List, typename IsSame>
bool IsOfGait(const List& list, int k, const List& ofGait, const IsSame& isSame) {
    const int time = list.track->keys[k].time;
    return ofGait.track->HasKeyAtTime(time) &&
           isSame(list.records[k], ofGait.records[ofGait.track->FindKeyAtOrBeforeTime(time)]);
}

template <typename List, typename IsSame>
void TellKeysOfGait(List& list, const List& ofGait, const IsSame& isSame) {
    for (int k = 0; k < int(list.records.size()); ++k)
        if (IsOfGait(list, k, ofGait, isSame)) list.track->keys.Set(k, &Key::posedBy, PosedBy::Gait);
}

bool IsSamePose(const LimbRecord& leg, const LimbKeyRecord& own, const LimbKeyRecord& ofGait, double part) {
    const auto isSameTurn = [part](const Rotation& a, const Rotation& b) {
        return AngleBetween(a, b) < kSameTurn * part;
    };
    return Distance(own.endPosition, ofGait.endPosition) < kSamePlace * part * leg.totalLength &&
           std::ranges::equal(TurnsOf(own), TurnsOf(ofGait), isSameTurn);  // toes, too
}

bool IsGaitsBetween(const KeyTrack& track, int from, int to) {
    return std::ranges::all_of(track.keys, [=](const Key& key) {
        return key.time < from || key.time > to || key.posedBy == PosedBy::Gait;
    });
}

// Who is beside his way at one key between two of the gait was posed there.
void TellPosesBesideWay(SkeletonRecord& record) {
    SharedList<Key>& keys = record.horizontalKeys.track->keys;
    for (int k = 1; k + 1 < int(keys.size()); ++k)
        if (keys[k].posedBy == PosedBy::Unknown && keys[k - 1].posedBy == PosedBy::Gait &&
            keys[k + 1].posedBy == PosedBy::Gait &&
            record.horizontalKeys.records[k].polarDistance > kSamePlace &&
            !IsRecorded(*record.horizontalKeys.track, k) &&
            !record.footsteps.IsInFreeFormPeriod(keys[k].time))
            keys.Set(k, &Key::posedBy, PosedBy::Animator);
}

// Where the body and the foot's stands around a swing are just as the gait has them, its other keys are
// poses. Elsewhere a swing is the gait's as a whole, or nobody knows whose it is.
void TellSwings(const SkeletonRecord& record, LimbRecord& leg, const LimbKeyList& ofGait) {
    constexpr double kExact = 0.1;
    LimbKeyList& list = leg.keys;
    SharedList<Key>& keys = list.track->keys;
    const int count = int(list.records.size());
    const auto isSame = [&](int k, double part = 1) {
        return IsOfGait(list, k, ofGait, [&](const LimbKeyRecord& own, const LimbKeyRecord& other) {
            return IsSamePose(leg, own, other, part);
        });
    };
    const auto isPosedBetween = [&](int before, int behind) {
        if (before < 0 || behind == count || !isSame(before, kExact) || !isSame(behind, kExact)) return false;
        for (int k = before + 1; k < behind; ++k)
            if (IsRecorded(*list.track, k) || record.footsteps.IsInFreeFormPeriod(keys[k].time)) return false;
        return IsGaitsBetween(*record.horizontalKeys.track, keys[before].time, keys[behind].time) &&
               IsGaitsBetween(*record.verticalKeys.track, keys[before].time, keys[behind].time);
    };
    for (int first = 0, end = 0; first < count; first = end) {
        end = first + 1;
        const bool swings = list.records[first].footstepPhase == InAir;
        while (swings && end < count && list.records[end].footstepPhase == InAir) ++end;
        std::vector<bool> ofGaits;
        for (int k = first; k < end; ++k) ofGaits.push_back(isSame(k));
        const bool isWhole = std::ranges::find(ofGaits, false) == ofGaits.end();
        if (!isWhole && !(swings && isPosedBetween(first - 1, end))) continue;
        for (int k = first; k < end; ++k)
            keys.Set(k, &Key::posedBy, ofGaits[k - first] ? PosedBy::Gait : PosedBy::Animator);
    }
}

struct FootPlace {
    Vec inWorld, fromHip;
};

FootPlace GetFootPlace(SkeletonRecord& record, int side, int time) {
    EvaluatePosture(record, time, 1);
    RunForwardKinematics(record, false);
    const LimbRecord& leg = record.legs[side];
    const Vec foot = leg.hand.worldMatrix.origin;
    return {foot, foot - leg.baseWorld.origin};
}

// No gait lifts a foot from the footstep that it stands on, nor one that has no footstep to go to. There it
// may still be on its way to one that was deleted: that begins at once, and the body is on its way, too.
void TellActingFeet(SkeletonRecord& record, SkeletonRecord& gait) {
    constexpr float kLifted = 0.15f;  // in leg lengths
    constexpr int kSwing = 20 * kGaitFrame;
    const KeptPosture shown(record);
    for (int side = 0; side < 2; ++side) {
        LimbRecord& leg = record.legs[side];
        const StepList& steps = record.footsteps.sideLists[side];
        SharedList<Key>& keys = leg.keys.track->keys;
        if (steps.empty() || keys.empty()) continue;
        const auto isLifted = [&](int k) {
            const FootPlace own = GetFootPlace(record, side, keys[k].time),
                            ofGait = GetFootPlace(gait, side, keys[k].time);
            const float lifted = kLifted * leg.totalLength;
            return Distance(own.inWorld, ofGait.inWorld) > lifted &&
                   Distance(own.fromHip, ofGait.fromHip) > lifted;
        };
        const int last = int(keys.size()) - 1, lastStand = steps.back().End();
        int first = leg.keys.track->FindKeyAfterTime(lastStand);
        while (first <= last && !isLifted(first)) ++first;
        const bool isOnItsWay = first <= last && keys[first].time - lastStand < kSwing &&
                                !IsGaitsBetween(*record.horizontalKeys.track, lastStand, INT_MAX);
        const auto mayAct = [&](int k) {
            const int time = keys[k].time;
            if (keys[k].posedBy != PosedBy::Unknown || IsRecorded(*leg.keys.track, k) ||
                record.footsteps.IsInFreeFormPeriod(time) || time > record.footsteps.GetEndTime())
                return false;
            return leg.keys.records[k].footstepPhase != InAir || (!isOnItsWay && time > lastStand);
        };
        for (int k = 0; k <= last; ++k)
            if (mayAct(k) && isLifted(k)) keys.Set(k, &Key::posedBy, PosedBy::Animator);
        // He also keyed how it goes up and comes back, at times when no gait has keys.
        const auto joinTo = [&](int k, int beside) {
            if (keys[beside].posedBy == PosedBy::Animator && mayAct(k) &&
                !gait.legs[side].keys.track->HasKeyAtTime(keys[k].time))
                keys.Set(k, &Key::posedBy, PosedBy::Animator);
        };
        for (int k = 1; k <= last; ++k) joinTo(k, k - 1);
        for (int k = last; k > 0; --k) joinTo(k - 1, k);
    }
}

// Whose body and legs mostly go as a gait has them is no recording: arms, back and head that are posed as in
// no gait are the animator's, too.
void TellPosesOfUpperBody(SkeletonRecord& record) {
    int ofGait = 0, count = 0;
    const auto add = [&](const auto& list) {
        count += int(list.records.size());
        ofGait += int(std::ranges::count(list.track->keys, PosedBy::Gait, &Key::posedBy));
    };
    add(record.horizontalKeys);
    add(record.verticalKeys);
    for (const LimbRecord& leg : record.legs) add(leg.keys);
    if (2 * ofGait < count) return;
    const GaitPoses gait(record);
    const auto tell = [&](auto& list) {
        SharedList<Key>& keys = list.track->keys;
        for (int k = 0; k < int(keys.size()); ++k)
            if (keys[k].posedBy == PosedBy::Unknown && !gait.Include(list.records[k]) &&
                !IsRecorded(*list.track, k) && !record.footsteps.IsInFreeFormPeriod(keys[k].time) &&
                keys[k].time <= record.footsteps.GetEndTime())
                keys.Set(k, &Key::posedBy, PosedBy::Animator);
    };
    for (LimbRecord& arm : record.Arms()) tell(arm.keys);
    tell(record.spine.keys);
    tell(record.headKeys);
    tell(record.pelvisKeys);
    tell(record.turnKeys);
}

}  // namespace

void RecogniseGait(SkeletonRecord& record) {
    if (record.footsteps.count == 0 || record.freeForm || record.figureMode) return;
    const WithoutNewFootsteps own(record);
    SkeletonRecord& gait = GetWorkRecord(WorkRecord::FootstepKeys);
    CopyStructureAndPosture(gait, record, true);
    gait.footsteps.CopyFrom(record.footsteps);
    ClearAllKeyLists(gait);
    GenerateFootstepAnimation(gait);
    UpdateFootstepMotion(gait, 0, gait.footsteps.count - 1);  // as footsteps get it
    const float near = kSamePlace * GetLegLength(record);
    TellKeysOfGait(record.horizontalKeys, gait.horizontalKeys, [near](const auto& own, const auto& other) {
        return std::hypot(own.position.x - other.position.x, own.position.z - other.position.z) < near;
    });
    TellKeysOfGait(record.verticalKeys, gait.verticalKeys, [near](const auto& own, const auto& other) {
        return std::abs(own.comHeight - other.comHeight) < near;
    });
    TellPosesBesideWay(record);
    for (int side = 0; side < 2; ++side) TellSwings(record, record.legs[side], gait.legs[side].keys);
    TellActingFeet(record, gait);
    TellPosesOfUpperBody(record);
}

}  // namespace kavel
