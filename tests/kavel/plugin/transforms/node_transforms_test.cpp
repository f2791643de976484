// Scripts and other plug-ins put the nodes of a rig where they want them.
#include "kavel/plugin/transforms/node_transforms.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/transforms/part_moves.h"
#include "platform/host/edit/animate.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

// Sets rotations and positions of nodes through the rig's own calls, through the host's commands
// on nodes and in batches, and checks that the nodes then stand where they were put. The tests
// work out a wanted place from the present one, set it with or without a key, and read it back
// from the world matrix. The member rig is the one that the helpers work on, so a test that makes
// another rig has to assign it first. Times are frame numbers multiplied by FRAME.
constexpr int FRAME = 160;

class NodeTransforms : public RigTest {
  protected:
    INode* Node(int part, int link = 0) { return rig->GetNode(part, link); }
    Matrix3 Place(int part, int link, int t) { return Node(part, link)->WorldMatrix(t); }
    // Counts the keys in the track of one part. The centre spreads over several tracks,
    // Horizontal, Vertical and Turn, so one edit of it can show up under another part number.
    int Keys(int part) { return GetPartKeyTrack(*rig->records.record, part)->GetNumKeys(); }

    void ExpectAt(INode* node, int t, const Point3& place, const std::string& what) {
        const Point3 found = node->WorldMatrix(t).Translation();
        for (int i = 0; i < 3; ++i) EXPECT_NEAR(found[i], place[i], 0.05f) << what << " " << i;
    }
    void ExpectTurned(INode* node, int t, const Quat& rotation, const std::string& what) {
        Matrix3 found = node->WorldMatrix(t);
        // The matrix of a link carries its size as scale, which has to go before it can be
        // compared with a pure rotation.
        found.NoScale();
        found.ClearTranslation();
        EXPECT_TRUE(found.Equals(Matrix3(rotation), 0.002f)) << what;
    }

    KavMaster* rig = nullptr;
};

// Angles are in radians.
Quat Turn(float x, float y, float z) {
    Quat turn;
    turn.SetEuler(x, y, z);
    return turn;
}

TEST_F(NodeTransforms, AreKeyedAtTheirTimeOnDemand) {
    rig = &MakeRig({.props = {1, 0}}, {10, 0, 100}, 0.5f);
    struct {
        int part, link;
    } const NODES[] = {{part::Horizontal, 0}, {part::Spine, 1},    {part::Head, 0}, {part::RightArm, 1},
                       {part::LeftArm, 3},    {part::RightLeg, 2}, {part::Prop1, 0}};
    for (const auto& [part, link] : NODES) {
        INode* node = Node(part, link);
        const std::string what = "part " + std::to_string(part);
        const Matrix3 former = Place(part, link, 0);
        const Quat wanted = Quat(former) * Turn(0.2f, -0.1f, 0.3f);
        // With 0 as the last argument the node turns at once but gets no key. The same call with 1
        // below makes one.
        rig->SetKavelRotation(wanted, 0, node, 0);
        EXPECT_EQ(Keys(part), 0) << what;
        ExpectTurned(node, 0, wanted, what);
        ExpectAt(node, 0, former.Translation(), what);
        rig->SetKavelRotation(wanted, 20 * FRAME, node, 1);
        // Turning the centre writes to the Turn track, so Horizontal stays empty here. Its key is
        // counted after the loop.
        EXPECT_EQ(Keys(part), part == part::Horizontal ? 0 : 1) << what;
        // A single key at frame 20 holds for the whole time, so frame 0 shows it as well.
        ExpectTurned(node, 0, wanted, what);
        ExpectTurned(node, 20 * FRAME, wanted, what);
    }
    EXPECT_EQ(Keys(part::Turn), 1);
    // The centre has to stay last: the undo below takes back the latest step, and it is expected
    // to be this one.
    for (int part : {part::RightArm, part::LeftLeg, part::LeftFingers, part::Horizontal}) {
        const int link = part == part::Horizontal ? 0 : GetLinkCount(*rig->records.record, part) - 1;
        INode* node = Node(part, link);
        const Point3 wanted = Place(part, link, 0).Translation() + Point3(4, -3, 6);
        rig->SetKavelPosition(wanted, 10 * FRAME, node, 1);
        ExpectAt(node, 10 * FRAME, wanted, "part " + std::to_string(part));
    }
    // A place of the centre is split between two tracks, x and y in one and the height in the
    // other.
    EXPECT_EQ(Keys(part::Horizontal), 1);
    EXPECT_EQ(Keys(part::Vertical), 1);
    ASSERT_TRUE(theHold.Undo());
    EXPECT_EQ(Keys(part::Horizontal), 0) << "one step for both tracks";
    EXPECT_EQ(Keys(part::Vertical), 0);
}

