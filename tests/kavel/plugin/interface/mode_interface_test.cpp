// Modes are named by bits. Some belong to one rig, some to all.
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/footsteps/footstep_copy.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

using Modes = RigTest;

// Checks which modes a rig may enter, what it does while in them and who shares them. Modes are
// bits of an int, so GetActiveModes can answer with several at once and a set of them can be left
// in one call. Part of their state lies in the rig or its records and part in modeSwitches, which
// outlasts a single rig. Tests therefore set such switches before they compare, or put them back
// at the end.
TEST_F(Modes, HaveOneLinkToolForAllRigs) {
    KavMaster &rig = MakeRig(), &other = MakeRig();
    // The modes are compared as a whole below, so a switch left on elsewhere would spoil the
    // result.
    modeSwitches.ScaleStrideMode = 0;
    for (int tool : {ModeBendLinks, ModeTwistLinks, ModeTwistIndividual, ModeSmoothTwist}) {
        rig.EnterMode(tool, 0);
        EXPECT_EQ(other.GetActiveModes(), tool);
        // This leaves a tool that isn't in use: ModeTwistLinks while bending, ModeBendLinks
        // otherwise. The one in use must stay.
        rig.ExitMode(tool == ModeBendLinks ? ModeTwistLinks : ModeBendLinks, 0);
        EXPECT_EQ(other.GetActiveModes(), tool) << "another tool was left";
        EXPECT_EQ(rig.MayEnterMode(tool), 1);
    }
    // ModeSmoothTwist is still on from the last pass of the loop.
    rig.EnterMode(ModeRubberBand, 0);
    EXPECT_EQ(rig.GetActiveModes(), ModeRubberBand) << "entering any mode puts the tool away";
    // All bits are set, so every mode is left at once.
    rig.ExitMode(~0, 1);
    EXPECT_EQ(rig.GetActiveModes(), 0);
}

TEST_F(Modes, HoldARigInPlaceOnAllItsLayers) {
    KavMaster& rig = MakeMovingRig();
    modeSwitches.ScaleStrideMode = 0;
    // Kept because the record of the rig is switched to the layer above further down, while the
    // flags are checked on the base.
    SkeletonRecord* base = rig.records.record;
    INode* centre = rig.GetNode(part::Horizontal, 0);
    const auto travel = [&] {
        return centre->WorldMatrix(TicksPerSecond).Translation() - centre->WorldMatrix(0).Translation();
    };
    const Point3 free = travel();
    rig.EnterMode(ModeInPlaceX, 0);
    EXPECT_EQ(rig.GetActiveModes(), ModeInPlaceX);
    // Only x is held. The travel along y must be the same as without the mode.
    EXPECT_NEAR(travel().x, 0, 0.01f);
    EXPECT_NEAR(travel().y, free.y, 0.01f);
    SetLayerCount(*base, 2);
    rig.records.record = base->layerAbove;
    rig.EnterMode(ModeInPlace, 0);
    EXPECT_TRUE(base->inPlace && base->inPlaceKind == 0);
    // ModeInPlace was entered, but leaving by another of the in-place modes ends it too, and on
    // the base as well.
    rig.ExitMode(ModeInPlaceY, 0);
    EXPECT_FALSE(base->inPlace);
}

// Nobody would see the keys, and leaving the mode would lose them.
TEST_F(Modes, OfTheMixerTakeNoKeys) {
    KavMaster& rig = MakeRig();
    rig.EnterMode(ModeMixer, 0);
    INode* arm = rig.GetNode(part::LeftArm, 1);
    rig.SetKavelRotation(QFromAngAxis(1, Point3(0, 0, 1)), TicksPerSecond, arm, true);
    rig.SetKavelPosition(Point3(9, 9, 90), TicksPerSecond, rig.GetNode(part::Horizontal, 0), true);
    int first = 0, last = 0;
    GetKeyRange(*rig.records.record, &first, &last);
    // The range is empty when its end is -1. Both variables start at 0, so this value comes from
    // the call.
    EXPECT_EQ(last, -1);
    rig.ExitMode(ModeMixer, 0);
}

