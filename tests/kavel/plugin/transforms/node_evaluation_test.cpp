// The nodes of a rig are where its posture has them.
#include <algorithm>
#include <cmath>
#include <functional>
#include <memory>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/held_keys.h"
#include "kavel/plugin/transforms/whole_rig_moves.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/edit/animate.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

// Poses rigs made by the fixture and compares the world matrices of their nodes before and after
// an edit, a change of mode, a new parent or an undo. Asking a node for its matrix poses the rig
// for that time, and the result is kept until another time is asked for or evaluation.evalValid is
// cleared. MakeKeyed and the tests that call KeyAllParts themselves clear that flag before they
// read again, as they write keys straight into the record. Times are in ticks, 160 to a frame.
constexpr float NEARLY = 0.01f;

void ExpectNear(const Point3& a, const Point3& b, const std::string& what = "") {
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(a[i], b[i], NEARLY) << what;
}

// Rows 0 to 2 are the axes and row 3 is the position, so one tolerance bounds both the turn and
// the place.
void ExpectNear(const Matrix3& a, const Matrix3& b, const std::string& what = "") {
    for (int row = 0; row < 4; ++row)
        ExpectNear(a.Row(row), b.Row(row), what + " row " + std::to_string(row));
}

class NodeEvaluation : public RigTest {
  protected:
    Matrix3 Place(KavMaster& rig, int part, int link = 0, int t = 0) {
        return rig.GetNode(part, link)->WorldMatrix(t);
    }
    // Where a link ends: nodes run along their x axis.
    Point3 EndOf(KavMaster& rig, int part, int link) {
        float length = 0, width = 0, depth = 0;
        EXPECT_TRUE(rig.GetNode(part, link));
        // The scale along x is the length of the link. The point (length, 0, 0) goes through the
        // world matrix from the left, as vectors are rows here: a link of length 40 that lies
        // unturned at (10, 0, 0) ends at (50, 0, 0).
        const ScaleValue size = rig.GetNode(part, link)->ObjectScale();
        length = size.s.x;
        (void)width, (void)depth;
        return Point3(length, 0, 0) * Place(rig, part, link);
    }
    // The rig can be keyed, and stands still in its first key.
    KavMaster& MakeKeyed(Point3 place = {0, 0, 0}) {
        KavMaster& rig = MakeRig({}, place);
        SkeletonRecord& record = *rig.records.record;
        // Both flags are set before the keys are made, so the parts are keyed as free motion and
        // not as steps.
        record.freeForm = record.footsteps.allFreeForm = 1;
        KeyAllParts(record, 0);
        // The keys went into the record directly, so a posture that was worked out earlier has to
        // be dropped by hand.
        rig.evaluation.evalValid = 0;
        return rig;
    }
    // Reference 1 of the controller of a part's first link is the object that the part follows.
    // For the left arm it turns up as rig.ik.ikObjects[0], which AHeldHandFollowsItsIKObject
    // asserts.
    INode* Follow(KavMaster& rig, int part, const Point3& place) {
        INode* target = AddBox("Target", place);
        rig.GetNode(part, 0)->Controller()->ReplaceReference(1, target);
        return target;
    }
};

TEST_F(NodeEvaluation, ABodyHangsTogetherAndStandsOnItsFeet) {
    KavMaster& rig = MakeRig({.height = 180}, {30, -20, 100});
    for (int side : {0, 1}) {
        for (int link : {0, 1}) {
            // Adding side to the left part gives the right one, so this relies on the two having
            // neighbouring numbers.
            ExpectNear(EndOf(rig, part::LeftLeg + side, link),
                       PlaceOf(rig.GetNode(part::LeftLeg + side, link + 1)),
                       "leg link " + std::to_string(link));
        }
        for (int link : {0, 1, 2}) {
            ExpectNear(EndOf(rig, part::LeftArm + side, link),
                       PlaceOf(rig.GetNode(part::LeftArm + side, link + 1)),
                       "arm link " + std::to_string(link));
        }
    }
    const Point3 centre = PlaceOf(rig.GetNode(part::Horizontal, 0));
    EXPECT_NEAR(centre.x, 30, NEARLY);
    EXPECT_NEAR(centre.y, -20, NEARLY);
    const Point3 left = PlaceOf(rig.GetNode(part::LeftLeg, 2)),
                 right = PlaceOf(rig.GetNode(part::RightLeg, 2));
    EXPECT_NEAR(left.z, right.z, NEARLY);
    // Guards against a body that hangs together but is folded up: of a height of 180, at least 126
    // must lie between foot and head.
    EXPECT_GT(PlaceOf(rig.GetNode(part::Head, 0)).z - left.z, 0.7f * 180);
}