// On separate tracks, each link has keys of its own.
TEST_F(NodeTransforms, LookTheSameWithAndWithoutAKey) {
    constexpr std::pair<int, int> LINKS[] = {{part::Spine, 0},   {part::Pelvis, 0},   {part::Horizontal, 0},
                                             {part::LeftArm, 2}, {part::RightLeg, 1}, {part::LeftLeg, 2}};
    constexpr int AT_KEY = 30 * FRAME;
    for (const bool isHeld : {false, true}) {
        rig = &MakeRig({.legLinks = 4}, {0, 0, 80});
        SkeletonRecord& record = *rig->records.record;
        for (int limb : kLimbs) {
            // The hold has to be in the record before KeyAllParts, so that the keys are made with
            // it.
            if (isHeld) HoldEnd(record, limb);
            rig->SetSeparateTracks(limb, 1);
        }
        // Of the two times tried below, frame 12 lies between these keys and frame 30 falls on
        // one.
        for (int time : {0, AT_KEY}) KeyAllParts(record, time);
        for (const auto& [part, link] : LINKS) {
            for (int time : {12 * FRAME, AT_KEY}) {
                SCOPED_TRACE((isHeld ? "held, part " : "part ") + std::to_string(part));
                rig->evaluation.evalValid = 0;
                const Quat wanted = Quat(Place(part, link, time)) * Turn(0.1f, 0.15f, -0.2f);
                rig->SetKavelRotation(wanted, time, Node(part, link), 0);
                // The posture as it is shown right after the edit, with no key made, is the
                // measure for the keyed edit that follows.
                const std::vector<Matrix3> shown = Snapshot(record);
                ASSERT_TRUE(theHold.Undo());
                rig->SetKavelRotation(wanted, time, Node(part, link), 1);
                // Going to another time and back makes the rig work out its posture from the keys.
                // Without it the record could still hold what the edit itself left there.
                Place(part, link, 0);
                Place(part, link, time);
                ExpectSame(Snapshot(record), shown);
                // Takes the key out again, so the next time and the next link start from the same
                // keys.
                ASSERT_TRUE(theHold.Undo());
            }
        }
    }
}

// As the host does it for its own nodes.
TEST_F(NodeTransforms, FollowTheHostsOwnCommands) {
    rig = &MakeRig({}, {10, 0, 100});
    // With animation on, the host's commands leave keys at the time they are given, so the places
    // at frames 5 and 15 can differ.
    SetAnimating(1);
    for (int part : {part::LeftArm, part::Horizontal}) {
        INode* node = Node(part, part == part::LeftArm ? 3 : 0);
        Matrix3 wanted(Quat(node->WorldMatrix(0)) * Turn(0.1f, 0.2f, -0.4f));
        wanted.SetTranslation(node->WorldMatrix(0).Translation() + Point3(3, -4, 5));
        node->SetWorldMatrix(5 * FRAME, wanted);
        EXPECT_TRUE(node->WorldMatrix(5 * FRAME).Equals(wanted, 0.05f)) << part;
        // Nothing is keyed after frame 5, so at frame 15 the node is still at the wanted place and
        // the move counts from there.
        node->Move(15 * FRAME, Matrix3(), {1, 1, 1});
        ExpectAt(node, 15 * FRAME, wanted.Translation() + Point3(1, 1, 1), "moved on");
        ExpectAt(node, 5 * FRAME, wanted.Translation(), "still there");
    }
    for (const auto& [part, joint] : {std::pair(part::RightArm, 2), std::pair(part::LeftLeg, 1)}) {
        const Point3 root = Place(part, joint - 1, 0).Translation(),
                     former = Place(part, joint, 0).Translation();
        // An elbow or knee can move only on a sphere around the joint above it. Turning the vector
        // between the two keeps its length, so the wanted place can be reached.
        const Point3 wanted = root + TransformVector(former - root, Matrix3(Turn(0.3f, 0.2f, 0.1f)));
        Node(part, joint)->Move(0, Matrix3(), wanted - former);
        ExpectAt(Node(part, joint), 0, wanted, "an elbow or knee");
    }
    // The helpers now work on this new rig with four leg links, whose link 2 lies between knee and
    // foot.
    rig = &MakeRig({.legLinks = 4}, {0, 0, 100});
    const Point3 wanted = PlaceOf(Node(part::LeftLeg, 2)) + Point3(-12, 15, 20);
    Node(part::LeftLeg, 2)->Move(0, Matrix3(), {-12, 15, 20});
    ExpectAt(Node(part::LeftLeg, 2), 0, wanted, "a horse link");
}

