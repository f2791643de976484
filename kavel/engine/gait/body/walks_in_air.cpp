#include "kavel/engine/gait/body/walks_in_air.h"

#include <algorithm>
#include <vector>

#include "kavel/engine/gait/key_posers.h"
#include "kavel/engine/gait/upper_body_generation.h"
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

// What a leg does where footsteps were deleted.
struct LegOverGap {
    LegOverGap(const LimbKeyList& keys, int start, int end) {
        bool isTold = true;  // who posed the motion: otherwise that is for the other parts to say
        for (int k = 0; k < int(keys.records.size()); ++k) {
            const Key& key = keys.track->keys[k];
            if (key.time <= start || key.time >= end)
                isTold &= !IsNobodys(key) || keys.records[k].footstepPhase != InAir;
            else if (key.posedBy == PosedBy::Gait)
                walksOn = true;
            else
                posed.push_back(k);
        }
        if (isTold) return;
        std::erase_if(posed, [&](int k) { return IsNobodys(keys.track->keys[k]); });
    }

    bool walksOn = false;    // as its gait had it
    std::vector<int> posed;  // the keys that are somebody's own
};

// What a leg does over a gap that gets shorter. In a moment, or when most of its time is gone, it would dash
// through all of that.
bool HasTimeLeft(const LimbKeyList& leg, const FreeFormPeriod& period) {
    constexpr int kShortest = 10 * kGaitFrame;
    const int length = period.end - period.start;
    return std::ranges::none_of(leg.track->keys, [&](const Key& key) {
        const int former = key.footstepPeriodLength;
        return key.footstepPeriodKind == InFreeFormPeriod && period.start < key.time &&
               key.time < period.end + KavGetTicksPerFrame() && length < former &&
               (length < kShortest || 2 * length < former);
    });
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
    const GaitPoses gait(record);
    int walking = 0, posed = 0;
    const auto count = [&](const auto& list) {
        if (IsRecorded(*list.track, {start, end})) return;  // no poses
        for (int k = 0; k < int(list.records.size()); ++k) {
            const Key& key = list.track->keys[k];
            if (isWithin(key) && key.posedBy != PosedBy::Animator)
                ++(key.posedBy == PosedBy::Gait || gait.Include(list.records[k]) ? walking : posed);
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

bool WalksUprightInAir(const SkeletonRecord& record, int start, int end) {
    return !IsLow(record, start, end, [](const Key& key) { return key.posedBy != PosedBy::Gait; }) &&
           GoesOnAsInGait(record, start, end);
}

bool IsTooLongToJump(const SkeletonRecord& record, int duration) {
    constexpr float kHighestJump = 2;
    return GetRiseOfJump(record, duration) >= kHighestJump;
}

bool IsLeap(const SkeletonRecord& record, int duration) {
    constexpr float kHighestLeap = 1;
    return GetRiseOfJump(record, duration) < kHighestLeap;
}

void EndWalksInAir(SkeletonRecord& record) {
    FootprintTrack& footsteps = record.footsteps;
    if (!footsteps.freeFormSteps.AnySet() || adaptLocks[AdaptLockTime]) return;
    std::vector<int> ended;
    VisitFreeFormPeriods(footsteps, [&](const FreeFormPeriod& period) {
        const int end = period.end + KavGetTicksPerFrame();
        const int length = period.end - period.start;
        const bool hasTimeLeft =
            HasTimeLeft(record.legs[0].keys, period) && HasTimeLeft(record.legs[1].keys, period);
        if (IsTooLongToJump(record, length) || (hasTimeLeft && !IsLeap(record, length))) return false;
        // Where footsteps come near, or are set down in it, there may be no key of a leg left. A jump that
        // somebody poses freely was one before.
        const auto wasJump = [&](const Key& key) {
            return period.start < key.time && key.time < end && key.footstepPeriodKind == InFreeFormPeriod &&
                   IsLeap(record, key.footstepPeriodLength);
        };
        const LegOverGap overGap[] = {{record.legs[0].keys, period.start, end},
                                      {record.legs[1].keys, period.start, end}};
        const auto isPosed = [&](int side) {
            const LimbKeyList& leg = record.legs[side].keys;
            return HasTimeLeft(leg, period) && (std::ranges::any_of(leg.track->keys, wasJump) ||
                                                (!overGap[side].walksOn && !overGap[side].posed.empty()));
        };
        if (isPosed(0) || isPosed(1) || !WalksInAir(record, period.start, end)) return false;
        ended.push_back(period.footstep);
        // A pose among the keys of a gait is the animator's on the way that the foot jumps now, too.
        for (int side = 0; side < 2; ++side)
            if (overGap[side].walksOn)
                for (const int k : overGap[side].posed)
                    record.legs[side].keys.track->keys.Set(k, &Key::posedBy, PosedBy::Animator);
        return false;
    });
    for (int footstep : ended) footsteps.freeFormSteps.Clear(footstep);
    if (!ended.empty()) footsteps.StoreFreeFormPeriods();
}

}  // namespace kavel
