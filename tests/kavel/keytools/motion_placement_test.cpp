// Move-all mode places a whole rig; its keys can take the placement over.
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/plugin/modes/editing_aids.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/transforms/whole_rig_moves.h"
#include "platform/host/edit/hold.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"
#include "tests/fixtures/seen_motion.h"

namespace kavel {
namespace {

// Checks that a placement made in move-all mode can be put into a rig's keys without a visible
// change. Place moves and turns the whole rig, Path samples where its parts are over two seconds,
// and Farthest gives the largest gap between two such samples. The tests sample after placing,
// collapse the placement into the keys and sample again. They do this for plain, linked and
// layered rigs, for feet that follow an object and for a full turn in the air.
class Placement : public RigTest {
  protected:
    // The turn is 0.7 radians, about 40 degrees, around the vertical axis. Clearing evalValid at
    // the end makes the next look at a node compute the posture anew.
    static void Place(KavMaster& rig) {
        MoveWholeRig(rig, Point3(30, -40, 12));
        RotateWholeRig(rig, QFromAngAxis(0.7f, Point3(0, 0, 1)));
        rig.evaluation.evalValid = 0;
    }
    // Nine times, from 0 to 2 seconds in quarter seconds, with five parts each give 45 places. The
    // order is fixed, so two paths can be compared index by index.
    static std::vector<Point3> Path(KavMaster& rig) {
        std::vector<Point3> places;
        for (int time = 0; time <= 2 * TicksPerSecond; time += TicksPerSecond / 4)
            for (int part : {part::Horizontal, part::Head, part::LeftArm, part::RightLeg, part::LeftLeg})
                places.push_back(rig.GetNode(part, 0)->WorldMatrix(time).Translation());
        return places;
    }
    // Takes the worst case rather than an average, so one stray part at one time is enough to
    // fail. The second list must be at least as long as the first.
    static float Farthest(const std::vector<Point3>& a, const std::vector<Point3>& b) {
        float farthest = 0;
        for (size_t i = 0; i < a.size(); ++i) farthest = std::max(farthest, Length(a[i] - b[i]));
        return farthest;
    }
};

TEST_F(Placement, GoesIntoTheKeysWithoutMovingTheRig) {
    // The list is built before the first round, so all three rigs are in the scene while each is
    // tested.
    for (KavMaster* rig : {&MakeRig(), &MakeMovingRig(), &MakeWalkingRig()}) {
        EnterMoveAllMode(*rig);
        Place(*rig);
        const std::vector<Point3> placed = Path(*rig);
        ExpectStepUndoable(*rig, [&] { EXPECT_TRUE(rig->CollapseMoveAllMode(false)); });
        EXPECT_LT(Farthest(placed, Path(*rig)), 0.1f);
        // The frame is back to identity although the rig hasn't moved, so the keys must now hold
        // the placement.
        EXPECT_TRUE(rig->placement.rigFrame.Equals(Matrix3(), 1e-5f));
        // A second collapse still succeeds, but with an identity frame it must not add an undo
        // step.
        const unsigned steps = theHold.StepsMade();
        EXPECT_TRUE(rig->CollapseMoveAllMode(false));
        EXPECT_EQ(theHold.StepsMade(), steps) << "nothing was left to put into the keys";

        // A mirror takes it over as well, and leaves the mode on.
        Place(*rig);
        // Taken after placing, so the mirror has to keep the centre at the placed position, not at
        // the original one.
        const Point3 centre = PlaceOf(rig->GetNode(part::Horizontal, 0));
        ExpectStepUndoable(*rig, [&] { rig->MirrorInPlace(); });
        EXPECT_LT(Length(PlaceOf(rig->GetNode(part::Horizontal, 0)) - centre), 0.05f);
        EXPECT_TRUE(rig->placement.rigFrame.Equals(Matrix3(), 1e-5f) && modeSwitches.moveAllMode);
        ExitMoveAllMode(*rig);
        // In figure mode the collapse is refused and says so by returning false.
        EnterFigureMode(*rig);
        EXPECT_FALSE(rig->CollapseMoveAllMode(false));
        ExitFigureMode(*rig, false);
    }
}

// What it stands on stays what it was.
TEST_F(Placement, GoesIntoTheKeysOfALinkedRigOnce) {
    KavMaster& rig = MakeMovingRig();
    AddBox("Cart", {30, 20, 0})->Attach(rig.GetNode(part::Horizontal, 0), true);
    EnterMoveAllMode(rig);
    Place(rig);
    const std::vector<Point3> placed = Path(rig);
    // The second round finds the placement already in the keys. The move alone is about 51 units
    // long, so adding it again would far exceed the tolerance of 0.1.
    for (int round = 0; round < 2; ++round) {
        EXPECT_TRUE(rig.CollapseMoveAllMode(false));
        EXPECT_LT(Farthest(placed, Path(rig)), 0.1f);
    }
    ExitMoveAllMode(rig);
}

TEST_F(Placement, TakesAlongWhatNothingCarriesAndTheOffsetsOfLayers) {
    KavMaster& rig = MakeMovingRig({.props = {1, 0, 0}});
    // With both spaces at 0 in each key, the prop has to be moved by its own keys.
    for (PropKeyRecord& key : rig.records.record->props[0].keys.records.EditAll())
        key.posSpace = key.rotSpace = 0;
    INode *centre = rig.GetNode(part::Horizontal, 0), *prop = rig.GetNode(part::Prop1, 0);
    rig.CreateLayer(1, "Up");
    // This goes into layer 1, which is current here; the placement and the collapse below happen
    // with layer 0 current.
    rig.SetKavelPosition(PlaceOf(centre) + Point3(50, 0, 0), 0, centre, 1);
    rig.SetCurrentLayer(0);
    EnterMoveAllMode(rig);
    Place(rig);
    // Looks at the rig with the layer on top, then goes back to layer 0, so that the collapse
    // starts from there. Without the invalidation the places could be those of the other layer.
    const auto places = [&] {
        rig.SetCurrentLayer(1);
        rig.evaluation.evalValid = 0;
        const std::vector<Point3> seen = {PlaceOf(centre), PlaceOf(prop)};
        rig.SetCurrentLayer(0);
        return seen;
    };
    const std::vector<Point3> placed = places();
    EXPECT_TRUE(rig.CollapseMoveAllMode(false));
    EXPECT_LT(Farthest(placed, places()), 0.1f);
    ExitMoveAllMode(rig);
}

TEST_F(Placement, LeavesAFootOnTheObjectThatItFollows) {
    KavMaster& rig = MakeMovingRig();
    INode* foot = rig.GetNode(part::LeftLeg, 2);
    // SetOsObject isn't told which part it is for, so the foot is selected first.
    core->Select(foot);
    rig.SetOsObject(AddBox("Cart", {30, 20, 10}));
    for (int time : {0, TicksPerSecond}) rig.SetPlantedKey(time, foot);
    EnterMoveAllMode(rig);
    Place(rig);
    const Point3 place = PlaceOf(foot);
    EXPECT_TRUE(rig.CollapseMoveAllMode(false));
    EXPECT_LT(Length(PlaceOf(foot) - place), 0.1f);
    ExitMoveAllMode(rig);
}

// From farther away it doesn't reach the object.
TEST_F(Placement, LeavesASwingingFootToTheObjectThatItFollows) {
    // Frame 37 lies between the planted keys at 20 and 40, which is where the centre is moved.
    constexpr int kFrame = TicksPerSecond / 30, kNow = 37 * kFrame;
    KavMaster& rig = MakeWalkingRig(6, {.height = 150});
    INode *foot = rig.GetNode(part::LeftLeg, 2), *centre = rig.GetNode(part::Horizontal, 0);
    core->Select(foot);
    rig.SetOsObject(AddBox("Cart", {90, 20, 30}));
    for (const int frame : {20, 40}) rig.SetPlantedKey(frame * kFrame, foot);
    const SeenMotion before(rig);
    const Point3 place = centre->WorldMatrix(kNow).Translation();
    EnterMoveAllMode(rig);
    // Fifty units away and back again at the same time: the net move is zero, so the motion must
    // match the one seen before.
    for (const float way : {50, 0}) rig.SetKavelPosition(place + Point3(way, 0, 0), kNow, centre, true);
    ExpectScaled(SeenMotion(rig), before, 1, 0.1f);

    // This time the move stays and is keyed at frame 37. The foot's own keys at 20 and 40 must
    // still hold their place.
    rig.SetKavelPosition(place + Point3(50, 0, 0), kNow, centre, true);
    ExitMoveAllMode(rig);
    rig.SetKey(kNow, centre, 1, 1, 1);
    const LimbKeyList& keys = rig.records.record->legs[1].keys;
    for (const int frame : {20, 40})
        EXPECT_TRUE(HoldsPlace(keys.records[keys.track->FindKeyAtOrBeforeTime(frame * kFrame)])) << frame;
}

TEST_F(Placement, LeavesASomersaultInTheAir) {
    KavMaster& rig = MakeMovingRig();
    rig.SetEulerActive(part::Turn, 0);
    // The absolute difference in lean between the first two keys, read anew at each call.
    const auto turned = [&rig] {
        const auto& keys = rig.records.record->turnKeys.records;
        return std::abs(keys[1].eulers[BodyLean] - keys[0].eulers[BodyLean]);
    };
    // A full turn, about 6.28, is added to the second key. Had the angles been reduced to the
    // shortest way, the difference could be at most 3.14, so the limit of 5 tells the two apart.
    rig.records.record->turnKeys.records.Edit(1).eulers[BodyLean] += kTwoPi;
    ASSERT_GT(turned(), 5);
    EnterMoveAllMode(rig);
    Place(rig);
    EXPECT_TRUE(rig.CollapseMoveAllMode(false));
    EXPECT_GT(turned(), 5);
    rig.MirrorInPlace();
    EXPECT_GT(turned(), 5);
    ExitMoveAllMode(rig);
}

}  // namespace
}  // namespace kavel
