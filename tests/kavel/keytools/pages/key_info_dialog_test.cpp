// The track view's dialog for the selected keys of a track.
#include "kavel/keytools/pages/key_info_dialog.h"

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "platform/host/panels/spinner.h"
#include "platform/host/script/parser.h"
#include "platform/windows/window.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

// Drives the dialog that the track view opens for a track's selected keys. Open asks for the
// dialog as a user would, ClickTrack selects keys by their time, and the other helpers read what
// the window shows. The tests change the selection, type, spin, undo or delete, and then compare
// the window with the key records. Where an update arrives through the message queue, messages are
// processed before the window is read.
constexpr int MOTION_PANEL = 4;
// Clears the selection before it selects; SELECT_ON alone adds to what is selected.
constexpr unsigned ONLY = SELECT_ON | SELECT_CLEAR_FIRST;

class TrackKeyDialog : public RigTest {
  protected:
    // Null when the track has opened no dialog, which one test expects.
    HWND Open(KavSlaveControl& track) {
        HostUser::OpenTrackParams(&track);
        return track.keyInfoDialog ? track.keyInfoDialog->window : nullptr;
    }
    static KavSlaveControl& Track(KavMaster& rig, int part, int link = 0) {
        return *GetTrackControl(rig, part, link);
    }
    // A spinner without a value is how the dialog shows that the selected keys disagree. The
    // interface is released again after each look.
    static bool IsBlank(HWND dialog, int id) {
        ISpinnerControl* spinner = GetISpinner(GetDlgItem(dialog, id));
        const bool isBlank = spinner->HasNoValue();
        ReleaseISpinner(spinner);
        return isBlank;
    }
    static bool Enabled(HWND dialog, int control) { return IsWindowEnabled(GetDlgItem(dialog, control)); }
    static std::string Number(HWND dialog) {
        char text[16];
        GetWindowText(GetDlgItem(dialog, key_info_page::Number), text, sizeof text);
        return text;
    }
    // The blends of a limb's keys in key order, copied, so they can be compared as one list.
    static std::vector<float> Blends(KavMaster& rig, int limb) {
        std::vector<float> blends;
        for (const LimbKeyRecord& key : GetLimbRecordOfPart(*rig.records.record, limb)->keys.records)
            blends.push_back(key.ikBlend);
        return blends;
    }
};

TEST_F(TrackKeyDialog, OpensOnceForEachTrackThatHasKeysOfItsOwn) {
    KavMaster& rig = MakeMovingRig({.props = {1, 0, 0}, .forearmTwists = 1});
    struct Case {
        int part, dialog;
    } const cases[] = {{part::Spine, key_dialog::Dialog},
                       {part::LeftArm, limb_key_dialog::Dialog},
                       {part::Vertical, vertical_key_dialog::Dialog},
                       {part::Horizontal, horizontal_key_dialog::Dialog},
                       {part::Neck, head_key_dialog::Dialog},
                       {part::Prop1, prop_key_dialog::Dialog}};
    // Each kind of track has its own dialog resource. Asking twice must give the same window, and
    // closing it must clear the track's pointer.
    for (const auto& [part, dialog] : cases) {
        SCOPED_TRACE(dialog);
        KavSlaveControl& track = Track(rig, part);
        HostUser::ClickTrack(&track, track.GetKeyTime(0), ONLY);
        const HWND window = Open(track);
        ASSERT_TRUE(window);
        EXPECT_EQ(User::Find(dialog), window);
        EXPECT_EQ(Open(track), window) << "asked again, the same one stays";
        EXPECT_EQ(Number(window), "1");
        LeavePicture(window, "keys" + std::to_string(dialog));
        User::Close(window);
        EXPECT_FALSE(track.keyInfoDialog);
    }
    // A twist link has a control of this type as well, but it must not open a dialog.
    auto* twist = dynamic_cast<KavSlaveControl*>(GetNodeControl(rig, part::FirstTwist, 0));
    ASSERT_TRUE(twist);
    EXPECT_FALSE(Open(*twist));
}

