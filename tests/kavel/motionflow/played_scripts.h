// A rig whose motion flow plays a script.
#pragma once

#include <utility>

#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {

// Fixture for tests in which a script drives the rig. Both builders return a rig that is in motion
// flow mode with its script active; MakeRigThatWalksRunsAndWalks has also called ComputeAnimation,
// MakeRigThatWalksAndClimbs has not.
class ScriptPlaying : public RigTest {
  protected:
    // The clip gets a copy of all layers, so later changes to the record it came from do not reach
    // it. The flow takes over the copy, and the reference returned here points to the flow's own
    // snippet.
    Snippet& AddClip(MoFlow& flow, const SkeletonRecord& motion, const char* name) {
        OwnedMotion copy(new SkeletonRecord(true, false));
        CopyAllLayers(*copy, motion);
        Snippet& clip = *flow.AddSnippetFromRecord(name, std::move(copy), 0, 0);
        // The range is that of the whole source motion; tests shorten it by moving clip.end.
        clip.start = GetMotionStartTime(motion);
        clip.end = GetMotionEndTime(motion);
        return clip;
    }
    Point3 Place(KavMaster& rig, int part, int link, int t) {
        return rig.GetNode(part, link)->WorldMatrix(t).Translation();
    }
    // On flat ground first, then on stairs, and so on. Nothing holds the feet of a walk that was recorded.
    KavMaster& MakeRigThatWalksAndClimbs(float stair, int clips, bool isWalkRecorded = false) {
        // The stairs have to be laid between setting the footsteps and generating the animation,
        // so that the keys are made for steps that are already at their heights.
        SkeletonRecord& climber = *MakeRig().records.record;
        SetFootsteps(climber, Walking, 8);
        LayOnStairs(climber, stair);
        GenerateFootstepAnimation(climber);
        KavMaster& rig = MakeWalkingRig(8);
        if (isWalkRecorded) {
            rig.ConvertToFreeForm(true);
            for (int leg : {part::LeftLeg, part::RightLeg})
                ClearLimbObjectSpaceKeys(*rig.records.record, leg);
        }
        // Clips are copied only now, after the walk may have become a recording; copied earlier,
        // the clip would still have its feet held.
        MoFlow& flow = *rig.sources.moflow;
        Snippet* const both[] = {&AddClip(flow, *rig.records.record, "walk.kav"),
                                 &AddClip(flow, climber, "climb.kav")};
        flow.AddScript("stairs", 1);
        // Walk and climb take turns: 3 clips give walk, climb, walk.
        for (int i = 0; i < clips; ++i) flow.activeScript->AddSnippet(both[i % 2]);
        flow.ActivateTransitions();
        EnterMotionFlowMode(rig);
        return rig;
    }
    KavMaster& MakeRigThatWalksRunsAndWalks() {
        KavMaster& rig = MakeWalkingRig(8);
        MoFlow& flow = *rig.sources.moflow;
        SkeletonRecord& runner = *MakeRig().records.record;
        SetFootsteps(runner, Running, 8);
        GenerateFootstepAnimation(runner);
        Snippet& walk = AddClip(flow, *rig.records.record, "walk.kav");
        Snippet& run = AddClip(flow, runner, "run.kav");
        flow.AddScript("all", 1);
        // The first and the last item share one snippet, so cutting it changes both.
        for (Snippet* clip : {&walk, &run, &walk}) flow.activeScript->AddSnippet(clip);
        flow.ActivateTransitions();
        EnterMotionFlowMode(rig);
        flow.ComputeAnimation(1, 0);
        return rig;
    }
};

}  // namespace kavel
