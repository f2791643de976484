#include "kavel/engine/editing/recognised_gait.h"

#include <cmath>

#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/gait/footstep_update.h"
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

// Over footsteps that were edited one by one a gait is a little otherwise than a new one.
constexpr float kSamePlace = 0.03f;  // in leg lengths
constexpr double kSameTurn = 0.24;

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

bool IsSamePose(const LimbRecord& leg, const LimbKeyRecord& own, const LimbKeyRecord& ofGait) {
    return Distance(own.endPosition, ofGait.endPosition) < kSamePlace * leg.totalLength &&
           AngleBetween(own.upperRotation, ofGait.upperRotation) < kSameTurn &&
           AngleBetween(own.pose.rotation, ofGait.pose.rotation) < kSameTurn;
}

// A swing is the gait's as a whole, or not at all.
void TellSwingsOfGait(LimbRecord& leg, const LimbKeyList& ofGait) {
    LimbKeyList& list = leg.keys;
    const int count = int(list.records.size());
    const auto isSame = [&leg](const LimbKeyRecord& own, const LimbKeyRecord& other) {
        return IsSamePose(leg, own, other);
    };
    for (int first = 0, end = 0; first < count; first = end) {
        end = first + 1;
        while (list.records[first].footstepPhase == InAir && end < count &&
               list.records[end].footstepPhase == InAir)
            ++end;
        bool isWhole = true;
        for (int k = first; k < end && isWhole; ++k) isWhole = IsOfGait(list, k, ofGait, isSame);
        for (int k = first; k < end && isWhole; ++k) list.track->keys.Set(k, &Key::posedBy, PosedBy::Gait);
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
    for (int side = 0; side < 2; ++side) TellSwingsOfGait(record.legs[side], gait.legs[side].keys);
}

}  // namespace kavel
