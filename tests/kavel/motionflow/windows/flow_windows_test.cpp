// The windows of a motion flow in the hands of their user.
#include <filesystem>
#include <fstream>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/mixer/resources.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/posture_drawing.h"
#include "kavel/motionflow/resources.h"
#include "kavel/motionflow/script_building.h"
#include "kavel/motionflow/windows/clip_dialog.h"
#include "kavel/motionflow/windows/graph_dialog.h"
#include "kavel/motionflow/windows/graph_settings.h"
#include "kavel/motionflow/windows/graph_shapes.h"
#include "kavel/motionflow/windows/transition_editor.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "platform/host/views/view_exp.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "tests/fixtures/panel_test.h"

namespace {

using namespace kavel;

class FlowWindows : public PanelTest {
  protected:
    FlowWindows() : rig(MakeWalkingRig(8)), flow(*rig.sources.moflow) {
        for (const char* name : {"turn", "run", "walk"}) {
            OwnedMotion motion(new SkeletonRecord(true, false));
            CopyAllLayers(*motion, *rig.records.record);
            Snippet& clip = *flow.AddSnippetFromRecord("walk.kav", std::move(motion), 0, 0);
            clip.clipName = name;
            clip.end = GetMotionEndTime(*clip.motion);
            clip.loaded = 1;
        }
        flow.GetSnippet(0)->SetPos(60, 60);
        flow.GetSnippet(1)->SetPos(300, 80);
        flow.GetSnippet(2)->SetPos(160, 200);
        flow.SelectOnly(nullptr);
        EnterMotionFlowMode(rig);
        Open(rig);
        page = OpenPage(PageMotionFlow);
        theHold.ClearUndo();
    }
    ~FlowWindows() override { moflowGraphSettings = {}; }

    HWND View() { return GetGraphWindow().view; }
    void Mouse(std::vector<POINT> way) {
        User::Mouse(View(), WM_LBUTTONDOWN, way.front().x, way.front().y);
        for (POINT point : way) User::Mouse(View(), WM_MOUSEMOVE, point.x, point.y);
        User::Mouse(View(), WM_LBUTTONUP, way.back().x, way.back().y);
    }
    enum { Walk, Run, Turn };
    // A new script of these clips, which are clicked in the graph.
    void Define(std::vector<int> clips) {
        ASSERT_TRUE(User::Press(page, motion_flow_page::DefineScript));
        for (int clip : clips) Mouse({Centre(clip)});
        ASSERT_TRUE(User::Press(page, motion_flow_page::DefineScript));
    }
    int Rows() { return int(SendMessage(GetDlgItem(page, motion_flow_page::ItemList), LB_GETCOUNT, 0, 0)); }
    std::string RowText(int row) {
        char text[256] = "";
        SendMessage(GetDlgItem(page, motion_flow_page::ItemList), LB_GETTEXT, WPARAM(row),
                    reinterpret_cast<LPARAM>(text));
        return text;
    }
    POINT Centre(int clip) { return GetClipCentre(*flow.GetSnippet(clip)); }

