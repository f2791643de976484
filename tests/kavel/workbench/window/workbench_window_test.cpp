// Everything that the workbench does, by the hand of its user: with two rigs, in a window and in the
// viewport.
#include "kavel/workbench/window/workbench_window.h"

#include <algorithm>

#include "kavel/curves/curve_action_callback.h"
#include "kavel/curves/curve_handler.h"
#include "kavel/figure/arms_and_digits.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/sub_anims.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/workbench/analyses.h"
#include "kavel/workbench/curve_display.h"
#include "kavel/workbench/key_writers.h"
#include "kavel/workbench/resources.h"
#include "kavel/workbench/sample_arrays.h"
#include "kavel/workbench/shown_tracks.h"
#include "kavel/workbench/workbench_rigs.h"
#include "platform/host/core/progress.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/panels/look.h"
#include "platform/host/track_view/track_sets.h"
#include "platform/host/views/view_exp.h"
#include "platform/host/views/view_window.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "platform/windows/window.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

using namespace analyse_page;

constexpr int kHand = 3;

// Opens the window over rigs in a scene and works it as a user would. curveDisplay and
// workbenchWindow live on after a single test, so what a test changes in them is put back here;
// otherwise a result could depend on the order in which the tests run.
class Workbench : public RigTest {
  protected:
    Workbench() { curveDisplay = {}; }
    static void LeavePicture(const char* name) { HostTest::LeavePicture(workbenchWindow.window, name); }
    // ShowsWhatItsToolbarChooses ends with the panels hidden, so the flag has to be cleared for
    // the test after it.
    ~Workbench() override {
        curveDisplay = {};
        workbenchWindow.panelsHidden = false;
    }

    // Leaves a window that is already open in place, so it can be called repeatedly within a test.
    // The handle it returns belongs to the current window; once that is closed and opened again,
    // the page has to be asked for anew.
    HWND OpenPage(WorkbenchPage page) {
        if (!IsWorkbenchOpen()) OpenWorkbenchWindow();
        User::Select(workbenchWindow.window, workbench_window::Tabs, {page});
        return workbenchWindow.pages[page];
    }
    // Turns scene nodes into row numbers, which relies on the list showing its rows in the order
    // of GetWorkbenchRigs().nodes. A node that is not listed is passed over without a message.
    void ChooseNodes(const std::vector<INode*>& nodes) {
        std::vector<int> rows;
        const std::vector<WorkbenchNode>& listed = GetWorkbenchRigs().nodes;
        for (int i = 0; i < int(listed.size()); ++i) {
            if (std::find(nodes.begin(), nodes.end(), listed[i].Node()) != nodes.end()) rows.push_back(i);
        }
        ASSERT_TRUE(User::Select(OpenPage(PAGE_TRACKS), track_choice_page::NodeList, rows));
    }
    // Reads the list box row by row, as the user sees it. LB_GETTEXT copies a whole line with its
    // closing null, so a line may have at most 199 characters.
    std::vector<std::string> Lines(HWND page, int list) {
        std::vector<std::string> lines;
        const HWND window = GetDlgItem(page, list);
        for (int i = 0; i < int(SendMessage(window, LB_GETCOUNT, 0, 0)); ++i) {
            char text[200];
            SendMessage(window, LB_GETTEXT, WPARAM(i), reinterpret_cast<LPARAM>(text));
            lines.emplace_back(text);
        }
        return lines;
    }
    KavSlaveControl& HandOf(KavMaster& rig) { return *GetPartController(rig, part::RightArm, kHand); }
    // One sample per frame from time 0 makes the index the frame number, so atFrame has to lie
    // between 0 and 30.
    Quat Rotation(KavSlaveControl& track, int atFrame) {
        QuatTime samples;
        Interval all(0, 30 * frame);
        samples.SampleRange(track, nullptr, all, 0, 1);
        return samples.samples[atFrame];
    }
    // The vector part of the turn from a to b is as long as the sine of half its angle, so twice
    // that is close to the angle in radians while it is small: 0.5 gives 2 * sin(0.25), about
    // 0.495. A length has no sign, so q and -q count as the same rotation.
    float Apart(const Quat& a, const Quat& b) {
        const Quat turn = Inverse(a) * b;
        return 2 * Length(Point3(turn.x, turn.y, turn.z));
    }

