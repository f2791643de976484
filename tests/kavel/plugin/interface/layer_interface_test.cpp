// Layers of animation over a rig's own motion, by number.
#include <climits>

#include "kavel/copypaste/layer_commands.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

// Drives a rig through its calls for layers and checks that its motion, its stored state and its
// undo steps come out as expected. Number 0 is the base, and NumLayers counts only the layers
// above it. The tests compare either world matrices, taken by Places, or the whole rig, taken as a
// RigImage, before and after a change. UpdateAfterLayerChange comes between a change of layers and
// the reading of Places, so that the matrices belong to the new stack.
class Layers : public RigTest {
  protected:
    Layers() : rig(MakeMovingRig()) {}

    // The base is left out, so an empty list means that no layer lies over it.
    std::vector<std::string> Names() {
        std::vector<std::string> names;
        for (int i = 1; i <= rig.NumLayers(); ++i) names.push_back(rig.GetLayerName(i));
        return names;
    }
    // The head nods in this layer.
    void Nod() {
        rig.UpdateAfterLayerChange();
        // The turn of 0.5 radians is put on top of the rotation the head already has at time 0, so
        // the result differs from the motion below whatever that is.
        rig.SetKavelRotation(
            QFromAngAxis(0.5f, Point3(0, 1, 0)) * rig.GetKavelRotation(0, rig.GetNode(part::Head, 0), 0), 0,
            rig.GetNode(part::Head, 0), 1);
    }
    std::vector<Matrix3> Places() {
        std::vector<Matrix3> places;
        // Both ends count, so there are five times with three parts each, 15 matrices in all.
        // Index 0 is the head at time 0, which the tests look at by itself.
        for (int t = 0; t <= TicksPerSecond; t += TicksPerSecond / 4) {
            for (int part : {part::Head, part::LeftArm, part::Spine})
                places.push_back(rig.GetNode(part, 0)->WorldMatrix(t));
        }
        return places;
    }

    KavMaster& rig;
};

using Names_ = std::vector<std::string>;

TEST_F(Layers, ComeAndGoAtAnyPlace) {
    EXPECT_EQ(rig.NumLayers(), 0);
    // GetCurrentLayer answers one less than the number that SetCurrentLayer takes: -1 for the
    // base, 0 for layer 1.
    EXPECT_EQ(rig.GetCurrentLayer(), -1);
    rig.CreateLayer(1, nullptr);
    EXPECT_EQ(Names(), Names_{"Layer 1"});
    EXPECT_EQ(rig.GetCurrentLayer(), 0);
    rig.CreateLayer(2, "top");
    // A number in use pushes the layers from there upwards. "Layer 1" becomes number 2 but keeps
    // its name, and "top" becomes 3.
    rig.CreateLayer(1, "first");
    EXPECT_EQ(Names(), (Names_{"first", "Layer 1", "top"}));
    for (int i = 0; i <= 3; ++i) EXPECT_EQ(GetLayerRecord(*rig.records.record, i)->layerNumber, i);
    rig.DeleteLayer(2);
    EXPECT_EQ(Names(), (Names_{"first", "top"}));
    EXPECT_EQ(rig.GetCurrentLayer(), 0);
    // The base can't be deleted. Number 0 only makes it current, and both layers remain.
    rig.DeleteLayer(0);
    EXPECT_EQ(rig.GetCurrentLayer(), -1);
    EXPECT_EQ(rig.NumLayers(), 2);
}

TEST_F(Layers, CanBeUndone) {
    // The steps build on each other, so each must be in force again when the next begins.
    ExpectUndoable(rig, [&] { rig.CreateLayer(1, "first"); });
    ExpectUndoable(rig, [&] { rig.CreateLayer(2, "second"); });
    ExpectUndoable(rig, [&] { rig.SetLayerName(1, "renamed"); });
    ExpectUndoable(rig, [&] { rig.SetLayerActive(1, false); });
    ExpectUndoable(rig, [&] { rig.SetCurrentLayer(0); });
    ExpectUndoable(rig, [&] { rig.DeleteLayer(1); });
    // Layer 1 was switched off above and would have stopped this, but it is deleted by now.
    // "second" has moved down to number 1 and goes into the base, which leaves no layers.
    ExpectUndoable(rig, [&] { EXPECT_TRUE(rig.CollapseAtLayer(0)); });
    EXPECT_EQ(rig.NumLayers(), 0);
}

