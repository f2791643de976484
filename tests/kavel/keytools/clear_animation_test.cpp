#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/com_track_selection.h"
#include "platform/host/controllers/control.h"
#include "platform/host/scene/node.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

class ClearAnimation : public RigTest {
  protected:
    static int Keys(KavMaster& rig, int part) {
        return GetPartKeyTrack(*rig.records.record, part)->GetNumKeys();
    }
};

TEST_F(ClearAnimation, OfTheWholeRigLeavesItsFigure) {
    KavMaster& rig = MakeMovingRig();
    INode* object = MakeRig().GetNode(part::Horizontal, 0);
    rig.GetNode(part::RightLeg, 0)->Controller()->ReplaceReference(1, object);
    ASSERT_EQ(rig.ik.ikObjects[3], object);
    ExpectStepUndoable(rig, [&] { rig.ClearAllAnimation(); });
    int first = 0, last = 0;
    EXPECT_FALSE(GetKeyRange(*rig.records.record, &first, &last));
    EXPECT_EQ(first, -1);
    EXPECT_FALSE(rig.records.record->freeForm);
    EXPECT_EQ(rig.ik.ikObjects[3], nullptr);
}

TEST_F(ClearAnimation, OfTheSelectionTakesTheWholeTrackOfALinkAndTheChosenTracksOfTheBody) {
    KavMaster& rig = MakeMovingRig();
    LimbRecord& arm = *GetLimbRecordOfPart(*rig.records.record, part::LeftArm);
    arm.current.ikBlend = 1;
    GetCOREInterface()->Select(rig.GetNode(part::LeftArm, 1));
    GetCOREInterface()->Select(rig.GetNode(part::Horizontal, 0), false);
    comTrackSelection.trackMask = COMTurn;
    ExpectStepUndoable(rig, [&] { rig.ClearSelectedAnimation(); });
    EXPECT_EQ(Keys(rig, part::LeftArm), 0);
    EXPECT_EQ(Keys(rig, part::RightArm), 2);
    EXPECT_EQ(Keys(rig, part::Turn), 0);
    EXPECT_EQ(Keys(rig, part::Horizontal), 2);
    EXPECT_EQ(Keys(rig, part::Vertical), 2);
    EXPECT_EQ(GetLimbRecordOfPart(*rig.records.record, part::LeftArm)->current.ikBlend, 0);
}

}  // namespace
}  // namespace kavel
