// Motions that are made from what a rig shows with its extra tracks, and are played with them.
#include <memory>
#include <string>
#include <vector>

#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/track.h"
#include "kavel/mixer/trackgroup.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "kavel/ui/motion_conversions.h"
#include "platform/host/controllers/control.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/scene/node.h"
#include "platform/host/script/parser.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/rig_test.h"
#include "tests/fixtures/seen_motion.h"

namespace {

using namespace kavel;

struct MotionWithExtraTracks : RigTest {
    KavMaster& Lean(KavMaster& walker) {
        walker.CreateRotSubAnims(rotation.get(), true);
        walker.SetRotSubAnim(QFromAngAxis(0.5f, Point3(0.6f, 0.8f, 0)), 0, walker.GetNode(part::Spine, 0), false);
        return walker;
    }
    void SaveAndLoad(KavMaster& walker) {
        const std::string file = testing::TempDir() + "baked.kav";
        ASSERT_TRUE(walker.SaveKavFileSegment(file.c_str(), 0, 60 * GetTicksPerFrame(), 1, true, false, nullptr, nullptr));
        ASSERT_TRUE(walker.LoadStpFile(file.c_str(), true, false, false, false, false, false, false, false, false, true,
                                       nullptr, nullptr));
    }
    const std::unique_ptr<Control> rotation{CreateInterpRotation()};
};

// Feet stay on their way between footsteps whatever moves the body. In free form they go along with it.
TEST_F(MotionWithExtraTracks, HasFeetWhereTheWalkHadThem) {
    KavMaster& saved = Lean(MakeWalkingRig());
    const SeenMotion before(saved);
    SaveAndLoad(saved);
    ExpectScaled(SeenMotion(saved), before, 1, 0.1f);

    KavMaster& mixed = Lean(MakeWalkingRig());
    const std::string walk = testing::TempDir() + "walk.kav";
    ASSERT_TRUE(mixed.SaveKavFile(walk.c_str(), false, false, nullptr, nullptr));
    Mixer& mixer = *mixed.sources.mixer;
    mixer.InsertTrackgroup(0);
    ASSERT_TRUE(mixer.trackgroups[0]->tracks[0]->AppendClip(walk.c_str(), 0, 0));
    EnterMixerMode(mixed, true);
    ExpectScaled(SeenMotion(mixed), before, 1, 0.3f);
    mixer.Mixdown(1, 0, 0, 0, 0);
    mixer.SetMixdownMode();
    ExpectScaled(SeenMotion(mixed), before, 1, 0.3f);

    KavMaster& converted = Lean(MakeWalkingRig());
    converted.ConvertToFreeForm(true);
    ExpectScaled(SeenMotion(converted), before, 1, 0.1f);

    KavMaster& walker = Lean(MakeWalkingRig());
    const auto feet = [&walker] {
        std::vector<Point3> places;
        for (int t = 0; t < 60 * 160; t += 160)
            for (int leg : {part::LeftLeg, part::RightLeg})
                places.push_back(walker.GetNode(leg, 2)->WorldMatrix(t).Translation());
        return places;
    };
    const std::vector<Point3> walked = feet();
    walker.ConvertToFreeForm(false);
    ASSERT_TRUE(ConvertToFootSteps(walker));
    const std::vector<Point3> walking = feet();
    for (size_t i = 0; i < walked.size(); ++i) EXPECT_LT(Length(walking[i] - walked[i]), 1.5f) << i;
}

// Its feet are held on footsteps that have moved on already.
TEST_F(MotionWithExtraTracks, IsTheSameOnceAllFootstepsAreBack) {
    KavMaster& runner = MakeRig();
    SetFootsteps(*runner.records.record, Running, 7);
    GenerateFootstepAnimation(*runner.records.record);
    const std::unique_ptr<Control> position{CreateInterpPosition()};
    runner.CreatePosSubAnims(position.get(), true);
    const SeenMotion before(runner);
    const std::string root = runner.GetRootName();
    run_script(
        ("steps = (kavel.getNode (findNode \"" + root + "\").controller #footprints).controller").c_str());
    run_script("kavel.moveKeys steps 10f; kavel.moveKeys steps -10f");
    ExpectScaled(SeenMotion(runner), before, 1, 0.1f);
}

TEST_F(MotionWithExtraTracks, KeepsLegsThatTurnByAnglesOnTheirWayWithFewKeys) {
    KavMaster& rig = MakeWalkingRig(8);
    rig.SetEulerActive(part::LeftLeg, 0);
    rig.CreateRotSubAnims(rotation.get(), true);
    for (const int t : {0, 2000, 4000, 6000, 8000})
        rig.SetRotSubAnim(QFromAngAxis(t % 4000 ? 0.3f : -0.3f, t ? Point3(1, 0, 0) : Point3(0, 1, 0)), t,
                          rig.GetNode(part::Pelvis, 0), false);
    const auto walk = [foot = rig.GetNode(part::LeftLeg, 2)] {
        std::vector<Point3> places;
        for (int t = 0; t < 8000; t += GetTicksPerFrame())
            places.push_back(foot->WorldMatrix(t).Translation());
        return places;
    };
    const std::vector<Point3> before = walk();
    rig.ConvertToFreeForm(false);
    const std::vector<Point3> after = walk();
    for (std::size_t i = 0; i < before.size(); ++i) EXPECT_LT(Length(after[i] - before[i]), 1) << i;
    EXPECT_LT(GetLimbRecordOfPart(*rig.records.record, part::LeftLeg)->keys.records.size(), 40);
}

TEST_F(MotionWithExtraTracks, LeavesTheElbowsOfHeldHandsAloneHoweverOftenTheirKeysAreSolved) {
    KavMaster& rig = MakeWalkingRig(8);
    const int time = 40 * GetTicksPerFrame();
    INode* hand = rig.GetNode(part::RightArm, 3);
    rig.SetKavelPosition(hand->WorldMatrix(time).Translation() + Point3(0, 0, 30), time, hand, 1);
    rig.SetPlantedKey(time, hand);
    Lean(rig);
    const auto elbow = [&] { return rig.GetNode(part::RightArm, 2)->WorldMatrix(time).Translation(); };
    const Point3 before = elbow();
    for (int i = 0; i < 5; ++i) rig.ResetAllLimbKeys();
    EXPECT_LT(Length(elbow() - before), 0.05f);
}

// Else it would jump at the key where it is held first.
TEST_F(MotionWithExtraTracks, KeepsAMovedHandTurnedHeldOrNot) {
    KavMaster& rig = MakeMovingRig();
    INode* hand = rig.GetNode(part::RightArm, 3);
    rig.SetPlantedKey(0, hand);
    const int times[] = {0, GetTicksPerFrame(), 15 * GetTicksPerFrame()};
    std::vector<Matrix3> before;
    for (int t : times) before.push_back(hand->WorldMatrix(t));
    const std::unique_ptr<Control> position{CreateInterpPosition()};
    rig.CreatePosSubAnims(position.get(), true);
    rig.SetPosSubAnim(Point3(0, 0, 8), 0, hand, false);
    for (size_t i = 0; i < before.size(); ++i) {
        Matrix3 moved = before[i];
        moved.SetTranslation(moved.Translation() + Point3(0, 0, 8));
        EXPECT_TRUE(hand->WorldMatrix(times[i]).Equals(moved, 0.01f)) << i;
    }
}

}  // namespace
