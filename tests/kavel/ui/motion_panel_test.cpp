// The motion panel, as an animator opens, reads and closes it.
#include "kavel/ui/motion_panel.h"

#include <functional>
#include <string>
#include <vector>

#include "kavel/copypaste/resources.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/resources.h"
#include "kavel/footsteps/resources.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/mocap/resources.h"
#include "kavel/plugin/class_descriptors.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/resources.h"
#include "kavel/ui/panel_refresh.h"
#include "kavel/ui/resources.h"
#include "platform/host/core/class_desc.h"
#include "platform/windows/dialog.h"
#include "platform/windows/runtime.h"
#include "tests/fixtures/panel_test.h"
#include "tests/kavel/files/whole_file.h"
#include "tests/kavel/mocap/recorded_person.h"

namespace kavel {
namespace {

using namespace main_page;

using Panel = PanelTest;

// Works the motion panel with clicks, buttons, dialogs and undo, and compares the pages it shows
// with the state of the rig. Input goes through Press, User and HostUser; Shown, Shows and
// IsToolbarChecked read the windows, while the record, the display settings and the active modes
// tell what reached the rig. Undo is checked against values or page lists that were stored before
// the change. Where footsteps are selected directly in the track, RefreshPanel has to run before
// the buttons of their page are used.
TEST_F(Panel, ServesTheRigOfTheSelection) {
    KavMaster &first = MakeMovingRig(), &second = MakeMovingRig();
    Open(first);
    const std::vector<MotionPage> pages = Shown();
    EXPECT_TRUE(Shows(PageMain) && Shows(PageCopyPaste) && Shows(PageLayers) && Shows(PageMotionCapture));
    // The handle is kept to tell pages that stay from pages that are closed and made again, which
    // would look the same in the list.
    const HWND main = Page(PageMain);

    HostUser::Click(second.GetNode(part::Spine, 1));
    EXPECT_EQ(Shown(), pages);
    EXPECT_EQ(Page(PageMain), main) << "the pages stay";
    EXPECT_TRUE(IsInPanel(second) && !IsInPanel(first));

    HostUser::Click(first.GetNode(part::Spine, 0), true);  // of two rigs
    EXPECT_EQ(Shown(), pages);
    HostUser::Click(nullptr);
    EXPECT_TRUE(Shown().empty());
    EXPECT_EQ(core->RollupWindow()->PageCount(), 0);
    // An empty list of pages does not show that the panel has let go of the host's interface, so
    // the pointer is looked at too.
    EXPECT_FALSE(GetMotionPanel().panelInterface);
}

TEST_F(Panel, HasThePagesOfTheModeAlsoAfterUndo) {
    KavMaster& rig = MakeWalkingRig();
    Open(rig);
    const std::vector<MotionPage> keyframing = Shown();
    Draw("body");
    // Pairs each mode with a page that has to appear in it. The page of the layers has to be gone
    // in all three.
    const struct {
        int button;
        MotionPage ownPage;
    } MODES[] = {{FigureMode, PageCOMTracks}, {MixerMode, PageMixerMode}, {FootstepMode, PageDynamics}};
    for (const auto& [button, ownPage] : MODES) {
        SCOPED_TRACE(button);
        ASSERT_TRUE(Press(button));
        EXPECT_TRUE(Shows(ownPage));
        EXPECT_FALSE(Shows(PageLayers));
        const std::vector<MotionPage> inMode = Shown();
        Draw("mode" + std::to_string(button));
        // Undo leaves the mode and redo enters it again, so the second press of the button finds
        // the mode on and ends it. The lists are compared with their order, so a page that returns
        // in another place is noticed.
        ASSERT_TRUE(Undo());
        EXPECT_EQ(Shown(), keyframing);
        ASSERT_TRUE(Redo());
        EXPECT_EQ(Shown(), inMode);
        ASSERT_TRUE(Press(button));
        EXPECT_EQ(Shown(), keyframing);
    }
}

TEST_F(Panel, GoesFromModeToModeInOneStep) {
    KavMaster& rig = MakeWalkingRig();
    Open(rig);
    const int own = rig.GetActiveModes();
    // The seven presses make six changes between modes, and these are all the ordered pairs of the
    // three: figure to mixer, mixer to motion flow, motion flow to figure, and the same three
    // backwards.
    constexpr int BUTTONS[] = {FigureMode,     MixerMode, MotionFlowMode, FigureMode,
                               MotionFlowMode, MixerMode, FigureMode};
    std::vector<int> modes = {own};
    for (int button : BUTTONS) {
        ASSERT_TRUE(Press(button));
        modes.push_back(rig.GetActiveModes());
    }
    // There are 8 entries, the modes at the start and one after each press. The index therefore
    // runs from 6 down to 0, with one undo for each press. Counting down inside the condition
    // keeps the unsigned index from being used below zero.
    for (size_t i = modes.size() - 1; i-- > 0;) {
        ASSERT_TRUE(Undo());
        EXPECT_EQ(rig.GetActiveModes(), modes[i]) << i;
    }
    // After seven undos the next step is the selection that came before the modes. A change of
    // mode that left two steps behind would show up here.
    EXPECT_EQ(std::string(theHold.UndoName()), "Select");
    for (size_t i = 1; i < modes.size(); ++i) {
        ASSERT_TRUE(Redo());
        EXPECT_EQ(rig.GetActiveModes(), modes[i]) << i;
    }
}

TEST_F(Panel, KeepsItsPagesWhileACaptureIsLoadedAndShaped) {
    KavMaster& rig = MakeRig();
    Open(rig);
    const std::vector<MotionPage> pages = Shown();
    const HWND page = OpenPage(PageMotionCapture);
    const std::string file = TemporaryFolder() + "/person.bvh";
    WriteAll(file, RecordedPerson().Bvh(10, 1 / 30.0));
    // The file and the answer to the dialog have to be arranged before the press that asks for
    // them.
    User::ChooseFile({file}, 2);
    User::InDialog(conversion_dialog::Dialog, [](HWND dialog) { User::Press(dialog, IDOK); });
    ASSERT_TRUE(User::Press(page, capture_page::LoadCapture));
    EXPECT_TRUE(rig.records.record->freeForm);
    EXPECT_EQ(Shown(), pages);
    EXPECT_EQ(Page(PageMotionCapture), page);

    // Reads the button and not the record, so that the checks below can ask for both to agree.
    const auto isShown = [page] {
        return IsToolbarChecked(page, capture_page::TalentToolbar, capture_page::TalentMode);
    };
    ASSERT_TRUE(User::Press(page, capture_page::TalentMode));
    EXPECT_TRUE(rig.records.record->talentFigMode && isShown());
    ASSERT_TRUE(Undo());
    // Joined with "or" under EXPECT_FALSE, the flag and the button both have to be off. The "and"
    // above asks for both to be on.
    EXPECT_FALSE(rig.records.record->talentFigMode || isShown());
    ASSERT_TRUE(Redo());
    EXPECT_TRUE(rig.records.record->talentFigMode && isShown());
    ASSERT_TRUE(User::Press(page, capture_page::TalentMode));
    EXPECT_FALSE(rig.records.record->talentFigMode);
    // Leaving the mode is a step of its own, so one undo brings the mode back. The redo below
    // leaves it once more before the pose is adjusted.
    ASSERT_TRUE(Undo()) << "the recording was converted anew";
    EXPECT_TRUE(rig.records.record->talentFigMode && isShown());
    ASSERT_TRUE(Redo());
    ASSERT_TRUE(User::Press(page, capture_page::AdjustPose));
    EXPECT_EQ(Shown(), pages);
    EXPECT_FALSE(IsToolbarChecked(PageMain, ModeToolbar, FigureMode));
    // These settings are reached without the rig and so do not go away with it. They are reset to
    // keep this load from influencing another test.
    GetMocapImport().SetDefaults();
}

TEST_F(Panel, OutlivesNoRig) {
    KavMaster& rig = MakeMovingRig();
    Open(rig);
    const std::string scene = core->Folder(Interface::FOLDER_TEMPORARY) + "/panel.tavo";
    ASSERT_TRUE(core->SaveScene(scene.c_str()));
    HostUser::PressDelete();
    EXPECT_TRUE(Shown().empty());
    ASSERT_TRUE(Undo());
    // The reference from before the deletion is used again, so undo has to bring back the same
    // object and not a new one like it.
    HostUser::Click(rig.GetNode(part::Spine, 0));
    EXPECT_TRUE(Page(PageMain) && IsInPanel(rig));
    // The scene is replaced while the panel still shows the rig, so the panel has to let go by
    // itself, without a click on nothing before.
    ASSERT_TRUE(core->OpenScene(scene.c_str()));
    EXPECT_TRUE(Shown().empty());
    core->ResetScene();
    EXPECT_TRUE(Shown().empty());
}

TEST_F(Panel, LeavesARigWhoseMakingIsUndone) {
    // Succeeds only if the rig was drawn and the panel then shows its main page, so both uses
    // below test creation and panel together.
    const auto draw = [] {
        const bool isDrawn = HostUser::Create(ClassDescriptor(PluginClass::Master), {{400, 400}, {400, 300}});
        HostUser::ShowTask(TASK_MOTION);
        return isDrawn && Shows(PageMain);
    };
    ASSERT_TRUE(draw());
    ASSERT_TRUE(Undo());
    EXPECT_TRUE(Shown().empty());
    ASSERT_TRUE(Redo());
    EXPECT_TRUE(Shows(PageMain));
    // From here the rig exists only in the step that redo could bring back. Drawing another rig
    // drops that step, and the panel must not hold on to what goes with it.
    ASSERT_TRUE(Undo());
    EXPECT_TRUE(draw()) << "the first one is gone for good now";
}

TEST_F(Panel, KeepsARigWhoseReferenceIsDeleted) {
    KavMaster &rig = MakeMovingRig(), &reference = MakeRig({}, {60, 0, 0});
    // Kept to show that deleting the reference takes no nodes from the rig that refers to it.
    INode* spine = rig.GetNode(part::Spine, 0);
    Open(rig);
    OpenPage(PageLayers);
    ASSERT_TRUE(Press(layers_page::PickReference, PageLayers));
    ASSERT_TRUE(HostUser::Click(reference.GetNode(part::Spine, 0)));
    ASSERT_EQ(rig.retarget.retargetMaster, &reference);
    core->SetTool(Interface::TOOL_MOVE);
    // This click selects a part of the reference rig, so the deletion below falls on that rig and
    // not on the one in the panel.
    ASSERT_TRUE(HostUser::Click(reference.GetNode(part::Head, 0)));
    HostUser::PressDelete();
    EXPECT_EQ(rig.GetNode(part::Spine, 0), spine);
    EXPECT_FALSE(rig.retarget.retargetMaster);
    // The link is part of what is undone: it has to lead to the same reference object as before,
    // not just to be set again.
    ASSERT_TRUE(Undo());
    EXPECT_EQ(rig.GetNode(part::Spine, 0), spine);
    EXPECT_EQ(rig.retarget.retargetMaster, &reference);
}

TEST_F(Panel, EndsAPickWithItsPage) {
    KavMaster &rig = MakeMovingRig(), &other = MakeRig({}, {60, 0, 0});
    const auto close = [] { HostUser::ShowTask(TASK_NONE); };
    const auto enterFigureMode = [] { Press(FigureMode); };
    // A pick can lose its page in two ways, by closing the panel or by entering a mode without
    // that page. The casts give the two lambdas one type, which a braced list needs.
    for (const std::function<void()>& leave :
         {std::function<void()>(close), std::function<void()>(enterFigureMode)}) {
        Open(rig);
        OpenPage(PageLayers);
        ASSERT_TRUE(Press(layers_page::PickReference, PageLayers));
        leave();
        // A pick that was still running would take this rig as the reference. The click has to be
        // a plain selection instead.
        ASSERT_TRUE(HostUser::Click(other.GetNode(part::Spine, 0)));
        EXPECT_FALSE(rig.retarget.retargetMaster);
        EXPECT_TRUE(other.GetNode(part::Spine, 0)->Selected());
    }
}

TEST_F(Panel, KeepsPagesOpenOrClosedAsTheUserLeftThem) {
    KavMaster& rig = MakeMovingRig();
    Open(rig);
    RollupPages* pages = core->RollupWindow();
    // Window and index are looked up at each call, because clicking on nothing removes the pages
    // and a handle or index from before would no longer fit.
    const auto isOpen = [&](MotionPage page) {
        return pages->IsRollupPanelOpen(pages->PageIndex(Page(page)));
    };
    EXPECT_FALSE(isOpen(PageLayers));
    OpenPage(PageLayers);
    // One page is opened and another closed, so the test fails both when all pages come back open
    // and when all come back closed.
    pages->SetPanelOpen(pages->PageIndex(Page(PageMain)), false);
    HostUser::Click(nullptr);
    HostUser::Click(rig.GetNode(part::Spine, 0));
    EXPECT_TRUE(isOpen(PageLayers));
    EXPECT_FALSE(isOpen(PageMain));
}

TEST_F(Panel, MainPageDoesWhatItsButtonsSay) {
    KavMaster& rig = MakeWalkingRig();
    Open(rig);
    // The mode is a bit that is looked for among the active ones, so other modes may be on at the
    // same time.
    const struct {
        int toolbar, button, mode;
    } BUTTONS[] = {{ModeToolbar, FigureMode, ModeFigure},
                   {ModeToolbar, MixerMode, ModeMixer},
                   {ModeToolbar, MotionFlowMode, ModeMotionFlow},
                   {CommandToolbar, MoveAllMode, ModeMoveAll},
                   {AidToolbar, InPlace, ModeInPlace},
                   {ModeToolbar, FootstepMode, ModeFootstep}};
    for (const auto& [toolbar, button, mode] : BUTTONS) {
        SCOPED_TRACE(button);
        ASSERT_TRUE(Press(button));
        EXPECT_TRUE(rig.GetActiveModes() & mode);
        EXPECT_TRUE(IsToolbarChecked(PageMain, toolbar, button));
        ASSERT_TRUE(Press(button));
        EXPECT_FALSE(rig.GetActiveModes() & mode);
        EXPECT_FALSE(IsToolbarChecked(PageMain, toolbar, button));
    }
    EXPECT_FALSE(Press(RubberBand)) << "only figures are shaped with a rubber band";
    EXPECT_FALSE(Press(BufferMode)) << "the footstep buffer is empty";

    // Choosing from the flyoff while the mode is off changes only what the button stands for. The
    // mode starts with the press after it.
    ASSERT_TRUE(HostUser::PickFlyoff(Page(PageMain), InPlace, 2));
    EXPECT_FALSE(rig.GetActiveModes() & ModeInPlaceY);
    ASSERT_TRUE(Press(InPlace));
    EXPECT_TRUE(rig.GetActiveModes() & ModeInPlaceY);
    ASSERT_TRUE(Undo());
    EXPECT_FALSE(rig.GetActiveModes() & ModeInPlaceY);

    // A pose without a key outlives the choice, also when somebody has seen the rig at another time.
    INode* const foot = rig.GetNode(part::RightLeg, 2);
    const int now = core->GetTime();
    // The parts 0.6 and 0.8 give a rotation of unit length, 0.36 + 0.64 = 1, so nothing has to
    // normalise it.
    rig.SetKavelRotation(Quat(0, 0, 0.6f, 0.8f), now, foot, 0);
    const Point3 toe = foot->WorldMatrix(now).Row(0);
    ProcessMessages();
    // The result is dropped on purpose: evaluating the foot one frame later is what could make the
    // rig forget its pose without a key.
    foot->WorldMatrix(now + GetTicksPerFrame());
    ASSERT_TRUE(HostUser::PickFlyoff(Page(PageMain), InPlace, 1));
    EXPECT_LT(Length(foot->WorldMatrix(now).Row(0) - toe), 1e-3f);

    // Copied into a string, because the name is replaced below and has to be compared after the
    // undo.
    const std::string name = rig.GetRootName();
    ASSERT_TRUE(HostUser::Return(Page(PageMain), NameField, "Ann"));
    EXPECT_STREQ(rig.GetRootName(), "Ann");
    // Position 0 means that the name of the node begins with the new name of the rig.
    EXPECT_EQ(std::string(rig.GetNode(part::Spine, 0)->Name()).find("Ann"), 0u);
    ASSERT_TRUE(Undo());
    EXPECT_EQ(rig.GetRootName(), name);
    EXPECT_NE(std::string(rig.GetNode(part::Spine, 0)->Name()).find(name), std::string::npos);

    User::InDialog(to_free_form_dialog::Dialog, [](HWND dialog) { User::Press(dialog, 1); });
    ASSERT_TRUE(Press(Convert));
    EXPECT_TRUE(rig.records.record->freeForm);
    ASSERT_TRUE(Undo());
    EXPECT_FALSE(rig.records.record->freeForm);
}

TEST_F(Panel, DisplayButtonsShowPartsOfTheRig) {
    KavMaster& rig = MakeWalkingRig();
    Open(rig);
    const HWND page = Page(PageMain);
    ASSERT_TRUE(HostUser::PickFlyoff(page, Body, 1));
    EXPECT_EQ(rig.display.boneDisplay, 2);
    EXPECT_EQ(User::Tooltip(page, Body), "Bones");
    // Puts a turn on the undo stack before the footsteps are hidden. The undo below takes back
    // this turn and has to leave the display as it was chosen.
    ASSERT_TRUE(HostUser::Drag(Interface::TOOL_ROTATE, {Point3(0, 0.1f, 0)}));
    ASSERT_TRUE(HostUser::PickFlyoff(page, Footsteps, 2));
    EXPECT_TRUE(rig.GetNode(part::Footprints, 0)->Hidden());
    ASSERT_TRUE(Undo());
    EXPECT_FALSE(rig.display.showFootsteps) << "what is shown is no part of the turn";
    ASSERT_TRUE(HostUser::PickFlyoff(page, Footsteps, 1));
    EXPECT_TRUE(rig.display.showFootsteps && rig.display.showFootstepNumbers);
    for (int button : {LegStates, Trajectories}) {
        // All display settings are compared as one value, so a button that changes a second
        // setting and leaves it so is noticed too.
        const int before = rig.GetDisplaySettings();
        ASSERT_TRUE(Press(button));
        EXPECT_TRUE(IsToolbarChecked(PageMain, DisplayToolbar, button));
        ASSERT_TRUE(Press(button));
        EXPECT_EQ(rig.GetDisplaySettings(), before);
    }
    KavMaster& withoutFootsteps = MakeMovingRig();
    Open(withoutFootsteps);
    // The page is still the window from the first rig, which works because pages stay when the
    // panel goes to another rig.
    EXPECT_FALSE(HostUser::PickFlyoff(page, Footsteps, 2));
    EXPECT_TRUE(withoutFootsteps.display.showFootsteps) << "a motion that is loaded may bring some";
}

TEST_F(Panel, DisplayPreferencesAreTakenBackOnCancel) {
    KavMaster &rig = MakeWalkingRig(), &other = MakeMovingRig();
    Open(rig);
    const unsigned standard = rig.display.footstepColors[0];
    // Cancel, button 2, comes first, since it has to find the display as it was made. Button 1
    // then keeps the same changes.
    for (const int button : {2, 1}) {
        User::InDialog(display_preferences::Dialog, [button](HWND dialog) {
            User::AnswerBox(6);
            EXPECT_TRUE(User::Press(dialog, display_preferences::RandomColours));
            EXPECT_TRUE(User::Press(dialog, display_preferences::HideSteps));
            // Stopping the playback concerns the other rig, while colours and steps belong to the
            // one in the panel. Cancel therefore has to take back changes in both.
            EXPECT_TRUE(User::Select(dialog, display_preferences::PlayedRigs, {1}));
            EXPECT_TRUE(User::Press(dialog, display_preferences::StopPlaying));
            LeavePicture(dialog, "preferences");
            User::Press(dialog, button);
        });
        ASSERT_TRUE(Press(Preferences));
        // Comparing each result with this flag lets the same lines expect the changes after button
        // 1 and their absence after button 2.
        const bool isKept = button == 1;
        EXPECT_EQ(rig.display.footstepColors[0] != standard, isKept);
        EXPECT_EQ(rig.display.showFootsteps == 0, isKept);
        EXPECT_EQ(rig.GetNode(part::Footprints, 0)->Hidden(), isKept);
        EXPECT_EQ(other.display.playbackIncluded == 0, isKept);
    }
}

TEST_F(Panel, FootstepPagesEditWhatIsSelected) {
    KavMaster& rig = MakeWalkingRig(6);
    Open(rig);
    ASSERT_TRUE(Press(FootstepMode));
    const HWND creation = Page(PageFootstepCreation), operations = Page(PageFootstepOperations);
    ASSERT_TRUE(creation && operations);
    ASSERT_TRUE(User::Press(creation, new_footsteps_page::Run));
    EXPECT_EQ(rig.GetFSGaitMode(), 2);
    ASSERT_TRUE(HostUser::TypeValue(creation, new_footsteps_page::GroundSpinner, "7"));
    // The spinner counts frames and the rig keeps ticks: 7 frames are 7 * 160 = 1120 ticks.
    EXPECT_EQ(rig.GetFSGroundDuration(), 7 * 160);

    FootprintTrack& track = rig.records.record->footsteps;
    const int before = track.count;
    EXPECT_FALSE(User::Press(operations, footsteps_page::DeleteFootsteps)) << "nothing is selected";
    EXPECT_FALSE(HostUser::Spin(operations, footsteps_page::BendSpinner, {10}));
    // A step is wholly selected when both its start and its end are. The bits are set behind the
    // panel's back, so it has to be refreshed before its controls accept work.
    for (int step : {2, 3, 4}) track.startSelected.Set(step), track.endSelected.Set(step);
    RefreshPanel();
    // Puts the three coordinates of each footstep into one flat list, so that two states can be
    // compared with a single operator.
    const auto placesNow = [&track] {
        std::vector<float> values;
        for (const Point& place : track.positions) values.insert(values.end(), &place[0], &place[0] + 3);
        return values;
    };
    const std::vector<float> places = placesNow();
    // The spinner passes 10 on its way to 40, yet one undo has to bring back the first places: a
    // drag is one step.
    ASSERT_TRUE(HostUser::Spin(operations, footsteps_page::BendSpinner, {10, 40}));
    EXPECT_NE(placesNow(), places);
    ASSERT_TRUE(Undo());
    EXPECT_EQ(placesNow(), places);
    // A drag that is given up has to restore the places by itself, without an undo.
    ASSERT_TRUE(HostUser::Spin(operations, footsteps_page::ScaleSpinner, {2}, false));
    EXPECT_EQ(placesNow(), places);
    ASSERT_TRUE(HostUser::TypeValue(operations, footsteps_page::ScaleSpinner, "2"));
    EXPECT_NE(placesNow(), places);
    ASSERT_TRUE(Undo());

    // The selection is set anew, so the copying and deleting below do not depend on what the edits
    // and undos left selected.
    for (int step : {2, 3, 4}) track.startSelected.Set(step), track.endSelected.Set(step);
    RefreshPanel();
    ASSERT_TRUE(User::Press(operations, footsteps_page::CopyFootsteps));
    ASSERT_TRUE(User::Press(operations, footsteps_page::DeleteFootsteps));
    EXPECT_EQ(track.count, before - 3);
    ASSERT_TRUE(Undo());
    EXPECT_EQ(track.count, before);
}

TEST_F(Panel, GivesTheDeleteKeyBackAfterTheFootstepsOfTwoRigs) {
    KavMaster &rig = MakeWalkingRig(), &other = MakeWalkingRig();
    INode* box = AddBox("Box", {300, 0, 0});
    Open(rig);
    for (KavMaster* edited : {&rig, &other}) edited->EnterMode(ModeFootstep, 1);
    // Entering the mode for the second rig has to end it for the first, so leaving it once below
    // is enough.
    EXPECT_FALSE(rig.GetActiveModes() & ModeFootstep);
    other.ExitMode(ModeFootstep, 1);
    core->Select(box);
    HostUser::PressDelete();
    // If the footsteps still claimed the delete key, the box would survive.
    EXPECT_FALSE(core->FindNode("Box"));
}

TEST_F(Panel, DynamicsPageChangesOneStepAtATime) {
    KavMaster& rig = MakeWalkingRig();
    Open(rig);
    const HWND page = OpenPage(PageDynamics);
    const float before = rig.GetGravAccel();
    ASSERT_TRUE(HostUser::Spin(page, dynamics_page::GravitySpinner, {100, 200, 450}));
    const float spun = rig.GetGravAccel();
    EXPECT_NE(spun, before);
    // This drag is given up, so it must leave no step behind. The undos below rely on that.
    ASSERT_TRUE(HostUser::Spin(page, dynamics_page::GravitySpinner, {100}, false));
    EXPECT_EQ(rig.GetGravAccel(), spun);
    ASSERT_TRUE(HostUser::TypeValue(page, dynamics_page::GravitySpinner, "900"));
    EXPECT_FLOAT_EQ(rig.records.record->gravity, 1);
    // The first undo takes back the typed 900, the second the whole drag over 100, 200 and 450.
    // The gravity from before the drag is back after these two.
    ASSERT_TRUE(Undo());
    EXPECT_EQ(rig.GetGravAccel(), spun);
    ASSERT_TRUE(Undo());
    EXPECT_EQ(rig.GetGravAccel(), before);

    ASSERT_TRUE(User::Press(page, dynamics_page::RightLeg));
    EXPECT_TRUE(rig.GetAdaptLock(4)) << "the right leg";
    ASSERT_TRUE(User::Press(page, dynamics_page::RightLeg));
    ASSERT_TRUE(User::Press(page, dynamics_page::HeightsFromKeys));
    EXPECT_EQ(rig.GetDynamicsType(), 1);
    ASSERT_TRUE(User::Press(page, dynamics_page::BodiesFall));
    EXPECT_EQ(rig.GetDynamicsType(), 0);
    ASSERT_TRUE(Press(FigureMode));
    EXPECT_FALSE(Shows(PageDynamics));
}

}  // namespace
}  // namespace kavel