TEST_F(NodeTransforms, OfTheCentreTakeTheWholeRigAlongInMoveAllMode) {
    rig = &MakeMovingRig();
    INode* centre = Node(part::Horizontal);
    const Matrix3 first = Place(part::Horizontal, 0, 0), later = Place(part::Head, 0, 20 * FRAME);
    Matrix3 wanted(Quat(first) * Turn(0, 0, 0.7f));
    wanted.SetTranslation({30, -20, 110});
    rig->EnterMode(ModeMoveAll, 0);
    centre->SetWorldMatrix(0, wanted);
    // The mode is left before anything is read, so the move must have gone into the motion itself.
    rig->ExitMode(ModeMoveAll, 0);
    // What holds for the centre at frame 0 holds for the head at frame 20: its old place relative
    // to the first centre is carried over to the new one. A motion moved at one time only would
    // fail here.
    EXPECT_TRUE(Place(part::Head, 0, 20 * FRAME).Equals(later * Inverse(first) * wanted, 0.01f));
    EXPECT_TRUE(Place(part::Horizontal, 0, 0).Equals(wanted, 0.01f));
}

TEST_F(NodeTransforms, ReachNodesOfACarriedFigure) {
    rig = &MakeRig();
    INode *head = Node(part::Head, 0), *cart = AddBox("Cart", {0, 0, 0});
    cart->Attach(Node(part::Horizontal, 0), true);
    // A quarter turn, nearly, sets the rig's own axes apart from those of the scene. A rotation
    // that is taken in the wrong space would miss by far.
    cart->SetWorldMatrix(0, RotateZMatrix(1.5f));
    for (const bool inFigureMode : {false, true}) {
        if (inFigureMode) EnterFigureMode(*rig);
        const Quat wanted = Quat(head->WorldMatrix(0)) * Turn(0.1f, 0.3f, 0);
        rig->SetKavelRotation(wanted, 0, head, 0);
        ExpectTurned(head, 0, wanted, inFigureMode ? "figure mode" : "motion");
    }
}

TEST_F(NodeTransforms, LeaveTheFeetOfAWalkOnTheGround) {
    rig = &MakeRig();
    // The animation is made from the footsteps, so they come first, and the posture from before is
    // dropped last.
    SetFootsteps(*rig->records.record, Walking, 6);
    GenerateFootstepAnimation(*rig->records.record);
    rig->evaluation.evalValid = 0;
    SetAnimating(1);
    constexpr int STANCE = 36 * FRAME;  // of the right foot, flat on the ground
    INode *body = Node(part::Horizontal), *foot = Node(part::RightLeg, 2);
    const Point3 start = body->WorldMatrix(STANCE).Translation(),
                 step = foot->WorldMatrix(STANCE).Translation();
    body->Move(STANCE, Matrix3(), {1, 2, -5});
    ExpectAt(body, STANCE, start + Point3(1, 2, -5), "body");
    // The body sinks by 5 and shifts while the foot stays, so the leg has to bend.
    ExpectAt(foot, STANCE, step, "foot");
}

TEST_F(NodeTransforms, OfABatchAreReplayedInTheOrderOfTheirTimes) {
    for (bool onLayer : {false, true}) {
        SCOPED_TRACE(onLayer);
        rig = &MakeRig({.props = {1, 0}}, {0, 0, 100});
        if (onLayer) {
            SkeletonRecord& base = *rig->records.record;
            // The base needs keys before a layer goes on top of it. What the batch sets is then
            // worked out against the base motion.
            base.freeForm = base.footsteps.allFreeForm = 1;
            KeyAllParts(base, 0);
            rig->CreateLayer(1, "above");
        }
        INode *hand = Node(part::RightArm, 3), *spine = Node(part::Spine, 1), *body = Node(part::Horizontal),
              *prop = Node(part::Prop1);
        const Matrix3 start = hand->WorldMatrix(0), standing = body->WorldMatrix(0),
                      carried = prop->WorldMatrix(0);
        const Quat upright(spine->WorldMatrix(0));
        rig->BeginSetValues();
        // The latest time is sent first. The edits have to be sorted by time when they are
        // replayed, whatever the order in which they came.
        for (int frame : {20, 10, 0}) {
            const Point3 travel(float(frame), 0, 0);
            Matrix3 world = start;
            // Frame 20 sends the hand to its start plus (25, 0, 8), frame 0 to its start plus (5,
            // 0, 8).
            world.SetTranslation(start.Translation() + travel + Point3(5, 0, 8));
            // The hand is sent before the body that carries it, and still has to end at this place
            // in the world once the body has moved and turned.
            rig->SetPartTransform(frame * FRAME, world, part::RightArm, 3);
            Matrix3 bent(upright * Turn(0, 0.02f * frame, 0));
            rig->SetPartTransform(frame * FRAME, bent, part::Spine, 1);
            world = Matrix3(Quat(standing) * Turn(0, 0, 0.3f));
            world.SetTranslation(standing.Translation() + travel);
            // The same matrix goes to two tracks, Horizontal for the place and Turn for the
            // rotation.
            for (int track : {part::Horizontal, part::Turn})
                rig->SetPartTransform(frame * FRAME, world, track, 0);
            // The prop is told to stay at its first place while the hand moves off, so it must not
            // be dragged along.
            rig->SetPartTransform(frame * FRAME, carried, part::Prop1, 0);
        }
        // Between BeginSetValues and EndSetValues the edits are just collected, so the track has
        // no key yet.
        EXPECT_EQ(Keys(part::Spine), 0) << "nothing happens before the end";
        rig->EndSetValues();
        EXPECT_EQ(rig->records.record->freeForm, 1);
        for (int frame : {0, 10, 20}) {
            const Point3 travel(float(frame), 0, 0);
            ExpectAt(body, frame * FRAME, standing.Translation() + travel, "body");
            ExpectAt(hand, frame * FRAME, start.Translation() + travel + Point3(5, 0, 8), "hand");
            ExpectTurned(hand, frame * FRAME, Quat(start), "hand");
            ExpectAt(prop, frame * FRAME, carried.Translation(), "what it carried");
            ExpectTurned(spine, frame * FRAME, upright * Turn(0, 0.02f * frame, 0), "spine");
        }
    }
}

