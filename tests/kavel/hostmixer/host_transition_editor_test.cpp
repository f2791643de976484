// One transition of objects, edited in its window.
#include "kavel/hostmixer/resources.h"
#include "kavel/mixer/commands/mixer_commands.h"
#include "kavel/mixer/commands/transition_editor.h"
#include "kavel/mixer/resources.h"
#include "kavel/motionflow/resources.h"
#include "platform/host/host_user.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "platform/windows/user.h"
#include "tests/kavel/hostmixer/mixed_objects.h"

namespace {

using namespace kavel;

using Ints = std::vector<int>;

// Edits one transition between clips through the controls of its window, and checks the clip
// settings, the undo steps and the resulting motion. SetUp puts three clips on a transition track,
// selects the first transition and opens the window for it; the tests then press, spin and choose
// as a user does. Each edit has to reach the clip as one undo step. The window also has to keep up
// when the transition, the mixer or an object changes under it.
class HostTransitionEditors : public MixedObjects {
  protected:
    void SetUp() override {
        MixedObjects::SetUp();
        const std::string move = SaveClip("edited.tva", start, end),
                          rest = SaveClip("edited2.tva", other, end);
        MakeMixer();
        track = TheMixer().trackgroups[0]->tracks[0].get();
        // The type is set before the clips are appended, so that they alternate between the rows:
        // first in A, second in B, third in A again.
        track->SetTrackType(kTransitionTrack);
        for (const std::string& file : {move, rest, move})
            ASSERT_TRUE(track->AppendTavoClip(file.c_str(), nullptr, 0));
        first = track->rowA[0].get();
        second = track->rowB[0].get();
        third = track->rowA[1].get();
        // The menu command opens the window for the selected transition, so the selection has to
        // come first.
        first->transitionSelected = 1;
        HandleCommand(GetMixerMain(), mixer_menu::EditTransition);
        dialog = User::Find(object_transition_editor::Dialog);
        ASSERT_TRUE(dialog);
    }
    void TearDown() override {
        // The windows refer to clips of the mixer, so they are closed before the base class clears
        // up.
        CloseTransitionEditors(GetMixerMain(), false);
        MixedObjects::TearDown();
    }
    bool PressTool(int bar, int button) { return User::Press(GetDlgItem(dialog, bar), button); }
    // In the picker that the button opens.
    bool Choose(int bar, int button, const Ints& lines) {
        // The handler is handed over before the press, because the press itself opens the picker
        // and returns after it has closed.
        User::InDialog(objects_dialog::Dialog, [lines](HWND picker) {
            User::Select(picker, objects_dialog::List, lines);
            User::Press(picker, IDOK);
        });
        // A bar of 0 stands for a button that lies in the window itself and not in a toolbar.
        return bar ? PressTool(bar, button) : User::Press(dialog, button);
    }