    const int frame = GetTicksPerFrame();
};

TEST_F(Workbench, WorksToTheEndWhenThereIsNoSuchFrame) {
    KavMaster& rig = MakeMovingRig();
    ChooseNodes({rig.GetNode(part::RightArm, kHand)});
    const HWND page = OpenPage(PAGE_FILTER);
    ASSERT_TRUE(User::Press(page, InFrames)) << "chosen frames";
    // At 160 ticks a frame this would be about 16 billion ticks, more than a 32-bit int holds. The
    // count below expects the keys to end at the last frame of the animation.
    ASSERT_TRUE(HostUser::TypeValue(page, LastFrameSpinner, "99999999"));
    ASSERT_TRUE(User::Select(page, filter_page::ModeList, {8}));
    ASSERT_TRUE(User::Press(User::Find(key_reduction_panel::Dialog), key_reduction_panel::KeyPerFrame))
        << "a key in every frame";
    ASSERT_TRUE(User::Press(page, filter_page::Filter));
    EXPECT_EQ(HandOf(rig).NumKeys(), core->GetAnimRange().End() / frame + 1);
}

TEST_F(Workbench, OutlivesNodesOfRigs) {
    KavMaster& rig = MakeMovingRig();
    const HWND page = OpenPage(PAGE_TRACKS);
    const auto countNodes = [&] { return int(Lines(page, track_choice_page::NodeList).size()); };
    const int before = countNodes();
    // Both ends of the list are chosen, so that the window has a selection at the time when nodes
    // go away.
    User::Select(page, track_choice_page::NodeList, {0, before - 1});
    EnterFigureMode(rig);
    SetArms(rig, 0, true);
    theHold.ClearUndo();  // now nobody keeps them
    ProcessMessages();
    ASSERT_TRUE(User::Select(page, track_choice_page::NodeList, {0, countNodes() - 1}));
    ASSERT_TRUE(HostUser::Click(rig.GetNode(part::Spine, 0)));
    ExitFigureMode(rig, true);
    ASSERT_TRUE(HostUser::Click(rig.GetNode(part::Head, 0)));
    EXPECT_LT(countNodes(), before);
}

