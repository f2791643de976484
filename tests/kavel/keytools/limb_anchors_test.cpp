/*
 * Anchors a hand or foot at the present time, changes the rig around it, and compares what is left
 * with the motion before. An anchor shows as a flag in the limb's record and works through a key
 * at the current time, so the time must be set before the limb is anchored. Letting go, by the
 * button, a reset or figure mode, has to give back that key and what the anchor changed in the
 * next one. The comparisons use either an image of the whole rig or places sampled from world
 * matrices.
 */
#include "kavel/keytools/limb_anchors.h"

#include <filesystem>
#include <functional>

#include "kavel/copypaste/layer_commands.h"
#include "kavel/curves/curve_handler.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "platform/host/host_user.h"
#include "platform/host/script/parser.h"
#include "platform/host/track_view/track_view.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"
#include "tests/fixtures/seen_motion.h"

namespace kavel {
namespace {

class Anchors : public RigTest {
  protected:
    LimbRecord& Limb(int part) { return *GetLimbRecordOfPart(*rig.records.record, part); }
    // As their buttons do.
    void Press(int part, bool on) { SetLimbAnchor(rig, part, on); }
    // The last link is found by the part's link count, so the same code serves arms and legs.
    Point3 EndOf(int part, int time) {
        return rig.GetNode(part, GetLinkCount(*rig.records.record, part) - 1)
            ->WorldMatrix(time)
            .Translation();
    }

