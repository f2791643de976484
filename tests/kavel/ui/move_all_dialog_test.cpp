// The window that shows and sets where a whole rig stands.
#include "kavel/ui/move_all_dialog.h"

#include <functional>
#include <string>

#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/ui/pivot_floater.h"
#include "kavel/ui/resources.h"
#include "platform/host/script/parser.h"
#include "tests/fixtures/panel_test.h"

namespace kavel {
namespace {

using namespace move_all_dialog;

using MoveAllDialog = PanelTest;

// Types, spins and presses in the window of move all mode and checks that the stored placement,
// the nodes of the rig and the fields of the window agree. The mode opens the window, whether it
// is entered with the panel's button or with EnterMode. A placement stays apart from the keys
// until CollapseButton puts it into them; the rig then stands where it stood and the fields return
// to zero. The same is asked of a mixdown, and the window has to close together with its rig.
TEST_F(MoveAllDialog, PlacesTheRigWithoutItsKeys) {
    KavMaster& rig = MakeMovingRig();
    Open(rig);
    ASSERT_TRUE(Press(main_page::MoveAllMode));
    const HWND window = User::Find(move_all_dialog::Dialog);
    ASSERT_TRUE(window);
    LeavePicture(window, "move_all");
    // The placement as it is stored, while the next lambda asks where a node really stands at time
    // 0. Comparing both tells a moved rig from a moved number.
    const auto place = [&] { return GetPlacement(*rig.records.record); };
    const auto comPlace = [&] { return rig.GetNode(part::Horizontal, 0)->WorldMatrix(0).Translation(); };
    const Point3 start = comPlace();

    ASSERT_TRUE(HostUser::TypeValue(window, YSpinner, "1.5"));
    EXPECT_NEAR(place().Translation().y, 1.5, 1e-4);
    EXPECT_NEAR(comPlace().y, start.y + 1.5, 1e-3);
    const Point3 moved = comPlace();
    // A full turn is added to a negative angle: -10 + 360 = 350.
    ASSERT_TRUE(HostUser::TypeValue(window, TurnSpinner, "-10"));
    EXPECT_EQ(ReadWholeSpinner(window, TurnSpinner), 350) << "never a negative angle";
    EXPECT_LT(Length(comPlace() - moved), 0.01f) << "it turns about itself";
    // The steps come back in reverse order: this undo takes the turn, the next one the way along
    // y.
    ASSERT_TRUE(Undo());
    EXPECT_EQ(ReadWholeSpinner(window, TurnSpinner), 0);
    ASSERT_TRUE(Undo());
    EXPECT_LT(Length(comPlace() - start), 0.01f);
    EXPECT_EQ(ReadSpinner(window, YSpinner), 0);
    ASSERT_TRUE(HostUser::Spin(window, XSpinner, {3, 20}, false));
    EXPECT_LT(Length(comPlace() - start), 0.01f);
    EXPECT_EQ(ReadSpinner(window, XSpinner), 0) << "a value that was given up is gone";

    ASSERT_TRUE(HostUser::Spin(window, XSpinner, {3, 20}));
    // Remembers the rig at x = 20. Collapsing has to empty the placement and still leave the rig
    // here.
    const Point3 there = comPlace();
    ASSERT_TRUE(User::Press(window, CollapseButton));
    EXPECT_LT(Length(comPlace() - there), 0.01f);
    EXPECT_LT(Length(place().Translation()), 1e-4f) << "the keys have it now";
    EXPECT_NEAR(ReadSpinner(window, XSpinner), 0, 1e-4);

    rig.EnterMode(ModeInPlace, 1);
    EXPECT_FALSE(HostUser::TypeValue(window, XSpinner, "1"));
    EXPECT_FALSE(User::Press(window, CollapseButton));
    // The mode is left before the second rig is selected, so that the window can only be closed by
    // that selection.
    rig.ExitMode(ModeInPlace, 1);
    KavMaster& other = MakeMovingRig();
    HostUser::Click(other.GetNode(part::Spine, 0), true);
    EXPECT_FALSE(IsMoveAllDialogOpen()) << "it serves one rig";
}

TEST_F(MoveAllDialog, GoesWithItsRigLikeThePivots) {
    // The case of the program's end has to stay last, because it returns from the test with both
    // windows open. The undone creation repeats undo until nothing is left, so it need not know
    // how many steps came after the rig.
    const struct {
        const char* how;
        std::function<void()> end;
    } ENDS[] = {{"deleted", [] { HostUser::PressDelete(); }},
                {"creation undone",
                 [] {
                     while (Undo()) continue;
                 }},
                {"another scene", [this] { core->ResetScene(); }},
                {"the program ends", [] {}}};
    for (const auto& [how, end] : ENDS) {
        SCOPED_TRACE(how);
        core->ResetScene();
        // Makes the creation of the rig a step of its own, without which undoing could not remove
        // it.
        theHold.Begin();
        KavMaster& rig = MakeMovingRig();
        theHold.Accept("Create");
        Open(rig, part::LeftArm, 3);
        rig.EnterMode(ModeMoveAll, 1);
        // Modes select the centre of mass, so the arm is selected again before the window of its
        // pivots opens.
        HostUser::Click(rig.GetNode(part::LeftArm, 3));
        PivotFloater::OpenFor(rig);
        EXPECT_TRUE(IsMoveAllDialogOpen() && PivotFloater::IsOpen());
        end();
        if (how == std::string("the program ends")) return;
        EXPECT_FALSE(IsMoveAllDialogOpen() || PivotFloater::IsOpen());
    }
}

TEST_F(MoveAllDialog, PutsThePlacementIntoAMixdown) {
    const std::string file = testing::TempDir() + "steps.kav";
    MakeWalkingRig().SaveKavFile(file.c_str(), true, true, nullptr, nullptr);
    KavMaster& rig = MakeRig();
    Open(rig);
    // The variable com is set here and used again by the second script, so the two have to run in
    // this order.
    run_script(("com = (findNode \"" + std::string(rig.GetNode(part::Horizontal, 0)->Name()) +
                "\").controller; appendTrackgroup com.mixer; "
                "appendClip (getTrack (getTrackgroup com.mixer 1) 1) \"" +
                file +
                "\" true 0f; "
                "com.mixerMode = true")
                   .c_str());
    rig.EnterMode(ModeMoveAll, 1);
    const HWND window = User::Find(move_all_dialog::Dialog);
    EXPECT_FALSE(User::Press(window, CollapseButton)) << "a mix has no keys for it";
    run_script("mixdown com.mixer true false 0 false 160.0; com.mixer.mixType = #mixdown");
    // The mix was changed by a script and not through the window, so pending messages are handled
    // before the spinner is used.
    ProcessMessages();
    ASSERT_TRUE(HostUser::TypeValue(window, XSpinner, "30"));
    // Looks at tick 4800, which is frame 30 at 160 ticks a frame, so the mixdown has to carry the
    // placement within the motion and not just at its start.
    const auto place = [&] { return rig.GetNode(part::Horizontal, 0)->WorldMatrix(4800).Translation(); };
    const Point3 there = place();
    ASSERT_TRUE(User::Press(window, CollapseButton));
    EXPECT_LT(Length(place() - there), 0.01f);
    EXPECT_NEAR(ReadSpinner(window, XSpinner), 0, 1e-4);
    // The undo moves the 30 from the mixdown back into the placement. Where the rig stands must
    // not change in either direction.
    ASSERT_TRUE(Undo());
    EXPECT_LT(Length(place() - there), 0.01f);
    EXPECT_NEAR(ReadSpinner(window, XSpinner), 30, 1e-3);
}

}  // namespace
}  // namespace kavel