TEST_F(Workbench, FindsSpikesInTwoRigsAndMendsThemInOneStep) {
    KavMaster* rigs[] = {&MakeMovingRig(), &MakeMovingRig({.spineLinks = 2})};
    // One spike for each rig, at different frames, so a mark that went to the wrong rig would show
    // the wrong number.
    const int spikes[] = {12, 20};
    ChooseNodes({rigs[0]->GetNode(part::RightArm, kHand), rigs[1]->GetNode(part::RightArm, kHand)});
    LeavePicture("tracks");

    HWND page = OpenPage(PAGE_FILTER);
    EXPECT_TRUE(User::Press(page, AllTracks)) << "all tracks";
    EXPECT_TRUE(User::Select(page, filter_page::ModeList, {8}));
    EXPECT_TRUE(User::Press(User::Find(key_reduction_panel::Dialog), key_reduction_panel::KeyPerFrame))
        << "a key in every frame";
    LeavePicture("filter");
    EXPECT_TRUE(User::Press(page, filter_page::Filter));
    Quat clean[2], spoilt[2];
    // After the filter each hand has a key in frames 0 to 30, 31 in all, so turning one key spoils
    // little more than its own frame. The clean rotation is read before the change and is what the
    // fix has to come back to.
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(HandOf(*rigs[i]).NumKeys(), 31);
        clean[i] = Rotation(HandOf(*rigs[i]), spikes[i]);
        spoilt[i] = clean[i] * QFromAngAxis(0.5f, Point3(0, 0, 1));
        SetRotationKeyAtTime(spikes[i] * frame, spoilt[i], HandOf(*rigs[i]));
    }

    page = OpenPage(PAGE_ANALYSE);
    User::Press(page, AllTracks);
    User::Select(page, TypeList, {1});
    EXPECT_TRUE(User::Press(page, Analyse));
    LeavePicture("analyse");
    // A track with marks gets one line, with the name of its node and how many were found, so a
    // spike in each hand makes two lines.
    const std::vector<std::string> found = Lines(page, FoundList);
    ASSERT_EQ(found.size(), 2u);
    EXPECT_EQ(found[0], std::string(rigs[0]->GetNode(part::RightArm, kHand)->Name()) + " = 1");

    // The marks go into a file and come back; who chooses none keeps what there is.
    const std::string file = testing::TempDir() + "workbench.anl";
    // The answer has to be ready before the button is pressed, and it serves one file dialog.
    // Saving uses it up, so the first loading gets no file and the marks stay; after ClearMarks a
    // new answer lets them come back from the file.
    User::ChooseFile({file});
    EXPECT_TRUE(User::Press(page, SaveMarks));
    EXPECT_TRUE(User::Press(page, LoadMarks));
    EXPECT_EQ(Lines(page, FoundList), found);
    User::Press(page, ClearMarks);
    EXPECT_TRUE(Lines(page, FoundList).empty());
    User::ChooseFile({file});
    User::Press(page, LoadMarks);
    EXPECT_EQ(Lines(page, FoundList), found);

    page = OpenPage(PAGE_FIX);
    User::Select(page, fix_page::ModeList, {5});
    const std::vector<std::string> marks = Lines(page, fix_page::MarkList);
    ASSERT_EQ(marks.size(), 2u);
    EXPECT_EQ(marks[1].substr(0, 3), "20 ");
    EXPECT_TRUE(User::Select(page, fix_page::MarkList, {0, 1}));
    EXPECT_TRUE(User::DoubleClick(page, fix_page::MarkList, 1));
    EXPECT_EQ(core->GetTime(), 20 * frame);
    LeavePicture("fix");
    EXPECT_TRUE(User::Press(page, fix_page::FixAll));
    EXPECT_TRUE(Lines(page, fix_page::MarkList).empty());
    LeavePicture("fixed");
    for (int i = 0; i < 2; ++i) EXPECT_LT(Apart(Rotation(HandOf(*rigs[i]), spikes[i]), clean[i]), 0.01f);
    // A single Undo has to take back the keys of both rigs and bring back the marks as well, which
    // shows that the whole repair was one step.
    theHold.Undo();
    for (int i = 0; i < 2; ++i) EXPECT_LT(Apart(Rotation(HandOf(*rigs[i]), spikes[i]), spoilt[i]), 0.001f);
    EXPECT_EQ(Lines(page, fix_page::MarkList), marks);

    // There is no knee here: nothing changes.
    page = OpenPage(PAGE_FILTER);
    User::Select(page, filter_page::ModeList, {9});
    EXPECT_TRUE(User::Press(page, filter_page::Filter));
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(HandOf(*rigs[i]).NumKeys(), 31);
        EXPECT_LT(Apart(Rotation(HandOf(*rigs[i]), spikes[i]), spoilt[i]), 0.001f);
    }
}

TEST_F(Workbench, SmoothsPositionsWhileItShowsThem) {
    constexpr int BLUR_POSITIONS = 5;
    KavMaster& rig = MakeWalkingRig();
    INode* hand = rig.GetNode(part::RightArm, kHand);
    ChooseNodes({hand});
    const int t = HandOf(rig).GetKeyTime(2);
    const Point3 place = hand->WorldMatrix(t).Translation();
    const HWND page = OpenPage(PAGE_FILTER);
    User::Select(page, filter_page::ModeList, {BLUR_POSITIONS});
    // Rotation comes first because the place is measured once, before the loop: after the pass for
    // positions the hand has moved, and the check that it stays could no longer hold.
    for (const int kind : {CURVES_ROTATION, CURVES_POSITION}) {
        User::Select(workbenchWindow.toolbar, curve_toolbar::KindList, {kind});
        // Clears the prompt, so that text left from before is not taken for the answer to this
        // press.
        core->ShowPrompt("", 0);
        EXPECT_TRUE(User::Press(page, filter_page::Filter));
        const bool isMoved = Length(hand->WorldMatrix(t).Translation() - place) > 0.01f;
        EXPECT_EQ(isMoved, kind == CURVES_POSITION);
        EXPECT_EQ(CurrentPrompt().empty(), isMoved) << "who sees nothing happen is told why";
    }
}