TEST_F(TrackKeyDialog, ShowsWhatTheSelectedKeysAgreeOnAndEditsThemTogether) {
    KavMaster& rig = MakeMovingRig();
    KavSlaveControl& track = Track(rig, part::Spine);
    KeyTrack& keys = *GetPartKeyTrack(*rig.records.record, part::Spine);
    // Makes the two keys differ in bias while their tension stays equal, so one spinner is blank
    // and the other isn't.
    keys.keys.Edit(1).tcb.bias = 10;
    HostUser::ClickTrack(&track, track.GetKeyTime(0), ONLY);
    const HWND dialog = Open(track);
    HostUser::ClickTrack(&track, track.GetKeyTime(1), SELECT_ON);
    // The number names a single key, so with two selected it is empty.
    EXPECT_EQ(Number(dialog), "");
    EXPECT_FALSE(IsBlank(dialog, key_params_section::TensionSpinner));
    EXPECT_TRUE(IsBlank(dialog, key_params_section::BiasSpinner) &&
                IsBlank(dialog, key_info_page::TimeSpinner));
    // Time and the step buttons only make sense for a single key.
    EXPECT_FALSE(Enabled(dialog, key_info_page::TimeSpinner) || Enabled(dialog, key_info_page::NextKey));

    // One typed value goes to both selected keys in a single undo step.
    ASSERT_TRUE(HostUser::TypeValue(dialog, key_params_section::EaseToSpinner, "40"));
    EXPECT_EQ(keys.keys[0].tcb.easeTo, 40);
    EXPECT_EQ(keys.keys[1].tcb.easeTo, 40);
    EXPECT_STREQ(theHold.UndoName(), "Edit Key");
    theHold.Undo();
    EXPECT_EQ(GetPartKeyTrack(*rig.records.record, part::Spine)->keys[1].tcb.easeTo, 0);

    // No key lies at that time, so the click only empties the selection.
    HostUser::ClickTrack(&track, -99999, ONLY);
    EXPECT_FALSE(Enabled(dialog, key_params_section::TensionSpinner) ||
                 Enabled(dialog, key_info_page::NextKey));
    EXPECT_TRUE(IsBlank(dialog, key_params_section::TensionSpinner));
}

TEST_F(TrackKeyDialog, StepsFromKeyToKeyAndAroundTheEnds) {
    KavMaster& rig = MakeMovingRig();
    KavSlaveControl& track = Track(rig, part::Pelvis);
    const int now = core->GetTime(), last = track.NumKeys() - 1;
    HostUser::ClickTrack(&track, track.GetKeyTime(last), ONLY);
    const HWND dialog = Open(track);
    EXPECT_EQ(Number(dialog), std::to_string(last + 1));
    // Starting at the last key, Next wraps to the first, and Previous then wraps back to the last.
    // The number shown is the index plus 1.
    for (int button : {key_info_page::NextKey, key_info_page::PreviousKey}) {
        ASSERT_TRUE(User::Press(dialog, button));
        const int shown = button == key_info_page::NextKey ? 0 : last;
        EXPECT_EQ(Number(dialog), std::to_string(shown + 1));
        EXPECT_TRUE(track.KeySelected(shown));
        EXPECT_EQ(track.NumSelectedKeys(), 1);
    }
    // Stepping changes the selection, not the current time.
    EXPECT_EQ(core->GetTime(), now);
}

// Links of a limb share their keys, and the panel needn't be there.
TEST_F(TrackKeyDialog, ShowsKeysThatAreSelectedElsewhere) {
    KavMaster& rig = MakeMovingRig();
    KavSlaveControl &thigh = Track(rig, part::LeftLeg), &foot = Track(rig, part::LeftLeg, 2);
    HostUser::ClickTrack(&foot, foot.GetKeyTime(0), ONLY);
    const HWND dialog = Open(foot);
    // The dialog was opened for the foot, but the click is on the thigh's track. As the keys are
    // shared, the foot's dialog must show key 2.
    HostUser::ClickTrack(&thigh, thigh.GetKeyTime(1), ONLY);
    // The dialog catches up when messages are processed, so this has to come before the number is
    // read, here and after the undo.
    ProcessMessages();
    EXPECT_EQ(Number(dialog), "2");
    theHold.Undo();
    ProcessMessages();
    EXPECT_EQ(Number(dialog), "1");
}

