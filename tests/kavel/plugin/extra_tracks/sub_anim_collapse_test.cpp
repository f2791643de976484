// What extra tracks add goes into the rig's keys, and the rig moves as before.

#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/sub_anims.h"
#include "kavel/workbench/workbench_interfaces.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/hold.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

// Puts extra tracks on a rig, samples a node's world matrices over one second, collapses the
// tracks into keys and samples again. The two motions are compared frame by frame, so the keys
// have to give what the tracks gave before. The collapse goes through the filter interface with a
// table of nodes, or through the rig's own methods. Before the first sampling many tests set
// evalValid to 0, so that the pose is worked out with the new tracks. Other tests count keys, undo
// steps or messages.
class CollapsedTracks : public RigTest {
  protected:
    // Both ends are included, so index f is frame f, at time f * GetTicksPerFrame(). The tests use
    // the index in that way, to look up the phase of a foot for instance.
    std::vector<Matrix3> MotionOf(INode* node) {
        std::vector<Matrix3> motion;
        for (int t = 0; t <= TicksPerSecond; t += GetTicksPerFrame()) motion.push_back(node->WorldMatrix(t));
        return motion;
    }
    IFilter& filter = static_cast<IFilter&>(*GetCOREInterface(FILTER_INTERFACE));
};

// The usual leg has three links, so a case names legLinks just where it wants another number.
struct Place {
    int part, link, legLinks = 3;
};

TEST_F(CollapsedTracks, TurnTheirNodesAsBefore) {
    const std::unique_ptr<Control> rotation{CreateInterpRotation()};
    for (const Place at : {Place{part::Spine, 1}, Place{part::Head, 0}, Place{part::Pelvis, 0},
                           Place{part::LeftArm, 3}, Place{part::RightArm, 1}, Place{part::RightArm, 2},
                           Place{part::RightLeg, 0}, Place{part::LeftLeg, 1}, Place{part::Tail, 1}}) {
        SCOPED_TRACE(testing::Message() << "part " << at.part << ", link " << at.link);
        // Each place gets a new rig, so keys from one collapse can't reach the next case.
        KavMaster& rig = MakeMovingRig({.tailLinks = 3});
        INode* node = rig.GetNode(at.part, at.link);
        NodeTab nodes;
        nodes.Append(1, &node);
        filter.createRotSubAnim(nodes, rotation.get(), true);
        // The turns are 0, 0.2 and 0.4 radians at the three times, about a slanted axis, so that
        // x, y and z all take part.
        for (int t : {0, 2400, 4800})
            rig.SetRotSubAnim(QFromAngAxis(t / 12000.0f, Normalize(Point3(1, 2, 3))), t, node, false);
        // Without this the first sample could be a pose from before the track was set.
        rig.evaluation.evalValid = 0;
        const std::vector<Matrix3> before = MotionOf(node);
        filter.collapseRotSubAnim(nodes, true, true);
        auto& track = *GetPartController(rig, at.part, at.link);
        // The rotation tracks don't count any longer, so the motion sampled below has to come from
        // the keys.
        EXPECT_FALSE(track.subAnims->GetRotSubAnimParam());
        // Both ends of the range get a key: a range of 100 frames gives 101.
        EXPECT_EQ(track.NumKeys(), core->GetAnimRange().Length() / GetTicksPerFrame() + 1)
            << "one in every frame";
        const std::vector<Matrix3> after = MotionOf(node);
        for (size_t f = 0; f < before.size(); ++f) {
            // The vector part of the turn between both poses is as long as the sine of half its
            // angle. A limit of 0.004 thus allows about 0.008 radians, and the sign of either
            // quaternion doesn't matter.
            const Quat turn = Inverse(Quat(before[f])) * Quat(after[f]);
            EXPECT_LT(Length(Point3(turn.x, turn.y, turn.z)), 0.004f) << "frame " << f;
        }
        theHold.Undo();
        // The undo has to bring back the track as well as the old keys. One without the other
        // would leave this frame, in which the track turns the node, in another pose.
        EXPECT_TRUE(MotionOf(node)[15].Equals(before[15], 0.01f)) << "undone";
    }
}