TEST_F(Workbench, ListsMarksByFrame) {
    KavMaster& rig = MakeMovingRig();
    const int parts[] = {part::Pelvis, part::Spine, part::Head};
    std::vector<INode*> nodes;
    for (const int part : parts) {
        const auto* track = GetPartController(rig, part, 0);
        // The marks are handed straight to the track, without the page that analyses. Each track
        // gets one at the frame equal to its part number and one at frame 30, so three tracks make
        // six lines.
        track->curveHandler->SetAnalysisResult(
            std::make_unique<OurBaseAnalysis>(std::vector<int>{part * frame, 30 * frame}));
        nodes.push_back(rig.GetNode(part, 0));
    }
    ChooseNodes(nodes);
    const HWND page = OpenPage(PAGE_FIX);
    // Here the two marks of a track stand together, so rows 1, 3 and 5 are the ones at frame 30.
    // Sorted by frame they fill the last three places, in the order 1, 5, 3.
    const std::vector<std::string> byTrack = Lines(page, fix_page::MarkList);
    ASSERT_EQ(byTrack.size(), 6u);
    User::Press(page, fix_page::ByFrame);
    std::vector<int> frames;
    const std::vector<std::string> byFrame = Lines(page, fix_page::MarkList);
    for (const std::string& line : byFrame) frames.push_back(std::stoi(line));
    EXPECT_TRUE(std::ranges::is_sorted(frames));
    // In one frame the first track stays first, the others follow from the last.
    EXPECT_EQ(std::vector(byFrame.begin() + 3, byFrame.end()),
              (std::vector{byTrack[1], byTrack[5], byTrack[3]}));
}

TEST_F(Workbench, ListsTheNodesThatARigHasNow) {
    KavMaster& rig = MakeMovingRig();
    const HWND page = OpenPage(PAGE_TRACKS);
    // The window brings its list up to date while messages are handled, so they have to run before
    // the rows are counted.
    const auto expectAllListed = [&] {
        ProcessMessages();
        EXPECT_EQ(Lines(page, track_choice_page::NodeList).size(), CollectRigNodesOfMaster(rig).size());
    };
    EnterFigureMode(rig);
    theHold.Begin();
    rig.SetNumFingers(2);
    theHold.Accept("Fingers");
    expectAllListed();
    theHold.Undo();
    expectAllListed();
    ExitFigureMode(rig, false);

    const size_t before = Lines(page, track_choice_page::NodeList).size();
    INodeTab nodes;
    rig.CollectSystemNodes(nodes, 0);
    theHold.Begin();
    core->CloneNodes(nodes);
    theHold.Accept("Clone");
    // Cloning the nodes of the system makes a second rig. The first pass counts both rigs and then
    // undoes the cloning; the second finds one rig again.
    for (const size_t rigs : {2, 1}) {
        core->RedrawAll();
        ProcessMessages();
        EXPECT_EQ(Lines(page, track_choice_page::NodeList).size(), rigs * before);
        theHold.Undo();
    }
}

using Parts = std::vector<int>;

// Collects the tracks of the chosen nodes first, so that what is read next matches the present
// choice. The parts keep the order of the tracks, and so a comparison checks the order too.
Parts ShownParts() {
    CollectSelectedRigTracks();
    Parts parts;
    for (const KavSlaveControl* track : GetShownTracks()) parts.push_back(track->part);
    return parts;
}

