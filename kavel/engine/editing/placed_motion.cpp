/*
 * Brings the notes that keys keep about footsteps up to date by calling the gait code in a fixed
 * order: body keys first, then leg keys. All but the last function return at once in free form.
 */
#include "kavel/engine/editing/placed_motion.h"

#include <climits>

#include "kavel/engine/gait/body/footstep_com_keys.h"
#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/gait/footstep_key_places.h"
#include "kavel/engine/gait/footsteps_from_keys.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/gait/legs/held_leg_keys.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/kept_posture.h"

namespace kavel {

void NoteBodyPlaces(SkeletonRecord& record) {
    if (!record.freeForm) RefitComKeysToFootsteps(record);
}

void NotePlaces(SkeletonRecord& record) {
    if (record.freeForm) return;
    RefitComKeysToFootsteps(record);
    StoreLegKeysOnFootsteps(record);
}

// Unlike NotePlaces, this doesn't refit the body's keys to the footsteps.
void NoteReadKeys(SkeletonRecord& record) {
    if (record.freeForm) return;
    RecordKeyFootstepPhases(record);
    UpdateActiveFootsteps(record);
    StoreLegKeysOnFootsteps(record);
}

void NoteKeysOfScene(SkeletonRecord& record) {
    if (record.freeForm || record.footsteps.count == 0) return;
    const KeptPosture posture(record);  // parts without keys have no other
    RefitComKeysToFootsteps(record);
    // The range takes in all times from 0 on.
    UpdateVerticalKeysAndLegReach(record, 0, INT_MAX);
    // This leaves out the body's refit, which is why that comes first here.
    NoteReadKeys(record);
}

void HoldPlacedFeet(SkeletonRecord& record) {
    RegenerateLegFootstepKeys(record);
}

}  // namespace kavel
