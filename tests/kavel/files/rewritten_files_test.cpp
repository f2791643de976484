// What is read from a file and written again is the same file: nothing is lost on the way.
#include <algorithm>
#include <sstream>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/figure_pose.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/figures/figure_file.h"
#include "kavel/files/motions/motion_file.h"
#include "kavel/files/motions/motion_loading.h"
#include "kavel/keytools/pages/followed_node_choice.h"
#include "platform/windows/runtime.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_test.h"
#include "tests/kavel/files/whole_file.h"

namespace {

using namespace kavel;

// Rigs are written to a file, read into another rig and written again, and the two files are
// compared. Motion() and Figure() bring a rig into a settled posture, write it and return the
// bytes. All of them use the one path, so a test has to keep the returned text before the next
// write replaces the file, and the reader takes whatever was written last. The builds run from the
// default figure to one without arms, so that optional parts are covered as well.
class RewrittenFiles : public RigTest {
  protected:
    const std::string path = TemporaryFolder() + "/rewritten.kav";
    const std::vector<RigStructure> builds = {
        {},
        {.legLinks = 4, .tailLinks = 5, .ponytailLinks = {2, 3}, .props = {1, 0, 1}},
        {.arms = 0, .neckLinks = 3, .spineLinks = 3, .toes = 2, .toeLinks = 1, .thighTwists = 2}};

