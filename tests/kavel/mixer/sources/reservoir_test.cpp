// Clips share what was read from a file, as long as it fits their rig.
#include <filesystem>
#include <fstream>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/sources/reservoir.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

// The folder and path are set before the constructor's body runs, and path is built from folder,
// so folder has to stay declared above it.
class ClipSources : public RigTest {
  protected:
    ClipSources() { std::filesystem::create_directories(folder); }
    // Each call writes to the same path, so a second Save replaces the file that earlier clips
    // were read from. The tests use this to change a file that the reservoir has already read.
    AssetUser Save(KavMaster& rig) {
        EXPECT_TRUE(rig.SaveKavFile(path.c_str(), false, false, nullptr, nullptr));
        return IAssetManager::Get().AssetFor(path.c_str());
    }
    // The rig gives only its record, by which the reservoir decides whether a clip that it has
    // already read will do. A zeroFootHeight of 1 asks for another load option and so for another
    // clip.
    std::shared_ptr<RsvrClip> Find(const AssetUser& file, KavMaster& rig, int zeroFootHeight = 0) {
        return GetReservoir().FindOrAddMotionSource(file, *rig.records.record,
                                                    {.loadOption1 = zeroFootHeight}, ReportNothing);
    }
    const std::string folder =  // tests run side by side
        testing::TempDir() + testing::UnitTest::GetInstance()->current_test_info()->name();
    const std::string path = folder + "/steps.kav";
};

TEST_F(ClipSources, AreSharedByRigsOfTheSameFigure) {
    KavMaster &rig = MakeWalkingRig(4), &twin = MakeRig(), &child = MakeRig({.height = 120});
    KavMaster& other = MakeRig({.spineLinks = 3});  // on the same legs
    const AssetUser file = Save(rig);
    const auto source = Find(file, rig);
    ASSERT_TRUE(source);
    EXPECT_EQ(Find(file, twin), source);
    // Small differs from source by the figure, grounded only by the load option.
    const auto small = Find(file, child), grounded = Find(file, rig, 1);
    EXPECT_NE(small, source);
    EXPECT_NE(Find(file, other), source);
    EXPECT_NE(grounded, source);
    EXPECT_EQ(source->name, "steps_1");
    EXPECT_EQ(small->name, "steps_2");
    // The five calls above end in two groups, so clips for other figures don't each open one.
    EXPECT_EQ(GetReservoir().motionGroups.size(), 2u);
    EXPECT_EQ(GetReservoir().ReacquireMotionSource(*source, *child.records.record), small);
    EXPECT_FALSE(Find(IAssetManager::Get().AssetFor("nowhere.kav"), rig));
    // A file that isn't found must leave no empty group behind.
    EXPECT_EQ(GetReservoir().motionGroups.size(), 2u);
}

TEST_F(ClipSources, LeavePropsInTheSceneBesideSmallerRigs) {
    const RigStructure small{.height = 90, .props = {1, 0, 0}};
    KavMaster& rig = MakeRig({.props = {1, 0, 0}}, {0, 100, 0});
    for (const int part : {part::Horizontal, part::Prop1})
        rig.SetKey(0, rig.GetNode(part, 0), true, true, true);
    rig.records.record->props[0].keys.records.Edit(0).posSpace = 0;
    // The clip is asked for by a rig of height 90, so the prop's place is converted on the way and
    // should come out at half of what was saved.
    const auto source = Find(Save(rig), MakeRig(small));
    ASSERT_TRUE(source);
    const auto placeOf = [](const SkeletonRecord& record) {
        return record.props[0].keys.records[0].points[0].y;
    };
    EXPECT_NEAR(placeOf(*source->motion), placeOf(*rig.records.record) / 2, 0.1f);
}

TEST_F(ClipSources, AreReadAgainButNeverFromADamagedFile) {
    const AssetUser file = Save(MakeWalkingRig(4));
    KavMaster& child = MakeRig({.height = 120});
    // Both pointers are kept to the end, to show that reading again refills these clips and
    // doesn't replace them.
    const auto source = Find(file, MakeRig()), small = Find(file, child);
    const int end = GetMotionEndTime(*source->motion);
    // The stream is a temporary, so it is flushed and closed before the reload reads the file.
    std::ofstream(path) << "no motion";
    RsvrFileGroup& group = *GetReservoir().motionGroups[0];
    EXPECT_FALSE(GetReservoir().ReloadMotionGroup(group, ReportNothing));
    EXPECT_EQ(GetMotionEndTime(*source->motion), end);
    const std::string name = source->name;
    // A refused relink must change neither the name nor the file of the clip or its group, or they
    // would no longer belong together.
    EXPECT_FALSE(
        GetReservoir().RelinkMotionGroup(group, IAssetManager::Get().AssetFor("/no/such.kav"), true));
    EXPECT_EQ(source->name, name);
    EXPECT_TRUE(source->file == file && group.file == file);
    Save(MakeWalkingRig(8));
    // Only source is passed, yet small, of the other figure, has to show the longer motion too.
    EXPECT_TRUE(GetReservoir().LoadMotionIntoSource(group, source.get(), ReportNothing));
    EXPECT_EQ(Find(file, child), small);
    for (const auto& read : {source, small})
        EXPECT_GT(GetMotionEndTime(*read->motion), end) << "the file was written since";
}

