// A script shows what its clips hold. The rest comes from the rig's own motion, its figure and its extra
// tracks.
#include <cmath>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "kavel/engine/math/scalars.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "platform/host/controllers/control.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/edit/hold.h"
#include "platform/host/host_user.h"
#include "tests/fixtures/rig_test.h"
#include "tests/kavel/motionflow/played_scripts.h"

namespace {

using namespace kavel;

// The drag leaves a pose that no key holds, so working a script out and taking it back again must
// both keep it, as nothing else could restore it. Row 0 of the head's matrix is one of its axes,
// so the differences measure how far the head has turned.
TEST_F(ScriptPlaying, LeavesTheRigInItsPoseWhileItShowsItsOwnMotion) {
    KavMaster& rig = MakeWalkingRig(6);
    MoFlow& flow = *rig.sources.moflow;
    const auto aim = [&] { return rig.GetNode(part::Head, 0)->WorldMatrix(0).Row(0); };
    const Point3 keyed = aim();
    core->Select(rig.GetNode(part::Head, 0));
    HostUser::Drag(Interface::TOOL_ROTATE, {Point3(0, 20, 0)});  // without a key
    const Point3 posed = aim();
    // Without this check a drag that did nothing would let the comparisons below pass.
    ASSERT_GT(Length(posed - keyed), 0.1f);

    // The flow's state is put on hold before the clip and the script are added, so one Undo takes
    // back both. The rig never enters the motion flow mode here, and ComputeAnimation alone must
    // not change what it shows.
    theHold.Begin();
    flow.PutUndo(0, 0);
    Snippet& walk = AddClip(flow, *rig.records.record, "walk.kav");
    flow.AddScript("walk", 1);
    flow.activeScript->AddSnippet(&walk);
    flow.ComputeAnimation(1, 0);
    theHold.Accept("Script");
    EXPECT_LT(Length(aim() - posed), 1e-4f);
    theHold.Undo();
    EXPECT_LT(Length(aim() - posed), 1e-4f) << "after undo";
}

// The own motion has to carry the head more than 20 units within 4800 ticks. Otherwise a rig that
// went on walking in the mode would look the same as one that stands still.
TEST_F(ScriptPlaying, LeavesARigWithoutScriptAsItsOwnMotionBegins) {
    KavMaster& rig = MakeWalkingRig(6);
    const Point3 start = Place(rig, part::Head, 0, 0);
    ASSERT_GT(Length(Place(rig, part::Head, 0, 4800) - start), 20);
    EnterMotionFlowMode(rig);
    // The times are out of order so that a place left over from the time seen before would show.
    for (int t : {4800, 0, 2400}) EXPECT_LT(Length(Place(rig, part::Head, 0, t) - start), 0.05f) << t;
}

// The arms here: the clip is one of a figure without them.
TEST_F(ScriptPlaying, LeavesPartsThatItsClipsHaveNoKeysForAsTheOwnMotionBegins) {
    // The clip has to come from a file, since the rig that made it goes with the scene. The next
    // rig has arms, so the script knows nothing of them.
    const std::string walk = testing::TempDir() + "walk.kav", scene = testing::TempDir() + "posed.scene";
    ASSERT_TRUE(MakeWalkingRig(6, {.arms = 0}).SaveKavFile(walk.c_str(), false, false, nullptr, nullptr));
    core->ResetScene();
    KavMaster* rig = &MakeMovingRig();
    // The distance between two links of the same arm doesn't depend on where the body stands, so
    // it shows the bend of the arm alone while the script carries the rig along.
    const auto reach = [&](int t) {
        return Length(Place(*rig, part::LeftArm, 3, t) - Place(*rig, part::LeftArm, 1, t));
    };
    MoFlow& flow = *rig->sources.moflow;
    flow.AddScript("walk", 1);
    flow.activeScript->AddSnippet(flow.NewSnippet(walk.c_str(), 0, 0, 1, 0));
    float own = reach(0);
    EnterMotionFlowMode(*rig);
    EXPECT_NEAR(reach(2400), own, 0.05f);
    ExitMotionFlowMode(*rig);

    rig->CreateLayer(1, "pose");
    // With the real part last, 0.5 and 0.866 are the sine and cosine of 30 degrees, so this is a
    // turn of 60 degrees about the y axis.
    rig->SetKavelRotation(Quat(0, 0.5f, 0, 0.866f), 0, rig->GetNode(part::LeftArm, 2), true);
    // The exchange hands out the former reach and stores the new one in own. One line thus checks
    // that the pose changed the arm by more than 2 and sets what the checks below expect.
    EXPECT_GT(std::abs(reach(0) - std::exchange(own, reach(0))), 2);
    EnterMotionFlowMode(*rig);
    EXPECT_NEAR(reach(2400), own, 0.05f) << "posed since the clip was read";
    ASSERT_TRUE(core->SaveScene(scene.c_str()) && core->OpenScene(scene.c_str()));
    // Opening the scene replaces the rigs, so the pointer is fetched anew and flow must not be
    // used after this. The mode isn't entered again: it was on when the scene was saved.
    rig = CollectSceneRigs().at(0);
    EXPECT_NEAR(reach(2400), own, 0.05f) << "opened";
}

// The start of the script is moved after the mode was left, and nothing works the animation out
// before the scene is saved. The opened rig must show the shift by (100, 200, 0) all the same, not
// the motion worked out before.
TEST_F(ScriptPlaying, GoesWithTheSceneAlsoAfterEditsWhileItDoesntPlay) {
    const std::string walk = testing::TempDir() + "walk.kav", scene = testing::TempDir() + "moved.scene";
    KavMaster* rig = &MakeWalkingRig(6);
    ASSERT_TRUE(rig->SaveKavFile(walk.c_str(), false, false, nullptr, nullptr));
    MoFlow& flow = *rig->sources.moflow;
    flow.AddScript("walk", 1);
    flow.activeScript->AddSnippet(flow.NewSnippet(walk.c_str(), 0, 0, 1, 0));
    EnterMotionFlowMode(*rig);
    const Point3 before = Place(*rig, part::Head, 0, 2400);
    ExitMotionFlowMode(*rig);
    const Point3 way(100, 200, 0);
    flow.activeScript->startPos = flow.activeScript->startPos + way;
    ASSERT_TRUE(core->SaveScene(scene.c_str()) && core->OpenScene(scene.c_str()));
    rig = CollectSceneRigs().at(0);
    EnterMotionFlowMode(*rig);
    EXPECT_LT(Length(Place(*rig, part::Head, 0, 2400) - before - way), 0.05f);
}

// The clip has no arms, so the left hand follows the rig's own key at time 0, which plants it on
// the box. In the mode the hand must still depend on the box.
TEST_F(ScriptPlaying, TakesAHandAlongThatItsClipsLackWithWhatItHolds) {
    const std::string walk = testing::TempDir() + "walk.kav";
    ASSERT_TRUE(MakeWalkingRig(6, {.arms = 0}).SaveKavFile(walk.c_str(), false, false, nullptr, nullptr));
    core->ResetScene();
    KavMaster& rig = MakeMovingRig();
    INode *box = AddBox("Box", {30, 30, 100}), *hand = rig.GetNode(part::LeftArm, 3);
    core->Select(hand);
    rig.SetOsObject(box);
    rig.SetPlantedKey(0, hand);
    MoFlow& flow = *rig.sources.moflow;
    flow.AddScript("walk", 1);
    flow.activeScript->AddSnippet(flow.NewSnippet(walk.c_str(), 0, 0, 1, 0));
    EnterMotionFlowMode(rig);
    const Point3 before = Place(rig, part::LeftArm, 3, 2400);
    // Lowering the box by 6 has to take the hand more than 4 along at a time of the script.
    // Raising it by 6 must bring the hand back to where it was, so no shift adds up.
    box->Move(0, Matrix3(), Point3(0, 0, -6));
    EXPECT_GT(Length(Place(rig, part::LeftArm, 3, 2400) - before), 4);
    box->Move(0, Matrix3(), Point3(0, 0, 6));
    EXPECT_LT(Length(Place(rig, part::LeftArm, 3, 2400) - before), 0.05f);
}

// Its pose has no keys to come back from.
TEST_F(ScriptPlaying, GivesAPosedFigureItsPoseBack) {
    // This rig is posed only by the drag, while the clip is taken from a second rig that walks.
    // The arm must differ by more than 20 in the mode, so that its return means something.
    KavMaster& rig = MakeRig();
    MoFlow& flow = *rig.sources.moflow;
    core->Select(rig.GetNode(part::LeftArm, 1));
    HostUser::Drag(Interface::TOOL_ROTATE, {Point3(0, 60, 0)});
    const Point3 posed = Place(rig, part::LeftArm, 3, 0);
    const auto expectPose = [&](const char* when) {
        EXPECT_LT(Length(Place(rig, part::LeftArm, 3, 0) - posed), 0.05f) << when;
    };
    flow.AddScript("walk", 1);
    flow.activeScript->AddSnippet(&AddClip(flow, *MakeWalkingRig(6).records.record, "walk.kav"));
    flow.ComputeAnimation(1, 0);
    EnterMotionFlowMode(rig);
    EXPECT_GT(Length(Place(rig, part::LeftArm, 3, 4800) - posed), 20);
    ExitMotionFlowMode(rig);
    expectPose("after the mode");
    theHold.Undo();
    // The place is dropped. The call only has the rig worked out at another time after the undo,
    // so that leaving the mode must restore the pose from there.
    Place(rig, part::LeftArm, 3, 2400);
    ExitMotionFlowMode(rig);
    expectPose("after undo");
}

// Its parent is another one from the end of the transition on.
TEST_F(ScriptPlaying, TurnsAPropSmoothlyIntoTheHandThatHoldsItInTheNextClip) {
    KavMaster& rig = MakeMovingRig({.props = {1, 0, 0}});
    MoFlow& flow = *rig.sources.moflow;
    SkeletonRecord& record = *rig.records.record;
    // The first clip has to be taken before the keys are changed below, or the prop would have the
    // same parent in both and there would be no change to smooth.
    Snippet& first = AddClip(flow, record, "beside.kav");
    INode* hand = rig.GetNode(part::RightArm, 3);
    rig.SetKavelRotation(Quat(hand->WorldMatrix(0)) * QFromAngAxis(2.5f, Point3(1, 0, 0)), TicksPerSecond,
                         hand, 1);
    // Only the spaces change, for position and rotation alike. The second clip therefore has the
    // prop follow the right hand, which was turned by 2.5 radians, about 143 degrees, above.
    for (PropKeyRecord& key : record.props[0].keys.records.EditAll())
        key.posSpace = key.rotSpace = PropOnRightHand;
    Snippet& second = AddClip(flow, record, "held.kav");
    flow.AddScript("both", 1);
    for (Snippet* clip : {&first, &second}) flow.activeScript->AddSnippet(clip);
    flow.ActivateTransitions();
    TranInfo& way = first.GetTransitionTo(&second)->tranInfos[0];
    // The transition leaves the first clip at its start, enters the second at frame 5 and lasts 10
    // frames. The loop below runs to frame 19 and so passes its end, where the parent changes.
    way.sourceStart = 0;
    way.destStart = 5 * 160;
    way.length = 10 * 160;
    EnterMotionFlowMode(rig);
    flow.ComputeAnimation(1, 0);
    const auto sword = [&rig](int t) { return rig.GetNode(part::Prop1, 0)->WorldMatrix(t); };
    // Each axis is compared with itself one frame earlier. On an axis of length one, 0.4 is a turn
    // of about 23 degrees, so a jump at the change of parent would exceed it.
    for (int t = 160; t < 20 * 160; t += 160)
        for (int axis = 0; axis < 3; ++axis)
            EXPECT_LT(Length(sword(t).Row(axis) - sword(t - 160).Row(axis)), 0.4f) << t / 160;
}

TEST_F(ScriptPlaying, IsLiftedByExtraTracksOnceHoweverOftenATimeIsSeen) {
    KavMaster& rig = MakeRigThatWalksRunsAndWalks();
    const std::unique_ptr<Control> lift(CreateInterpPosition()), turn(CreateInterpRotation());
    Point3 way(0, 0, 30);
    lift->SetValue(0, &way);
    Quat aside = QFromAngAxis(0.3f, Point3(0, 0, 1));
    turn->SetValue(0, &aside);
    const auto height = [&](int t) { return Place(rig, part::Pelvis, 0, t).z; };
    // Both heights are taken before the tracks exist, as the measure for the lift of 30 at either
    // time.
    const float start = height(0), later = height(4800);
    rig.CreatePosSubAnims(lift.get(), false);
    rig.CreateRotSubAnims(turn.get(), false);
    rig.SetEnableSubAnims(true);  // which the mode has switched off
    const float raised = height(0) - start;
    EXPECT_GT(raised, way.z - 1);
    // Going back and forth makes the rig work out both times again. A lift laid on a result that
    // already had one would show as 60 in place of 30.
    for (int i = 0; i < 3; ++i) {
        EXPECT_NEAR(height(4800) - later, raised, 0.01f) << i;
        EXPECT_NEAR(height(0) - start, raised, 0.01f) << i;
    }
}

}  // namespace