TEST_F(Layers, AddToTheMotionBelowUntilTheyAreSwitchedOffOrCollapsed) {
    const auto own = Places();
    rig.CreateLayer(1, nullptr);
    rig.UpdateAfterLayerChange();
    // A layer without keys adds nothing.
    ExpectSame(Places(), own);
    Nod();
    const auto nodding = Places();
    // Without a visible nod the comparisons below would pass for a layer that does nothing.
    EXPECT_FALSE(nodding[0].Equals(own[0], 0.1f));
    rig.SetLayerActive(1, false);
    rig.UpdateAfterLayerChange();
    ExpectSame(Places(), own);
    EXPECT_FALSE(rig.GetLayerActive(1));
    rig.SetLayerActive(1, true);

    // The layer and the base are switched off in turn, and either is enough to refuse. Each is
    // switched on again, so that the collapse after the loop finds both active.
    for (const int layer : {0, 1}) {
        rig.SetLayerActive(layer, false);
        EXPECT_FALSE(rig.CollapseAtLayer(0)) << "an inactive layer is in the way: " << layer;
        rig.SetLayerActive(layer, true);
    }
    EXPECT_TRUE(rig.CollapseAtLayer(0));
    rig.UpdateAfterLayerChange();
    EXPECT_EQ(rig.NumLayers(), 0);
    ExpectSame(Places(), nodding);
}

// Then its motion is all that the rig has.
TEST_F(Layers, MayHaveTheFirstKeysOfARig) {
    // With one key, (30, 20, 90) at time 0 must still hold a second later. With two, the second
    // key puts the body at (60, 40, 80) at exactly that time.
    for (int keys : {1, 2}) {
        KavMaster& still = MakeRig();
        INode* body = still.GetNode(part::Horizontal, 0);
        still.CreateLayer(1, nullptr);
        for (int i = 1; i <= keys; ++i)
            still.SetKavelPosition(Point3(30 * i, 20 * i, 100 - 10 * i), (i - 1) * TicksPerSecond, body,
                                   true);
        still.UpdateAfterLayerChange();
        const Point3 moved = body->WorldMatrix(TicksPerSecond).Translation();
        EXPECT_LT(Length(moved - Point3(30 * keys, 20 * keys, 100 - 10 * keys)), 0.01f);
        // The base takes over the keys here, so the body must stay where the layer had put it.
        EXPECT_TRUE(still.CollapseAtLayer(0));
        still.UpdateAfterLayerChange();
        EXPECT_LT(Length(body->WorldMatrix(TicksPerSecond).Translation() - moved), 0.01f);
    }
}

TEST_F(Layers, KeepTheirKeysWhileTheyAreSwitchedOff) {
    rig.CreateLayer(1, nullptr);
    INode* hand = rig.GetNode(part::LeftArm, 3);
    // The key lies 5 units off along each axis, far more than the tolerance of the last
    // comparison, so losing it would show.
    rig.SetKavelPosition(hand->WorldMatrix(0).Translation() + Point3(5, 5, 5), 0, hand, 1);
    core->Select(hand);
    rig.SetOsObject(AddBox("Ball", {20, 30, 50}));
    rig.CreateLayer(2, nullptr);
    const Matrix3 before = hand->WorldMatrix(0);
    for (const bool on : {false, true}) {
        rig.SetLayerActive(1, on);
        rig.UpdateAfterLayerChange();
        // The result isn't needed. Asking for it makes the rig work out its pose with the layer in
        // this state.
        hand->WorldMatrix(0);
    }
    rig.SetCurrentLayer(1);
    rig.UpdateAfterLayerChange();
    EXPECT_TRUE(hand->WorldMatrix(0).Equals(before, 0.05f));
}

