// Scripts lay out rows of footsteps.
#include "kavel/plugin/master/change_notification.h"
#include "tests/kavel/script/rig_script_test.h"

namespace {

using namespace kavel;

using ScriptedFootsteps = RigScriptTest;

// Lays out footsteps by script, turns them into motion and checks where and when the feet land.
// The usual order is to enter footstepMode, add footprints, make their keys with newFootprintKeys
// and leave the mode; the footsteps are then read as keys of the #footprints controller. The
// parameters of a gait are shared: what is set through one value shows in the next
// getMultipleFSParams for the same gait, as the rows here check. They run in order, on the
// variable row that the first one sets.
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
    // a and b are places of the root at frames 0 and 60. Both stay script variables, so the later
    // check of the moved footsteps can compare with b.
    EXPECT_EQ(Run("a = within time:0f { kavel.getTransform rig #pos }; b = " + END + "; b[1] - a[1] > 50"),
              "true")
        << "it has come " << Run("b");
    EXPECT_EQ(Run("steps = (kavel.getNode com #footprints).controller; (kavel.getKey steps 2).side == "
                  "(kavel.getKey steps 3).side"),
              "false");
    // After a shift of 10 frames the rig must be at frame 70 exactly where it was at frame 60.
    EXPECT_EQ(Run("kavel.moveKeys steps 10f; c = within time:70f { kavel.getTransform rig #pos }; c == b"),
              "true")
        << "the rig walks " << Run("c") << " where its footsteps went, before " << Run("b");
}

TEST_F(ScriptedFootsteps, GoOnWithTheOtherFootAlsoAfterThoseOfAnotherRig) {
    // The number of footsteps is odd on purpose: with alternating feet, key 5 has the side of key
    // 1. A second row that began with the same foot as the first would thus repeat the side of key
    // 5 in key 6. The walk of the other rig lies between the two, so the last foot must be
    // remembered for each rig and not once for both.
    Use(MakeRig());
    Run("function walk who { who.footstepMode = true; row = kavel.getMultipleFSParams #walk; row.numFootsteps = 5\n"
        "kavel.addMultipleFootprints who row; kavel.newFootprintKeys who; who.footstepMode = false }\n"
        "walk com; walk (kavel.createNew 180 0 [0, 90, 0]).controller; walk com");
    EXPECT_EQ(Run("steps = (kavel.getNode com #footprints).controller; (kavel.getKey steps 5).side == "
                  "(kavel.getKey steps 6).side"),
              "false");
}

// The rig was moved as a whole since its motion was made, something carries it, or it is shown on the spot.
TEST_F(ScriptedFootsteps, AreWhereFeetStand) {
    Use(MakeRig());
    // miss gives the squared distance on the ground between a footstep and the foot of its side,
    // three frames after the step's time. Row 4 of a transform is its place. inPlaceMode is
    // switched off first, since one of the changes turns it on and the true place is wanted.
    Run("com.footstepMode = true; kavel.addMultipleFootprints com (kavel.getMultipleFSParams #walk)\n"
        "kavel.newFootprintKeys com; com.footstepMode = false; steps = (kavel.getNode com #footprints).controller\n"
        "function miss number { step = kavel.getKey steps number; com.inPlaceMode = false\n"
        "within time:(step.time + 3f) { part = if step.side == #left { #lleg } else { #rleg }\n"
        "foot = (kavel.getNode com part link:3).position; place = step.transform[4]; x = foot[1] - place[1]\n"
        "y = foot[2] - place[2]; x * x + y * y } }");
    // The changes are made to one rig and add up, so their order counts: the rig is moved as a
    // whole, then attached to a moving deck, then footstep 3 is shifted by 9 while the rig is
    // shown on the spot, and at last a footstep is added beyond the last one.
    const char* const CHANGES[] = {
        "com.moveAllMode = true; kavel.setTransform rig #pos [300, 200, 90] true; com.moveAllMode = false",
        "deck = newBox [9, 9, 9]; within animate:true time:0f { deck.position = [0, 0, 0] }\n"
        "within animate:true time:90f { deck.position = [900, 90, 0] }; attach rig deck",
        "com.inPlaceMode = true; step = kavel.getKey steps 3; m = step.transform; place = m[4]\n"
        "step.transform = matrix3 m[1] m[2] m[3] [place[1] + 9, place[2], place[3]]",
        "com.footstepMode = true; within time:60f { m = (kavel.getKey steps (keyCount steps)).transform; place = m[4]\n"
        "kavel.addFootprint com (matrix3 m[1] m[2] m[3] [place[1] + 50, place[2] + 12, place[3]]) }\n"
        "kavel.newFootprintKeys com; com.footstepMode = false",
    };
    for (const char* change : CHANGES) {
        // The Run in the message is evaluated when the check fails, and so doesn't make the change
        // twice in a passing test.
        ASSERT_NE(Run(change).substr(0, 3), "1: ") << Run(change);
        // One footstep from the middle and the last one are tried. The distance is squared, so 25
        // allows the foot to be 5 units off.
        for (const char* number : {"3", "keyCount steps"})
            EXPECT_EQ(Run("(miss (" + std::string(number) + ")) < 25.0"), "true")
                << change << " " << Run("miss 3");
    }
}