// Each is collapsed while the others still count.
TEST_F(CollapsedTracks, OfAWholeLimbMoveItAsBefore) {
    const std::unique_ptr<Control> rotation{CreateInterpRotation()};
    KavMaster& rig = MakeMovingRig();
    rig.CreateRotSubAnims(rotation.get(), true);
    for (int link = 0; link < 4; ++link)
        for (int t : {0, 2400, 4800})
            rig.SetRotSubAnim(QFromAngAxis(t / 12000.0f, Normalize(Point3(1, 2, 3))), t,
                              rig.GetNode(part::LeftArm, link), false);
    // The finger hangs from the end of the arm, so what goes wrong in the links above it adds up
    // here.
    INode* finger = rig.GetNode(part::LeftFingers, 0);
    rig.evaluation.evalValid = 0;
    const std::vector<Matrix3> before = MotionOf(finger);
    // The links are collapsed one after the other. A link whose keys were worked out without the
    // tracks still waiting would be turned wrongly.
    rig.CollapseAllRotSubAnims(true, true);
    const std::vector<Matrix3> after = MotionOf(finger);
    for (size_t f = 0; f < before.size(); ++f)
        EXPECT_LT(Length(before[f].Translation() - after[f].Translation()), 0.1f) << "frame " << f;
}

TEST_F(CollapsedTracks, ThatAreNotThereMakeNoStep) {
    NodeTab nodes;
    INode* head = MakeMovingRig().GetNode(part::Head, 0);
    nodes.Append(1, &head);
    // Counted once the rig is there, so steps from making it don't matter.
    const unsigned steps = theHold.StepsMade();
    filter.collapseRotSubAnim(nodes, true, true);
    // An empty step would make the user undo something that changed nothing.
    EXPECT_EQ(theHold.StepsMade(), steps);
}

// Nobody is told of each frame behind the last one.
TEST_F(CollapsedTracks, OnFootstepsGetKeysWhileTheseLast) {
    const std::unique_ptr<Control> rotation{CreateInterpRotation()};
    KavMaster& rig = MakeWalkingRig(4);
    const int end = rig.records.record->footsteps.GetEndTime();
    // There must be frames behind the last footstep, or the test would show nothing about them.
    ASSERT_LT(end, core->GetAnimRange().End());
    rig.CreateRotSubAnims(rotation.get(), true);
    rig.SetRotSubAnim(QFromAngAxis(0.3f, Point3(0, 0, 1)), 0, rig.GetNode(part::Spine, 1), false);
    // Messages from building the rig don't count.
    User::log.clear();
    rig.CollapseAllRotSubAnims(true, true);
    // The text is read just when the check fails, and then the log has a first entry.
    EXPECT_TRUE(User::log.empty()) << User::log.front().text;
    auto& spine = *GetPartController(rig, part::Spine, 1);
    // The keys stop with the footsteps, although the animation range goes on.
    EXPECT_EQ(spine.GetKeyTime(spine.NumKeys() - 1), end);
}

// Which are kept apart: the place got more and more keys for heights that it can't have.
TEST_F(CollapsedTracks, ThatRaiseTheBodyLeaveTheKeysOfItsPlaceAlone) {
    const std::unique_ptr<Control> position{CreateInterpPosition()};
    for (int t : {0, 2400, 4800}) {
        // SetValue makes a key at its time while animating is switched on. The controller thus
        // rises from 0 to 6 and sinks back to 0 before the rig gets it.
        const AnimateScope setsKeys(true);
        Point3 rise(0, 0, t == 2400 ? 6 : 0);
        position->SetValue(t, &rise, 1, METHOD_ABSOLUTE);
    }
    KavMaster& rig = MakeMovingRig();
    KavSlaveControl& place = *GetPartController(rig, part::Horizontal, 0);
    const int keys = place.NumKeys();
    rig.CreatePosSubAnims(position.get(), true);
    const std::vector<Matrix3> before = MotionOf(place.GetNode());
    rig.CollapsePosSubAnims(false, false, place.GetNode());
    // The track has three keys, so three more are allowed here. One for every frame would be far
    // too many.
    EXPECT_LE(place.NumKeys(), keys + 3);
    const std::vector<Matrix3> after = MotionOf(place.GetNode());
    // The limit is a tenth of the rise of 6, so a rise that got lost in the collapse would show.
    for (size_t f = 0; f < before.size(); ++f)
        EXPECT_LT(Length(before[f].Translation() - after[f].Translation()), 0.6f) << "frame " << f;
}