TEST_F(Workbench, ShowsWhatItsToolbarChooses) {
    KavMaster *rig = &MakeMovingRig(), *other = &MakeMovingRig();
    ChooseNodes({rig->GetNode(part::Horizontal, 0), rig->GetNode(part::Head, 0),
                 other->GetNode(part::Horizontal, 0)});
    const HWND toolbar = workbenchWindow.toolbar;
    const TrackView& view = *workbenchWindow.trackView;
    const auto isEnabled = [toolbar](int id) { return IsWindowEnabled(GetDlgItem(toolbar, id)) != 0; };

    // The centre of mass turns on one track and moves on two.
    EXPECT_EQ(ShownParts(), Parts{part::Turn});
    EXPECT_FALSE(isEnabled(curve_toolbar::World));
    EXPECT_TRUE(isEnabled(curve_toolbar::OrderList));
    User::Select(toolbar, curve_toolbar::KindList, {CURVES_POSITION});
    EXPECT_EQ(ShownParts(), (Parts{part::Horizontal, part::Vertical}));
    EXPECT_TRUE(isEnabled(curve_toolbar::World));
    EXPECT_FALSE(isEnabled(curve_toolbar::OrderList));
    LeavePicture("position");

    // The pick has to be laid ready before the button asks for it. World and ThisNode later switch
    // the space without a new pick, so the node chosen here serves again.
    HostUser::PickNodes({other->GetNode(part::Head, 0)->Name()});
    EXPECT_TRUE(User::Press(toolbar, curve_toolbar::PickNode));
    EXPECT_EQ(curveDisplay.positionSpace, SPACE_NODE);
    EXPECT_EQ(curveDisplay.ReferenceNode(), other->GetNode(part::Head, 0));
    LeavePicture("node");
    User::Press(toolbar, curve_toolbar::World);
    EXPECT_EQ(curveDisplay.positionSpace, SPACE_WORLD);
    User::Press(toolbar, curve_toolbar::ThisNode);
    EXPECT_EQ(curveDisplay.positionSpace, SPACE_NODE) << "the one that was picked";

    EXPECT_TRUE(User::Press(toolbar, curve_toolbar::ShowX));
    EXPECT_FALSE(curveDisplay.showX);
    EXPECT_EQ(view.Filter(), unsigned(TrackView::FILTER_Y | TrackView::FILTER_Z));
    User::Press(toolbar, curve_toolbar::ShowX);
    User::Select(toolbar, curve_toolbar::KindList, {CURVES_ANGULAR_SPEED});
    EXPECT_EQ(ShownParts(), Parts{part::Turn});
    LeavePicture("speed");

    // Tracks are shown by a click on their names, with Control several.
    const int last = int(GetWorkbenchRigs().tracks.size()) - 1;
    const auto click = [&](int row) {
        // The click reckons with rows 14 pixels high and lands 5 below the top of its row, so row
        // 2 is hit at 33.
        User::Mouse(view.Window(), WM_LBUTTONDOWN, 5, row * 14 + 5);
        User::Mouse(view.Window(), WM_LBUTTONUP, 5, row * 14 + 5);
    };
    click(last);
    User::Key(VK_CONTROL, true);
    click(2);
    User::Key(VK_CONTROL, false);
    LeavePicture("several");
    EXPECT_EQ(ShownParts().size(), 2u);

    User::Press(toolbar, curve_toolbar::Panels);
    LeavePicture("wide");
    EXPECT_FALSE(IsWindowVisible(workbenchWindow.pages[PAGE_TRACKS]));
}

