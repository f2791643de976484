// A rig bears the name of its centre of mass.
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

using RigName = RigTest;

// Renames a rig twice and checks that its other nodes follow only when the second argument is
// true.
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
    // A null name is ignored: the rig stays Bob.
    rig.SetRootName(nullptr, true);
    EXPECT_STREQ(rig.GetRootName(), "Bob");
}

}  // namespace
