// The user moves a rig whose hands and feet are held, by their keys or by what they follow.
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/edit/animate.h"
#include "platform/host/script/parser.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/gaits.h"
#include "tests/kavel/plugin/transforms/drag_test.h"

namespace {

using namespace kavel;

// Drags links of a rig as a user would and checks that held hands and feet keep their places. Most
// tests build a rig, have its ends held by HoldAllEnds or by footsteps, set the time and whether
// drags are keyed, read places, drag, and read them again. A drag changes the rig for good unless
// it is undone, so places have to be read just before it, and later rounds of a loop start from
// what earlier ones left. Times are in ticks, 160 to a frame, so frame 20 is 3200.
constexpr int FRAME = 160;

class HeldLimbDrags : public DragTest {
  protected:
    // The point on which a foot stands, or about which a held hand turns.
    Point3 Pivot(int limb) {
        // The matrix is dropped. The call has the rig posed at the current time, for the pivot
        // below is read from the record and not from a node.
        rig->GetNode(part::Horizontal, 0)->WorldMatrix(core->GetTime());
        SkeletonRecord& record = *rig->records.record;
        Point pivot;
        Vec toEnd;
        GetLimbPivotWorldPosition(record, *GetLimbRecordOfPart(record, limb), pivot, toEnd);
        // The engine's y points up and the host's z does, so (1, 2, 3) becomes (1, -3, 2).
        return {pivot.x, -pivot.z, pivot.y};
    }
    // Hands on a wall and feet on the ground, held by their keys of a second apart.
    void HoldAllEnds() {
        SkeletonRecord& record = *rig->records.record;
        record.freeForm = record.footsteps.allFreeForm = 1;
        for (const DraggedLink& end : ENDS) {
            ASSERT_TRUE(Drag(end, Interface::TOOL_MOVE, {3, 0, 9}));
            HoldEnd(record, end.part);
        }
        for (int frame : {0, 20}) KeyAllParts(record, frame * FRAME);
        // The keys were written straight into the record, so what was evaluated before no longer
        // counts.
        rig->evaluation.evalValid = 0;
    }
};

// Steps of a walk, in which one foot or both are on the ground.
TEST_F(HeldLimbDrags, PlantedFeetStayWhenTheBodyMoves) {
    rig = &MakeRig({.height = 180});
    SkeletonRecord& record = *rig->records.record;
    SetFootsteps(record, Walking, 6);
    // Makes the keys out of the footsteps, which therefore have to be set first.
    GenerateFootstepAnimation(record);
    rig->evaluation.evalValid = 0;
    const DraggedLink body = {part::Horizontal, 0, "body"};
    core->SetAxisLimit(Interface::AXIS_YZ);
    for (int animating : {0, 1}) {
        SetAnimating(animating);
        // Frames 20, 27 and so on up to 76, first without keys and then with them.
        for (int frame = 20; frame < 80; frame += 7) {
            core->SetTime(frame * FRAME, 0);
            // The right foot comes first, because side 0 is the right one in the loop below and in
            // the footsteps.
            const Point3 soles[2] = {Pivot(part::RightLeg), Pivot(part::LeftLeg)};
            const Point3 centre = At(body);
            ASSERT_TRUE(Drag(body, Interface::TOOL_MOVE, {1, 2, -6}));
            const std::string when = "frame " + std::to_string(frame) + (animating ? " animating " : " ");
            ExpectNear(At(body), centre + Point3(1, 2, -6), when + "body");
            for (int side = 0; side < 2; ++side) {
                // A foot in this phase isn't held to its place, so only the body is checked for
                // it.
                if (record.footsteps.GetPhaseAt(side, frame * FRAME) == 3) continue;
                ExpectNear(Pivot(side ? part::LeftLeg : part::RightLeg), soles[side],
                           when + (side ? "left" : "right"));
            }
        }
    }
}

// In the end the leg hardly reaches there.
TEST_F(HeldLimbDrags, AFootThatIsPutDownFurtherBackStaysThereUntilItIsLifted) {
    rig = &MakeWalkingRig(6);
    // The second step of the left foot, copied so that its times remain those from before the
    // drag.
    const StepEntry step = rig->records.record->footsteps.sideLists[1][1];
    SetAnimating(1);
    core->SetTime(step.start, 0);
    ASSERT_TRUE(Drag({part::LeftLeg, 2, "foot"}, Interface::TOOL_MOVE, {-10, 0, 0}));
    // The foot is compared with where it stands five frames into the step and not at its start,
    // where it was dragged. The first round compares it with itself, and the last one is at the
    // very end of the step.
    core->SetTime(step.start + 5 * FRAME, 0);
    const Point3 toes = Pivot(part::LeftLeg);
    for (int t = step.start + 5 * FRAME; t <= step.End(); t += FRAME) {
        core->SetTime(t, 0);
        EXPECT_LT(Length(Pivot(part::LeftLeg) - toes), 3.6f) << t / FRAME;
    }
}

TEST_F(HeldLimbDrags, AFootThatIsTurnedWhereItStandsStaysTurnedUntilItIsLifted) {
    // The foot is turned by 25 degrees three frames into the step and has to keep that exact place
    // through frame 8 of it, six frames in all.
    rig = &MakeWalkingRig(6);
    const StepEntry step = rig->records.record->footsteps.sideLists[1][1];
    SetAnimating(1);
    core->SetTime(step.start + 3 * FRAME, 0);
    const DraggedLink foot = {part::LeftLeg, 2, "foot"};
    ASSERT_TRUE(Drag(foot, Interface::TOOL_ROTATE, {0, 0, 25}));
    const Matrix3 turned = Place(foot);
    for (int t = core->GetTime(); t < step.start + 9 * FRAME; t += FRAME)
        EXPECT_TRUE(Node(foot)->WorldMatrix(t).Equals(turned, 0.1f)) << t / FRAME;
}

// A planted foot goes back to its place, and what comes behind it stays as it was.
TEST_F(HeldLimbDrags, AThighThatIsTurnedAtAPlantedKeyMovesNoStep) {
    rig = &MakeWalkingRig(6);
    const StepEntry step = rig->records.record->footsteps.sideLists[1][1];
    const KeyTrack& track = *GetPartKeyTrack(*rig->records.record, part::LeftLeg);
    // The first key after the start of the step. It takes for granted that the track has one
    // there.
    const int planted = track.keys[track.FindKeyAtOrBeforeTime(step.start) + 1].time;
    INode *thigh = rig->GetNode(part::LeftLeg, 0), *foot = rig->GetNode(part::LeftLeg, 2);
    // Read once, before either turn, and up to 20 frames beyond the step. The second turn is thus
    // measured against the untouched walk, and small errors of the two can't hide by adding up
    // unseen.
    std::vector<Point3> places;
    for (int t = planted; t < step.End() + 20 * FRAME; t += FRAME)
        places.push_back(foot->WorldMatrix(t).Translation());
    for (const float degrees : {-20.0f, 20.0f}) {
        Matrix3 turned = thigh->WorldMatrix(planted);
        // A quaternion can only be taken from a matrix that turns and doesn't scale.
        turned.NoScale();
        rig->SetKavelRotation(Quat(turned) * Turn({0, degrees, 0}), planted, thigh, 1);
        for (size_t i = 0; i < places.size(); ++i)
            ExpectNear(foot->WorldMatrix(planted + int(i) * FRAME).Translation(), places[i],
                       std::to_string(i));
    }
}

// Elbows and knees, too, and ankles above a horse link, however the body went.
TEST_F(HeldLimbDrags, HeldLimbsBendAsBeforeWhenTheBodyIsBack) {
    // These joints lie between the body and the held ends. The ends could be in place with a limb
    // bent another way, so the joints are checked instead.
    const DraggedLink joints[] = {{part::LeftArm, 2, "left elbow"}, {part::RightArm, 2, "right elbow"},
                                  {part::LeftLeg, 1, "left knee"},  {part::RightLeg, 1, "right knee"},
                                  {part::LeftLeg, 2, "left ankle"}, {part::RightLeg, 2, "right ankle"}};
    for (int legLinks : {3, 4}) {
        rig = &MakeRig({.legLinks = legLinks}, {0, 0, 80});
        HoldAllEnds();
        SetAnimating(1);
        core->SetTime(20 * FRAME, 0);
        std::vector<Point3> places;
        for (const DraggedLink& joint : joints) places.push_back(At(joint));
        // The ways add up to nothing: 12 - 12 + 9 - 9 along x, 14 - 14 + 20 - 20 along y, and -8 -
        // 8 + 16 - 90 + 90 along z. The body is back where it began, though by way of places far
        // from it.
        for (const Point3& way : {Point3(12, 0, 0), Point3(0, 14, -8), Point3(-12, 0, -8), Point3(0, -14, 16),
                                  Point3(9, 20, -90), Point3(-9, -20, 90)})
            ASSERT_TRUE(Drag(BODY, Interface::TOOL_MOVE, way));
        for (size_t i = 0; i < places.size(); ++i)
            ExpectNear(At(joints[i]), places[i],
                       joints[i].name + std::string(" of ") + std::to_string(legLinks));
        // The next rig must be held without animating, as HoldAllEnds drags its limbs into their
        // pose first.
        SetAnimating(0);
    }
}

// Planted: each key joins the pivot of the one before it.
TEST_F(HeldLimbDrags, APlantedHandMovesOnlyWithTheFirstOfItsKeys) {
    rig = &MakeRig({}, {0, 0, 80});
    HoldAllEnds();
    LimbKeyList& keys = GetLimbRecordOfPart(*rig->records.record, part::LeftArm)->keys;
    // Joins the second key, at frame 20, to the pivot of the first one, at frame 0.
    keys.records.Edit(1).ikJoinedPivot = 1;
    SetAnimating(1);
    const Point3 place = At(ENDS[0]);
    // Frame 20 comes first, where the drag must change nothing, so that place still holds for
    // frame 0. There the drag by (1, 2, 3) has to show at frames 0, 5 and 20 alike.
    for (int frame : {20, 0}) {
        core->SetTime(frame * FRAME, 0);
        ASSERT_TRUE(Drag(ENDS[0], Interface::TOOL_MOVE, {1, 2, 3}));
        const Point3 expected = frame == 20 ? place : place + Point3(1, 2, 3);
        for (int later : {0, 5, 20})
            ExpectNear(Node(ENDS[0])->WorldMatrix(later * FRAME).Translation(), expected,
                       std::to_string(later));
    }
}

// Its angles' handles lead as they did before the key at 75f was set.
TEST_F(HeldLimbDrags, AnArmThatWasHeldEarlierMovesLaterAsItDidBeforeTheBodyWasMoved) {
    // The arm and the body have keys at 0, 30, 60 and 90, and the hand is planted at 0 and 10.
    // Frame 85, which is looked at below, lies between the late key at 75 and the one at 90, well
    // behind the planted keys.
    run_script(R"(waver = (kavel.createNew 180 0 [0, 0, 0]).controller
        hand = kavel.getNode waver #larm link:4
        for time in #[0f, 30f, 60f, 90f] {
            for part in #[#larm, #horizontal] {
                within animate:true time:time { kavel.setKey (kavel.getNode waver part) true true true }
            }
        }
        within animate:true time:60f { kavel.setTransform hand #pos [20, 80, 130] true }
        kavel.setEulerActive (kavel.getNode waver #larm) #xyz
        for time in #[0f, 10f] { within animate:true time:time { kavel.setPlantedKey hand } }
        within animate:true time:75f { kavel.setKey (kavel.getNode waver #larm) true true true })");
    INode* const hand = run_script("hand")->as_node();
    const Point3 place = hand->WorldMatrix(85 * FRAME).Translation();
    // Uses waver from the script before. The body is moved at 10, on the last planted key, which
    // may bend the arm there but not change its later way.
    run_script(R"(body = kavel.getNode waver #horizontal
        within animate:true time:10f { kavel.setTransform body #pos [5, 0, 95] true })");
    ExpectNear(hand->WorldMatrix(85 * FRAME).Translation(), place, "the hand");
}

TEST_F(HeldLimbDrags, HeldHandsAndFeetStayWhateverMovesTheBody) {
    rig = &MakeRig({}, {0, 0, 80});
    HoldAllEnds();
    core->SetAxisLimit(Interface::AXIS_YZ);
    const DraggedLink MOVED[] = {{part::Horizontal, 0, "body"},
                                 {part::Spine, 1, "spine"},
                                 {part::Pelvis, 0, "pelvis"},
                                 {part::LeftArm, 0, "clavicle"},
                                 {part::Head, 0, "head"}};
    // Both keys and the middle between them, where no key holds the pose itself.
    for (int frame : {0, 10, 20}) {
        for (int animating : {0, 1}) {
            SetAnimating(animating);
            core->SetTime(frame * FRAME, 0);
            for (const DraggedLink& moved : MOVED) {
                Matrix3 places[4];
                for (int i = 0; i < 4; ++i) places[i] = Place(ENDS[i]);
                const Matrix3 before = Place(moved);
                core->SetTool(Interface::TOOL_ROTATE);
                core->SetRefSystem(Interface::REF_WORLD);
                ASSERT_TRUE(Drag(moved, Interface::TOOL_ROTATE, {4, 3, 6}));
                if (moved.part == part::Horizontal) {
                    ASSERT_TRUE(Drag(moved, Interface::TOOL_MOVE, {1, 1, -2}));
                }
                // Had the drag done nothing, the ends would stay for that reason alone.
                EXPECT_FALSE(Place(moved).Equals(before, 0.02f)) << moved.name;
                for (int i = 0; i < 4; ++i) {
                    const std::string what = std::string(ENDS[i].name) + ", moved " + moved.name + " frame " +
                                             std::to_string(frame) + (animating ? " keyed" : "");
                    ExpectNear(At(ENDS[i]), places[i].Translation(), what);
                    // The first axis, made 5 long, so that a turn is measured as a distance: one
                    // of 0.1 radians moves its tip by about 0.5.
                    ExpectNear(Place(ENDS[i]).Row(0) * 5, places[i].Row(0) * 5, what + " turn");
                }
            }
        }
    }
}

TEST_F(HeldLimbDrags, HandsAndFeetStayOnTheirObjectsWhenALayerMovesTheBody) {
    rig = &MakeRig({}, {0, 0, 80});
    HoldAllEnds();
    INode* wall = AddBox("Wall", {30, 20, 120});
    // A hand and a foot follow the same wall. Each is selected before it gets the wall as its
    // object, and the planted key comes after that.
    for (const DraggedLink& end : {ENDS[0], ENDS[3]}) {
        core->SetTime(0, 0);
        core->Select(Node(end));
        rig->SetOsObject(wall);
        rig->SetPlantedKey(0, Node(end));
    }
    // Made after the planted keys, so these are below the layer in which the body is then moved.
    rig->CreateLayer(1, "above");
    core->SetTool(Interface::TOOL_ROTATE);
    core->SetRefSystem(Interface::REF_WORLD);
    core->SetAxisLimit(Interface::AXIS_YZ);
    // Reads the place of an end once and checks it after each of four drags, so that small slips
    // would add up. As it is read anew at every call, an end that was moved on purpose is expected
    // at its new place.
    const auto expectStay = [&](const std::string& what) {
        for (const DraggedLink& end : {ENDS[0], ENDS[3]}) {
            const Point3 place = At(end);
            for (const DraggedLink& moved :
                 {BODY, DraggedLink{part::Spine, 1, "spine"}, DraggedLink{part::Pelvis, 0, "pelvis"}}) {
                ASSERT_TRUE(Drag(moved, Interface::TOOL_ROTATE, {4, 3, 6}));
                ExpectNear(At(end), place, std::string(end.name) + ", turned " + moved.name + what);
            }
            ASSERT_TRUE(Drag(BODY, Interface::TOOL_MOVE, {1, 1, -2}));
            ExpectNear(At(end), place, std::string(end.name) + ", moved body" + what);
        }
    };
    SetAnimating(1);
    expectStay(" while animating");
    const Point3 move(1, -2, 3), hand = At(ENDS[0]), foot = At(ENDS[3]);
    // The body stays this time and the object goes. Both ends have to go with it by the same way.
    wall->Move(0, Matrix3(), move);
    ExpectNear(At(ENDS[0]), hand + move, "hand on the moved wall");
    ExpectNear(At(ENDS[3]), foot + move, "foot on the moved wall");
    SetAnimating(0);
    expectStay("");
    for (const DraggedLink& end : {ENDS[0], ENDS[3]}) ASSERT_TRUE(Drag(end, Interface::TOOL_MOVE, {1, 2, 1}));
    expectStay(" after a pose without a key");
}

// Before a key is set for all of them together.
TEST_F(HeldLimbDrags, HeldHandsAndFeetStayWhereTheyWerePosedWithoutAKey) {
    // Nothing is keyed in this test and the time is between the two keys, so each pose exists only
    // as long as the drags that follow leave it alone.
    rig = &MakeRig({}, {0, 0, 80});
    HoldAllEnds();
    core->SetTime(10 * FRAME, 0);
    core->SetTool(Interface::TOOL_ROTATE);
    core->SetRefSystem(Interface::REF_WORLD);
    const DraggedLink POSED[] = {{part::LeftArm, 1, "upper arm"},
                                 {part::RightArm, 3, "hand"},
                                 {part::LeftLeg, 0, "thigh"},
                                 {part::RightLeg, 2, "foot"}};
    for (const DraggedLink& link : POSED) ASSERT_TRUE(Drag(link, Interface::TOOL_ROTATE, {4, -6, 5}));
    ASSERT_TRUE(Drag(ENDS[3], Interface::TOOL_MOVE, {1, 2, 1}));
    const DraggedLink TURNED[] = {{part::LeftFingers, 0, "thumb"},
                                  {part::LeftToes, 0, "left toe"},
                                  {part::RightToes, 1, "right toe"},
                                  {part::LeftArm, 2, "forearm"},
                                  {part::Spine, 0, "spine"},
                                  {part::Pelvis, 0, "pelvis"},
                                  BODY};
    for (const DraggedLink& turned : TURNED) {
        Matrix3 places[4];
        for (int i = 0; i < 4; ++i) places[i] = Place(ENDS[i]);
        ASSERT_TRUE(Drag(turned, Interface::TOOL_ROTATE, {2, 3, -4}));
        for (int i = 0; i < 4; ++i) {
            const std::string what = std::string(ENDS[i].name) + ", turned " + turned.name;
            // The forearm takes its own hand along, so that hand may change its place. Its
            // direction is still compared below, as is that of the others.
            if (turned.part != ENDS[i].part) ExpectNear(At(ENDS[i]), places[i].Translation(), what);
            ExpectNear(Place(ENDS[i]).Row(0) * 5, places[i].Row(0) * 5, what + " turn");
        }
    }
}

TEST_F(HeldLimbDrags, AHeldHandIsBackInItsPlaceAsSoonAsTheArmReachesIt) {
    rig = &MakeRig({}, {0, 0, 80});
    HoldAllEnds();
    core->SetTime(10 * FRAME, 0);
    core->SetAxisLimit(Interface::AXIS_YZ);
    ASSERT_TRUE(Drag(ENDS[0], Interface::TOOL_MOVE, {1, 2, 1}));  // without a key
    const Point3 posed = At(ENDS[0]);
    ASSERT_TRUE(Drag(BODY, Interface::TOOL_MOVE, {0, 0, 40}));
    // The arm is too short once the body is 40 higher, so the hand has to come along by more than
    // 5. The place where it was posed must be remembered all the same, for it is expected back
    // there below.
    EXPECT_GT(At(ENDS[0]).z, posed.z + 5) << "out of reach";
    ASSERT_TRUE(Drag(BODY, Interface::TOOL_MOVE, {0, 0, -40}));
    ExpectNear(At(ENDS[0]), posed, "after the body");
    // One for the hand and two for the body, which leaves the pose that HoldAllEnds made.
    for (int drag = 0; drag < 3; ++drag) theHold.Undo();

    // The clavicle alone would take the hand away.
    core->SetTool(Interface::TOOL_ROTATE);
    core->SetRefSystem(Interface::REF_LOCAL);
    // Two links of one chain are selected together, so the drag below is the host's own, which
    // isn't given a link.
    core->SelectNodes(Nodes({Node({part::LeftArm, 0, ""}), Node({part::Spine, 0, ""})}), true);
    for (int animating : {0, 1}) {
        SetAnimating(animating);
        const Point3 place = At(ENDS[0]);
        ASSERT_TRUE(HostUser::Drag(Interface::TOOL_ROTATE, {{16, -8, 16}}));
        ExpectNear(At(ENDS[0]), place, animating ? "keyed" : "not keyed");
        // Has the keyed round start from the same pose as the one before it.
        theHold.Undo();
    }
}

TEST_F(HeldLimbDrags, AHeldHandOrFootTurnsAboutItsPivotAndCanBeMoved) {
    rig = &MakeRig({}, {0, 0, 80});
    HoldAllEnds();
    for (int animating : {0, 1}) {
        SetAnimating(animating);
        for (int frame : {10, 20}) {
            core->SetTime(frame * FRAME, 0);
            for (const DraggedLink& end : ENDS) {
                const std::string what =
                    std::string(end.name) + " frame " + std::to_string(frame) + (animating ? " keyed" : "");
                // Taken for each end just before its turn. The hand or foot turns about this point
                // and not about its own origin, so its place may change while the pivot may not.
                const Point3 pivot = Pivot(end.part);
                const Matrix3 before = Place(end);
                core->SetTool(Interface::TOOL_ROTATE);
                core->SetRefSystem(Interface::REF_WORLD);
                ASSERT_TRUE(Drag(end, Interface::TOOL_ROTATE, {5, 8, 12}));
                ExpectNear(Pivot(end.part), pivot, what + " pivot");
                // The turn comes last in the product, as it is about the axes of the world. The
                // rows are made 20 long, so that a small angle still counts as a distance.
                const Matrix3 expected = before * Matrix3(Turn({5, 8, 12}));
                for (int row = 0; row < 3; ++row)
                    ExpectNear(Place(end).Row(row) * 20, expected.Row(row) * 20,
                               what + " row " + std::to_string(row));
                // Read after the turn, which may have moved the origin. The move is to be added to
                // that.
                const Point3 place = At(end);
                ASSERT_TRUE(Drag(end, Interface::TOOL_MOVE, {1, -2, 1}));
                ExpectNear(At(end), place + Point3(1, -2, 1), what + " moved");
            }
        }
    }
}

}  // namespace