TEST_F(Layers, AreLeftAloneByNumbersAndNamesOutOfRange) {
    rig.CreateLayer(1, std::string(1000, 'x').c_str());
    // A name is cut to 255 characters.
    EXPECT_EQ(Names()[0], std::string(255, 'x'));
    const RigImage before(rig);
    // Only 0 and 1 exist here, so they are missing from the list.
    for (int index : {INT_MIN, -2, -1, 2, 3, INT_MAX}) {
        if (index > 0) rig.DeleteLayer(index);
        // Number 2 is the next free place and would be valid. From 3 on there would be a gap below
        // the new layer.
        if (index > 2) rig.CreateLayer(index, "far");
        rig.SetCurrentLayer(index);
        rig.SetLayerActive(index, false);
        rig.SetLayerName(index, "none");
        EXPECT_FALSE(rig.CollapseAtLayer(index));
        EXPECT_FALSE(rig.GetLayerActive(index));
        EXPECT_STREQ(rig.GetLayerName(index), "");
    }
    // The spine is a valid part but not a limb, so it is refused like the numbers out of range.
    for (int part : {INT_MIN, -1, int(part::Spine), INT_MAX}) {
        rig.SetLimbRetargetState(part, true);
        EXPECT_FALSE(rig.GetLimbRetargetState(part));
    }
    EXPECT_EQ(rig.SetRetargetRefKav(rig.GetNode(part::Head, 0)), 0) << "a rig doesn't follow itself";
    EXPECT_EQ(rig.SetRetargetRefKav(AddBox("Box", {0, 0, 0})), 0);
    ExpectSame(before, RigImage(rig));
}

TEST_F(Layers, OfALockedReferenceKeepTheBase) {
    rig.CreateLayer(1, nullptr);
    const std::string base = rig.GetLayerName(0);
    rig.xref.xrefState = rig.xref.xrefLocked = 1;
    rig.SetLayerName(0, "mine");
    rig.SetLayerName(1, "mine");
    EXPECT_EQ(rig.GetLayerName(0), base);
    EXPECT_STREQ(rig.GetLayerName(1), "mine");
    // Collapsing would write the layer into the base, which is locked. The layer itself can still
    // be renamed.
    EXPECT_FALSE(rig.CollapseAtLayer(0));
}

TEST_F(Layers, AnswerForTheWholeRig) {
    rig.records.record->balanceVector = {5, 0, 3, 0};  // the node of the body turns with it
    rig.SetLayerActive(0, false);                      // the base always counts
    rig.UpdateAfterLayerChange();
    const auto places = [&] {
        INode* body = rig.GetNode(part::Horizontal, 0);
        return std::vector{body->WorldMatrix(TicksPerSecond), body->WorldMatrix(0)};
    };
    const auto before = places();
    rig.CreateLayer(1, nullptr);
    rig.UpdateAfterLayerChange();
    ExpectSame(places(), before);

    rig.EnterMode(ModeInPlaceY, 0);
    EXPECT_TRUE(rig.GetActiveModes() & ModeInPlaceY);
    // The mode was entered on layer 1 and must still be reported from the base.
    rig.SetCurrentLayer(0);
    EXPECT_TRUE(rig.GetActiveModes() & ModeInPlaceY);
    rig.ExitMode(ModeInPlaceY, 0);

    // One entry serves a whole limb: the right leg and its toes answer yes, while the left side
    // and the right arm's fingers don't.
    rig.retarget.limbRetargetState[1][0] = 1;
    for (const int part : {part::RightLeg, part::RightToes}) EXPECT_TRUE(rig.GetLimbRetargetState(part));
    for (const int part : {part::LeftToes, part::RightFingers}) EXPECT_FALSE(rig.GetLimbRetargetState(part));
}

