/*
 * Drives the choice of the body's tracks through the rig's methods, the toggling commands and the
 * buttons of the page, and checks that they agree. Without the lock one track is chosen at a time
 * and brings its own tool; with it, tracks add up. The same page also selects parts of the other
 * side. Selection, tool and axis limit belong to the host, so a choice made on the rig is read
 * back from there too.
 */
#include "kavel/ui/motion_panel.h"

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/display_settings.h"
#include "kavel/keytools/com_track_selection.h"
#include "kavel/keytools/host_tool.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/keying/chosen_com_tracks.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/resources.h"
#include "platform/host/edit/hold.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/scene/node.h"
#include "platform/windows/dialog.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

using namespace tracks_page;

class COMTracks : public RigTest {};

// Without the lock, values outside the single tracks do no harm to the choice: 8 ends as 1, and 7
// leaves the 3 that was chosen before.
TEST_F(COMTracks, WithoutTheLockOneTrackWithItsTool) {
    KavMaster& rig = MakeRig();
    Interface* host = GetCOREInterface();
    // Set to another axis first, so that XY below can only come from choosing the track.
    host->SetAxisLimit(Interface::AXIS_Z);
    rig.SetTrackSelection(8);
    EXPECT_EQ(rig.GetTrackSelection(), 1);
    EXPECT_TRUE(rig.GetNode(part::Horizontal, 0)->Selected());
    EXPECT_EQ(host->CurrentMode()->Class(), CLASS_MOVE);
    EXPECT_EQ(host->AxisLimit(), Interface::AXIS_XY);
    ToggleCOMTrack(rig, COMTurn);
    EXPECT_EQ(rig.GetTrackSelection(), 3);
    EXPECT_EQ(host->CurrentMode()->Class(), CLASS_ROTATE);
    rig.SetTrackSelection(7);
    EXPECT_EQ(rig.GetTrackSelection(), 3);
    EXPECT_FALSE(theHold.Holding());
}

// The lock lets the turn join the horizontal track, and the selection reads 5. The tool stays that
// of moving, although the turn alone would bring the rotate tool.
TEST_F(COMTracks, WithTheLockAnyCombination) {
    KavMaster& rig = MakeRig();
    rig.SetTrackSelection(1);
    rig.SetLockCom(true);
    ToggleCOMTrack(rig, COMTurn);
    EXPECT_EQ(rig.GetTrackSelection(), 5);
    EXPECT_EQ(GetCOREInterface()->CurrentMode()->Class(), CLASS_MOVE);
    ToggleCOMTrack(rig, COMVertical);
    EXPECT_TRUE(IsCOMTrackActionChecked(rig, rig_actions::VerticalTrack));
    rig.SetLockCom(false);
    EXPECT_EQ(rig.GetTrackSelection(), 4);
}

// The spine has no other side, so it stays selected in both commands. The opposite command swaps
// left for right, and the symmetrical one keeps both: two arms and the spine make 3.
TEST_F(COMTracks, PartsOfTheOtherSideAreSelected) {
    KavMaster& rig = MakeRig();
    Interface* host = GetCOREInterface();
    INode *left = rig.GetNode(part::LeftArm, 1), *right = rig.GetNode(part::RightArm, 1);
    INode* spine = rig.GetNode(part::Spine, 0);
    host->Select(left);
    host->Select(spine, false);
    SelectOppositeParts(rig);
    EXPECT_TRUE(right->Selected() && spine->Selected() && !left->Selected());
    SelectSymmetricalParts(rig);
    EXPECT_TRUE(right->Selected() && spine->Selected() && left->Selected());
    EXPECT_EQ(host->SelectedCount(), 3);

    // The commands are given only the first rig but go by the whole selection, so the leg of the
    // partner changes sides as well. One arm and one leg with their opposites make 4.
    KavMaster& partner = MakeRig();
    host->Select(left);
    host->Select(partner.GetNode(part::LeftLeg, 1), false);
    SelectOppositeParts(rig);
    EXPECT_TRUE(right->Selected() && partner.GetNode(part::RightLeg, 1)->Selected());
    SelectSymmetricalParts(rig);
    EXPECT_TRUE(left->Selected() && partner.GetNode(part::LeftLeg, 1)->Selected());
    EXPECT_EQ(host->SelectedCount(), 4);
}

