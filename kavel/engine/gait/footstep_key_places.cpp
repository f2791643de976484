#include "kavel/engine/gait/footstep_key_places.h"

#include <algorithm>

#include "kavel/engine/gait/footstep_times.h"
#include "kavel/engine/gait/leg_key_timing.h"
#include "kavel/engine/gait/vertical_key_heights.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// What a stored fraction may lack of a tick. A key in a transition that stayed must not creep back.
constexpr double kRoundingError = 0.01;

// The lists of all parts but the legs; those of parts that the rig lacks have no keys.
template <typename Action>
void ForEachBodyKeyList(SkeletonRecord& record, Action action) {
    const auto visit = [&action](auto& list) {
        if (list.track) action(list);
    };
    visit(record.horizontalKeys);
    visit(record.verticalKeys);
    visit(record.turnKeys);
    visit(record.pelvisKeys);
    visit(record.spine.keys);
    visit(record.headKeys);
    if (record.tailExists > 0) visit(record.tail.keys);
    if (record.pony1Exists) visit(record.ponytails[0].keys);
    if (record.pony2Exists) visit(record.ponytails[1].keys);
    for (auto& arm : record.Arms()) visit(arm.keys);
    for (int i = 0; i < 3; ++i)
        if (record.propExists[i]) visit(record.props[i].keys);
    for (const auto& xtra : record.xtras)
        if (xtra) visit(xtra->keys);
}

// When a saved transition happens now, by the side lists. False when its footstep is gone.
bool GetTransitionTime(const FootprintTrack& footsteps, size_t i, int* time) {
    const GaitTransition& transition = footsteps.savedTransitions[i];
    const StepList& steps = footsteps.sideLists[transition.eventSide ? 1 : 0];
    const int slot = transition.eventSide ? transition.slot1 : transition.slot0;
    if (slot < 0 || slot >= int(steps.size())) return false;
    *time = transition.liftOff ? steps[slot].End() : steps[slot].start;
    return true;
}

template <typename List>
void ApplyKeyFootstepPhasesToTrack(List& list, const FootprintTrack& footsteps) {
    const int count = int(footsteps.savedTransitions.size());
    const int frame = GetTicksPerFrame();
    for (int i = 0; i < list.track->GetNumKeys(); ++i) {
        const Key& key = list.track->keys[i];
        const int index = key.footstepIndex;
        int start, end;
        if (index < 0 || index >= count || !GetTransitionTime(footsteps, index, &start) ||
            !GetTransitionTime(footsteps, std::min(index + 1, count - 1), &end))
            continue;
        const int length = frame + end - start;
        const bool stays = i > 0 && key.footstepLocked == 0 && adaptLocks[AdaptLockTime] &&
                           length != footsteps.savedTransitions[index].length && index != count - 1;
        if (stays) continue;
        const int offset = int(length * double(key.footstepFraction) + kRoundingError);
        list.track->SetKeyTime(i, end >= start ? start + offset : end - offset);
    }
    list.PutKeysInOrder();
}

}  // namespace

void RecordKeyFootstepPhases(SkeletonRecord& record) {
    if (record.freeForm || record.footsteps.count == 0) return;
    ForEachBodyKeyList(record, [&record](auto& list) { record.footsteps.RecordKeyTransitions(*list.track); });
    RecordLegKeyTiming(record);
}

void ApplyKeyFootstepPhases(SkeletonRecord& record) {
    ForEachBodyKeyList(record,
                       [&record](auto& list) { ApplyKeyFootstepPhasesToTrack(list, record.footsteps); });
    RetimeLegKeysToFootsteps(record);
    StampLegPhasesIntoVerticalKeys(record);
}

void SnapFootstepsAndKeys(SkeletonRecord& record) {
    FootprintTrack& track = record.footsteps;
    if (!track.HasUnalignedTimes()) return;
    const SuspendedAdaptLocks unlocked;
    track.Rebuild();
    RecordKeyFootstepPhases(record);
    track.SaveTransitions();
    SnapFootstepTimes(track);
    if (!record.freeForm) ApplyKeyFootstepPhases(record);
    track.Rebuild();
    track.StoreFreeFormPeriods();
    track.StoreEndTime(record);
}

}  // namespace kavel
