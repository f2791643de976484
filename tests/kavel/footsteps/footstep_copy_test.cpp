// Copied footsteps float beside the rig's own until the user drops them on one of these. Their motion then takes the
// place of what came from there on.
#include "kavel/footsteps/footstep_copy.h"

#include "kavel/engine/skeleton_record.h"
#include "kavel/footsteps/footprint_control.h"
#include "kavel/footsteps/footstep_commands.h"
#include "kavel/plugin/part_controls.h"
#include "platform/host/edit/drag.h"
#include "platform/host/host_user.h"
#include "tests/fixtures/gait_checks.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

class CopiedFootsteps : public RigTest {
  protected:
    CopiedFootsteps() {
        core->Select(rig.GetNode(part::Footprints, 0));
        HostUser::ShowTask(MOTION_PANEL);
        core->SetLevel(1);
        for (int i = 3; i <= 6; ++i) Track().Select(i, true);
        CopySelectedFootsteps(rig);
    }

    FootprintTrack& Track() { return rig.records.record->footsteps; }
    FootprintTrack& Placement() { return GetFootstepCopy().placement->footsteps; }
    void DropOn(int footstep) {
        ToolDrag drag(Interface::TOOL_MOVE, GetNodeControl(rig, part::Footprints, 0));
        drag.Step(Track().matrices[footstep].Translation() - Placement().matrices[0].Translation());
        drag.Accept();
    }

    static constexpr int MOTION_PANEL = 4;
    KavMaster& rig = MakeWalkingRig(8);
};

TEST_F(CopiedFootsteps, AreASmallWalkOfTheirOwn) {
    SkeletonRecord& copy = *GetFootstepCopy().buffer;
    EXPECT_EQ(copy.footsteps.count, 4);
    EXPECT_EQ(copy.footsteps.GetStartTime(), 0);
    EXPECT_EQ(copy.footsteps.GetEndTime(), Track().EntryOf(6).End() - Track().EntryOf(3).start);
    EXPECT_FALSE(copy.footsteps.HasInactiveFootsteps());
}

TEST_F(CopiedFootsteps, FloatUntilTheyAreDropped) {
    BeginFootstepPaste(rig, false);
    EXPECT_EQ(rig.footsteps.footstepsChanged, 1);
    EXPECT_EQ(Track().count, 10);
    EXPECT_TRUE(Placement().startSelected.Test(3));
    EXPECT_FALSE(Track().startSelected.AnySet());

    const int target = 7, sideOfCopy = Placement().sides[0];
    ASSERT_EQ(Track().sides[target], sideOfCopy);
    ExpectStepUndoable(rig, [&] { DropOn(target); });
    EXPECT_EQ(rig.footsteps.footstepsChanged, 0);
    EXPECT_EQ(Track().count, target + 4);
    ExpectSoundGait(*rig.records.record, LegReach::AsFarAsItGoes);
}

}  // namespace
}  // namespace kavel
