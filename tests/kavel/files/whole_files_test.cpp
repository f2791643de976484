// Motion, figure and footstep files come back, and damaged ones change nothing.
#include <random>
#include <string>

#include <gtest/gtest.h>

#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/figures/figure_file.h"
#include "kavel/files/kept_rig.h"
#include "kavel/files/motions/footstep_file.h"
#include "kavel/files/motions/motion_file.h"
#include "kavel/files/motions/motion_file_info.h"
#include "platform/host/views/bitmap.h"
#include "platform/windows/runtime.h"
#include "tests/fixtures/damage.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/gaits.h"
#include "tests/kavel/files/whole_file.h"

namespace kavel {
namespace {

// Records are written to motion, footstep and figure files and read into other records, whose
// poses, footsteps and measures are then compared. Files with wrong numbers, old versions or
// random damage go through the same readers, which must refuse them and leave the record as it
// was, or read them as a whole. This figure supplies three keyed random poses, the same in each
// run because of the fixed seed. The tests share one path, so each writes its file before it
// reads, and the readers leave the version they found in the global fileReading.
std::unique_ptr<SkeletonRecord> MovingFigure() {
    auto figure = KeylessFigure();
    std::mt19937 random(3);
    for (int time : {0, 1600, 4800}) {
        PoseAtRandom(*figure, random);
        KeyAllParts(*figure, time);
    }
    return figure;
}

// Two objects, an extra track and three pictures of which one is missing.
MotionFileInfo Description() {
    MotionFileInfo info;
    info.hostObjects = {"Sword", "Shield"};
    info.controllers.push_back({1, 2, 4, "Forearm"});
    BitmapInfo size;
    // The same number goes into the description and into the bitmap's size, so the two can't
    // disagree.
    size.SetWidth(info.preview.width = 8);
    size.SetHeight(info.preview.height = 4);
    info.preview.frameCount = 3;
    // Frame 1 has no picture though frameCount is 3, so the writer meets a gap.
    for (int frame : {0, 2}) {
        info.preview.frames[frame].reset(TheManager.Create(size));
        info.preview.frames[frame]->SetPixel(3, 1, 0x102030);
    }
    return info;
}

// As a global it needs no capture, so the lambdas of FileKind that use it can turn into plain
// function pointers.
const std::string path = TemporaryFolder() + "/whole_file";

TEST(MotionFile, KeysComeBack) {
    const auto written = MovingFigure();
    ASSERT_TRUE(WriteMotionFile(*written, path.c_str(), nullptr, nullptr, nullptr));
    const auto read = KeylessFigure();
    ASSERT_TRUE(ReadMotionFile(*read, path.c_str(), nullptr, nullptr));
    // The times 800 and 3000 lie between the keys at 0, 1600 and 4800, so the interpolation is
    // compared as well as the keys.
    for (int time : {0, 800, 1600, 3000, 4800})
        ExpectSame(SnapshotAt(*written, time), SnapshotAt(*read, time));
}

TEST(MotionFile, TellsAboutItselfBeforeItIsLoaded) {
    const auto figure = MovingFigure();
    const MotionFileInfo written = Description();
    ASSERT_TRUE(WriteMotionFile(*figure, path.c_str(), nullptr, &written, nullptr));
    // These bytes, with the description in them, are kept for the case that is cut short, since
    // the next write replaces the file.
    const std::string whole = ReadAll(path);
    MotionFileInfo info;
    ASSERT_TRUE(ReadMotionFileHeader(path.c_str(), info));
    EXPECT_TRUE(info.Found);
    EXPECT_EQ(info.hostObjects, written.hostObjects);
    ASSERT_EQ(info.controllers.size(), 1u);
    EXPECT_EQ(info.controllers[0].nodeName, "Forearm");
    // The missing picture isn't counted: 2 of 3 come back, and they close up, so frames[1] is the
    // one that was written as frame 2.
    ASSERT_EQ(info.preview.frameCount, 2);
    EXPECT_EQ(info.preview.frames[1]->Pixel(3, 1), 0x102030u);

    ASSERT_TRUE(WriteMotionFile(*figure, path.c_str(), nullptr, nullptr, nullptr));
    // The table is filled before the loop starts, so its first case still reads the file written
    // just above. The length of 6 is given because the zero bytes would otherwise end the string.
    const struct {
        std::string bytes;
        bool isRead;
        int found, oldVersion, fileVersion;
    } cases[] = {
        {ReadAll(path), true, 0, 0, kNewestFileVersion},
        {"VERSION\n30\n205\n1\n", true, 0, 0, 30},
        {std::string("\x90\x01\x1B\0\0\0", 6), false, 0, 1, kNewestFileVersion},
        {whole.substr(0, 30), false, 0, 0, kNewestFileVersion},
        {"", false, 0, 0, kNewestFileVersion},
    };
    // One info serves all cases and still holds the objects read above, so a reader that didn't
    // clear it would fail at the first. The version has to return as well: after the case that
    // sets 30, a refused file must leave the newest one.
    for (const auto& test : cases) {
        WriteAll(path, test.bytes);
        EXPECT_EQ(ReadMotionFileHeader(path.c_str(), info), test.isRead);
        EXPECT_EQ(info.Found, test.found);
        EXPECT_EQ(info.OldVersion, test.oldVersion);
        EXPECT_EQ(fileReading.FileVersion, test.fileVersion);
        EXPECT_TRUE(info.hostObjects.empty());
    }
    EXPECT_FALSE(ReadMotionFileHeader("/no/such/file", info));
}

TEST(FootstepFile, FootstepsComeBackWithTheirMotion) {
    const auto written = KeylessFigure();
    SetFootsteps(*written, Walking, 4);
    GenerateFootstepAnimation(*written);
    ASSERT_TRUE(WriteFootstepFile(*written, path.c_str()));
    const auto read = KeylessFigure();
    ASSERT_TRUE(ReadFootstepFile(*read, path.c_str(), false));
    EXPECT_EQ(read->footsteps.count, written->footsteps.count);
    // The record began without keys, so these have come from the file along with the footsteps.
    EXPECT_FALSE(read->horizontalKeys.records.empty());
    EXPECT_EQ(fileReading.FileVersion, kNewestFileVersion);
}

TEST(FootstepFile, NumbersThatNoWalkHasAreRefused) {
    const auto damaged = KeylessFigure(), read = KeylessFigure();
    SetFootsteps(*damaged, Walking, 4);
    GenerateFootstepAnimation(*damaged);
    // 9e30 is a finite float, so a check for infinity or nan alone wouldn't catch it. One number
    // is wrong at a time, and the old one is put back after its round, so each has to be refused
    // on its own.
    for (float* number : {&damaged->footsteps.matrices[1].m[0][1], &damaged->footsteps.refPelvisWidth}) {
        const float whole = std::exchange(*number, 9e30f);
        ASSERT_TRUE(WriteFootstepFile(*damaged, path.c_str()));
        EXPECT_FALSE(ReadFootstepFile(*read, path.c_str(), false));
        *number = whole;
    }
}

// Times in frames, positions and headings in place of matrices.
TEST(FootstepFile, OldVersionsAreRead) {
    // A frame is 160 ticks. The right leg's step starts at frame 0 and lasts 15 frames, or 2400
    // ticks; the left leg's starts at 10 and lasts 12, or 1600 and 1920 ticks. The second step's
    // line begins with 60, its x position.
    WriteAll(path,
             "VERSION\n7\n"
             "STEPS\n2\n0 0 20 1\n0\n60 0 -20 1\n0\n"
             "SCORE\nRLEG\n1\nstep0\n0\n15\n0\nLLEG\n1\nstep0\n10\n12\n1\n"
             "SCALE\n411\n200\n20\n2.6\n"
             "KEYFF\n0\n1\n0\n1\n0\n"
             "END\n");
    const auto read = KeylessFigure();
    ASSERT_TRUE(ReadFootstepFile(*read, path.c_str(), false));
    ASSERT_EQ(read->footsteps.count, 2);
    EXPECT_EQ(read->footsteps.EntryOf(0).duration, 15 * 160);
    EXPECT_EQ(read->footsteps.EntryOf(1).start, 10 * 160);
    EXPECT_EQ(read->footsteps.EntryOf(1).duration, 12 * 160);
    EXPECT_NEAR(read->footsteps.positions[1].x, 60, 1e-3f);
    EXPECT_FALSE(read->freeForm);
}

TEST(FigureFile, TheFigureComesBack) {
    const auto written = StandingFigure();
    // Without this change both figures would be the same from the start, and the test would pass
    // even if nothing were read.
    written->spine.links[1].length *= 1.5f;
    ASSERT_TRUE(WriteFigureFile(*written, path.c_str()));
    const auto read = StandingFigure();
    ASSERT_TRUE(ReadFigureFile(*read, path.c_str(), true, true));
    EXPECT_NEAR(read->spine.links[1].length, written->spine.links[1].length, 1e-4f);
    EXPECT_NEAR(ComputeFigureHeight(*read), ComputeFigureHeight(*written), 1e-3f);
}

TEST(FigureFile, PartsThatSitSkewedOrFarAwayAreRefused) {
    const auto figure = StandingFigure();
    for (int i : {0, 1, 3}) {
        // A fresh figure for each round keeps the damage to one number, while the figure that
        // reads is the same in all three, so traces of a refused file would stay in it.
        const auto damaged = StandingFigure();
        damaged->spine.baseOffset.x[i] = 1e5f;
        ASSERT_TRUE(WriteFigureFile(*damaged, path.c_str()));
        const auto before = SnapshotAt(*figure, 0);
        EXPECT_FALSE(ReadFigureFile(*figure, path.c_str(), true, true));
        ExpectSame(before, SnapshotAt(*figure, 0));
    }
}

// Files that are cut short or have other bytes and numbers: refused without a trace, or read as
// a whole, into a record that works.
struct FileKind {
    const char* name;
    // Both take nothing but the record and return whether they succeeded, so one test can serve
    // all kinds.
    bool (*write)(SkeletonRecord&);
    bool (*read)(SkeletonRecord&);
    // This chooses between Damage for raw bytes and DamageText for files of words and numbers.
    bool isBinary = false;
    // Footstep files are tried 60 times only; the other two keep this number.
    int tries = 600;
};
class DamagedFiles : public testing::TestWithParam<FileKind> {};
INSTANTIATE_TEST_SUITE_P(
    Of, DamagedFiles,
    testing::Values(
        FileKind{"Motion",
                 [](SkeletonRecord& r) {
                     // With a description in the file, the damage can also hit its names,
                     // controllers and pictures.
                     const MotionFileInfo info = Description();
                     return WriteMotionFile(r, path.c_str(), nullptr, &info, nullptr);
                 },
                 [](SkeletonRecord& r) { return ReadMotionFile(r, path.c_str(), nullptr, nullptr); }, true},
        FileKind{"Footsteps", [](SkeletonRecord& r) { return WriteFootstepFile(r, path.c_str()); },
                 [](SkeletonRecord& r) { return ReadFootstepFile(r, path.c_str(), true); }, false, 60},
        FileKind{"Figure", [](SkeletonRecord& r) { return WriteFigureFile(r, path.c_str()); },
                 [](SkeletonRecord& r) { return ReadFigureFile(r, path.c_str(), true, true); }}),
    [](const auto& test) { return test.param.name; });

TEST_P(DamagedFiles, ChangeNothingOrAreReadWhole) {
    const FileKind& kind = GetParam();
    const auto rig = KeylessFigure();
    SetFootsteps(*rig, Walking, 2);
    GenerateFootstepAnimation(*rig);
    ASSERT_TRUE(kind.write(*rig));
    const std::string whole = ReadAll(path);
    std::mt19937 random(7);
    const auto before = SnapshotAt(*rig, 1600);
    // The loop ends at the first failure, so the trace names the one damage that caused it and
    // later rounds add no noise.
    for (int i = 0; i < kind.tries && !HasFailure(); ++i) {
        std::string bytes = whole;
        // The call changes bytes and returns a description of the change, so the damage itself
        // depends on this line.
        SCOPED_TRACE(kind.isBinary ? Damage(bytes, random) : DamageText(bytes, random));
        WriteAll(path, bytes);
        // This has to stand before the read. The snapshot in before is taken once for all rounds,
        // so the test relies on the rig being brought back when a round ends, even after a damaged
        // file was read with success.
        const KeptRig kept(*rig);
        const bool isRead = kind.read(*rig);
        // The snapshot is taken after a successful read too: evaluating the record at a time shows
        // that it still works, though there is nothing to compare it with.
        const auto after = SnapshotAt(*rig, 1600);
        if (!isRead) ExpectSame(before, after);
    }
}

}  // namespace
}  // namespace kavel
