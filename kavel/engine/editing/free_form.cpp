/*
 * Takes a motion off its footsteps, or puts it on newly found ones. Both ways into free form add
 * mid-step leg keys and then clear the footsteps; they differ in whether the leg's footstep keys
 * are made anew before that. The way back searches for footsteps, files the keys by them, refits
 * the body's keys and at last may lay the footsteps flat.
 */
#include "kavel/engine/editing/free_form.h"

#include <cmath>

#include "kavel/engine/editing/footstep_update.h"
#include "kavel/engine/gait/body/footstep_com_keys.h"
#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/gait/footstep_extraction.h"
#include "kavel/engine/gait/footstep_key_places.h"
#include "kavel/engine/gait/footstep_keys.h"
#include "kavel/engine/gait/key_posers.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/gait/legs/held_leg_keys.h"
#include "kavel/engine/gait/legs/leg_footstep_fitting.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

constexpr float kNearGround = 1e-3f;  // of a leg's length

void WalkWithoutFootsteps(SkeletonRecord& record) {
    InsertMidStepLegKeys(record);
    RegenerateLegFootstepKeys(record);
    // The leg keys are made from the footsteps, so these can go only now.
    record.footsteps.Clear();
}

void PoseWithoutFootsteps(SkeletonRecord& record) {
    InsertMidStepLegKeys(record);
    record.footsteps.Clear();
}

bool WalkOnFoundFootsteps(SkeletonRecord& record, SkeletonRecord& motion,
                          const FootstepSearchSettings& search, bool flattens) {
    // The search comes before the flags are reset, so a failed one leaves the record in free form.
    if (!ExtractFootstepsFromMotion(record, motion, search, FootstepOrigin::Motion)) return false;
    FootprintTrack& track = record.footsteps;
    record.freeForm = track.allFreeForm = 0;
    ForgetPosersBesideFootsteps(record);
    StampFootstepPhasesIntoKeys(record, track, false);
    for (VerticalKeyRecord& key : record.verticalKeys.records.EditAll()) key.dynamicsBlend = 0;
    UpdateKeyFootstepPhases(record);
    RecordKeyFootstepPhases(record);
    RegenerateLegFootstepKeys(record);
    StoreLegKeysOnFootsteps(record);
    RefitComKeysToFootsteps(record);
    StoreVerticalKeyHeights(record);

    // Feet that are on the ground already stay as they are posed, also where they touch it between footsteps.
    bool isRaised = false;
    for (int i = 0; flattens && i < track.count; ++i) {
        // The height has to be tested before it is set to 0. For a leg 90 long the limit is 0.09:
        // a footstep at 0.05 counts as on the ground, one at 0.2 as raised. A single raised or
        // tilted one is enough to have the motion updated.
        isRaised |= std::abs(track.positions[i].y) > kNearGround * GetLegLength(record) || IsTilted(track, i);
        track.positions[i].y = 0;
    }
    flattens ? SetFootstepMatrices(track) : RebuildFootstepMatrices(track);
    if (isRaised) UpdateFootstepMotion(record);
    return true;
}

}  // namespace kavel