// On a layer it has no keys that the track could go into.
TEST_F(CollapsedTracks, StayOnAHandThatIsHeldBelowTheLayer) {
    const std::unique_ptr<Control> rotation{CreateInterpRotation()};
    KavMaster& rig = MakeMovingRig();
    INode *hand = rig.GetNode(part::LeftArm, 3), *rail = AddBox("Rail", {0, 0, 0});
    // SetOsObject is given no node, so the hand is selected before the call.
    core->Select(hand);
    rig.SetOsObject(rail);
    // Planted before the layer is created, so these keys lie below it.
    for (int t : {0, 4800}) rig.SetPlantedKey(t, hand);
    rig.CreateLayer(1, "above");
    rig.CreateRotSubAnims(rotation.get(), true);
    for (int t : {0, 4800}) rig.SetRotSubAnim(QFromAngAxis(t / 12000.0f, Point3(1, 0, 0)), t, hand, false);
    rig.evaluation.evalValid = 0;
    const std::vector<Matrix3> before = MotionOf(hand);
    rig.CollapseAllRotSubAnims(true, false);
    const std::vector<Matrix3> after = MotionOf(hand);
    // Whole matrices are compared, turn included. The track reaches 0.4 radians at the end, so
    // losing it without keys in its place would be seen.
    for (size_t f = 0; f < before.size(); ++f)
        EXPECT_TRUE(after[f].Equals(before[f], 0.01f)) << "frame " << f;
}

// What bends the arm for its hold, the other tracks, doesn't count meanwhile.
TEST_F(CollapsedTracks, LeaveAHandOnItsWayToWhereItIsHeldBelowTheLayer) {
    const std::unique_ptr<Control> position{CreateInterpPosition()}, rotation{CreateInterpRotation()};
    KavMaster& rig = MakeRig();
    INode* hand = rig.GetNode(part::LeftArm, 3);
    rig.SetFreeKey(0, hand);
    // Between the free key at 0 and this one the hand is on its way to its hold.
    rig.SetSlidingKey(3200, hand);
    rig.CreateRotSubAnims(rotation.get(), true);
    rig.SetRotSubAnim(QFromAngAxis(0.3f, Normalize(Point3(1, 1, 0))), 0, rig.GetNode(part::Spine, 0), false);
    rig.CreateLayer(1, "above");
    rig.CreatePosSubAnims(position.get(), true);
    // The position tracks add nothing, so collapsing them should change nothing. A difference can
    // only come from how the hand's place is worked out while the spine's rotation track bends the
    // body.
    for (int t : {0, 4800}) rig.SetPosSubAnim(Point3(0, 0, 0), t, hand, false);
    rig.evaluation.evalValid = 0;
    const std::vector<Matrix3> before = MotionOf(hand);
    rig.CollapseAllPosSubAnims(false, false);
    const std::vector<Matrix3> after = MotionOf(hand);
    for (size_t f = 0; f < before.size(); ++f)
        EXPECT_LT(Length(before[f].Translation() - after[f].Translation()), 0.6f) << "frame " << f;
}

// Its keys hold it elsewhere, each where the one before does.
TEST_F(CollapsedTracks, TakeAPlantedFootAlong) {
    const std::unique_ptr<Control> position{CreateInterpPosition()};
    KavMaster& rig = MakeMovingRig();
    INode* foot = rig.GetNode(part::LeftLeg, 2);
    for (int t : {0, 2400, 4800}) rig.SetPlantedKey(t, foot);
    rig.CreatePosSubAnims(position.get(), true);
    // The foot rises by 4 and comes down again. Keys that all kept the place of the first one
    // would lose that.
    for (int t : {0, 2400, 4800}) rig.SetPosSubAnim(Point3(0, 0, t == 2400 ? 4 : 0), t, foot, false);
    rig.evaluation.evalValid = 0;
    const std::vector<Matrix3> before = MotionOf(foot);
    rig.CollapseAllPosSubAnims(false, false);
    const std::vector<Matrix3> after = MotionOf(foot);
    for (size_t f = 0; f < before.size(); ++f)
        EXPECT_LT(Length(before[f].Translation() - after[f].Translation()), 0.6f) << "frame " << f;
}