TEST_F(NodeTransforms, AreReadAndSetInTheRigsOwnFrameToo) {
    rig = &MakeRig({}, {10, 0, 100}, 0.5f);
    for (const auto& [part, link] : {std::pair(int(part::LeftArm), 3), std::pair(int(part::RightLeg), 2),
                                     std::pair(int(part::Horizontal), 0)}) {
        INode* node = Node(part, link);
        const std::string what = "part " + std::to_string(part);
        Point3 place, found;
        GetNodeLinkPosition(*rig, place, 0, node);
        SetLimbOrComPosition(*rig, place + Point3(2, 3, 4), 0, node);
        GetNodeLinkPosition(*rig, found, 0, node);
        EXPECT_LT(Length(found - place - Point3(2, 3, 4)), 0.05f) << what;
        // Takes back the x and y of the shift by (2, 3, 4), which leaves (0, 0, 4).
        MovePartByDelta(*rig, part, link, -2, -3, 0);
        GetNodeLinkPosition(*rig, found, 0, node);
        EXPECT_LT(Length(found - place - Point3(0, 0, 4)), 0.05f) << what;
        // While this flag is set the move by (1, 1, 1) goes to the figure. Back in the motion, the
        // node must be where it was found before.
        rig->records.record->figureMode = 1;
        MovePartByDelta(*rig, part, link, 1, 1, 1);
        rig->records.record->figureMode = 0;
        ExpectAt(node, 0, found, what + " keeps the figure");
    }
    // Relative to the node above.
    INode *arm = Node(part::LeftArm, 1), *above = arm->Parent();
    Quat local = Turn(0.3f, 0.2f, 0.1f);
    // Local turn first, then that of the node above, as rows are multiplied from the left.
    // SetPartRotation takes the local part alone.
    const Quat wanted = local * Quat(above->WorldMatrix(0));
    rig->SetPartRotation(0, local, part::LeftArm, 1);
    ExpectTurned(arm, 0, wanted, "arm");
}

TEST_F(NodeTransforms, MoveThroughTheSceneOnATurnedCarrier) {
    rig = &MakeRig({}, {10, 0, 100});
    INode* cart = AddBox("Cart", {5, 5, 0});
    cart->SetWorldMatrix(0, RotateZMatrix(0.7f));
    ASSERT_TRUE(cart->Attach(Node(part::Horizontal), true));
    // The cart turns on from 0.7 to 2 after the link is made, so the rig is turned by 1.3 against
    // the scene.
    cart->SetWorldMatrix(0, RotateZMatrix(2));
    for (const auto& [part, link] : {std::pair(int(part::LeftArm), 3), std::pair(int(part::Horizontal), 0)}) {
        const Point3 place = PlaceOf(Node(part, link));
        MovePartByDelta(*rig, part, link, 2, 3, 0);
        // The shift has to follow the axes of the scene. Along the rig's own turned axes, (2, 3,
        // 0) would lead elsewhere.
        ExpectAt(Node(part, link), 0, place + Point3(2, 3, 0), "part " + std::to_string(part));
    }
}

}  // namespace
