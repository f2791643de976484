/*
 * Runs one script that turns a tail link at frames 0 and 30, then zeroes the tail at 30, and reads
 * the link's direction at both: the turn has to last at 0 and be gone at 30.
 */
#include "tests/kavel/script/rig_script_test.h"

namespace {

using AnimationPrimitives = RigScriptTest;

TEST_F(AnimationPrimitives, ChangeAChainAtTheTimeSlider) {
    Use(MakeRig({.tailLinks = 3}));
    EXPECT_EQ(Run("tail = kavel.getNode com #tail link:2\n"
                  "within animate:true { for f in #[0f, 30f] { within time:f {\n"
                  "    kavel.setTransform tail #rotation (quat 0 0.6 0 0.8) true } } }\n"
                  "within animate:true time:30f { kavel.zeroAll tail }\n"
                  "function rises f { within time:f { tail.transform[1][3] > 0 } }\n"
                  "#[rises 0f, rises 30f]"),
              "#[false, true]");
}

}  // namespace