// One foot was keyed before the motion became one on footsteps.
TEST_F(NodeEvaluation, ABodyWithoutKeysStaysAtItsHeightOnFootsteps) {
    KavMaster& rig = MakeRig();
    const float height = Place(rig, part::Horizontal).Translation().z;
    for (int frame : {0, 10, 20}) rig.SetPlantedKey(frame * 160, rig.GetNode(part::LeftLeg, 2));
    rig.ConvertToFootSteps(false, true);
    ASSERT_FALSE(rig.records.record->freeForm);
    // Frame 10 lies between the foot's keys, 30 and 50 lie after the last one, and 0 comes last to
    // go back in time. The height may differ by one unit here, not just by NEARLY.
    for (int frame : {10, 30, 50, 0})
        EXPECT_NEAR(Place(rig, part::Horizontal, 0, frame * 160).Translation().z, height, 1) << frame;
}

TEST_F(NodeEvaluation, AFrameIsTheSameWhateverWasSeenBefore) {
    KavMaster& rig = MakeWalkingRig();
    INode* spine = rig.GetNode(part::Spine, 1);
    EnterFigureMode(rig);
    // The turn stands on the left of the matrix, so the link turns about its own y axis and stays
    // in its place.
    spine->SetWorldMatrix(0, RotateYMatrix(0.6f) * spine->WorldMatrix(0));
    ExitFigureMode(rig, true);
    // Without keys of its own the spine has nothing in its track that would set it anew at each
    // frame, so a turn left over from the frame before would show in the pelvis.
    spine->Controller()->DeleteKeys(KEYS_ALL);
    // The first call is made for what it leaves behind in the rig, and its result is dropped.
    // Frame 40 is then read once after its neighbour 39 and once after the distant frame 0.
    const auto pelvisAfter = [&](int frame) {
        Place(rig, part::Pelvis, 0, frame * 160);
        return Place(rig, part::Pelvis, 0, 40 * 160);
    };
    const Matrix3 pelvis = pelvisAfter(39);
    ExpectNear(pelvisAfter(0), pelvis);
}

TEST_F(NodeEvaluation, ARigIsPosedOnceForEachTimeAndAfterEachEdit) {
    KavMaster& rig = MakeKeyed();
    INode* head = rig.GetNode(part::Head, 0);
    const Matrix3 standing = head->WorldMatrix(160);

    // A mark that goes away when the rig is posed.
    float& height = rig.records.record->headLink.node.origin.z;
    height += 50;
    // Asking the whole scene at the time that is already posed must not pose the rig again, or the
    // mark would be lost.
    for (INode* node : core->Root()->Subtree()) node->WorldMatrix(160);
    EXPECT_NEAR(head->WorldMatrix(160).Translation().z, standing.Translation().z + 50, NEARLY);
    ExpectNear(head->WorldMatrix(320), standing, "another time");
    height += 50;
    rig.evaluation.evalValid = 0;
    ExpectNear(head->WorldMatrix(320), standing, "after an edit");

    // Figure mode shows the posture as it is edited, at every time.
    rig.records.record->figureMode = 1;
    // The flag evalValid is left alone and 480 is a new time, yet the mark must show: in figure
    // mode the record is shown as it stands and not worked out from keys.
    height += 50;
    EXPECT_NEAR(head->WorldMatrix(480).Translation().z, standing.Translation().z + 50, NEARLY);
}

