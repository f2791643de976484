#include "kavel/keytools/com_track_selection.h"

#include "kavel/core/part_ids.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

class COMTracks : public RigTest {};

TEST_F(COMTracks, WithoutTheLockOneTrackWithItsTool) {
    KavMaster& rig = MakeRig();
    Interface* host = GetCOREInterface();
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

TEST_F(COMTracks, WithTheLockAnyCombination) {
    KavMaster& rig = MakeRig();
    rig.SetTrackSelection(1);
    rig.SetLockCom(true);
    ToggleCOMTrack(rig, COMTurn);
    EXPECT_EQ(rig.GetTrackSelection(), 5);
    EXPECT_EQ(GetCOREInterface()->CurrentMode()->Class(), CLASS_MOVE);
    ToggleCOMTrack(rig, COMVertical);
    EXPECT_TRUE(IsCOMTrackActionChecked(rig, 40020));
    rig.SetLockCom(false);
    EXPECT_EQ(rig.GetTrackSelection(), 4);
}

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
}

}  // namespace
}  // namespace kavel
