// Every edit of a rig can be undone and redone any number of times, and given up without a trace.
#include "kavel/plugin/rig_undo.h"
#include "kavel/engine/forward_kinematics.h"
#include "kavel/engine/key_setting.h"
#include "kavel/engine/layers.h"
#include "kavel/engine/posture_evaluation.h"
#include "kavel/engine/skeleton_record.h"
#include "kavel/ui/mode_switches.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/drag.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

// Times in these tests are written as multiples of this number, so 10 * FRAME is tick 1600.
constexpr int FRAME = 160;

using Undo = RigTest;

// Keys one part of the rig's current record in a random pose. The record is evaluated at the given
// time first, then posed, and only the named part is keyed from that pose.
void KeyPart(KavMaster& rig, int part, int time) {
    SkeletonRecord& record = *rig.records.record;
    // The part's number is the seed, so the same part draws the same random numbers on each call.
    // An edit that is repeated after an undo therefore starts from the same draw.
    std::mt19937 random(part);
    EvaluatePosture(record, time, 1);
    PoseAtRandom(record, random);
    SetPartKeyAtTime(record, part, time, SetKeyAndUpdate, ~0u);
    // The key was set on the record directly and not through the rig, so the rig's own evaluation
    // is marked as out of date here.
    rig.evaluation.evalValid = 0;
}

// One row of the table below: the name for the failure trace, the flags handed to SaveUndo, and
// the change itself.
struct Edit {
    const char* what;
    unsigned flags;
    // Runs twice on the same rig, the second time after an undo, so it must not rely on anything
    // kept from its first run.
    std::function<void(KavMaster&)> apply;
    // Written into the record before the edit is tried, as the state that the edit starts from.
    bool inFigureMode = false;
};

// Each row starts from a moving rig with two neck links and three tail links. The longer tail thus
// goes from 3 links to 5, and "no tail" from 3 to 0.
const Edit EDITS[] = {
    {"a new key", 0x82, [](KavMaster& rig) { KeyPart(rig, part::LeftArm, 10 * FRAME); }},
    {"a key replaced", 2, [](KavMaster& rig) { KeyPart(rig, part::Spine, 30 * FRAME); }},
    {"key times", 0x82, [](KavMaster& rig) { rig.RescaleFreeFormKeyTimes(0, 30 * FRAME, 0, 20 * FRAME); }},
    {"a longer tail", 0, [](KavMaster& rig) { rig.SetPartLinkCount(part::Tail, 5, true); }},
    {"no tail", 0, [](KavMaster& rig) { rig.SetPartLinkCount(part::Tail, 0, true); }},
    {"a longer spine", 0x8002, [](KavMaster& rig) { rig.SetPartLinkCount(part::Spine, 5, true); }},
    {"horse legs", 0x8002,
     [](KavMaster& rig) {
         // Both legs change after a single SaveUndo, so one undo has to bring back the two of
         // them.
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
         // Three changes under one SaveUndo, which one undo has to take back together.
         rig.AddXtraChain(3, part::Head, 0);
         rig.AddXtraChain(2, part::Pelvis, 0);
         rig.AddOppositeXtra(0);
     },
     true},
    {"a new layer", 0x202,
     [](KavMaster& rig) {
         // The base is held by reference because the rig's record pointer is moved to the layer
         // above two lines later. KeyPart then keys that layer, as it works on whichever record
         // the rig points to. An undo has to bring back the number of layers, the pointer and the
         // key.
         SkeletonRecord& base = *rig.records.record;
         SetLayerCount(base, 2);
         rig.records.record = base.layerAbove;
         KeyPart(rig, part::RightArm, 20 * FRAME);
     }},
};