// The host needn't ask them all for each node, and may ask in any order.
TEST_F(NodeEvaluation, ANodeIsWhereTheNodesAboveItLead) {
    // Builds the place of a node from the scene root downwards, with each controller applied to
    // the result of its parent. The lambda is passed to itself because it has no name to call
    // itself by.
    const auto wayThroughAll = [](auto self, INode* node, int t) -> Matrix3 {
        if (node->IsRoot()) return Matrix3();
        Matrix3 place = self(self, node->Parent(), t);
        Interval valid;
        // A child of the scene root gets the fresh matrix with the flags it was made with. Further
        // down they are cleared, and the controllers must reach the same place from the numbers
        // alone.
        if (!node->Parent()->IsRoot()) place.flags = 0;
        node->Controller()->GetValue(t, &place, valid, METHOD_RELATIVE);
        return place;
    };
    KavMaster& rig = MakeMovingRig({.tailLinks = 3, .props = {1, 0, 0}, .forearmTwists = 2});
    INode* cart = AddBox("Cart", {5, 5, 0});
    // Owned by the test, which hands the rig a plain pointer in the second change, so it has to
    // live until the last change has been checked.
    const std::unique_ptr<Control> size{CreateInterpScale()};
    struct Change {
        const char* what;
        std::function<void()> make;
    };
    // The changes add up, so their order matters: the cart can carry the rig along only after the
    // link is made, and figure mode is tried with inPlace still set.
    const Change CHANGES[] = {
        {"as made", [] {}},
        {"a longer link",
         [&] {
             // The sub-controllers have to exist before the next call can store the scale of a
             // link in one of them.
             rig.CreateScaleSubAnims(size.get(), false);
             rig.SetScaleSubAnim(ScaleValue(Point3(2, 1, 1)), 0, rig.GetNode(part::LeftArm, 2));
         }},
        {"moved as a whole", [&] { MoveWholeRig(rig, Point3(20, 10, 0)); }},
        {"on a cart", [&] { cart->Attach(rig.GetNode(part::Horizontal, 0), true); }},
        {"the cart turns",
         [&] { cart->SetWorldMatrix(0, RotateYMatrix(0.4f) * TranslationMatrix(Point3(40, 0, 7))); }},
        {"in place", [&] { rig.records.record->inPlace = 1; }},
        {"as a figure", [&] { rig.records.record->figureMode = 1; }},
    };
    for (const Change& change : CHANGES) {
        change.make();
        std::vector<INode*> nodes = rig.GetNode(part::Horizontal, 0)->Subtree();
        // Nodes are asked in the reverse of the order in which the subtree lists them, so that
        // none can count on a relative having been asked just before.
        std::reverse(nodes.begin(), nodes.end());
        for (int t : {0, 700}) {
            for (INode* node : nodes) {
                // The node is asked directly first. The other way round, the walk through its
                // parents would already have prepared the answer.
                const Matrix3 place = node->WorldMatrix(t);
                EXPECT_TRUE(place.Equals(wayThroughAll(wayThroughAll, node, t), NEARLY))
                    << change.what << ", " << node->Name() << " at " << t;
            }
        }
    }
}

TEST_F(NodeEvaluation, ARigMovesWithTheParentOfItsCentreOfMass) {
    KavMaster& rig = MakeKeyed({10, 0, 0});
    INode* centre = rig.GetNode(part::Horizontal, 0);
    const Matrix3 hand = Place(rig, part::LeftArm, 3);

    INode* cart = AddBox("Cart", {5, 5, 0});
    // The second argument keeps the centre where it is in the scene while it gets its new parent.
    cart->Attach(centre, true);
    ExpectNear(Place(rig, part::LeftArm, 3), hand, "linking");

    const Matrix3 before = cart->WorldMatrix(0);
    Matrix3 moved = RotateZMatrix(0.5f);
    moved.SetTranslation(Point3(40, 0, 7));
    cart->SetWorldMatrix(0, moved);
    // The hand is taken into the space of the cart as it was and out again by the cart as it is
    // now. A point at (5, 5, 10) is at (0, 0, 10) in the cart's space, and ends at (40, 0, 17).
    const Matrix3 carried = hand * Inverse(before) * moved;
    ExpectNear(Place(rig, part::LeftArm, 3), carried, "moving the parent");

    centre->Detach(0, true);
    ExpectNear(Place(rig, part::LeftArm, 3), carried, "unlinking");
    // Once the link is gone the cart must have no hold on the rig. A stale parent matrix would
    // show here, and again when the link is made anew from this other place.
    cart->SetWorldMatrix(0, Matrix3());
    ExpectNear(Place(rig, part::LeftArm, 3), carried, "a former parent");
    cart->Attach(centre, true);
    ExpectNear(Place(rig, part::LeftArm, 3), carried, "linking again");
}

