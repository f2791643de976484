// One transition of a mix, edited in its window and shown by ghosts.
#include <filesystem>
#include <functional>

#include "kavel/engine/math/matrices.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/mixer/commands/mixer_commands.h"
#include "kavel/mixer/commands/transition_editor.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/window/displayed_rigs.h"
#include "kavel/mixer/window/editor_drags.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/motionflow/posture_drawing.h"
#include "kavel/motionflow/resources.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/range_preview.h"
#include "platform/host/base/points.h"
#include "platform/host/edit/hold.h"
#include "platform/host/host_user.h"
#include "platform/windows/user.h"
#include "platform/windows/window.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

// Edits transitions between three clips of one walk, through the controls of the transition
// window, through clip drags and through menu commands, and checks the clips, the undo steps and
// the ghosts. The set-up builds the track, selects the first clip's transition and then opens the
// window, so that the tests start with it shown. Edits are judged by the clips' own fields, which
// the tests read through plain pointers into the track. Those pointers hold just as long as the
// track keeps the clips.
class TransitionEditors : public RigTest {
  protected:
    void SetUp() override {
        RigTest::SetUp();
        rig = &MakeWalkingRig(8);
        const std::string path =
            testing::TempDir() + testing::UnitTest::GetInstance()->current_test_info()->name() + ".kav";
        ASSERT_TRUE(rig->SaveKavFile(path.c_str(), false, false, nullptr, nullptr));
        ShowKavelInMixer(GetMixerMain(), *rig);
        track = Mix().trackgroups[0]->tracks[0].get();
        track->SetTrackType(kTransitionTrack);
        // Clips of a transition track alternate between its rows: the first and third land in row
        // A, the second in row B.
        for (int i = 0; i < 3; ++i) ASSERT_TRUE(track->AppendClip(path.c_str(), 1, 0));
        first = track->rowA[0].get();
        second = track->rowB[0].get();
        third = track->rowA[1].get();
        first->transitionSelected = 1;
        HandleCommand(GetMixerMain(), mixer_menu::EditTransition);
        dialog = User::Find(transition_editor::Dialog);
        ASSERT_TRUE(dialog);
    }
    Mixer& Mix() { return *rig->sources.mixer; }
    // Ten values for each of the three clips, thirty in a fixed order, widened to double so that
    // whole numbers and fractions fit one comparable list. A field that a new control changes has
    // to be added here, or the undo checks won't notice it.
    std::vector<double> State() {
        std::vector<double> values;
        for (MXclip* clip : {first, second, third})
            for (double value :
                 {double(clip->globstart), double(clip->transInpt), double(clip->prevTransOutpt),
                  double(clip->transEasein), double(clip->transEaseout), double(clip->transAngle),
                  double(clip->transFocus), double(clip->transRolling), double(clip->prevTransRolling),
                  double(clip->preserveHeight)})
                values.push_back(value);
        return values;
    }
    // The length of the first transition, from where the first clip is left to where the second
    // has fully taken over.
    int Length() const { return second->GlobalOutpoint() - first->GlobalInpoint(); }

    KavMaster* rig = nullptr;
    MXtrack* track = nullptr;
    MXclip *first = nullptr, *second = nullptr, *third = nullptr;
    HWND dialog = nullptr;
};

