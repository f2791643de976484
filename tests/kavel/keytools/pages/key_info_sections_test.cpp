// The sections of the key-info page for held limbs and for the head's target.
#include "kavel/keytools/pages/key_info_sections.h"
#include "kavel/keytools/pages/head_target_section.h"
#include "kavel/keytools/pages/ik_key_controls.h"

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/followed_node_picks.h"
#include "kavel/keytools/pages/key_info_selection.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/core/progress.h"
#include "platform/host/panels/spinner.h"
#include "platform/host/scene/node.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

using namespace ik_key_section;

// Tests two sections of the key-info page on their own, without the page around them. Open creates
// a section and registers it with the motion panel, and Show selects parts and fills in the shared
// selection state that the sections read. A test then calls the update function or works the
// controls, and checks both the window and the rig's records. Since the panel and selection state
// is global, the fixture resets it when a test ends.
class KeySections : public RigTest {
  protected:
    // Otherwise the next test would start with pointers to this test's rig and window.
    ~KeySections() override {
        keyInfoSections = {};
        keyInfoSelection = {};
        GetMotionPanel() = {};
    }
    // As the page does when it opens.
    HWND Open(int dialog, DLGPROC procedure) {
        // The master is set before the window exists and is also passed as its creation parameter;
        // the interface and the page's window are filled in afterwards.
        GetMotionPanel().panelMaster = &rig;
        HWND section = CreateDialogParam(resourceLibrary, dialog, core->MainWindow(), procedure,
                                         reinterpret_cast<LPARAM>(&rig));
        GetMotionPanel().panelInterface = core;
        GetMotionPanel().pages[PageKeyInfo].window = section;
        return section;
    }
    // What the panel derives from the selection.
    void Show(std::vector<int> parts, int mode) {
        core->ClearSelection();
        for (int part : parts) core->Select(rig.GetNode(part, 0), false);
        // A single part is named directly and several give -1, while the group part is the first
        // in the list. The list must therefore not be empty.
        keyInfoSelection.selectedPart = parts.size() == 1 ? parts[0] : -1;
        keyInfoSelection.selectedGroupPart = parts[0];
        keyInfoSelection.limbOrDigitSelectionOnly = mode == 3;
        keyInfoSelection.keyInfoMode = mode;
        keyInfoSelection.currentKey = 0;
        keyInfoSelection.selectedLinkTrack = 0;
    }
    // Three answers are possible: checked, unchecked, or indeterminate when the limbs differ.
    static int State(HWND section, int button) {
        return int(SendMessage(GetDlgItem(section, button), BM_GETCHECK, 0, 0));
    }
    static bool Enabled(HWND section, int control) { return IsWindowEnabled(GetDlgItem(section, control)); }
    static bool IsBlank(HWND section, int id) {
        ISpinnerControl* spinner = GetISpinner(GetDlgItem(section, id));
        const bool isBlank = spinner->HasNoValue();
        ReleaseISpinner(spinner);
        return isBlank;
    }

    KavMaster& rig = MakeMovingRig();
};

TEST_F(KeySections, ShowHowTheSelectedLimbsAreHeld) {
    // The procedure does nothing, because the test calls the section's functions itself.
    HWND section = Open(ik_key_section::Dialog, [](HWND, unsigned, WPARAM, LPARAM) -> LRESULT { return 0; });
    ASSERT_TRUE(section);
    InitIKKeyRollout(section);
    // Only the left leg is planted, and only at time 0. The cases below depend on both.
    rig.SetPlantedKey(0, rig.GetNode(part::LeftLeg, 2));

    Show({part::LeftLeg}, 3);
    UpdateIKKeyRollout(rig);
    EXPECT_TRUE(Enabled(section, BlendSpinner) && Enabled(section, JoinPivot) &&
                Enabled(section, PivotButton));
    EXPECT_EQ(ReadSpinner(section, BlendSpinner), 1);
    EXPECT_EQ(State(section, ObjectSpace), BST_CHECKED);
    EXPECT_EQ(State(section, JoinPivot), BST_CHECKED);

    // The right leg isn't planted, so the blend differs between the two and the space buttons
    // can't show one answer.
    Show({part::LeftLeg, part::RightLeg}, 3);
    UpdateIKKeyRollout(rig);
    EXPECT_TRUE(Enabled(section, BlendSpinner) && IsBlank(section, BlendSpinner));
    EXPECT_EQ(State(section, BodySpace), BST_INDETERMINATE);
    EXPECT_FALSE(Enabled(section, JoinPivot) || Enabled(section, PivotButton)) << "one of them is free";

    Show({part::LeftLeg}, 3);
    // Half a second in, the leg has no key, so there is nothing to edit until the time goes back
    // to 0.
    core->SetTime(TicksPerSecond / 2);
    UpdateIKKeyRollout(rig);
    EXPECT_FALSE(Enabled(section, BlendSpinner) || Enabled(section, ObjectSpace)) << "no key is here";
    core->SetTime(0);
    UpdateIKKeyRollout(rig);
    ShowSpinner(section, BlendSpinner, 0.25);
    // The spinner already shows 0.25; the handler reads it and writes it to the key. The undo
    // state is saved first, so that the old blend can come back.
    ExpectUndoable(rig, [&] {
        SaveUndo(rig, 0);
        OnIKSpinnerChanged(rig, BlendSpinner);
    });
    EXPECT_EQ(rig.records.record->legs[1].keys.records[0].ikBlend, 0.25f);

    Show({part::Spine}, 1);
    UpdateIKKeyRollout(rig);
    EXPECT_TRUE(IsBlank(section, BlendSpinner) && !Enabled(section, BlendSpinner));
    DestroyWindow(section);
}

