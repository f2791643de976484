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
        {"row == 1", "1: =: 1 (expected: MultipleFSParams)"},
        {"(getPropNames row)[2]", "#paramStrideWidth"},
    };
    for (const auto& [script, answer] : STEPS) EXPECT_EQ(Run(script), answer) << script;
}

TEST_F(ScriptedFootsteps, LetARigWalk) {
    Use(MakeRig());
    EXPECT_EQ(Run("com.footstepMode = true; com.footstepMode"), "true");
    EXPECT_EQ(Run("kavel.addMultipleFootprints com (kavel.getMultipleFSParams #walk)"), "ok");
    EXPECT_EQ(Run("kavel.newFootprintKeys com"), "ok");
    EXPECT_EQ(Run("com.footstepMode = false; com.footstepMode"), "false");
    const std::string END = "within time:60f { kavel.getTransform rig #pos }";
    EXPECT_EQ(Run("a = within time:0f { kavel.getTransform rig #pos }; b = " + END + "; b[1] - a[1] > 50"),
              "true")
        << "it has come " << Run("b");
    EXPECT_EQ(Run("steps = (kavel.getNode com #footprints).controller; (kavel.getKey steps 2).side == "
                  "(kavel.getKey steps 3).side"),
              "false");
    EXPECT_EQ(Run("kavel.moveKeys steps 10f; c = within time:70f { kavel.getTransform rig #pos }; c == b"),
              "true")
        << "the rig walks " << Run("c") << " where its footsteps went, before " << Run("b");
}

TEST_F(ScriptedFootsteps, GoOnWithTheOtherFootAlsoAfterThoseOfAnotherRig) {
    Use(MakeRig());
    Run("function walk who { who.footstepMode = true; row = kavel.getMultipleFSParams #walk; row.numFootsteps = 5\n"
        "kavel.addMultipleFootprints who row; kavel.newFootprintKeys who; who.footstepMode = false }\n"
        "walk com; walk (kavel.createNew 180 0 [0, 90, 0]).controller; walk com");
    EXPECT_EQ(Run("steps = (kavel.getNode com #footprints).controller; (kavel.getKey steps 5).side == "
                  "(kavel.getKey steps 6).side"),
              "false");
}

TEST_F(ScriptedFootsteps, NeverOverlap) {
    Use(MakeRig());
    Run("com.footstepMode = true; row = kavel.getMultipleFSParams #walk; kavel.addMultipleFootprints com row\n"
        "steps = (kavel.getNode com #footprints).controller; count = keyCount steps\n"
        "place = matrix3 [1, 0, 0] [0, 1, 0] [0, 0, 1] [50, 0, 0]; row.multiInsertInTime = true");
    for (const char* among : {"kavel.addFootprint com place append:false", "kavel.addMultipleFootprints com row"})
        EXPECT_EQ(Run("within time:10f { " + std::string(among) + " }"), "false") << among;
    EXPECT_EQ(Run("(keyCount steps) == count"), "true");
    EXPECT_EQ(Run("#[kavel.addFootprint com place, (keyCount steps) - count]"), "#[true, 1]");
}

TEST_F(ScriptedFootsteps, AreValuesThatCanBeDeleted) {
    Use(MakeRig());
    Run("com.footstepMode = true; kavel.addMultipleFootprints com (kavel.getMultipleFSParams #walk)");
    Run("kavel.newFootprintKeys com; steps = (kavel.getNode com #footprints).controller");
    Run("step = kavel.getKey steps 2; count = keyCount steps; start = step.time; next = (kavel.getKey steps "
        "3).time");
    const std::pair<const char*, const char*> STEPS[] = {
        {"step.edgeSel = 0; step.selected", "false"},
        {"step.edgeSel = 3; step.selected", "true"},
        {"step.side = #left", "1: This property can only be read: #side"},
        {"(kavel.getKey steps 3).time = 0f",
         "1: Footsteps of one foot can't overlap or touch. kavel.moveKeys moves several at once."},
        {"(kavel.getKey steps 3).time == next", "true"},
        {"delete step 1", "1: delete expects 1 argument, not 2: delete value"},
        {"(keyCount steps) == count", "true"},
        {"delete step", "ok"},
        {"(keyCount steps) == (count - 1)", "true"},
        {"step.time == next", "true"},  // it now stands for the one behind
        {"undo(); #[(keyCount steps) == count, step.time == start]", "#[true, true]"},
        {"kavel.addMultipleFootprints com (kavel.getMultipleFSParams #walk); delete step",
         "1: Give all footsteps keys first. Until then only those without keys can be deleted, and not the "
         "last of them."},
    };
    for (const auto& [script, answer] : STEPS) EXPECT_EQ(Run(script), answer) << script;
}

}  // namespace