// The end of a mode puts back what its beginning found on the same layer.
TEST_F(Layers, StayAsTheyAreInModesThatShowSomethingElse) {
    rig.CreateLayer(1, "first");
    rig.CreateLayer(2, "second");
    rig.SetCurrentLayer(1);
    for (const int mode : {ModeFigure, ModeMotionFlow, ModeMixer}) {
        SCOPED_TRACE(mode);
        rig.EnterMode(mode, 0);
        // Taken after entering, so that what the mode itself changes in the rig doesn't count as a
        // difference.
        const RigImage before(rig);
        // The numbers used here are all valid, so it is the mode that refuses them and not their
        // range.
        rig.CreateLayer(1, "new");
        rig.DeleteLayer(2);
        rig.SetCurrentLayer(0);
        EXPECT_FALSE(rig.CollapseAtLayer(0));
        for (auto* command : {InsertLayer, DeleteLayer, CollapseLayer, GoToNextLayer, GoToPreviousLayer})
            command(rig);
        ExpectSame(before, RigImage(rig));
        EXPECT_EQ(Names(), (Names_{"first", "second"}));
        EXPECT_EQ(rig.GetCurrentLayer(), 1 - 1);
        rig.ExitMode(mode, 0);
    }
}

// Below layers it turns as its keys have it. A key shows nothing new unless the head was turned for it.
TEST_F(Layers, LeaveTheHeadItsTargetWhenTheyGo) {
    INode *head = rig.GetNode(part::Head, 0), *target = AddBox("Target", {100, 80, 150});
    const auto placesLookingAt = [&](INode* node) {
        rig.ik.headTarget = node;
        rig.UpdateAfterLayerChange();
        return Places();
    };
    const auto keyHead = [&] {
        core->SetTime(TicksPerSecond / 2);
        SetPartKeyNow(rig, {.part = part::Head, .link = 0, .withUndo = true});
    };
    for (const float blend : {1.0f, 0.5f}) {
        SCOPED_TRACE(blend);
        for (HeadKeyRecord& key : rig.records.record->headKeys.records.EditAll()) key.headBlend = blend;
        // The first call is finished before the second starts, so the target stays set for the
        // rest of the pass. The next pass begins by clearing it.
        const auto keyed = placesLookingAt(nullptr), aimed = placesLookingAt(target);
        EXPECT_FALSE(aimed[0].Equals(keyed[0], 0.1f));
        rig.CreateLayer(1, nullptr);
        rig.UpdateAfterLayerChange();
        // The target is still set, but with a layer present the head follows its keys alone.
        ExpectSame(Places(), keyed);
        keyHead();
        ExpectSame(Places(), keyed);
        rig.DeleteLayer(1);
        rig.UpdateAfterLayerChange();
        // With the layer gone the target counts again, and the key made meanwhile must not have
        // changed the aim.
        ExpectSame(Places(), aimed);
        keyHead();
        ExpectSame(Places(), aimed);

        rig.CreateLayer(1, nullptr);
        Nod();
        const Matrix3 nodding = head->WorldMatrix(0);
        EXPECT_FALSE(nodding.Equals(aimed[0], 0.1f));
        EXPECT_TRUE(rig.CollapseAtLayer(0));
        rig.UpdateAfterLayerChange();
        // After the collapse no layer holds the target off any more, yet the head must keep the
        // nod, for either blend.
        EXPECT_TRUE(head->WorldMatrix(0).Equals(nodding, 0.05f));
    }
}