TEST_F(Workbench, LiesInTheViewportOrFloats) {
    // The view is needed for its window handle alone, and what ActiveView hands out is given back
    // at once.
    ViewExp* viewport = core->ActiveView();
    const HWND within = viewport->Window();
    core->ReleaseView(viewport);
    const auto& views = ViewWindows();
    const auto found =
        std::ranges::find(views, "Workbench", [](ViewWindow* view) { return std::string(view->Name()); });
    ASSERT_NE(found, views.end());
    ViewWindow* embedded = *found;
    EXPECT_EQ(OpenViewWindow(embedded, within), nullptr) << "without a rig";

    KavMaster &rig = MakeMovingRig(), &other = MakeMovingRig();
    OpenWorkbenchWindow();
    const HWND floating = workbenchWindow.window;
    ASSERT_TRUE(floating);
    // The window is left at a place of its own, with its bottom at 40 + 400 = 440; the end of the
    // test expects a new floating window to open there again.
    MoveWindow(floating, 30, 40, 900, 400, 1);
    OpenWorkbenchWindow();
    EXPECT_EQ(workbenchWindow.window, floating);
    LeavePicture("low");

    // One workbench exists at a time: docking closes the floating window, and while it is docked a
    // further OpenViewWindow gets nothing.
    const HWND docked = OpenViewWindow(embedded, within);
    ASSERT_TRUE(docked);
    EXPECT_FALSE(IsWindow(floating));
    EXPECT_EQ(OpenViewWindow(embedded, within), nullptr) << "there is one";
    User::Press(workbenchWindow.toolbar, curve_toolbar::Panels);
    User::Press(workbenchWindow.toolbar, curve_toolbar::TrackViewOption);
    LeavePicture("docked_wide");
    User::Press(workbenchWindow.toolbar, curve_toolbar::Panels);
    User::Press(workbenchWindow.toolbar, curve_toolbar::TrackViewOption);
    ChooseNodes({rig.GetNode(part::Head, 0), other.GetNode(part::Head, 0)});
    LeavePicture("docked");

    // It follows the scene.
    core->Select(rig.GetNode(part::Horizontal, 0));
    HostUser::PressDelete();
    const auto count = [this] {
        return Lines(workbenchWindow.pages[PAGE_TRACKS], track_choice_page::NodeList).size();
    };
    EXPECT_EQ(count(), CollectRigNodesOfMaster(other).size());
    theHold.Undo();
    EXPECT_EQ(count(), CollectRigNodesOfMaster(rig).size() + CollectRigNodesOfMaster(other).size());
    // Redo removes the first rig once more, so the scene that is saved and opened below holds the
    // second rig alone.
    theHold.Redo();
    core->Select(other.GetNode(part::Head, 0));
    ASSERT_EQ(GetWorkbenchRigs().tracks.size(), 1u);
    EXPECT_EQ(ShownParts(), Parts{part::Head});
    const std::string file = testing::TempDir() + "workbench.scene";
    ASSERT_TRUE(core->SaveScene(file.c_str()));
    // A docked window outlasts the reset and hides its toolbar while there is no rig; a floating
    // one is closed by it, as the last lines of the test show.
    core->ResetScene();
    EXPECT_TRUE(IsWindow(docked));
    LeavePicture("empty");
    EXPECT_FALSE(IsWindowVisible(workbenchWindow.toolbar));
    ASSERT_TRUE(core->OpenScene(file.c_str()));
    EXPECT_GT(count(), 10u);
    LeavePicture("opened");

    CloseViewWindow(docked);
    EXPECT_FALSE(IsWorkbenchOpen());
    // The host's shortcuts are off while a list takes the keys, so closing the window has to turn
    // them on again, or they would stay dead afterwards.
    EXPECT_TRUE(AcceleratorsEnabled()) << "a list had the focus";
    OpenWorkbenchWindow();
    RECT place{};
    GetWindowRect(workbenchWindow.window, &place);
    EXPECT_EQ(place.left, 30);
    EXPECT_EQ(place.bottom, 440);
    core->ResetScene();
    EXPECT_FALSE(IsWorkbenchOpen());
}

