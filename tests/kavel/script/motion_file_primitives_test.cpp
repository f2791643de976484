// Scripts save and load motion, with options as plain names.
#include "kavel/files/motion_file.h"
#include "platform/host/controllers/control.h"
#include "platform/windows/runtime.h"
#include "tests/kavel/script/rig_script_test.h"

namespace {

using namespace kavel;

using ScriptedMotionFiles = RigScriptTest;

TEST_F(ScriptedMotionFiles, KeepTheMotionOfARig) {
    Use(MakeMovingRig());
    const std::string file = TemporaryFolder() + "/scripted.kav";
    EXPECT_EQ(Run("kavel.saveKavFile com \"" + file + "\""), "true");
    KavMaster& still = MakeRig();
    Control* head = still.GetNode(part::Head, 0)->Controller();
    EXPECT_EQ(head->NumKeys(), 0);
    ASSERT_TRUE(ReadMotionFile(*still.records.record, file.c_str(), nullptr, nullptr));
    EXPECT_EQ(head->NumKeys(), 2);
    EXPECT_EQ(Run("kavel.saveKavFile com \"/nowhere/a.kav\""), "false");
}

TEST_F(ScriptedMotionFiles, RefuseOptionsThatAreNone) {
    Use(MakeRig());
    const std::string LOAD = "Not an option for loading motion: ", SAVE = "Not an option for saving motion: ",
                      LIST = "There is no such copy, or a list of selected objects or tracks is incomplete.";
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
    for (const auto& [call, error] : CASES)
        EXPECT_EQ(Run(std::string("kavel.") + call), "1: " + error) << call;
}

}  // namespace
