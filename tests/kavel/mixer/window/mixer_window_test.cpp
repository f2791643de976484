// The mixer's window shows what is mixed, and lets the user weight, fold and order it.
#include <cmath>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/hostmixer/tavo_mixer_manager.h"
#include "kavel/mixer/commands/mixer_commands.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/mixer_options.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/window/displayed_rigs.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/mixer/window/mixer_window.h"
#include "kavel/mixer/window/picking.h"
#include "kavel/mixer/window/right_pane.h"
#include "kavel/mixer/window/time_view.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "platform/host/edit/hold.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/drawing.h"
#include "platform/windows/user.h"
#include "platform/windows/window.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

// The colour of a selected clip's edge.
constexpr COLORREF kHighlight = RGB(240, 240, 240);

// Opens the mixer's window and reads back what it shows, from the layout's rectangles or from the
// pixels of the track pane.
class MixerWindow : public RigTest {
  protected:
    void SetUp() override {
        RigTest::SetUp();
        OpenWindow(editor, GetCOREInterface()->MainWindow(), nullptr);
    }
    // Its clips alternate between a transition track below and a layer track above.
    Mixer& ShowRig(int clips) {
        // The motion is written on the first call and used again for each further rig of the test.
        if (motion.empty()) {
            motion = testing::TempDir() + testing::UnitTest::GetInstance()->current_test_info()->name() +
                     "window_walk.kav";
            EXPECT_TRUE(MakeWalkingRig(6).SaveKavFile(motion.c_str(), false, false, nullptr, nullptr));
        }
        KavMaster& rig = MakeRig();
        ShowKavelInMixer(editor, rig);
        Mixer& mixer = *rig.sources.mixer;
        mixer.InsertTrackgroup(0);
        mixer.trackgroups[0]->tracks[0]->SetTrackType(kTransitionTrack);
        // Clip 0 goes to the transition track, clip 1 to the layer track and so on: ShowRig(1)
        // leaves the layer track empty, and ShowRig(4) gives two to each.
        for (int i = 0; i < clips; ++i)
            EXPECT_TRUE(mixer.trackgroups[i % 2]->tracks[0]->AppendClip(motion.c_str(), 1, 800));
        FitViewToRange(editor);
        ProcessMessages();
        return mixer;
    }
    // Waiting messages are handled first, so that the pane is painted before it is read. Pixels
    // lie row by row, and a place outside the picture throws.
    COLORREF PixelAt(int x, int y) {
        ProcessMessages();
        const ::Picture& picture = *WindowPicture(editor.windows.trackPane);
        return picture.pixels.at(std::size_t(y) * picture.width + x);
    }
    // Each button's release message is the number after its press, so message + 1 works for the
    // left and the right button.
    void ClickName(POINT at, int message = WM_LBUTTONDOWN) {
        User::Mouse(editor.windows.leftPane, message, at.x, at.y);
        User::Mouse(editor.windows.leftPane, message + 1, at.x, at.y);
    }
    static POINT MiddleOf(const RECT& area) {
        return {(area.left + area.right) / 2, (area.top + area.bottom) / 2};
    }

    MixerMain& editor = GetMixerMain();
    std::string motion;
};

TEST_F(MixerWindow, RowsLieBelowEachOther) {
    Mixer& first = ShowRig(0);
    Mixer& second = ShowRig(0);
    // Trackgroups count from below: index 1 lies above index 0.
    const MXtrackgroup &upper = *first.trackgroups[1], &lower = *first.trackgroups[0];
    EXPECT_EQ(upper.tracks[0]->rowRect.top, 34);
    EXPECT_EQ(upper.tracks[0]->rowRect.bottom, 59);
    EXPECT_EQ(upper.heights.separatorY, 68);
    const MXtrack& transitions = *lower.tracks[0];
    EXPECT_EQ(transitions.rowB.rect.top, transitions.rowRect.top);
    // The row of transitions lies between the rows of clips and is as high as a plain track, 25
    // pixels.
    EXPECT_EQ(transitions.rowA.rect.top - transitions.rowB.rect.bottom, 25);
    EXPECT_EQ(first.heights.balanceRowTop, lower.heights.separatorY);
    EXPECT_EQ(second.nameRect.top, first.heights.balanceRowTop + 27);

    // A folded mixer is its header.
    ClickName(MiddleOf(first.expandRect));
    EXPECT_TRUE(first.minimized);
    EXPECT_EQ(second.nameRect.top, 19);
    ClickName(MiddleOf(first.expandRect));
    mixerOptions.showTgRangebars = 0;
    ShowOptions(editor);
    // Without range bars each trackgroup starts 13 pixels higher, at 21 instead of 34.
    EXPECT_EQ(upper.tracks[0]->rowRect.top, 21);
    EXPECT_EQ(upper.tracks[0]->muteRect.top, 32);
}