TEST_F(NodeEvaluation, ARigMayHangFromItsOwnHand) {
    KavMaster& rig = MakeKeyed();
    core->Select(rig.GetNode(part::LeftArm, 3));
    rig.SetOsObject(AddBox("Tray", {5, 5, 0}));
    INode* hand = rig.GetNode(part::RightArm, 3);
    const Matrix3 before = hand->WorldMatrix(0);
    // The hand is below the centre by way of the arm, so it must be cut loose first. Otherwise the
    // centre would become a child of its own descendant.
    hand->Detach(0, true);
    ASSERT_TRUE(hand->Attach(rig.GetNode(part::Horizontal, 0), true));
    ExpectNear(hand->WorldMatrix(0), before);
}

TEST_F(NodeEvaluation, ARigStandsWhereItDidWhenItsLinkIsUndone) {
    KavMaster& rig = MakeKeyed({10, 0, 0});
    const Matrix3 hand = Place(rig, part::LeftArm, 3);
    INode* cart = AddBox("Cart", {5, 5, 0});
    // Link and move are accepted as two steps, so that the undo below can stop between them, with
    // the rig linked and the cart back at its start.
    theHold.Begin();
    cart->Attach(rig.GetNode(part::Horizontal, 0), true);
    theHold.Accept("Link");
    theHold.Begin();
    cart->Move(0, Matrix3(), Point3(30, 0, 0));
    theHold.Accept("Move");
    const Matrix3 carried = Place(rig, part::LeftArm, 3);
    EXPECT_NEAR(carried.Translation().x, hand.Translation().x + 30, NEARLY);
    // The second round starts from what redo has restored, so it fails if redo brings back the
    // places but not what the next undo needs.
    for (int round : {1, 2}) {
        SCOPED_TRACE(round);
        ASSERT_TRUE(theHold.Undo());
        ExpectNear(Place(rig, part::LeftArm, 3), hand, "the parent is back");
        ASSERT_TRUE(theHold.Undo());
        ExpectNear(Place(rig, part::LeftArm, 3), hand, "unlinked");
        ASSERT_TRUE(theHold.Redo());
        ExpectNear(Place(rig, part::LeftArm, 3), hand, "linked again");
        ASSERT_TRUE(theHold.Redo());
        ExpectNear(Place(rig, part::LeftArm, 3), carried, "moved again");
    }
}

TEST_F(NodeEvaluation, AHeldHandFollowsItsIKObject) {
    KavMaster& rig = MakeKeyed();
    SkeletonRecord& record = *rig.records.record;
    INode* object = Follow(rig, part::LeftArm, {3, 4, 100});
    ASSERT_EQ(rig.ik.ikObjects[0], object);
    // The object's matrices are brought up to date before the hand is held and keyed, since the
    // hand is to keep its distance from the object as it stands now.
    UpdateIKObjectMatrices(rig, 0);
    HoldEnd(record, part::LeftArm);
    KeyAllParts(record, 0);
    rig.evaluation.evalValid = 0;
    const Matrix3 hand = Place(rig, part::LeftArm, 3);
    const Matrix3 other = Place(rig, part::RightArm, 3);

    // Moved at the time that is shown, and along its own keys.
    object->Move(0, Matrix3(), Point3(-4, 2, 5));
    ExpectNear(Place(rig, part::LeftArm, 3).Translation(), hand.Translation() + Point3(-4, 2, 5), "moved");
    ExpectNear(Place(rig, part::RightArm, 3), other, "the free hand");
    {
        AnimateScope animate(true);
        // The first move left the object at (-1, 6, 105). This one brings it back to (3, 4, 100)
        // at time 1600.
        object->Move(1600, Matrix3(), Point3(4, -2, -5));
        object->Move(0, Matrix3(), Point3(0, 0, 0));
    }
    for (int t : {0, 800, 1600}) {
        // Measured from where the object was when the hand was keyed: (-4, 2, 5) at time 0 and
        // nothing at 1600, so the hand must be back at its first place by then.
        const Point3 way = object->WorldMatrix(t).Translation() - Point3(3, 4, 100);
        ExpectNear(Place(rig, part::LeftArm, 3, t).Translation(), hand.Translation() + way,
                   std::to_string(t));
    }

    // An empty mix shows how the rig's own motion begins.
    rig.EnterMode(ModeMixer, 0);
    // Read anew inside the mode, because what is compared is the shift that follows and not the
    // place from before the mode.
    const Point3 before = Place(rig, part::LeftArm, 3).Translation();
    object->Move(0, Matrix3(), Point3(-2, 1, 3));
    ExpectNear(Place(rig, part::LeftArm, 3).Translation(), before + Point3(-2, 1, 3), "in a mix");
    rig.ExitMode(ModeMixer, 0);
}

