// Motions that are made from what a rig shows with its extra tracks, and are played with them.
#include <memory>
#include <string>
#include <vector>

#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/keys/part_ids.h"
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

// Takes a rig with position or rotation tracks, makes an edit that should leave its motion alone,
// and compares world matrices from before and after. Lean creates the rotation tracks first and
// sets the spine's turn afterwards, as the value needs a track to go into. The turn is half a
// radian about a level axis, so it tips the body over rather than turning it on its feet. The
// rotation controller belongs to the fixture, and the tests that need a position controller make
// their own.
struct MotionWithExtraTracks : RigTest {
    KavMaster& Lean(KavMaster& walker) {
        walker.CreateRotSubAnims(rotation.get(), true);
        walker.SetRotSubAnim(QFromAngAxis(0.5f, Point3(0.6f, 0.8f, 0)), 0, walker.GetNode(part::Spine, 0),
                             false);
        return walker;
    }
    void SaveAndLoad(KavMaster& walker) {
        const std::string file = testing::TempDir() + "baked.kav";
        ASSERT_TRUE(walker.SaveKavFileSegment(file.c_str(), 0, 60 * GetTicksPerFrame(), 1, true, false,
                                              nullptr, nullptr));
        ASSERT_TRUE(walker.LoadStpFile(file.c_str(), true, false, false, false, false, false, false, false,
                                       false, true, nullptr, nullptr));
    }
    const std::unique_ptr<Control> rotation{CreateInterpRotation()};
};

// Its feet are held on footsteps that have moved on already.
TEST_F(MotionWithExtraTracks, IsTheSameOnceAllFootstepsAreBack) {
    KavMaster& runner = MakeRig();
    SetFootsteps(*runner.records.record, Running, 7);
    GenerateFootstepAnimation(*runner.records.record);
    const std::unique_ptr<Control> position{CreateInterpPosition()};
    runner.CreatePosSubAnims(position.get(), true);
    // Taken with the tracks already there, so moving the footsteps is what can make a difference.
    const SeenMotion before(runner);
    const std::string root = runner.GetRootName();
    run_script(
        ("steps = (kavel.getNode (findNode \"" + root + "\").controller #footprints).controller").c_str());
    // Ten frames on and ten back leave the footsteps at their old times, so whatever the first
    // move spoiled for good shows in the comparison.
    run_script("kavel.moveKeys steps 10f; kavel.moveKeys steps -10f");
    ExpectScaled(SeenMotion(runner), before, 1, 0.1f);
}

TEST_F(MotionWithExtraTracks, LeavesTheElbowsOfHeldHandsAloneHoweverOftenTheirKeysAreSolved) {
    KavMaster& rig = MakeWalkingRig(8);
    const int time = 40 * GetTicksPerFrame();
    INode* hand = rig.GetNode(part::RightArm, 3);
    // The hand is raised by 30 and planted before the spine leans, so its key was made without the
    // track.
    rig.SetKavelPosition(hand->WorldMatrix(time).Translation() + Point3(0, 0, 30), time, hand, 1);
    rig.SetPlantedKey(time, hand);
    Lean(rig);
    const auto elbow = [&] { return rig.GetNode(part::RightArm, 2)->WorldMatrix(time).Translation(); };
    const Point3 before = elbow();
    // Solved five times, because an error that each pass adds might be too small to see after one.
    for (int i = 0; i < 5; ++i) rig.ResetAllLimbKeys();
    EXPECT_LT(Length(elbow() - before), 0.05f);
}

// Else it would jump at the key where it is held first.
TEST_F(MotionWithExtraTracks, KeepsAMovedHandTurnedHeldOrNot) {
    KavMaster& rig = MakeMovingRig();
    INode* hand = rig.GetNode(part::RightArm, 3);
    rig.SetPlantedKey(0, hand);
    // The planted key is at 0, and the frame right behind it is where a jump would show.
    const int times[] = {0, GetTicksPerFrame(), 15 * GetTicksPerFrame()};
    std::vector<Matrix3> before;
    for (int t : times) before.push_back(hand->WorldMatrix(t));
    const std::unique_ptr<Control> position{CreateInterpPosition()};
    rig.CreatePosSubAnims(position.get(), true);
    rig.SetPosSubAnim(Point3(0, 0, 8), 0, hand, false);
    for (size_t i = 0; i < before.size(); ++i) {
        Matrix3 moved = before[i];
        // Just the place is shifted, so a hand that the track also turned would fail the
        // comparison.
        moved.SetTranslation(moved.Translation() + Point3(0, 0, 8));
        EXPECT_TRUE(hand->WorldMatrix(times[i]).Equals(moved, 0.01f)) << i;
    }
}

}  // namespace