TEST_F(MixerWindow, AMixdownOfAnotherFigureLeavesNoRow) {
    Mixer& mixer = ShowRig(1);
    const Mixer& below = ShowRig(0);
    const int top = below.nameRect.top;
    // The mixdown adds a row to the upper mixer, which pushes the lower one down.
    ASSERT_TRUE(mixer.Mixdown(1, 0, 6, 0, 2.9f));
    EXPECT_GT(below.nameRect.top, top);
    EnterFigureMode(*mixer.master);
    // A mixdown fits only the figure that it was made for, so the new height takes it away
    // together with its row.
    mixer.master->SetHeight(mixer.master->GetHeight() * 1.3f, 1);
    ExitFigureMode(*mixer.master, false);
    EXPECT_EQ(below.nameRect.top, top);
    // Undoing the change of figure makes the mixdown fit again, and its row returns.
    theHold.Undo();
    EXPECT_GT(below.nameRect.top, top);
}

TEST_F(MixerWindow, ClipsLieAtTheirTimesAtEveryZoom) {
    Mixer& mixer = ShowRig(4);
    const MXtrack& layer = *mixer.trackgroups[1]->tracks[0];
    const MXclip& clip = *layer.rowA[0];
    const int y = layer.rowRect.bottom - 3;
    // Each wheel turn adds to the one before: 0, then -600, then 600 in total.
    for (int zoom : {0, -600, 1200}) {
        ZoomByWheel(editor, zoom);
        const int end = TimeToScreenX(clip.globend);
        ASSERT_GT(end, 10);
        // Three pixels to either side of the end, so that the edge line itself isn't met.
        EXPECT_EQ(PixelAt(end - 3, y), COLORREF(mixer.colour)) << zoom;
        EXPECT_NE(PixelAt(end + 3, y), COLORREF(mixer.colour)) << zoom;
        // A pixel covers several ticks, so the way back can miss by up to one pixel's worth.
        EXPECT_NEAR(ScreenXToTime(end), clip.globend, 1 / editor.view.pixelsPerTick);
    }
    layer.rowA[0]->selected = 1;
    // The flag was set directly, so the pane has to be told to paint again.
    InvalidateTrackPane(editor);
    EXPECT_EQ(PixelAt(TimeToScreenX(clip.globend), y), kHighlight);
}

TEST_F(MixerWindow, TimeLineLeavesNoTrace) {
    ShowRig(2);
    ProcessMessages();
    const std::vector<COLORREF> before = WindowPicture(editor.windows.trackPane)->pixels;
    // No messages are handled in between, so the line has to be drawn and removed at once by each
    // change of time.
    for (int frame : {10, 37, 0}) GetCOREInterface()->SetTime(frame * 160);
    EXPECT_EQ(WindowPicture(editor.windows.trackPane)->pixels, before);
    // Painting the whole pane anew must give the same picture as the quick drawing did.
    InvalidateTrackPane(editor);
    ProcessMessages();
    EXPECT_EQ(WindowPicture(editor.windows.trackPane)->pixels, before);
}

