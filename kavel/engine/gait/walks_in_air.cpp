/*
 * Clears the free-form mark of short gaps between footsteps whose keys look more like walking than
 * like a pose. EndWalksInAir goes through the periods, tests their length and the leg keys first,
 * and then asks WalksInAir about turns and the keys of body, head and arms. Marks are cleared only
 * after that visit, and the periods are stored anew if at least one was cleared.
 */
#include "kavel/engine/gait/walks_in_air.h"

#include <algorithm>
#include <vector>

#include "kavel/engine/gait/upper_body_generation.h"
#include "kavel/engine/keys/footstep_periods.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/free_form_periods.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

// True when the gait's keys between the two times are at least as many as the others, so also when
// there are none. Keys right at either time do not count.
bool WalksInAir(const SkeletonRecord& record, int start, int end) {
    // A turn that tilts the y axis by up to about 25 degrees still passes.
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
    const GaitPoses gait(record);
    int walking = 0, posed = 0;
    const auto count = [&](const auto& list) {
        for (int k = 0; k < int(list.records.size()); ++k)
            if (isWithin(list.track->keys[k])) ++(gait.Include(list.records[k]) ? walking : posed);
    };
    count(record.pelvisKeys);
    count(record.spine.keys);
    count(record.headKeys);
    for (const LimbRecord& arm : record.Arms()) count(arm.keys);
    return posed <= walking;
}

void EndWalksInAir(SkeletonRecord& record) {
    constexpr int kLongestJump = 21 * kGaitFrame;
    FootprintTrack& footsteps = record.footsteps;
    if (!footsteps.freeFormSteps.AnySet() || adaptLocks[AdaptLockTime]) return;
    std::vector<int> ended;
    VisitFreeFormPeriods(footsteps, [&](const FreeFormPeriod& period) {
        // With the frame added, a key right at the period's end still lies within the open range
        // below.
        const int end = period.end + KavGetTicksPerFrame(), length = end - period.start;
        const auto isWithin = [&](const Key& key) { return period.start < key.time && key.time < end; };
        // Where footsteps come near, or are set down in it, little may be left of it, and no key of a leg.
        bool isPosed = false, wasLonger = false;
        for (const LimbRecord& leg : record.legs)
            for (const Key& key : leg.keys.track->keys) {
                if (!isWithin(key) || key.footstepPeriodKind != InFreeFormPeriod) continue;
                isPosed = true;
                // At a length of 100 a key that noted 201 comes from a longer period, one that
                // noted 200 does not.
                wasLonger |= key.footstepPeriodLength > 2 * length;
            }
        if (length < kLongestJump && (!isPosed || wasLonger) && WalksInAir(record, period.start, end))
            ended.push_back(period.footstep);
        return false;
    });
    for (int footstep : ended) footsteps.freeFormSteps.Clear(footstep);
    if (!ended.empty()) footsteps.StoreFreeFormPeriods();
}

}  // namespace kavel