// Tries each edit twice from the same state: first it is checked as an undoable step, then that
// step is undone and the edit is made again as one that is cancelled.
TEST_F(Undo, BringsBackWhateverAnEditChanged) {
    for (const Edit& edit : EDITS) {
        SCOPED_TRACE(edit.what);
        KavMaster& rig = MakeMovingRig({.neckLinks = 2, .tailLinks = 3});
        rig.records.record->figureMode = edit.inFigureMode;
        ExpectUndoable(rig, [&] {
            // Saved ahead of the change, since the state at this call is what has to come back.
            rig.SaveUndo(edit.flags);
            edit.apply(rig);
        });
        // The helper leaves a step that can be undone. Without undoing it, the cancelled edit
        // would start from a rig that already has the change.
        ASSERT_TRUE(theHold.Undo());
        ExpectCancellable(rig, [&] {
            rig.SaveUndo(edit.flags);
            edit.apply(rig);
        });
        // Ends the test at the first edit that fails, so the report is about that one.
        if (HasFailure()) return;
    }
}

// The rig is restored once for each step of a drag, and the hold goes on.
TEST_F(Undo, StartsEveryStepOfADragAnew) {
    KavMaster& rig = MakeMovingRig();
    const RigImage before(rig);
    theHold.Begin();
    // The spine comes twice, so the last step keys a part that an earlier, withdrawn step had
    // keyed too.
    for (int part : {part::Spine, part::LeftArm, part::Spine}) {
        // Also called before the first step, when this hold has nothing saved yet. It must leave
        // the rig as it is then.
        theHold.TakeBack();
        ExpectSame(before, RigImage(rig));
        rig.SaveUndo(0x2002);
        KeyPart(rig, part, 10 * FRAME);
    }
    theHold.Accept("Drag");
    // Holds the spine key of the last step alone. The arm's key of the second step was taken back
    // when the third began.
    const RigImage after(rig);
    // One undo covers the three steps, and one redo brings back the result of the last.
    theHold.Undo();
    ExpectSame(before, RigImage(rig));
    theHold.Redo();
    ExpectSame(after, RigImage(rig));
}

// What the user does with the host's tools, with and without the animate button.
TEST_F(Undo, TakesBackDrags) {
    // The node to select, given as part and link, and how far the tool takes it. For the scale
    // tool the change is a factor for each axis, so 1 means no change there; for the others it is
    // an amount that starts from 0.
    struct Drag {
        int tool, part, link;
        Point3 change;
        bool inFigureMode = false;
    };
    // Twelve drags, each done without and with the animate button on one and the same rig, which
    // makes 24 cases.
    const Drag DRAGS[] = {
        {Interface::TOOL_MOVE, part::Horizontal, 0, {20, 5, 3}},
        {Interface::TOOL_MOVE, part::LeftArm, 3, {3, -4, 5}},
        {Interface::TOOL_MOVE, part::RightLeg, 2, {0, 5, 5}},
        {Interface::TOOL_ROTATE, part::Horizontal, 0, {0, 0, 30}},
        {Interface::TOOL_ROTATE, part::Spine, 1, {10, 20, 0}},
        {Interface::TOOL_ROTATE, part::Head, 0, {0, 20, 10}},
        {Interface::TOOL_ROTATE, part::LeftFingers, 4, {0, 0, 25}},
        {Interface::TOOL_ROTATE, part::Pelvis, 0, {5, 0, 0}},
        {Interface::TOOL_ROTATE, part::Tail, 1, {5, 15, 0}},
        {Interface::TOOL_SCALE, part::LeftLeg, 1, {1.2f, 1, 1}, true},
        {Interface::TOOL_MOVE, part::Neck, 0, {2, 0, 1}, true},
        {Interface::TOOL_ROTATE, part::RightArm, 1, {0, 30, 0}, true},
    };
    KavMaster& rig = MakeMovingRig({.neckLinks = 2, .tailLinks = 3});
    core->SetTime(10 * FRAME);
    for (const Drag& drag : DRAGS) {
        for (bool animate : {false, true}) {
            SCOPED_TRACE(testing::Message()
                         << "tool " << drag.tool << ", part " << drag.part << (animate ? ", animated" : ""));
            rig.records.record->figureMode = drag.inFigureMode;
            SetAnimating(animate);
            core->Select(rig.GetNode(drag.part, drag.link));
            const auto step = [&](ToolDrag& mouse) {
                // The mouse overshoots and comes back: a move of 20 along x passes through 6 and
                // 30 and ends at 20. The last step has the full change.
                for (float part : {0.3f, 1.5f, 1.f}) {
                    // A scale is taken in parts of its distance from 1, not from 0: a factor of
                    // 1.2 gives 1.06, 1.3 and 1.2. Multiplying the factor itself would begin at
                    // 0.36 and shrink the unchanged axes too.
                    mouse.Step(drag.tool == Interface::TOOL_SCALE
                                   ? Point3(1, 1, 1) + (drag.change - Point3(1, 1, 1)) * part
                                   : drag.change * part);
                }
            };

            // Taken anew for each case, after the mode, the animate button and the selection are
            // set, so none of these counts as a difference.
            const RigImage before(rig);
            // The list is emptied so that HasSteps, after the abort, speaks of this drag alone.
            theHold.ClearUndo();
            {
                // The block ends the life of the aborted drag before the rig is compared and
                // before the next drag begins.
                ToolDrag mouse(drag.tool);
                step(mouse);
                mouse.Abort();
            }
            ExpectSame(before, RigImage(rig));
            EXPECT_FALSE(theHold.HasSteps());

            ExpectStepUndoable(rig, [&] {
                ToolDrag mouse(drag.tool);
                step(mouse);
                mouse.Accept();
            });
        }
    }
}

