// Scripts save and load motion, with options as plain names.
#include "kavel/files/motions/motion_file.h"
#include "platform/host/controllers/control.h"
#include "platform/windows/runtime.h"
#include "tests/fixtures/seen_motion.h"
#include "tests/kavel/script/rig_script_test.h"

namespace {

using namespace kavel;

using ScriptedMotionFiles = RigScriptTest;

// What a script saves from a moving rig is read into a second rig that has no keys, directly
// through ReadMotionFile and not through a script.
TEST_F(ScriptedMotionFiles, KeepTheMotionOfARig) {
    Use(MakeMovingRig());
    const std::string file = TemporaryFolder() + "/scripted.kav";
    EXPECT_EQ(Run("kavel.saveKavFile com \"" + file + "\""), "true");
    // Made without Use, so com in the scripts still means the moving rig.
    KavMaster& still = MakeRig();
    Control* head = still.GetNode(part::Head, 0)->Controller();
    // Shows that the two keys found after loading can only have come from the file.
    EXPECT_EQ(head->NumKeys(), 0);
    ASSERT_TRUE(ReadMotionFile(*still.records.record, file.c_str(), nullptr, nullptr));
    EXPECT_EQ(head->NumKeys(), 2);
    // A file that can't be written gives false and no script error, so scripts have to look at the
    // answer.
    EXPECT_EQ(Run("kavel.saveKavFile com \"/nowhere/a.kav\""), "false");
}

// What the rig did before has no part in it.
TEST_F(ScriptedMotionFiles, AreEditedLikeMotionThatWasMadeOnTheRig) {
    // Lays eight footsteps of a walk and makes keys for them, all within footstep mode. Both rigs
    // below run it, so that the one that loads has a motion of its own to lose.
    const std::string WALK = R"(com.footstepMode = true
        row = kavel.getMultipleFSParams #walk
        row.numFootsteps = 8
        kavel.addMultipleFootprints com row
        kavel.newFootprintKeys com
        com.footstepMode = false)";
    // The quotes are part of the string, which lets the scripts below take it as a finished
    // literal.
    const std::string file = "\"" + TemporaryFolder() + "/walk.kav\"";
    // Each edit depends on more than plain keys: on a foot that falls back on its footsteps, on
    // the times of footsteps, or on a keyed body over a moved step. The turn in the third, 0.3 and
    // 0.954 as z and w, is about 35 degrees around the upright axis.
    const std::pair<const char*, const char*> EDITS[] = {
        {"a foot loses its keys", R"((kavel.getNode com #lleg link:3).selected = true
            kavel.clearSelectedAnimation com)"},
        {"footsteps come later", R"(steps = (kavel.getNode com #footprints).controller
            kavel.selectKeys steps 20f 60f
            kavel.moveKeys steps 5f #selection)"},
        {"the body is keyed, then a footstep moved", R"(
            within animate:true { within time:40f {
                p = rig.position
                kavel.setTransform rig #pos [p[1], p[2] + 12, p[3]] true
                kavel.setTransform rig #rotation (quat 0 0 0.3 0.954) true } }
            k = kavel.getKey (kavel.getNode com #footprints).controller 6
            p = k.transform[4]
            k.transform = matrix3 [1, 0, 0] [0, 1, 0] [0, 0, 1] [p[1] + 1, p[2], p[3]])"},
    };
    // The model walks, is saved and then edited. The other rig, made with 90 as its last argument,
    // walks, loads the saved file and gets the same edit. Anything left of its earlier walk would
    // make the edit come out differently, so the two are compared after the edit and not just
    // after loading.
    for (const auto& [what, edit] : EDITS) {
        SCOPED_TRACE(what);
        KavMaster& model = Use(MakeRig());
        Run(WALK);
        Run("kavel.saveKavFile com " + file);
        Run(edit);
        KavMaster& rig = Use(MakeRig({}, {0, 0, 0}, 90));
        Run(WALK);
        EXPECT_EQ(Run("kavel.loadKavFile com " + file), "true");
        Run(edit);
        ExpectScaled(SeenMotion(rig), SeenMotion(model), 1, 0.1f);
    }
}

// The scripts name a file that nothing here has made, so the options have to be refused before the
// file is looked for.
TEST_F(ScriptedMotionFiles, RefuseOptionsThatAreNone) {
    Use(MakeRig());
    const std::string LOAD = "Not an option for loading motion: ", SAVE = "Not an option for saving motion: ",
                      LIST = "There is no such copy, or a list of selected objects or tracks is incomplete.";
    // An option is a name such as #zeroHgt; the string "zeroHgt" is refused. Options that pick
    // objects or tracks take their lists right after them, and these must match: one name with the
    // two numbers 0 and 1 is incomplete. When a single name is given, it needs a single number, so
    // a list there is reported as an option that doesn't exist, as are 3 and, for saving, -1.
    const std::pair<const char*, std::string> CASES[] = {
        {"loadKavFile com \"a.kav\" \"zeroHgt\"", LOAD + "zeroHgt"},
        {"loadKavFile com \"a.kav\" #zeroHgt #loadSelectedTavoObjects", LIST},
        {"loadKavFile com \"a.kav\" #loadSelectedSubAnimControllers #[\"a\"] #[0, 1]", LIST},
        {"loadKavFile com \"a.kav\" #loadSelectedSubAnimControllers \"a\" #[0, 1]", LOAD + "#[0, 1]"},
        {"loadKavFile com \"a.kav\" #loadSelectedSubAnimControllers \"a\" 3", LOAD + "3"},
        {"saveKavFile com \"a.kav\" #keyPerFrame", SAVE + "#keyPerFrame"},
        {"saveKavFile com \"a.kav\" #saveSelectedSubAnimControllers rig -1", SAVE + "-1"},
        {"saveKavFileSegment com \"a.kav\" 1", "saveKavFileSegment expects 4 arguments, not 3"},
        {"saveKavelBaseAnimationLayer com", "saveKavelBaseAnimationLayer expects 2 arguments, not 1"},
    };
    for (const auto& [call, error] : CASES) ExpectBegins(std::string("kavel.") + call, "1: " + error);
}

}  // namespace