// On the ground it belongs to its footsteps.
TEST_F(CollapsedTracks, LiftAFootBetweenItsFootsteps) {
    const std::unique_ptr<Control> position{CreateInterpPosition()};
    KavMaster& rig = MakeWalkingRig();
    INode* foot = rig.GetNode(part::RightLeg, 2);
    rig.CreatePosSubAnims(position.get(), true);
    rig.SetPosSubAnim(Point3(0, 0, 6), 0, foot, false);
    rig.evaluation.evalValid = 0;
    const std::vector<Matrix3> before = MotionOf(foot);
    rig.CollapsePosSubAnims(true, false, foot);
    const std::vector<Matrix3> after = MotionOf(foot);
    int inAir = 0;
    for (size_t f = 0; f < before.size(); ++f) {
        // On the ground the foot may differ from what the track gave, so such frames are left out.
        if (rig.records.record->footsteps.GetPhaseAt(0, int(f) * GetTicksPerFrame()) != InAir) continue;
        ++inAir;
        EXPECT_LT(Length(before[f].Translation() - after[f].Translation()), 0.1f) << "frame " << f;
    }
    // If no frame were in the air, the loop would pass without having compared anything.
    EXPECT_GT(inAir, 5);
}

TEST_F(CollapsedTracks, MoveTheirNodesAsBefore) {
    const std::unique_ptr<Control> position{CreateInterpPosition()}, scale{CreateInterpScale()};
    for (const Place at : {Place{part::LeftArm, 3}, Place{part::LeftArm, 1}, Place{part::LeftArm, 2},
                           Place{part::LeftFingers, 0}, Place{part::RightLeg, 2}, Place{part::RightLeg, 1},
                           Place{part::RightLeg, 1, 4}}) {
        SCOPED_TRACE(testing::Message()
                     << "part " << at.part << ", link " << at.link << " of " << at.legLinks);
        KavMaster& rig = MakeMovingRig({.legLinks = at.legLinks});
        INode* node = rig.GetNode(at.part, at.link);
        const bool isLeg = IsLegGroupPartId(at.part);
        // For an arm or its fingers this is the hand. For a leg it is the last link, 2 of three or
        // 3 of four.
        INode* end = isLeg ? rig.GetNode(part::RightLeg, at.legLinks - 1) : rig.GetNode(part::LeftArm, 3);
        INode* middle = end->Parent();
        NodeTab nodes;
        nodes.Append(1, &node);
        filter.createPosSubAnim(nodes, position.get(), true);
        // Moves the node by 0, 1 and 2 along x and by a steady 1 along z.
        for (int t : {0, 2400, 4800}) rig.SetPosSubAnim(Point3(t / 2400.0f, 0, 1), t, node, false);
        rig.CreateScaleSubAnims(scale.get(), true);  // the limb is stretched meanwhile
        for (int t : {0, 4800})
            rig.SetScaleSubAnim(ScaleValue(Point3(1 + t / 12000.0f, 1, 1)), t, rig.GetNode(at.part, 1));
        // The stretch goes from 1 to 1.4, so the lengths that the limb is solved with differ from
        // frame to frame.
        rig.evaluation.evalValid = 0;
        const std::vector<Matrix3> before = MotionOf(end), middleBefore = MotionOf(middle);
        filter.collapsePosSubAnim(nodes, true, true);
        const std::vector<Matrix3> after = MotionOf(end), middleAfter = MotionOf(middle);
        for (size_t f = 0; f < before.size(); ++f) {
            EXPECT_LT(Length(before[f].Translation() - after[f].Translation()), 0.5f) << "frame " << f;
            // The end can be in the right place while the joint above it has swung to another
            // side, so both are compared.
            EXPECT_LT(Length(middleBefore[f].Translation() - middleAfter[f].Translation()), 0.5f)
                << "frame " << f;
            // A quaternion and its negative are the same turn, hence the absolute value. The limit
            // allows about 0.03 radians.
            EXPECT_GT(std::abs(Quat(before[f]) % Quat(after[f])), 0.9999f) << "turned in frame " << f;
        }
    }
}

}  // namespace
}  // namespace kavel
