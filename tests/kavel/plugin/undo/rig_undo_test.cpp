// Every edit of a rig can be undone and redone any number of times, and given up without a trace.
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/figure/arms_and_digits.h"
#include "kavel/figure/link_counts.h"
#include "kavel/figure/xtra_chains.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "kavel/plugin/transforms/present_pose.h"
#include "kavel/plugin/transforms/rescaling.h"
#include "platform/host/controllers/control.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/drag.h"
#include "platform/host/host_user.h"
#include "platform/windows/user.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/panel_test.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

constexpr int FRAME = 160;

using Undo = RigTest;

// The seed is the part's number, so the same part gets the same random numbers each time, and an
// edit that is repeated on the same rig has the same result. The posture at the time is evaluated
// first, then posed, and the key takes the one part.
void KeyPart(KavMaster& rig, int part, int time) {
    SkeletonRecord& record = *rig.records.record;
    std::mt19937 random(part);
    EvaluatePosture(record, time);
    PoseAtRandom(record, random);
    SetPartKeyAtTime(record, part, time, SetKeyAndUpdate, LinkTrackSet::All());
    // The record still holds the random pose, so whoever looks next has to evaluate it from the
    // keys again.
    rig.evaluation.evalValid = 0;
}

// The flags go to SaveUndo before apply runs. Besides the rig they are all it is told about the
// coming edit, so they have to fit it.
struct Edit {
    const char* what;
    unsigned flags;
    std::function<void(KavMaster&)> apply;
    bool inFigureMode = false;
};

const Edit EDITS[] = {
    {"a new key", 0x82, [](KavMaster& rig) { KeyPart(rig, part::LeftArm, 10 * FRAME); }},
    {"a key replaced", 2, [](KavMaster& rig) { KeyPart(rig, part::Spine, 30 * FRAME); }},
    {"key times", 0x82, [](KavMaster& rig) { RescaleFreeFormKeyTimes(rig, 0, 30 * FRAME, 0, 20 * FRAME); }},
    {"a longer tail", 0, [](KavMaster& rig) { SetPartLinkCount(rig, part::Tail, 5, true); }},
    {"no tail", 0, [](KavMaster& rig) { SetPartLinkCount(rig, part::Tail, 0, true); }},
    {"a longer spine", 0x8002, [](KavMaster& rig) { SetPartLinkCount(rig, part::Spine, 5, true); }},
    {"horse legs", 0x8002,
     [](KavMaster& rig) {
         for (int leg : {part::LeftLeg, part::RightLeg}) SetPartLinkCount(rig, leg, 4, true);
     }},
    {"fewer fingers", 0x8002,
     [](KavMaster& rig) {
         for (int hand : {part::LeftFingers, part::RightFingers})
             SetDigitStructure(rig, hand, 2, 2, true, false, false);
     }},
    {"no arms", 0x8002, [](KavMaster& rig) { SetArms(rig, 0, true); }},
    {"a prop", 0, [](KavMaster& rig) { SetPartLinkCount(rig, part::Prop2, 1, true); }},
    {"extra chains", 0x100000,
     [](KavMaster& rig) {
         AddXtraChain(rig, 3, part::Head, 0);
         AddXtraChain(rig, 2, part::Pelvis, 0);
         AddOppositeXtra(rig, 0);
     },
     true},
    {"a new layer", 0x202,
     [](KavMaster& rig) {
         SkeletonRecord& base = *rig.records.record;
         SetLayerCount(base, 2);
         // KeyPart works on whatever record is current, so this makes it key the new layer and not
         // the base. The layer above is there once SetLayerCount has run.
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
            SaveUndo(rig, edit.flags);
            edit.apply(rig);
        });
        // ExpectUndoable leaves the edit in place, so it is undone once more. The cancelled edit
        // then starts from the same rig as the first one and isn't piled on top of it.
        ASSERT_TRUE(theHold.Undo());
        ExpectCancellable(rig, [&] {
            SaveUndo(rig, edit.flags);
            edit.apply(rig);
        });
        if (HasFailure()) return;
    }
}