    // Lies between the rig's keys at 0 and at one second, so an anchor here needs a key of its
    // own.
    static constexpr int MIDDLE = TicksPerSecond / 2;
    KavMaster& rig = MakeMovingRig();
};

TEST_F(Anchors, KeepHandsAndFeetWhereTheyAreWhileTheBodyMoves) {
    core->SetTime(MIDDLE);
    for (int part : {part::LeftLeg, part::RightLeg, part::LeftArm, part::RightArm}) {
        SCOPED_TRACE(part);
        const Point3 place = EndOf(part, MIDDLE);
        // One anchoring and release come before the image is taken, so that what a release leaves
        // in the record is in both images that are compared at the end.
        Press(part, true);
        Press(part, false);
        const RigImage before(rig);  // with the time of an anchor
        ExpectStepUndoable(rig, [&] { Press(part, true); });
        EXPECT_TRUE(Limb(part).holdFlag);
        EXPECT_TRUE(rig.GetNode(part, GetLinkCount(*rig.records.record, part) - 1)->Selected());
        const int last = IsArmGroupPartId(part) ? MIDDLE : TicksPerSecond;  // then too far for the arms
        for (int time = 0; time <= last; time += MIDDLE)
            EXPECT_LT(Length(EndOf(part, time) - place), 0.1f) << time;

        const Point3 body = PlaceOf(rig.GetNode(part::Horizontal, 0));
        // The step is about 3.7 long, so a distance over 2 proves that the body did move. The last
        // argument 0 moves it without setting a key.
        rig.SetKavelPosition(body + Point3(3, 2, -1), MIDDLE, rig.GetNode(part::Horizontal, 0), 0);
        EXPECT_GT(Length(PlaceOf(rig.GetNode(part::Horizontal, 0)) - body), 2);
        EXPECT_LT(Length(EndOf(part, MIDDLE) - place), 0.1f) << "after the body moved";
        // The move left no key behind, so the pose must be worked out from the keys again before
        // the rig is compared with the first image.
        rig.evaluation.evalValid = 0;

        ExpectStepUndoable(rig, [&] { Press(part, false); });
        EXPECT_FALSE(Limb(part).keys.track->HasKeyAtTime(MIDDLE));
        ExpectSame(before, RigImage(rig));
    }
}

TEST_F(Anchors, TakeThePostureOfThePresentTime) {
    KavMaster& walking = MakeWalkingRig();
    core->SetTime(MIDDLE);
    for (int part : {part::LeftArm, part::RightArm}) {
        INode* hand = walking.GetNode(part, 3);
        const Point3 place = PlaceOf(hand);
        // Evaluating at another time leaves the rig in the pose of that time. The anchor must
        // still take the hand's place at MIDDLE, not the one worked out last.
        hand->WorldMatrix(2 * TicksPerSecond);  // the rig plays
        SetLimbAnchor(walking, part, true);
        EXPECT_LT(Length(PlaceOf(hand) - place), 0.1f);
    }
}

// A foot that is anchored where the other one lands was lifted before.
TEST_F(Anchors, LeaveARunnersFootstepsAsTheyAre) {
    KavMaster& runner = MakeRig();
    SkeletonRecord& record = *runner.records.record;
    SetFootsteps(record, Running, 6);
    GenerateFootstepAnimation(record);
    INode* body = runner.GetNode(part::Horizontal, 0);
    const auto heights = [&] {
        std::vector<float> found;
        for (int t = 0; t < record.motionEndFrame; t += GetTicksPerFrame())
            found.push_back(body->WorldMatrix(t).Translation().z);
        return found;
    };
    const std::vector<float> running = heights();
    for (int key = 0; key < record.verticalKeys.track->GetNumKeys(); ++key) {
        core->SetTime(record.verticalKeys.track->keys[key].time);
        // For each leg 1 comes before 0, so it is free again before the other one is anchored.
        // Every frame of the run is compared after each press, not only the time of the anchor.
        for (int part : {part::LeftLeg, part::RightLeg})
            for (int anchored : {1, 0}) {
                SetLimbAnchor(runner, part, anchored);
                const std::vector<float> now = heights();
                for (size_t i = 0; i < now.size(); ++i)
                    ASSERT_NEAR(now[i], running[i], 0.1f)
                        << "key " << key << ", anchored " << anchored << ", frame " << i;
            }
    }
}

TEST_F(Anchors, GiveTheNextKeyItsPivotBack) {
    // The leg has two keys. Anchoring at MIDDLE puts one between them, so the second moves from
    // index 1 to 2, and its pivot flag must be 0 as long as the anchor stands. After the release
    // it is at index 1 again, with its 1.
    Limb(part::LeftLeg).keys.records.Edit(1).ikJoinedPivot = 1;
    core->SetTime(MIDDLE);
    Press(part::LeftLeg, true);
    ASSERT_EQ(Limb(part::LeftLeg).keys.records.size(), 3u);
    EXPECT_EQ(Limb(part::LeftLeg).keys.records[2].ikJoinedPivot, 0);
    ResetLimbHoldButtons(rig);  // before a file is loaded
    EXPECT_FALSE(Limb(part::LeftLeg).holdFlag);
    ASSERT_EQ(Limb(part::LeftLeg).keys.records.size(), 2u);
    EXPECT_EQ(Limb(part::LeftLeg).keys.records[1].ikJoinedPivot, 1);

    theHold.Undo();
    Press(part::LeftLeg, true);
    // Entering the mode has to let go of the limb by itself, since pressing the button does
    // nothing once the figure is shown.
    EnterFigureMode(rig);
    EXPECT_FALSE(Limb(part::LeftLeg).holdFlag);
    EXPECT_EQ(Limb(part::LeftLeg).keys.records[1].ikJoinedPivot, 1);
    Press(part::LeftLeg, true);
    EXPECT_FALSE(Limb(part::LeftLeg).holdFlag) << "the figure has no keys";
}

TEST_F(Anchors, GiveTheirKeyBackAsItWasWhenAnotherOneIsLetGo) {
    INode* const hand = rig.GetNode(part::RightArm, 3);
    // The anchor falls on a key that is already there, so letting go must not delete it but give
    // its hold back. The last key, freed in the meantime, is an edit of its own and has to stay
    // free.
    for (const int time : {0, MIDDLE, TicksPerSecond}) rig.SetPlantedKey(time, hand);
    core->SetTime(MIDDLE);
    Press(part::RightArm, true);
    rig.SetFreeKey(TicksPerSecond, hand);
    Press(part::RightArm, false);
    EXPECT_TRUE(IsHeld(Limb(part::RightArm).keys.records[1]));
    EXPECT_FALSE(IsHeld(Limb(part::RightArm).keys.records[2]));
}

TEST_F(Anchors, GoAlongWithAHandThatIsMoved) {
    // With 4800 ticks a second this is 3600, the next key after the anchor at 2400. The hand is
    // moved once at the anchor's time and once at this key, while the anchor stands.
    constexpr int LATER = 3 * MIDDLE / 2;
    INode* const hand = rig.GetNode(part::RightArm, 3);
    for (const int time : {0, LATER, TicksPerSecond}) rig.SetPlantedKey(time, hand);
    for (const int moved : {MIDDLE, LATER}) {
        core->SetTime(MIDDLE);
        Press(part::RightArm, true);
        core->SetTime(moved);
        const Point3 former = EndOf(part::RightArm, moved);
        // The step is about 12.8 long and sets a key, so the new place has to outlast the anchor.
        rig.SetKavelPosition(former + Point3(-8, 0, 10), moved, hand, 1);
        const Point3 place = EndOf(part::RightArm, moved);
        EXPECT_GT(Length(place - former), 8);

        Press(part::RightArm, false);
        EXPECT_LT(Length(EndOf(part::RightArm, moved) - place), 0.1f);
        const Point3 next = EndOf(part::RightArm, LATER);
        EXPECT_LT(Length(EndOf(part::RightArm, LATER - GetTicksPerFrame()) - next), 5)
            << "it jumps to its next key";
        // Undoes until the three planted keys are left and nothing holds the arm, so that the
        // second pass starts from the same motion.
        while (Limb(part::RightArm).keys.records.size() > 3 || Limb(part::RightArm).holdFlag)
            ASSERT_TRUE(theHold.Undo());
    }
}

// What an anchored limb shows at all times isn't what it does.
TEST_F(Anchors, LeaveTheMotionToEditsOfAllOfIt) {
    // The returned function keeps only the pointer, which is enough because string literals live
    // as long as the program. The lines put before each call define the leg and rig that it can
    // use.
    const auto script = [](const char* call) {
        return [call](KavMaster& walking) {
            const std::string leg = walking.GetNode(part::LeftLeg, 2)->Name();
            const std::string names =
                "leg = findNode \"" + leg + "\"\nrig = leg.controller.rootNode.controller";
            run_script((names + "\n" + call).c_str());
        };
    };
    const std::pair<const char*, std::function<void(KavMaster&)>> EDITS[] = {
        {"mirrored", [](KavMaster& walking) { walking.Mirror(); }},
        {"in free form", [](KavMaster& walking) { walking.ConvertToFreeForm(true); }},
        {"collapsed",
         [](KavMaster& walking) {
             InsertLayer(walking);
             walking.SetKey(MIDDLE, walking.GetNode(part::RightArm, 1), 0, 0, 0);
             CollapseLayer(walking);
         }},
        {"keyed", script("KavFilter.keyPerFrame #[leg]")},
        {"reduced", script("KavFilter.keyReduction #[leg] 3 3 1 3 (interval 0f 90f)")},
        {"with another key", script("kavel.addNewKey leg.controller 50f #interpolate")},
        {"in less gravity", script("rig.gravAccel = 200.0")},
        {"from its file", script("kavel.saveKavFile rig \"own.kav\"\nkavel.loadKavFile rig \"own.kav\"")},
        {"reset", script("kavel.resetAllLimbKeys rig")},
        {"smoothed", script("KavFilter.posSmoothing #[leg] 5 1 (interval 0f 90f)")},
        {"dragged on its curve",
         [](KavMaster& walking) {
             run_script("KavWorkBench.ShowPosCurve()");
             KavSlaveControl& foot = *GetTrackControl(walking, part::LeftLeg, 2);
             float low = 0, high = 0;
             foot.GetFCurveExtents(PlainDimension(), low, high, 0);
             HostUser::ClickTrack(&foot, 2 * TicksPerSecond, SELECT_ON | SELECT_CLEAR_FIRST);
             foot.curveHandler->SelectCurveKey(2 * TicksPerSecond, 1);
             HostUser::DragValues(&foot, {1});
         }},
    };
    // The script that saves own.kav names no folder, so the file lands in the current one.
    std::filesystem::current_path(testing::TempDir());
    for (const auto& [name, edit] : EDITS) {
        // The bool is the index: ways[0] is the edit without an anchor, ways[1] the same edit made
        // under one. Each run gets a fresh rig, and both let go before sampling, so an anchor that
        // leaked into the edit shows as a difference.
        std::vector<Point3> ways[2];
        for (const bool anchored : {false, true}) {
            KavMaster& walking = MakeWalkingRig();
            core->SetTime(MIDDLE);
            SetLimbAnchor(walking, part::LeftLeg, anchored);
            edit(walking);
            SetLimbAnchor(walking, part::LeftLeg, false);
            // Samples lie 480 ticks apart, 21 of them up to two seconds, with both feet in each:
            // 42 places per run.
            for (int time = 0; time <= 2 * TicksPerSecond; time += MIDDLE / 5)
                for (const int foot : {part::LeftLeg, part::RightLeg})
                    ways[anchored].push_back(walking.GetNode(foot, 2)->WorldMatrix(time).Translation());
        }
        for (size_t i = 0; i < ways[0].size(); ++i)
            EXPECT_LT(Length(ways[0][i] - ways[1][i]), 0.1f) << name << " " << i;
    }
}

TEST_F(Anchors, AreNoPartOfASavedScene) {
    Limb(part::LeftLeg).keys.records.Edit(1).ikJoinedPivot = 1;
    core->SetTime(MIDDLE);
    Press(part::LeftLeg, true);
    const RigImage anchored(rig);
    const std::string scene = testing::TempDir() + "anchored.scene";
    ASSERT_TRUE(core->SaveScene(scene.c_str()));
    // Saving may not let go of the limb in the open scene, even though the file is to hold no
    // trace of the anchor.
    ExpectSame(anchored, RigImage(rig));
    ASSERT_TRUE(core->OpenScene(scene.c_str()));
    // The rig is looked up again because the fixture's reference belongs to the scene from before
    // the file was opened.
    const KavMaster& opened = *CollectSceneRigs().at(0);
    const LimbKeyList& keys = GetLimbRecordOfPart(*opened.records.record, part::LeftLeg)->keys;
    ASSERT_EQ(keys.records.size(), 2u);
    EXPECT_EQ(keys.records[1].ikJoinedPivot, 1);
}

}  // namespace
}  // namespace kavel