TEST_F(COMTracks, AreChosenOnTheirPage) {
    KavMaster& rig = MakeRig();
    GetMotionPanel().panelMaster = &rig;
    HWND page = CreateDialogParam(resourceLibrary, tracks_page::Dialog, core->MainWindow(),
                                  COMTrackRolloutProc, reinterpret_cast<LPARAM>(&rig));
    ASSERT_TRUE(page);
    // The toolbar and its button are borrowed from the host and must be released, so the state is
    // copied before that.
    const auto shows = [&](int id) {
        ICustToolbar* toolbar = GetICustToolbar(GetDlgItem(page, Toolbar));
        ICustButton* button = toolbar->Button(id);
        const bool isChecked = button->Checked();
        ReleaseICustButton(button);
        ReleaseICustToolbar(toolbar);
        return isChecked;
    };
    EXPECT_TRUE(User::Press(page, Turn));
    RefreshAfterCOMTrackChange(rig);  // as the host's callbacks do while the panel is open
    EXPECT_TRUE(shows(Turn) && !shows(Horizontal));
    EXPECT_TRUE(User::Press(page, Turn));
    EXPECT_TRUE(shows(Turn)) << "one track stays chosen";
    EXPECT_TRUE(User::Press(page, CombineTracks));
    EXPECT_TRUE(User::Press(page, Horizontal));
    EXPECT_TRUE(shows(Turn) && shows(Horizontal) && shows(CombineTracks));
    // The same 5 as when the tracks are combined through the rig itself.
    EXPECT_EQ(rig.GetTrackSelection(), 5);
    // Replaces the selection of the body by an arm, which is why no track button is lit at the
    // end.
    core->Select(rig.GetNode(part::LeftArm, 1));
    EXPECT_TRUE(User::Press(page, OppositeParts));
    EXPECT_TRUE(rig.GetNode(part::RightArm, 1)->Selected());
    EXPECT_TRUE(User::Press(page, CombineTracks));
    EXPECT_FALSE(shows(Turn) || shows(Horizontal) || shows(CombineTracks))
        << "nothing of the centre is selected";
    DestroyWindow(page);
}

TEST_F(COMTracks, GiveWayToFootstepsAndBack) {
    KavMaster& rig = MakeWalkingRig();
    INode* steps = rig.GetNode(part::Footprints, 0);
    // Footsteps start out not shown, so the check that their node is not hidden proves that the
    // mode brings them up.
    SetDisplayFootsteps(rig, 0);
    EnterFigureMode(rig);
    ToggleFootstepMode(rig);
    // Both bits are compared at once: footstep mode must be on and the figure mode entered before
    // it must be off.
    EXPECT_EQ(rig.GetActiveModes() & (ModeFigure | ModeFootstep), ModeFootstep);
    EXPECT_TRUE(steps->Selected() && core->SelectedCount() == 1);
    EXPECT_FALSE(steps->Hidden());
    // Selected by hand, so that leaving the mode has a footstep to deselect.
    rig.records.record->footsteps.Select(1, true);
    ToggleFootstepMode(rig);
    EXPECT_FALSE(rig.GetActiveModes() & ModeFootstep);
    EXPECT_FALSE(rig.records.record->footsteps.IsSelected(1));
    // On the way back the body takes the place of the footsteps as the only selected node.
    EXPECT_TRUE(rig.GetNode(part::Horizontal, 0)->Selected() && core->SelectedCount() == 1);
    EXPECT_FALSE(theHold.Holding());
}

}  // namespace
}  // namespace kavel
