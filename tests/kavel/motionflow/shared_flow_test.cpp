// Rigs that share a motion flow, in the hands of their user.
#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "kavel/engine/gait/footstep_generation.h"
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
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "kavel/plugin/transforms/rescaling.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/script/parser.h"
#include "platform/host/track_view/track_tree.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "tests/fixtures/damage.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/panel_test.h"

namespace {

using namespace kavel;

MoFlow& FlowOf(const KavMaster& rig) {
    return *rig.sources.moflow;
}

// A short, a middling and a tall rig, and a file of two clips that go over into each other.
class SharedFlows : public PanelTest {
  protected:
    SharedFlows() {
        KavMaster& walker = MakeWalkingRig(6);
        clipPath = testing::TempDir() + "shared_walk.kav";
        flowPath = testing::TempDir() + "shared_clips.mfe";
        walker.SaveKavFile(clipPath.c_str(), false, false, nullptr, nullptr);
        MoFlow& flow = FlowOf(walker);
        for (int x : {40, 200}) flow.NewSnippet(clipPath.c_str(), x, 60, 1, 0);
        Snippet &first = *flow.GetSnippet(1), &second = *flow.GetSnippet(0);
        first.randomStart = 1;
        first.AddTransition(&second, 0);
        second.AddTransition(&first, 0);
        flow.SaveMoFlowFile(flowPath.c_str());
        HostUser::Click(walker.GetNode(part::Horizontal, 0));
        HostUser::PressDelete();
        for (float height : {120.0f, 180.0f, 240.0f}) MakeRig({.height = height}, Point3(height, 0, 0));
        theHold.ClearUndo();
    }

    static std::vector<KavMaster*> Rigs() { return CollectSceneRigs(); }
    static GlobalMoFlow& Edited() { return *GetSharedFlows().GetEdited(); }

    void InDialog(std::function<void(HWND)> acts) {
        User::InDialog(shared_flows_dialog::Dialog, [&](HWND dialog) {
            acts(dialog);
            User::Press(dialog, IDOK);
        });
        ShowSharedMoFlowDialog();
    }
    // A flow that all rigs share, with the clips; each has a script that starts where it stands.
    void ShareAll() {
        InDialog([&](HWND dialog) {
            ASSERT_TRUE(User::Press(dialog, shared_flows_dialog::NewFlow));
            AddAll(dialog);
            User::ChooseFile({flowPath});
            ASSERT_TRUE(User::Press(dialog, shared_flows_dialog::LoadClips));
            ASSERT_TRUE(User::Press(GetDlgItem(dialog, shared_flows_dialog::ModeToolbar),
                                    shared_flows_dialog::EnterMode));
        });
        for (int i = 0; i < 3; ++i) MakeScript(*Rigs()[i], 100.0f * i, 30.0f * i);
        theHold.Accept("scripts");
        theHold.ClearUndo();
    }
    static void MakeScript(KavMaster& rig, float start, float heading) {
        MoFlow& flow = FlowOf(rig);
        flow.AddScript("there and back", 1);
        for (int clip : {1, 0, 1}) flow.activeScript->AddSnippet(flow.GetSnippet(clip));
        flow.activeScript->startPos = Point3(start, 0, 0);
        flow.activeScript->startRot = heading;
        flow.ActivateTransitions();
        flow.ComputeAnimation(1, 0);
    }
    static void AddAll(HWND dialog) {
        std::vector<std::string> names;
        for (KavMaster* rig : Rigs()) names.push_back(rig->GetRootName());
        HostUser::PickNodes(names);
        ASSERT_TRUE(User::Press(dialog, shared_flows_dialog::AddRigs));
    }
    // Where feet, hips and heads are along the way.
    static std::vector<Point3> Motion() {
        std::vector<Point3> places;
        for (int t = 0; t <= 300 * 160; t += 40 * 160)
            for (KavMaster* rig : Rigs())
                for (int part : {part::Horizontal, part::LeftLeg, part::RightLeg, part::Head})
                    places.push_back(rig->GetNode(part, part < 6 ? 2 : 0)->WorldMatrix(t).Translation());
        return places;
    }
    static void ExpectMotion(const std::vector<Point3>& expected, const char* when) {
        const std::vector<Point3> found = Motion();
        ASSERT_EQ(found.size(), expected.size()) << when;
        for (std::size_t i = 0; i < found.size(); ++i)
            ASSERT_LT(Length(found[i] - expected[i]), 0.02f) << when << ", place " << i;
    }
    static int RowCount(HWND dialog) {
        return int(SendMessage(GetDlgItem(dialog, shared_flows_dialog::RigList), LB_GETCOUNT, 0, 0));
    }
    static std::string RowText(HWND dialog, int row) {
        char text[200] = "";
        SendMessage(GetDlgItem(dialog, shared_flows_dialog::RigList), LB_GETTEXT, row,
                    reinterpret_cast<LPARAM>(text));
        return text;
    }
    static bool IsOn(HWND dialog, int id) { return IsWindowEnabled(GetDlgItem(dialog, id)); }

