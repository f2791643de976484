// The user moves and turns the nodes of a rig with the host's tools.
#include <numbers>

#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/figure/xtra_chains.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/transforms/carried_props.h"
#include "kavel/plugin/transforms/node_object_scales.h"
#include "platform/host/edit/animate.h"
#include "platform/windows/window.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_image.h"
#include "tests/kavel/plugin/transforms/drag_test.h"

namespace {

using namespace kavel;

// Drags nodes of a rig as a user would and compares where they end up with where they were asked
// to go. The tests build a rig with MakeRig or MakeWalkingRig, read the places of its links
// through Place or At, drag, and read them again. The places before are read afresh for each drag,
// because many tests drag one link after another in the same rig. Where keys matter, a test goes
// to another time and back, so that the pose has to come from the keys and not from what the drag
// left behind. Tests that change modeSwitches set them back at their end, since these are shared
// by the whole program.
constexpr int FRAME = 160;

class Drags : public DragTest {
  protected:
    // The rig hangs from a box that has been turned and moved.
    void CarryRig() {
        // The box is turned and moved only after the rig's root hangs from it. In the other order
        // the rig would be attached to a box already in place and would not be taken along.
        INode* box = AddBox("Raft", {0, 0, 0});
        box->Attach(rig->GetNode(part::Horizontal, 0), true);
        Matrix3 place(Turn({20, 30, 50}));
        place.SetTranslation({100, 50, 7});
        box->SetWorldMatrix(0, place);
    }
};

// Every link that a joint lets turn freely.
const DraggedLink FREE_LINKS[] = {
    {part::LeftArm, 1, "left upper arm"},
    {part::RightArm, 1, "right upper arm"},
    {part::LeftArm, 3, "left hand"},
    {part::RightArm, 3, "right hand"},
    {part::LeftLeg, 0, "left thigh"},
    {part::RightLeg, 0, "right thigh"},
    {part::LeftLeg, 2, "left foot"},
    {part::RightLeg, 2, "right foot"},
    {part::LeftFingers, 0, "left thumb"},
    {part::RightFingers, 4, "right finger"},
    {part::LeftToes, 0, "left toe"},
    {part::RightToes, 0, "right toe"},
    {part::Spine, 1, "spine"},
    {part::Tail, 2, "tail"},
    {part::Neck, 0, "neck"},
    {part::Pony1, 1, "ponytail"},
    {part::Head, 0, "head"},
    {part::Pelvis, 0, "pelvis"},
    {part::Horizontal, 0, "centre of mass"},
    {part::Prop1, 0, "prop"},
};

// In the world's axes, in its own, and when something else carries the rig.
TEST_F(Drags, ANodeTurnsAsItIsToldAndStaysInItsPlace) {
    // In degrees, like the angles of all drags here: the same three numbers go to the drag and,
    // through Turn, into the rotation that is expected.
    const Point3 angles(25, -15, 40);
    const Quat asked = Turn(angles);
    core->HoldRedraw();  // the pictures take longer than all else
    for (const char* how : {"in world axes", "in its own axes", "carried"}) {
        // A new rig for each of the three ways, so that the turns of one round do not add up with
        // those of the next. It needs the links that FREE_LINKS names: link 2 of the tail, link 1
        // of a ponytail and the first prop.
        rig = &MakeRig({.tailLinks = 3, .ponytailLinks = {2, 2}, .props = {1, 0}}, {10, 20, 100}, 0.7f);
        const bool isLocal = std::string(how) == "in its own axes";
        if (std::string(how) == "carried") CarryRig();
        for (const DraggedLink& link : FREE_LINKS) {
            const Matrix3 before = Place(link);
            core->SetTool(Interface::TOOL_ROTATE);
            core->SetRefSystem(isLocal ? Interface::REF_LOCAL : Interface::REF_WORLD);
            ASSERT_TRUE(Drag(link, Interface::TOOL_ROTATE, angles));
            // Points are row vectors, so a turn in the node's own axes is multiplied from the left
            // and one in the world's axes from the right. Only the rows of the expected matrix are
            // used: before * turn also swings the translation about the world's origin, while the
            // node itself must stay, which is why the place is compared with the old one.
            const Matrix3 after = Place(link), turn(asked),
                          expected = isLocal ? turn * before : before * turn;
            const std::string what = std::string(link.name) + " " + how;
            // The rows are directions of length 1. Multiplied by 20, an error of 0.01 in a
            // direction counts as 0.2, so turns are held to a tighter limit than positions.
            for (int row = 0; row < 3; ++row)
                ExpectNear(after.Row(row) * 20, expected.Row(row) * 20, what + " row " + std::to_string(row));
            ExpectNear(after.Translation(), before.Translation(), what + " place");
        }
    }
    core->ReleaseRedraw();
}

TEST_F(Drags, AHandOrFootGoesWhereItIsDragged) {
    rig = &MakeRig({}, {10, 20, 100}, 0.7f);
    CarryRig();
    for (const DraggedLink& end : ENDS) {
        const Point3 start = At(end);
        const Matrix3 head = Place({part::Head, 0, ""});
        // The moves are given in the world's axes although the rig hangs from a turned box.
        // Together they come to (2, -1, 9) and not to zero, so an end that has followed both is
        // away from where it started.
        for (const Point3 move : {Point3(8, -5, 12), Point3(-6, 4, -3)}) {
            const Point3 before = At(end);
            ASSERT_TRUE(Drag(end, Interface::TOOL_MOVE, move));
            ExpectNear(At(end), before + move, end.name);
        }
        EXPECT_NE(At(end), start);
        EXPECT_TRUE(Place({part::Head, 0, ""}).Equals(head, 0.001f)) << "the rest of the body stays";
    }
}

TEST_F(Drags, KeysAreSetOnlyWhileAnimating) {
    rig = &MakeRig({}, {0, 0, 100});
    const SkeletonRecord& record = *rig->records.record;
    const DraggedLink hand = {part::LeftArm, 3, "left hand"}, body = {part::Horizontal, 0, "body"},
                      spine = {part::Spine, 1, "spine"};
    // Frame 10, at 160 ticks to a frame.
    core->SetTime(1600, 0);
    // This limit leaves out x, but the drags below also go 3 along x. The hand and the body must
    // still make the whole move of (3, 4, 5).
    core->SetAxisLimit(Interface::AXIS_YZ);
    // Without animating, the drags must change the pose and still leave every track empty, so the
    // pose lives only in the rig. The second half then starts from the pose that these drags have
    // left.
    for (const DraggedLink& link : {hand, body, spine}) {
        const Matrix3 before = Place(link);
        ASSERT_TRUE(Drag(link, Interface::TOOL_MOVE, {3, 4, 5}));
        ASSERT_TRUE(Drag(link, Interface::TOOL_ROTATE, {20, 10, 5}));
        // NextPartId steps part on from -1 to each part that the record has. Some of them may have
        // no track, hence the test of the pointer.
        for (int part = -1; NextPartId(record, part);) {
            if (const KeyTrack* track = GetPartKeyTrack(record, part)) {
                EXPECT_EQ(track->GetNumKeys(), 0) << part;
            }
        }
        EXPECT_FALSE(Place(link).Equals(before, 0.05f)) << link.name;
    }
    SetAnimating(1);
    for (const DraggedLink& link : {hand, body, spine}) {
        const Matrix3 before = Place(link);
        // The spine is only turned here, because no exact place is expected of it after a move.
        if (link.part != part::Spine) {
            ASSERT_TRUE(Drag(link, Interface::TOOL_MOVE, {3, 4, 5}));
            ExpectNear(At(link), before.Translation() + Point3(3, 4, 5), link.name);
        }
        ASSERT_TRUE(Drag(link, Interface::TOOL_ROTATE, {20, 10, 5}));
        const Matrix3 keyed = Place(link);
        // The hand and the body have been moved and then turned at the same time, so the second
        // drag has to change the key of the first one instead of adding another.
        EXPECT_EQ(GetPartKeyTrack(record, link.part)->GetNumKeys(), 1) << link.name;
        // Leaving the time and coming back makes the rig take its pose from the key. A drag that
        // showed one pose and keyed another would fail here.
        core->SetTime(3200, 0);
        core->SetTime(1600, 0);
        EXPECT_TRUE(Place(link).Equals(keyed, 0.01f)) << link.name;
    }
}

// Whichever axes the host's tool is limited to.
TEST_F(Drags, ABodyThatWalksStaysWhereItIsPut) {
    SetAnimating(1);
    // Down, up, and sideways while going down. Each way gets a new walk, so that a key set by one
    // drag does not shape the next.
    for (const Point3& way : {Point3(0, 0, -6), Point3(0, 0, 6), Point3(3, 2, -6)}) {
        core->SetTime(0);
        rig = &MakeWalkingRig(8);
        core->SetTime(60 * 160);
        const Point3 before = At(BODY);
        ASSERT_TRUE(Drag(BODY, Interface::TOOL_MOVE, way));
        // The body's place at frame 60 is worked out again from the keys and the footsteps, and it
        // must be the one that the drag showed.
        core->SetTime(0);
        core->SetTime(60 * 160);
        ExpectNear(At(BODY), before + way, "body");
    }
}

// Links with tracks of their own: the keys hold whatever the drag has changed.
TEST_F(Drags, SeparateTracksKeepAllLinksThatADragChanges) {
    struct Edit {
        int part, link, tool;
    };
    // Four links of an arm and a leg with two tools make 16 edits. A finger and a toe are added
    // because dragging them can change the limb that they hang from.
    std::vector<Edit> edits;
    for (int part : {part::LeftArm, part::RightLeg})
        for (int link = 0; link < 4; ++link)
            for (int tool : {Interface::TOOL_MOVE, Interface::TOOL_ROTATE})
                edits.push_back({part, link, tool});
    edits.push_back({part::LeftFingers, 4, Interface::TOOL_MOVE});
    edits.push_back({part::RightToes, 1, Interface::TOOL_MOVE});
    rig = &MakeRig({.legLinks = 4}, {0, 0, 80});
    SkeletonRecord& record = *rig->records.record;
    // Both flags are set so that no footsteps rule the legs, and a key for all parts at time 0
    // gives the later keys something to differ from.
    record.freeForm = record.footsteps.allFreeForm = 1;
    KeyAllParts(record, 0);
    // The record was changed directly, past the rig's own methods, so the pose that the rig has
    // worked out is marked as out of date. Without this it could go on showing the old one.
    rig->evaluation.evalValid = 0;
    for (int part : {part::LeftArm, part::RightLeg}) rig->SetSeparateTracks(part, 1);
    core->SetTime(20 * FRAME, 0);
    core->SetAxisLimit(Interface::AXIS_YZ);
    // Gives the places of the whole limb that a part belongs to. For a finger or toe,
    // GetLimbGroupParts names the arm or leg, so an edit of digits is judged by the four links of
    // their limb.
    const auto places = [&](int part) {
        int limb = 0, digits = 0;
        GetLimbGroupParts(part, &limb, &digits);
        std::vector<Matrix3> found;
        for (int link = 0; link < 4; ++link) found.push_back(Place({limb, link, ""}));
        return found;
    };
    for (const Edit& edit : edits) {
        const std::string what = std::to_string(edit.part) + " " + std::to_string(edit.link) + " " +
                                 (edit.tool == Interface::TOOL_MOVE ? "moved" : "turned");
        std::vector<Matrix3> dragged;
        // The same drag is made twice from the same pose. Without animating it shows what the drag
        // does to the limb, and this is kept in dragged. With animating on, the keys must bring
        // back the same four places once the time has been left and returned to.
        for (const bool animates : {false, true}) {
            SetAnimating(animates);
            Drag({edit.part, edit.link, ""}, edit.tool, {3, 6, 9});
            if (!animates) dragged = places(edit.part);
            if (animates) {
                core->SetTime(0, 0);
                core->SetTime(20 * FRAME, 0);
                const std::vector<Matrix3> keyed = places(edit.part);
                for (int link = 0; link < 4; ++link)
                    EXPECT_TRUE(keyed[link].Equals(dragged[link], 0.02f)) << what << ", link " << link;
            }
            // Takes back each of the two drags, so that the second one starts where the first did
            // and the next edit finds the rig unchanged.
            theHold.Undo();
        }
    }
}

// In their own axes: z bends, and x swings the joint around the line from the first link to the end.
TEST_F(Drags, HingesBendAboutTheirOwnAxis) {
    rig = &MakeRig({.legLinks = 4}, {10, 20, 100}, 0.7f);
    const DraggedLink HINGES[] = {
        {part::LeftArm, 2, "left forearm"},    {part::RightArm, 2, "right forearm"},
        {part::LeftLeg, 1, "left calf"},       {part::RightLeg, 1, "right calf"},
        {part::LeftLeg, 2, "left horse link"}, {part::RightLeg, 2, "right horse link"},
        {part::LeftFingers, 4, "left finger"}, {part::RightFingers, 5, "right finger"},
        {part::LeftToes, 1, "left toe"},       {part::RightToes, 2, "right toe"},
        {part::LeftArm, 0, "left clavicle"},   {part::RightArm, 0, "right clavicle"}};
    // With four leg links the foot is link 3. Raising it by 15 bends the leg, so that its joints
    // lie beside the line from the first link to the end. A joint on that line would not move when
    // it is swung around it.
    for (int foot : {part::LeftLeg, part::RightLeg})
        ASSERT_TRUE(Drag({foot, 3, "foot"}, Interface::TOOL_MOVE, {0, 0, 15}));
    for (const DraggedLink& link : HINGES) {
        core->SetTool(Interface::TOOL_ROTATE);
        core->SetRefSystem(Interface::REF_LOCAL);
        Matrix3 before = Place(link);
        // A bend about the node's own z axis is multiplied from the left. The drag is given in
        // degrees and the matrix in radians, so 15 becomes about 0.262.
        ASSERT_TRUE(Drag(link, Interface::TOOL_ROTATE, {0, 0, 15}));
        const Matrix3 bent = Place(link),
                      expected = RotateZMatrix(15 * std::numbers::pi_v<float> / 180) * before;
        // Since a clavicle cannot roll, only its first row, the direction in which it points, can
        // be foretold. It is also compared without the factor of 20, so with a looser limit.
        const bool isClavicle = link.part <= part::RightArm && link.link == 0;  // cannot roll
        for (int row = 0; row < (isClavicle ? 1 : 3); ++row) {
            const float scale = isClavicle ? 1 : 20;
            ExpectNear(bent.Row(row) * scale, expected.Row(row) * scale,
                       std::string(link.name) + std::to_string(row));
        }
        // What follows swings a joint between a limb's first link and its end. It is left out for
        // parts that are not limbs, for the clavicles, and for link 2 of the legs; forearms and
        // calves go through it.
        if (!IsLimbPartId(link.part) || isClavicle || (link.part >= part::LeftLeg && link.link == 2))
            continue;
        const DraggedLink end = {link.part, 3, ""};
        const Point3 start = At(end), joint = At(link);
        // A turn of 25 about x must leave the hand or foot where it is and move only the joint.
        // The limit of 0.1 shows that the joint really moved and that the drag was not just
        // ignored.
        ASSERT_TRUE(Drag(link, Interface::TOOL_ROTATE, {25, 0, 0}));
        ExpectNear(At(end), start, std::string(link.name) + " end");
        EXPECT_GT(Length(At(link) - joint), 0.1f) << link.name;
    }
}

TEST_F(Drags, AreUndoneAndGivenUpWithoutATrace) {
    rig = &MakeRig({.tailLinks = 2}, {0, 0, 100});
    core->SetTime(320, 0);
    const DraggedLink LINKS[] = {{part::RightArm, 3, "hand"},
                                 {part::LeftLeg, 2, "foot"},
                                 {part::Horizontal, 0, "body"},
                                 {part::Spine, 2, "spine"}};
    // Without animating the drag changes just the pose, with animating also the keys, and undo has
    // to restore either.
    for (int animating : {0, 1}) {
        SetAnimating(animating);
        for (const DraggedLink& link : LINKS) {
            for (int tool : {Interface::TOOL_MOVE, Interface::TOOL_ROTATE}) {
                SCOPED_TRACE(std::string(link.name) + (tool == Interface::TOOL_MOVE ? " moved" : " turned"));
                core->Select(Node(link));
                core->SetTool(tool);
                // The image is taken after selecting the node and choosing the tool, so that it
                // differs from the later ones only by what the drag does.
                const RigImage before(*rig);
                // The drag passes through two stages and is then given up, because the last
                // argument is false. The rig must be as before, although it has already followed
                // both stages.
                ASSERT_TRUE(HostUser::Drag(tool, {{5, 5, 5}, {9, 4, -7}}, false));
                ExpectSame(before, RigImage(*rig));
                // The same drag, now completed. After Undo the rig must equal the image from
                // before it, and after Redo the one from after it. As the redone edit stays, the
                // next drag starts from a rig that has been changed.
                ASSERT_TRUE(HostUser::Drag(tool, {{5, 5, 5}, {9, 4, -7}}));
                const RigImage after(*rig);
                ASSERT_TRUE(theHold.Undo());
                ExpectSame(before, RigImage(*rig));
                ASSERT_TRUE(theHold.Redo());
                ExpectSame(after, RigImage(*rig));
                // Later drags would start from a rig that is already wrong and report the same
                // failure again and again.
                if (HasFailure()) return;
            }
        }
    }
}

TEST_F(Drags, BothSidesAreEditedAsMirrorImages) {
    rig = &MakeRig({}, {0, 0, 100});
    // The name of a pair stands with its left link, and the messages below use only that one.
    const DraggedLink PAIRS[][2] = {{{part::LeftArm, 1, "upper arms"}, {part::RightArm, 1, ""}},
                                    {{part::LeftArm, 2, "forearms"}, {part::RightArm, 2, ""}},
                                    {{part::LeftArm, 3, "hands"}, {part::RightArm, 3, ""}},
                                    {{part::LeftArm, 0, "clavicles"}, {part::RightArm, 0, ""}},
                                    {{part::LeftLeg, 0, "thighs"}, {part::RightLeg, 0, ""}},
                                    {{part::LeftLeg, 1, "calves"}, {part::RightLeg, 1, ""}},
                                    {{part::LeftLeg, 2, "feet"}, {part::RightLeg, 2, ""}},
                                    {{part::LeftFingers, 3, "fingers"}, {part::RightFingers, 3, ""}},
                                    {{part::LeftToes, 6, "toes"}, {part::RightToes, 6, ""}}};
    // The figure faces along x: its sides lie at +y and -y.
    const auto mirrored = [](Point3 p) { return Point3(p.x, -p.y, p.z); };
    for (const auto& [left, right] : PAIRS) {
        core->SetTool(Interface::TOOL_ROTATE);
        core->SetRefSystem(Interface::REF_LOCAL);
        // Both nodes are selected, and one drag then has to turn each of them in its own axes.
        core->SelectNodes(Nodes({Node(left), Node(right)}), true);
        const Matrix3 before = Place(left);
        ASSERT_TRUE(HostUser::Drag(Interface::TOOL_ROTATE, {{20, 10, 30}}));
        const Matrix3 a = Place(left), b = Place(right);
        // The rig is symmetric from the start, so a drag that did nothing would pass the
        // comparisons below. This line rules that out.
        EXPECT_FALSE(a.Equals(before, 0.05f)) << left.name;
        ExpectNear(b.Translation(), mirrored(a.Translation()), left.name);
        // Only the first row is compared. If all three axes were mirrored, they would form a
        // left-handed system, which no turn can produce.
        ExpectNear(b.Row(0) * 20, mirrored(a.Row(0)) * 20, std::string(left.name) + " direction");
        core->ClearSelection();
    }
}

TEST_F(Drags, WithTheTabKeyTheBodyMovesAboutThePart) {
    rig = &MakeRig({}, {0, 0, 100});
    core->SetTool(Interface::TOOL_ROTATE);
    core->SetRefSystem(Interface::REF_WORLD);
    for (const DraggedLink& end : {ENDS[0], ENDS[3]}) {
        // Read again for each end, because the first round leaves the body turned and moved.
        const Matrix3 before = Place(end), body = Place(BODY);
        // While Tab is down the dragged part is held and the body goes around it or along. The key
        // stays down for both the turn and the move, and is released before the next round.
        User::Key(VK_TAB, true);
        ASSERT_TRUE(Drag(end, Interface::TOOL_ROTATE, {0, 0, 20}));
        EXPECT_TRUE(Place(end).Equals(before, 0.05f)) << end.name;
        // From the dragged part to the body. Turned by 20 about the world's z axis and set on the
        // part again, it gives the place that the body must reach; its length does not change.
        const Point3 arm = body.Translation() - before.Translation();
        ExpectNear(At(BODY), before.Translation() + arm * Matrix3(Turn({0, 0, 20})), "body turned");
        const Point3 centre = At(BODY);
        // The part that is dragged stays, and the body makes the move of (2, -3, -4) in its place.
        ASSERT_TRUE(Drag(end, Interface::TOOL_MOVE, {2, -3, -4}));
        User::Key(VK_TAB, false);
        ExpectNear(At(end), before.Translation(), std::string(end.name) + " after a move");
        ExpectNear(At(BODY), centre + Point3(2, -3, -4), "body moved");
    }
}

TEST_F(Drags, MoveAllModeMovesTheWholeRig) {
    rig = &MakeRig({}, {30, 0, 100}, 0.4f);
    // From here on, a drag of any node stands for a drag of the whole rig.
    modeSwitches.moveAllMode = 1;
    core->SetTool(Interface::TOOL_ROTATE);
    core->SetRefSystem(Interface::REF_WORLD);
    const Matrix3 hand = Place(ENDS[0]), foot = Place(ENDS[3]), body = Place(BODY);
    ASSERT_TRUE(Drag(ENDS[0], Interface::TOOL_ROTATE, {0, 0, 30}));
    const Point3 centre = body.Translation();
    // The rig turns about the centre of its body, whichever node is dragged. The centre is brought
    // to the origin, the turn is made, and the centre is brought back; the hand and the foot must
    // both follow this one matrix.
    const Matrix3 turn = TranslationMatrix(-centre) * Matrix3(Turn({0, 0, 30})) * TranslationMatrix(centre);
    EXPECT_TRUE(Place(ENDS[0]).Equals(hand * turn, 0.05f));
    EXPECT_TRUE(Place(ENDS[3]).Equals(foot * turn, 0.05f));
    ASSERT_TRUE(Drag(ENDS[3], Interface::TOOL_MOVE, {5, 6, 0}));
    EXPECT_TRUE(Place(ENDS[0]).Equals(hand * turn * TranslationMatrix({5, 6, 0}), 0.05f));
    // Takes back only the move; the turn made before it must remain.
    ASSERT_TRUE(theHold.Undo());
    EXPECT_TRUE(Place(ENDS[0]).Equals(hand * turn, 0.05f));
    for (const DraggedLink& link : {BODY, ENDS[3]}) {
        const Point3 place = At(ENDS[0]);
        ASSERT_TRUE(Drag(link, Interface::TOOL_MOVE, {5, 6, 7}));
        ExpectNear(At(ENDS[0]), place + Point3(5, 6, 7), std::string("by its ") + link.name);
    }

    // A hand on its way to what it will hold goes there from the rig's new place.
    INode* reaching = Node(ENDS[0]);
    core->Select(reaching);
    rig->SetOsObject(AddBox("Box", At(ENDS[0])));
    // The hand is free at 0 and planted one second later. Half a second in, where the rig is now
    // moved, it is therefore between the two.
    rig->SetFreeKey(0, reaching);
    rig->SetPlantedKey(TicksPerSecond, reaching);
    core->SetTime(TicksPerSecond / 2);
    ASSERT_TRUE(Drag(BODY, Interface::TOOL_MOVE, {5, 6, 7}));
    // What the drag shows must be what the keys give. The place is kept, the time goes to 0 and
    // back, and the hand must be found there again.
    const Point3 shown = At(ENDS[0]);
    for (int time : {0, TicksPerSecond / 2}) core->SetTime(time);
    ExpectNear(At(ENDS[0]), shown, "after another time");
    modeSwitches.moveAllMode = 0;
}

TEST_F(Drags, AFingerTakesTheHandAlong) {
    rig = &MakeRig({}, {0, 0, 100});
    const DraggedLink finger = {part::RightFingers, 7, "finger"};
    const Point3 hand = At(ENDS[1]), tip = At(finger);
    // The hand must make the whole move. The finger is only expected to go further than 4, well
    // within the length of (4, 2, 6), which is about 7.5.
    ASSERT_TRUE(Drag(finger, Interface::TOOL_MOVE, {4, 2, 6}));
    ExpectNear(At(ENDS[1]), hand + Point3(4, 2, 6), "hand");
    EXPECT_GT(Length(At(finger) - tip), 4);
}

TEST_F(Drags, InFigureModeTheBodyGetsOtherProportions) {
    rig = &MakeRig({}, {0, 0, 100}, 0.3f);
    rig->records.record->figureMode = 1;
    modeSwitches.rubberBandMode = 1;
    const DraggedLink MOVED[] = {{part::Spine, 0, "spine"},
                                 {part::Neck, 0, "neck"},
                                 {part::Head, 0, "head"},
                                 {part::LeftArm, 0, "left clavicle"},
                                 {part::RightArm, 0, "right clavicle"},
                                 {part::LeftArm, 2, "left elbow"},
                                 {part::RightLeg, 1, "right knee"},
                                 {part::RightArm, 3, "right hand"},
                                 {part::LeftFingers, 3, "finger"},
                                 {part::RightToes, 0, "toe"},
                                 BODY};
    for (const DraggedLink& link : MOVED) {
        // At gives the place where a link begins. To move the left elbow, the start of link 1 + 1
        // of the arm, link 1 is dragged; the spine, the neck, the head and a clavicle, which is
        // link 0, are dragged themselves.
        const Point3 before = At(link);
        // A joint is moved through the link that ends there.
        const DraggedLink dragged = {
            link.part, IsLimbPartId(link.part) && link.link > 0 ? link.link - 1 : link.link, ""};
        ASSERT_TRUE(Drag(dragged, Interface::TOOL_MOVE, {1, -2, 1.5f}));
        ExpectNear(At(link), before + Point3(1, -2, 1.5f), link.name);
    }
    modeSwitches.rubberBandMode = 0;
}

// As after scaling them: the walk gets longer strides, and the body its height.
TEST_F(Drags, AWalkFitsLegsThatWereDraggedLonger) {
    rig = &MakeWalkingRig();
    const float height = At(BODY).z;
    EnterFigureMode(*rig);
    modeSwitches.rubberBandMode = 1;
    for (int leg : {part::LeftLeg, part::RightLeg}) {
        // The knee goes down by 10 and then the ankle by 20. The body is expected 20 higher, as
        // far as the ankle was dragged, and not 30, the sum of both drags.
        ASSERT_TRUE(Drag({leg, 0, "knee"}, Interface::TOOL_MOVE, {0, 0, -10}));
        ASSERT_TRUE(Drag({leg, 1, "ankle"}, Interface::TOOL_MOVE, {0, 0, -20}));
    }
    modeSwitches.rubberBandMode = 0;
    ExitFigureMode(*rig, true);
    // The limit of 3 leaves room for a body that does not rise by exactly the added length.
    EXPECT_NEAR(At(BODY).z, height + 20, 3);
}

TEST_F(Drags, LinksOfAChainTurnTogetherOnDemand) {
    rig = &MakeRig({.tailLinks = 4}, {0, 0, 100});
    SkeletonRecord& record = *rig->records.record;
    record.freeForm = record.footsteps.allFreeForm = 1;
    KeyAllParts(record, 0);
    rig->SetSeparateTracks(part::Tail, 1);
    rig->evaluation.evalValid = 0;
    SetAnimating(1);
    const DraggedLink second = {part::Tail, 1, "tail"}, last = {part::Tail, 3, "tail end"};
    // How far the link that is turned and the last one turn in the world.
    struct {
        ChainLinkMode mode;
        Point3 angles;
        // In degrees. With BendLinks all links bend by 10 and each carries those after it: link 1
        // has turned by 10 + 10 = 20 in the world, and link 3 by 4 * 10 = 40. With SingleLinks
        // only link 1 bends, so both turn by 10. With TwistIndividual the links after it do not
        // follow, hence the 0.
        float here, last;
    } const CASES[] = {{SingleLinks, {0, 0, 10}, 10, 10},
                       {BendLinks, {0, 0, 10}, 20, 40},
                       {TwistLinks, {10, 0, 0}, 3.75f, 8.75f},
                       {TwistIndividual, {10, 0, 0}, 10, 0}};
    // A quaternion and its negative are the same turn, so the angle can come out as 350 degrees
    // for a turn of 10. The smaller of the angle and its rest to a full circle is taken; the
    // direction of the turn is lost.
    const auto angleBetween = [](const Matrix3& a, const Matrix3& b) {
        float angle = 0;
        Point3 axis;
        AngAxisFromQ(Quat(b) / Quat(a), angle, axis);
        return std::min(angle, 2 * std::numbers::pi_v<float> - angle) * 180 / std::numbers::pi_v<float>;
    };
    for (const auto& [mode, angles, here, there] : CASES) {
        modeSwitches.chainLinkMode = mode;
        core->SetTool(Interface::TOOL_ROTATE);
        core->SetRefSystem(Interface::REF_LOCAL);
        const Matrix3 before[2] = {Place(second), Place(last)};
        ASSERT_TRUE(Drag(second, Interface::TOOL_ROTATE, angles));
        EXPECT_NEAR(angleBetween(before[0], Place(second)), here, 0.1f) << mode;
        EXPECT_NEAR(angleBetween(before[1], Place(last)), there, 0.1f) << mode;
        // Each case is measured from the same tail, since the turns of an earlier one would change
        // the angles.
        ASSERT_TRUE(theHold.Undo());
    }

    SetAnimating(0);

    // Only the ends of a chain share their twist: a link between them can't be turned so.
    modeSwitches.chainLinkMode = SingleLinks;
    // Gives the chain a twist of its own first, so that a smoothing that went ahead anyway would
    // have something to spread.
    ASSERT_TRUE(Drag(second, Interface::TOOL_ROTATE, {30, 0, 0}));
    const auto placeAll = [&] {
        std::vector<Matrix3> places;
        for (int link = 0; link < 4; ++link) places.push_back(Place({part::Tail, link, "tail"}));
        return places;
    };
    const std::vector<Matrix3> twisted = placeAll();
    modeSwitches.chainLinkMode = SmoothTwist;
    // The outcome of the drag itself is not asserted. What counts is that all four links stay as
    // they were.
    Drag(second, Interface::TOOL_ROTATE, {0, 0, 10});
    ExpectSame(placeAll(), twisted);
    modeSwitches.chainLinkMode = SingleLinks;
}

// All tracks of the body are keyed, not only its turn.
TEST_F(Drags, ABodyTurnsAboutAPointBesideIt) {
    rig = &MakeRig({}, {0, 0, 100});
    SkeletonRecord& record = *rig->records.record;
    record.freeForm = record.footsteps.allFreeForm = 1;
    KeyAllParts(record, 0);
    rig->evaluation.evalValid = 0;
    core->SetTime(10 * FRAME, 0);
    SetAnimating(1);
    const Matrix3 before = Place(BODY);
    // The box is selected together with the body, so that the centre of the selection lies beside
    // the body and the turn also has to move it.
    INode* box = AddBox("Post", before.Translation() + Point3(20, 10, 4));
    core->SetTransformCentre(2);  // of the whole selection
    core->SetTool(Interface::TOOL_ROTATE);
    core->SetRefSystem(Interface::REF_WORLD);
    INodeTab nodes;
    for (INode* node : {Node(BODY), box}) nodes.Append(1, &node);
    core->SelectNodes(nodes, true);
    // The second stage replaces the first and is not added to it: the turn expected below is (10,
    // 15, 40) alone.
    ASSERT_TRUE(HostUser::Drag(Interface::TOOL_ROTATE, {{4, 6, 16}, {10, 15, 40}}));
    // Back at frame 10 the body must have both its turn and its new place. With a key for the turn
    // alone it would be turned where it stood before.
    core->SetTime(0, 0);
    core->SetTime(10 * FRAME, 0);
    // Halfway to the post, which stands at (20, 10, 4) from the body.
    const Point3 centre = before.Translation() + Point3(10, 5, 2);
    const Matrix3 turn(Turn({10, 15, 40}));
    EXPECT_TRUE(
        Place(BODY).Equals(before * TranslationMatrix(-centre) * turn * TranslationMatrix(centre), 0.05f));
}

// Also at the end, where the last footstep's key says how high it is.
TEST_F(Drags, ABodyStaysAsHighAsItWasPutWhenItsSpineBends) {
    rig = &MakeWalkingRig(4);
    core->SetTime(rig->records.record->motionEndFrame);
    ASSERT_TRUE(Drag(BODY, Interface::TOOL_MOVE, {0, 0, -12}));
    // Taken after the drag, so it is the height 12 lower that must last. Bending the spine poses
    // the body anew, and the walk must not pull it back up.
    const Point3 put = At(BODY);
    ASSERT_TRUE(Drag({part::Spine, 1, "spine"}, Interface::TOOL_ROTATE, {0, 20, 0}));
    ExpectNear(At(BODY), put, "body");
}

TEST_F(Drags, APropStaysInTheHandAndCanBeMovedThere) {
    rig = &MakeRig({.props = {1, 1}}, {0, 0, 100});
    const DraggedLink prop = {part::Prop1, 0, "prop"};
    Point3 place = At(prop);
    for (int animating : {0, 1}) {
        SetAnimating(animating);
        ASSERT_TRUE(Drag(prop, Interface::TOOL_MOVE, {1, 2, 3}));
        // The expected place is carried on from step to step: after one round it is (6, 6, 11)
        // from the start, after both (12, 12, 22). A prop that lost an earlier move would be found
        // in a later round.
        ExpectNear(At(prop), place += Point3(1, 2, 3), "moved");
        ASSERT_TRUE(Drag(ENDS[1], Interface::TOOL_MOVE, {5, 4, 8}));
        ExpectNear(At(prop), place += Point3(5, 4, 8), "carried");
    }
}

TEST_F(Drags, AHandTakesAlongWhatItThrows) {
    rig = &MakeRig({.props = {1, 0}}, {0, 0, 100});
    constexpr int THROWN = 10 * FRAME, LANDS = 20 * FRAME;
    INode *hand = rig->GetNode(part::RightArm, 3), *prop = rig->GetNode(part::Prop1, 0);
    // Reads a node at any time without changing the host's current time.
    const auto placeAt = [](INode* node, int t) { return node->WorldMatrix(t).Translation(); };
    for (int t : {0, THROWN, LANDS}) {
        rig->SetKey(t, hand, 0, 0, 0);
        rig->SetKey(t, prop, 0, 0, 0);
    }
    // Keys 1 and 2, at the throw and the landing, no longer hang from anything, while key 0 keeps
    // the prop in the hand. From the throw on, the prop is therefore placed by itself.
    for (int key : {1, 2})
        HangPropKey(*rig, rig->records.record->props[0].keys, key, NoPropParent, NoPropParent);
    rig->SetKavelPosition(placeAt(prop, LANDS) + Point3(90, 0, 0), LANDS, prop, 1);
    // Taken only after the keys have been freed and the landing moved 90 away, so these are the
    // values that the drag has to keep.
    const Point3 lands = placeAt(prop, LANDS), inHand = placeAt(prop, THROWN) - placeAt(hand, THROWN);

    SetAnimating(1);
    core->SetTime(THROWN);
    // At the moment of the throw the prop's key does not hang from the hand any more, yet it must
    // move with it, or the prop would jump out of the hand. The landing must not move.
    ASSERT_TRUE(Drag({part::RightArm, 3, "hand"}, Interface::TOOL_MOVE, {5, 5, 20}));
    ExpectNear(placeAt(prop, THROWN) - placeAt(hand, THROWN), inHand, "thrown");
    ExpectNear(placeAt(prop, LANDS), lands, "landed");
}

TEST_F(Drags, ALayerKeepsWhatItAdds) {
    rig = &MakeRig({}, {0, 0, 100});
    SkeletonRecord& base = *rig->records.record;
    base.freeForm = base.footsteps.allFreeForm = 1;
    KeyAllParts(base, 0);
    SetLayerCount(base, 2);
    // The upper layer becomes the rig's record, so the drags edit that one. It has flags of its
    // own, which are set as in the base.
    rig->records.record = base.layerAbove;
    rig->records.record->freeForm = rig->records.record->footsteps.allFreeForm = 1;
    rig->evaluation.evalValid = 0;
    SetAnimating(1);
    core->SetAxisLimit(Interface::AXIS_YZ);
    const DraggedLink MOVED[] = {ENDS[0], ENDS[3], BODY};
    for (const DraggedLink& link : MOVED) {
        const Point3 before = At(link);
        ASSERT_TRUE(Drag(link, Interface::TOOL_MOVE, {2, 3, 4}));
        ExpectNear(At(link), before + Point3(2, 3, 4), link.name);
        // The drag's key must go into the upper layer. The base keeps just the one that
        // KeyAllParts gave it.
        EXPECT_EQ(GetPartKeyTrack(*rig->records.record, link.part)->GetNumKeys(), 1);
        EXPECT_EQ(GetPartKeyTrack(base, link.part)->GetNumKeys(), 1);
    }
    for (const DraggedLink& link :
         {DraggedLink{part::Spine, 1, "spine"}, DraggedLink{part::LeftArm, 1, "arm"},
          DraggedLink{part::Head, 0, "head"}}) {
        core->SetTool(Interface::TOOL_ROTATE);
        core->SetRefSystem(Interface::REF_WORLD);
        const Matrix3 before = Place(link), expected = before * Matrix3(Turn({10, 5, 20}));
        ASSERT_TRUE(Drag(link, Interface::TOOL_ROTATE, {10, 5, 20}));
        for (int row = 0; row < 3; ++row)
            ExpectNear(Place(link).Row(row) * 20, expected.Row(row) * 20, link.name);
    }

    // A script's move reaches only the track that it changes.
    const auto countKeys = [&] {
        std::vector<int> keys;
        for (int part : {part::Horizontal, part::Vertical, part::Turn})
            keys.push_back(GetPartKeyTrack(*rig->records.record, part)->GetNumKeys());
        return keys;
    };
    std::vector<int> expected = countKeys();
    // None of the tracks has a key at this time yet, so a key set here raises the count instead of
    // replacing one.
    core->SetTime(800, 0);
    // The move straight up adds a key to track 1 alone, and the one along the ground to track 0
    // alone. The whole list is compared, so a key too many in another track is noticed.
    for (const auto& [move, track] : {std::pair(Point3(0, 0, 4), 1), {Point3(3, 1, 0), 0}}) {
        rig->GetNode(part::Horizontal, 0)->Move(800, Matrix3(), move);
        ++expected[track];
        EXPECT_EQ(countKeys(), expected);
    }
}

TEST_F(Drags, ExtraChainsAreMovedAndTurnedLikeTheRest) {
    rig = &MakeRig({}, {0, 0, 100});
    rig->records.record->figureMode = 1;
    AddXtraChain(*rig, 3, part::Head, 0);
    const DraggedLink left = {part::FirstXtra, 0, "horn"}, right = {part::FirstXtra + 1, 0, "other horn"};
    // The horn is drawn off the middle plane, to 8 along y, before its partner is made. On that
    // plane a chain and its mirror image would lie in the same place.
    ASSERT_TRUE(Drag(left, Interface::TOOL_MOVE, {0, 8, 5}));
    AddOppositeXtra(*rig, 0);
    UpdateAllNodeObjectScales(*rig, true);  // as at the end of figure mode
    rig->records.record->figureMode = 0;
    const auto mirrored = [](Point3 p) { return Point3(p.x, -p.y, p.z); };
    ASSERT_TRUE(Node(right));
    ExpectNear(At(right), mirrored(At(left)), "partner");
    for (const DraggedLink& horn : {left, right}) {
        // Used for both drags: the move is measured from its translation, and the turn from its
        // rows, which the move must not change.
        const Matrix3 before = Place(horn);
        core->SetRefSystem(Interface::REF_WORLD);
        ASSERT_TRUE(Drag(horn, Interface::TOOL_MOVE, {1, 2, 3}));
        ExpectNear(At(horn), before.Translation() + Point3(1, 2, 3), horn.name);
        core->SetTool(Interface::TOOL_ROTATE);
        core->SetRefSystem(Interface::REF_LOCAL);
        ASSERT_TRUE(Drag(horn, Interface::TOOL_ROTATE, {10, 20, 30}));
        const Matrix3 expected = Matrix3(Turn({10, 20, 30})) * before;
        for (int row = 0; row < 3; ++row)
            ExpectNear(Place(horn).Row(row) * 20, expected.Row(row) * 20, horn.name);
        // One undo for the turn and one for the move, so that both horns are alike again when they
        // are dragged together below.
        ASSERT_TRUE(theHold.Undo());
        ASSERT_TRUE(theHold.Undo());
    }
    core->SelectNodes(Nodes({Node(left), Node(right)}), true);
    for (int tool : {Interface::TOOL_ROTATE, Interface::TOOL_MOVE}) {
        core->SetTool(tool);
        core->SetRefSystem(Interface::REF_LOCAL);
        ASSERT_TRUE(HostUser::Drag(tool, {{4, 3, 2}}));
        ExpectNear(At(right), mirrored(At(left)), "together");
        ExpectNear(Place(right).Row(0) * 20, mirrored(Place(left).Row(0)) * 20, "direction");
    }
}

}  // namespace
