// The settings file holds everything that is kept between two runs, and takes whatever users make of it.
#include "kavel/files/settings_file.h"

#include <clocale>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <sstream>
#include <utility>

#include "kavel/engine/keys/file_reading.h"
#include "kavel/figure/display_options.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/motions/motion_load_options.h"
#include "kavel/files/part_euler_settings.h"
#include "kavel/geometry/skel_object.h"
#include "kavel/keytools/ik_key_kinds.h"
#include "kavel/mocap/capture_settings.h"
#include "kavel/plugin/extra_tracks/sub_anim_options.h"
#include "kavel/workbench/curve_display.h"
#include "kavel/workbench/workbench_settings.h"
#include "tests/fixtures/host_test.h"

namespace kavel {
namespace {

// Text is put where the plugin looks for its settings, loaded, and checked both in the global
// settings and in the file left on the disk. These are the lines, in their order, that a first run
// writes. Load() writes a text and reads it as the plugin would, and Saved() returns the bytes
// that are there now. Since the settings are global, they outlive a test, and the fixture loads
// these defaults again at its end.
const std::string kDefaults =
    "IniVersionNumber=40\nBoneBase=0\nBeforeTraj=50\nAfterTraj=50\nSlidingAngle=360\nSlidingDist=100\n"
    "ShowWholeTraj=1\nShowTimeInPlayback=1\nLayerKeyHilite=0\n"
    "MessageBoxesStatus=nnnnnnnnnnnnnnnnnnnnnnnnnnnnnnn\nFigureFile=/figures/old man=1.fig\n"
    "KneeKinematics=1\nMocapVariableDynamics=1\nMocapUseLegIK=1\nMocapUseArmIK=1\nMocapHeightSmoothing=0\n"
    "MocapBodyHorzSmoothing=0\nMocapBodyRotSmoothing=0\nMocapSpineSmoothing=0\nMocapHeadSmoothing=0\n"
    "ShowObsoleteFileMsg=1\nFlipClassicThighs=0\nZeroFootHeight=1\nSaveSegment=0\nBetaNeckLegacy=0\n"
    "SaveLinkedObjectsInSnapshot=0\nShowDialogMissingMapsSave=0\nShowAllTracksInTV=1\nTakeSnapshot=1\n"
    "SaveOutKavsParent=1\nSaveOutKavsParentChildren=1\nUseTcbIkDefaults=1\n"
    "PlantedTension=25.000000\nPlantedContinuity=25.000000\nPlantedBias=25.000000\n"
    "SlidingTension=25.000000\nSlidingContinuity=25.000000\nSlidingBias=25.000000\n"
    "FreeTension=25.000000\nFreeContinuity=25.000000\nFreeBias=25.000000\n"
    "XRefMergeTransformSwitch=0\n"
    "MXR_ShowTgRangebars=1\nMXR_ShowWgtCurves=1\nMXR_ShowTimeWarps=1\nMXR_ShowClipBounds=1\n"
    "MXR_ShowGlobal=1\nMXR_ShowClipNames=1\nMXR_ShowClipScale=0\nMXR_ShowTransStart=1\n"
    "MXR_ShowTransEnd=0\nMXR_ShowBalance=1\nMXR_MaxKneeAngle=2.900000\nMXR_ContinuityRange=6\n"
    "MXR_FilterHyperExtLegs=1\nMXR_KeyPerFrame=0\nMXR_PreserveIK=1\nMXR_ShowMixdownOpts=1\n"
    "MXR_ShowAutoFixClipMapsDlg=1\nMXR_AutoFixClipMaps=1\n"
    "AWB_ShowBadKeyReduceDlg=1\nAWB_CreateAllCurvesOnOpen=1\nAWB_LimitCurvesToAnimRange=0\n"
    "AWB_StepSizeFraction=2\n";

class SettingsFile : public HostTest {
  protected:
    // The path has a space and a second '=', so a line must be split at its first '=' alone. It is
    // set before any load, as the defaults name it.
    SettingsFile() { FigureFilePath = "/figures/old man=1.fig"; }
    ~SettingsFile() override { Load(kDefaults); }