TEST_F(Workbench, ChoosesTracksByNameSetAndHierarchy) {
    KavMaster &rig = MakeMovingRig(), &other = MakeMovingRig();
    const HWND page = OpenPage(PAGE_TRACKS);
    const auto count = [] { return GetWorkbenchRigs().tracks.size(); };
    const auto nodes = [](KavMaster& of) { return CollectRigNodesOfMaster(of).size(); };

    EXPECT_TRUE(HostUser::Return(page, track_choice_page::NamePattern, "*hand"));
    EXPECT_EQ(count(), 4u);
    EXPECT_TRUE(rig.GetNode(part::LeftArm, kHand)->Selected()) << "in the scene too";
    User::Press(page, track_choice_page::Invert);
    // The four hands drop out, but each of the two centres of mass brings two tracks more than its
    // one node, again four, so the count equals the number of nodes.
    EXPECT_EQ(count(), nodes(rig) + nodes(other) + 4 - 4) << "each centre of mass has three tracks";

    INode* head = other.GetNode(part::Head, 0);
    INodeTab heads;
    heads.Append(1, &head);
    core->AddNamedSet("Heads", heads);
    EXPECT_TRUE(User::Select(page, track_choice_page::NamedSets, {0}));
    ASSERT_EQ(count(), 1u);
    EXPECT_EQ(GetWorkbenchRigs().tracks[0].Controller()->GetNode(), head);

    // With subtrees on, choosing the root of the second rig takes all its nodes; the 2 added below
    // are the further tracks of its centre of mass.
    User::Press(page, track_choice_page::SelectsSubtrees);
    User::Press(page, track_choice_page::Indents);
    ChooseNodes({other.GetNode(part::Horizontal, 0)});
    EXPECT_EQ(count(), nodes(other) + 2);
    EXPECT_EQ(Lines(page, track_choice_page::NodeList)[1].substr(0, 3), "  K");
    LeavePicture("hierarchy");

    // While following is off, the choice in the window and the selection in the scene leave each
    // other alone, in both directions. Turned on again, the window takes over at once what the
    // scene has selected, the head with its one track.
    User::Press(page, track_choice_page::FollowsScene);
    core->Select(head);
    EXPECT_EQ(count(), nodes(other) + 2);
    User::Press(page, track_choice_page::SelectNone);
    EXPECT_TRUE(head->Selected());
    User::Press(page, track_choice_page::FollowsScene);
    EXPECT_EQ(count(), 1u);
}

TEST_F(Workbench, FillsAndCollapsesExtraTracks) {
    KavMaster& rig = MakeMovingRig();
    INode* hand = rig.GetNode(part::RightArm, kHand);
    ChooseNodes({hand});
    const HWND page = OpenPage(PAGE_FILTER);
    // This mode puts a panel of its own in place of the Filter button, so the panel is looked for
    // after the choice.
    User::Select(page, filter_page::ModeList, {7});
    const HWND panel = User::Find(extra_track_panel::Dialog);
    EXPECT_FALSE(IsWindowVisible(GetDlgItem(page, filter_page::Filter)));
    Control* list = FindNodeExtraTrack(hand, ExtraTrack::Rotation);
    ASSERT_TRUE(list);
    const int before = list->NumSubs();
    // The steps for the dialog are laid down before the button is pressed, because the press is
    // what opens it. With again set, a class may be added although the node has one already;
    // without it such an add is refused. Button 1 is IDOK.
    const auto add = [&](bool again) {
        User::InDialog(add_extra_track_dialog::Dialog, [again](HWND dialog) {
            User::Select(dialog, add_extra_track_dialog::ClassList, {0});
            if (again) User::Press(dialog, add_extra_track_dialog::AddsAgain);
            HostTest::LeavePicture(dialog, "picker");
            User::Press(dialog, 1);
        });
        EXPECT_TRUE(User::Press(panel, extra_track_panel::AddRotation));
    };
    add(true);
    EXPECT_EQ(list->NumSubs(), before + 1);
    add(false);
    EXPECT_EQ(list->NumSubs(), before + 1) << "there is one of its class";
    // One Undo brings back the first count, so the refused add has left no step of its own.
    theHold.Undo();
    EXPECT_EQ(list->NumSubs(), before);

    // What the extra track adds becomes keys, over the range that the page names.
    add(true);
    for (const int t : {0, 30 * frame})
        rig.SetRotSubAnim(QFromAngAxis(0.4f, Point3(0, 0, 1)), t, hand, false);
    User::Press(page, InFrames);
    HostUser::TypeValue(page, FirstFrameSpinner, "5");
    HostUser::TypeValue(page, LastFrameSpinner, "20");
    EXPECT_TRUE(User::Press(panel, extra_track_panel::Collapse));
    // The two keys that were there lie outside the range, and frames 5 to 20, both counted, make
    // 16 more.
    EXPECT_EQ(HandOf(rig).NumKeys(), 2 + 16);
    // What the extra track added is now in the keys, so it stops counting; otherwise the turn
    // would be applied twice. The Undo below has to restore the keys and this switch together.
    EXPECT_FALSE(HandOf(rig).subAnims->GetRotSubAnimParam());
    theHold.Undo();
    EXPECT_EQ(HandOf(rig).NumKeys(), 2);
    const auto expectCounts = [&](bool on) {
        ProcessMessages();
        EXPECT_EQ(HandOf(rig).subAnims->GetRotSubAnimParam(), on);
        EXPECT_EQ(IsDlgButtonChecked(panel, extra_track_panel::RotationCounts) == BST_CHECKED, on);
    };
    expectCounts(true);
    User::Press(panel, extra_track_panel::RotationCounts);
    expectCounts(false);
    theHold.Undo();
    expectCounts(true);
    LeavePicture("extra");
}

