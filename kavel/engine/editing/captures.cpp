/*
 * Joins a recorded motion with footsteps. In the capture itself, footsteps are found or brought
 * under its feet, and its keys get the phases of these footsteps. On the rig,
 * PutCaptureOnFootsteps first fits legs and body to the footsteps as they lie under the recording,
 * and only then moves these to their flattened or kept places, so that the motion goes along.
 * WalkOnKeptFootsteps instead generates hips and legs anew from the kept footsteps.
 */
#include "kavel/engine/editing/captures.h"

#include "kavel/engine/editing/footstep_update.h"
#include "kavel/engine/gait/body/footstep_com_keys.h"
#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/gait/footstep_extraction.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/gait/footstep_key_places.h"
#include "kavel/engine/gait/footsteps_from_keys.h"
#include "kavel/engine/gait/legs/feet_on_footsteps.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/gait/legs/leg_footstep_fitting.h"
#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/footstep_search.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/resolved_limb_keys.h"
#include "kavel/engine/structure/work_records.h"
#include "platform/host/base/matrix3.h"
#include "platform/host/core/scene_time.h"

namespace kavel {

void FindFootstepsOfCapture(SkeletonRecord& capture, const FootstepSearchSettings& search) {
    // Frame 0 counts as well: at 160 ticks per frame a motion that ends at 4800 has 31 frames.
    const int frames = capture.motionEndFrame / GetTicksPerFrame() + 1;
    ExtractFootstepsFromMotion(capture, capture, search, FootstepOrigin::Capture, frames);
}

bool LayUnderCapture(FootprintTrack& footsteps, SkeletonRecord& capture) {
    // The middle of a footstep decides: one from 100 to 140 stays when the motion ends at 121 and
    // goes when it ends at 120. Only the last ones are taken off, so the others keep their
    // indexes.
    const auto isRecorded = [&capture](const StepEntry& step) {
        return step.start + step.duration / 2 < capture.motionEndFrame;
    };
    while (footsteps.count > 0 && !isRecorded(footsteps.EntryOf(footsteps.count - 1)))
        footsteps.DeleteStep(footsteps.count - 1);
    // Also when the answer is false, the footsteps behind the end are already gone from the track.
    // Who still needs them keeps a copy.
    if (footsteps.count == 0 || !StandsOnFootsteps(footsteps, capture)) return false;
    PutFootstepsUnderFeet(footsteps, capture);
    return true;
}

// The first frame of a recording is often a pose apart. A foot that stands in it is where the next frame has
// it: all keys of its footstep would hold it elsewhere.
static void StandAsInSecondFrame(SkeletonRecord& capture) {
    const FootprintTrack& footsteps = capture.footsteps;
    const int frame = GetTicksPerFrame();
    for (int side = 0; side < 2; ++side) {
        const int part = kLegOfSide[side], foot = GetLinkCount(capture, part) - 1;
        if (footsteps.GetPhaseAt(side, 0) >= InAir || footsteps.GetPhaseAt(side, frame) >= InAir) continue;
        Matrix3 place;
        // The place is read in the second frame before the first one is posed, since the record
        // holds one pose at a time. It is left in the first frame, so the other foot poses the
        // second one again.
        EvaluatePosture(capture, frame);
        GetLinkTransform(capture, part, foot, place);
        EvaluatePosture(capture, 0);
        PutLimbEnd(capture, part, place);
        SetPartKeyAtTime(capture, part, 0, SetKeyOnly, GetPartAllLinkTracksMask(capture, part));
    }
}

void MarkKeysOfFootsteps(SkeletonRecord& capture) {
    BuildFootstepMotionInScratch(capture);  // where this has keys, the capture keeps its own
    StampFootstepPhasesIntoKeys(capture, capture.footsteps, true);
    StandAsInSecondFrame(capture);
}

// From touch-down on.
static void HoldSlidingFeet(SkeletonRecord& rig) {
    const FootprintTrack& footsteps = rig.footsteps;
    for (int side = 0; side < 2; ++side) {
        LimbKeyList& list = rig.legs[side].keys;
        // One blend is written for each stand, into its touch-down key, or into key 0 for a foot
        // that stands from the beginning. It is 0 until a later key on the ground lies on a keyed
        // footstep: with a touch-down at key 4 and such a key at 5, key 4 gets 0 and then 1. The
        // phases must have been stamped before.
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
}

void PutCaptureOnFootsteps(SkeletonRecord& rig, const FootstepSearchSettings& search, bool flattens,
                           const FootprintTrack& kept) {
    FootprintTrack& track = rig.footsteps;
    // Counted before the update below finds the footsteps anew, which may change their number.
    const int recorded = track.count;
    rig.freeForm = track.allFreeForm = 0;
    StampFootstepPhasesIntoKeys(rig, track, true);
    HoldSlidingFeet(rig);
    SampleLegsOverTransitions(rig, 0);
    UpdateLegKeysFromFootsteps(rig, 0, rig.motionEndFrame);
    RefitComKeysToFootsteps(rig);
    StoreVerticalKeyHeights(rig);

    // Each foot turns about the point of its sole that carries it.
    FixLegFootstepKeys(rig);
    FitLegKeysToFootsteps(rig, false, false, !search.reduceKeys);
    ResolveLegKeys(rig);
    StoreLegKeysOnFootsteps(rig);
    // Kept ones may lie between the frames of this rate.
    UpdateAnimationAfterFootstepEdit(rig, search, false);

    // The motion goes along with footsteps that don't stay as they were recorded.
    if (flattens) {
        for (Point& position : track.positions) position.y = search.fsZLevel;
        RebuildFootstepMatrices(track);
        UpdateFootstepMotion(rig);
    }
    // Kept footsteps are matched by index, so they are used only while the track has as many as at
    // the start. There must be at least that many kept ones; those beyond are the ones behind the
    // capture's end.
    const bool areKept = kept.count > 0 && track.count == recorded;
    if (areKept) {
        for (int i = 0; i < recorded; ++i) LayFootstepAs(track, i, kept, i);
        track.UnwrapHeadings();
        UpdateFootstepMotion(rig, 0, recorded - 1);
    }
    // Between few keys they may sink. The first edit of the body would lift them, wherever it is.
    if (search.reduceKeys) RecomputeFootstepMotion(rig, false, 0, rig.motionEndFrame);
    RecordKeyFootstepPhases(rig);
    if (!areKept) return;
    // They are added after the motion has been updated and the phases of the keys recorded, so
    // neither takes them into account.
    for (int i = recorded; i < kept.count; ++i) {
        const StepEntry& step = kept.EntryOf(i);
        track.InsertStep(i, kept.sides[i], step.start, step.duration, kept.positions[i], kept.headings[i]);
        LayFootstepAs(track, i, kept, i);
    }
    track.Rebuild();
}

void WalkOnKeptFootsteps(SkeletonRecord& rig, const FootprintTrack& kept) {
    // The walk is made in a work record, whose former content is replaced. The rig's own keys are
    // untouched until it is done, and those of arms and spine aren't taken over at all.
    SkeletonRecord& walk = GetWorkRecord(WorkRecord::CaptureFit);
    CopyFigureWithMotion(walk, rig);
    ClearAllKeyLists(walk);
    walk.footsteps.CopyFrom(kept);
    walk.freeForm = walk.footsteps.allFreeForm = 0;
    walk.verticalCurrent.dynamicsBlend = walk.dynamicsType == 0;
    GenerateFootstepAnimation(walk);
    rig.horizontalKeys.Assign(walk.horizontalKeys);
    rig.verticalKeys.Assign(walk.verticalKeys);
    rig.turnKeys.Assign(walk.turnKeys);
    rig.pelvisKeys.Assign(walk.pelvisKeys);
    for (int side = 0; side < 2; ++side) rig.legs[side].keys.Assign(walk.legs[side].keys);
    // The track comes back from the walk and not from kept, together with the start and end of its
    // motion, so that keys, footsteps and times belong to the same walk.
    rig.footsteps.CopyFrom(walk.footsteps);
    rig.freeForm = rig.footsteps.allFreeForm = 0;
    rig.motionStartFrame = walk.motionStartFrame;
    rig.motionEndFrame = walk.motionEndFrame;
}

}  // namespace kavel