    void Load(const std::string& text) {
        // The stream is a temporary and closes at the end of this statement, so the text is on the
        // disk before it is loaded. Binary mode keeps "\r\n" as it was given.
        std::ofstream(path, std::ios::binary) << text;
        LoadSettingsFile();
    }
    std::string Saved() {
        std::ifstream file(path, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    const std::string path = core->Folder(Interface::FOLDER_PLUGIN_CONFIGURATION) + "/KAVEL.INI";
};

TEST_F(SettingsFile, KeepsEverySettingInEveryLocale) {
    std::filesystem::remove(path);
    LoadSettingsFile();
    EXPECT_EQ(Saved(), kDefaults) << "the first run makes the file";

    // Another value for each.
    std::string text;
    // The number grows with each line that isn't fixed, so each of these settings gets its own:
    // BoneBase=2, BeforeTraj=3 and so on. PlantedTension becomes 31.250000 and FreeBias 39.250000,
    // still below the limit of 50 that another test shows for PlantedBias.
    int number = 1;
    std::istringstream lines(kDefaults);
    for (std::string line; std::getline(lines, line);) {
        const std::string key = line.substr(0, line.find('='));
        // These keys keep their lines because a mere count isn't a value they would all take: a
        // step size, for one, is rounded to 1, 2, 4 or 8.
        const bool isFixed = key == "IniVersionNumber" || key == "FigureFile" ||
                             key == "MessageBoxesStatus" || key == "AWB_StepSizeFraction";
        // A quarter is exact in binary, so it comes back as the same six digits.
        const std::string decimals = line.find('.') != std::string::npos ? ".250000" : "";
        // The Euler lines stand right before this key, since the saved file has to match the text
        // in order too.
        if (key == "XRefMergeTransformSwitch")
            text +=
                "Euler=4\nEulerOrder4=2\nEuler=6\nEulerOrder6=2\nEulerOrder8=5\nExtraEuler=0\n"
                "ExtraEulerOrder199=3\n";
        text += isFixed ? line + "\n" : key + "=" + std::to_string(++number) + decimals + "\n";
    }
    // The name is copied, as later calls of setlocale may overwrite the text it returned.
    const std::string former = std::setlocale(LC_NUMERIC, nullptr);
    // A locale that isn't installed leaves the current one in force, so the last one found counts.
    // Both write decimals with a comma, which would turn 31.25 into "31,25" if the file followed
    // the locale.
    for (const char* commaLocale : {"de_DE.UTF-8", "fr_FR.UTF-8"}) std::setlocale(LC_NUMERIC, commaLocale);
    Load(text);
    // The file is emptied so that what is compared below can only come from the save.
    std::ofstream(path).close();
    EXPECT_TRUE(SaveSettingsFile());
    std::setlocale(LC_NUMERIC, former.c_str());
    EXPECT_EQ(Saved(), text);

    // They are those that everybody uses.
    const auto valueOf = [&text](const std::string& key) {
        // The line break before the key keeps it from matching the end of a longer one. The 2
        // skips that break and the '='.
        return std::stof(text.substr(text.find("\n" + key + "=") + key.size() + 2));
    };
    EXPECT_EQ(displayOptions.BeforeTraj, valueOf("BeforeTraj"));
    EXPECT_EQ(bodyMeshOptions.FlipClassicThighs, valueOf("FlipClassicThighs"));
    EXPECT_EQ(motionLoadOptions.ZeroFootHeight, valueOf("ZeroFootHeight"));
    EXPECT_EQ(fileReading.BetaNeckLegacy, valueOf("BetaNeckLegacy"));
    EXPECT_EQ(subAnimOptions.showAllTracksInTV, valueOf("ShowAllTracksInTV"));
    EXPECT_EQ(ikKeyDefaults.SlidingBias, valueOf("SlidingBias"));
}

TEST_F(SettingsFile, TellsOnceThatItCantBeSaved) {
    std::filesystem::remove(path);
    // A folder in the place of the file makes each attempt to write fail. It is removed again
    // below, or the fixture couldn't write its defaults at the end.
    std::filesystem::create_directory(path);
    EXPECT_FALSE(SaveSettingsFile());
    EXPECT_FALSE(SaveSettingsFile());
    std::filesystem::remove(path);
    EXPECT_EQ(core->LogEntries().size(), 1u);
}

TEST_F(SettingsFile, TakesWhatUsersMakeOfIt) {
    // A misspelt key in small letters and Windows line ends are understood. The file isn't written
    // again, as it names no older version.
    Load("flipclasicthighs=1\r\nBoneBase=3\r\n");
    EXPECT_EQ(bodyMeshOptions.FlipClassicThighs, 1);
    EXPECT_EQ(displayOptions.BoneBase, 3);
    EXPECT_EQ(Saved(), "flipclasicthighs=1\r\nBoneBase=3\r\n") << "it stays as it is";

    Load("BoneBase=4\n\nBoneBase=5\n");
    EXPECT_EQ(displayOptions.BoneBase, 4) << "an empty line is the end";
    // Text that is no number and "nan" count as 0, even where the default is another: FreeBias
    // would be 25. Numbers out of range go to the nearest limit, so -7 becomes 0 and 99999999999
    // becomes 10000.
    Load(
        "BoneBase=many\nFreeBias=nan\nAfterTraj=99999999999\nBeforeTraj=-7\nPlantedBias=1e38\nFreeTension=12.5");
    EXPECT_EQ(displayOptions.BoneBase, 0);
    EXPECT_EQ(ikKeyDefaults.FreeBias, 0);
    EXPECT_EQ(ikKeyDefaults.PlantedBias, 50) << "keys of more lead nowhere";
    EXPECT_EQ(displayOptions.AfterTraj, 10000);
    EXPECT_EQ(displayOptions.BeforeTraj, 0);
    EXPECT_EQ(ikKeyDefaults.FreeTension, 12.5f) << "the last line needs no end";

    // Samples per frame divide it evenly.
    for (const auto& [typed, taken] : {std::pair{"6", 4}, {"0", 1}, {"3", 2}, {"100", 8}, {" 8 or so", 8}}) {
        // The largest of 1, 2, 4 and 8 that isn't above the number is taken, and at least 1: 6
        // gives 4, and 3 gives 2. Spaces before the number and words behind it do no harm.
        Load(std::string("AWB_DrawWhileMoving=0\nawb_stepsizefraction=") + typed + "\n");
        EXPECT_EQ(workbenchSettings.AWB_StepSizeFraction, taken) << typed;
    }
    EXPECT_TRUE(curveDisplay.drawDuringMove);

    // The states have 31 places: of 40 letters the last nine are dropped, and an empty file gives
    // 31 times 'n'.
    Load("MessageBoxesStatus=" + std::string(40, 'y') + "\n");
    EXPECT_EQ(filedSettings.MessageBoxesStatus, std::string(31, 'y'));
    Load("");
    EXPECT_EQ(filedSettings.MessageBoxesStatus, std::string(31, 'n'));
}

TEST_F(SettingsFile, GivesPartsThatShareARotationTrackTheSame) {
    // Only EulerOrder12 is given a usable order here, and the three parts below all get it.
    // Numbers such as 2147483647 and -5 have no place in a table of parts, so they must be passed
    // over without ending the reading.
    Load(
        "EulerOrder12=1\nEulerOrder8=-1\nEuler=10\n"
        "EulerOrder2147483647=3\nExtraEuler=-190\nExtraEulerOrder2147483647=1\nEuler=-5\nExtraEuler=200\n");
    for (int track : {part::Vertical, part::Horizontal, part::Turn})
        EXPECT_EQ(partEulerSettings.parts[track].order, 1);
    EXPECT_EQ(partEulerSettings.parts[part::Spine].order, 0);
    EXPECT_EQ(partEulerSettings.parts[part::Neck].isEuler, 1);
    Load("BoneBase=0\n");
    EXPECT_EQ(partEulerSettings.parts[part::Neck].isEuler, 0) << "all of them come from the file";
}

TEST_F(SettingsFile, OldFilesGetTheSettingsOfCaptures) {
    // In a file of version 20 the capture settings give way to their defaults, while BoneBase is
    // kept. The file is then written anew as version 40.
    Load("IniVersionNumber=20\nMocapUseArmIK=0\nMocapHeadSmoothing=5\nBoneBase=1\n");
    EXPECT_EQ(captureSettings.MocapUseArmIK, 1);
    EXPECT_EQ(captureSettings.MocapHeadSmoothing, 0);
    EXPECT_TRUE(Saved().starts_with("IniVersionNumber=40\nBoneBase=1\n"));
}

}  // namespace
}  // namespace kavel
