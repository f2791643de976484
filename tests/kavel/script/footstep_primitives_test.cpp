// Scripts lay out rows of footsteps.
#include "tests/kavel/script/rig_script_test.h"

namespace {

using namespace kavel;

using ScriptedFootsteps = RigScriptTest;

TEST_F(ScriptedFootsteps, HaveParametersForEachGait) {
    const std::pair<const char*, const char*> STEPS[] = {
        {"row = kavel.getMultipleFSParams #walk", "MultFprintParams : Walk"},
        {"kavel.getMultipleFSParams \"walk\"", "undefined"},
        {"row.numFootsteps = 8; (kavel.getMultipleFSParams #walk).numFootsteps", "8"},
        {"row.cycle1 = 15f; row.cycle1", "15f"},
        {"row.alternate = 0; row.alternate", "false"},
        {"row == (kavel.getMultipleFSParams #walk)", "true"},
        {"row == (kavel.getMultipleFSParams #run)", "false"},
        {"row == 1", "1: =1 (expected: MultipleFSParams)"},
        {"(getPropNames row)[2]", "#paramStrideWidth"},
    };
    for (const auto& [script, answer] : STEPS) EXPECT_EQ(Run(script), answer) << script;
}

}  // namespace
