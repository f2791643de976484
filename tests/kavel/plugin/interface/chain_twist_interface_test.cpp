// Commands on the twist of a chain key what they changed while the host sets keys.
#include <climits>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/edit/animate.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

using ChainTwist = RigTest;

TEST_F(ChainTwist, IsKeyedOnlyWhileTheHostSetsKeys) {
    KavMaster& rig = MakeMovingRig();
    const int now = TicksPerSecond / 2;
    core->SetTime(now);
    const auto hasKey = [&] { return GetPartKeyTrack(*rig.records.record, part::Spine)->HasKeyAtTime(now); };
    rig.ZeroAll(part::Spine);
    EXPECT_FALSE(hasKey());
    const AnimateScope animate(true);
    for (int part : {INT_MIN, -1, int(part::LeftArm), int(part::Tail), 200, INT_MAX}) {
        rig.ZeroTwist(part);
        rig.SmoothTwist(part, 0.5f);
    }
    EXPECT_FALSE(hasKey());
    rig.ZeroAll(part::Spine);
    EXPECT_TRUE(hasKey());
}

// Also where each has keys of its own, and whatever time the rig was last asked for.
TEST_F(ChainTwist, IsKeyedOnAllLinksTogether) {
    KavMaster& rig = MakeMovingRig();
    rig.SetSeparateTracks(part::Spine, 1);
    const int now = TicksPerSecond / 2;
    core->SetTime(now);
    rig.GetNode(part::Head, 0)->WorldMatrix(0);
    const AnimateScope animate(true);
    rig.ZeroAll(part::Spine);
    rig.evaluation.evalValid = 0;
    const auto length = [&](int link) { return rig.GetNode(part::Spine, link)->WorldMatrix(now).Row(0); };
    for (int link : {1, 2, 3}) EXPECT_GT(Dot(length(link - 1), length(link)), 0.9999f) << link;
    EXPECT_LT(rig.GetNode(part::Spine, 3)->WorldMatrix(0).Row(0).z, 0.99f) << "other keys stay";
}

}  // namespace