TEST_F(Modes, MayBeEnteredWhereTheyMakeSense) {
    struct Case {
        const char* when;
        std::function<void(KavMaster&)> prepare;
        int allowed;  // of the modes below
    };
    constexpr int ALL[] = {ModeFigure,     ModeFootstep, ModeMotionFlow, ModeBuffer,
                           ModeRubberBand, ModeInPlace,  ModeInPlaceX,   ModeInPlaceY,
                           ModeMixer,      ModeMoveAll,  ModeScaleStride};
    constexpr int IN_PLACE = ModeInPlace | ModeInPlaceX | ModeInPlaceY;
    // What a rig at rest allows: all of the list but ModeBuffer and ModeRubberBand. The cases
    // below add to this set or take from it.
    constexpr int USUAL =
        ModeFigure | ModeFootstep | ModeMotionFlow | IN_PLACE | ModeMixer | ModeMoveAll | ModeScaleStride;
    const Case CASES[] = {
        {"at rest", [](auto&) {}, USUAL},
        {"in free form", [](auto& rig) { rig.records.record->freeForm = 1; }, USUAL & ~ModeFootstep},
        {"in figure mode", [](auto& rig) { rig.records.record->figureMode = 1; },
         (USUAL | ModeRubberBand) & ~IN_PLACE},
        {"with a talent's figure", [](auto& rig) { rig.records.record->talentFigMode = 1; },
         ModeFootstep | ModeRubberBand | ModeScaleStride},
        {"on a layer",
         [](auto& rig) {
             SetLayerCount(*rig.records.record, 2);
             rig.records.record = rig.records.record->layerAbove;
         },
         USUAL & ~(ModeFigure | ModeFootstep | ModeMotionFlow)},
        {"on a layer, behind a mix",
         [](auto& rig) {
             SetLayerCount(*rig.records.record, 2);
             rig.records.record = rig.records.record->layerAbove;
             rig.EnterMode(ModeMixer, 0);
         },
         USUAL & ~(ModeFigure | ModeFootstep | ModeMotionFlow)},
        {"driven by motion flow", [](auto& rig) { rig.modes.motionFlowMode = 1; }, USUAL & ~ModeFootstep},
        {"with copied footsteps",
         [](auto&) {
             // ModeBuffer needs copied footsteps to work on, so a small walk is put into the copy
             // and marked as available.
             GetFootstepCopy().buffer = std::make_unique<SkeletonRecord>(true, false);
             SetFootsteps(*GetFootstepCopy().buffer, Walking, 2);
             GetFootstepCopy().available = 1;
         },
         USUAL | ModeBuffer},
        {"while the buffer is edited", [](auto&) { modeSwitches.bufferMode = 1; },
         ModeFootstep | ModeBuffer | IN_PLACE | ModeScaleStride},
    };
    // The order of the cases counts. Each gets a new rig, but the footstep copy and bufferMode are
    // shared and last into the next case. The last case relies on this: ModeBuffer is allowed
    // there with the copy made by the case before it.
    for (const Case& c : CASES) {
        SCOPED_TRACE(c.when);
        KavMaster& rig = MakeRig();
        // Set before the case is prepared, since free form rules out ModeFootstep and one case
        // turns it on itself.
        rig.records.record->freeForm = 0;
        c.prepare(rig);
        int allowed = 0;
        for (int mode : ALL) allowed |= rig.MayEnterMode(mode) ? mode : 0;
        EXPECT_EQ(allowed, c.allowed);
        rig.modes.motionFlowMode = 0;
    }
    // These would otherwise reach into the tests that follow.
    modeSwitches.bufferMode = 0;
    GetFootstepCopy().buffer.reset();
    GetFootstepCopy().available = 0;
}

// Scripts ask before every use.
TEST_F(Modes, TellWhenTheRigIsGone) {
    for (const int part : {part::Horizontal, part::Footprints, part::LeftLeg}) {
        KavMaster& rig = MakeRig();
        // Keeps the master for the question.
        struct Holder : ReferenceMaker {
            // References must go while this is still a Holder. In the destructor of the base class
            // the overrides below would no longer be called.
            ~Holder() override { DeleteAllRefsFromMe(); }
            int NumRefs() override { return 1; }
            ReferenceTarget* GetReference(int) override { return target; }
            void SetReference(int, ReferenceTarget* to) override { target = to; }
            int NotifyRefChanged(Interval, ReferenceTarget*, unsigned, int) override { return 1; }
            ReferenceTarget* target = nullptr;
        } holder;
        // Deleting the node could take the master with it. This reference keeps it alive until the
        // end of the pass, so that it can still be asked.
        holder.ReplaceReference(0, &rig);
        EXPECT_FALSE(rig.IsKavelDeleted());
        // One node is enough, be it the body, the footprints or a leg.
        rig.GetNode(part, 0)->Delete(0, true);
        EXPECT_TRUE(rig.IsKavelDeleted());
    }
}

}  // namespace
