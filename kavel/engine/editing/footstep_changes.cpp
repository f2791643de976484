/*
 * Brings keys back into step with footsteps after an edit, by way of the gait phases that the keys
 * recorded beforehand. ApplyFootstepChanges does most of it: keys go to their phases, their order
 * is checked, the body is refitted or missing keys are added where the edit asks for it, and the
 * motion is updated for the changed range or the whole track. FollowRetimedFootsteps prepares the
 * track for that, while FollowMovedFootsteps needs no new key times and goes straight to the
 * update.
 */
#include "kavel/engine/editing/footstep_changes.h"

#include <algorithm>
#include <optional>

#include "kavel/engine/editing/footstep_update.h"
#include "kavel/engine/editing/renewal/regenerated_motion.h"
#include "kavel/engine/editing/renewal/renewed_gait.h"
#include "kavel/engine/gait/body/footstep_com_keys.h"
#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/gait/body/walks_in_air.h"
#include "kavel/engine/gait/footstep_key_places.h"
#include "kavel/engine/gait/footstep_times.h"
#include "kavel/engine/gait/legs/feet_on_footsteps.h"
#include "kavel/engine/gait/settled_motion.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/own_figure.h"
#include "kavel/engine/structure/part_keys.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// Which part and key FindUnorderedKeys reports doesn't matter here, just whether it found some.
bool AreKeysInOrder(const SkeletonRecord& record) {
    int part = 0, key = 0;
    return !FindUnorderedKeys(record, &part, &key);
}

// Footsteps that were made at another frame rate are put on whole frames as soon as one of them is retimed.
bool HadTimesBetweenFrames(const FootprintTrack& track) {
    // One transition is enough: with 160 ticks per frame, one at 330 leaves 10.
    return std::ranges::any_of(track.savedTransitions, [](const GaitTransition& transition) {
        return transition.time % GetTicksPerFrame() != 0;
    });
}

void MoveKeys(SkeletonRecord& record) {
    ApplyKeyFootstepPhases(record);
    if (record.footsteps.count == 0) RescaleKeyTimesToTicksPerFrame(record);
    DeleteInvalidKeys(record);
}

// Keys that the changed gait needs beside those that are there.
void AddMissingKeys(SkeletonRecord& record, const FootstepChanges& changes) {
    // The range may reach past the last footstep: with six of them, a last of 9 becomes 5. The
    // caller has made sure that there is at least one.
    int from = 0, to = 0;
    GetFootstepRangeTimes(record, changes.first, std::min(changes.last, record.footsteps.count - 1), &from,
                          &to);
    RegenerateMotion(record, from, to, TakenKeys::Missing);
    record.footsteps.Rebuild();
    // Phases are recorded again once the track is rebuilt, so that they cover the keys just added
    // too.
    RecordKeyFootstepPhases(record);
    record.footsteps.StoreEndTime(record);
    ReapplyComKeysToFootsteps(record);
    SampleLegsOverTransitions(record, record.footsteps.GetStartTime());
    StoreVerticalKeyHeights(record);
}

}  // namespace

void NoteKeyTimes(SkeletonRecord& record) {
    RecordKeyFootstepPhases(record);
}

// The transitions have to be saved before the rebuild replaces them: afterwards they would be
// compared with themselves, and no change of gait would be found.
bool FollowRetimedFootsteps(SkeletonRecord& record, int first, int last) {
    FootprintTrack& footsteps = record.footsteps;
    footsteps.SaveTransitions();
    footsteps.Rebuild();
    return ApplyFootstepChanges(
        record, {.first = first, .last = last, .regenerates = !footsteps.TransitionsUnchanged()});
}

bool ApplyFootstepChanges(SkeletonRecord& record, const FootstepChanges& changes) {
    if (record.freeForm || record.footsteps.allFreeForm) return true;
    const bool isWholeTrackMoved = changes.bodyStays || HadTimesBetweenFrames(record.footsteps);
    record.footsteps.StoreEndTime(record);
    // Taken before MoveKeys, which gives the keys other times.
    const ChangedStrides retimed = GetRetimedStrides(record);
    MoveKeys(record);
    if (!AreKeysInOrder(record)) return false;
    EndWalksInAir(record, record.footsteps.savedTransitions);
    const OnOwnFigure own(record);  // held feet are solved for it, once they have their footsteps again
    if (changes.bodyStays) RefitComKeysToFootsteps(record);
    if (changes.regenerates && record.footsteps.count > 0) AddMissingKeys(record, changes);
    // Checked a second time because keys may have been added since.
    if (!AreKeysInOrder(record)) return false;
    isWholeTrackMoved ? UpdateFootstepMotion(record)
                      : UpdateFootstepMotion(record, changes.first, changes.last);
    if ((changes.regenerates || retimed.isOtherGait) && !changes.bodyStays) RenewGait(record, retimed);
    return true;
}

// The landings are taken before the update, so that the strides can be compared with it
// afterwards. The gait is renewed just where some have moved apart.
void FollowMovedFootsteps(SkeletonRecord& record, int first, int last) {
    if (!FollowsFootsteps(record)) return;
    const Landings former(record);
    UpdateFootstepMotion(record, first, last);
    if (const std::optional<ChangedStrides> apart = former.FindMovedApart(record)) RenewGait(record, *apart);
}

void FollowRemainingKeys(SkeletonRecord& record) {
    UpdateFootstepMotion(record);
    RefitComKeysToFootsteps(record);
}

}  // namespace kavel