// A staff that a right hand swings, the rig's own or another rig's.
TEST_F(NodeEvaluation, AHandHoldsWhatAnotherCarries) {
    for (bool isOwn : {true, false}) {
        SCOPED_TRACE(isOwn);
        KavMaster &rig = MakeKeyed({5, 0, 0}), &other = MakeKeyed({0, 30, 0});
        INode* carrier = (isOwn ? rig : other).GetNode(part::RightArm, 3);
        INode* staff = Follow(rig, part::LeftArm, {3, 4, 100});
        // The staff hangs from the carrying hand before the other hand is keyed to it. With the
        // rig's own right hand, one arm thus depends on the other.
        carrier->Attach(staff, true);
        UpdateIKObjectMatrices(rig, 0);
        HoldEnd(*rig.records.record, part::LeftArm);
        KeyAllParts(*rig.records.record, 0);
        rig.evaluation.evalValid = 0;
        // Gives the hand's place in the space of the staff, which stays the same while the grip
        // holds, however the staff is swung.
        const auto hold = [&](int t) {
            const Point3 hand = Place(rig, part::LeftArm, 3, t).Translation();
            return hand * Inverse(staff->WorldMatrix(t));
        };
        const Point3 held = hold(0), start = staff->WorldMatrix(0).Translation();
        {
            AnimateScope animate(true);
            carrier->Move(1600, Matrix3(), Point3(4, 3, 9));
        }
        // The times jump back and repeat, so a carrier left posed at another time than the one
        // asked for would be noticed.
        for (int t : {1600, 0, 800, 1600}) ExpectNear(hold(t), held, std::to_string(t));
        // Without this a staff that stands still would pass too. The carrier was moved by a length
        // of about 10.3.
        EXPECT_GT(Length(staff->WorldMatrix(1600).Translation() - start), 5);

        // In-place mode shows a rig elsewhere. Its motion stays, and that of who holds on to it.
        const auto handInBody = [&](int t) {
            // Seen from the centre, the hand is free of the shift that in-place mode gives the
            // whole rig.
            return Place(rig, part::LeftArm, 3, t) * Inverse(Place(rig, part::Horizontal, 0, t));
        };
        const Matrix3 reaching[] = {handInBody(0), handInBody(1600)};
        // The first rig stays in the mode when the second enters it, so the last checks run with
        // both shown in place.
        for (KavMaster* seen : {&rig, &other}) {
            seen->EnterMode(ModeInPlace, 0);
            UpdateAllIKObjectKeys(rig);
            for (int i : {1, 0}) ExpectNear(handInBody(i * 1600), reaching[i], "in place");
        }
    }
}

