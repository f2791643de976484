#include "kavel/engine/gait/body/walks_in_air.h"

#include <algorithm>
#include <vector>

#include "kavel/engine/gait/key_posers.h"
#include "kavel/engine/keys/footstep_periods.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/airborne_period.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/free_form_periods.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// In leg lengths.
float GetRiseOfJump(const SkeletonRecord& record, int duration) {
    const float time = float(duration);
    return GravityPerTick(record) * time * time / 8 / GetLegLength(record);
}

// Whether such keys have the body sit, kneel or duck between two times.
template <typename Condition>
bool IsLow(const SkeletonRecord& record, int start, int end, const Condition& isSuch) {
    // Of the height that it stands at. A gait bends the knees so far only from a run into a walk.
    constexpr float kLowest = 0.7f;
    const VerticalKeyList& heights = record.verticalKeys;
    for (int k = 0; k < int(heights.records.size()); ++k) {
        const Key& key = heights.track->keys[k];
        if (start < key.time && key.time < end && isSuch(key) && heights.records[k].legFraction < kLowest)
            return true;
    }
    return false;
}

// Nobody posed the legs there: they have keys of the gait, or none at all.
bool WalksOn(const SkeletonRecord& record, const FreeFormPeriod& period) {
    bool isKeyed = false;
    for (const LimbRecord& leg : record.legs)
        for (const Key& key : leg.keys.track->keys) {
            if (key.time <= period.start || key.time > period.end) continue;
            if (key.posedBy == PosedBy::Gait) return true;
            isKeyed = true;
        }
    return !isKeyed;
}

bool WasLeap(const SkeletonRecord& record, const std::vector<GaitTransition>& former, int landing) {
    const int side = record.footsteps.sides[landing], slot = record.footsteps.sideSlots[landing];
    for (std::size_t i = 1; i < former.size(); ++i) {
        const GaitTransition& landed = former[i];
        if (former[i - 1].support == 0 && landed.support >> side & 1 &&
            (side ? landed.slot1 : landed.slot0) == slot)
            return IsLeap(record, landed.time - former[i - 1].time);
    }
    return false;
}

}  // namespace

bool GoesOnAsInGait(const SkeletonRecord& record, int start, int end) {
    constexpr float kUpright = 0.9f;
    const auto isWithin = [=](const Key& key) { return start < key.time && key.time < end; };
    const auto isUpright = [](const Rotation& rotation) { return QuatToMatrix(rotation).y.y > kUpright; };
    // On a bend the body turned with footsteps that are gone, and leans into it as these have it, or as the
    // ones beside the gap would.
    for (int k = 0; k < int(record.turnKeys.records.size()); ++k) {
        const TurnKeyRecord& turn = record.turnKeys.records[k];
        if (isWithin(record.turnKeys.track->keys[k]) && !isUpright(turn.rotation) &&
            !isUpright(turn.relativeRotation))
            return false;
    }
    // Poses that somebody got over footsteps go along. So do his arms, whatever they do meanwhile.
    int walking = 0, posed = 0;
    const auto count = [&](const auto& list) {
        if (IsRecorded(*list.track, {start, end})) return;  // no poses
        for (int k = 0; k < int(list.records.size()); ++k) {
            const Key& key = list.track->keys[k];
            if (isWithin(key) && key.posedBy != PosedBy::Animator)
                ++(key.posedBy == PosedBy::Gait ? walking : posed);
        }
    };
    count(record.pelvisKeys);
    count(record.spine.keys);
    count(record.headKeys);
    return posed <= walking;
}

bool WalksInAir(const SkeletonRecord& record, int start, int end) {
    return !IsLow(record, start, end, IsNobodys) && GoesOnAsInGait(record, start, end);
}

bool IsTooLongToJump(const SkeletonRecord& record, int duration) {
    constexpr float kHighestJump = 2;
    return GetRiseOfJump(record, duration) >= kHighestJump;
}

bool IsLeap(const SkeletonRecord& record, int duration) {
    constexpr float kHighestLeap = 1;
    return GetRiseOfJump(record, duration) < kHighestLeap;
}

void EndWalksInAir(SkeletonRecord& record, const std::vector<GaitTransition>& former) {
    FootprintTrack& footsteps = record.footsteps;
    std::vector<int> ended;
    VisitFreeFormPeriods(footsteps, [&](const FreeFormPeriod& period) {
        if (WalksOn(record, period) && IsLeap(record, period.end - period.start) &&
            !WasLeap(record, former, period.next))
            ended.push_back(period.footstep);
        return false;
    });
    for (int footstep : ended) footsteps.freeFormSteps.Clear(footstep);
    if (!ended.empty()) footsteps.StoreFreeFormPeriods();
}

}  // namespace kavel