    // In the posture of the first frame, which files hold too.
    std::string Motion(KavMaster& rig) {
        // The posture is part of the bytes. If it were left as the last evaluation made it, two
        // rigs with the same keys could give different files.
        EvaluatePosture(*rig.records.record, 0);
        EXPECT_TRUE(WriteMotionFile(*rig.records.record, path.c_str(), nullptr, nullptr, nullptr));
        return ReadAll(path);
    }
    std::string Figure(KavMaster& rig) {
        // This brings back what StoreFigurePose kept, so the tests call that for a moving rig
        // before they come here.
        RestoreFigurePose(*rig.records.record);
        EXPECT_TRUE(WriteFigureFile(*rig.records.record, path.c_str()));
        return ReadAll(path);
    }
    void ExpectSameBytes(const std::string& found, const std::string& wanted) {
        // The sizes are settled first because std::mismatch walks to the end of found and would
        // read past a shorter wanted.
        ASSERT_EQ(found.size(), wanted.size());
        const auto first = std::mismatch(found.begin(), found.end(), wanted.begin()).first;
        EXPECT_TRUE(first == found.end()) << "from byte " << first - found.begin();
    }
    // Interpolation values that no default gives.
    void BendKeys(SkeletonRecord& record) {
        // The value grows by 0.25 before each use, so the first key gets 20.25, 20.5, 20.75 and
        // 21. No two places share a number, and values that are swapped or dropped show up in the
        // bytes.
        float value = 20;
        // Parts without a key track are passed over.
        for (int id = -1; NextPartId(record, id);)
            if (KeyTrack* track = GetPartKeyTrack(record, id))
                for (Key& key : track->keys.EditAll())
                    for (float* place :
                         {&key.tcb.tension, &key.tcb.bias, &key.tcb.continuity, &key.tcb.easeTo})
                        *place = value += 0.25f;
    }
};

TEST_F(RewrittenFiles, Motions) {
    for (const RigStructure& build : builds) {
        SCOPED_TRACE(&build - &builds[0]);
        KavMaster &rig = MakeRig(build), &other = MakeRig(build);
        Motion(rig);
        ASSERT_TRUE(ReadMotionFile(*rig.records.record, path.c_str(), nullptr, nullptr));  // has read one too
        SkeletonRecord& record = *rig.records.record;
        record.freeForm = record.footsteps.allFreeForm = 1;
        std::mt19937 random(1);
        for (int time : {0, 1600, TicksPerSecond}) {
            PoseAtRandom(record, random);
            KeyAllParts(record, time);
        }
        // This changes keys that exist already, so it has to follow the keying above.
        BendKeys(record);
        rig.SetSeparateTracks(part::Spine, 1);
        rig.SetSeparateTracks(part::LeftLeg, 1);
        // The text is kept here because Motion(other) below writes over the same file.
        const std::string file = Motion(rig);
        ASSERT_TRUE(ReadMotionFile(*other.records.record, path.c_str(), nullptr, nullptr));
        ExpectSameBytes(Motion(other), file);
    }
}

TEST_F(RewrittenFiles, MotionsStayTheSameHoweverOftenTheyAreLoadedAndSaved) {
    // One rig takes both the standing and the walking motion, so the second has to replace all
    // that the first left behind.
    KavMaster& rig = MakeRig();
    for (const bool walks : {false, true}) {
        SCOPED_TRACE(walks);
        KavMaster& model = walks ? MakeWalkingRig() : MakeMovingRig();
        ASSERT_TRUE(model.SaveKavFile(path.c_str(), false, false, nullptr, nullptr));
        std::string files[3];
        // Each round loads what the round before has saved; the first loads the model's own file.
        // The comparison is between the first and third rewriting, so a change that creeps in with
        // each round is found, while the model's file may differ in its bytes. The snapshots below
        // compare the motion with the model's.
        for (std::string& file : files) {
            ASSERT_TRUE(LoadMotionFile(rig, path.c_str(),
                                       {.options = {.ZeroFootHeight = 0}, .promptMode = ReportNothing}));
            ASSERT_TRUE(rig.SaveKavFile(path.c_str(), false, false, nullptr, nullptr));
            file = ReadAll(path);
        }
        ExpectSameBytes(files[2], files[0]);
        for (int time : {0, 1000, 2500})
            ExpectSame(SnapshotAt(*model.records.record, time), SnapshotAt(*rig.records.record, time));
    }
}

TEST_F(RewrittenFiles, Figures) {
    for (const RigStructure& build : builds) {
        SCOPED_TRACE(&build - &builds[0]);
        // The other rig has the default structure and another height, so the build and its
        // measures can only come from the file.
        KavMaster &rig = MakeMovingRig(build), &other = MakeRig({.height = 90});
        StoreFigurePose(*rig.records.record);
        std::istringstream wanted(Figure(rig));
        ASSERT_TRUE(ReadFigureFile(*other.records.record, path.c_str(), true, true));
        std::istringstream found(Figure(other));
        // The last digits may differ.
        for (std::string a, b; wanted >> a;) {
            ASSERT_TRUE(found >> b);
            // Equal words pass as text, which also covers words that are no numbers; std::stof
            // would throw on those. Numbers may differ by less than 3e-6.
            ASSERT_TRUE(a == b || std::abs(std::stof(a) - std::stof(b)) < 3e-6f) << a << " " << b;
        }
    }
}

TEST_F(RewrittenFiles, MotionsLeaveTheFigureAlone) {
    for (const RigStructure& build : builds) {
        SCOPED_TRACE(&build - &builds[0]);
        // The motion comes from a default rig of height 90, so any measure or structure taken over
        // from it would show in the figure.
        KavMaster &rig = MakeMovingRig(build), &other = MakeMovingRig({.height = 90});
        StoreFigurePose(*rig.records.record);
        const std::string figure = Figure(rig);
        Motion(other);
        ASSERT_TRUE(ReadMotionFile(*rig.records.record, path.c_str(), nullptr, nullptr));
        ExpectSameBytes(Figure(rig), figure);
    }
}

// A hand that holds on to its own rig does so in the other rig too, if the file is whole.
TEST_F(RewrittenFiles, TellWhatLimbsFollow) {
    KavMaster &rig = MakeMovingRig(), &other = MakeRig();
    SetIKObjectFromParts(rig, part::LeftArm, part::Pelvis, 0);
    ASSERT_TRUE(rig.SaveKavFile(path.c_str(), false, false, nullptr, nullptr));
    const std::string whole = ReadAll(path);
    // A flow path of two entries gives the refused loads something to lose.
    other.records.record->flowPath.resize(2);
    for (const bool undo : {false, true}) {
        // Ten bytes are missing at the end. The load must fail with and without undo, and must not
        // leave the arm tied to anything.
        WriteAll(path, whole.substr(0, whole.size() - 10));
        EXPECT_FALSE(LoadMotionFile(other, path.c_str(), {.promptMode = ReportNothing, .undo = undo}));
        EXPECT_EQ(other.ik.ikObjects[0], nullptr) << undo;
        EXPECT_EQ(other.records.record->flowPath.size(), 2u) << "nor is the way lost that motion flow goes";
    }
    WriteAll(path, whole);
    EXPECT_TRUE(LoadMotionFile(other, path.c_str(), {.promptMode = ReportNothing}));
    // The arm has to follow the pelvis of the rig that was loaded, not that of the rig that was
    // saved.
    EXPECT_EQ(other.ik.ikObjects[0], other.GetNode(part::Pelvis, 0));
    EXPECT_TRUE(theHold.Undo());
    EXPECT_EQ(other.ik.ikObjects[0], nullptr);
}

}  // namespace
