// Motion files of a whole motion, of a stretch of it, and of one layer.
#include "kavel/files/motions/motion_saving.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/rotation_mode.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/mixer/mixer.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "kavel/plugin/transforms/whole_rig_moves.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/animate.h"
#include "platform/windows/runtime.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"
#include "tests/fixtures/seen_motion.h"

namespace {

using namespace kavel;

// Saves stretches, layers, mixes and footsteps of rigs, loads the files again and compares what
// the rigs then show. SavedMotion gives the tests one file path and a loader that puts the file on
// a new rig, so a test builds a source rig, saves it, loads the copy and compares poses within a
// tolerance. Saving has to come before loading, and each save to the shared path replaces the one
// before. Several tests also check that saving leaves the source rig as it was.
class SavedMotion : public RigTest {
  protected:
    // Each call makes another rig, so the source rig stays available for comparison. A failed load
    // is recorded without ending the test, and the rig is returned all the same.
    KavMaster& RigWithFile() {
        KavMaster& rig = MakeRig();
        EXPECT_TRUE(rig.LoadStpFile(file.c_str(), true, false, false, false, false, false, false, false,
                                    false, false, nullptr, nullptr));
        return rig;
    }

    const std::string file = TemporaryFolder() + "/saved.kav";
};

TEST_F(SavedMotion, OfASegmentBeginsAtZeroInFreeForm) {
    constexpr int FIRST = 20, LAST = 50, TICKS = 160;
    for (const bool walks : {false, true}) {
        for (const int keyPerFrame : {0, 1}) {
            SCOPED_TRACE(walks ? "walking" : "in free form");
            SCOPED_TRACE(keyPerFrame);
            KavMaster& rig = walks ? MakeWalkingRig() : MakeMovingRig();
            // The image is taken before the save and compared right after it, because cutting out
            // a segment must not change the source rig.
            const RigImage before(rig);
            ASSERT_TRUE(rig.SaveKavFileSegment(file.c_str(), FIRST * TICKS, LAST * TICKS, keyPerFrame, false,
                                               false, nullptr, nullptr));
            ExpectSame(before, RigImage(rig));
            KavMaster& copy = RigWithFile();
            // A segment comes back in free form even when the source walks on footsteps.
            EXPECT_TRUE(copy.records.record->freeForm);
            int first = 0, last = 0;
            GetKeyRange(*copy.records.record, &first, &last);
            EXPECT_EQ(first, 0);
            // A segment ends at its last key, not at the end that was asked for. Walking fills the
            // whole stretch, 30 * 160 = 4800 ticks, while the moving rig stops after 10 * 160 =
            // 1600, which is frame 30 of the source.
            EXPECT_EQ(last, std::min(LAST - FIRST, walks ? LAST : 10) * TICKS);
            const int frames = last / TICKS;
            // Frame 0 of the copy is frame 20 of the source. With a key on every frame little is
            // left to interpolation, so the tolerance is 0.2 instead of 1.
            ExpectScaled(SeenMotion(copy, 0, frames), SeenMotion(rig, FIRST, frames), 1,
                         keyPerFrame ? 0.2f : 1);
        }
    }
    // A layer that is off and has no keys must leave no trace: the copy's base layer has to be
    // active and bear the name that a new rig gives it.
    KavMaster& layered = MakeWalkingRig();
    layered.CreateLayer(1, "without keys");
    layered.SetLayerActive(1, false);
    ASSERT_TRUE(layered.SaveKavFileSegment(file.c_str(), FIRST * TICKS, LAST * TICKS, 0, false, false,
                                           nullptr, nullptr));
    KavMaster& copy = RigWithFile();
    // The length comes from the copy itself, so the check for more than 0 frames keeps an almost
    // empty file from passing on a single pose.
    const int frames = GetMotionEndTime(*copy.records.record) / TICKS;
    EXPECT_GT(frames, 0);
    EXPECT_TRUE(copy.GetLayerActive(0));
    EXPECT_STREQ(copy.GetLayerName(0), MakeRig().GetLayerName(0));
    ExpectScaled(SeenMotion(copy, 0, frames), SeenMotion(layered, FIRST, frames), 1, 0.2f);

    // A standing foot that is on its way to be turned isn't in another pose there.
    KavMaster& turning = MakeWalkingRig(8);
    INode* foot = turning.GetNode(part::LeftLeg, 2);
    // This key is at frame 15 and the segment begins at frame 10, so the cut falls while the foot
    // is still turning towards it.
    turning.SetKavelRotation(
        QFromAngAxis(0.2f, Point3(0, 1, 0)) * turning.GetKavelRotation(15 * TICKS, foot, 0), 15 * TICKS, foot,
        1);
    ASSERT_TRUE(turning.SaveKavFileSegment(file.c_str(), 10 * TICKS, LAST * TICKS, 0, false, false, nullptr,
                                           nullptr));
    // A length of 0 frames compares just the first pose, the one at the cut.
    ExpectScaled(SeenMotion(RigWithFile(), 0, 0), SeenMotion(turning, 10, 0), 1, 0.7f);

    // A path in a folder that doesn't exist has to make the save return false.
    EXPECT_FALSE(
        MakeMovingRig().SaveKavFileSegment("/nowhere/a.kav", 0, 160, 1, false, false, nullptr, nullptr));
}

// At another frame rate its keys lie between frames.
TEST_F(SavedMotion, OfASegmentKeepsItsAngles) {
    // TICKS is a frame at 30 frames a second and stays so in the round at 24, where a frame has
    // 200 ticks. The key at 8 * 160 = 1280 then lies at frame 6.4.
    constexpr int TICKS = 160, LATER = 50 * TICKS;
    for (const auto& [byAngles, rate] : {std::pair(false, 30), {true, 30}, {false, 24}}) {
        // The round before may have left another rate, and the rig has to be keyed at 30.
        SetFrameRate(30);
        KavMaster& rig = MakeMovingRig();
        INode *arm = rig.GetNode(part::LeftArm, 1), *body = rig.GetNode(part::Horizontal, 0);
        if (byAngles) SetPartRotationMode(*rig.records.record, part::LeftArm, 1, 0);
        for (const int time : {8 * TICKS, 20 * TICKS}) {
            const Quat turn = QFromAngAxis(time == 20 * TICKS ? 0.8f : -0.5f, Point3(1, 0, 0));
            // Both turns start from the pose at time 0 instead of adding up, so the arm swings by
            // 1.3 radians between the two keys.
            rig.SetKavelRotation(turn * rig.GetKavelRotation(0, arm, 0), time, arm, 1);
        }
        rig.SetKey(LATER, body, true, true, true);
        // In angles the segment ends on the arm's own last key. Otherwise it runs on to the body
        // key at 8000 ticks, well past the arm's two turns.
        const int end =
            byAngles ? GetPartKeyTrack(*rig.records.record, part::LeftArm)->keys.back().time : LATER;
        SetFrameRate(rate);
        ASSERT_TRUE(rig.SaveKavFileSegment(file.c_str(), 0, end, 0, false, false, nullptr, nullptr));
        KavMaster& copy = RigWithFile();
        int order = 0;
        // A result above 0 means that the arm turns by angles, which the copy must do just when
        // the source did. The order is only there to be filled in.
        EXPECT_EQ(GetPartRotationSettings(*copy.records.record, part::LeftArm, &order) > 0, byAngles);
        // The division uses the current rate: 8000 ticks are 50 frames at 30 a second and 40 at
        // 24.
        const int frames = end / GetTicksPerFrame();
        ExpectScaled(SeenMotion(copy, 0, frames), SeenMotion(rig, 0, frames), 1, 1);
    }
}

// A clip has no target: the head keeps what it looked at.
TEST_F(SavedMotion, OfASegmentLooksWhereTheHeadLooked) {
    KavMaster& rig = MakeMovingRig();
    INode *head = rig.GetNode(part::Head, 0), *ball = AddBox("Ball", {100, -80, 170});
    {
        // While animating is on, each placement becomes a key, so the ball travels from one side
        // to the other in 4800 ticks instead of just ending up there.
        const AnimateScope animate(true);
        for (int side : {0, 1})
            ball->SetWorldMatrix(side * 4800, TranslationMatrix({100, side ? 80.f : -80.f, 170}));
    }
    rig.SetHeadObject(ball);
    for (HeadKeyRecord& key : rig.records.record->headKeys.records.EditAll()) key.headBlend = 1;
    // The blends were written straight into the records, so poses evaluated earlier have to be
    // dropped before anything is read.
    rig.evaluation.evalValid = 0;
    for (const int keyPerFrame : {0, 1}) {
        ASSERT_TRUE(
            rig.SaveKavFileSegment(file.c_str(), 0, 4800, keyPerFrame, false, false, nullptr, nullptr));
        INode* copy = RigWithFile().GetNode(part::Head, 0);
        for (int t : {0, 800, 1600, 2400, 4800}) {  // at its keys and between them
            const Quat turn = Inverse(Quat(head->WorldMatrix(t))) * Quat(copy->WorldMatrix(t));
            // The vector part of the remaining turn has the length of the sine of half its angle,
            // so 0.01 allows about 0.02 radians. Its length is the same for a quaternion and its
            // negative.
            EXPECT_LT(Length(Point3(turn.x, turn.y, turn.z)), 0.01f) << t;
        }
    }
}

TEST_F(SavedMotion, OfASegmentStandsWhereTheWholeRigWasMoved) {
    constexpr int FIRST = 20, LAST = 50, TICKS = 160;
    KavMaster& rig = MakeWalkingRig();
    MoveWholeRig(rig, Point3(100, -50, 30));
    RotateWholeRig(rig, QFromAngAxis(1, Point3(0, 0, 1)));
    rig.evaluation.evalValid = 0;
    const auto footAt = [](KavMaster& rig, int frame) {
        return rig.GetNode(part::LeftLeg, 2)->WorldMatrix(frame * TICKS).Translation();
    };
    for (const int keyPerFrame : {0, 1}) {
        ASSERT_TRUE(rig.SaveKavFileSegment(file.c_str(), FIRST * TICKS, LAST * TICKS, keyPerFrame, false,
                                           false, nullptr, nullptr));
        KavMaster& copy = RigWithFile();
        // Frames 0, 15 and 30 of the copy are frames 20, 35 and 50 of the source, in world space,
        // so a lost move or turn of the whole rig would show.
        for (int frame : {0, 15, 30}) EXPECT_LT(Length(footAt(copy, frame) - footAt(rig, FIRST + frame)), 1);
    }
}

// Neither has keys in the rig that shows it.
TEST_F(SavedMotion, OfAMixOrAScriptOfClipsIsWhatTheRigShows) {
    constexpr int FIRST = 25, LAST = 60, TICKS = 160;
    KavMaster& rig = MakeWalkingRig();
    const std::string clip = TemporaryFolder() + "/clip.kav";
    ASSERT_TRUE(rig.SaveKavFile(clip.c_str(), false, false, nullptr, nullptr));
    Mixer& mixer = *rig.sources.mixer;
    mixer.InsertTrackgroup(0);
    ASSERT_TRUE(mixer.trackgroups[0]->tracks[0]->AppendClip(clip.c_str(), 1, 0));
    // Shifting the clip by 12 * 160 = 1920 ticks gives the mix other times than the clip has, so a
    // copy of the clip wouldn't pass for the mix.
    mixer.trackgroups[0]->tracks[0]->rowA[0]->MoveClip(-12 * TICKS);
    MoFlow& flow = *rig.sources.moflow;
    flow.NewSnippet(clip.c_str(), 0, 0, 1, 0);
    flow.AddScript("clip", 1);
    flow.activeScript->AddSnippet(flow.GetSnippet(0));
    for (const bool isMix : {true, false}) {
        SCOPED_TRACE(isMix);
        // This range ends at frame 25, while the comparisons go on to frame 60.
        GetCOREInterface()->SetAnimRange(Interval(0, FIRST * TICKS));
        isMix ? EnterMixerMode(rig, false) : EnterMotionFlowMode(rig);
        // Both are taken while the mode is on, since they have to hold what the mix or script
        // shows and not the rig's own walk.
        const SeenMotion whole(rig, 0, LAST), part(rig, FIRST, LAST - FIRST);
        ASSERT_TRUE(rig.SaveKavFile(file.c_str(), false, false, nullptr, nullptr));
        ExpectScaled(SeenMotion(RigWithFile(), 0, LAST), whole, 1, 0.2f);
        for (const int keyPerFrame : {0, 1}) {
            ASSERT_TRUE(rig.SaveKavFileSegment(file.c_str(), FIRST * TICKS, LAST * TICKS, keyPerFrame, false,
                                               false, nullptr, nullptr));
            ExpectScaled(SeenMotion(RigWithFile(), 0, LAST - FIRST), part, 1, keyPerFrame ? 0.2f : 1);
        }
        isMix ? ExitMixerMode(rig, false) : ExitMotionFlowMode(rig);
    }
}

TEST_F(SavedMotion, OfOneLayerLeavesTheOthersOut) {
    KavMaster& rig = MakeWalkingRig();
    rig.CreateLayer(1, "upper");
    // After a layer is created the rig's record is that layer, so the keys at 0 and 1600 go there
    // and not into the walk below.
    SkeletonRecord& layer = *rig.records.record;
    KeyAllParts(layer, 0);
    KeyAllParts(layer, 1600);
    rig.evaluation.evalValid = 0;
    const SeenMotion before(rig);
    ASSERT_TRUE(SaveMotionWithHostObjects(rig, file.c_str(), 1));
    // Saving one layer must leave the source as it was, both in what it shows and in its number of
    // layers.
    ExpectScaled(SeenMotion(rig), before, 1, 1e-3f);
    EXPECT_EQ(rig.NumLayers(), 1);
    const KavMaster& copy = RigWithFile();
    EXPECT_EQ(copy.records.record->layerAbove, nullptr);
    // Two keys are those of the layer at 0 and 1600, so the walk didn't get into the file.
    EXPECT_EQ(copy.records.record->spine.keys.records.size(), 2u);
}

TEST_F(SavedMotion, FootstepsBringTheirWalkBackAlsoInAngles) {
    const std::string steps = TemporaryFolder() + "/steps.stp";
    KavMaster& rig = MakeRig();
    // The parts are switched to angles before the footprints get their keys, so the walk is made
    // with angles from the start.
    for (const int part : {part::RightArm, part::Spine}) rig.SetEulerActive(part, 1);
    rig.AddMultipleFootprints(*GetMultFprintParams(Walking));
    rig.NewFootprintKeys();
    const SeenMotion before(rig);
    ASSERT_TRUE(rig.SaveStpFile(steps.c_str()));
    ASSERT_TRUE(rig.LoadStpFile(steps.c_str(), true, false, false, false, false, false, false, false, false,
                                false, nullptr, nullptr));
    ExpectScaled(SeenMotion(rig), before, 1, 0.01f);
}

TEST_F(SavedMotion, FootstepsAreThoseThatTheRigWalksOn) {
    const std::string steps = TemporaryFolder() + "/steps.stp";
    KavMaster& rig = MakeWalkingRig();
    rig.CreateLayer(1, "upper");
    ASSERT_TRUE(rig.SaveStpFile(steps.c_str()));
    EnterMixerMode(rig, false);
    // This overwrites the first file, so the steps loaded below are those saved in mixer mode.
    // They still have to be the rig's own.
    ASSERT_TRUE(rig.SaveStpFile(steps.c_str()));
    ExitMixerMode(rig, false);
    EXPECT_FALSE(MakeMovingRig().SaveStpFile(steps.c_str())) << "it has none, and leaves the file alone";
    KavMaster& other = MakeRig();
    ASSERT_TRUE(other.LoadStpFile(steps.c_str(), true, false, false, false, false, false, false, false, false,
                                  false, nullptr, nullptr));
    // The rig's record is the layer on top, so its footsteps have to be counted in the base layer.
    // That the load works at all shows that the refused save left the file alone.
    EXPECT_EQ(other.records.record->footsteps.count, GetBaseLayer(*rig.records.record).footsteps.count);
}

}  // namespace