TEST_F(MixerWindow, ShowsWhatTheSceneHas) {
    const Mixer& first = ShowRig(2);
    ShowRig(2);
    ASSERT_EQ(editor.NumMixers(), 2);
    theHold.Begin();
    GetCOREInterface()->Root();
    // Deleting this one node removes the whole rig from the scene.
    first.master->GetNode(part::Horizontal, 0)->DeleteTarget();
    theHold.Accept("Delete");
    // The window catches up with the scene when it handles its messages.
    ProcessMessages();
    EXPECT_EQ(editor.NumMixers(), 1);
    theHold.Undo();
    ProcessMessages();
    EXPECT_EQ(editor.NumMixers(), 2);
    theHold.Redo();
    theHold.ClearUndo();  // the rig is freed
    ProcessMessages();
    EXPECT_EQ(editor.NumMixers(), 1);
    GetCOREInterface()->ResetScene();
    ProcessMessages();
    EXPECT_EQ(editor.NumMixers(), 0);
}

TEST_F(MixerWindow, AddsAndRemovesRigsInOneStepEach) {
    KavMaster &first = MakeRig(), &second = MakeRig();
    // Forgets the steps that made the rigs, so that the undos below meet only what the window did.
    theHold.ClearUndo();
    ShowKavelInMixer(editor, first);
    theHold.Undo();
    EXPECT_TRUE(editor.displayedKavs.empty());
    // The answer is prepared beforehand, because AddKavelsDialog returns only once the dialog is
    // closed.
    User::InDialog(add_rigs_dialog::Dialog, [](HWND dialog) {
        User::Select(dialog, add_rigs_dialog::RigList, {0, 1});
        User::Press(dialog, IDOK);
    });
    AddKavelsDialog(editor);
    const std::vector<KavMaster*> both = {&first, &second};
    EXPECT_EQ(editor.displayedKavs, both);
    theHold.Begin();
    first.sources.mixer->selected = 1;
    RemoveSelectedMixers(editor);
    theHold.Accept("Remove");
    EXPECT_EQ(editor.displayedKavs, std::vector{&second});
    // Goes back over removing and adding and forward again, twice, as a second round shows whether
    // the first left the steps intact.
    for (int round = 0; round < 2; ++round) {
        theHold.Undo();
        EXPECT_EQ(editor.displayedKavs, both);
        theHold.Undo();
        EXPECT_TRUE(editor.displayedKavs.empty());
        theHold.Redo();
        EXPECT_EQ(editor.displayedKavs, both);
        EXPECT_EQ(second.sources.mixer->NumTrackgroups(), 1);
        theHold.Redo();
        EXPECT_EQ(editor.displayedKavs, std::vector{&second});
    }
}

TEST_F(MixerWindow, UndoneEditsAreDoneAgainForARigThatItNoLongerShows) {
    Mixer& mixer = ShowRig(0);
    mixer.selected = 1;
    ASSERT_TRUE(HandleCommand(editor, mixer_menu::NewTrackgroup));
    RemoveKavelFromDisplay(editor, *mixer.master);
    theHold.Undo();
    // Hiding the rig made no step of its own, so this undo reaches the new trackgroup.
    EXPECT_EQ(mixer.NumTrackgroups(), 2);
    theHold.Redo();
    EXPECT_EQ(mixer.NumTrackgroups(), 3);
}

TEST_F(MixerWindow, ForgetsARigWhoseCreationIsUndone) {
    theHold.Begin();
    KavMaster& rig = MakeRig();
    theHold.Accept("Create");
    ShowKavelInMixer(editor, rig);
    // Undoes until nothing is left, and so also the creation of the rig that the window shows.
    while (theHold.Undo()) {
    }
    EXPECT_EQ(editor.NumMixers(), 0);
}

TEST_F(MixerWindow, ShowsAMixdownAgainWhenItsSceneIsOpened) {
    Mixer& mixer = ShowRig(2);
    // Without the options dialog the command computes at once.
    mixdownOptions.showMixdownOpts = 0;
    ClickName(MiddleOf(mixer.nameRect));
    LeavePicture(editor.windows.window, "mixer");
    ASSERT_TRUE(User::Press(editor.windows.window, mixer_menu::ComputeMixdown));
    // Copied, since the mixer goes away when the scene is opened.
    const Interval range = mixer.mixdownRange;
    const std::string scene = testing::TempDir() + "shown_mixdown.scene";
    ASSERT_TRUE(core->SaveScene(scene.c_str()));
    ASSERT_TRUE(core->OpenScene(scene.c_str()));
    ASSERT_EQ(editor.NumMixers(), 1);
    EXPECT_TRUE(editor.GetMixer(0)->mixdownValid);
    EXPECT_EQ(editor.GetMixer(0)->mixdownRange.End(), range.End());
}

