// Where the feet of loaded motions are above the ground.
#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "kavel/engine/editing/footstep_update.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "platform/host/scene/node.h"
#include "platform/host/script/parser.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/seen_motion.h"
#include "tests/kavel/files/motions/motion_files.h"

namespace {

using namespace kavel;

// It crouches from the first frame on.
TEST_F(MotionFiles, PutPlantedFeetOnTheGround) {
    constexpr int FRAMES = 10;
    KavMaster& model = MakeRig();
    INode *body = model.GetNode(part::Horizontal, 0), *foot = model.GetNode(part::LeftLeg, 2);
    const Point3 start = body->WorldMatrix(0).Translation();
    for (const int frame : {0, FRAMES}) {
        const int time = frame * GetTicksPerFrame();
        for (int leg : {part::LeftLeg, part::RightLeg}) model.SetPlantedKey(time, model.GetNode(leg, 2));
        // The body sinks after the feet are planted at that time, so they are held at standing
        // height. At frame 10 it is 30 lower and the knees have to bend.
        model.SetKavelPosition(start - Point3(0, 0, 3.0f * float(frame)), time, body, 1);
    }
    Save(model);
    const float ankle = foot->WorldMatrix(0).Translation().z;
    for (const float height : {180.f, 90.f, 360.f}) {
        KavMaster& rig = MakeRig({.height = height});
        // The rig keeps its own figure and asks for feet on the ground.
        ASSERT_TRUE(Load(rig, false, true));
        for (int frame = 0; frame <= FRAMES; ++frame) {
            const int time = frame * GetTicksPerFrame();
            // The model is 180 high, so a rig of 90 should have its ankle at half the height. The
            // tolerance grows with the rig as well, to 0.18 at a height of 360.
            EXPECT_NEAR(rig.GetNode(part::LeftLeg, 2)->WorldMatrix(time).Translation().z,
                        ankle * height / 180, 0.0005f * height)
                << height << " at frame " << frame;
        }
    }
}

// The toes of the foot behind reach into the ground, as those of recordings do.
TEST_F(MotionFiles, PutTheFootOnTheGroundThatStands) {
    KavMaster& model = MakeRig();
    INode* body = model.GetNode(part::Horizontal, 0);
    model.SetKavelPosition(body->WorldMatrix(0).Translation(), 0, body, 1);
    INode *foot = model.GetNode(part::LeftLeg, 2), *behind = model.GetNode(part::RightLeg, 2);
    const Matrix3 place = behind->WorldMatrix(0);
    // The right foot goes 30 back and 2 up, and the turn by -1.2 radians then tips its toes down.
    model.SetKavelPosition(place.Translation() + Point3(-30, 0, 2), 0, behind, 1);
    model.SetKavelRotation(Quat(place) * QFromAngAxis(-1.2f, Point3(0, 1, 0)), 0, behind, 1);
    const Point3 toes = model.GetNode(part::RightToes, 0)->WorldMatrix(0).Translation();
    // With toes above the ground the test would prove nothing, so it stops here.
    ASSERT_LT(toes.z, 0);
    Save(model);
    const float ankle = foot->WorldMatrix(0).Translation().z;
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(Load(rig, false, true));
    // Were the lowest point put on the ground instead, the toes would lift the whole rig by their
    // depth, and the standing ankle with it.
    EXPECT_NEAR(rig.GetNode(part::LeftLeg, 2)->WorldMatrix(0).Translation().z, ankle, 0.1f);
}

TEST_F(MotionFiles, FlyAsHighAsTheyWereMade) {
    KavMaster& model = MakeRig({.height = 1.8f});
    // Gravity is halved before the jumps are generated, so their flight differs from what a new
    // rig's own gravity would give.
    model.SetGravAccel(model.GetGravAccel() / 2);
    SetFootsteps(*model.records.record, Jumping, 4);
    GenerateFootstepAnimation(*model.records.record);
    Save(model);
    const SeenMotion wanted(model);
    for (const bool takesFigure : {false, true}) {
        SCOPED_TRACE(takesFigure);
        // A rig of 180 has to shrink to the figure in the file, and one of 1.8 already fits. So
        // both are compared at scale 1, with a tolerance of 0.01 that is about half a percent of
        // the height.
        KavMaster& rig = MakeRig({.height = takesFigure ? 180 : 1.8f});
        ASSERT_TRUE(Load(rig, takesFigure));
        ExpectScaled(SeenMotion(rig), wanted, 1, 0.01f);
    }
}

TEST_F(MotionFiles, LandOnTheGroundWhenTheyBeginInFlight) {
    KavMaster& model = MakeRig();
    SetFootsteps(*model.records.record, Running, 6);
    GenerateFootstepAnimation(*model.records.record);
    const auto lowestAnkle = [](KavMaster& rig, int firstFrame) {
        float lowest = INFINITY;
        for (int frame = firstFrame; frame < 40; ++frame)
            for (const int leg : {part::LeftLeg, part::RightLeg})
                lowest = std::min(
                    lowest, rig.GetNode(leg, 2)->WorldMatrix(frame * GetTicksPerFrame()).Translation().z);
        return lowest;
    };
    // Two frames after the first footstep of this list ends, the runner is in the air, so the
    // segment begins without a foot on the ground.
    const int inFlight = model.records.record->footsteps.sideLists[0][0].End() / GetTicksPerFrame() + 2;
    const auto saveFromFlight = [&](int keyPerFrame) {
        return model.SaveKavFileSegment(file.c_str(), inFlight * GetTicksPerFrame(), 60 * GetTicksPerFrame(),
                                        keyPerFrame, false, false, nullptr, nullptr);
    };
    ASSERT_TRUE(saveFromFlight(0));
    // The model is measured from the cut onwards, since the frames before it don't get into the
    // file.
    const float lowest = lowestAnkle(model, inFlight);
    // It loads whatever the file holds at the time of the call, so each kind of motion has to be
    // saved before it.
    const auto expectOnGround = [&](const char* what) {
        for (const float height : {180.f, 90.f}) {
            for (const bool zeroHeight : {false, true}) {
                SCOPED_TRACE(what + std::to_string(height) + (zeroHeight ? " with feet on the ground" : ""));
                KavMaster& rig = MakeRig({.height = height});
                ASSERT_TRUE(Load(rig, false, zeroHeight));
                EXPECT_NEAR(lowestAnkle(rig, 0), lowest * height / 180, 0.5f);
            }
        }
    };
    expectOnGround("keyed ");

    KavMaster& recorded = MakeRig();
    // The model is saved again, now with a key on every frame.
    ASSERT_TRUE(saveFromFlight(1));
    ASSERT_TRUE(Load(recorded));
    for (LimbRecord& leg : recorded.records.record->legs)
        for (LimbKeyRecord& key : leg.keys.records.EditAll()) key.ikBlend = key.ikSpace = 0;
    Save(recorded);
    expectOnGround("recorded ");
}

// A foot that a layer has lowered never rests in a jump, and no key holds it.
TEST_F(MotionFiles, LandOnTheGroundWhenNoFootRests) {
    // The foot gets one key on the layer, at frame 60, that moves it sideways and 4 down from
    // where the jump has it.
    run_script(R"(jumper = (kavel.createNew 180 0 [0, 0, 0]).controller
        row = kavel.getMultipleFSParams #jump
        row.numFootsteps = 8
        jumper.footstepMode = true
        kavel.addMultipleFootprints jumper row
        kavel.newFootprintKeys jumper
        jumper.footstepMode = false
        kavel.createLayer jumper 1 "lower"
        foot = kavel.getNode jumper #rleg link:3
        within animate:true time:60f {
            place = kavel.getTransform foot #pos
            kavel.setTransform foot #pos [place[1] - 15, place[2] - 14, place[3] - 4] true
        })");
    // The script counts links from 1, so its link:3 is link 2 in the calls below.
    INode* const foot = run_script("foot")->as_node();
    KavMaster& model = *GetNodeMaster(foot);
    const int frame = GetTicksPerFrame(), inFlight = 10 * frame, standing = 22 * frame;
    ASSERT_TRUE(
        model.SaveKavFileSegment(file.c_str(), inFlight, 50 * frame, 0, false, false, nullptr, nullptr));
    const float height = foot->WorldMatrix(standing).Translation().z;
    for (const float size : {0.6f, 1.0f, 1.5f}) {
        KavMaster& rig = MakeRig({.height = 180 * size});
        ASSERT_TRUE(Load(rig));
        // The segment began at frame 10, so the model's frame 22 is frame 12 here. The expected
        // height scales with the rig.
        EXPECT_NEAR(rig.GetNode(part::RightLeg, 2)->WorldMatrix(standing - inFlight).Translation().z,
                    height * size, 0.5f);
    }
}

TEST_F(MotionFiles, LeaveTheGroundWhenTheLastFootDoes) {
    KavMaster& rig = MakeRig();
    SetFootsteps(*rig.records.record, Running, 6);
    GenerateFootstepAnimation(*rig.records.record);
    // The step is copied because planting the foot below changes the one in the list.
    const StepEntry step = rig.records.record->footsteps.sideLists[0][1];
    const int inFlight = step.End() + 4 * GetTicksPerFrame();
    rig.SetPlantedKey(inFlight, rig.GetNode(part::RightLeg, 2));
    // A planted key four frames after the step's end stretches the footstep up to that key, so the
    // foot leaves the ground later than the generated run had it.
    EXPECT_EQ(rig.records.record->footsteps.sideLists[0][1].End(), inFlight);
    Save(rig);
    // The motion is taken before loading, as the file goes back onto the same rig.
    const SeenMotion wanted(rig);
    ASSERT_TRUE(Load(rig));
    ExpectScaled(SeenMotion(rig), wanted, 1, 0.01f);
}

// The feet don't begin on the same height.
TEST_F(MotionFiles, ComeDownToTheGroundAsAWhole) {
    KavMaster& model = MakeWalkingRig();
    SkeletonRecord& record = *model.records.record;
    // Footstep positions have their height in y, while the world has it in z. Just the first two
    // steps go up by 10, and the later ones stay.
    for (int foot : {0, 1}) record.footsteps.positions[foot].y += 10;
    // The matrices are derived from the positions, so they have to be rebuilt before the motion of
    // steps 0 and 1 is updated from them.
    RebuildFootstepMatrices(record.footsteps);
    UpdateFootstepMotion(record, 0, 1);
    Save(model);
    SeenMotion wanted(model);
    for (std::vector<Point3>& places : wanted.places) {
        // The whole motion is expected 10 lower, including the later steps that were not raised.
        // Setting each foot down by itself would change the way they stand to each other.
        for (Point3& place : places) place.z -= 10;
    }
    // The start is cleared on both sides, so only the places and turns of the parts have to agree.
    wanted.start = {};
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(Load(rig, false, true));
    SeenMotion seen(rig);
    seen.start = {};
    ExpectScaled(seen, wanted, 1, 0.02f);
}

}  // namespace
