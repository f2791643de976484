// Motion and figure files of former versions, written down here from their layouts.
#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/figure_pose.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/files/figures/figure_file.h"
#include "kavel/files/motions/footstep_file.h"
#include "kavel/files/motions/motion_file.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "platform/windows/runtime.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/former_motion.h"
#include "tests/fixtures/rig_test.h"
#include "tests/kavel/files/whole_file.h"

namespace {

using namespace kavel;

// Stores rigs of today as files of older versions, reads them with the normal readers and compares
// what comes out. StoreAsFormerFile makes the bytes, WriteAll puts them at one path that is
// written anew for each version, and snapshots at chosen times tell whether motion, layers or pose
// survived. Within a test the reading record is used again for version after version, so a reader
// has to replace what the last file left there. These versions serve the motion and figure tests;
// the others bring shorter lists of their own.
constexpr int VERSIONS[] = {1,  3,  5,  7,  9,  10, 12, 14, 15, 17, 18, 20, 22, 24,
                            27, 30, 32, 33, 34, 38, 39, 40, 42, 46, 48, 49, 51};

class FormerFiles : public RigTest {
  protected:
    struct Build {
        RigStructure structure;
        int firstVersion;  // that could store it
        bool hasXtras = false;
    };
    // Pairs a structure with the first version it is tried with. The third build, for example, is
    // skipped up to 17 and starts with 18; the last one starts with 46.
    const std::vector<Build> builds = {
        {{}, 1},
        {{.legLinks = 4, .tailLinks = 5, .ponytailLinks = {2, 3}, .props = {1, 0, 1}}, 1},
        {{.arms = 0, .spineLinks = 3, .toes = 2, .toeLinks = 1}, 18},
        {{.fingers = 3, .fingerLinks = 2}, 46, true}};

    KavMaster& Make(const Build& build) {
        KavMaster& rig = MakeRig(build.structure);
        EnterFigureMode(rig);
        // Counts down from 3 to 2, which makes two extra chains, one of three links and one of
        // two. Without them the loop starts at 0 and does nothing.
        for (int links = build.hasXtras ? 3 : 0; links > 1; --links)
            EXPECT_NE(rig.CreateXtra(links, "ear"), nullptr);
        ExitFigureMode(rig, true);
        return rig;
    }
    KavMaster& MakeKeyed(const Build& build) {
        KavMaster& rig = Make(build);
        KeyWhatFormerVersionsStored(rig);
        return rig;
    }