    KavMaster& rig;
    MoFlow& flow;
    HWND page = nullptr;
};

// All three come from one file, of footsteps. One of them was edited since.
TEST_F(FlowWindows, SaveClipsWithoutLosingAnyOfThem) {
    for (const auto& clip : flow.Clips()) clip->fileName = IAssetManager::Get().AssetFor("walk.stp");
    flow.GetSnippet(Run)->motion->clipEdited = 1;
    BitArray all(flow.NumSnippets());
    all.SetAll();
    flow.SetSelSnippets(all);
    ASSERT_TRUE(User::Press(page, motion_flow_page::ShowGraph));
    const std::string folder = testing::TempDir() + "saved";
    std::filesystem::create_directory(folder);
    const auto save = [&](std::vector<int> answers) {
        HostUser::PickFolder(folder);
        for (int answer : answers) User::AnswerBox(answer);
        EXPECT_TRUE(User::Press(GetGraphWindow().window, graph_window::SaveClips));
    };
    save({IDYES});
    const std::string walk = folder + "/walk.kav", run = folder + "/walk_1.kav";
    EXPECT_EQ(flow.GetSnippet(Walk)->fileName.FileName(), walk);
    EXPECT_EQ(flow.GetSnippet(Run)->fileName.FileName(), run);
    EXPECT_EQ(flow.GetSnippet(Turn)->fileName.FileName(), walk);

    // What is there is replaced only when the user says so.
    for (const std::string& file : {walk, run}) std::ofstream(file) << "other";
    save({IDNO, IDNO, IDYES});
    EXPECT_EQ(std::filesystem::file_size(walk), 5u);
    EXPECT_GT(std::filesystem::file_size(run), 100u);
}

TEST_F(FlowWindows, BuildAScriptFromClipsThatAreLinkedInTheGraph) {
    EXPECT_FALSE(User::Press(page, motion_flow_page::DeleteScript)) << "there is none";
    ASSERT_TRUE(User::Press(page, motion_flow_page::ShowGraph));
    const HWND graph = GetGraphWindow().window;
    EXPECT_FALSE(User::Press(graph, graph_window::Delete)) << "nothing is selected";
    ASSERT_TRUE(User::Press(graph, graph_window::LinkFrom));
    Mouse({Centre(Walk), Centre(Run)});
    Mouse({Centre(Run), Centre(Turn)});
    ASSERT_TRUE(flow.GetSnippet(Walk)->IsChild(flow.GetSnippet(Run)));
    LeavePicture(graph, "graph_linked");
    theHold.Undo();
    EXPECT_FALSE(flow.GetSnippet(Run)->IsChild(flow.GetSnippet(Turn)));
    EXPECT_TRUE(flow.GetSnippet(Walk)->IsChild(flow.GetSnippet(Run)));
    theHold.Redo();

    Define({Walk, Run, Turn, Turn});
    constexpr int kSteps = 6;  // beginning, clips, end
    for (int i = 0; i < kSteps; ++i) {
        theHold.Undo();
        EXPECT_EQ(IsDefiningScript(), i < kSteps - 1) << i;
    }
    EXPECT_FALSE(flow.activeScript);
    for (int i = 0; i < kSteps; ++i) theHold.Redo();
    EXPECT_FALSE(IsDefiningScript());
    ASSERT_EQ(Rows(), 4);
    EXPECT_TRUE(flow.GetSnippet(Turn)->IsChild(flow.GetSnippet(Turn))) << "made for the script";
    EXPECT_GT(core->GetAnimEnd(), 3 * 80 * 160);
    LeavePicture(page, "page");
    LeavePicture(graph, "graph_script");

    ASSERT_TRUE(User::Select(page, motion_flow_page::ItemList, {1}));
    ASSERT_TRUE(User::Press(page, motion_flow_page::CutItems));
    EXPECT_EQ(Rows(), 3);
    ASSERT_TRUE(User::Select(page, motion_flow_page::ItemList, {2}));
    EXPECT_FALSE(User::Press(page, motion_flow_page::EditTransition)) << "none leaves the last clip";
    ASSERT_TRUE(User::Press(page, motion_flow_page::PasteItems));
    EXPECT_EQ(flow.activeScript->items[3].snippet, flow.GetSnippet(Run));
    theHold.Undo();
    theHold.Undo();
    EXPECT_EQ(flow.activeScript->items[1].snippet, flow.GetSnippet(Run));
    EXPECT_EQ(Rows(), 4);
}

TEST_F(FlowWindows, ShowWhereAScriptEndsThatLacksAClip) {
    flow.GetSnippet(Run)->active = 0;
    Define({Walk, Run, Turn, Walk});
    ASSERT_EQ(Rows(), 4);
    EXPECT_NE(RowText(1).substr(0, 4), "0000");
    for (int row : {2, 3}) EXPECT_EQ(RowText(row).substr(0, 4), RowText(1).substr(0, 4));
}

TEST_F(FlowWindows, LetTheUserChooseTheWayOfEachTransition) {
    flow.GetSnippet(Run)->AddTransition(flow.GetSnippet(Turn), 0);
    flow.GetSnippet(Run)->transitions[0]->NewTranInfo();
    ASSERT_TRUE(User::Press(page, motion_flow_page::DefineScript));
    Mouse({Centre(Run)});
    const unsigned steps = theHold.StepsMade();
    Mouse({{5, 5}});
    EXPECT_EQ(theHold.StepsMade(), steps) << "there is no clip";
    User::InDialog(which_way_dialog::Dialog,
                   [](HWND dialog) { EXPECT_TRUE(User::Select(dialog, which_way_dialog::Ways, {1})); });
    Mouse({Centre(Turn)});
    EXPECT_EQ(flow.activeScript->items[0].tranIndex, 1);
}

TEST_F(FlowWindows, EditATransitionWithGhostsOfItsClips) {
    Define({Walk, Run, Turn});
    ASSERT_TRUE(User::Select(page, motion_flow_page::ItemList, {0}));
    ASSERT_TRUE(User::Press(page, motion_flow_page::EditTransition));
    const HWND editor = GetTransitionEditor().window;
    const Transition& transition = *flow.activeScript->GetTransitionFrom(0);
    const int length = transition.length, left = transition.sourceStart;

    ASSERT_TRUE(HostUser::Spin(editor, transition_editor::LengthSpinner, {-160, -1600}));
    EXPECT_EQ(transition.length, length - 1600);
    EXPECT_EQ(transition.tranInfos[0].length, length - 1600);
    theHold.Undo();
    EXPECT_EQ(transition.length, length);
    EXPECT_EQ(ReadWholeSpinner(editor, transition_editor::LengthSpinner), length)
        << "the editor stays and shows it";
    ASSERT_TRUE(HostUser::Spin(editor, transition_editor::StartInFromSpinner, {-1600}, false));
    EXPECT_EQ(transition.sourceStart, left) << "a cancelled drag";

    const Interval range = core->GetAnimRange();
    ASSERT_TRUE(User::Press(editor, transition_editor::Preview));
    EXPECT_EQ(core->GetAnimStart(), flow.activeScript->items[1].startTime - 1600);
    EXPECT_TRUE(core->IsPlaying());
    ASSERT_TRUE(HostUser::TypeValue(editor, transition_editor::BeforeSpinner, "20"));
    EXPECT_EQ(core->GetAnimStart(), flow.activeScript->items[1].startTime - 3200);
    ASSERT_TRUE(HostUser::TypeValue(editor, transition_editor::BeforeSpinner, "10"));
    const int selected = core->SelectedCount();
    ASSERT_TRUE(User::Press(editor, transition_editor::RigOnly));
    EXPECT_GT(core->SelectedCount(), selected);
    EXPECT_EQ(core->GetAnimStart(), flow.activeScript->items[1].startTime - 1600) << "it goes on";
    ASSERT_TRUE(User::Press(editor, transition_editor::RigOnly));
    ASSERT_TRUE(User::Press(editor, transition_editor::Preview));
    EXPECT_EQ(core->GetAnimRange(), range);
    EXPECT_EQ(core->SelectedCount(), selected);
    ASSERT_TRUE(User::Press(editor, transition_editor::Preview));
    const std::string previewed = testing::TempDir() + "previewed.scene";
    ASSERT_TRUE(core->SaveScene(previewed.c_str()));
    EXPECT_EQ(core->GetAnimRange(), range) << "the preview has ended";
    core->Play(false);  // by the user himself
    ASSERT_TRUE(HostUser::TypeValue(editor, transition_editor::LengthSpinner, "12"));
    core->Stop();
    EXPECT_EQ(core->GetAnimRange(), range);
    theHold.Undo();

    ASSERT_TRUE(User::Press(editor, flow_transition_editor::NewWay));
    EXPECT_EQ(flow.activeScript->items[0].tranIndex, 1);
    ASSERT_TRUE(User::Press(editor, flow_transition_editor::DeleteWay));
    EXPECT_EQ(flow.activeScript->items[0].tranIndex, 0);
    EXPECT_FALSE(User::Press(editor, flow_transition_editor::DeleteWay)) << "the last one stays";

    if (const char* folder = std::getenv("PICTURES")) {
        core->SetTime(flow.activeScript->items[1].startTime + transition.length / 2);
        ViewExp* view = core->ActiveView();
        const INodeTab nodes = Nodes({rig.GetNode(part::Head, 0), rig.GetNode(part::LeftLeg, 2)});
        view->Frame(&nodes);
        view->SavePicture((std::string(folder) + "/ghosts.png").c_str(), core->GetTime(), 640, 480);
        core->ReleaseView(view);
    }
    EXPECT_EQ(flow.GetScriptClips()[0].highlight, 1) << "its footsteps are yellow";

    // At its ends the rig stands as the one ghost, or as the other.
    const int start = flow.activeScript->items[1].startTime;
    for (int end : {0, 1}) {
        core->SetTime(start + end * (transition.length - 160));
        LeavePicture(editor, end ? "transition_end" : "transition_start");
        ViewExp* view = core->ActiveView();
        ASSERT_TRUE(flow.DrawTransitionGhosts(core->GetTime(), view));
        core->ReleaseView(view);
        GetTransitionEditor().ghosts[1 - end].frame = -1;
        Box3 ghost, shown;
        flow.GetTransitionGhostBounds(ghost);
        rig.GetNode(part::Pelvis, 0)->WorldMatrix(core->GetTime());
        DrawPosture(*rig.records.record, nullptr, shown, Matrix3(), Point3());
        EXPECT_LT(Length(ghost.Center() - shown.Center()), 3) << end;
        EXPECT_LT(Length(ghost.Max() - shown.Max()), 5) << end;
    }

    // Ghosts that the user moves stay there, and the transition can be put where both look alike.
    core->SetTime(start);
    ASSERT_TRUE(HostUser::TypeValue(editor, transition_editor::InspectFromSpinner, "70"));
    ASSERT_TRUE(HostUser::TypeValue(editor, transition_editor::InspectToSpinner, "12"));
    ASSERT_TRUE(User::Press(editor, transition_editor::TakeFromFrame));
    ASSERT_TRUE(User::Press(editor, transition_editor::TakeToFrame));
    EXPECT_EQ(transition.sourceStart, 70 * 160);
    EXPECT_EQ(transition.destStart, 12 * 160);

    core->SetTime(0);
    Box3 none;
    flow.GetTransitionGhostBounds(none);
    EXPECT_TRUE(none.IsEmpty()) << "no transition plays";

    ASSERT_TRUE(core->OpenScene(previewed.c_str()));
    EXPECT_EQ(core->GetAnimRange(), range) << "the scene's own was saved";
}

TEST_F(FlowWindows, FollowScriptsUndoOtherRigsAndOpenedScenes) {
    Define({Walk, Run});
    const auto shownX = [this] { return ReadSpinner(page, motion_flow_page::StartXSpinner); };
    ASSERT_TRUE(HostUser::TypeValue(page, motion_flow_page::StartXSpinner, "50"));
    ASSERT_TRUE(HostUser::Spin(page, motion_flow_page::StartXSpinner, {10, 20}));
    EXPECT_EQ(flow.activeScript->startPos.x, 70);
    theHold.Undo();
    EXPECT_EQ(shownX(), 50);
    theHold.Undo();
    EXPECT_EQ(shownX(), 0);
    theHold.Redo();
    flow.activeScript->startPos.x = 30;  // as scripts do
    flow.RefreshDialogs();
    EXPECT_EQ(shownX(), 30);

    KavMaster& other = MakeWalkingRig(4);
    EnterMotionFlowMode(other);
    ASSERT_TRUE(HostUser::Click(other.GetNode(part::Spine, 0)));
    page = Page(PageMotionFlow);
    EXPECT_EQ(Rows(), 0);
    EXPECT_FALSE(User::Press(page, motion_flow_page::DefineScript)) << "without clips";
    ASSERT_TRUE(HostUser::Click(rig.GetNode(part::Spine, 0)));
    page = Page(PageMotionFlow);
    EXPECT_EQ(Rows(), 2);
    EXPECT_EQ(shownX(), 30);

    const std::string path = testing::TempDir() + "flow_windows.scene";
    ASSERT_TRUE(core->SaveScene(path.c_str()));
    User::Press(page, motion_flow_page::ShowGraph);
    ASSERT_TRUE(core->OpenScene(path.c_str()));
    EXPECT_FALSE(GetGraphWindow().window);
    HostUser::ShowTask(TASK_MOTION);
    ASSERT_TRUE(HostUser::Click(CollectSceneRigs()[0]->GetNode(part::Spine, 0)));
    page = Page(PageMotionFlow);
    EXPECT_EQ(Rows(), 2);
    EXPECT_EQ(shownX(), 30);
}

TEST_F(FlowWindows, OpenClipsAndTransitionsWithTheRightButton) {
    Define({Walk, Run});
    Snippet& walk = *flow.GetSnippet(Walk);
    const auto rightClick = [this](POINT at) {
        User::Mouse(View(), WM_RBUTTONDOWN, at.x, at.y);
        User::Mouse(View(), WM_RBUTTONUP, at.x, at.y);
    };
    rightClick(Centre(Walk));
    const unsigned steps = theHold.StepsMade();
    User::Type(GetClipDialog().window, clip_dialog::NameField, "stroll");
    User::Key(VK_ESCAPE, true);
    User::Key(VK_ESCAPE, false);
    EXPECT_FALSE(GetClipDialog().window);
    EXPECT_EQ(walk.clipName, "walk") << "not taken";
    EXPECT_EQ(theHold.StepsMade(), steps);

    rightClick(Centre(Walk));
    const HWND dialog = GetClipDialog().window;
    ASSERT_TRUE(dialog);
    HostUser::Return(dialog, clip_dialog::NameField, "run");
    EXPECT_EQ(walk.clipName, "walk") << "there is a run";
    HostUser::Return(dialog, clip_dialog::NameField, "stroll");
    EXPECT_EQ(RowText(0).substr(0, 12), "0000: STROLL");
    theHold.Undo();
    char shown[20];
    GetDlgItemText(dialog, clip_dialog::NameField, shown, sizeof shown);
    EXPECT_STREQ(shown, "walk");
    ASSERT_TRUE(HostUser::TypeValue(dialog, clip_dialog::EndSpinner, "50"));
    ASSERT_TRUE(HostUser::TypeValue(dialog, clip_dialog::StartSpinner, "70"));
    EXPECT_EQ(walk.end, 70 * 160) << "the one end takes the other along";
    theHold.Undo();
    EXPECT_EQ(ReadWholeSpinner(dialog, clip_dialog::EndSpinner), 50 * 160);

    const POINT from = Centre(Walk), to = Centre(Run);
    rightClick({(from.x + to.x) / 2, (from.y + to.y) / 2});
    const HWND editor = GetTransitionEditor().window;
    ASSERT_TRUE(editor);
    LeavePicture(editor, "transition_of_graph");
    EXPECT_FALSE(User::Press(editor, transition_editor::NextTransition))
        << "no place in the script was chosen";
    const int length = walk.transitions[0]->length;
    ASSERT_TRUE(HostUser::Spin(editor, transition_editor::LengthSpinner, {-160}));
    EXPECT_EQ(walk.transitions[0]->length, length - 160);

    // A clip is edited where the script plays it; then its flow waits.
    ASSERT_TRUE(User::Select(page, motion_flow_page::ItemList, {1}));
    ASSERT_TRUE(User::Press(page, motion_flow_page::EditClip));
    EXPECT_EQ(flow.editClip, flow.GetSnippet(Run));
    EXPECT_FALSE(GetTransitionEditor().window || GetClipDialog().window || GetGraphWindow().window);
    EXPECT_FALSE(User::Press(page, motion_flow_page::DeleteScript));
    LeavePicture(page, "page_editing");
    ASSERT_TRUE(User::Press(page, motion_flow_page::EditClip));
    EXPECT_FALSE(flow.editing);

    // Another script has other clips in its rows.
    flow.AddScript("other", 0);
    theHold.Accept("script");
    flow.RefreshDialogs();
    ASSERT_TRUE(User::Select(page, motion_flow_page::ItemList, {1}));
    ASSERT_TRUE(User::Press(page, motion_flow_page::EditClip));
    ASSERT_TRUE(User::Select(page, motion_flow_page::ScriptBox, {1}));
    EXPECT_FALSE(flow.editing);
    theHold.Undo();
    EXPECT_EQ(flow.editClip, flow.GetSnippet(Run));
}

TEST_F(FlowWindows, NameNothingWithoutAScript) {
    ASSERT_TRUE(User::Type(page, motion_flow_page::ScriptBox, "tour"));
    char name[9] = "";
    GetWindowText(GetDlgItem(page, motion_flow_page::ScriptBox), name, sizeof name);
    EXPECT_STREQ(name, "");
}

TEST_F(FlowWindows, ListANameAsItIsTyped) {
    Define({Walk});
    const HWND box = GetDlgItem(page, motion_flow_page::ScriptBox);
    for (const char* typed : {"t", "to"}) {
        ASSERT_TRUE(User::Type(page, motion_flow_page::ScriptBox, typed));
        ProcessMessages();
        EXPECT_EQ(SendMessage(box, CB_GETCURSEL, 0, 0), 0);
        char listed[99] = "";
        SendMessage(box, CB_GETLBTEXT, 0, reinterpret_cast<LPARAM>(listed));
        EXPECT_STREQ(listed, typed);
    }
}

TEST_F(FlowWindows, KeepFlowsInFilesAndAppendThemBelow) {
    const std::string path = testing::TempDir() + "flow_windows";
    std::remove((path + ".mfe").c_str());
    User::ChooseFile({path});
    ASSERT_TRUE(User::Press(page, motion_flow_page::SaveFlow));
    User::ChooseFile({path + ".mfe"});
    ASSERT_TRUE(User::Press(page, motion_flow_page::AppendFlow));
    ASSERT_EQ(flow.NumSnippets(), 6);
    EXPECT_EQ(flow.GetSnippet(Walk)->posY, 200 + kClipBoxHeight + 10);
    EXPECT_EQ(flow.GetSnippet(Turn)->posY - flow.GetSnippet(Walk)->posY, 140);
    theHold.Undo();
    EXPECT_EQ(flow.NumSnippets(), 3);
    EXPECT_FALSE(theHold.Undo()) << "saving is no edit";
    User::ChooseFile({path + ".mfe"});
    ASSERT_TRUE(User::Press(page, motion_flow_page::LoadFlow));
    EXPECT_EQ(flow.NumSnippets(), 3);
    EXPECT_EQ(flow.GetSnippet(Walk)->clipName, "walk");
}

TEST_F(FlowWindows, MoveSelectAndDeleteWhatTheGraphShows) {
    Define({Walk, Run});
    const HWND graph = GetGraphWindow().window;
    Snippet& walk = *flow.GetSnippet(Walk);
    ASSERT_TRUE(User::Press(graph, graph_window::Move));
    Mouse({Centre(Walk), {200, 150}, {260, 160}});
    EXPECT_EQ(GetClipCentre(walk).x, 260);
    User::Mouse(View(), WM_LBUTTONDOWN, 260, 160);
    User::Mouse(View(), WM_MOUSEMOVE, 300, 160);
    EXPECT_EQ(GetClipCentre(walk).x, 300);
    User::Mouse(View(), WM_RBUTTONDOWN, 300, 160);
    User::Mouse(View(), WM_RBUTTONUP, 300, 160);
    User::Mouse(View(), WM_LBUTTONUP, 300, 160);
    EXPECT_EQ(GetClipCentre(walk).x, 260) << "the right button takes the drag back";
    theHold.Undo();
    EXPECT_EQ(GetClipCentre(walk).x, Centre(Walk).x);
    EXPECT_EQ(walk.posX, 60);

    ASSERT_TRUE(User::Press(graph, graph_window::Select));
    Mouse({{10, 10}, {100, 30}, {380, 120}});  // a frame around two clips and the arrow between them
    EXPECT_EQ(flow.NumSelSnippets(), 2);
    EXPECT_TRUE(walk.transitions[0]->selected);
    LeavePicture(graph, "graph_selected");
    User::AnswerBox(IDCANCEL);
    ASSERT_TRUE(User::Press(graph, graph_window::Delete));
    EXPECT_EQ(flow.NumSnippets(), 3) << "a script plays them";
    User::AnswerBox(IDOK);
    HostUser::PressDelete();
    EXPECT_EQ(flow.NumSnippets(), 1);
    EXPECT_EQ(Rows(), 0);
    theHold.Undo();
    EXPECT_EQ(flow.NumSnippets(), 3);
    EXPECT_EQ(Rows(), 2);
    EXPECT_TRUE(flow.GetSnippet(Walk)->IsUsable());
    Mouse({Centre(Turn)});
    moflowGraphSettings.editingMode = ZoomToRectangle;
    for (int i = 0; i < 5; ++i) Mouse({{100, 100}, {101, 101}});  // as close as it goes
    moflowGraphSettings.editingMode = SelectClips;
    ASSERT_TRUE(User::Press(graph, graph_window::Fit));
    EXPECT_GT(std::abs(Centre(Walk).x - Centre(Run).x), 50);
    LeavePicture(graph, "graph_fitted");
    ASSERT_TRUE(User::Press(graph, graph_window::RandomStarts));
    Mouse({Centre(Walk)});
    EXPECT_TRUE(flow.GetSnippet(Walk)->randomStart);
    LeavePicture(graph, "graph_random");
}

}  // namespace
