// Every edit of a rig can be undone and redone any number of times, and given up without a trace.
#include "kavel/plugin/rig_undo.h"
#include "kavel/engine/forward_kinematics.h"
#include "kavel/engine/key_setting.h"
#include "kavel/engine/layers.h"
#include "kavel/engine/posture_evaluation.h"
#include "kavel/engine/skeleton_record.h"
#include "kavel/footsteps/footstep_generation.h"
#include "kavel/ui/mode_switches.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

constexpr int FRAME = 160;

class Undo : public RigTest {
  protected:
    // Two keys in every part, a second apart.
    KavMaster& MakeMovingRig(const RigStructure& structure) {
        KavMaster& rig = MakeRig(structure);
        SkeletonRecord& record = *rig.records.record;
        record.freeForm = record.footsteps.allFreeForm = 1;
        std::mt19937 random(1);
        for (int time : {0, 30 * FRAME}) {
            PoseAtRandom(record, random);
            KeyAllParts(record, time);
        }
        rig.evaluation.evalValid = 0;
        return rig;
    }
    KavMaster& MakeWalkingRig() {
        KavMaster& rig = MakeRig();
        SetFootsteps(*rig.records.record, Walking, 4);
        GenerateFootstepAnimation(*rig.records.record);
        rig.evaluation.evalValid = 0;
        return rig;
    }
};

void KeyPart(KavMaster& rig, int part, int time) {
    SkeletonRecord& record = *rig.records.record;
    std::mt19937 random(part);
    EvaluatePosture(record, time, 1);
    PoseAtRandom(record, random);
    SetPartKeyAtTime(record, part, time, SetKeyAndUpdate, ~0u);
    rig.evaluation.evalValid = 0;
}

struct Edit {
    const char* what;
    unsigned flags;
    std::function<void(KavMaster&)> apply;
    bool inFigureMode = false;
};

const Edit EDITS[] = {
    {"a new key", 0x82, [](KavMaster& rig) { KeyPart(rig, part::LeftArm, 10 * FRAME); }},
    {"a key replaced", 2, [](KavMaster& rig) { KeyPart(rig, part::Spine, 30 * FRAME); }},
    {"key times", 0x82, [](KavMaster& rig) { rig.RescaleFreeFormKeyTimes(0, 30 * FRAME, 0, 20 * FRAME); }},
    {"a longer tail", 0, [](KavMaster& rig) { rig.SetPartLinkCount(part::Tail, 5, true); }},
    {"no tail", 0, [](KavMaster& rig) { rig.SetPartLinkCount(part::Tail, 0, true); }},
    {"a longer spine", 0x8002, [](KavMaster& rig) { rig.SetPartLinkCount(part::Spine, 5, true); }},
    {"horse legs", 0x8002,
     [](KavMaster& rig) {
         for (int leg : {part::LeftLeg, part::RightLeg}) rig.SetPartLinkCount(leg, 4, true);
     }},
    {"fewer fingers", 0x8002,
     [](KavMaster& rig) {
         for (int hand : {part::LeftFingers, part::RightFingers})
             rig.SetDigitStructure(hand, 2, 2, true, false, false);
     }},
    {"no arms", 0x8002, [](KavMaster& rig) { rig.SetArms(0, true); }},
    {"a prop", 0, [](KavMaster& rig) { rig.SetPartLinkCount(part::Prop2, 1, true); }},
    {"extra chains", 0x100000,
     [](KavMaster& rig) {
         rig.AddXtraChain(3, part::Head, 0);
         rig.AddXtraChain(2, part::Pelvis, 0);
         rig.AddOppositeXtra(0);
     },
     true},
    {"a new layer", 0x202,
     [](KavMaster& rig) {
         SkeletonRecord& base = *rig.records.record;
         SetLayerCount(base, 2);
         rig.records.record = base.layerAbove;
         KeyPart(rig, part::RightArm, 20 * FRAME);
     }},
};

TEST_F(Undo, BringsBackWhateverAnEditChanged) {
    for (const Edit& edit : EDITS) {
        SCOPED_TRACE(edit.what);
        KavMaster& rig = MakeMovingRig({.neckLinks = 2, .tailLinks = 3});
        rig.records.record->figureMode = edit.inFigureMode;
        ExpectUndoable(rig, [&] {
            rig.SaveUndo(edit.flags);
            edit.apply(rig);
        });
        ASSERT_TRUE(theHold.Undo());
        ExpectCancellable(rig, [&] {
            rig.SaveUndo(edit.flags);
            edit.apply(rig);
        });
        if (HasFailure()) return;
    }
}

}  // namespace