TEST_F(Workbench, ChangesWhatCurvesShowByActions) {
    KavMaster& rig = MakeMovingRig();
    ActionTable* table = core->Actions()->Table(CURVE_ACTION_TABLE);
    ASSERT_TRUE(table);
    // The 8 switches, 8 curve kinds and 2 position spaces tried below add up to these 18.
    EXPECT_EQ(table->Count(), 18);
    EXPECT_FALSE(HostUser::RunAction(CURVE_ACTION_TABLE, curve_actions::AngularSpeed))
        << "no curve is worked on";
    HandOf(rig).SelectCurve(true);
    ChooseNodes({rig.GetNode(part::Horizontal, 0)});  // the window keeps up with all of it

    // Returns the check mark as it stands after the action has run, so that callers can compare it
    // with the state before.
    const auto run = [table](int id) {
        EXPECT_TRUE(HostUser::RunAction(CURVE_ACTION_TABLE, id)) << id;
        return table->IsChecked(id);
    };
    // Each of these is a switch: the first run turns its check mark over and the second puts it
    // back, which leaves the settings unchanged for what follows.
    for (const int mode :
         {curve_actions::ShowX, curve_actions::ShowY, curve_actions::ShowZ, curve_actions::BendRange,
          curve_actions::FollowWhileDragging, curve_actions::ExtraTracks, curve_actions::WithinHalfTurn,
          curve_actions::EditExtraTracks}) {
        const bool before = table->IsChecked(mode);
        EXPECT_NE(run(mode), before) << mode;
        EXPECT_EQ(run(mode), before) << mode;
    }
    // An action's place in this array is the curve kind that it sets, so the order must match the
    // kinds from 0 to 7.
    const int kinds[] = {curve_actions::Rotation,
                         curve_actions::AngularSpeed,
                         curve_actions::AngularAcceleration,
                         -25413,
                         curve_actions::Position,
                         curve_actions::Speed,
                         curve_actions::Acceleration,
                         curve_actions::Jerk};
    for (int kind = 0; kind < 8; ++kind) {
        EXPECT_TRUE(run(kinds[kind]));
        EXPECT_EQ(curveDisplay.curveKind, kind);
        // The kinds exclude one another, so choosing one has to clear the check mark of the one
        // before.
        EXPECT_EQ(std::ranges::count_if(kinds, [table](int id) { return table->IsChecked(id); }), 1);
        EXPECT_EQ(ShownParts(), IsPositionalCurveKind(kind) ? (Parts{part::Horizontal, part::Vertical})
                                                            : Parts{part::Turn});
    }
    EXPECT_TRUE(run(curve_actions::FromWorld));
    EXPECT_EQ(curveDisplay.positionSpace, SPACE_WORLD);
    EXPECT_TRUE(run(curve_actions::FromRigRoot));
    EXPECT_FALSE(table->IsChecked(curve_actions::FromWorld));
    EXPECT_FALSE(HostUser::RunAction(CURVE_ACTION_TABLE, 40123));
}

}  // namespace
}  // namespace kavel