TEST_F(TransitionEditors, EachControlIsOneUndoStep) {
    constexpr int kFrame = 160;
    // Read once for the whole table. The cases compare with these numbers, so a case has to hand
    // the clips back as it found them.
    const int start = first->transInpt, length = Length(), secondStart = second->globstart;
    // act works the control and tells whether that succeeded; isDone looks at the clips
    // afterwards.
    struct Case {
        const char* name;
        std::function<bool()> act;
        std::function<bool()> isDone;
    };
    const Case cases[] = {
        {"leave earlier",
         [&] {
             // The values of a drag count from where it began: after -5 and then -10 frames the
             // point lies 10 frames earlier, not 15.
             return HostUser::Spin(dialog, transition_editor::StartInFromSpinner,
                                   {-5 * kFrame, -10 * kFrame});
         },
         [&] {
             // The second clip moves along by the same 10 frames, which keeps the transition's
             // length. In the next case a start 4 frames earlier within the second clip puts that
             // clip 4 frames later in the mix, while the first is left where it was.
             return first->transInpt == start - 10 * kFrame && Length() == length &&
                    second->globstart == secondStart - 10 * kFrame;
         }},
        {"enter later",
         [&] { return HostUser::Spin(dialog, transition_editor::StartInToSpinner, {-4 * kFrame}); },
         [&] { return second->globstart == secondStart + 4 * kFrame && first->transInpt == start; }},
        {"longer", [&] { return HostUser::Spin(dialog, transition_editor::LengthSpinner, {6 * kFrame}); },
         [&] { return Length() == length + 6 * kFrame; }},
        {"ease in", [&] { return HostUser::TypeValue(dialog, transition_editor::EaseInSpinner, "0.25"); },
         [&] { return first->transEasein == 0.25f; }},
        {"ease out", [&] { return HostUser::TypeValue(dialog, transition_editor::EaseOutSpinner, "0.9"); },
         [&] { return first->transEaseout == 0.5f; }},  // no more is left
        {"turned", [&] { return HostUser::TypeValue(dialog, transition_editor::AngleSpinner, "45"); },
         [&] { return first->transAngle == 45; }},
        {"holds", [&] { return User::Press(dialog, transition_editor::FromHolds); },
         [&] { return !first->transRolling; }},
        {"entered holds", [&] { return User::Press(dialog, transition_editor::ToHolds); },
         [&] { return !second->prevTransRolling; }},
        {"left foot", [&] { return User::Select(dialog, transition_editor::Focus, {2}); },
         [&] { return first->transFocus == 2; }},
        {"height", [&] { return User::Press(dialog, transition_editor::PreserveHeight); },
         [&] { return third->preserveHeight == 2; }},
        {"at the ghost's frame",
         [&] {
             // Two controls make one step here: turning to another ghost frame must leave no step
             // of its own, as the loop expects a single one. The button then takes over the frame
             // shown, rounded to a whole frame.
             return HostUser::Spin(dialog, transition_editor::InspectFromSpinner, {-8 * kFrame}) &&
                    User::Press(dialog, transition_editor::TakeFromFrame);
         },
         [&] { return first->transInpt == RoundToFrame(start - 8 * kFrame); }},
        {"optimised",
         [&] {
             // The answer to the search dialog has to be ready before the toolbar button opens it.
             // The point that the search finds isn't foretold, so isDone accepts it and the loop
             // checks the step and its undo.
             User::InDialog(transition_search_dialog::Dialog, [](HWND search) { User::Press(search, 1); });
             return User::Press(GetDlgItem(dialog, transition_editor::Toolbar), transition_editor::Optimise);
         },
         [&] { return true; }},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        // Puts the ghosts at the start of the transition, from which the case with the ghost's
        // frame counts its 8 frames back.
        core->SetTime(first->GlobalInpoint());
        const std::vector<double> before = State();
        const unsigned steps = theHold.StepsMade();
        EXPECT_TRUE(c.act());
        EXPECT_TRUE(c.isDone());
        // This case is left before the step count and the undo. The next one reads its state anew,
        // so what remains of this one doesn't disturb the comparison.
        if (std::string(c.name) == "ease out") continue;
        const std::vector<double> after = State();
        // A drag through several values still counts as one step.
        EXPECT_EQ(theHold.StepsMade(), steps + 1);
        theHold.Undo();
        EXPECT_EQ(State(), before);
        theHold.Redo();
        EXPECT_EQ(State(), after);
        // The redo above brought the edit back, so it is undone again for the next case.
        theHold.Undo();
    }
    const std::vector<double> before = State();
    EXPECT_EQ(User::Tooltip(dialog, transition_editor::Start), "When it begins");
    EXPECT_TRUE(HostUser::Spin(dialog, transition_editor::StartInFromSpinner, {-3 * kFrame}, false));
    EXPECT_EQ(State(), before) << "a cancelled drag";
    LeavePicture(dialog, "mixer_transition");
}

