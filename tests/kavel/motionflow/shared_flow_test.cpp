// Rigs that share a motion flow, in the hands of their user.
#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/footsteps/resources.h"
#include "kavel/mixer/resources.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/random_motion.h"
#include "kavel/motionflow/resources.h"
#include "kavel/motionflow/shared_flow.h"
#include "kavel/motionflow/shared_flows.h"
#include "kavel/motionflow/windows/graph_dialog.h"
#include "kavel/motionflow/windows/transition_editor.h"
#include "kavel/plugin/class_descriptors.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "kavel/plugin/transforms/rescaling.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/script/parser.h"
#include "platform/host/track_view/track_tree.h"
#include "platform/windows/dialog.h"
#include "tests/fixtures/damage.h"
#include "tests/fixtures/panel_test.h"
#include "tests/kavel/motionflow/shared_flows.h"

namespace {

using namespace kavel;

TEST_F(SharedFlows, AreMadeAndFilledInTheirDialog) {
    InDialog([&](HWND dialog) {
        // Without any flow there is nothing to add to, load into or save.
        EXPECT_FALSE(IsOn(dialog, shared_flows_dialog::AddRigs) ||
                     IsOn(dialog, shared_flows_dialog::LoadClips) ||
                     IsOn(dialog, shared_flows_dialog::SaveFlow));
        ASSERT_TRUE(User::Press(dialog, shared_flows_dialog::NewFlow));
        ASSERT_TRUE(User::Press(dialog, shared_flows_dialog::NewFlow));
        // The second press shows the newer flow, while SharedFlow0 stays in the list. The name
        // typed next must therefore change the flow at index 1.
        EXPECT_EQ(Edited().GetName(), "SharedFlow1");
        EXPECT_FALSE(IsOn(dialog, shared_flows_dialog::LoadClips)) << "it has no figure";
        ASSERT_TRUE(User::Type(dialog, shared_flows_dialog::FlowBox, "crowd"));
        EXPECT_EQ(GetSharedFlows().Get(1)->GetName(), "crowd");

        AddAll(dialog);
        EXPECT_EQ(RowCount(dialog), 3);
        EXPECT_TRUE(IsOn(dialog, shared_flows_dialog::LoadClips) &&
                    IsOn(dialog, shared_flows_dialog::SaveFlow));
        EXPECT_FALSE(IsOn(dialog, shared_flows_dialog::RemoveRigs) ||
                     IsOn(dialog, shared_flows_dialog::TakeFigure));
        // A row shows the bare name of its rig only while the rig's legs match the flow's figure;
        // otherwise its text differs from the name.
        const auto fits = [&](int row) { return RowText(dialog, row) == Rigs()[row]->GetRootName(); };
        EXPECT_TRUE(fits(0)) << "the first rig gave its figure";
        EXPECT_FALSE(fits(1) || fits(2));
        EXPECT_EQ(User::log.back().kind, Shown::Box);
        LeavePicture(dialog, "shared_flows");

        ASSERT_TRUE(User::Select(dialog, shared_flows_dialog::RigList, {1}));
        ASSERT_TRUE(User::Press(dialog, shared_flows_dialog::TakeFigure));
        // The figure now comes from rig 1, so the first rig no longer fits. Undo must give the
        // flow its former figure back, not only refresh the rows.
        EXPECT_TRUE(fits(1) && !fits(0));
        theHold.Undo();
        EXPECT_TRUE(LegsMatch(*Rigs()[0]->records.record, *Edited().figure));
        theHold.Redo();
        ASSERT_TRUE(User::Press(dialog, shared_flows_dialog::ScaleLegs));
        EXPECT_TRUE(fits(0) && fits(1) && fits(2));
        // Other legs would leave the feet above or below the ground unless the whole rig is moved
        // along with them.
        for (KavMaster* rig : Rigs())
            EXPECT_NEAR(GetLowestToeHeight(*rig), 0, 0.1f) << "it stands on the ground";
        theHold.Undo();
        EXPECT_FALSE(LegsMatch(*Rigs()[0]->records.record, *Edited().figure));
        ASSERT_TRUE(User::Press(dialog, shared_flows_dialog::GiveFigure));
        EXPECT_TRUE(fits(0) && fits(1) && fits(2));
        // Scaling the legs changes only them, while giving the figure makes the rigs equally tall
        // as well.
        EXPECT_NEAR(Rigs()[0]->GetHeight(), Rigs()[1]->GetHeight(), 0.1f);

        HostUser::PickNodes({Rigs()[0]->GetRootName()});
        ASSERT_TRUE(User::Press(dialog, shared_flows_dialog::AddRigs));
        // The rig picked shares the flow already, so the list must not get a second row for it.
        EXPECT_EQ(RowCount(dialog), 3) << "none is left to choose";
        ASSERT_TRUE(User::Select(dialog, shared_flows_dialog::RigList, {0, 2}));
        ASSERT_TRUE(User::Press(dialog, shared_flows_dialog::RemoveRigs));
        EXPECT_EQ(RowCount(dialog), 1);
        ASSERT_TRUE(User::Press(dialog, shared_flows_dialog::DeleteFlow));
        // After the deletion the dialog goes on with the flow that is left, which never had rigs.
        // Once that one goes too, the buttons are off again.
        EXPECT_EQ(Edited().GetName(), "SharedFlow0");
        EXPECT_EQ(RowCount(dialog), 0);
        ASSERT_TRUE(User::Press(dialog, shared_flows_dialog::DeleteFlow));
        EXPECT_FALSE(IsOn(dialog, shared_flows_dialog::AddRigs));
    });
    // No rig may keep pointing to a flow that was deleted.
    for (KavMaster* rig : Rigs()) EXPECT_FALSE(FlowOf(*rig).sharedFlow);
}

TEST_F(SharedFlows, LookTheSameAfterUndoRedoAndFromTheSceneAndTheirFile) {
    ShareAll();
    const std::vector<Point3> motion = Motion();
    EXPECT_GT(Length(motion.back() - motion[motion.size() / 2]), 50) << "they walk";

    // One rig's edit of a transition moves them all, and undo brings them back.
    MoFlow& flow = FlowOf(*Rigs()[0]);
    theHold.Begin();
    flow.PutUndo(0, 0);
    // The edit goes to the fields of the transition, and TransitionToInfo stores them in the first
    // alternative. The flow's state has to be put on hold before that, or Undo would have nothing
    // to go back to.
    Transition& transition = *flow.GetSnippet(1)->transitions[0];
    transition.sourceStart -= 20 * 160;
    transition.angle = 40;
    transition.TransitionToInfo(0);
    flow.ComputeAnimation(1, 0);
    theHold.Accept("transition");
    const std::vector<Point3> changed = Motion();
    // The last 12 places are those of three rigs, four each, at the last time. All must have
    // moved, though only the first rig's flow was edited.
    for (std::size_t i = changed.size() - 12; i < changed.size(); ++i)
        EXPECT_GT(Length(changed[i] - motion[i]), 5) << i;
    theHold.Undo();
    ExpectMotion(motion, "undo");
    theHold.Redo();
    ExpectMotion(changed, "redo");
    theHold.Undo();

    // A clip that a rig adds gets the legs of the figure, not those of the rig.
    FlowOf(*Rigs()[2]).NewSnippet(clipPath.c_str(), 0, 0, 1, 0);
    // New clips go to the front, so the one that rig 2 added is found at index 0 by the first rig,
    // as both see the same list.
    EXPECT_TRUE(LegsMatch(*flow.GetSnippet(0)->motion, *Edited().figure));

    const std::string scene = testing::TempDir() + "shared.scene", file = testing::TempDir() + "shared.smf";
    // The file is written before the single rig is made, so it knows only the flow's three rigs,
    // while the scene saved below holds all four.
    ASSERT_TRUE(Edited().SaveSharedFlowFile(file.c_str()));
    KavMaster& single = MakeRig();  // with clips of its own
    FlowOf(single).LoadMoFlowFile(flowPath.c_str(), 0, 0, 1);
    EnterMotionFlowMode(single);
    MakeScript(single, -50, 90);
    const std::vector<Point3> all = Motion();
    ASSERT_TRUE(core->SaveScene(scene.c_str()));
    ASSERT_TRUE(core->OpenScene(scene.c_str()));
    ASSERT_EQ(Edited().Participants().size(), 3u);
    // Comparing the addresses shows that an opened rig uses the list of the flow itself and not a
    // copy with the same clips.
    ASSERT_EQ(&FlowOf(*Rigs()[2]).Clips(), &Edited().clips);
    ExpectMotion(all, "scene");

    // The file finds its rigs, also those that share another flow by now.
    KavMaster& tall = *Rigs()[2];
    // The tall rig moves to a new flow, which is then the one shown and takes in the file. Loading
    // calls the other two over from the first flow, which is left empty.
    InDialog([&](HWND dialog) {
        ASSERT_TRUE(User::Select(dialog, shared_flows_dialog::RigList, {2}));
        ASSERT_TRUE(User::Press(dialog, shared_flows_dialog::RemoveRigs));
        ASSERT_TRUE(User::Press(dialog, shared_flows_dialog::NewFlow));
        HostUser::PickNodes({tall.GetRootName()});
        ASSERT_TRUE(User::Press(dialog, shared_flows_dialog::AddRigs));
        User::ChooseFile({file});
        ASSERT_TRUE(User::Press(dialog, shared_flows_dialog::LoadFlow));
        EXPECT_EQ(RowCount(dialog), 3);
    });
    EXPECT_TRUE(GetSharedFlows().Get(0)->Participants().empty());
    ExpectMotion(all, "file");

    // With longer legs it starts farther out.
    RescaleFigure(tall, 2, false);
    ASSERT_TRUE(Edited().LoadSharedFlowFile(file.c_str(), 1));
    // The script started at x = 200 for the former legs. With legs twice as long the same file has
    // to give 400.
    EXPECT_NEAR(FlowOf(tall).activeScript->startPos.x, 2 * 200, 0.1f);
}

// What one rig changes is shown by all, as if it had been worked out for each, and taken back for all.
TEST_F(SharedFlows, ShowTheEditsOfOneRigToAll) {
    ShareAll();
    // The editor's own script gets only the first clip, so the transition it edits plays on the
    // other rigs alone. A rework limited to the editor would miss them.
    KavMaster &editor = *Rigs()[0], &other = *Rigs()[1];
    MoFlow& flow = FlowOf(editor);
    // Only the others go from the first clip to the second.
    flow.AddScript("alone", 1);
    flow.activeScript->AddSnippet(flow.GetSnippet(0));
    flow.ActivateTransitions();
    Transition& transition = *flow.GetSnippet(1)->transitions[0];
    // The first alternative is there already, so those of 4 and 12 frames become 1 and 2, and the
    // other rig's script chooses the one of 12.
    for (int length : {4, 12}) transition.tranInfos[transition.NewTranInfo()].length = length * 160;
    FlowOf(other).activeScript->items[0].tranIndex = 2;
    Edited().UpdateParticipants();
    theHold.Accept("scripts");
    // The steps made so far are dropped so that each Undo below meets only the edit just made.
    theHold.ClearUndo();
    Open(editor);
    OpenTransitionDialog(flow, transition, -1, OpenPage(PageMotionFlow));
    const HWND dialog = GetTransitionEditor().window;

    const auto type = [&](int spinner, const char* value) {
        ASSERT_TRUE(HostUser::TypeValue(dialog, spinner, value));
    };
    const std::pair<const char*, std::function<void()>> EDITS[] = {
        {"where the first way leaves", [&] { type(transition_editor::StartInFromSpinner, "40"); }},
        {"the first way goes", [&] { ASSERT_TRUE(User::Press(dialog, flow_transition_editor::DeleteWay)); }},
        {"the legs of all", [&] { Edited().ScaleParticipantLegs(); }},
        {"the figure of all", [&] { Edited().ApplyFigureToParticipants(); }},
        {"the figure of another", [&] { Edited().UseParticipantFigure(*Rigs()[2]); }},
    };
    // Each edit is taken back and done again. UpdateParticipants then works everything out anew
    // and must change nothing, so what the edit itself showed was complete. The last Undo gives
    // the next edit the same start.
    for (const auto& [name, edit] : EDITS) {
        const std::vector<Point3> before = Motion();
        edit();
        const std::vector<Point3> shown = Motion();
        theHold.Undo();
        ExpectMotion(before, name);
        theHold.Redo();
        ExpectMotion(shown, name);
        Edited().UpdateParticipants();
        ExpectMotion(shown, name);
        theHold.Undo();
    }
    // Deleting the first way moves the later ones down, which concerns the index in the other
    // rig's script as well. After the undo it has to be 2 again.
    EXPECT_EQ(FlowOf(other).activeScript->items[0].tranIndex, 2);
}

TEST_F(SharedFlows, LoseNothingWhenAFileDialogIsCancelled) {
    ShareAll();
    KavMaster& shown = *Rigs()[1];
    Open(shown);
    OpenPage(PageMotionFlow);
    const std::string bad = testing::TempDir() + "list.mfe";
    std::ofstream(bad) << "a shopping list";
    // The user agrees to the question both times. First no file is chosen, then one that can't be
    // read. In either case the rig must still share the flow and keep its script, so nothing may
    // be given up before the file has been read.
    for (bool isCancelled : {true, false}) {
        User::AnswerBox(IDOK);
        if (!isCancelled) User::ChooseFile({bad});
        ASSERT_TRUE(User::Press(Page(PageMotionFlow), motion_flow_page::LoadFlow));
        EXPECT_TRUE(FlowOf(shown).sharedFlow);
        EXPECT_EQ(FlowOf(shown).NumScripts(), 1);
    }

    // Nothing leads back, and undo doesn't leave the rig without any clips.
    User::AnswerBox(IDOK);
    User::ChooseFile({flowPath});
    ASSERT_TRUE(User::Press(Page(PageMotionFlow), motion_flow_page::LoadFlow));
    // A file that can be read gives the rig clips of its own and takes it out of the flow. Undo
    // must leave it with two clips, whichever way it gets them.
    EXPECT_FALSE(FlowOf(shown).sharedFlow);
    theHold.Undo();
    EXPECT_EQ(FlowOf(shown).NumSnippets(), 2);
}

TEST_F(SharedFlows, LetOneRigEditAClipThatOthersPlayOrGiveAnotherFile) {
    Rigs()[1]->AddMultipleFootprints(*GetMultFprintParams(Walking));
    Rigs()[1]->NewFootprintKeys();
    ShareAll();
    MoFlow &first = FlowOf(*Rigs()[0]), &second = FlowOf(*Rigs()[1]);
    Snippet& clip = *first.activeScript->items[0].snippet;
    const std::vector<Point3> motion = Motion();
    const float height = second.master->GetHeight();
    second.BeginGraphClipEdit(&clip);
    // To edit a clip, the rig takes the figure of the flow, which is less than 0.8 times as tall
    // as its own. The height is kept above because the copy below is compared with it.
    EXPECT_LT(second.master->GetHeight(), 0.8f * height) << "as the flow's figure";
    const std::string scene = testing::TempDir() + "shared_edited.scene";
    // Saving in the middle of an edit must not disturb it. The scene isn't opened here; only the
    // motion after the edit counts.
    ASSERT_TRUE(core->SaveScene(scene.c_str()));
    second.EndGraphClipEdit(true, true);
    ExpectMotion(motion, "looked at by a rig of another size");
    first.BeginGraphClipEdit(&clip);
    second.BeginGraphClipEdit(&clip);
    // Both rigs play the same clip object, so the second rig's edit has to end the first one's.
    EXPECT_FALSE(first.editing) << "one at a time";
    ASSERT_TRUE(second.editing);
    const auto head = [](KavMaster& rig, int t) {
        return rig.GetNode(part::Head, 0)->WorldMatrix(t).Translation();
    };
    const Point3 edited = head(*Rigs()[1], 4800);
    // The other rig is worked out at times in between, and the places are dropped. The edited rig
    // must not take over anything from that.
    for (int t : {1600, 3200}) head(*Rigs()[0], t);
    EXPECT_LT(Length(head(*Rigs()[1], 4800) - edited), 1e-3f);

    const std::vector<Point3> shown = Motion();
    theHold.Begin();
    EnterMixerMode(*second.master, true);
    theHold.Accept("mix in place of the edit");
    // Entering the mixer mode ends the edit as part of one step. Undo therefore has to bring the
    // edit back together with what all rigs showed.
    theHold.Undo();
    ASSERT_TRUE(second.editing);
    ExpectMotion(shown, "edited again");

    INodeTab nodes;
    second.master->CollectSystemNodes(nodes, 0);
    // The rig is copied while it wears the flow's figure. The copy comes last in the list and must
    // have the height that the rig had before the edit.
    core->CloneNodes(nodes);
    EXPECT_NEAR(Rigs().back()->GetHeight(), height, 0.01f) << "a copy has the rig's own figure";

    // Reading the clip's motion again replaces what the second rig is editing, so its edit ends
    // although the first rig gave the order. All rigs are then worked out once more.
    ASSERT_TRUE(first.LoadSnippetMotion(clip));
    EXPECT_FALSE(second.editing);
    Motion();
}

TEST_F(SharedFlows, AreSharedByCopiesAndByDeletedRigsThatComeBack) {
    ShareAll();
    KavMaster& tall = *Rigs()[2];
    INodeTab nodes;
    tall.CollectSystemNodes(nodes, 0);
    theHold.Begin();
    core->CloneNodes(nodes);
    theHold.Accept("copy");
    EXPECT_EQ(Edited().Participants().size(), 4u);
    const std::vector<Point3> motion = Motion();
    // At each time there are four rigs with four places each, so one time takes 16 entries. In the
    // second one, from 16 on, the tall rig has 24 to 27 and its copy, which comes last, 28 to 31.
    const std::size_t places = 4, ofTime = 4 * places;
    for (std::size_t i = 0; i < motion.size(); i += ofTime)
        for (std::size_t k = 0; k < places; ++k)
            EXPECT_LT(Length(motion[i + 3 * places + k] - motion[i + 2 * places + k]), 0.02f) << i;

    HostUser::Click(Rigs()[1]->GetNode(part::Horizontal, 0));
    HostUser::PressDelete();
    ASSERT_EQ(Rigs().size(), 3u);
    theHold.Begin();
    MoFlow& flow = FlowOf(*Rigs()[0]);
    while (flow.NumSnippets() > 0) flow.DeleteSnippet(flow.GetSnippet(0));
    theHold.Accept("clips");
    // The first Undo returns the clips and the second the deleted rig. It has to find its way back
    // into the flow with its script and play the clips again.
    theHold.Undo();
    theHold.Undo();
    ExpectMotion(motion, "rig and clips are back");
    while (theHold.Undo()) continue;
    // With every step taken back, the copy is gone too, and the flow must not still count it as a
    // rig.
    EXPECT_EQ(Edited().Participants().size(), 3u);
}

TEST_F(SharedFlows, DeleteClipsWithTheScriptsOfAllRigs) {
    ShareAll();
    KavMaster& shown = *Rigs()[1];
    Open(shown);
    const HWND page = OpenPage(PageMotionFlow);
    ASSERT_TRUE(User::Press(page, motion_flow_page::ShowGraph));
    LeavePicture(GetGraphWindow().window, "shared_graph");
    const std::vector<Point3> motion = Motion();
    MoFlow& flow = FlowOf(shown);
    flow.SelectOnly(flow.GetSnippet(0));
    flow.UpdateGraphButtons();
    // The question has to name each rig, since the scripts of all are at stake. Cancelling it must
    // leave both clips.
    User::AnswerBox(IDCANCEL);
    ASSERT_TRUE(User::Press(GetGraphWindow().window, graph_window::Delete));
    for (KavMaster* rig : Rigs())
        EXPECT_NE(User::log.back().text.find(rig->GetRootName()), std::string::npos);
    EXPECT_EQ(flow.NumSnippets(), 2);
    User::AnswerBox(IDOK);
    ASSERT_TRUE(User::Press(GetGraphWindow().window, graph_window::Delete));
    for (KavMaster* rig : Rigs()) {
        EXPECT_EQ(FlowOf(*rig).NumSnippets(), 1);
        // Each rig's script plays the deleted clip and goes with it, also for the rigs that the
        // graph doesn't show.
        EXPECT_EQ(FlowOf(*rig).NumScripts(), 0);
        EXPECT_EQ(FlowOf(*rig).selectedClips.Size(), 1);
    }
    theHold.Undo();
    ExpectMotion(motion, "undo");
    theHold.Redo();
    EXPECT_EQ(FlowOf(*Rigs()[2]).NumScripts(), 0);
    theHold.Undo();
    // A script command takes another way in than the graph's button, and asks nothing. It has to
    // remove the same scripts and be undone as one step.
    run_script(("deleteSnippet (findNode \"" + std::string(shown.GetNode(part::Horizontal, 0)->Name()) +
                "\").controller.motionFlow 1")
                   .c_str());
    for (KavMaster* rig : Rigs()) EXPECT_EQ(FlowOf(*rig).NumScripts(), 0) << "by a script";
    theHold.Undo();
    ExpectMotion(motion, "undone after a script");

    // A rig that is deleted leaves, and comes back with its scripts.
    HostUser::Click(Rigs()[0]->GetNode(part::Horizontal, 0));
    HostUser::PressDelete();
    EXPECT_EQ(Edited().Participants().size(), 2u);
    theHold.Undo();
    ASSERT_EQ(Edited().Participants().size(), 3u);
    // The deletion took the rig out of the flow. Its undo has to restore the membership and the
    // script, as the same motion for all three shows.
    ExpectMotion(motion, "undone deletion");

    // The page leads out of the flow.
    Open(shown);
    InDialog([&](HWND dialog) {
        // The button sits in a toolbar of its own within the dialog, so the press goes to that
        // window.
        ASSERT_TRUE(
            User::Press(GetDlgItem(dialog, shared_flows_dialog::ModeToolbar), shared_flows_dialog::ExitMode));
    });
    EXPECT_TRUE(shown.modes.motionFlowMode) << "the panel shows it";
    EXPECT_FALSE(Rigs()[0]->modes.motionFlowMode);
    User::AnswerBox(IDOK);
    User::ChooseFile({flowPath});
    ASSERT_TRUE(User::Press(Page(PageMotionFlow), motion_flow_page::LoadFlow));
    // Loading a file from the page gives this rig its own clips and ends its part in the flow. The
    // other two stay and still share theirs.
    EXPECT_FALSE(flow.sharedFlow);
    EXPECT_EQ(flow.NumSnippets(), 2);
    EXPECT_EQ(Edited().Participants().size(), 2u);
}

// Each command of the dialog is one step, and none throws away what rigs had of their own.
TEST_F(SharedFlows, GiveRigsBackWhatTheyHadWhenTheyJoinedOrLeft) {
    // A fourth rig with clips, a script and a mode of its own takes part, so that joining the flow
    // hides something which the undo has to return.
    ShareAll();
    const std::string file = testing::TempDir() + "shared_undone.smf";
    ASSERT_TRUE(Edited().SaveSharedFlowFile(file.c_str()));
    KavMaster& single = MakeRig({}, Point3(0, 300, 0));
    FlowOf(single).LoadMoFlowFile(flowPath.c_str(), 0, 0, 1);
    EnterMotionFlowMode(single);
    MakeScript(single, -50, 90);
    theHold.End();
    // What was done to get here must not be undone below, so the steps begin with the first
    // command.
    theHold.ClearUndo();

    using namespace shared_flows_dialog;
    const std::function<void(HWND)> COMMANDS[] = {
        [](HWND dialog) { AddAll(dialog); },
        [](HWND dialog) {
            User::Select(dialog, RigList, {0, 3});
            User::Press(dialog, RemoveRigs);
        },
        [&](HWND dialog) {
            User::ChooseFile({file});
            User::Press(dialog, LoadFlow);
        },
        [](HWND dialog) { User::Press(GetDlgItem(dialog, ModeToolbar), ExitMode); },
        [](HWND dialog) { User::Press(dialog, DeleteFlow); },
    };
    // Entry 0 is the motion before any command and entry n the one after command n, six in all
    // with the five commands.
    std::vector<std::vector<Point3>> motions = {Motion()};
    for (const auto& command : COMMANDS) {
        const unsigned made = theHold.StepsMade();
        InDialog(command);
        // A command that left two steps, or none, would shift all the undos below against the
        // motions they are compared with.
        EXPECT_EQ(theHold.StepsMade(), made + 1) << motions.size();
        motions.push_back(Motion());
    }
    EXPECT_FALSE(FlowOf(single).sharedFlow);
    // The test in the loop head also lowers i, so the body sees 4 down to 0 and each undo meets
    // the state before its command. The second loop goes forward again from 1 to 5.
    for (std::size_t i = motions.size() - 1; i-- > 0;) {
        theHold.Undo();
        ExpectMotion(motions[i], ("undone to " + std::to_string(i)).c_str());
    }
    for (std::size_t i = 1; i < motions.size(); ++i) {
        theHold.Redo();
        ExpectMotion(motions[i], ("redone to " + std::to_string(i)).c_str());
    }
}

TEST_F(SharedFlows, OfAMergedSceneJoinThePresentOnes) {
    ShareAll();
    const std::string scene = testing::TempDir() + "shared_merged.scene";
    ASSERT_TRUE(core->SaveScene(scene.c_str()));
    std::vector<Point3> twice = Motion();
    // The scene was saved with the former name. The new one tells the present flow from its merged
    // twin, which must come in beside it and not in its place.
    Edited().SetName("a present one");
    ASSERT_TRUE(core->MergeScene(scene.c_str(), Interface::MERGE_ALONGSIDE));
    ASSERT_EQ(GetSharedFlows().Count(), 2);
    EXPECT_EQ(Edited().GetName(), "a present one");
    for (int i = 0; i < 2; ++i) EXPECT_EQ(GetSharedFlows().Get(i)->Participants().size(), 3u);
    const std::size_t rigs = Rigs().size();
    ASSERT_EQ(rigs, 6u);
    const std::vector<Point3> merged = Motion();
    // Six rigs give 24 places at each time, 12 for either half. Place 17 of the former motion, the
    // sixth at the second time, is found at 24 + 5 = 29 for the present rigs and at 41 for the
    // merged ones.
    const std::size_t places = 4, ofTime = places * rigs / 2;
    for (std::size_t i = 0; i < twice.size(); ++i)
        for (std::size_t half : {0, 1})
            EXPECT_LT(Length(merged[i / ofTime * 2 * ofTime + half * ofTime + i % ofTime] - twice[i]), 0.02f);
}

// Its list takes the place of the one that the steps before it changed.
TEST_F(SharedFlows, ComeBackByUndoAfterAnotherSceneWasMerged) {
    ShareAll();
    const std::string scene = testing::TempDir() + "merged_before_undo.scene";
    ASSERT_TRUE(core->SaveScene(scene.c_str()));
    // The flow is saved first, then renamed and deleted, so the merged one comes from the file and
    // the deleted one can come back only by undo. Both have to be in the list afterwards.
    Edited().SetName("deleted");
    InDialog([](HWND dialog) { ASSERT_TRUE(User::Press(dialog, shared_flows_dialog::DeleteFlow)); });
    ASSERT_TRUE(core->MergeScene(scene.c_str(), Interface::MERGE_ALONGSIDE));
    ASSERT_EQ(GetSharedFlows().Count(), 1);
    theHold.Undo();
    ASSERT_EQ(GetSharedFlows().Count(), 2);
    const std::vector<Point3> motion = Motion();
    // Saving and opening shows that the flow brought back and the merged one both belong to the
    // scene again, with their rigs.
    ASSERT_TRUE(core->SaveScene(scene.c_str()));
    ASSERT_TRUE(core->OpenScene(scene.c_str()));
    ExpectMotion(motion, "opened");
}

TEST_F(SharedFlows, ComeFromTheListOfFormerScenes) {
    const auto make = [](PluginClass kind) { return ClassDescriptor(kind)->Create(1); };
    ITrackViewNode* root = core->TrackViewRoot();
    // The first pass hangs the old list into the track view, as in an opened scene. The second
    // leaves it out of the tree, as after a merge, while the two flows of the first pass are still
    // there.
    for (bool isMerged : {false, true}) {
        auto* old = static_cast<GlobMain*>(make(PluginClass::GlobMain));
        for (const char* name : {"a", "b"}) {
            auto* flow = static_cast<GlobalMoFlow*>(make(PluginClass::GlobalMoFlow));
            flow->SetName(name);
            old->Flows().Insert(*flow);
        }
        if (!isMerged) root->AddNode(CreateITrackViewNode(), "old", Class_ID(0x9155, 0));
        EXPECT_EQ(ConvertOldSharedMoFlowList(), 1);
        FinishMergedSharedFlows();
        // Both passes end with two flows. If the merged list were kept as well, the second pass
        // would count more.
        EXPECT_EQ(GetSharedFlows().Count(), 2) << "a merged list goes";
        EXPECT_EQ(Edited().GetName(), "a");
        EXPECT_FALSE(root->FindNode(Class_ID(0x9155, 0)));
        // A second conversion must find nothing left, or the same flows would be taken over twice.
        EXPECT_EQ(ConvertOldSharedMoFlowList(), 0);
        if (!isMerged) old->DeleteTarget();
    }
}

TEST_F(SharedFlows, GetScriptsByChanceForAllRigsAtOnce) {
    ShareAll();
    const std::vector<KavMaster*> rigs = Rigs();
    // One rig stands in its own motion, outside the mode. Its place is noted, as the new script
    // has to begin there too.
    ExitMotionFlowMode(*rigs[2]);
    theHold.ClearUndo();
    std::vector<Point3> stood;
    for (KavMaster* rig : rigs)
        stood.push_back(rig->GetNode(part::Horizontal, 0)->WorldMatrix(0).Translation());

    // This only lays down what to do once the dialog opens, which happens in RunRandomMotionDialog
    // below.
    User::InDialog(random_motion_dialog::Dialog, [&](HWND dialog) {
        EXPECT_TRUE(User::Type(dialog, random_motion_dialog::ScriptName, "by chance"));
        EXPECT_TRUE(HostUser::TypeValue(dialog, random_motion_dialog::LeastLengthSpinner, "300"));
        EXPECT_TRUE(User::Press(dialog, random_motion_dialog::MakeMotion) &&
                    User::Press(dialog, random_motion_dialog::ForAllThatShare));
        EXPECT_FALSE(IsOn(dialog, random_motion_dialog::Browse)) << "nothing is saved";
        LeavePicture(dialog, "random_motion");
        User::Press(dialog, IDOK);
    });
    // The yes is for the question whether rigs outside the mode shall enter it. The check for the
    // mode below depends on it for rig 2.
    User::AnswerBox(IDYES);
    RunRandomMotionDialog(*rigs[0], core->MainWindow());
    for (std::size_t i = 0; i < rigs.size(); ++i) {
        EXPECT_TRUE(rigs[i]->modes.motionFlowMode) << "as the user has answered";
        EXPECT_EQ(FlowOf(*rigs[i]).activeScript->name, "by chance");
        // The least length was typed in frames, and the end is told in ticks at 160 to a frame.
        EXPECT_GE(FlowOf(*rigs[i]).GetEndFrame(), 300 * 160);
        Point3 way = rigs[i]->GetNode(part::Horizontal, 0)->WorldMatrix(0).Translation() - stood[i];
        // Only the place on the ground has to match. The height follows from the clip the script
        // begins with.
        way.z = 0;
        EXPECT_LT(::Length(way), 0.1f) << i << " begins where it stood";
    }
    theHold.Undo();
    for (KavMaster* rig : rigs) EXPECT_EQ(FlowOf(*rig).activeScript->name, "there and back");

    // Files of their own, which one answer replaces. Who shows a mix goes on with it.
    EnterMixerMode(*rigs[1], true);
    // Both names are the same up to the dot. If the file name were cut there as if an extension
    // followed, the two rigs would write one file and the count below would be 2.
    rigs[1]->SetRootName("B. Smith", true);
    rigs[2]->SetRootName("B. Jones", true);
    const std::string folder = testing::TempDir() + "random_motion";
    // Files left by an earlier run would bring up the question about replacing them already in the
    // first round.
    std::filesystem::remove_all(folder);
    std::filesystem::create_directory(folder);
    // A default directory iterator marks the end, so the distance to it is the number of files.
    const auto files = [&] { return std::distance(std::filesystem::directory_iterator(folder), {}); };
    // The first round sets the options and finds an empty folder. The second only presses OK, so
    // the dialog has to remember its settings, and it meets the three files of the first.
    for (bool isFirst : {true, false}) {
        User::InDialog(random_motion_dialog::Dialog, [&](HWND dialog) {
            if (isFirst) {
                EXPECT_TRUE(User::Press(dialog, random_motion_dialog::MakeScript) &&
                            User::Press(dialog, random_motion_dialog::SaveMotion));
                HostUser::PickFolder(folder);
                EXPECT_TRUE(User::Press(dialog, random_motion_dialog::Browse));
            }
            User::Press(dialog, IDOK);
        });
        // Each rig's motion is unified in a dialog of its own, so one answer is laid down for
        // each.
        for (std::size_t i = 0; i < rigs.size(); ++i)
            User::InDialog(unify_motion_dialog::Dialog, [](HWND dialog) { User::Press(dialog, IDOK); });
        // The count below is for this round alone, so the boxes shown earlier are cleared first.
        User::log.clear();
        HostUser::AnswerOnce(IDYES, true);
        RunRandomMotionDialog(*rigs[0], core->MainWindow());
        EXPECT_EQ(files(), 3);
        const auto questions = std::count_if(User::log.begin(), User::log.end(),
                                             [](const auto& shown) { return shown.kind == ::Shown::Box; });
        // Three files are in the way in the second round, but one yes has to do for all of them.
        EXPECT_EQ(questions, isFirst ? 0 : 1);
        EXPECT_TRUE(rigs[1]->modes.mixerMode);
        // When the motion goes to files, the rigs go on with the script they had, and the one
        // showing a mix stays in its mode.
        for (KavMaster* rig : rigs) EXPECT_EQ(FlowOf(*rig).activeScript->name, "there and back");
        HostUser::Reset();
    }
}

TEST_F(SharedFlows, StayAsTheyAreWhenAFileIsDamaged) {
    ShareAll();
    const std::string file = testing::TempDir() + "shared_damaged.smf";
    ASSERT_TRUE(Edited().SaveSharedFlowFile(file.c_str()));
    std::ifstream stream(file, std::ios::binary);
    const std::string sound{std::istreambuf_iterator<char>(stream), {}};
    // The fixed seed gives the same 60 damages in each run, so a failure can be repeated.
    std::mt19937 random(3);
    for (int i = 0; i < 60; ++i) {
        std::string text = sound;
        const std::string damage = DamageText(text, random);
        // The stream is a temporary and closes at the end of the statement, so the whole text is
        // on disk before it is loaded.
        std::ofstream(file, std::ios::binary) << text;
        const Snippet* first = Edited().clips.GetSnippet(0);
        // Some damage still leaves a file that can be read, which is no failure. A load that
        // succeeds may replace the clips, so the first one is looked up anew in each round.
        if (Edited().LoadSharedFlowFile(file.c_str(), 1)) continue;
        // A failed load must keep the very same clip object, not one read again, and the rigs must
        // still be in the flow.
        EXPECT_EQ(Edited().clips.GetSnippet(0), first) << damage;
        EXPECT_FALSE(Edited().Participants().empty()) << damage;
    }
}

}  // namespace
