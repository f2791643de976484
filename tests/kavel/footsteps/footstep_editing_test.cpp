// Whatever the user does with footsteps that have motion, the rig goes on walking on them, and undo brings
// everything back.
#include <algorithm>
#include <cmath>
#include <string>

#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/structure/part_keys.h"
#include "kavel/engine/structure/rotation_mode.h"
#include "kavel/footsteps/footstep_commands.h"
#include "kavel/footsteps/footstep_rows.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "platform/host/edit/animate.h"
#include "platform/host/script/parser.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/seen_motion.h"
#include "tests/kavel/footsteps/walking_rig.h"

namespace kavel {
namespace {

// The edits don't build on one another: each is undone at the end of its round, so the next one in
// the table meets the same ten footsteps, numbered 0 to 9. The gait is checked while the edit is
// still in place, before that undo.
TEST_F(WalkingRig, FollowsEveryEditOfItsFootsteps) {
    // The inner lambda takes its values by copy, because it runs only after this call has returned
    // and its parameter is gone. The two below do the same.
    const auto move = [&](Point3 by) { return [=, this] { Drag(Interface::TOOL_MOVE, by); }; };
    const auto turn = [&](float degrees) {
        return [=, this] { Drag(Interface::TOOL_ROTATE, {0, 0, degrees}); };
    };
    const auto shift = [&](int frames) {
        // Two offsets are passed, one frame first and the wanted shift last, so that shift(-1)
        // passes +1 and then -1 frame.
        return [=, this] { HostUser::DragKeys(&Control(), {FRAME, frames * FRAME}); };
    };
    const Edit edits[] = {
        {"a footstep moves aside", 4, 4, move({0, -10, 0})},
        {"a footstep moves far ahead", 4, 4, move({40, 0, 0})},
        {"a footstep rises", 4, 4, move({0, 0, 10})},
        {"some move ahead", 5, 9, move({10, 0, 0})},
        {"all move", 0, 9, move({100, 200, 0})},
        {"each turns", 4, 9, turn(20)},
        {"the last ones come later", 6, 9, shift(4)},
        {"one comes earlier", 5, 5, shift(-1)},
        {"a stretch of time grows, not by whole frames", 0, 9,
         [&] {
             // The 22 frames from 3 to 25 times 1.39 make 30.58 frames, so whatever lies behind
             // the stretch is pushed off the whole frames unless the times are rounded.
             MouseEdit drag("Scale Time");
             drag.Start({&Control()});
             drag.Step([&] { Control().ScaleTime(Interval(3 * FRAME, 25 * FRAME), 1.39f); });
             drag.Accept();
             // This has to hold although the factor gives no whole number of frames.
             EXPECT_EQ(Track().GetEndTime() % FRAME, 0);
         }},
    };
    for (const Edit& edit : edits) {
        SCOPED_TRACE(edit.name);
        Select(edit.first, edit.last);
        ExpectStepUndoable(rig, edit.run);
        // The step of undo comes last, as the gait has to be judged on the edited footsteps.
        ExpectSoundGait(*rig.records.record, LegReach::AsFarAsItGoes);
        theHold.Undo();
    }
}

// A full turn added to an angle leaves the pose at that key as it was and shows only in the way
// there from the key before. So the test compares the stored Euler angles and not poses. The
// second edit is made on top of the first, without an undo between them, and has to keep the same
// angles.
TEST_F(WalkingRig, SwingsItsArmsRightRoundAfterEveryEdit) {
    LimbKeyList& arm = rig.records.record->arms[0].keys;
    ASSERT_TRUE(SetPartRotationMode(*rig.records.record, part::RightArm, 1, 0));
    const std::size_t turned = arm.records.size() / 2;
    // From the middle key on, the angles are greater by a full turn. Between the keys turned - 1
    // and turned the arm therefore swings right round, and behind them it moves as it did.
    for (std::size_t k = turned; k < arm.records.size(); ++k) arm.records.Edit(k).upperEuler[2] += kTwoPi;
    const float before = arm.records[turned - 1].upperEuler[2], after = arm.records[turned].upperEuler[2];
    const Edit edits[] = {
        {"the gait changes", 3, 3, [&] { HostUser::DragKeys(&Control(), {-3 * FRAME}); }},
        {"new footsteps", 0, 0,
         [&] {
             // Sides are 0 and 1, so 1 minus the side of the last footstep, number 9, starts the
             // new row with the other foot.
             SetFSAddSide(1 - Track().sides[9]);
             rig.AddMultipleFootprints(*GetMultFprintParams(Walking));
             rig.NewFootprintKeys();
         }},
    };
    for (const Edit& edit : edits) {
        SCOPED_TRACE(edit.name);
        Select(edit.first, edit.last);
        edit.run();
        EXPECT_NEAR(arm.records[turned - 1].upperEuler[2], before, 0.01f);
        EXPECT_NEAR(arm.records[turned].upperEuler[2], after, 0.01f);
        // The last key may have another pose by now, so it gets a tolerance of 1 radian. That is
        // still far below the 6.28 by which it would be off had the added turn been lost.
        EXPECT_NEAR(arm.records.back().upperEuler[2], after, 1);
    }
}

// At the next key it would turn back, and slide.
TEST_F(WalkingRig, LeavesAFootTurnedThatIsTurnedWhereItStands) {
    // Side 1 is the left one, so this is the second footstep of the foot that is fetched next.
    const StepEntry step = Track().sideLists[1][1];
    INode* const foot = rig.GetNode(part::LeftLeg, 2);
    const int time = step.start + 8 * FRAME, later = time + 3 * FRAME;
    const Matrix3 before = foot->WorldMatrix(time);
    // Multiplied from the right, the rotation goes round the origin of the world and takes the
    // position of the foot along. The next line puts that back, so that the foot turns by 0.4
    // radians on the spot.
    Matrix3 turned = before * RotateZMatrix(0.4f);
    turned.SetTranslation(before.Translation());
    const AnimateScope animate(true);
    foot->SetWorldMatrix(time, turned);
    const Matrix3 after = foot->WorldMatrix(later);
    // The place is compared with the one before the turn, the direction with the one after it.
    // Three frames later the foot must neither have slid nor have begun to turn back.
    EXPECT_LT(Length(after.Translation() - before.Translation()), 1);
    // For small angles the length of this difference is about the angle in radians, so 0.05 allows
    // about 3 degrees of the 23 by which the foot was turned.
    EXPECT_LT(Length(after.Row(1) - turned.Row(1)), 0.05f);
}

// Until it leaves its footstep, as any other does. With one toe it came down meanwhile.
TEST_F(WalkingRig, KeepsItsFirstFootLiftedHoweverManyToesThatHas) {
    constexpr float HIGHER = 20;
    for (const int toes : {1, 2}) {
        KavMaster& walker = MakeWalkingRig(4, {.toes = toes, .toeLinks = 1});
        // Which foot comes first depends on the row, so it is read from the first footstep: 0 is
        // the right foot, 1 the left one.
        const int side = walker.records.record->footsteps.sides[0];
        INode* const foot = walker.GetNode(side ? part::LeftLeg : part::RightLeg, 2);
        const auto heightAt = [&](int frame) { return foot->WorldMatrix(frame * FRAME).Translation().z; };
        // It is measured before the foot is lifted. The lift is made at frame 0, and ten frames
        // later the foot must still be higher by the same 20.
        const float height = heightAt(10);
        walker.SetKavelPosition(foot->WorldMatrix(0).Translation() + Point3(0, 0, HIGHER), 0, foot, 1);
        EXPECT_NEAR(heightAt(10), height + HIGHER, 1) << toes << " toes";
    }
}

// The footsteps are moved aside one after the other, so for a while the one just moved lies 150
// away from the line of the next. The keys of the body's path have to come through all these
// states with their times, tension and balance.
TEST_F(WalkingRig, GoesThroughItsKeysAsTheseWereSetToWhenItsFootstepsAreMovedFar) {
    constexpr float TENSION = 40, BALANCE = 0.5f;
    HorizontalKeyList& path = rig.records.record->horizontalKeys;
    std::vector<int> times;
    // The times are noted along with the change, since the keys are looked up by them afterwards.
    for (Key& key : path.track->keys.EditAll()) {
        key.tcb.tension = TENSION;
        times.push_back(key.time);
    }
    // The records run parallel to the keys of the track: the same index gives the time and tension
    // in one list and the balance in the other.
    for (HorizontalKeyRecord& key : path.records.EditAll()) key.balanceFactor = BALANCE;
    for (int i = 5; i < Track().count; ++i) {
        Select(i, i);
        Drag(Interface::TOOL_MOVE, {0, 150, 0});
    }
    for (const int time : times) {
        // Without a key at just this time the next call would return an earlier one, and the
        // comparisons below would be about the wrong key.
        ASSERT_TRUE(path.track->HasKeyAtTime(time)) << time / FRAME;
        const int key = path.track->FindKeyAtOrBeforeTime(time);
        EXPECT_EQ(path.track->keys[key].tcb.tension, TENSION) << time / FRAME;
        EXPECT_EQ(path.records[key].balanceFactor, BALANCE) << time / FRAME;
    }
}

// The body comes down a little where a hip is lower, and not further with each key.
TEST_F(WalkingRig, KeepsItsHeightWhenSwayingHipsAreKeyedAgain) {
    const AnimateScope animate(true);
    INode* const hips = rig.GetNode(part::Pelvis, 0);
    // Twelve keys, at frames 0 to 110, tilt the hips by 0.14 radians, about 8 degrees, to one side
    // and the other in turn. The rotation stands on the left of the matrix, so it goes round the
    // hips' own axis and leaves their place alone.
    for (int i = 0; i < 12; ++i)
        hips->SetWorldMatrix(i * 10 * FRAME,
                             RotateXMatrix(i % 2 ? 0.14f : -0.14f) * hips->WorldMatrix(i * 10 * FRAME));
    const SeenMotion before(rig, 0, 110);
    // The same keys are set again at the same times, with nothing moved in between. If each took a
    // little off the height, twelve of them would add up to more than the tolerance below.
    for (int i = 0; i < 12; ++i) rig.SetKey(i * 10 * FRAME, hips, 0, 0, 0);
    ExpectScaled(SeenMotion(rig, 0, 110), before, 1, 0.3f);
}

// While only one foot is turned, the body faces aside.
TEST_F(WalkingRig, LandsOnFootstepsThatAreTurnedRoundOneAfterTheOther) {
    // The jumps are added behind the walk, so the last two footsteps of the track are theirs.
    rig.SetFSGaitMode(Jumping);
    rig.AddMultipleFootprints(*GetMultFprintParams(Jumping));
    rig.NewFootprintKeys();
    // After the first round one of the two points backwards and the other still forwards. The gait
    // is checked only when both have been turned by 180 degrees.
    for (const int footstep : {Track().count - 2, Track().count - 1}) {
        Select(footstep, footstep);
        Drag(Interface::TOOL_ROTATE, {0, 0, 180});
    }
    ExpectSoundGait(*rig.records.record);
}

// Keys follow a row of footstep edits from the motion that it began with. What was edited in between stays.
TEST_F(WalkingRig, KeepsWhatIsEditedBetweenFootstepEdits) {
    // The script counts keys from 1, so key 5 is footstep 4. Each call puts it one frame later,
    // which makes the calls a row of footstep edits.
    const auto retime = [] {
        run_script(
            "s = kavel.getKey (kavel.getNode (findNode \"Kavel01\") #footprints).controller 5; "
            "s.time = s.time + 1f");
    };
    // This one begins the row, so that the changes below fall between two of its edits and not
    // before the first.
    retime();
    // The key is fetched anew for each use, so no reference to it has to outlast a change of the
    // footsteps.
    const auto keyOf = [this](int leg) -> Key& {
        return rig.records.record->legs[leg].keys.track->keys.Edit(3);
    };
    // Three kinds of change are tried in turn: a value of the key, its selection and the mark of
    // who posed it. Each has to be there after the next footstep edit.
    keyOf(0).tcb.tension = 10;
    retime();
    EXPECT_EQ(keyOf(0).tcb.tension, 10);
    keyOf(0).selected = true;
    retime();
    EXPECT_TRUE(keyOf(0).selected);
    keyOf(1).posedBy = PosedBy::Animator;
    retime();
    EXPECT_EQ(keyOf(1).posedBy, PosedBy::Animator);
}

TEST_F(WalkingRig, LeavesFootstepsWhereTheyAreThatItsLegsDontReach) {
    Select(5, 5);
    Drag(Interface::TOOL_MOVE, {150, 0, 0});
    // This is a copy, taken after the move, so it holds the far footstep where the user put it.
    const std::vector<Point> before = Track().positions;
    EnterFigureMode(rig);
    // The links of the leg are changed within figure mode. Leaving that mode is where the
    // footsteps could be fitted to the legs, and none of them may go farther than 1, not even the
    // one put 150 ahead.
    rig.SetNumLinks(part::RightLeg, 4);
    ExitFigureMode(rig, false);
    for (int i = 0; i < Track().count; ++i) EXPECT_LT(Distance(Track().positions[i], before[i]), 1) << i;
}

// Nothing is left to be fitted for the next edit, be it of a footstep or of a leg's key far away.
TEST_F(WalkingRig, StaysAsItIsWhenItIsFittedAgain) {
    auto* leg = GetNodeControl(rig, part::LeftLeg, 2);
    // The moves add up, as none is undone: footstep 3 is 25, then 12, then 60 ahead of its first
    // place, and aside by 0, 5 and 0.
    for (const Point3& way : {Point3(25, 0, 0), Point3(-13, 5, 0), Point3(48, -5, 0)}) {
        SCOPED_TRACE(way.x);
        Select(3, 3);
        Drag(Interface::TOOL_MOVE, way);
        const SeenMotion before(rig, 0, 90);
        // So small a move can't be seen, but it is a footstep edit like any other and has the
        // motion fitted once more. What was left to be fitted would show as a difference.
        Drag(Interface::TOOL_MOVE, {0.001f, 0, 0});
        ExpectScaled(SeenMotion(rig, 0, 90), before, 1, 0.3f);
        Track().ClearSelection();
        HostUser::ClickTrack(leg, leg->GetKeyTime(leg->NumKeys() - 3), SELECT_ON | SELECT_CLEAR_FIRST);
        // One frame later and one frame back leaves the key at its old time, so the motion has to
        // be the old one too.
        for (int frames : {1, -1}) HostUser::DragKeys(leg, {frames * FRAME});
        EXPECT_TRUE(User::log.empty());  // nothing was refused
        ExpectScaled(SeenMotion(rig, 0, 90), before, 1, 0.3f);
    }
}

// Long strides take the body down, evenly and only for as long as they are long.
TEST_F(WalkingRig, SinksIntoLungesAndStandsUpAgain) {
    const SkeletonRecord& record = *rig.records.record;
    // The height of the body on a straight leg is the measure for all the limits below, which
    // makes them fractions that don't depend on the size of the figure.
    const float standing = record.legs[0].totalLength + record.legs[0].hand.size[AnkleHeight];
    // Returns the lowest height of the body as a fraction of standing, and on the way checks how
    // fast it sinks. With 0.07 it may come down by less than 7 percent of its standing height from
    // one frame to the next. Rising is not limited.
    const auto lowest = [&](float fastest) {
        // As both begin at the standing height, a body that is too low at frame 0 already counts
        // as a fall, and the result can't be greater than 1.
        float low = standing, former = standing;
        for (int time = 0; time <= Track().GetEndTime(); time += FRAME) {
            EvaluatePosture(*rig.records.record, time);
            // In the records height is y, whereas the world matrices of the nodes have it in z.
            const float height = record.comMatrix.origin.y;
            EXPECT_LT(former - height, fastest * standing) << "at frame " << time / FRAME;
            low = std::min(low, height);
            former = height;
        }
        return low / standing;
    };
    Select(5, 5);
    Drag(Interface::TOOL_MOVE, {70, 0, 0});
    ExpectSoundGait(*rig.records.record);
    theHold.Undo();
    Drag(Interface::TOOL_MOVE, {60, 0, 0});
    EXPECT_LT(lowest(0.07f), 0.75f);
    HostUser::DragKeys(&Control(), {-4 * FRAME});  // it leaves the ground before the next one comes down
    Drag(Interface::TOOL_MOVE, {-60, 0, 0});
    EXPECT_GT(lowest(0.03f), 0.85f);
    // Three edits are in place by now: 60 ahead, 4 frames earlier and 60 back. The move by 70 has
    // been undone already.
    for (int edits = 0; edits < 3; ++edits) theHold.Undo();

    const int before = Track().count - 1;
    // A copy, so that the long strides don't stay in the shared settings for walking.
    MultFprintParams row = *GetMultFprintParams(Walking);
    // The right side is worked out first, from the stride that was set before, and both lengths
    // get the same result.
    row.paramStrideLength1 = row.paramStrideLength2 = 1.9f * row.paramStrideLength1;
    SetFSAddSide(1 - Track().sides[before]);
    rig.AddMultipleFootprints(row);
    rig.NewFootprintKeys();
    EXPECT_LT(lowest(0.07f), 0.75f);
    // The selection begins with the last of the old footsteps, so that the stride from there into
    // the new row shrinks too. Half of 1.9 leaves 0.95 of an ordinary stride, and the body has to
    // be up again.
    Select(before, Track().count - 1);
    rig.ScaleFootprints(0.5f);
    EXPECT_GT(lowest(0.03f), 0.85f);
}

// Whose last footstep lies farther ahead than legs reach swings a foot there over the ground, not through it.
TEST_F(WalkingRig, KeepsToesAboveTheGroundOnTheWayToAFarFootstep) {
    constexpr float kDeepest = -2;
    for (const float way : {90.0f, 120.0f, 160.0f}) {
        Select(Track().count - 1, Track().count - 1);
        Drag(Interface::TOOL_MOVE, {way, 0, 0});
        for (int time = 0; time <= Track().GetEndTime(); time += FRAME)
            for (const int toes : {part::LeftToes, part::RightToes})
                EXPECT_GT(rig.GetNode(toes, 0)->WorldMatrix(time).Translation().z, kDeepest)
                    << way << " ahead, at frame " << time / FRAME;
        // Without this the ways would add up, and the second would be 210 and not 120.
        theHold.Undo();
    }
}

TEST_F(WalkingRig, StandsStillWhereItEndsOnBothFeet) {
    SkeletonRecord& record = *rig.records.record;
    const int last = Track().count - 1, before = last - 1, touchDown = Track().EntryOf(last).start;
    // With the start of the footstep taken out of the selection the drag moves only its end, so it
    // lasts longer and begins when it did.
    const auto prolong = [&](int step, int time) {
        Select(step, step);
        Track().startSelected.Clear(step);
        HostUser::DragKeys(&Control(), {time});
    };
    prolong(last, 100 * FRAME);
    // The last footstep has to be prolonged first, because its new end is the goal here. The one
    // before it gets the difference, and both feet stay down until the same time.
    prolong(before, Track().EntryOf(last).End() - Track().EntryOf(before).End());
    const LimbRecord& leg = record.legs[Track().sides[before]];
    const auto heelHeight = [&](int time) {
        EvaluatePosture(record, time);
        return leg.hand.worldMatrix.origin.y / leg.totalLength;
    };
    // The foot that comes down last gets ten frames to settle. From then on the heel of the other
    // may rise or sink by no more than 2 percent of the leg's length.
    const int settled = touchDown + 10 * FRAME, end = Track().GetEndTime();
    for (int time = settled; time < end; time += 5 * FRAME)
        EXPECT_NEAR(heelHeight(time), heelHeight(settled), 0.02f) << "at frame " << time / FRAME;
}

TEST_F(WalkingRig, FollowsBentAndScaledPaths) {
    const float turn = 0.15f;
    const Edit edits[] = {
        {"the path turns", 3, 8, [&] { rig.BendFootprints(turn); }},
        {"strides grow", 2, 9, [&] { rig.ScaleFootprints(1.2f); }},
        {"strides shrink", 2, 9, [&] { rig.ScaleFootprints(0.5f); }},
    };
    for (const Edit& edit : edits) {
        SCOPED_TRACE(edit.name);
        Select(edit.first, edit.last);
        // Bending and scaling are called on the rig itself and not through the user's mouse, so
        // the table needs no lambdas for dragging.
        ExpectUndoable(rig, edit.run);
        ExpectSoundGait(*rig.records.record, LegReach::AsFarAsItGoes);
        theHold.Undo();
    }
    Select(3, 5);
    rig.BendFootprints(0.5f);
    // Each of the three selected footsteps adds its 0.5, and those behind them keep the sum: 3 *
    // 0.5 = 1.5 between footstep 2, ahead of the bend, and footstep 9, behind it.
    EXPECT_NEAR(Track().headings[9] - Track().headings[2], 1.5f, 1e-4f);
}

TEST_F(WalkingRig, GetsMotionForNewFootstepsBetweenOthers) {
    // Two strides in the time and place that the last ones leave.
    const float stride = Track().positions[5].x - Track().positions[4].x;
    // The last four go 30 frames later and two strides ahead. That opens room for two footsteps
    // between 5 and 6.
    Select(6, 9);
    HostUser::DragKeys(&Control(), {30 * FRAME});
    Drag(Interface::TOOL_MOVE, {2 * stride, 0, 0});
    // Inserting in time starts from the current time, here shortly before footstep 5 ends, so that
    // the new ones overlap with it as in a walk.
    core->SetTime(Track().EntryOf(5).End() - 3 * FRAME);
    // This is a reference to the settings themselves. So the count of 2 also holds for the second
    // row further down, and inserting in time has to be switched off again before that.
    MultFprintParams& row = *GetMultFprintParams(Walking);
    row.numFootsteps = 2;
    row.multiInsertInTime = 1;
    SetFSAddSide(1 - Track().sides[5]);
    EXPECT_TRUE(ValidateMultipleFootprints(rig, row));
    rig.AddMultipleFootprints(row);
    EXPECT_EQ(Track().count, 12);
    // Number 6 is the first of the new ones. It is in the track but has no keys yet. Key 10 of the
    // script below is number 9, which was 7 before two were put in.
    EXPECT_FALSE(Track().activeSteps.Test(6));
    // A later one is put off while they wait for their keys.
    run_script(
        "step = kavel.getKey (kavel.getNode (findNode \"Kavel01\").controller #footprints).controller 10\n"
        "step.time = step.time + 2f");
    row.multiInsertInTime = 0;  // others come behind the last one
    rig.AddMultipleFootprints(row);
    ExpectUndoable(rig, [&] { rig.NewFootprintKeys(); });
    ExpectSoundGait(*rig.records.record, LegReach::AsFarAsItGoes);
    for (int i = 0; i < Track().count; ++i) {
        INode* const foot = rig.GetNode(Track().sides[i] ? part::LeftLeg : part::RightLeg, 2);
        // Nine frames after it begins, the foot has to stand on its own footstep, whether that is
        // old, inserted or appended.
        const Point3 standing = foot->WorldMatrix(Track().EntryOf(i).start + 9 * FRAME).Translation();
        EXPECT_NEAR(standing.x, ToHostPoint(Track().positions[i]).x, 2) << "footstep " << i;
    }

    // Once all have theirs, what was posed on them stays.
    ClearPartAnimation(*rig.records.record, part::RightArm, 0);
    // The arm's animation was cleared just before. Were keys made afresh for footsteps that
    // already have them, the arm would get some back and the images would differ.
    const RigImage posed(rig);
    rig.NewFootprintKeys();
    ExpectSame(posed, RigImage(rig));
}

// Puts one more footstep behind LAST for the same foot, which therefore has to leave the ground
// and come down again on its own. The tests first make room for it by moving the later footsteps
// back in time, then call the helper with the number of frames that the foot is off the ground.
class LeapingRig : public WalkingRig {
  protected:
    static constexpr int LAST = 4;  // before the leap

