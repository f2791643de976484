/*
 * Clears the animation of rigs as a whole, by selection, through a node's controller, in a layer
 * and in figure mode, and checks what is left. The tests build a rig with motion or footsteps,
 * note its keys, places or footsteps, clear, and compare. What ClearSelectedAnimation takes
 * depends on the selected nodes and, for the body, on the mask in comTrackSelection, so both are
 * set before the call. Many of the clears run inside ExpectStepUndoable, which gets them as a
 * function.
 */
#include <functional>
#include <memory>
#include <vector>

#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/footstep_commands.h"
#include "kavel/keytools/ik_key_kinds.h"
#include "kavel/keytools/ik_keys.h"
#include "kavel/plugin/keying/chosen_com_tracks.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "platform/host/controllers/control.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/edit/animate.h"
#include "platform/host/host_user.h"
#include "platform/host/scene/node.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

class ClearAnimation : public RigTest {
  protected:
    // Counts the keys in the track that serves the part, so links of one limb share one count.
    static int Keys(KavMaster& rig, int part) {
        return GetPartKeyTrack(*rig.records.record, part)->GetNumKeys();
    }
};

TEST_F(ClearAnimation, OfTheWholeRigLeavesItsFigure) {
    KavMaster& rig = MakeMovingRig();
    INode* object = MakeRig().GetNode(part::Horizontal, 0);
    // Reference 1 of the leg's controller leads to entry 3 of ikObjects, as the assertion below
    // confirms. The object belongs to a second rig, so clearing the first does not touch the node
    // itself.
    rig.GetNode(part::RightLeg, 0)->Controller()->ReplaceReference(1, object);
    ASSERT_EQ(rig.ik.ikObjects[3], object);
    ExpectStepUndoable(rig, [&] { rig.ClearAllAnimation(); });
    int first = 0, last = 0;
    EXPECT_FALSE(GetKeyRange(*rig.records.record, &first, &last));
    // With no keys the range is not left as it was passed in: first goes from 0 to -1.
    EXPECT_EQ(first, -1);
    EXPECT_FALSE(rig.records.record->freeForm);
    EXPECT_EQ(rig.ik.ikObjects[3], nullptr);
}

// Extra tracks give keys to parts that have none. That of the turn keeps its own.
TEST_F(ClearAnimation, OfTheWholeRigLeavesNoKeysForItsExtraTracks) {
    KavMaster& rig = MakeMovingRig();
    // The test keeps ownership, and the rig gets only the plain pointer further down. The control
    // is freed when the test ends.
    const std::unique_ptr<Control> extra{CreateInterpRotation()};
    for (int time : {0, 1600}) {
        // With animate on, SetValue makes a key at each of the two times instead of changing the
        // control as a whole.
        const AnimateScope animate(true);
        Quat none;
        extra->SetValue(time, &none, 1, METHOD_ABSOLUTE);
    }
    rig.CreateRotSubAnims(extra.get(), false);
    ExpectStepUndoable(rig, [&] { rig.ClearAllAnimation(); });
    for (int part : {part::LeftArm, part::RightLeg, part::Spine, part::Head, part::Pelvis, part::Horizontal})
        EXPECT_EQ(Keys(rig, part), 0) << part;
}

TEST_F(ClearAnimation, OfTheSelectionTakesTheWholeTrackOfALinkAndTheChosenTracksOfTheBody) {
    KavMaster& rig = MakeMovingRig();
    LimbRecord& arm = *GetLimbRecordOfPart(*rig.records.record, part::LeftArm);
    // Starts at 1 so that the 0 expected at the end can only come from the clearing.
    arm.current.ikBlend = 1;
    GetCOREInterface()->Select(rig.GetNode(part::LeftArm, 1));
    GetCOREInterface()->Select(rig.GetNode(part::Horizontal, 0), false);
    // The body is selected as a whole, but the mask leaves only its turn to be cleared. The
    // horizontal and vertical tracks keep their two keys.
    comTrackSelection.trackMask = COMTurn;
    ExpectStepUndoable(rig, [&] { rig.ClearSelectedAnimation(); });
    // Only link 1 was selected, yet the keys of the whole arm go, because its links share a track.
    // The other arm keeps its own.
    EXPECT_EQ(Keys(rig, part::LeftArm), 0);
    EXPECT_EQ(Keys(rig, part::RightArm), 2);
    EXPECT_EQ(Keys(rig, part::Turn), 0);
    EXPECT_EQ(Keys(rig, part::Horizontal), 2);
    EXPECT_EQ(Keys(rig, part::Vertical), 2);
    EXPECT_EQ(GetLimbRecordOfPart(*rig.records.record, part::LeftArm)->current.ikBlend, 0);
}