// The panel closes its pages with the selection that is undone, and they had been asked to show the mode.
TEST_F(TrackKeyDialog, ShowsTheModeThatIsUndoneWithTheSelection) {
    KavMaster& rig = MakeMovingRig();
    KavSlaveControl& track = Track(rig, part::Spine);
    HostUser::ClickTrack(&track, track.GetKeyTime(0), ONLY);
    const HWND dialog = Open(track);
    HostUser::ShowTask(MOTION_PANEL);
    HostUser::Click(rig.GetNode(part::Spine, 0));
    // Figure mode turns the key controls off, which the assertion below makes sure of before
    // anything is undone.
    run_script("(findNode \"Kavel01\").controller.figureMode = true");
    ProcessMessages();
    ASSERT_FALSE(Enabled(dialog, key_params_section::TensionSpinner));
    // The first undo takes back the mode, the second the click on the spine. No messages run in
    // between, so the dialog has to cope with both at once.
    theHold.Undo();
    theHold.Undo();
    ProcessMessages();
    EXPECT_TRUE(Enabled(dialog, key_params_section::TensionSpinner));
}

TEST_F(TrackKeyDialog, HoldsSelectedLimbKeysWhereTheyAreUntilTheDragIsCancelled) {
    KavMaster& rig = MakeMovingRig();
    KavSlaveControl& track = Track(rig, part::LeftLeg);
    INode* foot = rig.GetNode(part::LeftLeg, 2);
    const int second = track.GetKeyTime(1);
    // Noted before any blend changes: holding the foot must not shift it at its second key.
    const Point3 place = foot->WorldMatrix(second).Translation();
    HostUser::ClickTrack(&track, 0, ONLY);
    HostUser::ClickTrack(&track, second, SELECT_ON);
    const HWND dialog = Open(track);

    // The final false cancels the drag, so the values it passed through must leave no trace in the
    // keys.
    ASSERT_TRUE(HostUser::Spin(dialog, ik_key_section::BlendSpinner, {0.3, 0.6}, false));
    EXPECT_EQ(Blends(rig, part::LeftLeg), (std::vector<float>{0, 0}));
    // The same drag, now accepted. Only its last value, 0.6, stays in both keys.
    ASSERT_TRUE(HostUser::Spin(dialog, ik_key_section::BlendSpinner, {0.3, 0.6}));
    for (float blend : Blends(rig, part::LeftLeg)) EXPECT_NEAR(blend, 0.6f, 1e-5f);
    EXPECT_LT(Length(foot->WorldMatrix(second).Translation() - place), 0.01f);

    // A click that changes nothing takes nothing back, whatever happened since.
    KavSlaveControl& spine = Track(rig, part::Spine);
    // An unrelated step recorded after the drag. If the empty spin below undid the latest step,
    // this key would be lost.
    theHold.Begin();
    spine.AddNewKey(10 * GetTicksPerFrame(), 0);
    theHold.Accept("Add");
    HostUser::ClickTrack(&track, 0, ONLY);
    // An empty list is a click on the spinner without any change of value. The spine must keep its
    // two keys and the added one.
    ASSERT_TRUE(HostUser::Spin(dialog, ik_key_section::BlendSpinner, {}));
    EXPECT_EQ(spine.NumKeys(), 3);
}

TEST_F(TrackKeyDialog, ClosesWhenOnlyDialogsStillReferToTheTrack) {
    KavMaster& rig = MakeMovingRig();
    KavSlaveControl& track = Track(rig, part::Spine, 1);
    INode* node = rig.GetNode(part::Spine, 1);
    ASSERT_TRUE(Open(track));
    // Tells the track that a dependent has gone while its node still refers to it, so the dialog
    // must stay open.
    track.NotifyDependents(Interval::AllTime(), PART_NONE, MESSAGE_DEPENDENT_GONE);
    User::Key(VK_SHIFT, false);  // messages are delivered
    EXPECT_TRUE(User::Find(key_dialog::Dialog)) << "its node is there";
    // Now the node goes too, and the dialog's own reference must not keep it open.
    node->Delete(0, false);
    User::Key(VK_SHIFT, false);
    EXPECT_FALSE(User::Find(key_dialog::Dialog));

    KavMaster& other = MakeMovingRig();
    ASSERT_TRUE(Open(Track(other, part::LeftArm, 0)));
    core->Select(other.GetNode(part::Horizontal, 0));
    // Deleted by the user, the rig lives on in the undo buffer, so the dialog can't wait for the
    // last reference to go.
    HostUser::PressDelete();
    ProcessMessages();
    EXPECT_FALSE(User::Find(limb_key_dialog::Dialog)) << "undo keeps the rig, but nobody sees it";
}

}  // namespace
}  // namespace kavel