// Without the animate button an edit lasts as long as the time is the same, also under the next one.
TEST_F(Undo, KeepsAPoseThatWasNotKeyed) {
    // Turns the spine and then the head without keys, and undoes one after the other. The first
    // undo must give back the spine's unkeyed turn as well, not just what the keys say.
    KavMaster& rig = MakeMovingRig();
    core->SetTime(10 * FRAME);
    const auto turn = [&](int part) {
        core->Select(rig.GetNode(part, 0));
        ExpectStepUndoable(rig, [&] { HostUser::Drag(Interface::TOOL_ROTATE, {Point3(0, 20, 0)}); });
    };
    const RigImage keyed(rig);
    turn(part::Spine);
    const RigImage first(rig);
    turn(part::Head);
    theHold.Undo();
    ExpectSame(first, RigImage(rig));
    theHold.Undo();
    ExpectSame(keyed, RigImage(rig));
}

TEST_F(Undo, TakesBackARefusedEditOnlyWhileItsHoldIsKept) {
    KavMaster& rig = MakeMovingRig();
    // Nothing has been saved yet, so there is nothing to restore and the call reports that.
    EXPECT_FALSE(rig.RestoreSavedRecord(false));
    const RigImage before(rig);
    theHold.Begin();
    rig.SaveUndo(0);
    KeyPart(rig, part::Spine, 10 * FRAME);
    // While the hold is open the saved record can be put back. The comparison after it shows that
    // the random spine key is gone.
    EXPECT_TRUE(rig.RestoreSavedRecord(false));
    ExpectSame(before, RigImage(rig));
    // Cancelling drops what was saved, so the same call fails again afterwards.
    theHold.Cancel();
    EXPECT_FALSE(rig.RestoreSavedRecord(false));
}

TEST_F(Undo, SwitchesLayersWithoutTouchingTheirKeys) {
    KavMaster& rig = MakeMovingRig();
    SkeletonRecord* base = rig.records.record;
    SetLayerCount(*base, 3);
    theHold.Begin();
    rig.SaveUndo(UNDO_LAYER_DOWN);
    // The layer is changed by moving the rig's pointer, with no key touched.
    rig.records.record = base->layerAbove;
    theHold.Accept("Next layer");
    theHold.Undo();
    // These compare addresses, not contents: undo and redo have to lead back to the same record
    // objects.
    EXPECT_EQ(rig.records.record, base);
    theHold.Redo();
    EXPECT_EQ(rig.records.record, base->layerAbove);
}

}  // namespace