    MXtrack* track = nullptr;
    MXclip *first = nullptr, *second = nullptr, *third = nullptr;
    HWND dialog = nullptr;
};

TEST_F(HostTransitionEditors, TakeEachEditBack) {
    // Hides the fixture's scene of the same name. It is the time at which the transition began
    // before any edit.
    const int start = first->transInpt;
    ClipTransitionSettings& settings = first->settings;
    struct Case {
        const char* name;
        std::function<bool()> act;
        std::function<bool()> isDone;
    };
    // The order matters, as each case starts from what the ones before it left. "For all", for
    // instance, expects the second clip to receive the speed blends and the 30 degrees set
    // earlier.
    const Case cases[] = {
        {"leave earlier",
         [&] {
             // Both values count from where the spinner began: the result is two frames earlier,
             // not three. Passing through several values still has to make a single undo step.
             return HostUser::Spin(dialog, transition_editor::StartInFromSpinner, {-kFrame, -2 * kFrame});
         },
         [&] { return first->transInpt == start - 2 * kFrame; }},
        {"by their speed",
         [&] {
             return Choose(object_transition_editor::VelocityToolbar,
                           object_transition_editor::ChooseWhatGoesOver, {0, 1});
         },
         [&] {
             return settings.velocityBlends == Ints({0, 1});
         }},
        {"turned",
         [&] {
             return HostUser::Spin(dialog, object_transition_editor::YawSpinner, {10, 30});
         },
         [&] { return settings.angles[0] == 30; }},
        {"no pitch", [&] { return User::Press(dialog, object_transition_editor::Pitch); },
         [&] { return !settings.rotation.on[1]; }},
        {"no z", [&] { return User::Press(dialog, object_transition_editor::Z); },
         [&] { return !settings.position.on[2]; }},
        {"for all",
         [&] {
             return PressTool(object_transition_editor::VelocityToolbar,
                              object_transition_editor::SameSpeedForAll);
         },
         [&] {
             return second->settings.velocityBlends == Ints({0, 1}) && second->settings.angles[0] == 30;
         }},
        {"not the camera",
         [&] {
             return User::Select(dialog, object_transition_editor::VelocityList, {1}) &&
                    PressTool(object_transition_editor::VelocityToolbar,
                              object_transition_editor::RemoveWhatGoesOver);
         },
         [&] { return settings.velocityBlends == Ints({0}); }},
        {"the camera beside the box",
         [&] {
             return User::Select(dialog, object_transition_editor::VelocityList, {0}) &&
                    Choose(object_transition_editor::SubBlendToolbar,
                           object_transition_editor::ChooseWhatStays, {0});
         },
         [&] { return settings.subBlendNodes == Ints({1}) && settings.subBlendNodesParents == Ints({0}); }},
        {"focus", [&] { return Choose(0, object_transition_editor::ChooseFocus, {1}); },
         [&] { return settings.focusNodes == Ints({1}); }},
        {"alone again",
         [&] {
             return User::Select(dialog, object_transition_editor::SubBlendList, {0}) &&
                    PressTool(object_transition_editor::SubBlendToolbar,
                              object_transition_editor::RemoveWhatStays);
         },
         [&] { return settings.subBlendNodes.empty(); }},
        {"optimised",
         [&] {
             // The outcome of the search isn't fixed here, so isDone accepts it as it is. The edit
             // still has to add one undo step, and its frames are compared after undo and redo.
             User::InDialog(transition_search_dialog::Dialog, [](HWND search) { User::Press(search, IDOK); });
             return PressTool(transition_editor::Toolbar, transition_editor::Optimise);
         },
         [&] { return true; }},
    };
    // Holds one entry more than there are cases: states[0] is the motion before any edit, and
    // states[i + 1] the one after case i.
    std::vector<std::vector<Scene>> states{Frames(3 * kEnd)};
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        const unsigned steps = theHold.StepsMade();
        EXPECT_TRUE(c.act());
        EXPECT_TRUE(c.isDone());
        EXPECT_EQ(theHold.StepsMade(), steps + 1);
        states.push_back(Frames(3 * kEnd));
        if (std::string(c.name) == "the camera beside the box")
            User::SavePicture(dialog, testing::TempDir() + "host_transition.png");
    }
    // Goes backwards with an unsigned index, testing before it decrements, so case 0 is included
    // and the loop ends without wrapping round. Undoing case i has to give states[i].
    for (std::size_t i = std::size(cases); i-- > 0;) {
        theHold.Undo();
        ExpectFrames(states[i], (std::string("without: ") + cases[i].name).c_str());
    }
    for (std::size_t i = 0; i < std::size(cases); ++i) {
        theHold.Redo();
        ExpectFrames(states[i + 1], (std::string("again: ") + cases[i].name).c_str());
    }
}

TEST_F(HostTransitionEditors, FollowTheTransition) {
    core->SetTime(0);
    EXPECT_FALSE(PressTool(transition_editor::StepToolbar, transition_editor::PreviousTransition))
        << "the first one";
    // Three clips have two transitions, so one step forward reaches the last. It also selects that
    // transition and moves the time to where the second clip begins.
    EXPECT_TRUE(PressTool(transition_editor::StepToolbar, transition_editor::NextTransition));
    EXPECT_EQ(core->GetTime(), second->GlobalInpoint());
    EXPECT_TRUE(second->transitionSelected);
    EXPECT_FALSE(PressTool(transition_editor::StepToolbar, transition_editor::NextTransition))
        << "the last one";
    TheTavoMixerManager.RemoveNthTavoMixer(0, 0, 0);
    // After the mixer is gone the window has to let go of its clip. Its controls then refuse
    // input, but it can still be closed.
    UpdateTransitionEditors(GetMixerMain(), true);
    EXPECT_FALSE(HostUser::Spin(dialog, transition_editor::StartInFromSpinner, {kFrame}))
        << "nothing is left to edit";
    User::Close(dialog);
    EXPECT_FALSE(User::Find(object_transition_editor::Dialog));
}

TEST_F(HostTransitionEditors, ShowWhatTheSceneHas) {
    ASSERT_TRUE(Choose(object_transition_editor::VelocityToolbar,
                       object_transition_editor::ChooseWhatGoesOver, {0, 1}));
    const HWND list = GetDlgItem(dialog, object_transition_editor::VelocityList);
    // Asks the list anew at each call. The test never updates the window itself, so deleting the
    // camera, undo and redo must each reach the list on their own.
    const auto count = [&] { return SendMessage(list, LB_GETCOUNT, 0, 0); };
    ASSERT_EQ(count(), 2);
    core->Select(camera);
    HostUser::PressDelete();
    EXPECT_EQ(count(), 1);
    theHold.Undo();
    EXPECT_EQ(count(), 2);
    theHold.Redo();
    EXPECT_EQ(count(), 1);
}

}  // namespace