// What the buttons of the layers page do: each is one step of undo.
TEST_F(Layers, AreEditedByCommands) {
    // The current layer is given by its number, with 0 for the base. One undo must bring back the
    // first image and one redo the second, so a command that made two steps would fail. A failed
    // ASSERT leaves only this lambda, and the test goes on.
    const auto expectStep = [&](void (*command)(KavMaster&), int current, int layers) {
        const RigImage before(rig);
        command(rig);
        EXPECT_EQ(rig.GetCurrentLayer() + 1, current);
        EXPECT_EQ(rig.NumLayers(), layers);
        const RigImage after(rig);
        ASSERT_TRUE(theHold.Undo());
        ExpectSame(before, RigImage(rig));
        ASSERT_TRUE(theHold.Redo());
        ExpectSame(after, RigImage(rig));
    };
    // A refused command must not add a step, so the name of the last one has to stay.
    const std::string step = theHold.UndoName();
    for (auto* impossible : {DeleteLayer, CollapseLayer, GoToNextLayer, GoToPreviousLayer}) impossible(rig);
    rig.SetSnapKey(0, nullptr);
    EXPECT_EQ(theHold.UndoName(), step) << "the base is alone";
    expectStep(InsertLayer, 1, 1);
    // A new layer goes above the current one and becomes current, here from 1 to 2.
    expectStep(InsertLayer, 2, 2);
    expectStep(GoToPreviousLayer, 1, 2);
    expectStep(GoToNextLayer, 2, 2);
    // Layer 2 goes into layer 1, which becomes current.
    expectStep(CollapseLayer, 1, 1);
    expectStep(InsertLayer, 2, 2);
    GoToPreviousLayer(rig);
    ActivateOnlyCurrentLayer(rig);
    // The base stays active besides the current layer 1, and only layer 2 is switched off.
    EXPECT_TRUE(rig.GetLayerActive(0) && rig.GetLayerActive(1) && !rig.GetLayerActive(2));
    ActivateAllLayers(rig);
    EXPECT_TRUE(rig.GetLayerActive(2));
    ToggleLayerActive(rig);
    EXPECT_FALSE(rig.GetLayerActive(1));
    // Layer 1 goes, the one above it takes its number, and the base becomes current.
    expectStep(DeleteLayer, 0, 1);
}

TEST_F(Layers, MoveALegOfFourLinksWithoutAJump) {
    KavMaster& horse = MakeRig({.legLinks = 4});
    SkeletonRecord& record = *horse.records.record;
    record.freeForm = record.footsteps.allFreeForm = 1;
    KeyAllParts(record, 0);
    horse.CreateLayer(1, nullptr);
    INode *thigh = horse.GetNode(part::RightLeg, 0), *hock = horse.GetNode(part::RightLeg, 2);
    const int time = TicksPerSecond / 2;
    for (int i = 0; i < 2; ++i) {
        // The thigh goes from -0.5 to 0.8 radians in half a second. Spread over that time, the
        // turn within a single tick is tiny.
        const Quat turn = QFromAngAxis(i == 1 ? 0.8f : -0.5f, Point3(0, 1, 0));
        horse.SetKavelRotation(turn * horse.GetKavelRotation(i * time, thigh, 0), i * time, thigh, 1);
    }
    const auto place = [&](int t) { return hock->WorldMatrix(t).Translation(); };
    // The last tick before the second key is where a leg that only snaps into place at its key
    // would jump.
    EXPECT_LT(Length(place(time) - place(time - 1)), 0.1f);
}

// The selected parts get a key that adds nothing.
TEST_F(Layers, GiveWayToTheMotionBelow) {
    const auto own = Places();
    rig.CreateLayer(1, nullptr);
    Nod();
    core->Select(rig.GetNode(part::Head, 0));
    // Without a node the selection is used, here the head. The key falls on time 0, where the nod
    // has its own, and takes its place.
    rig.SetSnapKey(0, nullptr);
    ExpectSame(Places(), own);
    rig.SetLimbRetargetState(part::LeftLeg, true);
    // Steps are counted here, since a new step could have the same name as the last.
    const unsigned steps = theHold.StepsMade();
    rig.SetSnapKey(0, rig.GetNode(part::LeftLeg, 0));
    EXPECT_EQ(theHold.StepsMade(), steps) << "what is refused is no step";
}

}  // namespace
