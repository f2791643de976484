// A rig bears the name of its centre of mass.
#include "kavel/plugin/undo/rig_undo.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

using RigName = RigTest;

TEST_F(RigName, ReachesTheOtherNodesOnlyOnDemand) {
    KavMaster& rig = MakeRig();
    INode* head = rig.GetNode(part::Head, 0);
    const std::string before = head->Name();
    rig.SetRootName("Ann", false);
    EXPECT_STREQ(rig.GetRootName(), "Ann");
    EXPECT_EQ(head->Name(), before);
    EXPECT_FALSE(rig.IsKavelDeleted());
    rig.SetRootName("Bob", true);
    EXPECT_STREQ(head->Name(), "Bob Head");
    rig.SetRootName(nullptr, true);
    EXPECT_STREQ(rig.GetRootName(), "Bob");
}

TEST_F(RigName, LeavesAPoseThatHasNoKeys) {
    KavMaster& rig = MakeMovingRig();
    INode* hand = rig.GetNode(part::LeftArm, 3);
    core->Select(hand);
    ASSERT_TRUE(HostUser::Drag(Interface::TOOL_MOVE, {{3, 4, 9}}));
    const Point3 place = PlaceOf(hand);
    hand->WorldMatrix(4800);  // somebody looks at another time
    {
        const RigEdit edit(rig, 0, 0);
        rig.SetRootName("Ann", true);
    }
    EXPECT_LT(Length(PlaceOf(hand) - place), 0.01f);
}

}  // namespace