TEST_F(KeySections, LetTheUserClickWhatALimbFollows) {
    INode* ball = AddBox("Ball", Point3(100, 0, 50), nullptr, 20);
    // Fingers stand for their arm here: the pick changes the arm's flag and the object it follows.
    Show({part::LeftFingers}, 3);
    AttachCMode pick(rig);
    // Set on purpose, to see that starting the pick clears it.
    rig.records.record->arms[1].holdFlag = 1;
    core->StartPick(&pick);
    EXPECT_NE(CurrentPrompt(), "");
    EXPECT_FALSE(rig.records.record->arms[1].holdFlag);
    // The selection changes while the pick is running. The click must still serve the left arm,
    // for which the pick was started.
    Show({part::RightArm}, 3);  // the prompt still names the left one
    EXPECT_TRUE(HostUser::Click(ball));
    Show({part::LeftFingers}, 3);
    EXPECT_EQ(rig.ik.ikObjects[0], ball);
    EXPECT_EQ(CurrentPrompt(), "");
    // After a successful pick the host is back in its move mode rather than still picking.
    EXPECT_EQ(core->CurrentMode()->Class(), CLASS_MOVE);

    // Its own hand follows it: refused. Held keys are not let go without a question.
    core->StartPick(&pick);
    HostUser::Click(rig.GetNode(part::LeftArm, 3));
    EXPECT_EQ(rig.ik.ikObjects[0], ball);
    core->EndPick();
    // A planted key makes letting go of the object a loss, which is why the question comes up.
    rig.SetPlantedKey(0, rig.GetNode(part::LeftArm, 3));
    // A click on nothing asks to follow no object. With No the ball stays; with Yes it is let go.
    for (int answer : {IDNO, IDYES}) {
        User::AnswerBox(answer);
        core->StartPick(&pick);
        HostUser::Click(nullptr);
        EXPECT_EQ(rig.ik.ikObjects[0], answer == IDNO ? ball : nullptr);
    }
    // The undo has to bring back the object and the key's blend of 1 together.
    EXPECT_TRUE(theHold.Undo());
    EXPECT_EQ(rig.ik.ikObjects[0], ball);
    EXPECT_EQ(rig.records.record->arms[1].keys.records[0].ikBlend, 1);
}

TEST_F(KeySections, TurnTheHeadToItsTarget) {
    HWND section = Open(head_target_section::Dialog, HeadTargetRolloutProc);
    ASSERT_TRUE(section);
    INode* ball = AddBox("Ball", Point3(90, 60, 60), nullptr, 20);
    // The cosine of the angle between the head's second axis and the direction to the ball: 1
    // means it points straight there, and 0.999 is within about 2.6 degrees.
    const auto facing = [&] {
        const Matrix3 head = rig.GetNode(part::Head, 0)->WorldMatrix(0);
        return Dot(head.Row(1), Normalize(PlaceOf(ball) - head.Translation()));
    };
    Show({part::Head}, 6);
    UpdateHeadTargetRollout(rig);
    EXPECT_TRUE(Enabled(section, head_target_section::HeadSpinner));
    const float before = facing();

    // The button starts a pick, and the click on the ball ends it.
    EXPECT_TRUE(User::Press(section, Follow));
    EXPECT_TRUE(HostUser::Click(ball));
    EXPECT_EQ(rig.GetHeadObject(), ball);
    UpdateHeadTargetRollout(rig);
    char name[80];
    GetWindowText(GetDlgItem(section, head_target_section::TargetName), name, sizeof name);
    EXPECT_STREQ(name, "Ball");
    EXPECT_NEAR(facing(), before, 1e-3f) << "not before a key says so";

    // The drag passes 0.5 and ends at 1, where the head must point fully at the ball.
    ExpectStepUndoable(rig, [&] { HostUser::Spin(section, head_target_section::HeadSpinner, {0.5, 1}); });
    EXPECT_GT(facing(), 0.999f);
    // A cancelled drag: the key keeps its blend of 1 and the head its direction.
    HostUser::Spin(section, head_target_section::HeadSpinner, {-1}, false);
    EXPECT_EQ(rig.records.record->headKeys.records[0].headBlend, 1);
    EXPECT_GT(facing(), 0.999f);
    // With a blend of 0 the head must be back at the angle measured at the start, although it
    // still has a target.
    ExpectStepUndoable(rig, [&] { HostUser::TypeValue(section, head_target_section::HeadSpinner, "0"); });
    EXPECT_NEAR(facing(), before, 1e-3f);
    DestroyWindow(section);
}

}  // namespace
}  // namespace kavel
