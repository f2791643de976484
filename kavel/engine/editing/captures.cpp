#include "kavel/engine/editing/captures.h"

#include "kavel/engine/gait/body/footstep_com_keys.h"
#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/gait/footstep_extraction.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/gait/footstep_key_places.h"
#include "kavel/engine/gait/footstep_update.h"
#include "kavel/engine/gait/footsteps_from_keys.h"
#include "kavel/engine/gait/key_setting.h"
#include "kavel/engine/gait/legs/feet_on_footsteps.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/gait/legs/leg_footstep_fitting.h"
#include "kavel/engine/gait/legs/limb_key_solving.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/limb_key_upkeep.h"
#include "kavel/engine/structure/part_keys.h"
#include "kavel/engine/structure/skeleton_structure.h"
#include "kavel/engine/structure/work_records.h"
#include "platform/host/base/matrix3.h"
#include "platform/host/core/scene_time.h"

namespace kavel {

bool FindFootstepsOfCapture(SkeletonRecord& capture, SkeletonRecord& motion,
                            const FootstepSearchSettings& search) {
    const int frames = capture.motionEndFrame / GetTicksPerFrame() + 1;
    return ExtractFootstepsFromMotion(capture, motion, search, FootstepOrigin::Capture, frames);
}

bool LayUnderCapture(FootprintTrack& kept, SkeletonRecord& motion) {
    const auto isRecorded = [&](const StepEntry& step) {
        return step.start + step.duration / 2 < motion.motionEndFrame;
    };
    while (kept.count > 0 && !isRecorded(kept.EntryOf(kept.count - 1))) kept.DeleteStep(kept.count - 1);
    if (kept.count == 0 || !StandsOnFootsteps(kept, motion)) return false;
    PutFootstepsUnderFeet(kept, motion);
    return true;
}

void PlaceOnFootsteps(SkeletonRecord& capture) {
    BuildFootstepMotionInScratch(capture);
    StampFootstepPhasesIntoKeys(capture, capture.footsteps, true);
    MakeRotationsContinuous(capture);
}

void HoldOnFootsteps(SkeletonRecord& capture) {
    FootprintTrack& footsteps = capture.footsteps;
    StampFootstepPhasesIntoKeys(capture, footsteps, true);
    MakeRotationsContinuous(capture);
    // A foot is held from touch-down on where its footstep slides.
    for (int side = 0; side < 2; ++side) {
        LimbKeyList& list = capture.legs[side].keys;
        size_t start = 0;
        float blend = 0;
        for (size_t k = 1; k < list.records.size(); ++k) {
            const int phase = list.records[k].footstepPhase;
            if (phase >= InAir) continue;
            if (phase == TouchDown) {
                start = k;
                blend = 0;
            } else {
                const int step = footsteps.GetFootstepIndexAt(side, list.track->keys[k].time);
                if (step >= 0 && footsteps.keyedSteps.Test(step)) blend = 1;
            }
            list.records.Edit(start).ikBlend = blend;
        }
    }
    capture.freeForm = footsteps.allFreeForm = 0;
    SampleLegsOverTransitions(capture, 0);
    UpdateLegKeysFromFootsteps(capture, 0, capture.motionEndFrame);
    RefitComKeysToFootsteps(capture);
    RefitComKeysToFootsteps(capture);
    StoreVerticalKeyHeights(capture);
}

void SettleCapture(SkeletonRecord& rig, const FootstepSearchSettings& search, bool flattens,
                   const FootprintTrack& kept) {
    FootprintTrack& track = rig.footsteps;
    const int recorded = track.count;
    FixLegFootstepKeys(rig);
    FitLegKeysToFootsteps(rig, false, false, !search.reduceKeys);
    ResolveLegKeys(rig);
    int first = 0, last = 0;
    GetKeyRange(rig, &first, &last);
    UpdateLegKeysFromFootsteps(rig, first, last);
    UpdateAnimationAfterFootstepEdit(rig, search, false);
    if (flattens) {
        StoreVerticalKeyHeights(rig);
        for (Point& position : track.positions) position.y = search.fsZLevel;
        track.UnwrapHeadings();
        RebuildFootstepMatrices(track);
        UpdateFootstepMotion(rig, -1, -1);
    }
    const bool areKept = kept.count > 0 && track.count == recorded;
    if (areKept) {
        for (int i = 0; i < recorded; ++i) LayFootstepAs(track, i, kept, i);
        track.UnwrapHeadings();
        UpdateFootstepMotion(rig, 0, recorded - 1);
    }
    // Between few keys they may sink. The first edit of the body would lift them, wherever it is.
    if (search.reduceKeys) RecomputeFootstepMotion(rig, false, 0, rig.motionEndFrame);
    RecordKeyFootstepPhases(rig);
    for (LimbRecord& leg : rig.legs) UpdateLimbKeyTypes(leg.keys);
    if (!areKept) return;
    for (int i = recorded; i < kept.count; ++i) {
        const StepEntry& step = kept.EntryOf(i);
        track.InsertStep(i, kept.sides[i], step.start, step.duration, kept.positions[i], kept.headings[i]);
        LayFootstepAs(track, i, kept, i);
    }
    track.Rebuild();
}

void WalkOnKeptFootsteps(SkeletonRecord& rig, const FootprintTrack& kept) {
    SkeletonRecord& walk = GetWorkRecord(WorkRecord::CaptureFit);
    CopyStructureAndPosture(walk, rig, true);
    CopySkeletonRecord(walk, rig);
    walk.dynamicsType = rig.dynamicsType;
    ClearAllKeyLists(walk);
    walk.footsteps.CopyFrom(kept);
    walk.freeForm = walk.footsteps.allFreeForm = 0;
    walk.verticalCurrent.dynamicsBlend = walk.dynamicsType == 0;
    GenerateFootstepAnimation(walk);
    RecordKeyFootstepPhases(walk);
    rig.horizontalKeys.Assign(walk.horizontalKeys);
    rig.verticalKeys.Assign(walk.verticalKeys);
    rig.turnKeys.Assign(walk.turnKeys);
    rig.pelvisKeys.Assign(walk.pelvisKeys);
    for (int side = 0; side < 2; ++side) rig.legs[side].keys.Assign(walk.legs[side].keys);
    rig.footsteps.CopyFrom(walk.footsteps);
    rig.freeForm = rig.footsteps.allFreeForm = 0;
    rig.motionStartFrame = walk.motionStartFrame;
    rig.motionEndFrame = walk.motionEndFrame;
}

}  // namespace kavel