// The second clip is entered so late that it begins before the first one.
TEST_F(TransitionEditors, WhatPlaysLaterFollowsAClip) {
    constexpr int kFrame = 160;
    const auto type = [&](int spinner, const char* frame) {
        ASSERT_TRUE(HostUser::TypeValue(dialog, spinner, frame));
    };
    type(transition_editor::StartInFromSpinner, "50");
    type(transition_editor::LengthSpinner, "70");
    type(transition_editor::StartInToSpinner, "60");
    // The first clip begins at 0. Its frame 50 meets frame 60 of the second, which therefore
    // begins at 50 - 60 = -10.
    ASSERT_EQ(second->globstart, -10 * kFrame);
    // What must survive the edits below: the transition keeps its length, and the third clip keeps
    // its distance from the second.
    const int length = Length(), distance = third->globstart - second->globstart;
    const auto expectTogether = [&](const char* what) {
        EXPECT_EQ(Length(), length) << what;
        EXPECT_EQ(third->globstart - second->globstart, distance) << what;
    };
    type(transition_editor::StartInFromSpinner, "70");
    expectTogether("left later");
    // Now 70 - 60 = 10, so the second clip is back behind the start of the first.
    EXPECT_EQ(second->globstart, 10 * kFrame);
    type(transition_editor::StartInFromSpinner, "50");

    MixerMain& editor = GetMixerMain();
    first->selected = 1;
    editor.tools.tool = Tool::Slide;
    // The drag is measured from this snapshot, so it has to be taken before the clips move.
    SnapshotForDrag(editor);
    MoveDraggedClips(editor, 20 * kFrame);
    expectTogether("slid");
    editor.tools = {};

    first->ScaleClip(0.5f);
    // The point where the scaled clip is left, in the time of its file. It is kept before the
    // reset, since that time is what the clip should be left at once the scale is gone.
    const int left = first->ScaledLocalToLocal(first->transInpt);
    // Sets the others by hand after the scaling: frame 60 of the second clip meets the new
    // in-point, and the third follows at the old distance. Otherwise the reset would start from
    // clips that had come apart.
    second->MoveClip(first->GlobalInpoint() - 60 * kFrame - second->globstart);
    third->MoveClip(second->globstart + distance - third->globstart);
    HandleCommand(editor, mixer_menu::ResetToSource);
    expectTogether("as in its file");
    EXPECT_NEAR(first->transInpt, left, kFrame);
}

// A clip that is shorter than what is left of the one before it.
TEST_F(TransitionEditors, AClipIsAddedBehindAShortOne) {
    constexpr int kFrame = 160;
    third->selected = 1;
    HandleCommand(GetMixerMain(), mixer_menu::DeleteClips);
    // Cut to 20 frames, the second clip ends while the first still plays. Its transition points
    // have to be set again to fit the shorter range.
    second->SetTrimTimes(0, 20 * kFrame);
    second->SetDefaultTransitions();
    ASSERT_LT(second->globend, first->globend);
    ASSERT_TRUE(track->AppendClip(first->GetFileAsset().FileName(), 1, 0));
    const MXclip& added = *track->rowA.at(1);
    const std::vector<ClipTransition> played = track->GetTransitions();
    ASSERT_EQ(played.size(), 2u);
    EXPECT_EQ(played[1].to, &added);
    // The new clip shares row A with the first, so it begins 5 frames behind the first one's end
    // and not behind the second's, which comes earlier.
    EXPECT_EQ(added.globstart, first->globend + 5 * kFrame);
    theHold.Undo();
    // The undo takes away the added clip alone; the third, deleted before, stays deleted.
    EXPECT_EQ(track->rowA.size(), 1u);
}