TEST_F(ScriptedFootsteps, NeverOverlap) {
    Use(MakeRig());
    // Both ways to add are told to insert at the script's time: the row by multiInsertInTime, the
    // single footprint by append:false. Frame 10 lies within the walk laid out here, so there is
    // no room.
    Run("com.footstepMode = true; row = kavel.getMultipleFSParams #walk; kavel.addMultipleFootprints com row\n"
        "steps = (kavel.getNode com #footprints).controller; count = keyCount steps\n"
        "place = matrix3 [1, 0, 0] [0, 1, 0] [0, 0, 1] [50, 0, 0]; row.multiInsertInTime = true");
    for (const char* among :
         {"kavel.addFootprint com place append:false", "kavel.addMultipleFootprints com row"})
        EXPECT_EQ(Run("within time:10f { " + std::string(among) + " }"), "false") << among;
    // A refused insertion must leave no part of a row behind.
    EXPECT_EQ(Run("(keyCount steps) == count"), "true");
    // Without append:false the same footprint goes behind the others, where there is room. The
    // array is computed from left to right, so the count is taken after the addition.
    EXPECT_EQ(Run("#[kavel.addFootprint com place, (keyCount steps) - count]"), "#[true, 1]");
}

// A long motion would be computed anew for each.
TEST_F(ScriptedFootsteps, LeaveTheMotionAloneWhenTheyAreSelected) {
    Use(MakeRig());
    Run("com.footstepMode = true; kavel.addMultipleFootprints com (kavel.getMultipleFSParams #walk)");
    Run("kavel.newFootprintKeys com; steps = (kavel.getNode com #footprints).controller");
    // The walk is made before this, and what it tells is already counted. The selection is
    // measured against this number, not against 0.
    const unsigned told = CountToldChanges();
    EXPECT_EQ(Run("(kavel.getKey steps 2).selected = true; (kavel.getKey steps 2).selected"), "true");
    EXPECT_EQ(CountToldChanges(), told);
}

TEST_F(ScriptedFootsteps, AreValuesThatCanBeDeleted) {
    Use(MakeRig());
    Run("com.footstepMode = true; kavel.addMultipleFootprints com (kavel.getMultipleFSParams #walk)");
    Run("kavel.newFootprintKeys com; steps = (kavel.getNode com #footprints).controller");
    // The values before any edit are kept here, for the rows to compare with. next is the time of
    // the footstep behind step.
    Run("step = kavel.getKey steps 2; count = keyCount steps; start = step.time; next = (kavel.getKey steps "
        "3).time");
    // edgeSel 0 selects no edge, 3 selects both and 2 the end alone: moving the selection by 2f
    // then leaves the start and makes the step 2f longer. A transform loses scale and mirroring
    // but keeps its place, so lengths 2, -3 and 2 come back as 1. The value goes by number: once
    // footstep 2 is deleted, step reads the time of the former third one, until undo puts the
    // deleted one back.
    const std::pair<const char*, const char*> STEPS[] = {
        {"step.edgeSel = 0; step.selected", "false"},
        {"step.edgeSel = 3; step.selected", "true"},
        {"kavel.deselectKeys steps; step.edgeSel = 2; stands = step.duration; kavel.moveKeys steps 2f "
         "#selection\n"
         "#[step.time == start, step.duration - stands]",
         "#[true, 2f]"},
        {"step.transform = matrix3 [2, 0, 0] [0, -3, 0] [0, 0, 2] [50, 9, 0]; step.transform",
         "(matrix3 [1.0, 0.0, 0.0] [0.0, 1.0, 0.0] [0.0, 0.0, 1.0] [50.0, 9.0, 0.0])"},
        {"step.transform = matrix3 [1, 0, 0] [0, 1, 0] [0, 0, -1] [50, 9, 0]; step.transform",
         "(matrix3 [1.0, 0.0, 0.0] [0.0, 1.0, 0.0] [0.0, 0.0, 1.0] [50.0, 9.0, 0.0])"},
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
        {"com.mixerMode = true; kavel.moveKeys steps 2f",
         "1: The rig's mode doesn't allow this. Leave this mode first: mixerMode"},
        {"com.mixerMode = false; com.footstepMode = true", "true"},
        {"kavel.addMultipleFootprints com (kavel.getMultipleFSParams #walk); delete step",
         "1: Give all footsteps keys first. Until then only those without keys can be deleted, and not the "
         "last of them."},
    };
    // Each row works on what the rows before it left, so a row can't be moved or taken out on its
    // own.
    for (const auto& [script, answer] : STEPS) EXPECT_EQ(Run(script), answer) << script;
}

}  // namespace