TEST_F(ClipSources, ComeBackForEveryRigWhenTheirFileWasWrittenAgain) {
    Save(MakeWalkingRig(4));
    KavMaster* const rigs[] = {&MakeRig(), &MakeRig()};
    const auto append = [&](KavMaster& rig) {
        return rig.sources.mixer->trackgroups[0]->tracks[0]->AppendClip(path.c_str(), 1, 0);
    };
    for (KavMaster* rig : rigs) {
        rig->sources.mixer->InsertTrackgroup(0);
        rig->sources.mixer->trackgroups[0]->tracks[0]->SetTrackType(kTransitionTrack);
        ASSERT_TRUE(append(*rig) && append(*rig));
        EnterMixerMode(*rig, true);
    }
    // The second rig's pelvis at frame 100, which follows the mix since the rig is in mixer mode.
    const auto place = [&] {
        return rigs[1]->GetNode(part::Pelvis, 0)->WorldMatrix(100 * 160).Translation();
    };
    const Point3 before = place();
    const MXclip& clip = *rigs[1]->sources.mixer->trackgroups[0]->tracks[0]->rowA[0];
    const int end = clip.orgend;
    KavMaster& moving = MakeMovingRig();
    Save(moving);
    // Appending to the first rig reads the new file. The second rig isn't touched itself, but its
    // clip and pose have to follow.
    ASSERT_TRUE(append(*rigs[0]));
    EXPECT_GT(Length(place() - before), 5);
    EXPECT_EQ(clip.orgend, GetMotionEndTime(*moving.records.record));
    // One undo gives back the former range and pose in the second rig as well.
    theHold.Undo();
    EXPECT_EQ(clip.orgend, end);
    EXPECT_LT(Length(place() - before), 0.01f);
}

TEST_F(ClipSources, GoOverIntoEachOtherWhereTheirLegsAreAlike) {
    KavMaster& rig = MakeWalkingRig(8);
    Save(rig);
    Mixer& mixer = *rig.sources.mixer;
    mixer.InsertTrackgroup(0);
    MXtrack& track = *mixer.trackgroups[0]->tracks[0];
    EXPECT_FALSE(track.OptimizeTransitions(10, 1, 0, 0)) << "a layer track has none";
    track.SetTrackType(kTransitionTrack);
    for (int i = 0; i < 3; ++i) ASSERT_TRUE(track.AppendClip(path.c_str(), 1, 0));
    MXclip &first = *track.rowA[0], &second = *track.rowB[0], &third = *track.rowA[1];
    const int starts[2] = {second.globstart, third.globstart};
    ASSERT_TRUE(track.OptimizeClipTransition(10, 1, 0, 0, 0));
    EXPECT_EQ(third.globstart - starts[1], second.globstart - starts[0]) << "later clips move along";
    EXPECT_EQ(second.GlobalOutpoint() - first.GlobalInpoint(), 10 * 160);
    // The transition's 1600 ticks are sampled every two frames, six times with both ends.
    for (int t = first.GlobalInpoint(); t <= second.GlobalOutpoint(); t += 320) {
        // Evaluating fills the clip's motion, which is why it comes before the joints are read.
        const auto knees = [&](MXclip& clip) {
            mixer.EvaluateClipAtTime(clip, t, false);
            const SkeletonRecord& motion = clip.Motion();
            return std::pair(motion.legs[0].current.joint[ElbowOrKnee],
                             motion.legs[1].current.joint[ElbowOrKnee]);
        };
        const auto leaving = knees(first), entering = knees(second);
        EXPECT_NEAR(leaving.first, entering.first, 0.35f) << t;
        EXPECT_NEAR(leaving.second, entering.second, 0.35f) << t;
    }
    theHold.Undo();
    EXPECT_EQ(second.globstart, starts[0]);
}

}  // namespace
