#include "kavel/engine/gait/footstep_update.h"

#include <algorithm>
#include <vector>

#include "kavel/engine/gait/feet_on_footsteps.h"
#include "kavel/engine/gait/footstep_com_keys.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/gait/footstep_times.h"
#include "kavel/engine/gait/leg_footstep_fitting.h"
#include "kavel/engine/gait/leg_generation.h"
#include "kavel/engine/gait/vertical_key_heights.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/posture/airborne_dynamics.h"
#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/engine/structure/rotation_mode.h"

namespace kavel {

namespace {

bool FollowsFootsteps(const SkeletonRecord& record) {
    return !record.freeForm && !record.figureMode && !record.footsteps.HasInactiveFootsteps();
}

void PrepareFootsteps(SkeletonRecord& record) {
    record.footsteps.StoreEndTime(record);
    record.footsteps.UnwrapHeadings();
}

// Over a body that came down for a long step feet are lifted only for now. Where they were stays stored while
// this lives.
class KeptSwings {
  public:
    explicit KeptSwings(SkeletonRecord& record) : record(record) {
        for (int side = 0; side < 2; ++side) {
            const LimbKeyList& keys = record.legs[side].keys;
            for (int k = 0; k < int(keys.records.size()); ++k) {
                const int time = keys.track->keys[k].time;
                if (keys.records[k].footstepPhase == InAir && IsBodyLowered(record, time))
                    places.push_back({side, time, keys.records[k].footstepPoint});
            }
        }
    }
    ~KeptSwings() {
        for (const Place& place : places) {
            LimbKeyList& keys = record.legs[place.side].keys;
            if (!keys.track->HasKeyAtTime(place.time)) continue;
            const int k = keys.track->FindKeyAtOrBeforeTime(place.time);
            if (keys.records[k].footstepPhase == InAir) keys.records.Edit(k).footstepPoint = place.onFootstep;
        }
    }
    KeptSwings(const KeptSwings&) = delete;
    KeptSwings& operator=(const KeptSwings&) = delete;

  private:
    struct Place {
        int side, time;
        Point onFootstep;
    };
    SkeletonRecord& record;
    std::vector<Place> places;
};

void LowerSnappingKnees(SkeletonRecord& record, int from, int to) {
    constexpr int kMostTimes = 4;
    for (int i = 0; i < kMostTimes && LowerBodyOverSnappingKnees(record, from, to); ++i) {
        BuildAirbornePeriods(record);
        AdaptMotionToFootsteps(record, from, to);
    }
}

}  // namespace

void UpdateFootstepMotion(SkeletonRecord& record, int firstFootstep, int lastFootstep) {
    if (!FollowsFootsteps(record)) return;
    {
        const SolvedLegs legs(record);
        const QuaternionsOnly quaternions(record);
        PrepareFootsteps(record);
        int from = 0, to = 0;
        GetFootstepSpanTimes(record, firstFootstep, lastFootstep, &from, &to);
        ReapplyComKeysToFootsteps(record);
        const bool followsHeights = !adaptLocks[AdaptLockVertical];
        if (followsHeights) ReapplyVerticalKeyHeights(record, from, to, HeightOf::LegLengthsWithinReach);
        MakeRotationsContinuous(record);
        BuildAirbornePeriods(record);
        GetWidenedKeyRange(record, from, to, &from, &to);
        // A body that came down to where its legs reach their footsteps rises again when these come back: its
        // keys still hold the height that it had over them. Only where it is locked the present one is new.
        if (followsHeights) {
            AdaptMotionToFootsteps(record, from, to);
            LowerSnappingKnees(record, from, to);
        } else {
            RecomputeFootstepMotion(record, false, from, to);
        }
        LiftSwingingFeet(record, from, to, Swings::Edited);
    }
    RefreshTurnAngles(record);
    for (int leg : {part::RightLeg, part::LeftLeg}) RecomputePartTangents(record, leg, false);
}

void RefreshTurnAngles(SkeletonRecord& record) {
    RefreshEulerPart(record, part::Turn, kNoNewKeys);
}

void UpdateAllFootstepMotion(SkeletonRecord& record) {
    if (!FollowsFootsteps(record)) return;
    const KeptSwings swings(record);
    PrepareFootsteps(record);
    int from = 0, to = 0;
    GetFootstepSpanTimes(record, -1, -1, &from, &to);
    ReapplyComKeysToFootsteps(record);
    UpdatePlantedFootHeadings(record, from, to);
    SampleLegsOverTransitions(record, record.footsteps.GetStartTime());
    const bool followsHeights = !adaptLocks[AdaptLockVertical];
    if (followsHeights) ReapplyVerticalKeyHeights(record, from, to, HeightOf::LegLengthsWithinReach);
    MakeRotationsContinuous(record);
    FixLegFootstepKeys(record);
    FitLegKeysToFootsteps(record, true, false, false);
    RefitComKeysToFootsteps(record);
    if (followsHeights)
        UpdateHeightsKeepingWanted(record);
    else
        UpdateVerticalKeyHeights(record, 0, int(record.verticalKeys.records.size()) - 1);
    BuildAirbornePeriods(record);
    GetWidenedKeyRange(record, from, to, &from, &to);
    AdaptMotionToFootsteps(record, from, to);
}

void UpdateMotionRange(SkeletonRecord& record) {
    if (record.freeForm)
        GetKeyRange(record, &record.motionStartFrame, &record.motionEndFrame);
    else
        record.footsteps.GetTimeRange(&record.motionStartFrame, &record.motionEndFrame);
}

void MakeRotationsContinuous(SkeletonRecord& record) {
    record.turnKeys.EnforceQuatContinuity();
    record.headKeys.EnforceQuatContinuity();
    record.spine.keys.EnforceLinkQuatContinuity();
    for (LimbRecord* limb : {&record.arms[0], &record.arms[1], &record.legs[0], &record.legs[1]}) {
        limb->keys.EnforceQuatContinuity();
        limb->keys.EnforceLinkQuatContinuity();
    }
}

}  // namespace kavel