TEST_F(ClearAnimation, OfAPartLeavesItAsItIsNow) {
    // Three ways to the same result: the command of the rig, which goes by the selection, and two
    // calls on the hand's controller. The time range starts before 0 and ends at two seconds, wide
    // enough for all keys of this motion.
    const std::function<void(KavMaster&, INode*)> edits[] = {
        [](KavMaster& rig, INode*) { rig.ClearSelectedAnimation(); },
        [](KavMaster&, INode* hand) { hand->Controller()->DeleteKeys(KEYS_ALL); },
        [](KavMaster&, INode* hand) {
            hand->Controller()->DeleteTime({-160, 2 * TicksPerSecond}, 0);
        }};
    for (const auto& clear : edits) {
        // Each way gets a new rig, as the one before has lost its keys.
        KavMaster& rig = MakeMovingRig();
        INode* hand = rig.GetNode(part::LeftArm, 3);
        core->Select(hand);
        const Point3 place = PlaceOf(hand);
        // The result is not used. The call makes the rig work out its pose at another time, so the
        // clearing cannot just keep the last pose worked out: it has to keep that of the current
        // time.
        hand->WorldMatrix(TicksPerSecond);  // a curve is drawn
        clear(rig, hand);
        EXPECT_EQ(Keys(rig, part::LeftArm), 0);
        EXPECT_LT(Length(PlaceOf(hand) - place), 0.01f);
    }
}

TEST_F(ClearAnimation, OfALayerLeavesTheMotionBelowIt) {
    KavMaster& rig = MakeMovingRig();
    INode* ball = AddBox("Ball", {100, 0, 50});
    core->Select(rig.GetNode(part::LeftArm, 0));
    // The ball is set as object for the hand and the head before the layer is made, so these ties
    // belong to the motion below it.
    rig.SetOsObject(ball);
    SetIKKeyKindAtTime(rig, 0, PlantedKey, part::LeftArm, -1);
    rig.SetHeadObject(ball);
    rig.records.record->headKeys.records.Edit(1).headBlend = 1;
    // Gives nine matrices, three parts at each of three times, in a fixed order, so entry i means
    // the same in each call.
    const auto places = [&rig] {
        // Marks the last evaluation as out of date, so the matrices follow from the keys as they
        // are now.
        rig.evaluation.evalValid = 0;
        std::vector<Matrix3> found;
        for (int time : {0, TicksPerSecond / 2, TicksPerSecond})
            for (auto [part, link] : {std::pair(part::LeftArm, 3), {part::RightArm, 3}, {part::Head, 0}})
                found.push_back(rig.GetNode(part, link)->WorldMatrix(time));
        return found;
    };
    rig.CreateLayer(1, "Bow");
    // Taken while the new layer is still empty, so it shows the motion below alone.
    const std::vector<Matrix3> below = places();
    for (const auto clear : {&KavMaster::ClearAllAnimation, &KavMaster::ClearSelectedAnimation}) {
        INode* spine = rig.GetNode(part::Spine, 1);
        // Set again in each round, as the clearing before took it away. Four halves make a turn of
        // 120 degrees, so a rest of it would far exceed the tolerance of 0.02.
        rig.SetKavelRotation(Quat(0.5f, 0.5f, 0.5f, 0.5f), 0, spine, 1);
        core->Select(spine);
        core->Select(rig.GetNode(part::LeftArm, 1), false);
        ExpectStepUndoable(rig, [&] { (rig.*clear)(); });
        const std::vector<Matrix3> found = places();
        for (size_t i = 0; i < found.size(); ++i) EXPECT_TRUE(found[i].Equals(below[i], 0.02f)) << i;
    }
    // Clearing the layer must not drop the object of the head, which was set below it.
    EXPECT_EQ(rig.GetHeadObject(), ball);
}

