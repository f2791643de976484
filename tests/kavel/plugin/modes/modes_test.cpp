// Modes change what drives a rig for a while. Whoever has left them all finds the rig as it was.
#include <random>

#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/footstep_copy.h"
#include "kavel/plugin/extra_tracks/sub_anim_options.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/buffer_mode.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/modes/mode_rules.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "kavel/ui/resources.h"
#include "platform/host/controllers/control.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/edit/drag.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"
#include "tests/fixtures/seen_motion.h"

namespace {

using namespace kavel;

// The random test draws from this list. ModeInPlace is in it but not in the mask below, so whoever
// wants to leave everything must add it.
constexpr int MODES[] = {ModeFigure, ModeMotionFlow, ModeMixer, ModeBuffer, ModeMoveAll, ModeInPlace};
constexpr int ALL_MODES = ModeFigure | ModeMotionFlow | ModeMixer | ModeBuffer | ModeMoveAll;

// The copied footsteps are shared by the whole program, so a test that fills them must not leave
// them to the next one. The destructor therefore drops the buffer.
class Modes : public RigTest {
  protected:
    // The copied footsteps, with their motion, as of a rig.
    void FillBuffer(const KavMaster& rig) {
        FootstepCopy& copy = GetFootstepCopy();
        // Buffer mode needs a record of its own to show; it gets the figure and the motion of the
        // given rig.
        copy.buffer = std::make_unique<SkeletonRecord>(true, false);
        CopyFigureWithMotion(*copy.buffer, *rig.records.record);
        copy.available = 1;
    }
    // The first visit to figure mode settles what the rig looks up only then.
    void Settle(KavMaster& rig) {
        EnterFigureMode(rig);
        ExitFigureMode(rig, false);
    }
    ~Modes() override { GetFootstepCopy().buffer.reset(); }
};

// Two rigs go through random sequences of modes and must afterwards look exactly as before.
// Entering a mode twice, or leaving one that isn't on, happens on the way and must do no harm.
TEST_F(Modes, LeaveRigsAsTheyWereInAnyOrder) {
    KavMaster* const rigs[] = {&MakeWalkingRig(), &MakeMovingRig({.tailLinks = 2})};
    FillBuffer(*rigs[0]);
    for (KavMaster* rig : rigs) rig->records.record->rootMatrix.origin.x = 25;  // it was moved as a whole
    // Must come before the images are taken, or the first real visit to figure mode would count as
    // a difference.
    for (KavMaster* rig : rigs) Settle(*rig);
    // Set to on, so that the end of a round can tell whether the modes gave it back.
    subAnimOptions.manipSubAnims = 1;
    const RigImage before[] = {RigImage(*rigs[0]), RigImage(*rigs[1])};

    // With a fixed seed each run plays the same sequences, so a failure can be repeated.
    std::mt19937 random(1);
    for (int round = 0; round < 10; ++round) {
        std::string story;
        for (int i = 0; i < 8; ++i) {
            KavMaster& rig = *rigs[random() % 2];
            const int mode = MODES[random() % std::size(MODES)];
            // Two of three steps enter a mode, so that several are usually on at once.
            const bool enters = random() % 3 > 0;
            // Names the step in the failure message: a sign for entering or leaving, the mode's
            // number and a or b for the rig.
            story += (enters ? " +" : " -") + std::to_string(mode) + (&rig == rigs[0] ? "a" : "b");
            if (enters)
                rig.EnterMode(mode, 0);
            else
                rig.ExitMode(mode, 0);
        }
        SCOPED_TRACE(story);
        for (KavMaster* rig : rigs) rig->ExitMode(ALL_MODES | ModeInPlace, 0);
        for (int i = 0; i < 2; ++i) {
            EXPECT_EQ(rigs[i]->GetActiveModes() & (ALL_MODES | ModeInPlace), 0);
            ExpectSame(before[i], RigImage(*rigs[i]));
        }
        EXPECT_TRUE(subAnimOptions.enableSubAnims && subAnimOptions.manipSubAnims);
        // The next round starts from what this one left, so after a failure it would only report
        // the same damage again.
        if (HasFailure()) return;
    }
}

TEST_F(Modes, AreUndoneAndRedone) {
    KavMaster& rig = MakeWalkingRig();
    // The buffer holds the motion of another rig, so that buffer mode shows something different
    // from the rig's own walk.
    FillBuffer(MakeMovingRig());
    Settle(rig);
    for (const int mode : {ModeFigure, ModeMotionFlow, ModeMixer, ModeBuffer}) {
        SCOPED_TRACE(mode);
        const RigImage before(rig);
        // Entering and leaving are one undo step each. The first undo thus leads back into the
        // mode, the second to before it, and a redo into it again.
        rig.EnterMode(mode, 0);
        const RigImage inside(rig);
        rig.ExitMode(mode, 0);
        ExpectSame(before, RigImage(rig));
        ASSERT_TRUE(theHold.Undo());
        EXPECT_TRUE(rig.GetActiveModes() & mode);
        ExpectSame(inside, RigImage(rig));
        ASSERT_TRUE(theHold.Undo());
        EXPECT_FALSE(rig.GetActiveModes() & mode);
        ExpectSame(before, RigImage(rig));
        EXPECT_TRUE(subAnimOptions.enableSubAnims);
        ASSERT_TRUE(theHold.Redo());
        ExpectSame(inside, RigImage(rig));
        // Leaves the mode that the redo brought back, so that the next mode starts from outside.
        rig.ExitMode(mode, 0);
        ExpectSame(before, RigImage(rig));
        if (HasFailure()) return;
    }
}

// The other rig has a pose that is stored in no key. It would be lost if a mode of the first rig
// made the other one take its pose from its keys again.
TEST_F(Modes, LeaveThePosesOfOtherRigs) {
    KavMaster &rig = MakeWalkingRig(), &other = MakeMovingRig();
    FillBuffer(rig);
    Settle(rig);
    core->SetTime(160);
    const std::unique_ptr<Control> track(CreateInterpRotation());
    other.CreateRotSubAnims(track.get(), false);
    INode *head = other.GetNode(part::Head, 0), *hand = other.GetNode(part::LeftArm, 3);
    other.SetRotSubAnim(QFromAngAxis(0.5f, Point3(0, 0, 1)), 160, hand, false);
    core->Select(other.GetNode(part::Spine, 0));
    HostUser::Drag(Interface::TOOL_ROTATE, {Point3(0, 20, 0)});  // without a key
    const Matrix3 posed = head->WorldMatrix(160), posedHand = hand->WorldMatrix(160);
    for (const int mode : MODES) {
        SCOPED_TRACE(mode);
        rig.EnterMode(mode, 1);
        // Only the head is compared while the mode is on: the hand is turned by an extra track,
        // and modes may switch those off for all rigs. After leaving, both must be back.
        ExpectSame({head->WorldMatrix(160)}, {posed});
        rig.ExitMode(mode, 1);
        ExpectSame({head->WorldMatrix(160), hand->WorldMatrix(160)}, {posed, posedHand});
    }
}

TEST_F(Modes, KeepTheMotionOfXtrasThatAreRenamedMeanwhile) {
    KavMaster& rig = MakeMovingRig();
    EnterFigureMode(rig);
    INode *a = rig.CreateXtra(2, "a"), *b = rig.CreateXtra(3, "b");
    rig.AttachXtra(b, rig.GetNode(part::Head, 0));
    ExitFigureMode(rig, false);
    // The buffer is filled when the xtras exist but before b is turned, so the rig and the buffer
    // have different motion for b.
    FillBuffer(rig);
    rig.SetKavelRotation(QFromAngAxis(1, Point3(0, 0, 1)) * rig.GetKavelRotation(0, b, 0), 0, b, 1);
    const std::vector<Matrix3> before = {a->WorldMatrix(0), b->WorldMatrix(0)};
    // The undone rename comes first, as it leaves the names as they were; the second pass keeps
    // the new one.
    for (const bool isUndone : {true, false}) {
        EnterBufferMode(rig);
        theHold.Begin();
        // With the new name the order becomes b, z. Motion put back by its former position would
        // end up on the wrong xtra.
        rig.SetXtraName(a, "z");  // behind the other one
        theHold.Accept("name");
        if (isUndone) theHold.Undo();
        ExitBufferMode(rig);
        EXPECT_STREQ(rig.GetXtraName(a), isUndone ? "a" : "z");
        EXPECT_STREQ(rig.GetXtraName(b), "b");
        ExpectSame({a->WorldMatrix(0), b->WorldMatrix(0)}, before);
    }
}

TEST_F(Modes, SwitchExtraTracksOffUntilTheLastRigIsThrough) {
    KavMaster &first = MakeMovingRig(), &second = MakeMovingRig();
    EnterFigureMode(first);
    EnterMotionFlowMode(second);
    // The second rig is still in a mode, so the first one's exit must not switch the tracks on
    // yet.
    ExitFigureMode(first, false);
    EXPECT_FALSE(subAnimOptions.enableSubAnims);
    ExitMotionFlowMode(second);
    EXPECT_TRUE(subAnimOptions.enableSubAnims);

    theHold.Begin();
    EnterFigureMode(first);
    EXPECT_FALSE(subAnimOptions.enableSubAnims);
    // Cancelling the hold takes back the entering, and the switch has to follow although no exit
    // was called.
    theHold.Cancel();
    EXPECT_TRUE(subAnimOptions.enableSubAnims) << "the mode was given up";
}

TEST_F(Modes, LeaveTheRigsMotionAndTheUsersOptionsInScenes) {
    const std::string scene = core->Folder(Interface::FOLDER_TEMPORARY) + "/modes.tavo";
    for (const int mode : {ModeFigure, ModeMotionFlow, ModeBuffer}) {
        SCOPED_TRACE(mode);
        core->ResetScene();
        FillBuffer(MakeMovingRig());
        KavMaster& rig = MakeWalkingRig();
        // Opening the scene replaces the rigs, so the name is kept as a copy to find the rig
        // again.
        const std::string name = rig.GetRootName();
        subAnimOptions.manipSubAnims = 1;
        const SeenMotion own(rig);
        rig.EnterMode(mode, 0);
        ASSERT_TRUE(core->SaveScene(scene.c_str()));
        EXPECT_TRUE(rig.GetActiveModes() & mode);
        ASSERT_TRUE(core->OpenScene(scene.c_str()));
        KavMaster& opened = *GetNodeMaster(core->FindNode(name.c_str()));
        // Of the three modes only buffer mode leaves the extra tracks on.
        EXPECT_EQ(subAnimOptions.enableSubAnims, mode == ModeBuffer) << "a mode has them off";
        opened.SetEnableSubAnims(true);
        ASSERT_TRUE(core->SaveScene(scene.c_str()));
        ASSERT_TRUE(core->OpenScene(scene.c_str()));
        EXPECT_TRUE(subAnimOptions.enableSubAnims) << "the user has them on in spite of the mode";
        // The scene was opened once more, so the master has to be looked up again.
        KavMaster& again = *GetNodeMaster(core->FindNode(name.c_str()));
        again.ExitMode(ALL_MODES, 0);
        ExpectScaled(SeenMotion(again), own, 1, 0.5f);
        EXPECT_TRUE(subAnimOptions.enableSubAnims && subAnimOptions.manipSubAnims);

        // Sets both options as the user would, through the rig.
        const auto choose = [&again](bool on) {
            again.SetEnableSubAnims(on);
            again.SetManipSubAnims(on);
        };
        // The options are off when the mode begins and are switched on during it. The user's last
        // choice has to win over whatever the mode remembered.
        choose(false);
        again.EnterMode(mode, 0);
        choose(true);
        ASSERT_TRUE(core->SaveScene(scene.c_str()));
        EXPECT_TRUE(subAnimOptions.enableSubAnims && subAnimOptions.manipSubAnims)
            << "saving switches nothing";
        again.RescaleWorldUnits(2);
        EXPECT_TRUE(subAnimOptions.enableSubAnims && subAnimOptions.manipSubAnims) << "nor do other units";
        // Now the other way round: switched off during the mode, they must not come back on when
        // it ends.
        choose(false);
        again.ExitMode(ALL_MODES, 0);
        EXPECT_FALSE(subAnimOptions.enableSubAnims || subAnimOptions.manipSubAnims)
            << "nor does the mode's end";
        // The file was written while both were on, and they are off now, so the value can only
        // come from the file.
        ASSERT_TRUE(core->OpenScene(scene.c_str()));
        EXPECT_TRUE(subAnimOptions.enableSubAnims) << "as it was saved";
    }
}

// Mixes are shown when all rigs are there, in their modes.
TEST_F(Modes, LeaveExtraTracksOnWhereAnotherRigShowsAMix) {
    const std::string scene = core->Folder(Interface::FOLDER_TEMPORARY) + "/mix.tavo";
    KavMaster& rig = MakeMovingRig();
    MakeMovingRig().EnterMode(ModeMixer, 0);
    rig.EnterMode(ModeMotionFlow, 0);
    // Motion flow would have the tracks off; the user switches them on again before saving.
    rig.SetEnableSubAnims(true);
    ASSERT_TRUE(core->SaveScene(scene.c_str()));
    ASSERT_TRUE(core->OpenScene(scene.c_str()));
    EXPECT_TRUE(subAnimOptions.enableSubAnims);
}

TEST_F(Modes, ExcludeEachOther) {
    KavMaster& rig = MakeMovingRig();
    constexpr int EXCLUSIVE = ModeFigure | ModeMotionFlow | ModeMixer;
    // Each mode is entered without leaving the one before, which has to end by itself.
    for (const int mode : {ModeFigure, ModeMixer, ModeMotionFlow, ModeFigure, ModeMotionFlow, ModeMixer}) {
        rig.EnterMode(mode, 0);
        EXPECT_EQ(rig.GetActiveModes() & EXCLUSIVE, mode);
    }
    // The last mode is left, so that the check of the external reference below starts without any.
    ExitMixerMode(rig, false);

    KavMaster& walker = MakeWalkingRig();
    for (const int mode : {ModeFigure, ModeMixer, ModeMotionFlow, ModeMoveAll}) {
        // Footstep mode is entered anew for each mode, as the one before has ended it.
        walker.EnterMode(ModeFootstep, 0);
        walker.EnterMode(mode, 0);
        EXPECT_EQ(walker.GetActiveModes() & (mode | ModeFootstep), mode) << "the body is edited";
        walker.ExitMode(mode, 0);
    }

    rig.xref = {.xrefState = 1, .xrefLocked = 1};
    for (const int mode : {ModeFigure, ModeMixer, ModeMotionFlow}) rig.EnterMode(mode, 0);
    EXPECT_EQ(rig.GetActiveModes() & EXCLUSIVE, 0) << "an external reference stays as it is";
    // Whatever would change the rig is disabled for a locked reference, loading included; saving
    // only reads it and stays possible.
    for (const int action : {rig_actions::FigureMode, rig_actions::MixerMode, rig_actions::MotionFlowMode,
                             rig_actions::LoadFile})
        EXPECT_FALSE(IsModeActionEnabled(rig, action)) << action;
    EXPECT_TRUE(IsModeActionEnabled(rig, rig_actions::SaveFile));
}

}  // namespace