    std::string clipPath, flowPath;
};

TEST_F(SharedFlows, AreMadeAndFilledInTheirDialog) {
    InDialog([&](HWND dialog) {
        EXPECT_FALSE(IsOn(dialog, shared_flows_dialog::AddRigs) ||
                     IsOn(dialog, shared_flows_dialog::LoadClips) ||
                     IsOn(dialog, shared_flows_dialog::SaveFlow));
        ASSERT_TRUE(User::Press(dialog, shared_flows_dialog::NewFlow));
        ASSERT_TRUE(User::Press(dialog, shared_flows_dialog::NewFlow));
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
        const auto fits = [&](int row) { return RowText(dialog, row) == Rigs()[row]->GetRootName(); };
        EXPECT_TRUE(fits(0)) << "the first rig gave its figure";
        EXPECT_FALSE(fits(1) || fits(2));
        EXPECT_EQ(User::log.back().kind, Shown::Box);
        LeavePicture(dialog, "shared_flows");

        ASSERT_TRUE(User::Select(dialog, shared_flows_dialog::RigList, {1}));
        ASSERT_TRUE(User::Press(dialog, shared_flows_dialog::TakeFigure));
        EXPECT_TRUE(fits(1) && !fits(0));
        theHold.Undo();
        EXPECT_TRUE(LegsMatch(*Rigs()[0]->records.record, *Edited().figure));
        theHold.Redo();
        ASSERT_TRUE(User::Press(dialog, shared_flows_dialog::ScaleLegs));
        EXPECT_TRUE(fits(0) && fits(1) && fits(2));
        for (KavMaster* rig : Rigs()) EXPECT_NEAR(GetLowestToeHeight(*rig), 0, 0.1f) << "it stands on the ground";
        theHold.Undo();
        EXPECT_FALSE(LegsMatch(*Rigs()[0]->records.record, *Edited().figure));
        ASSERT_TRUE(User::Press(dialog, shared_flows_dialog::GiveFigure));
        EXPECT_TRUE(fits(0) && fits(1) && fits(2));
        EXPECT_NEAR(Rigs()[0]->GetHeight(), Rigs()[1]->GetHeight(), 0.1f);

        HostUser::PickNodes({Rigs()[0]->GetRootName()});
        ASSERT_TRUE(User::Press(dialog, shared_flows_dialog::AddRigs));
        EXPECT_EQ(RowCount(dialog), 3) << "none is left to choose";
        ASSERT_TRUE(User::Select(dialog, shared_flows_dialog::RigList, {0, 2}));
        ASSERT_TRUE(User::Press(dialog, shared_flows_dialog::RemoveRigs));
        EXPECT_EQ(RowCount(dialog), 1);
        ASSERT_TRUE(User::Press(dialog, shared_flows_dialog::DeleteFlow));
        EXPECT_EQ(Edited().GetName(), "SharedFlow0");
        EXPECT_EQ(RowCount(dialog), 0);
        ASSERT_TRUE(User::Press(dialog, shared_flows_dialog::DeleteFlow));
        EXPECT_FALSE(IsOn(dialog, shared_flows_dialog::AddRigs));
    });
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
    Transition& transition = *flow.GetSnippet(1)->transitions[0];
    transition.sourceStart -= 20 * 160;
    transition.angle = 40;
    transition.TransitionToInfo(0);
    flow.ComputeAnimation(1, 0);
    theHold.Accept("transition");
    const std::vector<Point3> changed = Motion();
    for (std::size_t i = changed.size() - 12; i < changed.size(); ++i)
        EXPECT_GT(Length(changed[i] - motion[i]), 5) << i;
    theHold.Undo();
    ExpectMotion(motion, "undo");
    theHold.Redo();
    ExpectMotion(changed, "redo");
    theHold.Undo();

    // A clip that a rig adds gets the legs of the figure, not those of the rig.
    FlowOf(*Rigs()[2]).NewSnippet(clipPath.c_str(), 0, 0, 1, 0);
    EXPECT_TRUE(LegsMatch(*flow.GetSnippet(0)->motion, *Edited().figure));

    const std::string scene = testing::TempDir() + "shared.scene", file = testing::TempDir() + "shared.smf";
    ASSERT_TRUE(Edited().SaveSharedFlowFile(file.c_str()));
    KavMaster& single = MakeRig();  // with clips of its own
    FlowOf(single).LoadMoFlowFile(flowPath.c_str(), 0, 0, 1);
    EnterMotionFlowMode(single);
    MakeScript(single, -50, 90);
    const std::vector<Point3> all = Motion();
    ASSERT_TRUE(core->SaveScene(scene.c_str()));
    ASSERT_TRUE(core->OpenScene(scene.c_str()));
    ASSERT_EQ(Edited().Participants().size(), 3u);
    ASSERT_EQ(&FlowOf(*Rigs()[2]).Clips(), &Edited().clips);
    ExpectMotion(all, "scene");

    // The file finds its rigs, also those that share another flow by now.
    KavMaster& tall = *Rigs()[2];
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
    EXPECT_NEAR(FlowOf(tall).activeScript->startPos.x, 2 * 200, 0.1f);
}

// What one rig changes is shown by all, as if it had been worked out for each, and taken back for all.
TEST_F(SharedFlows, ShowTheEditsOfOneRigToAll) {
    ShareAll();
    KavMaster &editor = *Rigs()[0], &other = *Rigs()[1];
    MoFlow& flow = FlowOf(editor);
    // Only the others go from the first clip to the second.
    flow.AddScript("alone", 1);
    flow.activeScript->AddSnippet(flow.GetSnippet(0));
    flow.ActivateTransitions();
    Transition& transition = *flow.GetSnippet(1)->transitions[0];
    for (int length : {4, 12}) transition.tranInfos[transition.NewTranInfo()].length = length * 160;
    FlowOf(other).activeScript->items[0].tranIndex = 2;
    Edited().UpdateParticipants();
    theHold.Accept("scripts");
    theHold.ClearUndo();
    Open(editor);
    OpenTransitionDialog(flow, transition, -1, OpenPage(PageMotionFlow));
    const HWND dialog = GetTransitionEditor().window;

    const auto type = [&](int spinner, const char* value) { ASSERT_TRUE(HostUser::TypeValue(dialog, spinner, value)); };
    const std::pair<const char*, std::function<void()>> EDITS[] = {
        {"where the first way leaves", [&] { type(transition_editor::StartInFromSpinner, "40"); }},
        {"the first way goes",
         [&] { ASSERT_TRUE(User::Press(dialog, flow_transition_editor::DeleteWay)); }},
        {"the legs of all", [&] { Edited().ScaleParticipantLegs(); }},
        {"the figure of all", [&] { Edited().ApplyFigureToParticipants(); }},
        {"the figure of another", [&] { Edited().UseParticipantFigure(*Rigs()[2]); }},
    };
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
    EXPECT_EQ(FlowOf(other).activeScript->items[0].tranIndex, 2);
}

// Their own motion is fitted to it: they stand and walk on the ground.
TEST_F(SharedFlows, GiveTheirFigureToRigsThatStandAndWalk) {
    MakeWalkingRig(6, {.height = 220});
    GlobalMoFlow& flow = *static_cast<GlobalMoFlow*>(ClassDescriptor(PluginClass::GlobalMoFlow)->Create());
    EnsureTrackViewGlobalNodes();
    GetSharedFlows().Insert(flow);
    flow.AddParticipants(Rigs());
    flow.ApplyFigureToParticipants();
    const float ankle = Rigs()[0]->GetNode(part::LeftLeg, 2)->WorldMatrix(0).Translation().z;
    for (KavMaster* rig : Rigs()) {
        float lowest = 1000;
        for (int t = 0; t < 100 * 160; t += 160)
            for (int leg : {part::LeftLeg, part::RightLeg})
                lowest = std::min(lowest, rig->GetNode(leg, 2)->WorldMatrix(t).Translation().z);
        EXPECT_NEAR(lowest, ankle, 1) << rig->GetRootName();
    }
    Rigs()[0]->EnterMode(ModeMixer, false);
    constexpr float kSlow = 300;
    Rigs().back()->SetGravAccel(kSlow);
    flow.ApplyFigureToParticipants();
    EXPECT_NEAR(Rigs().back()->GetGravAccel(), kSlow, 1) << "which belongs to its motion";
    EXPECT_TRUE(Rigs()[0]->modes.mixerMode) << "it comes back to its mode";
}

TEST_F(SharedFlows, LetRigsWalkOnLegsOfTheirOwn) {
    ShareAll();
    for (KavMaster* rig : Rigs()) {
        const float leg = rig->records.record->legs[0].totalLength;
        float before = 0;
        Point3 feet[2];
        for (int t = 0; t < FlowOf(*rig).GetEndFrame(); t += 160) {
            core->SetTime(t);
            const float foot = GetLowestToeHeight(*rig);
            ASSERT_NEAR(foot, 2, 4) << rig->GetRootName() << " at " << t / 160;
            if (t > 0) {
                ASSERT_NEAR(foot, before, 1.5f) << rig->GetRootName() << " at " << t / 160;
            }
            before = foot;
            float steps[2];
            for (int side : {0, 1}) {
                const Point3 now = rig->GetNode(part::LeftToes + side, 0)->WorldMatrix(t).Translation();
                steps[side] = Length(now - std::exchange(feet[side], now));
            }
            if (t > 0) {
                ASSERT_LT(std::min(steps[0], steps[1]), 0.01f * leg) << rig->GetRootName() << " slides at " << t / 160;
            }
        }
    }
}

TEST_F(SharedFlows, LetRigsOfAnySizeStandOnTheStairs) {
    KavMaster& climber = MakeRig();
    SkeletonRecord& motion = *climber.records.record;
    SetFootsteps(motion, Walking, 8);
    LayOnStairs(motion, 12);
    GenerateFootstepAnimation(motion);
    const std::string stairs = testing::TempDir() + "shared_stairs.kav";
    ASSERT_TRUE(climber.SaveKavFile(stairs.c_str(), false, false, nullptr, nullptr));
    HostUser::Click(climber.GetNode(part::Horizontal, 0));
    HostUser::PressDelete();
    ShareAll();
    Snippet* clip = FlowOf(*Rigs()[0]).NewSnippet(stairs.c_str(), 0, 0, 1, 0);
    for (KavMaster* rig : Rigs()) {
        MoFlow& flow = FlowOf(*rig);
        flow.AddScript("up", 1);
        flow.activeScript->AddSnippet(clip);
        flow.ComputeAnimation(1, 0);
    }
    int stands = 0;
    for (int t = 160; t < FlowOf(*Rigs()[0]).GetEndFrame(); t += 160)
        for (int part : {part::LeftToes, part::RightToes}) {
            const auto toes = [&](int rig, int at) {
                return Rigs()[rig]->GetNode(part, 0)->WorldMatrix(at).Translation();
            };
            if (Length(toes(0, t) - toes(0, t - 160)) > 0.1f) continue;
            ++stands;
            for (int rig : {1, 2}) EXPECT_NEAR(toes(rig, t).z, toes(0, t).z, 1) << rig << " at " << t / 160;
        }
    EXPECT_GT(stands, 100);
}

// From one somersault right into the next, bodies are upside down in the one clip and upright in the other.
TEST_F(SharedFlows, LetRigsOfAnySizeTurnOver) {
    const std::string somersault = testing::TempDir() + "shared_somersault.kav";
    run_script(R"(
rig = (kavel.createNew 180 0 [0, 0, 0]).controller
for i in range 1 5 {
    within animate:true time:(10 * i - 10) {
        kavel.setKey (kavel.getNode rig #vertical) true true true
        kavel.setKey (kavel.getNode rig #turn) true true true
        for part in #[#lleg, #rleg] { kavel.setFreeKey (kavel.getNode rig part link:3) }
        body = kavel.getNode rig #vertical
        place = kavel.getTransform body #pos
        kavel.setTransform body #pos [place[1], place[2], #[95, 155, 155, 95, 95][i]] true
        kavel.setTransform body #rotation (quat 0 #[0, 0.866, 0.866, 0, 0][i] 0 #[1, 0.5, -0.5, 1, 1][i]) true
    }
})");
    KavMaster& acrobat = *Rigs().back();
    ASSERT_TRUE(acrobat.SaveKavFile(somersault.c_str(), false, false, nullptr, nullptr));
    HostUser::Click(acrobat.GetNode(part::Horizontal, 0));
    HostUser::PressDelete();
    ShareAll();
    Snippet* clip = FlowOf(*Rigs()[0]).NewSnippet(somersault.c_str(), 0, 0, 1, 0);
    clip->AddTransition(clip, 0);
    TranInfo& way = clip->transitions[0]->tranInfos[0];
    way.sourceStart = 16 * 160;
    way.destStart = 0;
    way.length = 10 * 160;
    for (KavMaster* rig : Rigs()) {
        MoFlow& flow = FlowOf(*rig);
        flow.AddScript("over", 1);
        for (int i = 0; i < 2; ++i) flow.activeScript->AddSnippet(clip);
        flow.ComputeAnimation(1, 0);
    }
    // No limb reaches farther from the hips than so many legs.
    constexpr float kReach = 1.4f;
    for (int t = 0; t < FlowOf(*Rigs()[0]).GetEndFrame(); t += 160) {
        const auto hips = [&](int rig) {
            return Rigs()[rig]->GetNode(part::Pelvis, 0)->WorldMatrix(t).Translation().z;
        };
        const auto leg = [](int rig) { return Rigs()[rig]->records.record->legs[0].totalLength; };
        for (int rig : {0, 2})
            EXPECT_LT(std::abs(hips(rig) - hips(1)), kReach * std::abs(leg(rig) - leg(1)))
                << rig << " at " << t / 160;
    }
}

TEST_F(SharedFlows, PutFeetInTheSamePlacesWhateverTheirLegsConsistOf) {
    MakeRig({.legLinks = 4}, Point3(300, 0, 0));
    ShareAll();
    MakeScript(*Rigs()[3], 100, 30);
    for (int t = 0; t < FlowOf(*Rigs()[3]).GetEndFrame(); t += 160)
        for (int part : {part::LeftToes, part::RightToes}) {
            const auto place = [&](int rig) {
                return Rigs()[rig]->GetNode(part, 0)->WorldMatrix(t).Translation();
            };
            ASSERT_LT(Length(place(3) - place(1)), 0.5f) << t / 160;
        }
}

TEST_F(SharedFlows, GiveTheirFigureToRigsThatHoldOnToSomething) {
    KavMaster& rig = MakeRig({.toes = 3});
    run_script(("box = newBox [9, 9, 9]; box.position = [0, 20, 20]\n"
                "foot = kavel.getNode (findNode \"" + std::string(rig.GetNode(part::Horizontal, 0)->Name()) +
                "\") #rleg link:3\n"
                "foot.selected = true; foot.controller.rootNode.controller.osObject = box; foot.selected = false\n"
                "within animate:true time:0f { kavel.setPlantedKey foot }").c_str());
    GlobalMoFlow& flow = *static_cast<GlobalMoFlow*>(ClassDescriptor(PluginClass::GlobalMoFlow)->Create());
    EnsureTrackViewGlobalNodes();
    GetSharedFlows().Insert(flow);
    flow.AddParticipants({Rigs()[1]});  // whose figure it takes
    flow.AddParticipants({&rig});
    const auto foot = [&] { return rig.GetNode(part::RightLeg, 2)->WorldMatrix(0).Translation(); };
    const Point3 held = foot();
    flow.ApplyFigureToParticipants();
    EXPECT_LT(Length(foot() - held), 0.1f);
}

TEST_F(SharedFlows, LoseNothingWhenAFileDialogIsCancelled) {
    ShareAll();
    KavMaster& shown = *Rigs()[1];
    Open(shown);
    OpenPage(PageMotionFlow);
    const std::string bad = testing::TempDir() + "list.mfe";
    std::ofstream(bad) << "a shopping list";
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
    EXPECT_LT(second.master->GetHeight(), 0.8f * height) << "as the flow's figure";
    const std::string scene = testing::TempDir() + "shared_edited.scene";
    ASSERT_TRUE(core->SaveScene(scene.c_str()));
    second.EndGraphClipEdit(true, true);
    ExpectMotion(motion, "looked at by a rig of another size");
    first.BeginGraphClipEdit(&clip);
    second.BeginGraphClipEdit(&clip);
    EXPECT_FALSE(first.editing) << "one at a time";
    ASSERT_TRUE(second.editing);
    const auto head = [](KavMaster& rig, int t) { return rig.GetNode(part::Head, 0)->WorldMatrix(t).Translation(); };
    const Point3 edited = head(*Rigs()[1], 4800);
    for (int t : {1600, 3200}) head(*Rigs()[0], t);
    EXPECT_LT(Length(head(*Rigs()[1], 4800) - edited), 1e-3f);

    const std::vector<Point3> shown = Motion();
    theHold.Begin();
    EnterMixerMode(*second.master, true);
    theHold.Accept("mix in place of the edit");
    theHold.Undo();
    ASSERT_TRUE(second.editing);
    ExpectMotion(shown, "edited again");

    INodeTab nodes;
    second.master->CollectSystemNodes(nodes, 0);
    core->CloneNodes(nodes);
    EXPECT_NEAR(Rigs().back()->GetHeight(), height, 0.01f) << "a copy has the rig's own figure";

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
    theHold.Undo();
    theHold.Undo();
    ExpectMotion(motion, "rig and clips are back");
    while (theHold.Undo()) continue;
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
    User::AnswerBox(IDCANCEL);
    ASSERT_TRUE(User::Press(GetGraphWindow().window, graph_window::Delete));
    for (KavMaster* rig : Rigs())
        EXPECT_NE(User::log.back().text.find(rig->GetRootName()), std::string::npos);
    EXPECT_EQ(flow.NumSnippets(), 2);
    User::AnswerBox(IDOK);
    ASSERT_TRUE(User::Press(GetGraphWindow().window, graph_window::Delete));
    for (KavMaster* rig : Rigs()) {
        EXPECT_EQ(FlowOf(*rig).NumSnippets(), 1);
        EXPECT_EQ(FlowOf(*rig).NumScripts(), 0);
        EXPECT_EQ(FlowOf(*rig).selectedClips.Size(), 1);
    }
    theHold.Undo();
    ExpectMotion(motion, "undo");
    theHold.Redo();
    EXPECT_EQ(FlowOf(*Rigs()[2]).NumScripts(), 0);
    theHold.Undo();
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
    ExpectMotion(motion, "undone deletion");

    // The page leads out of the flow.
    Open(shown);
    InDialog([&](HWND dialog) {
        ASSERT_TRUE(
            User::Press(GetDlgItem(dialog, shared_flows_dialog::ModeToolbar), shared_flows_dialog::ExitMode));
    });
    EXPECT_TRUE(shown.modes.motionFlowMode) << "the panel shows it";
    EXPECT_FALSE(Rigs()[0]->modes.motionFlowMode);
    User::AnswerBox(IDOK);
    User::ChooseFile({flowPath});
    ASSERT_TRUE(User::Press(Page(PageMotionFlow), motion_flow_page::LoadFlow));
    EXPECT_FALSE(flow.sharedFlow);
    EXPECT_EQ(flow.NumSnippets(), 2);
    EXPECT_EQ(Edited().Participants().size(), 2u);
}

// Each command of the dialog is one step, and none throws away what rigs had of their own.
TEST_F(SharedFlows, GiveRigsBackWhatTheyHadWhenTheyJoinedOrLeft) {
    ShareAll();
    const std::string file = testing::TempDir() + "shared_undone.smf";
    ASSERT_TRUE(Edited().SaveSharedFlowFile(file.c_str()));
    KavMaster& single = MakeRig({}, Point3(0, 300, 0));
    FlowOf(single).LoadMoFlowFile(flowPath.c_str(), 0, 0, 1);
    EnterMotionFlowMode(single);
    MakeScript(single, -50, 90);
    theHold.End();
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
    std::vector<std::vector<Point3>> motions = {Motion()};
    for (const auto& command : COMMANDS) {
        const unsigned made = theHold.StepsMade();
        InDialog(command);
        EXPECT_EQ(theHold.StepsMade(), made + 1) << motions.size();
        motions.push_back(Motion());
    }
    EXPECT_FALSE(FlowOf(single).sharedFlow);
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
    Edited().SetName("a present one");
    ASSERT_TRUE(core->MergeScene(scene.c_str(), Interface::MERGE_ALONGSIDE));
    ASSERT_EQ(GetSharedFlows().Count(), 2);
    EXPECT_EQ(Edited().GetName(), "a present one");
    for (int i = 0; i < 2; ++i) EXPECT_EQ(GetSharedFlows().Get(i)->Participants().size(), 3u);
    const std::size_t rigs = Rigs().size();
    ASSERT_EQ(rigs, 6u);
    const std::vector<Point3> merged = Motion();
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
    Edited().SetName("deleted");
    InDialog([](HWND dialog) { ASSERT_TRUE(User::Press(dialog, shared_flows_dialog::DeleteFlow)); });
    ASSERT_TRUE(core->MergeScene(scene.c_str(), Interface::MERGE_ALONGSIDE));
    ASSERT_EQ(GetSharedFlows().Count(), 1);
    theHold.Undo();
    ASSERT_EQ(GetSharedFlows().Count(), 2);
    const std::vector<Point3> motion = Motion();
    ASSERT_TRUE(core->SaveScene(scene.c_str()));
    ASSERT_TRUE(core->OpenScene(scene.c_str()));
    ExpectMotion(motion, "opened");
}

TEST_F(SharedFlows, ComeFromTheListOfFormerScenes) {
    const auto make = [](PluginClass kind) { return ClassDescriptor(kind)->Create(1); };
    ITrackViewNode* root = core->TrackViewRoot();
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
        EXPECT_EQ(GetSharedFlows().Count(), 2) << "a merged list goes";
        EXPECT_EQ(Edited().GetName(), "a");
        EXPECT_FALSE(root->FindNode(Class_ID(0x9155, 0)));
        EXPECT_EQ(ConvertOldSharedMoFlowList(), 0);
        if (!isMerged) old->DeleteTarget();
    }
}

TEST_F(SharedFlows, GetScriptsByChanceForAllRigsAtOnce) {
    ShareAll();
    const std::vector<KavMaster*> rigs = Rigs();
    ExitMotionFlowMode(*rigs[2]);
    theHold.ClearUndo();
    std::vector<Point3> stood;
    for (KavMaster* rig : rigs)
        stood.push_back(rig->GetNode(part::Horizontal, 0)->WorldMatrix(0).Translation());

    User::InDialog(random_motion_dialog::Dialog, [&](HWND dialog) {
        EXPECT_TRUE(User::Type(dialog, random_motion_dialog::ScriptName, "by chance"));
        EXPECT_TRUE(HostUser::TypeValue(dialog, random_motion_dialog::LeastLengthSpinner, "300"));
        EXPECT_TRUE(User::Press(dialog, random_motion_dialog::MakeMotion) &&
                    User::Press(dialog, random_motion_dialog::ForAllThatShare));
        EXPECT_FALSE(IsOn(dialog, random_motion_dialog::Browse)) << "nothing is saved";
        LeavePicture(dialog, "random_motion");
        User::Press(dialog, IDOK);
    });
    User::AnswerBox(IDYES);
    RunRandomMotionDialog(*rigs[0], core->MainWindow());
    for (std::size_t i = 0; i < rigs.size(); ++i) {
        EXPECT_TRUE(rigs[i]->modes.motionFlowMode) << "as the user has answered";
        EXPECT_EQ(FlowOf(*rigs[i]).activeScript->name, "by chance");
        EXPECT_GE(FlowOf(*rigs[i]).GetEndFrame(), 300 * 160);
        Point3 way = rigs[i]->GetNode(part::Horizontal, 0)->WorldMatrix(0).Translation() - stood[i];
        way.z = 0;
        EXPECT_LT(::Length(way), 0.1f) << i << " begins where it stood";
    }
    theHold.Undo();
    for (KavMaster* rig : rigs) EXPECT_EQ(FlowOf(*rig).activeScript->name, "there and back");

    // Files of their own, which one answer replaces. Who shows a mix goes on with it.
    EnterMixerMode(*rigs[1], true);
    rigs[1]->SetRootName("B. Smith", true);
    rigs[2]->SetRootName("B. Jones", true);
    const std::string folder = testing::TempDir() + "random_motion";
    std::filesystem::remove_all(folder);
    std::filesystem::create_directory(folder);
    const auto files = [&] { return std::distance(std::filesystem::directory_iterator(folder), {}); };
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
        for (std::size_t i = 0; i < rigs.size(); ++i)
            User::InDialog(unify_motion_dialog::Dialog, [](HWND dialog) { User::Press(dialog, IDOK); });
        User::log.clear();
        HostUser::AnswerOnce(IDYES, true);
        RunRandomMotionDialog(*rigs[0], core->MainWindow());
        EXPECT_EQ(files(), 3);
        const auto questions = std::count_if(User::log.begin(), User::log.end(),
                                             [](const auto& shown) { return shown.kind == ::Shown::Box; });
        EXPECT_EQ(questions, isFirst ? 0 : 1);
        EXPECT_TRUE(rigs[1]->modes.mixerMode);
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
    std::mt19937 random(3);
    for (int i = 0; i < 60; ++i) {
        std::string text = sound;
        const std::string damage = DamageText(text, random);
        std::ofstream(file, std::ios::binary) << text;
        const Snippet* first = Edited().clips.GetSnippet(0);
        if (Edited().LoadSharedFlowFile(file.c_str(), 1)) continue;
        EXPECT_EQ(Edited().clips.GetSnippet(0), first) << damage;
        EXPECT_FALSE(Edited().Participants().empty()) << damage;
    }
}

}  // namespace