// The rig is restored once for each step of a drag, and the hold goes on.
TEST_F(Undo, StartsEveryStepOfADragAnew) {
    KavMaster& rig = MakeMovingRig();
    const RigImage before(rig);
    theHold.Begin();
    // The arm is keyed in the second step and the spine in the third, so a key of the arm that
    // outlived TakeBack would show in the third comparison. In the first step there is nothing to
    // take back yet.
    for (int part : {part::Spine, part::LeftArm, part::Spine}) {
        theHold.TakeBack();
        ExpectSame(before, RigImage(rig));
        SaveUndo(rig, 0x2002);
        KeyPart(rig, part, 10 * FRAME);
    }
    theHold.Accept("Drag");
    const RigImage after(rig);
    theHold.Undo();
    ExpectSame(before, RigImage(rig));
    theHold.Redo();
    ExpectSame(after, RigImage(rig));
}

// What the user does with the host's tools, with and without the animate button.
TEST_F(Undo, TakesBackDrags) {
    struct Drag {
        int tool, part, link;
        Point3 change;
        bool inFigureMode = false;
    };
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
                // The drag goes too far and returns, measured from its start each time: an offset
                // of 20 is 6, then 30, then 20. For a scaling the resting value is 1 and not 0, so
                // a factor of 1.2 is 1.06, then 1.3, then 1.2.
                for (float part : {0.3f, 1.5f, 1.f}) {
                    mouse.Step(drag.tool == Interface::TOOL_SCALE
                                   ? Point3(1, 1, 1) + (drag.change - Point3(1, 1, 1)) * part
                                   : drag.change * part);
                }
            };

            const RigImage before(rig);
            // Emptied first, as the drags of earlier rounds left steps. HasSteps then tells
            // whether the aborted drag left one of its own.
            theHold.ClearUndo();
            {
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

// A foot that is turned where it stands stays so until it is lifted.
TEST_F(Undo, ACancelledDragOfAFootLeavesTheNextKeyAlone) {
    const int leg = part::LeftLeg;
    std::vector<Matrix3> turned;
    // The first round has no drag and gives the measure for the second, on a rig that is made the
    // same way.
    for (const bool drags : {false, true}) {
        KavMaster& rig = MakeWalkingRig();
        INode* foot = rig.GetNode(leg, 2);
        const StepEntry& step = rig.records.record->footsteps.sideLists[1].back();
        // The key is at a quarter of the step and the look at three quarters, both while the foot
        // stands: a step from 100 with a duration of 40 is keyed at 110 and read at 130.
        const int time = step.start + step.duration / 4;
        core->Select(foot);
        core->SetTime(0);
        if (drags) {
            const AnimateScope animate(true);
            ToolDrag mouse(Interface::TOOL_MOVE);
            mouse.Step({3, 0, 4});
            mouse.Abort();
        }
        // The time is set first, since a pose without a key lasts just as long as the time is the
        // same. The turn, 0.5 radians about z, is made without a key, and SetKey then has to find
        // it.
        core->SetTime(time);
        Quat aside;
        aside.SetEuler(0, 0, 0.5f);
        rig.SetKavelRotation(rig.GetKavelRotation(time, foot, 0) * aside, time, foot, false);
        rig.SetKey(time, foot, 0, 0, 0);
        turned.push_back(foot->WorldMatrix(step.start + step.duration * 3 / 4));
    }
    // Rows 0 to 2 are the axes, so this compares how the feet are turned; their places, in row 3,
    // are left out.
    for (int axis = 0; axis < 3; ++axis) EXPECT_LT(Length(turned[0].Row(axis) - turned[1].Row(axis)), 0.01f);
}

// What scripts and other plug-ins call.
TEST_F(Undo, TakesBackCommands) {
    KavMaster& rig = MakeMovingRig({.tailLinks = 3});
    const int t = 10 * FRAME;
    core->SetTime(t);
    INode *centre = rig.GetNode(part::Horizontal, 0), *hand = rig.GetNode(part::LeftArm, 3);
    INode* spine = rig.GetNode(part::Spine, 2);
    const Quat turn = QFromAngAxis(0.5f, Point3(0, 0, 1));
    const std::unique_ptr<Control> position(CreateInterpPosition());
    const struct {
        const char* what;
        std::function<void()> apply;
    } COMMANDS[] = {
        {"key of a node", [&] { rig.SetKey(t, hand, 0, 0, 0); }},
        {"keys of the centre of mass", [&] { rig.SetKey(t, centre, 1, 1, 1); }},
        {"turn with a key", [&] { rig.SetKavelRotation(turn, t, spine, 1); }},
        {"turn without a key", [&] { rig.SetKavelRotation(turn, t, hand, 0); }},
        {"place with a key", [&] { rig.SetKavelPosition(Point3(30, 5, 120), t, hand, 1); }},
        {"place of the rig", [&] { rig.SetKavelPosition(Point3(50, 0, 90), t, centre, 1); }},
        {"a batch",
         [&] {
             // The keys are at frames 5 and 20, neither at the current frame 10. Between one begin
             // and one end they have to be undone together, as one step.
             rig.BeginSetValues();
             for (int time : {5 * FRAME, 20 * FRAME}) {
                 Quat rotation = turn;
                 rig.SetPartRotation(time, rotation, part::Head, 0);
             }
             rig.EndSetValues();
         }},
        {"body style", [&] { rig.SetBodyType(2); }},
        {"an extra track that moves a limb",
         [&] {
             rig.CreatePosSubAnims(position.get(), false);
             rig.SetPosSubAnim(Point3(0, 0, 7), t, rig.GetNode(part::LeftLeg, 0), false);
         }},
    };
    for (const auto& [what, apply] : COMMANDS) {
        SCOPED_TRACE(what);
        rig.evaluation.evalValid = 0;  // each starts from the keys
        ExpectUndoable(rig, apply);
    }
}

// Extra tracks lengthen a link and move where a tail begins, turn a part that had no keys, and have no part
// in what other edits change.
TEST_F(Undo, LeavesExtraTracksAsTheyAre) {
    KavMaster& rig = MakeRig({.tailLinks = 3});
    INode *tail = rig.GetNode(part::Tail, 0), *hand = rig.GetNode(part::LeftArm, 3);
    const std::unique_ptr<Control> position(CreateInterpPosition()), rotation(CreateInterpRotation()),
        scale(CreateInterpScale());
    // Made before the first edit is recorded, so undoing the commands below has to leave the
    // tracks in place, with the values that earlier rows gave them.
    rig.CreatePosSubAnims(position.get(), false);
    rig.CreateRotSubAnims(rotation.get(), false);
    rig.CreateScaleSubAnims(scale.get(), false);
    const struct {
        const char* what;
        std::function<void()> apply;
    } COMMANDS[] = {
        {"a turn", [&] { rig.SetRotSubAnim(QFromAngAxis(0.4f, Point3(0, 0, 1)), 0, hand, false); }},
        {"a tail moved", [&] { rig.SetPosSubAnim(Point3(2, -3, 5), 0, tail, false); }},
        {"a longer arm",
         [&] { rig.SetScaleSubAnim(ScaleValue(Point3(1.5f, 1, 1)), 0, rig.GetNode(part::LeftArm, 1)); }},
        {"a key", [&] { rig.SetKey(0, hand, 0, 0, 0); }},
    };
    for (const auto& [what, apply] : COMMANDS) {
        SCOPED_TRACE(what);
        ExpectUndoable(rig, apply);
        // The cancelled key is for another part at another time. Cancelling has to bring back the
        // rig with the command's effect still on it, since that was accepted before.
        ExpectCancellable(rig, [&] { rig.SetKey(10 * FRAME, rig.GetNode(part::Head, 0), 0, 0, 0); });
    }
}

// Which is no step: each may have been made while they counted, or while they didn't.
TEST_F(Undo, ShowsExtraTracksAsTheirOptionSaysNow) {
    KavMaster& rig = MakeMovingRig({.tailLinks = 3});
    const std::unique_ptr<Control> position(CreateInterpPosition());
    Point3 way(10, 20, 30);
    position->SetValue(0, &way);
    theHold.Begin();
    rig.CreatePosSubAnims(position.get(), false);
    theHold.Accept("Extra tracks");
    const RigImage with(rig);
    rig.SetEnableSubAnims(false);
    const RigImage without(rig);
    // On again, so that the undo finds the tracks counting, as they did when they were made. Then
    // the option changes between undo and redo, once in each direction. A redo that brought back
    // stored places and ignored the option would show the wrong one of the two images.
    rig.SetEnableSubAnims(true);
    theHold.Undo();
    rig.SetEnableSubAnims(false);
    theHold.Redo();
    ExpectSame(without, RigImage(rig));
    theHold.Undo();
    rig.SetEnableSubAnims(true);
    theHold.Redo();
    ExpectSame(with, RigImage(rig));
}

TEST_F(Undo, TakesBackFootstepsWithTheirMotion) {
    KavMaster& rig = MakeWalkingRig(6);
    SkeletonRecord& record = *rig.records.record;
    const struct {
        const char* what;
        std::function<void(FootprintTrack&)> change;
    } CHANGES[] = {
        {"moved", [](FootprintTrack& steps) { steps.positions[4].z += 8; }},
        {"later", [](FootprintTrack& steps) { steps.EntryOf(steps.count - 1).start += 4 * FRAME; }},
        {"deleted", [](FootprintTrack& steps) { steps.DeleteStep(steps.count - 1); }},
    };
    for (const auto& [what, change] : CHANGES) {
        SCOPED_TRACE(what);
        ExpectUndoable(rig, [&] {
            // The state is saved before the steps change. Then come Rebuild, the motion from the
            // changed steps and the notice of it, in this order, as each builds on the one before.
            SaveUndo(rig, 2);
            change(record.footsteps);
            record.footsteps.Rebuild();
            GenerateFootstepAnimation(record);
            TellRigChanged(rig, RigChange::Motion);
        });
    }
    SetAnimating(1);
    core->SetTime(20 * FRAME);
    // The first entry is spelt as a pair, which settles the type for the others; bare braces alone
    // would give the loop none.
    for (auto [part, link] : {std::pair(part::Horizontal, 0), {part::LeftArm, 3}, {part::RightLeg, 2}}) {
        SCOPED_TRACE(part);
        core->Select(rig.GetNode(part, link));
        ExpectStepUndoable(rig, [&] { HostUser::Drag(Interface::TOOL_MOVE, {Point3(2, 3, 1)}); });
    }
}

TEST_F(Undo, BringsBackADeletedRig) {
    KavMaster& rig = MakeMovingRig({.tailLinks = 2, .props = {1, 0}});
    const RigImage before(rig);
    for (const char* what : {"one node", "all nodes"}) {
        SCOPED_TRACE(what);
        INodeTab nodes;
        rig.CollectSystemNodes(nodes, 0);
        core->ClearSelection();
        // Made a string, since == on two const char* would compare addresses and not letters.
        if (std::string(what) == "one node") {
            core->Select(rig.GetNode(part::Spine, 1));
        } else {
            core->SelectNodes(nodes, true);
        }
        for (int round = 0; round < 2; ++round) {
            // The first round deletes and the second redoes the deletion, and both are undone to
            // the same image. The cast makes both sides of the conditional void.
            round == 0 ? HostUser::PressDelete() : void(theHold.Redo());
            EXPECT_EQ(rig.GetNode(part::Spine, 1), nullptr);
            ASSERT_TRUE(theHold.Undo());
            ExpectSame(before, RigImage(rig));
        }
    }
}

// The next step has its nodes die, since it can't be redone any more: here in the midst of one more.
TEST_F(Undo, ForgetsACopyOfARigThatWasUndone) {
    KavMaster& rig = MakeRig();
    core->Select(rig.GetNode(part::Horizontal, 0));
    User::Key(VK_SHIFT, true);
    ASSERT_TRUE(HostUser::Drag(Interface::TOOL_MOVE, {{100, 0, 0}}));
    User::Key(VK_SHIFT, false);
    ASSERT_EQ(CollectSceneRigs().size(), 2u);
    ASSERT_TRUE(theHold.Undo());
    auto call = std::make_unique<PluginCall>();
    for (int tail : {2, 3}) {
        theHold.Begin();
        SetPartLinkCount(rig, part::Tail, tail, true);
        // The call began before the first edit and ends while the second is open, so what waits
        // for its end happens in the middle of a hold.
        if (tail == 3) call.reset();
        theHold.Accept("edit");
    }
    // Two edits make two steps. A third undo has to fail: the death of the copy's nodes must not
    // have become a step.
    ASSERT_TRUE(theHold.Undo() && theHold.Undo());
    EXPECT_FALSE(theHold.Undo());
}

// Without the animate button an edit lasts as long as the time is the same, also under the next one.
TEST_F(Undo, KeepsAPoseThatWasNotKeyed) {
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
    ExpectStepUndoable(rig, [&] { EnterFigureMode(rig); });
    // Takes back the figure mode, the next one the head and the one after that the spine. In
    // between, the turn of the spine, which has no key, has to be there still, or the image
    // wouldn't match first.
    theHold.Undo();
    theHold.Undo();
    ExpectSame(first, RigImage(rig));
    theHold.Undo();
    ExpectSame(keyed, RigImage(rig));
}

// Neither does it matter who asks for other times meanwhile.
TEST_F(Undo, KeepsAPoseWhileOthersLookAway) {
    KavMaster& rig = MakeMovingRig();
    INode* hand = rig.GetNode(part::LeftArm, 3);
    core->Select(hand);
    const auto look = [hand](int time) { return hand->WorldMatrix(time).Translation(); };
    const Point3 keyed = look(0);
    HostUser::Drag(Interface::TOOL_MOVE, {Point3(3, -4, 5)});
    const Point3 posed = look(0);
    EXPECT_GT(Length(posed - keyed), 1);
    for (int round = 0; round < 2; ++round) {
        look(30 * FRAME);
        EXPECT_EQ(look(0), posed);
        look(30 * FRAME);
        theHold.Undo();
        look(30 * FRAME);
        EXPECT_LT(Length(look(0) - keyed), 0.01f);
        theHold.Redo();
    }
    {
        // While this lives, the time goes to frame 30 and back without costing the pose, though a
        // key is set meanwhile. Further down the same trip without it drops the pose, and the keys
        // count again.
        const OtherEditTime script(0);
        core->SetTime(30 * FRAME);
        rig.SetKey(30 * FRAME, rig.GetNode(part::Spine, 0), 0, 0, 0);
        core->SetTime(0);
    }
    theHold.Undo();
    EXPECT_EQ(look(0), posed);
    core->SetTime(30 * FRAME);
    core->SetTime(0);
    EXPECT_LT(Length(look(0) - keyed), 0.01f) << "the time went on";
}

// The one holds on to the other's hand.
TEST_F(Undo, BringsBackRigsThatFollow) {
    KavMaster &lead = MakeMovingRig(), &follower = MakeMovingRig();
    INode *own = lead.GetNode(part::LeftArm, 3), *hand = follower.GetNode(part::RightArm, 3);
    core->Select(hand);
    follower.SetOsObject(own);
    for (int time : {0, 30 * FRAME}) follower.SetPlantedKey(time, hand);
    const RigImage before(follower);
    const Point3 place = own->WorldMatrix(30 * FRAME).Translation() + Point3(5, 10, 20);
    // The edit is one of the lead alone, but the follower's hand is held to the lead's, so its
    // image changes too and has to go back and forth with the same step.
    ExpectUndoable(lead, [&] { lead.SetKavelPosition(place, 30 * FRAME, own, true); });
    const RigImage after(follower);
    // Without this, a follower that didn't react at all would pass the two comparisons below.
    EXPECT_FALSE(IsSame(before, after));
    theHold.Undo();
    ExpectSame(before, RigImage(follower));
    theHold.Redo();
    ExpectSame(after, RigImage(follower));
    EnterMixerMode(lead, true);  // which solves the follower's keys when the step is made
    EXPECT_FALSE(IsSame(after, RigImage(follower)));
    theHold.Undo();
    ExpectSame(after, RigImage(follower));
}

using UndoWithPanel = PanelTest;

TEST_F(UndoWithPanel, PutsALinkedRigBackWhereItStood) {
    KavMaster& rig = MakeMovingRig();
    INode* box = AddBox("Cart", {40, 30, 110});
    Open(rig);
    // The edit changes what the rig's node is linked to and not its keys; still the undo has to
    // put the rig back, here with the panel open on it.
    ExpectUndoable(rig, [&] { box->Attach(rig.GetNode(part::Horizontal, 0), true); });
}

// Scripts ask for other times than the one that is shown.
TEST_F(Undo, IsSeenAtAllTimes) {
    KavMaster& rig = MakeWalkingRig(6);
    const auto placeAt = [&](int frame) {
        return rig.GetNode(part::LeftArm, 3)->WorldMatrix(frame * FRAME).Translation();
    };
    core->SetTime(20 * FRAME);
    // No redraw gets in between to evaluate the rig anew, so undo and redo have to see to it
    // themselves that frame 40, which isn't the one shown, is computed from the restored rig.
    core->HoldRedraw();
    theHold.Begin();
    rig.EnterMode(ModeFigure, 0);
    rig.SetProp2Exists(1);
    rig.ExitMode(ModeFigure, 0);
    theHold.Accept("Prop");
    const Point3 place = placeAt(40);
    theHold.Undo();
    theHold.Redo();
    EXPECT_LT(Length(placeAt(40) - place), 0.01f);
    core->ReleaseRedraw();
}

TEST_F(Undo, TakesBackARefusedEditOnlyWhileItsHoldIsKept) {
    KavMaster& rig = MakeMovingRig();
    EXPECT_FALSE(RestoreSavedRecord(rig, false));
    const RigImage before(rig);
    theHold.Begin();
    SaveUndo(rig, 0);
    KeyPart(rig, part::Spine, 10 * FRAME);
    // Restores the record within the open hold, which goes on. Cancel then ends it, and the saved
    // record goes with it, so the last call has nothing to restore.
    EXPECT_TRUE(RestoreSavedRecord(rig, false));
    ExpectSame(before, RigImage(rig));
    theHold.Cancel();
    EXPECT_FALSE(RestoreSavedRecord(rig, false));
}

TEST_F(Undo, SwitchesLayersWithoutTouchingTheirKeys) {
    KavMaster& rig = MakeMovingRig();
    SkeletonRecord* base = rig.records.record;
    SetLayerCount(*base, 3);
    theHold.Begin();
    // The flag names the way back: the edit goes one layer up, the undo one down. Comparing
    // pointers shows that the layers are the same ones and not copies put in their place.
    SaveUndo(rig, UNDO_LAYER_DOWN);
    rig.records.record = base->layerAbove;
    theHold.Accept("Next layer");
    theHold.Undo();
    EXPECT_EQ(rig.records.record, base);
    theHold.Redo();
    EXPECT_EQ(rig.records.record, base->layerAbove);
}

}  // namespace