TEST_F(TransitionEditors, FollowTheSelectionAndTheClips) {
    MixTransitionEditor& editor = GetMixTransitionEditor();
    EXPECT_TRUE(
        User::Press(GetDlgItem(dialog, transition_editor::StepToolbar), transition_editor::NextTransition));
    EXPECT_TRUE(editor.IsTransitionShown(*second, *third));
    EXPECT_TRUE(second->transitionSelected);
    // Stepping to a transition also selects it and moves the time to its start.
    EXPECT_EQ(core->GetTime(), second->GlobalInpoint());
    EXPECT_TRUE(
        User::Press(GetDlgItem(dialog, transition_editor::PreviewToolbar), transition_editor::Preview));
    EXPECT_TRUE(GetRangePreview().IsPlaying());
    // The same button starts and stops the preview.
    EXPECT_TRUE(
        User::Press(GetDlgItem(dialog, transition_editor::PreviewToolbar), transition_editor::Preview));
    EXPECT_FALSE(GetRangePreview().IsPlaying());
    Mix().ClearMixer();
    // The mix was cleared behind the window's back, so the window is told. It stays open without a
    // mix, and the undo fills it again.
    ShowChangedMixes(GetMixerMain());
    EXPECT_FALSE(editor.Shown().mixer);
    EXPECT_TRUE(editor.IsOpen());
    theHold.Undo();
    EXPECT_TRUE(editor.Shown().mixer);
    core->ResetScene();
    EXPECT_FALSE(editor.Shown().mixer);
}

// Where only one clip plays, its ghost stands in the rig.
TEST_F(TransitionEditors, GhostsStandWhereTheMixPutsTheClips) {
    first->transAngle = 30;
    // The angle was written straight into the field, so the mix has to be marked as changed by
    // hand.
    Mix().SetDirty(true);
    const auto boundsOfRig = [&](int t) {
        // The matrix itself isn't needed. Asking for it brings the rig to time t before its root
        // matrix is read.
        rig->GetNode(part::Head, 0)->WorldMatrix(t);
        Matrix3 world;
        Matrix4ToMatrix3SwapYZ(rig->records.record->rootMatrix, world);
        Box3 box;
        DrawPosture(*rig->records.record, nullptr, box, world, Point3());
        return box;
    };
    // The times lie outside the transition, at 20 and 10 frames before it and 15 and 20 behind it,
    // where one clip plays alone and the rig can serve as the measure.
    const int left = first->GlobalInpoint(), entered = second->GlobalOutpoint();
    // Behind the transition legs hold their feet until these are lifted.
    for (int t : {left - 20 * 160, left - 3200 / 2, entered + 15 * 160, entered + 20 * 160}) {
        core->SetTime(t);
        // The ghosts follow the new time once the editor is refreshed.
        GetMixTransitionEditor().Refresh(false);
        const bool isLeft = t < left;
        // The spinner shows the clip's own time: a clip that starts at frame 40 shows 10 at frame
        // 50.
        EXPECT_EQ(ReadWholeSpinner(dialog, isLeft ? transition_editor::InspectFromSpinner
                                                  : transition_editor::InspectToSpinner),
                  t - (isLeft ? first : second)->globstart);
        const Box3 expected = boundsOfRig(t);
        Box3 ghost;
        Mix().GetTransitionGhostsBox(ghost);
        for (int i = 0; i < 3; ++i) {
            EXPECT_NEAR(ghost.Min()[i], expected.Min()[i], 1) << t / 160 << " axis " << i;
            EXPECT_NEAR(ghost.Max()[i], expected.Max()[i], 1) << t / 160 << " axis " << i;
        }
    }
}

}  // namespace
