// Motion and figure files of former versions, written down here from their layouts.
#include "kavel/engine/forward_kinematics.h"
#include "kavel/engine/key_setting.h"
#include "kavel/engine/skeleton_record.h"
#include "kavel/files/figure_file.h"
#include "kavel/files/figure_pose.h"
#include "kavel/files/motion_file.h"
#include "platform/windows/runtime.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/former_rig.h"
#include "tests/fixtures/rig_test.h"
#include "tests/kavel/files/whole_file.h"

namespace {

using namespace kavel;

class FormerFiles : public RigTest {
  protected:
    const std::string path = TemporaryFolder() + "/former";
};

TEST_F(FormerFiles, HaveTheSameMotion) {
    KavMaster& rig = MakeRig();
    KeyWhatFormerVersionsStored(rig);
    SkeletonRecord& other = *MakeRig().records.record;
    for (const int version : {1, 3, 5, 7, 9, 10, 12, 14, 15, 17, 20, 22, 27, 33, 38, 42, 45, 51}) {
        SCOPED_TRACE(version);
        WriteAll(path, StoreAsFormerFile(*rig.records.record, version, FormerMotionFile));
        ASSERT_TRUE(ReadMotionFile(other, path.c_str(), nullptr, nullptr));
        for (int time : {0, 1000, TicksPerSecond})
            ExpectSame(SnapshotAt(*rig.records.record, time), SnapshotAt(other, time));
    }
}

// Before there was a switch for each part the tracks told.
TEST_F(FormerFiles, HaveKeysOfSingleLinks) {
    constexpr int FOREARM = 2;
    KavMaster& rig = MakeRig();
    KeyWhatFormerVersionsStored(rig);
    rig.SetSeparateTracks(part::RightArm, 1);
    SkeletonRecord& record = *rig.records.record;
    SetPartKeyAtTime(record, part::RightArm, TicksPerSecond / 2, SetKeyAndUpdate, LinkTrackBit(FOREARM));
    SkeletonRecord& other = *MakeRig().records.record;
    for (const int version : {16, 30, 44, 45, 51}) {
        SCOPED_TRACE(version);
        WriteAll(path, StoreAsFormerFile(record, version, FormerMotionFile));
        other.separateTracks[0] = 0;
        ASSERT_TRUE(ReadMotionFile(other, path.c_str(), nullptr, nullptr));
        EXPECT_EQ(other.separateTracks[0], 1);
        for (int time : {1000, TicksPerSecond / 2})
            ExpectSame(SnapshotAt(record, time), SnapshotAt(other, time));
    }
}

TEST_F(FormerFiles, HaveTheSameFigureInItsPose) {
    KavMaster& rig = MakeRig({.height = 150});
    KeyWhatFormerVersionsStored(rig);
    SkeletonRecord& figure = *rig.records.record;
    StoreFigurePose(figure);
    const auto posed = [](SkeletonRecord& record) {
        RestoreFigurePose(record);
        RunForwardKinematics(record, true);
        return Snapshot(record);
    };
    SkeletonRecord& other =
        *MakeRig({.height = 220, .spineLinks = 3, .legLinks = 4, .toes = 2, .toeLinks = 1}).records.record;
    const auto expected = posed(figure);
    for (const int version :
         {1, 4, 6, 12, 17, 18, 24, 28, 29, 30, 31, 32, 33, 34, 39, 40, 42, 45, 46, 48, 50, 51}) {
        SCOPED_TRACE(version);
        WriteAll(path, StoreAsFormerFile(figure, version, FormerFigureFile));
        ASSERT_TRUE(ReadFigureFile(other, path.c_str(), true, true));
        ExpectSame(expected, posed(other));
    }
}

}  // namespace