    const std::string path = TemporaryFolder() + "/former.kav";
};

TEST_F(FormerFiles, HaveTheSameMotion) {
    for (const Build& build : builds) {
        // Both rigs have the same build but only the first is keyed, so the motion found in the
        // other must come from the file.
        SkeletonRecord &record = *MakeKeyed(build).records.record, &other = *Make(build).records.record;
        for (const int version : VERSIONS) {
            if (version < build.firstVersion) continue;
            // The distance from the first element is the index of the build.
            SCOPED_TRACE(testing::Message() << "build " << &build - &builds[0] << ", version " << version);
            WriteAll(path, StoreAsFormerFile(record, version, FormerMotionFile));
            ASSERT_TRUE(ReadMotionFile(other, path.c_str(), nullptr, nullptr));
            for (int time : {0, 1000, TicksPerSecond})
                ExpectSame(SnapshotAt(record, time), SnapshotAt(other, time));
        }
    }
}

// Before there was a switch for each part the tracks told.
TEST_F(FormerFiles, HaveKeysOfSingleLinks) {
    constexpr int FOREARM = 2;
    KavMaster& rig = MakeRig();
    KeyWhatFormerVersionsStored(rig);
    rig.SetSeparateTracks(part::RightArm, 1);
    SkeletonRecord& record = *rig.records.record;
    // Keys the forearm alone at half a second. A reader that lost the separate tracks would key
    // the whole arm there and change the pose.
    SetPartKeyAtTime(record, part::RightArm, TicksPerSecond / 2, SetKeyAndUpdate, LinkTrackBit(FOREARM));
    SkeletonRecord& other = *MakeRig().records.record;
    for (const int version : {16, 30, 44, 45, 51}) {
        SCOPED_TRACE(version);
        WriteAll(path, StoreAsFormerFile(record, version, FormerMotionFile));
        // Cleared for each version, or the 1 from the round before would pass for one that was
        // read.
        other.separateTracks[0] = 0;
        ASSERT_TRUE(ReadMotionFile(other, path.c_str(), nullptr, nullptr));
        EXPECT_EQ(other.separateTracks[0], 1);
        for (int time : {1000, TicksPerSecond / 2})
            ExpectSame(SnapshotAt(record, time), SnapshotAt(other, time));
    }
}

TEST_F(FormerFiles, HaveTheSameLayers) {
    KavMaster& rig = MakeKeyed(builds[0]);
    SkeletonRecord& base = *rig.records.record;
    SetLayerCount(base, 3);
    // The layers form a chain from the base upwards; each is reached through layerAbove of the one
    // below.
    SkeletonRecord &middle = *base.layerAbove, &top = *middle.layerAbove;
    // Nearly a unit quaternion (0.01 + 0.990), a turn of about 11 degrees.
    middle.spine.current.rotations[1] = {0, 0, 0.1f, 0.995f};
    top.arms[0].current.joint[ElbowOrKnee] = 0.3f;
    // The keys take up the current values, so they have to be set after these were changed.
    for (SkeletonRecord* layer : {&middle, &top}) KeyAllParts(*layer, 1600);
    SkeletonRecord& other = *MakeRig().records.record;
    for (const int version : {22, 40, 41, 42, 45, 51}) {
        SCOPED_TRACE(version);
        WriteAll(path, StoreAsFormerFile(base, version, FormerMotionFile));
        ASSERT_TRUE(ReadMotionFile(other, path.c_str(), nullptr, nullptr));
        // The comparison below follows both pointers, so the test must stop here if a layer is
        // missing.
        ASSERT_TRUE(other.layerAbove && other.layerAbove->layerAbove);
        for (int time : {0, 1000, TicksPerSecond})
            ExpectSame(SnapshotAt(top, time), SnapshotAt(*other.layerAbove->layerAbove, time));
    }
}

TEST_F(FormerFiles, HaveTheSameFigureInItsPose) {
    // The stored pose only becomes visible once it is restored and the links are computed from it,
    // so the snapshot comes last.
    const auto posed = [](SkeletonRecord& record) {
        RestoreFigurePose(record);
        RunForwardKinematics(record, true);
        return Snapshot(record);
    };
    // It starts with a structure that none of the builds has, so the reader has to rebuild the
    // record. After that it starts from the build read before.
    SkeletonRecord& other = *MakeRig({.height = 220, .neckLinks = 2, .spineLinks = 5}).records.record;
    for (const Build& build : builds) {
        SkeletonRecord& figure = *MakeKeyed(build).records.record;
        StoreFigurePose(figure);
        for (const int version : VERSIONS) {
            if (version < build.firstVersion) continue;
            SCOPED_TRACE(testing::Message() << "build " << &build - &builds[0] << ", version " << version);
            WriteAll(path, StoreAsFormerFile(figure, version, FormerFigureFile));
            ASSERT_TRUE(ReadFigureFile(other, path.c_str(), true, true));
            ExpectSame(posed(figure), posed(other));
            // One loop runs over three props with three sizes each: i = 5 is the size 2 of prop 1.
            // Props that the figure lacks are skipped.
            for (int i = 0; i < 9; ++i) {
                if (!figure.propExists[i / 3]) continue;
                EXPECT_NEAR(figure.props[i / 3].size[i % 3], other.props[i / 3].size[i % 3], 1e-3f);
            }
        }
    }
}

TEST_F(FormerFiles, HaveTheSameFootsteps) {
    SkeletonRecord &walk = *MakeWalkingRig().records.record, &other = *MakeRig().records.record;
    for (const int version : {1, 3, 7, 8, 12, 13, 19, 20, 51}) {
        SCOPED_TRACE(version);
        WriteAll(path, StoreAsFormerFile(walk, version, FormerFootstepFile));
        ASSERT_TRUE(ReadFootstepFile(other, path.c_str(), false));
        const FootprintTrack &wanted = walk.footsteps, &found = other.footsteps;
        // The loop indexes both tracks by this count, so a difference has to end the test.
        ASSERT_EQ(found.count, wanted.count);
        for (int i = 0; i < found.count; ++i) {
            EXPECT_EQ(found.sides[i], wanted.sides[i]);
            EXPECT_EQ(found.EntryOf(i).start, wanted.EntryOf(i).start);
            EXPECT_EQ(found.EntryOf(i).duration, wanted.EntryOf(i).duration);
            EXPECT_NEAR(found.headings[i], wanted.headings[i], 1e-3f);
            // Axis 1 is left out; only the other two are compared.
            for (int axis : {0, 2}) EXPECT_NEAR(found.positions[i][axis], wanted.positions[i][axis], 1e-2f);
        }
        EXPECT_NEAR(found.refLegLength, wanted.refLegLength, 1e-2f);
        EXPECT_NEAR(found.refGravity, wanted.refGravity, 1e-4f);
    }
}

}  // namespace