TEST_F(ClearAnimation, OfAnArmLeavesEveryFootstep) {
    KavMaster& rig = MakeRig();
    SkeletonRecord& record = *rig.records.record;
    SetFootsteps(record, Running, 6);
    GenerateFootstepAnimation(record);
    record.footsteps.freeFormSteps.Set(3);
    // The second round goes on with the same rig and adds two footsteps that have no motion yet.
    // The arm has no keys left by then.
    for (const bool inactive : {false, true}) {
        if (inactive) AddFootsteps(record, Running, 2);
        // Read after the steps are added, so it holds for both rounds.
        const int count = record.footsteps.count;
        core->Select(rig.GetNode(part::LeftArm, 1));
        rig.ClearSelectedAnimation();
        EXPECT_EQ(record.footsteps.count, count);
        EXPECT_EQ(record.footsteps.HasInactiveFootsteps(), inactive);
        EXPECT_TRUE(record.footsteps.freeFormSteps.Test(3));
    }
}

// Its feet may no longer reach them. They went where the feet hung in the air.
TEST_F(ClearAnimation, OfTheBodyLeavesEveryFootstepInItsPlace) {
    KavMaster& rig = MakeWalkingRig();
    const FootprintTrack& footsteps = rig.records.record->footsteps;
    // A copy is needed: footsteps refers to the live track, which would change along with the
    // clearing and match itself.
    const std::vector<Matrix3> places(footsteps.matrices.begin(), footsteps.matrices.end());
    core->Select(rig.GetNode(part::Horizontal, 0));
    // The second round clears the horizontal track of a body that has already lost its vertical
    // keys, and the footsteps must stay through both.
    for (const int track : {COMVertical, COMHorizontal}) {
        comTrackSelection.trackMask = track;
        ExpectStepUndoable(rig, [&] { rig.ClearSelectedAnimation(); });
        // Ends the test on a mismatch, since the loop below indexes both lists.
        ASSERT_EQ(footsteps.count, int(places.size()));
        for (size_t i = 0; i < places.size(); ++i)
            EXPECT_TRUE(footsteps.matrices[i].Equals(places[i], 0.01f)) << i;
    }
}

TEST_F(ClearAnimation, LeavesTheFigureThatIsBeingShaped) {
    KavMaster& rig = MakeWalkingRig();
    EnterFigureMode(rig);
    HostUser::Click(rig.GetNode(part::RightArm, 1));
    HostUser::Drag(Interface::TOOL_ROTATE, {{0, 30, 0}});
    INode* hand = rig.GetNode(part::RightArm, 3);
    const Point3 shaped = PlaceOf(hand);
    // Moves the selection off the arm, so that the clearing by selection works on the spine while
    // the shaped arm is checked.
    HostUser::Click(rig.GetNode(part::Spine, 1));
    const std::function<void()> edits[] = {[&] { DeleteFootstep(rig, 1); },
                                           [&] { rig.ClearSelectedAnimation(); },
                                           [&] { rig.ClearAllAnimation(); }};
    // The edits run one after another in the same figure mode, so each has to keep the shape that
    // the ones before left.
    for (const auto& edit : edits) {
        edit();
        EXPECT_LT(Length(PlaceOf(hand) - shaped), 0.01f);
    }
    ExitFigureMode(rig, true);
    // The shape must also last when figure mode ends, not only while it is shown.
    EXPECT_LT(Length(PlaceOf(hand) - shaped), 0.01f);
}

TEST_F(ClearAnimation, OfLegsInFigureModeLeavesNoFootstepsOfTheirs) {
    KavMaster& rig = MakeWalkingRig();
    EnterFigureMode(rig);
    // The second argument is true for the left leg only: it replaces the selection, and the right
    // leg is then added.
    for (int leg : {part::LeftLeg, part::RightLeg}) core->Select(rig.GetNode(leg, 1), leg == part::LeftLeg);
    ExpectStepUndoable(rig, [&] { rig.ClearSelectedAnimation(); });
    EXPECT_EQ(rig.records.record->footsteps.count, 0);
}

TEST_F(ClearAnimation, OfAllFootstepsInFigureModeLeavesAFreeMotion) {
    KavMaster& rig = MakeWalkingRig();
    // A reference, so the loop below sees the count fall with each deletion and ends at 0.
    const SkeletonRecord& record = *rig.records.record;
    EnterFigureMode(rig);
    while (record.footsteps.count > 0) DeleteFootstep(rig, 0);
    EXPECT_TRUE(record.freeForm);
    // The arms must keep more than one key, so the motion outlives the footsteps it was made with.
    EXPECT_GT(record.arms[0].keys.records.size(), 1u);
}

}  // namespace
}  // namespace kavel