    void ExpectSoundOnNewFootstep(int framesLater) {
        core->SetTime(Track().EntryOf(LAST).End() + framesLater * FRAME);
        GetFootstepCreationSettings().createAtCurrentTime = true;
        SetFSAddSide(Track().sides[LAST]);
        // The new footstep takes over the direction of LAST and lies 30 ahead of it.
        Matrix3 place = Track().matrices[LAST];
        place.SetTranslation(place.Translation() + Point3(30, 0, 0));
        // The keys are made only afterwards, so a footstep that was refused ends the helper here.
        ASSERT_TRUE(rig.AddFootprint(place.Translation(), 0, place, 0));
        rig.NewFootprintKeys();
        ExpectSoundGait(*rig.records.record, LegReach::AsFarAsItGoes);
    }
};

// No key lies between the two that the foot stands on.
TEST_F(LeapingRig, StepsOntoANewFootstepWithinAFrame) {
    Select(LAST + 1, 9);
    // The later footsteps are put off by 40 frames, and the new one begins a single frame after
    // LAST ends.
    HostUser::DragKeys(&Control(), {40 * FRAME});
    ExpectSoundOnNewFootstep(1);
}

TEST_F(LeapingRig, StandsOnANewFootstepWhereItFlewHighest) {
    Select(LAST + 1, LAST + 1);
    DeleteFootsteps(rig, SelectedFootsteps);
    // One footstep is gone, so the later ones are now numbers 5 to 8. The new one comes ten frames
    // after LAST, amid the longer flight.
    Select(LAST + 1, 8);
    HostUser::DragKeys(&Control(), {30 * FRAME});
    ExpectSoundOnNewFootstep(10);
}

// Recorded jumps have keys in the air. A foot that lands between two of them parts the flight.
TEST_F(WalkingRig, RisesNoHigherThanItHasTimeTo) {
    SkeletonRecord& record = *rig.records.record;
    // The walk of the fixture goes first, as the jumps are to be the whole motion. Turning them
    // into free form and back then leaves footsteps with keys like those of a recording.
    ClearAllKeyLists(record);
    SetFootsteps(record, Jumping, 6);
    GenerateFootstepAnimation(record);
    run_script("rig = (findNode \"Kavel01\").controller");
    run_script("kavel.convertToFreeForm rig; kavel.convertToFootSteps rig; rig.footstepMode = true");
    Select(5, 7);
    HostUser::DragKeys(&Control(), {30 * FRAME});
    ExpectSoundGait(record, LegReach::AsFarAsItGoes);
}

}  // namespace
}  // namespace kavel
