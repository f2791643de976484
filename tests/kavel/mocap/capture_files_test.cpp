// Files that go with captures.
#include <gtest/gtest.h>

#include "kavel/mocap/capture_files.h"
#include "kavel/mocap/mocap_import.h"
#include "platform/windows/runtime.h"
#include "platform/windows/user.h"
#include "tests/fixtures/plugin_test.h"
#include "tests/kavel/files/whole_file.h"

namespace {

using namespace kavel;

// Checks that mocap parameters survive a save and load, that a version 18 layout still loads in
// part, and that bad input or paths are refused. SetAll fills the shared import object from a
// seed, and Describe turns it into text so two states can be compared. That object outlives a
// test, so defaults are restored before and after each one.
class CaptureFiles : public PluginTest {
  protected:
    CaptureFiles() { GetMocapImport().SetDefaults(); }
    ~CaptureFiles() override { GetMocapImport().SetDefaults(); }

    // What a file of parameters holds.
    static void SetAll(MocapSettings& settings, int seed) {
        // The braces evaluate left to right, so the increment comes last. Twelve filters advance
        // the seed by 12, and the fields below use that value: 5 becomes 17, 8 becomes 20.
        for (KeyReduction& part : settings.keyReduction) part = {seed % 2, seed * 0.25f, seed++};
        settings.startFrame = seed * 160;
        settings.endFrame = seed * 320;
        settings.loopFrameCount = seed;
        settings.scaleFactor = seed * 1.5f;
        settings.fsZLevel = -float(seed);
        settings.fsExtractionMode = settings.reduceKeys = settings.loop = seed % 2;
        settings.kneeOrient = seed % 3;
        settings.useTalentPoseAdjFile = seed % 2;
        CopyText(settings.talentPoseAdjFile, 256, ("pose" + std::to_string(seed)).c_str());
        settings.fsSlidingAngle = seed * 2.f;
        CopyText(settings.sourceFileName, 256, ("source" + std::to_string(seed)).c_str());
    }
    // Leaves out sourceFileName, because loading the current format does not restore it; the test
    // checks that name separately.
    static std::string Describe(const MocapSettings& settings) {
        std::string text;
        for (const KeyReduction& part : settings.keyReduction)
            text += std::to_string(part.filter) + " " + std::to_string(part.tolerance) + " " +
                    std::to_string(part.spacing) + " ";
        for (float value :
             {float(settings.startFrame), float(settings.endFrame), float(settings.loopFrameCount),
              settings.scaleFactor, settings.fsZLevel, float(settings.fsExtractionMode),
              float(settings.reduceKeys), float(settings.loop), float(settings.kneeOrient),
              float(settings.useTalentPoseAdjFile), settings.fsSlidingAngle})
            text += std::to_string(value) + " ";
        return text + settings.talentPoseAdjFile;
    }

    std::string file = TemporaryFolder() + "/parameters.moc";
};

TEST_F(CaptureFiles, KeepAllParametersAndOlderOnesSome) {
    MocapImport& import = GetMocapImport();
    SetAll(import, 5);
    const std::string saved = Describe(import);
    ASSERT_TRUE(SaveMocapParameterFile(import, file.c_str()));
    // Different values make the load visible: the flags go from 1 to 0 here and must come back as
    // 1.
    SetAll(import, 8);
    ASSERT_TRUE(LoadMocapParameterFile(import, file.c_str()));
    EXPECT_EQ(Describe(import), saved);
    EXPECT_STREQ(import.sourceFileName, "source20") << "belongs to the capture";

    // Version 18 ends before the talent files, and has the source behind the filters.
    std::string bytes = ReadAll(file);
    // Low byte first: 400, then version 21 at offset 2, then 600 at offset 6. The explicit length
    // keeps the embedded zeros.
    ASSERT_EQ(bytes.substr(0, 8), std::string("\x90\x01\x15\0\0\0\x58\x02", 8));
    bytes[2] = 18;
    // The filters end at 8 + 144 = 152, and the 68 bytes of numbers follow.
    const size_t filters = 8 + 3 * 12 * 4, numbers = 17 * 4;
    // A four-byte length of 3, then the name without a terminator.
    const std::string source("\x03\0\0\0old", 7);
    WriteAll(file, bytes.substr(0, filters) + source + bytes.substr(filters, numbers));
    SetAll(import, 8);
    // A copy, since the load writes into import; fields absent from version 18 must keep these
    // values.
    const MocapSettings former = import;
    ASSERT_TRUE(LoadMocapParameterFile(import, file.c_str()));
    EXPECT_STREQ(import.sourceFileName, "old");
    EXPECT_EQ(import.loopFrameCount, 17);
    EXPECT_EQ(import.reduceKeys, former.reduceKeys);
    EXPECT_EQ(import.fsSlidingAngle, former.fsSlidingAngle);

    // Turns 600 into 601.
    bytes[6] = 0x59;
    WriteAll(file, bytes);
    const std::string before = Describe(import);
    EXPECT_FALSE(LoadMocapParameterFile(import, file.c_str())) << "an unknown section";
    EXPECT_EQ(Describe(import), before);
    EXPECT_FALSE(SaveMocapParameterFile(import, "/no/such/folder/a.moc"));
}

}  // namespace