// The object lies askew: what holds the foot is kept in its space.
TEST_F(NodeEvaluation, AFootStaysOnItsObjectWhateverSolvesItsKeysAgain) {
    for (bool isWalking : {false, true}) {
        SCOPED_TRACE(isWalking);
        KavMaster& rig = isWalking ? MakeWalkingRig() : MakeMovingRig();
        INode* foot = rig.GetNode(part::RightLeg, 2);
        INode* board = AddBox("Board", {0, 0, 0});
        Quat askew;
        askew.SetEuler(0.4f, 0.7f, 0.3f);
        Matrix3 place(askew);
        place.SetTranslation({20, 30, 50});
        board->SetWorldMatrix(0, place);
        // SetOsObject takes no node, so the selected foot decides which limb gets the board.
        core->Select(foot);
        rig.SetOsObject(board);

        // These are frames 0, 15 and 30. The later step at frame 50 lies beyond the last key.
        const int times[] = {0, 2400, 4800}, laterStep = 50 * 160;
        const Matrix3 onGround = foot->WorldMatrix(laterStep);
        std::vector<Matrix3> held;
        for (int t : times) {
            // The place is read before its key is set, so the key is checked against the motion as
            // it was without it.
            held.push_back(foot->WorldMatrix(t));
            rig.SetSlidingKey(t, foot);
        }
        const auto expectHeld = [&](const std::string& what) {
            rig.evaluation.evalValid = 0;
            for (int i = 0; i < 3; ++i)
                ExpectNear(foot->WorldMatrix(times[i]), held[i], what + std::to_string(i));
        };
        expectHeld("keyed ");
        // In a walk the keys on the board must not draw in the steps that come after them.
        if (isWalking) ExpectNear(foot->WorldMatrix(laterStep), onGround, "later the foot is on the ground");
        UpdateAllIKObjectKeys(rig);
        expectHeld("its object changed ");
        rig.ResetAllLimbKeys();
        expectHeld("all limbs reset ");
        rig.CreateLayer(1, "Above");
        rig.CreateLayer(2, "Highest");
        rig.DeleteLayer(2);
        expectHeld("a layer deleted ");
        // Layer 2 is gone by now, so this folds layer 1 into the base.
        ASSERT_TRUE(rig.CollapseAtLayer(0));
        expectHeld("a layer collapsed ");

        // A blend of 1 becomes 0.6, so the object and the motion now share in the result.
        for (LimbKeyRecord& key : rig.records.record->legs[0].keys.records.EditAll()) key.ikBlend *= 0.6f;
        board->Move(0, Matrix3(), Point3(4, -3, 6));
        // Where a foot that is held in part ends up does not follow simply from the board's move.
        // The places are recorded after it, and solving the keys again must reproduce them.
        for (int i = 0; i < 3; ++i) held[i] = foot->WorldMatrix(times[i]);
        UpdateAllIKObjectKeys(rig);
        expectHeld("held in part ");
    }
}

TEST_F(NodeEvaluation, TheHeadTurnsToItsTarget) {
    KavMaster& rig = MakeKeyed();
    INode* target = Follow(rig, part::Head, {500, 100, 150});
    for (HeadKeyRecord& key : rig.records.record->headKeys.records.EditAll()) key.headBlend = 1;
    rig.evaluation.evalValid = 0;
    for (Point3 place : {Point3(500, 100, 150), Point3(300, -200, 200)}) {
        target->Move(0, Matrix3(), place - PlaceOf(target));
        // The second answer must equal the first: the turn to the target may not be added on top
        // of itself.
        for (int again : {1, 2}) {
            const Matrix3 head = Place(rig, part::Head);
            const Point3 face = head.Row(1), way = place - head.Translation();
            // Row 1 of the head is the way it faces. The cosine may fall short of 1 by 0.001,
            // which allows an angle of about 2.6 degrees.
            EXPECT_NEAR(Dot(face, way) / (Length(face) * Length(way)), 1, 0.001) << "asked " << again;
        }
    }
    const Quat wanted = QFromAngAxis(0.5f, Point3(0, 0, 1));
    rig.SetKavelRotation(wanted, 0, rig.GetNode(part::Head, 0), 1);
    // A quaternion and its negative are the same rotation, hence the absolute value of the
    // product.
    EXPECT_NEAR(std::abs(rig.GetKavelRotation(0, rig.GetNode(part::Head, 0), 0) % wanted), 1, 1e-4)
        << "by hand";
}

TEST_F(NodeEvaluation, InPlaceModeTakesOutTheTravel) {
    KavMaster& rig = MakeKeyed({60, -30, 0});
    SkeletonRecord& record = *rig.records.record;
    record.inPlace = 1;
    struct Case {
        int kind;
        Point3 place;
    };
    const float height = PlaceOf(rig.GetNode(part::Horizontal, 0)).z;
    // The centre is at (60, -30). Kind 0 takes out both x and y, kind 1 leaves y at -30, kind 2
    // leaves x at 60, and the height stays in each case.
    for (Case expected : {Case{0, {0, 0, height}}, Case{1, {0, -30, height}}, Case{2, {60, 0, height}}}) {
        record.inPlaceKind = expected.kind;
        ExpectNear(PlaceOf(rig.GetNode(part::Horizontal, 0)), expected.place, std::to_string(expected.kind));
    }
    // The mode changes what is shown, not the keys, so the old place returns without anything
    // being restored.
    record.inPlace = 0;
    ExpectNear(PlaceOf(rig.GetNode(part::Horizontal, 0)), Point3(60, -30, height), "off");
}

}  // namespace
