// The pages for keys, as an animator works with them: each control changes what it names, in one undo step.
#include "kavel/keytools/key_pages.h"

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/ik_key_kinds.h"
#include "kavel/keytools/twist_poses.h"
#include "platform/windows/dialog.h"
#include "tests/fixtures/panel_test.h"

namespace kavel {
namespace {

// At the 160 ticks per frame that these tests count with, a second is 30 frames.
constexpr int SECOND = 4800;

class KeyPages : public PanelTest {
  protected:
    static int CountKeys(KavMaster& rig, int part) {
        return GetPartKeyTrack(*rig.records.record, part)->GetNumKeys();
    }
    // A section's header has the button that opens it.
    static HWND Section(int number, int dialog) {
        // The headers share the ID 420, so number tells them apart, counting from 0. The dialog is
        // looked for only once its header's button was pressed.
        User::Press(User::Find(420, number), 1514);
        return User::Find(dialog);
    }
};

// The part shown has keys at 0 and 4800. Stepping wraps round at both ends: forward from 4800
// comes to 0, and back from 0 comes to 4800.
TEST_F(KeyPages, GoFromKeyToKeyAndSetAndDeleteThem) {
    KavMaster& rig = MakeMovingRig();
    Open(rig);
    const HWND page = OpenPage(PageKeyInfo);
    ASSERT_TRUE(User::Press(page, 2083));
    EXPECT_EQ(core->GetTime(), SECOND);
    ASSERT_TRUE(User::Press(page, 2083));
    EXPECT_EQ(core->GetTime(), 0) << "after the last key comes the first";
    ASSERT_TRUE(User::Press(page, 2084));
    EXPECT_EQ(core->GetTime(), SECOND);

    // 2400 lies between the two keys, so deleting is refused until the button after it has set a
    // third key there.
    core->SetTime(SECOND / 2);
    EXPECT_FALSE(User::Press(page, 2024)) << "there is no key to delete";
    ASSERT_TRUE(User::Press(page, 2023));
    EXPECT_EQ(CountKeys(rig, part::Spine), 3);
    // The field takes frames while keys count ticks: 20 becomes 3200. The key moves there from
    // 2400 and the current time goes with it, so the page still stands on the key it edits.
    ASSERT_TRUE(HostUser::TypeValue(page, 1333, "20"));
    EXPECT_EQ(core->GetTime(), 20 * 160);
    EXPECT_EQ(GetPartKeyTrack(*rig.records.record, part::Spine)->keys[1].time, 20 * 160);
    ASSERT_TRUE(theHold.Undo());
    EXPECT_EQ(GetPartKeyTrack(*rig.records.record, part::Spine)->keys[1].time, SECOND / 2);
    // Deleting needs a key at the current time, so the time is put on the key that the undo
    // returned to 2400.
    core->SetTime(SECOND / 2);
    ASSERT_TRUE(User::Press(page, 2024));
    EXPECT_EQ(CountKeys(rig, part::Spine), 2);
    ASSERT_TRUE(theHold.Undo());
    EXPECT_EQ(CountKeys(rig, part::Spine), 3);
}

TEST_F(KeyPages, GoToTheKeysOfTheTracksOfTheCentreOfMass) {
    KavMaster& rig = MakeWalkingRig();
    Open(rig);
    const HWND page = OpenPage(PageKeyInfo);
    for (const auto& [button, part] :
         {std::pair{1138, int(part::Vertical)}, {2022, int(part::Turn)}, {1137, int(part::Horizontal)}}) {
        // From 0, the time has to stop at each key of the chosen track in turn and be 0 again
        // after the last one. That holds only if the button chose the right track and its first
        // key is at 0.
        core->SetTime(0);
        ASSERT_TRUE(Press(button, PageCOMTracks));
        for (const Key& key : GetPartKeyTrack(*rig.records.record, part)->keys) {
            EXPECT_EQ(core->GetTime(), key.time) << button;
            EXPECT_EQ(ReadWholeSpinner(page, 1333), key.time);
            ASSERT_TRUE(User::Press(page, 2083));
        }
        EXPECT_EQ(core->GetTime(), 0) << "after the last key comes the first";
    }
    ASSERT_TRUE(Press(1137, PageCOMTracks));
    core->SetTime(5 * SECOND);
    EXPECT_EQ(ReadWholeSpinner(page, 1333), 5 * SECOND) << "the time, also where there is no key";
}

TEST_F(KeyPages, SectionsEditTheKeyOfTheTime) {
    KavMaster& rig = MakeMovingRig({.props = {1, 0, 0}});
    Open(rig, part::LeftArm, 3);
    OpenPage(PageKeyInfo);
    const HWND values = Section(0, 413);
    const auto tension = [&] {
        return GetPartKeyTrack(*rig.records.record, part::LeftArm)->keys[0].tcb.tension;
    };
    const float before = tension();
    // The drag passes 5 on its way to 15. A single undo further down must bring back the first
    // value, so the whole drag may be only one step.
    ASSERT_TRUE(HostUser::Spin(values, 1081, {5, 15}));
    EXPECT_EQ(tension(), 40);
    // Ended with false, this drag leaves the value at 40 and adds nothing to undo: the undo after
    // it takes back the drag before.
    ASSERT_TRUE(HostUser::Spin(values, 1081, {10}, false));
    EXPECT_EQ(tension(), 40);
    ASSERT_TRUE(theHold.Undo());
    EXPECT_EQ(tension(), before);

    INode* hand = rig.GetNode(part::LeftArm, 3);
    const Point3 place = PlaceOf(hand);
    ASSERT_TRUE(HostUser::TypeValue(values, 1089, std::to_string(place.z + 5)));
    EXPECT_NEAR(PlaceOf(hand).z, place.z + 5, 0.1);
    ASSERT_TRUE(theHold.Undo());
    EXPECT_NEAR(PlaceOf(hand).z, place.z, 0.01);

    // The return type is written out because the lambda would otherwise give back a copy of the
    // record.
    const auto arm = [&]() -> LimbRecord& {
        return *GetLimbRecordOfPart(*rig.records.record, part::LeftArm);
    };
    ASSERT_TRUE(Press(PlantedKey, PageKeyInfo));
    EXPECT_NE(arm().current.ikBlend, 0);
    const HWND held = Section(1, 414);
    ASSERT_TRUE(HostUser::TypeValue(held, 1096, "0.5"));
    EXPECT_FLOAT_EQ(arm().current.ikBlend, 0.5f);
    Draw("arm");
    core->SetTime(SECOND);
    // The mode alone causes the refusal: the same spin at the same time works once it is off.
    rig.SetTalentFigMode(1);
    EXPECT_FALSE(HostUser::Spin(values, 1081, {5})) << "a captured person's figure has no keys";
    rig.SetTalentFigMode(0);
    EXPECT_TRUE(HostUser::Spin(values, 1081, {5}));
    core->SetTime(0);

    // The sections opened for the arm are used again here, to show that a value typed into them is
    // refused for a part it doesn't fit.
    HostUser::Click(rig.GetNode(part::Spine, 0));
    EXPECT_FALSE(HostUser::TypeValue(held, 1096, "1")) << "a spine isn't held";
    EXPECT_FALSE(HostUser::TypeValue(values, 1089, "1")) << "nor placed";

    HostUser::Click(rig.GetNode(part::Prop1, 0));
    const HWND prop = Section(4, 545);
    const auto parent = [&] { return rig.records.record->props[0].keys.records[0].posSpace; };
    // The choice must differ from what is set, or a list that does nothing would pass: 3 becomes
    // 1, and anything else becomes 3.
    const int former = parent(), other = former == 3 ? 1 : 3;
    ASSERT_TRUE(User::Select(prop, 1592, {other}));
    EXPECT_EQ(parent(), other);
    ASSERT_TRUE(theHold.Undo());
    EXPECT_EQ(parent(), former);
}

TEST_F(KeyPages, DefaultsOfAKindAreKeptWithOK) {
    KavMaster& rig = MakeMovingRig();
    Open(rig, part::LeftArm, 3);
    const HWND page = OpenPage(PageKeyInfo);
    // Cancel comes first, while the default is still 25. After OK it is 40, and a cancelled dialog
    // could no longer leave 25.
    for (const int button : {IDCANCEL, IDOK}) {
        User::InDialog(640, [button](HWND dialog) {
            HostUser::TypeValue(dialog, 1081, "40");
            User::Press(dialog, button);
        });
        ASSERT_TRUE(HostUser::RightClick(page, SlidingKey));
        EXPECT_EQ(ikKeyDefaults.SlidingTension, button == IDOK ? 40 : 25);
    }
    // The defaults are global and would outlive this test with a tension of 40.
    ikKeyDefaults = {};
}

TEST_F(KeyPages, ToolsWorkOnWholeAnimations) {
    KavMaster& rig = MakeMovingRig();
    Open(rig);
    const HWND page = OpenPage(PageKeyframingTools);
    for (const auto& [check, part] :
         {std::pair{1346, int(part::Spine)}, {1345, part::LeftArm}, {1353, part::LeftToes}}) {
        SCOPED_TRACE(check);
        const int before = rig.GetSeparateTracks(part);
        ASSERT_TRUE(User::Press(page, check));
        EXPECT_NE(rig.GetSeparateTracks(part), before);
        ASSERT_TRUE(theHold.Undo());
        EXPECT_EQ(rig.GetSeparateTracks(part), before);
        // The undo didn't come from the page, so the box has to follow the rig. Unchecked is 0 and
        // checked is 1, which lets the flag be compared directly.
        EXPECT_EQ(IsDlgButtonChecked(page, check), unsigned(before));
    }
    ASSERT_TRUE(User::Press(page, 2045));
    EXPECT_TRUE(GetLimbRecordOfPart(*rig.records.record, part::RightArm)->holdFlag);
    EXPECT_TRUE(IsToolbarChecked(page, 1067, 2045));
    ASSERT_TRUE(User::Press(page, 2045));
    EXPECT_FALSE(GetLimbRecordOfPart(*rig.records.record, part::RightArm)->holdFlag);

    ASSERT_TRUE(User::Press(page, 2104));
    const HWND many = User::Find(215);
    ASSERT_TRUE(many);
    EXPECT_FALSE(User::Press(many, 1123)) << "no tracks are chosen";
    // With these five boxes checked the leg's keys get selected and the spine's don't, so the
    // boxes really limit what the button does.
    for (int box : {1135, 1130, 1132, 1133, 1134}) ASSERT_TRUE(User::Press(many, box));
    ASSERT_TRUE(User::Press(many, 1123));
    const KeyTrack& leg = *GetPartKeyTrack(*rig.records.record, part::LeftLeg);
    EXPECT_TRUE(leg.keys[0].selected && leg.keys[1].selected);
    EXPECT_FALSE(GetPartKeyTrack(*rig.records.record, part::Spine)->keys[0].selected);
    ASSERT_TRUE(User::Press(many, 1124));
    EXPECT_FALSE(leg.keys[0].selected);
    User::Close(many);

    ASSERT_TRUE(User::Press(page, 2173));
    EXPECT_EQ(CountKeys(rig, part::Spine), 0);
    ASSERT_TRUE(theHold.Undo());
    EXPECT_EQ(CountKeys(rig, part::Spine), 2);
    ASSERT_TRUE(HostUser::PickFlyoff(page, 2127, 1));
    ASSERT_TRUE(HostUser::PickFlyoff(page, 2127, 0));
}

TEST_F(KeyPages, TwistPosesAreMadeChangedAndChosen) {
    KavMaster& rig = MakeMovingRig({.forearmTwists = 2, .upperarmTwists = 2});
    Open(rig, part::LeftArm, 1);
    const HWND page = OpenPage(PageTwistPoses);
    ASSERT_TRUE(User::Press(page, 1211));
    const int before = rig.NumTwistPoses(part::LeftArm);
    ASSERT_TRUE(User::Press(page, 1635));
    EXPECT_EQ(rig.NumTwistPoses(part::LeftArm), before + 1);
    const int current = GetCurrentTwistPoseIndex(rig, part::LeftArm);
    ASSERT_TRUE(HostUser::Spin(page, 1642, {10, 30}));
    EXPECT_EQ(rig.GetTwistPoseTwist(part::LeftArm, current), 30);
    ASSERT_TRUE(theHold.Undo());
    EXPECT_NE(rig.GetTwistPoseTwist(part::LeftArm, current), 30);
    // On this page the button steps back by one pose, not to a key, so the index falls by one.
    ASSERT_TRUE(User::Press(page, 2084));
    EXPECT_EQ(GetCurrentTwistPoseIndex(rig, part::LeftArm), current - 1);
    ASSERT_TRUE(User::Press(page, 1210));
    EXPECT_EQ(rig.NumTwistPoses(part::LeftArm), before);

    // Link 2 of the arm is the forearm. No pose can be added for it, yet its bias can be typed,
    // and that is kept under LeftForearmTwist rather than under the arm.
    HostUser::Click(rig.GetNode(part::LeftArm, 2));
    EXPECT_FALSE(User::Press(page, 1635)) << "forearms have a bias only";
    ASSERT_TRUE(HostUser::TypeValue(page, 1083, "0.25"));
    EXPECT_FLOAT_EQ(rig.GetTwistBias(part::LeftForearmTwist), 0.25f);
}

}  // namespace
}  // namespace kavel