TEST_F(MixerWindow, MakesTheMixdownsOfThoseThatHaveClips) {
    mixdownOptions.showMixdownOpts = 0;
    Mixer &empty = ShowRig(0), &mixer = ShowRig(1);  // a clip alone on a transition track
    empty.selected = mixer.selected = 1;
    // The selection was set directly, so the window is brought up to date before the button is
    // pressed.
    ShowChangedMixes(editor);
    ASSERT_TRUE(User::Press(editor.windows.window, mixer_menu::ComputeMixdown));
    EXPECT_TRUE(mixer.mixdownValid);
    EXPECT_FALSE(empty.mixdownValid);
}

TEST_F(MixerWindow, BoxesMuteAndSoloInOneStep) {
    Mixer& mixer = ShowRig(0);
    MXtrack &upper = *mixer.trackgroups[1]->tracks[0], &lower = *mixer.trackgroups[0]->tracks[0];
    ClickName(MiddleOf(upper.muteRect));
    EXPECT_TRUE(upper.mute);
    ClickName(MiddleOf(upper.soloRect));
    // The right button solos this track alone: it ends the other one's solo, which one undo then
    // restores.
    ClickName(MiddleOf(lower.soloRect), WM_RBUTTONDOWN);
    EXPECT_FALSE(upper.mute);
    EXPECT_FALSE(upper.solo);
    EXPECT_TRUE(lower.solo);
    EXPECT_FALSE(theHold.Holding());
    theHold.Undo();
    EXPECT_TRUE(upper.solo);
    EXPECT_FALSE(lower.solo);

    ClickName(MiddleOf(mixer.nameRect));
    const unsigned steps = theHold.StepsMade();
    ClickName(MiddleOf(mixer.balanceBoxRect));
    EXPECT_TRUE(mixer.balanceMute);
    // A click on a box inside a selected row must not change the selection, so there is just the
    // step for the box.
    EXPECT_TRUE(mixer.selected);
    EXPECT_EQ(theHold.StepsMade(), steps + 1);
}

TEST_F(MixerWindow, SpinnersWeightTheClipBelowTheTimeOrTheSelectedKeys) {
    Mixer& mixer = ShowRig(4);
    const MXtrack& track = *mixer.trackgroups[1]->tracks[0];
    const MXclip& clip = *track.rowA[0];
    GetCOREInterface()->SetTime(20 * 160);
    ISpinnerControl& spinner = *track.controls->spinner;
    EXPECT_EQ(spinner.FloatValue(), 1);
    // Offsets from where the drag began, not from each other: 1 - 0.5 leaves 0.5.
    const double steps[] = {-0.25, -0.5};
    spinner.Drag(steps, 2, true);
    EXPECT_FLOAT_EQ(clip.weightCurve.GetWeightAtTime(20 * 160), 0.5f);
    // The same drag, given up at the end, leaves the weight at 0.5.
    spinner.Drag(steps, 2, false);
    EXPECT_FLOAT_EQ(clip.weightCurve.GetWeightAtTime(20 * 160), 0.5f);
    GetCOREInterface()->SetTime(clip.globend + 160);
    EXPECT_FALSE(spinner.IsEnabled());  // between two clips
    theHold.Undo();
    EXPECT_EQ(clip.weightCurve.GetWeightAtTime(20 * 160), 1);

    // Keys that differ go up and down together, also when the mouse goes too far and comes back.
    std::vector<WeightKey>& keys = track.rowA[0]->weightCurve.keys;
    keys[0] = {.weight = 0.25f, .time = keys[0].time, .selected = 1};
    keys[1] = {.weight = 0.75f, .time = keys[1].time, .selected = 1};
    mixer.trackgroups[1]->tracks[0]->weightMode = 1;
    // The keys were changed directly, and the spinner has to learn that it now stands for the
    // selected ones.
    UpdateAtTime(editor);
    // At 0.75 the upper key would reach 1.5 and is held at 1. Back at 0.125, both must again be
    // 0.5 apart: 0.25 + 0.125 and 0.75 + 0.125.
    const double tooFar[] = {0.75, 0.125};
    spinner.Drag(tooFar, 2, true);
    EXPECT_FLOAT_EQ(keys[0].weight, 0.375f);
    EXPECT_FLOAT_EQ(keys[1].weight, 0.875f);
}

