// Scripts set up the import of motion captures.
#include "tests/kavel/script/rig_script_test.h"

namespace {

using CaptureSettings = RigScriptTest;

TEST_F(CaptureSettings, AreMembersOfAStruct) {
    // Longer than what is kept: of the 300 letters the first 255 have to come back.
    const std::string LONG_NAME(300, 'a');
    // The rows run in order on the same settings, so later ones see what earlier ones left. A
    // refused value changes nothing: scaleFactor is still 1.0 after 0.5, and footOrient 0 after 2.
    // An assignment answers with what it was given, so tailFilter = 0 says 0, while reading it
    // says false.
    const std::pair<std::string, std::string> STEPS[] = {
        {"mocap.scaleFactor = 1.0; mocap.scaleFactor = 0.5",
         "1: The value of scaleFactor must be at least 1.0f"},
        {"mocap.scaleFactor", "1.0"},
        {"mocap.fsSlidingAngle = 360; mocap.fsSlidingAngle = 360.5",
         "1: The value of fsSlidingAngle must lie between 0 and 360.0"},
        {"mocap.kneeOrient = 2; mocap.footOrient = 2", "1: The value of footOrient must lie between 0 and 1"},
        {"#[mocap.kneeOrient, mocap.footOrient]", "#[2, 0]"},
        {"mocap.fsConversionMode = 1; mocap.fsConversionMode", "1"},
        {"mocap.fsConversionMode = 2; mocap.fsConversionMode", "2"},
        {"mocap.tailSpacing = 2147483647; mocap.tailSpacing > 100000", "true"},
        {"mocap.tailSpacing = 5; mocap.tailTol = 2.5; mocap.tailFilter = 0", "0"},
        {"#[mocap.tailSpacing, mocap.tailTol, mocap.tailFilter, mocap.rightLegFilter]",
         "#[5, 2.5, false, true]"},
        {"mocap.talentFigStrucFile = \"" + LONG_NAME + "\"; mocap.talentFigStrucFile",
         LONG_NAME.substr(0, 255)},
        {"mocap.upVector = \"z\"", "1: cannot convert z to Integer"},
    };
    for (const auto& [script, answer] : STEPS) EXPECT_EQ(Run(script), answer) << script;
}

}  // namespace
