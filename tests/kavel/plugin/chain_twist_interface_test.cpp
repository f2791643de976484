// Commands on the twist of a chain key what they changed while the host sets keys.
#include <climits>

#include "kavel/engine/part_accessors.h"
#include "kavel/engine/skeleton_record.h"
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

}  // namespace