TEST_F(MixerWindow, RowsAreDraggedByTheirNames) {
    ShowRig(1).master->SetRootName("A", false);
    ShowRig(1).master->SetRootName("B", false);
    for (const char* name : {"c", "d", "e"}) {
        INodeTab nodes = Nodes({AddBox(name, Point3(0, 0, 0))});
        ASSERT_TRUE(TheTavoMixerManager.AddTavoMixer(nodes, name));
    }
    EXPECT_NE(editor.GetMixer(2)->colour, editor.GetMixer(3)->colour);
    const auto order = [&] {
        std::string names;
        editor.ForEachMixer([&](BaseMixer& mixer) { names += mixer.GetName(); });
        return names;
    };
    ASSERT_EQ(order(), "ABcde");
    // Messages are handled first, because the names have moved since the last drag.
    const auto drag = [&](int mixer, POINT to) {
        ProcessMessages();
        const POINT from = MiddleOf(editor.GetMixer(mixer)->nameRect);
        User::Mouse(editor.windows.leftPane, WM_LBUTTONDOWN, from.x, from.y);
        User::Mouse(editor.windows.leftPane, WM_MOUSEMOVE, to.x, to.y);
        User::Mouse(editor.windows.leftPane, WM_LBUTTONUP, to.x, to.y);
    };
    const auto above = [&](int mixer) { return POINT{20, editor.GetMixer(mixer)->nameRect.top}; };
    // An empty trackgroup of objects drives the whole rig that it is dragged to.
    const MXtrackgroup& group = *editor.GetMixer(2)->trackgroups[0];
    // One pixel below the rig's name, and so among its trackgroups.
    const POINT name = MiddleOf(group.nameRect), onRig = {name.x, editor.GetMixer(0)->nameRect.bottom + 1};
    User::Mouse(editor.windows.leftPane, WM_LBUTTONDOWN, name.x, name.y);
    User::Mouse(editor.windows.leftPane, WM_MOUSEMOVE, onRig.x, onRig.y);
    User::Mouse(editor.windows.leftPane, WM_LBUTTONUP, onRig.x, onRig.y);
    EXPECT_EQ(editor.GetMixer(0)->NumTrackgroups(), 3);
    // The head stands for the rest of the rig.
    EXPECT_TRUE(group.filter.Get(part::Head));
    theHold.Undo();

    drag(1, above(0));
    EXPECT_EQ(order(), "BAcde");
    // Index 2 is "c". It is dropped at the top of "e" and so lands behind "d".
    drag(2, above(4));  // between the other two
    EXPECT_EQ(order(), "BAdce");
    theHold.Undo();
    EXPECT_EQ(order(), "BAcde");
    drag(4, above(0));  // they stay behind the rigs
    EXPECT_EQ(order(), "BAecd");

    // Deleted from the window, they go from the scene, and come back.
    for (const auto& [mixer, left] : {std::pair(3, "BAed"), std::pair(0, "Aecd")}) {
        // In the window after the last drag, index 3 is "c" and index 0 is the rig "B".
        const unsigned steps = theHold.StepsMade();
        ClickName(MiddleOf(editor.GetMixer(mixer)->nameRect));
        ASSERT_TRUE(User::Press(editor.windows.window, mixer_menu::RemoveFromEditor));
        EXPECT_EQ(order(), left);
        theHold.Undo();
        ProcessMessages();
        EXPECT_EQ(order(), "BAecd");
        // One step for the click that selects and one for the removal; undoing doesn't lower the
        // count.
        EXPECT_EQ(theHold.StepsMade(), steps + 2);
    }
}

}  // namespace
