#include "kavel/engine/editing/recognised_gait.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/gait/footstep_update.h"
#include "kavel/engine/gait/key_posers.h"
#include "kavel/engine/gait/pose_turns.h"
#include "kavel/engine/keys/key_track.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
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

}  // namespace

void RecogniseGait(SkeletonRecord& record) {
    if (record.footsteps.count == 0 || !FollowsFootsteps(record)) return;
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
}

}  // namespace kavel
