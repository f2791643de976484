// The pages for keys, as an animator works with them: each control changes what it names, in one undo step.

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/ik_key_kinds.h"
#include "kavel/keytools/pages/key_info_dialog.h"
#include "kavel/keytools/resources.h"
#include "kavel/keytools/twist_poses.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/rig_key_record.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/resources.h"
#include "platform/windows/dialog.h"
#include "tests/fixtures/panel_test.h"

namespace kavel {
namespace {

using namespace keyframing_tools_page;

// Counted in ticks. Frames are 160 ticks long here, so a second is 4800 / 160 = 30 frames, and a
// "20" typed into a time spinner stands for tick 3200.
constexpr int SECOND = 4800;

// The tests work the controls as a user would and then read the rig's key records or node
// matrices. A page that shows a new value without writing it to the rig therefore fails.
// GetPartKeyTrack is asked again after edits, mostly through the helpers, so that few references
// outlive a change or an undo.
class KeyPages : public PanelTest {
  protected:
    static int CountKeys(KavMaster& rig, int part) {
        return GetPartKeyTrack(*rig.records.record, part)->GetNumKeys();
    }
    // Samples the first link of five parts every 800 ticks, from 0 up to but not including three
    // seconds: 14400 / 800 = 18 times, so 90 matrices. Time is the outer loop, so matrix i belongs
    // to time i / 5 * 800 and to part i % 5 of the list. That is how to read the index in a
    // failure of ExpectSame.
    static std::vector<Matrix3> Motion(KavMaster& rig) {
        std::vector<Matrix3> nodes;
        for (int time = 0; time < 3 * SECOND; time += SECOND / 6)
            for (int part :
                 {part::Horizontal, part::LeftArm, part::LeftFingers, part::LeftLeg, part::RightLeg})
                nodes.push_back(rig.GetNode(part, 0)->WorldMatrix(time));
        return nodes;
    }
    // The length of the first list rules the loop, so the second must be at least as long. Two
    // results of Motion fit, since their size doesn't depend on the rig.
    static void ExpectSame(const std::vector<Matrix3>& a, const std::vector<Matrix3>& b) {
        for (size_t i = 0; i < a.size(); ++i) EXPECT_TRUE(a[i].Equals(b[i], 0.01f)) << i;
    }
    // A section's header has the button that opens it.
    static HWND Section(int number, int dialog) {
        // A section that is open already is left alone, as another press could close it.
        // IsWindowVisible is also false for a null handle, so a dialog that can't be found yet
        // leads to the press as well.
        if (!IsWindowVisible(User::Find(dialog)))
            User::Press(User::Find(section_header::Dialog, number), section_header::Header);
        // Found anew after the press, because a handle from before it might be null.
        return User::Find(dialog);
    }
};

// The moving rig has two spine keys, at 0 and at SECOND, and the time begins at 0. Two steps
// forward thus go to 4800 and round to 0, and one step back from there goes round to 4800.
TEST_F(KeyPages, GoFromKeyToKeyAndSetAndDeleteThem) {
    KavMaster& rig = MakeMovingRig();
    Open(rig);
    const HWND page = OpenPage(PageKeyInfo);
    ASSERT_TRUE(User::Press(page, key_info_page::NextKey));
    EXPECT_EQ(core->GetTime(), SECOND);
    ASSERT_TRUE(User::Press(page, key_info_page::NextKey));
    EXPECT_EQ(core->GetTime(), 0) << "after the last key comes the first";
    ASSERT_TRUE(User::Press(page, key_info_page::PreviousKey));
    EXPECT_EQ(core->GetTime(), SECOND);

    // Tick 2400 lies between the two keys. The page deletes the key at the current time, so here
    // the button has to refuse, while setting a key makes the count three.
    core->SetTime(SECOND / 2);
    EXPECT_FALSE(User::Press(page, key_info_page::DeleteKey)) << "there is no key to delete";
    ASSERT_TRUE(User::Press(page, key_info_page::SetKey));
    EXPECT_EQ(CountKeys(rig, part::Spine), 3);
    // Frame 20 is tick 3200, still between the neighbours at 0 and 4800, so the moved key keeps
    // index 1. The time has to go along with the key, or the page would no longer show it.
    ASSERT_TRUE(HostUser::TypeValue(page, key_info_page::TimeSpinner, "20"));
    EXPECT_EQ(core->GetTime(), 20 * 160);
    EXPECT_EQ(GetPartKeyTrack(*rig.records.record, part::Spine)->keys[1].time, 20 * 160);
    ASSERT_TRUE(Undo());
    EXPECT_EQ(GetPartKeyTrack(*rig.records.record, part::Spine)->keys[1].time, SECOND / 2);
    // The undo put the key back to 2400. The time is set explicitly, so the deletion finds the key
    // whether or not undo also restores the time.
    core->SetTime(SECOND / 2);
    ASSERT_TRUE(User::Press(page, key_info_page::DeleteKey));
    EXPECT_EQ(CountKeys(rig, part::Spine), 2);
    ASSERT_TRUE(Undo());
    EXPECT_EQ(CountKeys(rig, part::Spine), 3);
}

// Links that share a track have one key per time between them, so choosing a second spine link
// leaves the page with a single key to edit. Tension is typed at time 0 and lands in key 0. The
// new time is typed at 4800 and moves key 1 to 3200.
TEST_F(KeyPages, EditTheKeyThatSeveralLinksShare) {
    KavMaster& rig = MakeMovingRig();
    Open(rig);
    const HWND page = OpenPage(PageKeyInfo), values = Section(0, key_params_section::Dialog);
    HostUser::Click(rig.GetNode(part::Spine, 1), true);
    ASSERT_TRUE(HostUser::TypeValue(values, key_params_section::TensionSpinner, "40"));
    EXPECT_EQ(GetPartKeyTrack(*rig.records.record, part::Spine)->keys[0].tcb.tension, 40);
    core->SetTime(SECOND);
    ASSERT_TRUE(HostUser::TypeValue(page, key_info_page::TimeSpinner, "20"));
    EXPECT_EQ(GetPartKeyTrack(*rig.records.record, part::Spine)->keys[1].time, 20 * 160);
    // Now the chosen links have keys of their own and there is no single value to show or change,
    // so the spinner must refuse input. The messages are processed first to let the panel take
    // notice of the change.
    rig.SetSeparateTracks(part::Spine, 1);
    ProcessMessages();
    EXPECT_FALSE(HostUser::TypeValue(values, key_params_section::TensionSpinner, "30")) << "each has its own";
}

// Runs once with the plain display, where mode is 0 and no mode is entered, and once in place. In
// the second case the body is drawn elsewhere than its key says, and the X spinner must still read
// and write the real position.
TEST_F(KeyPages, PutTheBodyWhereItIsToBeAlsoWhileItIsShownOnTheSpot) {
    for (const int mode : {0, int(ModeInPlace)}) {
        KavMaster& rig = MakeMovingRig();
        Open(rig, part::Horizontal);
        // Chosen before the page is opened, so that the values shown belong to the horizontal
        // track and X can be edited.
        Press(tracks_page::Horizontal, PageCOMTracks);
        core->SetTime(SECOND);
        if (mode) rig.EnterMode(mode, 0);
        OpenPage(PageKeyInfo);
        const HWND values = Section(0, key_params_section::Dialog);
        // Two values in a row, because the second edit starts from a state that the first one
        // left. An error that mixes the shown and the real place would show at 150 even if 120
        // came out right.
        for (const int place : {120, 150}) {
            ASSERT_TRUE(HostUser::TypeValue(values, key_params_section::XSpinner, std::to_string(place)));
            EXPECT_NEAR(ReadSpinner(values, key_params_section::XSpinner), place, 0.1f) << mode;
        }
        // The mode is left before the node is measured, since its world matrix would otherwise
        // give the place on the spot. 150 is the last value typed.
        if (mode) rig.ExitMode(mode, 0);
        EXPECT_NEAR(rig.GetNode(part::Horizontal, 0)->WorldMatrix(SECOND).Translation().x, 150, 0.1f) << mode;
    }
}

// On footsteps the rest of the motion follows; links with keys of their own go alone.
TEST_F(KeyPages, MoveKeysInTimeAsTheTrackViewDoes) {
    constexpr int FRAME = 160;
    for (const bool walks : {true, false}) {
        // A walk uses the horizontal track, which has one link. Otherwise it is link 1 of the left
        // arm, whose tracks are separated first so that the link has keys to move by itself.
        const int part = walks ? part::Horizontal : part::LeftArm, link = walks ? 0 : 1;
        KavMaster& rig = walks ? MakeWalkingRig(6) : MakeMovingRig();
        if (!walks) rig.SetSeparateTracks(part, 1);
        Open(rig, part, link);
        if (walks) Press(tracks_page::Horizontal, PageCOMTracks);
        const HWND page = OpenPage(PageKeyInfo);
        KavSlaveControl* track = GetTrackControl(rig, part, link);
        // Four frames are 640 ticks. A key at 4800 would go to 4160, which is typed below as frame
        // 26.
        const int from = track->GetKeyTime(1), to = from - 4 * FRAME;
        // The rest of the selection is cleared, or other keys would be dragged along and the
        // reference motion would be wrong.
        HostUser::ClickTrack(track, from, SELECT_ON | SELECT_CLEAR_FIRST);
        HostUser::DragKeys(track, {to - from});
        const std::vector<Matrix3> dragged = Motion(rig);
        ASSERT_TRUE(Undo());
        // The page edits the key at the current time, unlike the drag, which works on the selected
        // key. Without this line the spinner would act on another key or on none.
        core->SetTime(from);
        const std::string frame = std::to_string(to / FRAME);
        ASSERT_TRUE(HostUser::TypeValue(page, key_info_page::TimeSpinner, frame));
        ExpectSame(dragged, Motion(rig));
        ASSERT_TRUE(Undo());
        HostUser::OpenTrackParams(track);
        // The page and this dialog use the same control numbers, so the window decides which of
        // the two spinners is typed into.
        const HWND dialog = track->keyInfoDialog->window;
        ASSERT_TRUE(HostUser::TypeValue(dialog, key_info_page::TimeSpinner, frame));
        ExpectSame(dragged, Motion(rig));
    }
}

// The same ease value is given to one key by the page, by the track's dialog and by a script-like
// write, and the motions are compared over three seconds. The walk is compared as a whole because
// a horizontal key may affect more than its own moment.
TEST_F(KeyPages, ChangeKeysOfAWalkAsTheTrackViewAndScriptsDo) {
    KavMaster& rig = MakeWalkingRig(6);
    Open(rig, part::Horizontal);
    Press(tracks_page::Horizontal, PageCOMTracks);
    OpenPage(PageKeyInfo);
    KavSlaveControl* track = GetTrackControl(rig, part::Horizontal, 0);
    const int time = track->GetKeyTime(3);
    const std::vector<Matrix3> before = Motion(rig);
    core->SetTime(time);
    const HWND values = Section(0, key_params_section::Dialog);
    ASSERT_TRUE(HostUser::TypeValue(values, key_params_section::EaseToSpinner, "40"));
    const std::vector<Matrix3> changed = Motion(rig);
    ASSERT_TRUE(Undo());
    HostUser::ClickTrack(track, time, SELECT_ON | SELECT_CLEAR_FIRST);
    HostUser::OpenTrackParams(track);
    const HWND dialog = track->keyInfoDialog->window;
    ASSERT_TRUE(HostUser::TypeValue(dialog, key_params_section::EaseToSpinner, "40"));
    ExpectSame(changed, Motion(rig));
    ASSERT_TRUE(Undo());
    // Shows that the two undos left nothing behind. Otherwise the last comparison could succeed
    // just because an earlier edit was still there.
    ExpectSame(before, Motion(rig));

    // The whole key is read first and written back with one field changed, so the other values
    // stay as they were. Begin and Accept enclose the write to make it one undo step.
    RigKeyRecord key;
    track->ReadKey(3, &key);
    key.easeTo = 40;
    theHold.Begin();
    track->WriteKey(3, &key);
    theHold.Accept("Script");
    ExpectSame(changed, Motion(rig));
}

// For each of the three tracks the button chooses which keys the page steps through. The first key
// has to lie at 0, where the time starts.
TEST_F(KeyPages, GoToTheKeysOfTheTracksOfTheCentreOfMass) {
    KavMaster& rig = MakeWalkingRig();
    Open(rig);
    const HWND page = OpenPage(PageKeyInfo);
    // The first pair fixes the element type of the list, and the plain braces after it are
    // converted to that type. This is why its part is cast to int.
    for (const auto& [button, part] : {std::pair{tracks_page::Vertical, int(part::Vertical)},
                                       {tracks_page::Turn, int(part::Turn)},
                                       {tracks_page::Horizontal, int(part::Horizontal)}}) {
        core->SetTime(0);
        ASSERT_TRUE(Press(button, PageCOMTracks));
        for (const Key& key : GetPartKeyTrack(*rig.records.record, part)->keys) {
            EXPECT_EQ(core->GetTime(), key.time) << button;
            EXPECT_EQ(ReadWholeSpinner(page, key_info_page::TimeSpinner), key.time);
            // Pressed at the end of each pass, also after the last key. That extra press is the
            // one that goes round to 0, as checked after the loop.
            ASSERT_TRUE(User::Press(page, key_info_page::NextKey));
        }
        EXPECT_EQ(core->GetTime(), 0) << "after the last key comes the first";
    }
    ASSERT_TRUE(Press(tracks_page::Horizontal, PageCOMTracks));
    // Five seconds is 24000 ticks, a place without a key. The spinner must then follow the time
    // and not stay at the last key shown.
    core->SetTime(5 * SECOND);
    ProcessMessages();
    EXPECT_EQ(ReadWholeSpinner(page, key_info_page::TimeSpinner), 5 * SECOND)
        << "the time, also where there is no key";
}

TEST_F(KeyPages, SectionsEditTheKeyOfTheTime) {
    KavMaster& rig = MakeMovingRig({.props = {1, 0, 0}});
    Open(rig, part::LeftArm, 3);
    OpenPage(PageKeyInfo);
    const HWND values = Section(0, key_params_section::Dialog);
    // Looks the key up at each call, as setting keys and undoing may replace the array that a kept
    // reference would point into.
    const auto tension = [&](int key = 0) {
        return GetPartKeyTrack(*rig.records.record, part::LeftArm)->keys[key].tcb.tension;
    };
    const float before = tension();
    // The numbers count from where the drag began and don't add up: from a tension of 25 the drag
    // passes 30 and ends at 25 + 15 = 40. It is one undo step, however many stops it has.
    ASSERT_TRUE(HostUser::Spin(values, key_params_section::TensionSpinner, {5, 15}));
    EXPECT_EQ(tension(), 40);
    // With false the drag is given up. The tension returns to 40, and no step is recorded: the
    // single undo that follows goes right back to the value before the first drag.
    ASSERT_TRUE(HostUser::Spin(values, key_params_section::TensionSpinner, {10}, false));
    EXPECT_EQ(tension(), 40);
    ASSERT_TRUE(Undo());
    EXPECT_EQ(tension(), before);
    core->SetTime(SECOND / 2);
    // The new key lies between the first two and so has index 1. Its tension is read after it is
    // set, since the small change below is measured against it.
    ASSERT_TRUE(Press(key_info_page::SetKey, PageKeyInfo));
    const float kept = tension(1);
    ASSERT_TRUE(HostUser::Spin(values, key_params_section::TensionSpinner, {0.1}));
    EXPECT_NEAR(tension(1), kept + 0.1f, 0.01f) << "a click, at a key that left the motion as it was";
    // One undo for the spin and one for the key itself.
    for (int step : {0, 1}) ASSERT_TRUE(Undo()) << step;
    core->SetTime(0);

    INode* hand = rig.GetNode(part::LeftArm, 3);
    const Point3 place = PlaceOf(hand);
    ASSERT_TRUE(HostUser::TypeValue(values, key_params_section::ZSpinner, std::to_string(place.z + 5)));
    EXPECT_NEAR(PlaceOf(hand).z, place.z + 5, 0.1);
    ASSERT_TRUE(Undo());
    EXPECT_NEAR(PlaceOf(hand).z, place.z, 0.01);

    // A function and not a stored reference, so the limb's record is looked up again after each
    // edit.
    const auto arm = [&]() -> LimbRecord& {
        return *GetLimbRecordOfPart(*rig.records.record, part::LeftArm);
    };
    // A planted key gives the hand a blend other than 0. The section for held limbs then changes
    // this blend, and the rig's current posture has to show it at once.
    ASSERT_TRUE(Press(PlantedKey, PageKeyInfo));
    EXPECT_NE(arm().current.ikBlend, 0);
    const HWND held = Section(1, ik_key_section::Dialog);
    ASSERT_TRUE(HostUser::TypeValue(held, ik_key_section::BlendSpinner, "0.5"));
    EXPECT_FLOAT_EQ(arm().current.ikBlend, 0.5f);
    Draw("arm");
    core->SetTime(SECOND);
    rig.SetTalentFigMode(1);
    EXPECT_FALSE(HostUser::Spin(values, key_params_section::TensionSpinner, {5}))
        << "a captured person's figure has no keys";
    rig.SetTalentFigMode(0);
    EXPECT_TRUE(HostUser::Spin(values, key_params_section::TensionSpinner, {5}));
    core->SetTime(0);

    // The sections may still exist when a spine link is chosen, and their handles are still in use
    // here. The controls that make no sense for a spine must refuse input.
    HostUser::Click(rig.GetNode(part::Spine, 0));
    EXPECT_FALSE(HostUser::TypeValue(held, ik_key_section::BlendSpinner, "1")) << "a spine isn't held";
    EXPECT_FALSE(HostUser::TypeValue(values, key_params_section::ZSpinner, "1")) << "nor placed";

    HostUser::Click(rig.GetNode(part::Prop1, 0));
    const HWND prop = Section(4, prop_key_section::Dialog);
    const auto parent = [&] { return rig.records.record->props[0].keys.records[0].posSpace; };
    // Picks a parent that surely differs from the present one: 1 if it is 3, else 3. Choosing the
    // same again would prove nothing.
    const int former = parent(), other = former == 3 ? 1 : 3;
    const Matrix3 propPlace = rig.GetNode(part::Prop1, 0)->WorldMatrix(0);
    ASSERT_TRUE(User::Select(prop, prop_key_section::PlaceParent, {other}));
    EXPECT_EQ(parent(), other);
    // The key is stored relative to its parent, so it has to be recalculated on a change of
    // parent. Otherwise the prop would jump.
    EXPECT_TRUE(rig.GetNode(part::Prop1, 0)->WorldMatrix(0).Equals(propPlace, 0.02f));
    ASSERT_TRUE(Undo());
    EXPECT_EQ(parent(), former);
}

// Balance changes how the body is held, but at the key the chest has to stay put. It is compared
// with its first place, not with the one before, so small drifts over the three edits would add up
// and show.
TEST_F(KeyPages, BalanceABodyThatStaysWhereItStands) {
    KavMaster& rig = MakeWalkingRig(6);
    Open(rig, part::Horizontal);
    Press(tracks_page::Horizontal, PageCOMTracks);
    OpenPage(PageKeyInfo);
    const HWND body = Section(3, body_key_section::Dialog);
    const int time = rig.records.record->horizontalKeys.track->keys[1].time;
    core->SetTime(time);
    INode* chest = rig.GetNode(part::Spine, 3);
    const Point3 place = PlaceOf(chest);
    for (const char* balance : {"0.25", "2", "1"}) {
        // This also leaves the rig evaluated at half the key's time, so the edit can't rely on the
        // posture at the key being current.
        chest->WorldMatrix(time / 2);  // a curve is drawn
        ASSERT_TRUE(HostUser::TypeValue(body, body_key_section::BalanceSpinner, balance));
        EXPECT_LT(Length(chest->WorldMatrix(time).Translation() - place), 0.01f) << balance;
    }
}

// Cancel comes first, while the defaults are untouched, and must leave the tension at 25. OK then
// keeps the typed 40. The drag in the dialog is given up, so it must not turn 40 into 45.
TEST_F(KeyPages, DefaultsOfAKindAreKeptWithOK) {
    KavMaster& rig = MakeMovingRig();
    Open(rig, part::LeftArm, 3);
    const HWND page = OpenPage(PageKeyInfo);
    for (const int button : {IDCANCEL, IDOK}) {
        // What to do in the dialog is arranged before the right click, since the click opens the
        // dialog and may not return until it is closed.
        User::InDialog(ik_key_dialog::Dialog, [button](HWND dialog) {
            HostUser::TypeValue(dialog, key_params_section::TensionSpinner, "40");
            HostUser::Spin(dialog, key_params_section::TensionSpinner, {5}, false);
            User::Press(dialog, button);
        });
        ASSERT_TRUE(HostUser::RightClick(page, SlidingKey));
        EXPECT_EQ(ikKeyDefaults.SlidingTension, button == IDOK ? 40 : 25);
    }
    // The defaults are global, so a changed tension would reach the tests that run afterwards.
    ikKeyDefaults = {};
}

TEST_F(KeyPages, ToolsWorkOnWholeAnimations) {
    KavMaster& rig = MakeMovingRig();
    Open(rig);
    const HWND page = OpenPage(PageKeyframingTools);
    // As each box is pressed, the separate tracks of its part change, and after an undo both the
    // rig and the check mark have to show the former state. The mark is compared with before as 0
    // or 1.
    for (const auto& [check, part] :
         {std::pair{Spine, int(part::Spine)}, {Arms, part::LeftArm}, {Toes, part::LeftToes}}) {
        SCOPED_TRACE(check);
        const int before = rig.GetSeparateTracks(part);
        ASSERT_TRUE(User::Press(page, check));
        EXPECT_NE(rig.GetSeparateTracks(part), before);
        ASSERT_TRUE(Undo());
        EXPECT_EQ(rig.GetSeparateTracks(part), before);
        EXPECT_EQ(IsDlgButtonChecked(page, check), unsigned(before));
    }
    // The button toggles: the first press holds the arm and the second lets it go. The toolbar has
    // to show the state that the limb's record has.
    ASSERT_TRUE(User::Press(page, AnchorRightArm));
    EXPECT_TRUE(GetLimbRecordOfPart(*rig.records.record, part::RightArm)->holdFlag);
    EXPECT_TRUE(IsToolbarChecked(page, UpperToolbar, AnchorRightArm));
    ASSERT_TRUE(User::Press(page, AnchorRightArm));
    EXPECT_FALSE(GetLimbRecordOfPart(*rig.records.record, part::RightArm)->holdFlag);

    ASSERT_TRUE(User::Press(page, MultipleKeys));
    const HWND many = User::Find(multiple_keys_dialog::Dialog);
    ASSERT_TRUE(many);
    // Without a chosen track there is nothing to select, so the button stays unavailable until the
    // boxes below are pressed.
    EXPECT_FALSE(User::Press(many, multiple_keys_dialog::SelectButton)) << "no tracks are chosen";
    for (int box :
         {multiple_keys_dialog::LeftLeg, multiple_keys_dialog::TouchDown, multiple_keys_dialog::LiftOff,
          multiple_keys_dialog::Inside, multiple_keys_dialog::Outside})
        ASSERT_TRUE(User::Press(many, box));
    ASSERT_TRUE(User::Press(many, multiple_keys_dialog::SelectButton));
    const KeyTrack& leg = *GetPartKeyTrack(*rig.records.record, part::LeftLeg);
    EXPECT_TRUE(leg.keys[0].selected && leg.keys[1].selected);
    EXPECT_FALSE(GetPartKeyTrack(*rig.records.record, part::Spine)->keys[0].selected);
    ASSERT_TRUE(User::Press(many, multiple_keys_dialog::DeselectButton));
    EXPECT_FALSE(leg.keys[0].selected);
    // The dialog remains open while another rig is chosen. It must act on the rig that the panel
    // shows now and not on the one for which it was opened, whose keys stay deselected.
    KavMaster& other = MakeMovingRig();
    HostUser::Click(other.GetNode(part::Spine, 0));
    ASSERT_TRUE(User::Press(many, multiple_keys_dialog::SelectButton));
    EXPECT_TRUE(GetPartKeyTrack(*other.records.record, part::LeftLeg)->keys[0].selected) << "the panel's rig";
    EXPECT_FALSE(leg.keys[0].selected);
    // Back to the first rig, because the page's tools below are checked on its keys.
    HostUser::Click(rig.GetNode(part::Spine, 0));
    User::Close(many);

    ASSERT_TRUE(User::Press(page, ClearAll));
    EXPECT_EQ(CountKeys(rig, part::Spine), 0);
    ASSERT_TRUE(Undo());
    EXPECT_EQ(CountKeys(rig, part::Spine), 2);
    ASSERT_TRUE(HostUser::PickFlyoff(page, Mirror, 1));
    ASSERT_TRUE(HostUser::PickFlyoff(page, Mirror, 0));
}

// Built-in poses are loaded first, so that there is a pose before the new one to step back to and
// the count has a known start. Creating adds one pose and deleting removes one, which brings the
// count back to before.
TEST_F(KeyPages, TwistPosesAreMadeChangedAndChosen) {
    KavMaster& rig = MakeMovingRig({.forearmTwists = 2, .upperarmTwists = 2});
    Open(rig, part::LeftArm, 1);
    const HWND page = OpenPage(PageTwistPoses);
    ASSERT_TRUE(User::Press(page, twist_poses_page::BuiltInPoses));
    const int before = rig.NumTwistPoses(part::LeftArm);
    ASSERT_TRUE(User::Press(page, twist_poses_page::CreatePose));
    EXPECT_EQ(rig.NumTwistPoses(part::LeftArm), before + 1);
    // Kept from here on, so that the spin, its undo and the step back are measured against the
    // pose just made.
    const int current = GetCurrentTwistPoseIndex(rig, part::LeftArm);
    ASSERT_TRUE(HostUser::Spin(page, twist_poses_page::TwistSpinner, {10, 30}));
    EXPECT_EQ(rig.GetTwistPoseTwist(part::LeftArm, current), 30);
    ASSERT_TRUE(Undo());
    EXPECT_NE(rig.GetTwistPoseTwist(part::LeftArm, current), 30);
    ASSERT_TRUE(User::Press(page, twist_poses_page::PreviousPose));
    EXPECT_EQ(GetCurrentTwistPoseIndex(rig, part::LeftArm), current - 1);
    ASSERT_TRUE(User::Press(page, twist_poses_page::DeletePose));
    EXPECT_EQ(rig.NumTwistPoses(part::LeftArm), before);

    // Link 2 is the forearm, for which no poses can be created. Its bias is a single value of the
    // forearm's twist part and can still be typed.
    HostUser::Click(rig.GetNode(part::LeftArm, 2));
    EXPECT_FALSE(User::Press(page, twist_poses_page::CreatePose)) << "forearms have a bias only";
    ASSERT_TRUE(HostUser::TypeValue(page, twist_poses_page::BiasSpinner, "0.25"));
    EXPECT_FLOAT_EQ(rig.GetTwistBias(part::LeftForearmTwist), 0.25f);
}

}  // namespace
}  // namespace kavel
