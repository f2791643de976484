// Footsteps are deleted, added and put back, and gaps are closed: the rig walks on as over new ones.
#include <array>
#include <cmath>
#include <functional>

#include "kavel/engine/editing/footstep_update.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/footsteps/footstep_commands.h"
#include "platform/host/edit/animate.h"
#include "platform/host/script/parser.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/seen_motion.h"
#include "tests/kavel/footsteps/walking_rig.h"

namespace kavel {
namespace {

// Adds the footsteps first to last again from a copy of the track made before they were deleted.
// It goes upward because the duration check reads the new footstep at index i, so those before it
// must be in place already. aside shifts each place by the same amount. Keys are made once, after
// the last footstep is there.
void PutBack(KavMaster& rig, const FootprintTrack& footsteps, int first, int last, const Point3& aside = {}) {
    for (int i = first; i <= last; ++i) {
        GetCOREInterface()->SetTime(footsteps.EntryOf(i).start);
        SetFSAddSide(footsteps.sides[i]);
        Matrix3 place = footsteps.matrices[i];
        place.SetTranslation(place.Translation() + aside);
        // A failed ASSERT returns from this helper alone, before any keys are made, and the
        // calling test runs on.
        ASSERT_TRUE(rig.AddFootprint(place.Translation(), 0, place, 0));
        ASSERT_EQ(rig.records.record->footsteps.EntryOf(i).duration, footsteps.EntryOf(i).duration);
    }
    rig.NewFootprintKeys();
}

// In a fall, say, after which only one footstep follows.
TEST_F(WalkingRig, GoesOnInFreeFormBehindAFootstepThatIsAddedThere) {
    SkeletonRecord& record = *rig.records.record;
    // This index is fixed while there are as many footsteps as at the start. Once one is added
    // before the last, it names the new footstep, so the code further down asks for Track().count
    // - 1 again.
    const int last = Track().count - 1;
    Select(last, last);
    HostUser::DragKeys(&Control(), {70 * FRAME});
    // landing is read after the drag, so it is the later start. The drag widens the gap by 70
    // frames, and 35 frames before landing is a time well inside it.
    const int landing = Track().EntryOf(last).start, time = landing - 35 * FRAME;
    // Free form mode is on just for the click that selects the period around time, and is off
    // again before the pose is changed.
    Control().SetFreeFormMode(1);
    HostUser::ClickTrack(&Control(), time, SELECT_ON);
    Control().SetFreeFormMode(0);
    // This checks the starting point: two frames after landing the body is still above 0.95 of the
    // leg's length, so it has not sunk into a crouch.
    EvaluatePosture(record, landing + 2 * FRAME);
    EXPECT_GT(record.comMatrix.origin.y, 0.95f * record.legs[0].totalLength)
        << "it no longer lands from a jump";
    EvaluatePosture(record, time);
    // The body is lowered by 50 in the middle of the gap and keyed there. This is the pose that
    // has to survive the added footstep.
    OffsetComPosition(record, 0, -50, 0, time);
    SetPartKeyAtTime(record, part::Vertical, time, SetKeyAndUpdate, LinkTrackBit(0));
    // Gives the body's height at time, and where the foot of the last footstep stands five frames
    // after landing. The foot is looked up on each call, so it is still the right one after a
    // footstep has been inserted.
    const auto seen = [&] {
        INode* foot = rig.GetNode(Track().sides[Track().count - 1] ? part::LeftLeg : part::RightLeg, 2);
        const Point3 body = rig.GetNode(part::Horizontal, 0)->WorldMatrix(time).Translation();
        const Point3 stand = foot->WorldMatrix(landing + 5 * FRAME).Translation();
        return std::array{body.z, stand.x, stand.z};
    };
    const auto before = seen();

    const int liftOff = Track().EntryOf(last - 1).End();
    // A planted key ten frames after lift-off holds the foot in the air phase. It must neither
    // lengthen the footstep before it nor move the body by more than 1.
    rig.SetPlantedKey(liftOff + 10 * FRAME,
                      rig.GetNode(Track().sides[last - 1] ? part::LeftLeg : part::RightLeg, 2));
    EXPECT_EQ(Track().EntryOf(last - 1).End(), liftOff) << "it stands on, but on no footstep";
    EXPECT_NEAR(seen()[0], before[0], 1);

    // So late that the foot has no key left on its way to the last one.
    core->SetTime(landing - 22 * FRAME);
    // The new footstep has to start at the time just set, 22 frames before landing. That is 13
    // frames after time (35 - 22), so time stays ahead of it in the gap, as the check for the free
    // form period confirms.
    GetFootstepCreationSettings().createAtCurrentTime = true;
    Matrix3 place = Track().matrices[last - 1];
    // The place is that of the footstep before, raised by 40, and the side is the opposite one.
    // The foot thus has to climb within the time that is left.
    place.SetTranslation(place.Translation() + Point3(0, 0, 40));
    SetFSAddSide(1 - Track().sides[last - 1]);
    ASSERT_TRUE(rig.AddFootprint(place.Translation(), 0, place, 0));
    ExpectUndoable(rig, [&] { rig.NewFootprintKeys(); });
    EXPECT_TRUE(Track().IsInFreeFormPeriod(time));
    const auto after = seen();
    for (size_t i = 0; i < before.size(); ++i) EXPECT_NEAR(after[i], before[i], 2) << i;
}

// The leg swings to it and on as it did, and not by the way that it took over the gap, and so does the other.
TEST_F(WalkingRig, WalksAsBeforeOnADeletedFootstepThatIsPutBack) {
    constexpr int STEP = 5;
    const int side = Track().sides[STEP], time = Track().EntryOf(STEP).start;
    const Matrix3 place = Track().matrices[STEP];
    // Collects two places for each frame, right foot first, so entry i belongs to frame i / 2:
    // entries 14 and 15 are both frame 7. The failure messages below print that number.
    const auto path = [&] {
        std::vector<Point3> places;
        for (int t = 0; t <= Track().GetEndTime(); t += FRAME)
            for (int leg : {part::RightLeg, part::LeftLeg})
                places.push_back(rig.GetNode(leg, 2)->WorldMatrix(t).Translation());
        return places;
    };
    const std::vector<Point3> before = path();
    Select(STEP, STEP);
    DeleteFootsteps(rig, SelectedFootsteps);
    // Start time, side and matrix were all saved before the deletion, since index STEP names a
    // different footstep while this one is gone.
    core->SetTime(time);
    SetFSAddSide(side);
    rig.AddFootprint(place.Translation(), 0, place, 0);
    rig.NewFootprintKeys();
    ASSERT_EQ(Track().count, 10);
    const std::vector<Point3> after = path();
    for (size_t i = 0; i < before.size(); ++i) EXPECT_LT(Length(after[i] - before[i]), 1) << i / 2;

    // Nor do others behind the last one change how the feet got there.
    const size_t lastSteps = 2 * size_t(Track().EntryOf(8).start / FRAME);
    SetFSAddSide(1 - Track().sides[9]);
    rig.AddMultipleFootprints(*GetMultFprintParams(Walking));
    rig.NewFootprintKeys();
    const std::vector<Point3> goingOn = path();
    for (size_t i = 0; i < lastSteps; ++i) EXPECT_LT(Length(goingOn[i] - after[i]), 1) << i / 2;
}

// While they are gone she flies high over the gap, and the foot with her: far from where it lands again.
TEST_F(WalkingRig, KicksAgainBetweenDeletedFootstepsThatArePutBack) {
    constexpr int FIRST = 4, LAST = 5;
    const FootprintTrack footsteps = Track();
    INode* foot = rig.GetNode(footsteps.sides[FIRST] ? part::LeftLeg : part::RightLeg, 2);
    // Footsteps FIRST and FIRST + 2 belong to the same foot, so halfway between the end of one and
    // the start of the other that foot is in the air. The kick is keyed there, 50 higher and 10
    // along x.
    const int swing = (footsteps.EntryOf(FIRST).End() + footsteps.EntryOf(FIRST + 2).start) / 2;
    const Point3 kick = rig.GetKavelPosition(swing, foot) + Point3(10, 0, 50);
    rig.SetKavelPosition(kick, swing, foot, true);
    Select(FIRST, LAST);
    DeleteFootsteps(rig, SelectedFootsteps);
    PutBack(rig, footsteps, FIRST, LAST);
    EXPECT_LT(Length(rig.GetKavelPosition(swing, foot) - kick), 2);
}

// The last one comes to where and when the first of them was. First in time only, it is out of reach.
TEST_F(WalkingRig, EndsTheSameHoweverItsLastFootstepComesToThoseThatWereCutOut) {
    constexpr int CUT = 2, LAST = 4;
    SkeletonRecord& record = *rig.records.record;
    ClearAllKeyLists(record);
    SetFootsteps(record, Running, LAST - 1);
    GenerateFootstepAnimation(record);
    // Both differences run from the last footstep to the first one cut, so earlier is negative.
    // They are taken before the deletion, while both footsteps still exist, and the distance is
    // converted to host coordinates because Drag works in those.
    const int earlier = Track().EntryOf(CUT).start - Track().EntryOf(LAST).start;
    const Point3 back = ToHostPoint(Track().positions[CUT]) - ToHostPoint(Track().positions[LAST]);
    Select(CUT, LAST - 1);
    DeleteFootsteps(rig, SelectedFootsteps);
    const auto retime = [&] { HostUser::DragKeys(&Control(), {earlier}); };
    const auto move = [&] { Drag(Interface::TOOL_MOVE, back); };
    const auto feetAtEnd = [&] {
        return std::array{rig.GetNode(part::LeftLeg, 2)->WorldMatrix(record.motionEndFrame).Translation(),
                          rig.GetNode(part::RightLeg, 2)->WorldMatrix(record.motionEndFrame).Translation()};
    };
    // With footsteps 2 and 3 gone, the former number 4 has moved up to index 2, which is why CUT
    // selects it here.
    Select(CUT, CUT);
    move();
    retime();
    const auto placeFirst = feetAtEnd();
    // One Undo for each of the two edits, retiming and moving, brings back the state after the
    // deletion. The same edits then run in the other order from an equal start.
    theHold.Undo();
    theHold.Undo();
    retime();
    move();
    for (int i = 0; i < 2; ++i) EXPECT_LT(Length(feetAtEnd()[i] - placeFirst[i]), 2) << "foot " << i;
}

// As she comes down on the first one, and over it. She goes along with footsteps that come to lie elsewhere.
TEST_F(WalkingRig, DucksAndLeansAgainOverDeletedFootstepsThatArePutBack) {
    constexpr int FIRST = 5;
    const FootprintTrack footsteps = Track();
    const int landing = footsteps.EntryOf(FIRST).start;
    const std::array times{landing, landing + 8 * FRAME};
    INode* const body = rig.GetNode(part::Horizontal, 0);
    const auto places = [&] {
        return std::array{body->WorldMatrix(times[0]).Translation(),
                          body->WorldMatrix(times[1]).Translation()};
    };
    // At both times the body is keyed 15 lower and 10 to the side. The places read afterwards are
    // the reference for all three cases below.
    for (const int time : times)
        rig.SetKavelPosition(body->WorldMatrix(time).Translation() + Point3(0, 10, -15), time, body, 1);
    const auto posed = places();
    // Nothing is undone between the cases: each starts from the footsteps that the one before put
    // back. The shifted case comes last because it leaves them in other places.
    for (const auto& [last, aside] :
         {std::pair{FIRST, Point3()}, {FIRST + 2, Point3()}, {FIRST + 2, Point3(0, 40, 0)}}) {
        Select(FIRST, last);
        DeleteFootsteps(rig, SelectedFootsteps);
        PutBack(rig, footsteps, FIRST, last, aside);
        const auto now = places();
        for (size_t i = 0; i < now.size(); ++i) {
            EXPECT_NEAR(now[i].z, posed[i].z, 1) << last << " " << i;
            // Without a shift the body must be within 1 of its pose. With a shift of 40 the middle
            // is 0.7 * 40 = 28 and the tolerance 1 + 0.3 * 40 = 13, so it has to go along by 15 to
            // 41.
            EXPECT_NEAR(now[i].y, posed[i].y + 0.7f * aside.y, 1 + 0.3f * aside.y) << last << " " << i;
        }
    }
}

// While some footsteps have no motion yet, the others can be moved too: the rig catches up with all of them
// at once.
TEST_F(WalkingRig, CatchesUpWithMovedFootsteps) {
    SetFSAddSide(1 - Track().sides[9]);
    rig.AddMultipleFootprints(*GetMultFprintParams(Walking));
    // Footstep 4 already has motion while the four just added have none. It is moved before
    // NewFootprintKeys runs, so that one call meets both kinds of change.
    Select(4, 4);
    Drag(Interface::TOOL_MOVE, {-5, 12, 0});
    rig.NewFootprintKeys();
    EXPECT_EQ(Track().count, 14);
    ExpectSoundGait(*rig.records.record, LegReach::AsFarAsItGoes);
}

// What is seen after an edit stays, whatever is edited next.
TEST_F(WalkingRig, IsLeftAsTheNextEditFindsIt) {
    // One edit of a pose: the node is found from part and link, and frame is counted in frames,
    // which the loop turns into time before it calls run.
    struct PoseEdit {
        const char* name;
        Gait gait;
        int part, link, frame;
        std::function<void(KavMaster&, INode*, int time)> run;
    };
    const auto move = [](Point3 by) {
        // The offset is captured by value because the returned function is called long after move
        // has ended and its parameter is gone.
        return [by](KavMaster& rig, INode* node, int time) {
            rig.SetKavelPosition(node->WorldMatrix(time).Translation() + by, time, node, 1);
        };
    };
    const auto plant = [](KavMaster& rig, INode* node, int time) { rig.SetPlantedKey(time, node); };
    const auto release = [](KavMaster& rig, INode* node, int time) { rig.SetFreeKey(time, node); };
    const PoseEdit edits[] = {
        {"the body comes down", Walking, part::Horizontal, 0, 50, move({0, 0, -17})},
        {"the body moves aside", Running, part::Horizontal, 0, 45, move({-15, 0, 0})},
        {"a foot that swings is moved", Running, part::LeftLeg, 2, 20, move({12, 11, 3})},
        {"a foot is put down on its way", Running, part::LeftLeg, 2, 50, plant},
        {"a foot is held when it has just been lifted", Walking, part::LeftLeg, 2, 35, plant},
        {"a foot is let go while it stands", Walking, part::LeftLeg, 2, 60, release},
    };
    for (const PoseEdit& edit : edits) {
        SCOPED_TRACE(edit.name);
        // Each edit gets a rig of its own, so no edit builds on the pose or keys of another.
        KavMaster& person = MakeRig();
        SkeletonRecord& record = *person.records.record;
        SetFootsteps(record, edit.gait, 7);
        GenerateFootstepAnimation(record);
        person.evaluation.evalValid = 0;
        const AnimateScope animate(true);
        edit.run(person, person.GetNode(edit.part, edit.link), edit.frame * FRAME);
        // The motion is recorded after the edit and before the update. What is compared is thus
        // the edited motion with itself after UpdateFootstepMotion, not with the motion from
        // before the edit. Frames 0 to 80 take in all edited frames, 20 to 60.
        const SeenMotion before(person, 0, 80);
        UpdateFootstepMotion(record);
        person.evaluation.evalValid = 0;
        ExpectScaled(SeenMotion(person, 0, 80), before, 1, 0.5f);
    }
}

// Each deletion starts from the same ten footsteps. The body must stay where it was at both ends
// of what is left, the gait must be sound, and a further update must not shift the knees. After
// that come the limits: too few footsteps left, and footsteps that have no motion yet.
TEST_F(WalkingRig, LosesFootstepsThatAreDeleted) {
    const Edit deletions[] = {
        {"the first ones", 0, 3, {}},
        {"the last one", 9, 9, {}},
        {"one on the way", 5, 5, {}},
        {"two on the way, which leaves a leap", 5, 6, {}},
    };
    const auto bodyAt = [&](int t) { return rig.GetNode(part::Horizontal, 0)->WorldMatrix(t).Translation(); };
    for (const Edit& deletion : deletions) {
        SCOPED_TRACE(deletion.name);
        // start and end are taken from footsteps that survive, before the indices change. For 0 to
        // 3 that is the start of footstep 4, for 9 the end of footstep 8, and for a gap on the way
        // the ends of the whole walk.
        const int start = Track().EntryOf(deletion.first == 0 ? deletion.last + 1 : 0).start,
                  end = Track().EntryOf(deletion.last == 9 ? deletion.first - 1 : 9).End();
        const Point3 places[] = {bodyAt(start), bodyAt(end - 1)};
        Select(deletion.first, deletion.last);
        ExpectStepUndoable(rig, [&] { DeleteFootsteps(rig, SelectedFootsteps); });
        // Deleting 0 to 3, for example, leaves 10 - (3 - 0 + 1) = 6. The side for the next
        // footstep to be added must then be opposite to that of the last one left.
        EXPECT_EQ(Track().count, 10 - (deletion.last - deletion.first + 1));
        EXPECT_EQ(GetFSAddSide(), 1 - Track().sides[Track().count - 1]);
        EXPECT_LT(Length(bodyAt(start) - places[0]), 1.5f);  // it comes down as far as the legs reach
        EXPECT_LT(Length(bodyAt(end - 1) - places[1]), 1);
        ExpectSoundGait(*rig.records.record, LegReach::AsFarAsItGoes);

        // An edit that changes nothing changes nothing.
        const SharedList<LimbKeyRecord> leg = rig.records.record->legs[0].keys.records;
        // The range covers every footstep that is left, so the whole walk is worked out again
        // although none of them has changed.
        UpdateFootstepMotion(*rig.records.record, 0, Track().count - 1);
        for (size_t k = 0; k < leg.size(); ++k)
            EXPECT_NEAR(rig.records.record->legs[0].keys.records[k].joint[ElbowOrKnee],
                        leg[k].joint[ElbowOrKnee], 0.05f)
                << k;
        // The next deletion counts on ten footsteps, and so do the fixed indices 0 and 9 above.
        theHold.Undo();
    }
    const auto countKeys = [&] { return rig.records.record->verticalKeys.track->GetNumKeys(); };
    const int keys = countKeys();
    // With 0 all ten are deleted, with 1 the first is left over and has to go too. Either way the
    // track is empty, the rig is in free form, and the vertical track has as many keys as before.
    for (int first : {0, 1}) {  // one alone makes no walk, and the motion goes on without
        Select(first, 9);
        DeleteFootsteps(rig, SelectedFootsteps);
        EXPECT_EQ(Track().count, 0);
        EXPECT_EQ(rig.records.record->freeForm, 1);
        EXPECT_EQ(countKeys(), keys);
        theHold.Undo();
    }

    // New ones go without a trace, but never all of them, nor one that has motion.
    User::log.clear();
    rig.AddMultipleFootprints(*GetMultFprintParams(Walking));
    // No selection is made before this call, so it works on the one that adding left behind. The
    // next call mixes footstep 9, which has motion, with 10, which has none. Both are refused: the
    // count stays 14 and the log has two entries.
    DeleteFootsteps(rig, SelectedFootsteps);
    Select(9, 10);
    DeleteFootsteps(rig, SelectedFootsteps);
    EXPECT_EQ(User::log.size(), 2u);
    EXPECT_EQ(Track().count, 14);
    // Footsteps 12 and 13 are new, and 10 and 11 stay, so this deletion is accepted: 14 - 2 = 12,
    // and the log does not grow.
    Select(12, 13);
    DeleteFootsteps(rig, SelectedFootsteps);
    EXPECT_EQ(Track().count, 12);
    EXPECT_EQ(User::log.size(), 2u);
}

// The last footsteps that are left end in mid-stride, until they last longer.
TEST_F(WalkingRig, StandsUprightWhereItIsMadeToStopSooner) {
    Select(2, 9);
    rig.BendFootprints(0.35f);
    Select(9, 9);
    DeleteFootsteps(rig, SelectedFootsteps);
    // The script counts keys from 1, so its keys 8 and 9 are footsteps 7 and 8 here. The last one
    // lasts 50 frames and the other is stretched to end with it: had they started at 100 and 85,
    // it would last 100 + 50 - 85 = 65.
    run_script(
        "steps = (kavel.getNode (findNode \"Kavel01\").controller #footprints).controller\n"
        "(kavel.getKey steps 9).duration = 50f\n"
        "last = kavel.getKey steps 9; one = kavel.getKey steps 8\n"
        "one.duration = last.time + last.duration - one.time");
    const int end = Track().GetEndTime();
    ASSERT_EQ(Track().EntryOf(7).End(), end);
    ASSERT_EQ(Track().EntryOf(8).End(), end);
    const auto bodyAt = [&](int t) { return rig.GetNode(part::Horizontal, 0)->WorldMatrix(t).Translation(); };
    for (int t = end - 30 * FRAME; t <= end; t += FRAME)
        EXPECT_GT(bodyAt(t).z, 0.83f * bodyAt(0).z) << "frame " << t / FRAME;
    // With both feet down until the same moment, the body should come to rest between them, within
    // 5 in x and in y.
    const Point3 middle = (Track().matrices[7].Translation() + Track().matrices[8].Translation()) / 2;
    EXPECT_NEAR(bodyAt(end).x, middle.x, 5);
    EXPECT_NEAR(bodyAt(end).y, middle.y, 5);
}

// It carries a box that has a motion of its own. New footsteps bring new swings of its arms, but only there.
TEST_F(WalkingRig, CarriesWhatItHoldsWhereFootstepsStay) {
    // The box gets a key every 4 frames up to frame 160. It follows the body in x and y at a fixed
    // offset but stays at height 110. The hand loses its keys from frame 1 on and is planted at 0
    // and 40 with the box as its object. Link 4 in the script is link 3 below.
    run_script(
        "com = (findNode \"Kavel01\").controller; hand = kavel.getNode com #rarm link:4\n"
        "box = newBox [4, 4, 4]; box.name = \"Box\"\n"
        "for i in range 0 40 {\n"
        "  place = 0; within time:(i * 4f) { place = com.rootNode.position }\n"
        "  within animate:true time:(i * 4f) { box.position = [place[1] + 26, place[2] - 15, 110] }\n"
        "}\n"
        "com.rootNode.selected = false; (kavel.getNode com #footprints).selected = false\n"
        "hand.selected = true; com.osObject = box; hand.selected = false\n"
        "kavel.selectKeys hand.controller 1f 300f; kavel.deleteKeys hand.controller #selection\n"
        "within animate:true time:0f { kavel.setTransform hand #pos box.position true; kavel.setPlantedKey "
        "hand }\n"
        "within animate:true time:40f { kavel.setPlantedKey hand }");
    INode *const hand = rig.GetNode(part::RightArm, 3), *const box = core->FindNode("Box");
    // Compares hand and box at each frame up to until. The ASSERT ends only this lambda, so the
    // later edits are still tried after a failure.
    const auto expectHeld = [&](const char* edit, int until) {
        for (int t = 0; t <= until; t += FRAME)
            ASSERT_LT(Length(hand->WorldMatrix(t).Translation() - box->WorldMatrix(t).Translation()), 0.6f)
                << edit << ", at frame " << t / FRAME;
    };
    expectHeld("none", Track().GetEndTime());
    Select(8, 9);
    DeleteFootsteps(rig, SelectedFootsteps);
    expectHeld("the last ones go", Track().GetEndTime());
    theHold.Undo();
    rig.AddMultipleFootprints(*GetMultFprintParams(Walking));
    rig.NewFootprintKeys();
    // The check ends one frame before footstep 8 does. Behind that the added footsteps may give
    // the arm a new swing, which need not keep to the box.
    expectHeld("others follow", Track().EntryOf(8).End() - FRAME);
}

// Its spine is as the last key has it up to the end.
TEST_F(WalkingRig, StepsWhereItDidAllTheWayWhenOneKeyBendsIt) {
    // Just the spine key at frame 0 is left, so the single rotation set there bends the spine
    // through the whole walk.
    run_script(
        "spine = kavel.getNode (findNode \"Kavel01\").controller #spine\n"
        "kavel.selectKeys spine.controller 1f 300f; kavel.deleteKeys spine.controller #selection");
    const int end = Track().GetEndTime();
    INode* const foot = rig.GetNode(part::LeftLeg, 2);
    std::vector<Point3> before;
    // One place is stored per frame starting at 0, which is why t / FRAME finds the matching one
    // later.
    for (int t = 0; t <= end; t += FRAME) before.push_back(foot->WorldMatrix(t).Translation());
    INode* const spine = rig.GetNode(part::Spine, 0);
    const Quat bend = QFromAngAxis(0.5f, Point3(0, 1, 0));
    rig.SetKavelRotation(Quat(spine->WorldMatrix(0)) * bend, 0, spine, true);
    for (int t = 0; t <= end; t += FRAME)
        EXPECT_LT(Length(foot->WorldMatrix(t).Translation() - before[t / FRAME]), 3) << "frame " << t / FRAME;
}

// Cuts the walk to three footsteps, two for one foot and one for the other, then deletes the
// single one. The remaining two belong to the same foot, and the other has nothing to stand on in
// the whole motion.
TEST_F(WalkingRig, KeepsAFootAboveTheGroundThatLostAllItsFootsteps) {
    Select(3, 9);
    DeleteFootsteps(rig, SelectedFootsteps);
    // The side with one entry is the one to empty. Its step is the index in the whole track, which
    // is what Select takes.
    const int side = Track().sideLists[0].size() == 1 ? 0 : 1, only = Track().sideLists[side][0].step;
    Select(only, only);
    DeleteFootsteps(rig, SelectedFootsteps);
    ASSERT_TRUE(Track().sideLists[side].empty());
    ExpectSoundGait(*rig.records.record, LegReach::AsFarAsItGoes);
}

// It stood beside the other one, before stairs.
TEST_F(WalkingRig, LiftsAFootOverTheGroundThatLostItsFirstFootstep) {
    constexpr float kVisible = 1;  // in units, of a rig that is 180 high
    SkeletonRecord& record = *rig.records.record;
    for (const int gait : {Walking, Running}) {
        // Each gait begins with an empty track, so the second does not walk on from what the first
        // has left.
        DeleteFootsteps(rig, AllFootsteps);
        rig.SetFSGaitMode(gait);
        MultFprintParams& row = *GetMultFprintParams(gait);
        row.numFootsteps = 8;
        // Each stride rises by 12, which makes the row of footsteps a flight of stairs.
        row.actualStrideHeight1 = row.actualStrideHeight2 = 12;
        rig.AddMultipleFootprints(row);
        rig.NewFootprintKeys();
        // Side and height are kept before the deletion, because index 1 afterwards names the next
        // footstep, which is higher up.
        const int side = Track().sides[1];
        const float ground = Track().positions[1].y;
        Select(1, 1);
        DeleteFootsteps(rig, SelectedFootsteps);
        // Only the frames before this foot's first remaining footstep are looked at. None of its
        // six pivots may sink more than kVisible below the ground where the deleted footstep was.
        for (int t = 0; t < Track().sideLists[side].front().start; t += FRAME) {
            EvaluatePosture(record, t);
            RunForwardKinematics(record, true);
            for (int corner = 1; corner <= 6; ++corner)
                EXPECT_GT(GetFootPivotPosition(record.legs[side], corner, 0, 0, false).y, ground - kVisible)
                    << "gait " << gait << " at frame " << t / FRAME;
        }
    }
}

// Puts the walk on a slope rising along x, then deletes the first two footsteps. The others must
// keep their places, and no foot may dip into the slope before or after.
TEST_F(WalkingRig, StaysOnASlopeWhenFootstepsGo) {
    constexpr float SLOPE = 0.2f, HUNDREDTH = 1.8f;  // of the height
    FootprintTrack& track = Track();
    for (int i = 0; i < track.count; ++i) {
        // Assigning the rotation replaces the whole matrix, place included, so the translation is
        // set again once the height is known. At x = 50 the footstep lies at height 0.2 * 50 = 10.
        track.matrices[i] = RotateYMatrix(-std::atan(SLOPE));
        track.positions[i].y = SLOPE * track.positions[i].x;
        track.matrices[i].SetTranslation(ToHostPoint(track.positions[i]));
    }
    SkeletonRecord& record = *rig.records.record;
    GenerateFootstepAnimation(record);
    const auto expectFeetAbove = [&] {
        for (int t = track.GetStartTime(); t <= track.GetEndTime(); t += FRAME) {
            EvaluatePosture(record, t);
            RunForwardKinematics(record, true);
            for (LimbRecord& leg : record.legs)
                for (int corner = 1; corner <= 6; ++corner) {
                    const Point point = GetFootPivotPosition(leg, corner, 0, 0, false);
                    // Depth is measured straight down from the slope. At x = 50 the ground is at
                    // 10, so a pivot may be as low as 8.2.
                    EXPECT_GT(point.y - SLOPE * point.x, -HUNDREDTH) << "at frame " << t / FRAME;
                }
        }
    };
    expectFeetAbove();
    const Matrix3 before = track.matrices[5];
    Select(0, 1);
    DeleteFootsteps(rig, SelectedFootsteps);
    // After footsteps 0 and 1 have gone, the former number 5 has index 3.
    EXPECT_LT(Length(track.matrices[3].Translation() - before.Translation()), 3);
    expectFeetAbove();
}

// Before the leg's first key nothing holds the foot, though it is posed as in that key.
TEST_F(WalkingRig, KeepsAFootThatTouchesDownLateWhenOthersGo) {
    // Footstep 1 is made to start two frames late and in another place. Deleting the last
    // footstep, far away from it, must change neither.
    Select(1, 1);
    HostUser::DragKeys(&Control(), {2 * FRAME});
    Drag(Interface::TOOL_MOVE, {-10, 0, -5});
    const Point place = Track().positions[1];
    Select(9, 9);
    DeleteFootsteps(rig, SelectedFootsteps);
    EXPECT_EQ(Track().EntryOf(1).start, 2 * FRAME);
    EXPECT_LT(Distance(Track().positions[1], place), 0.1f);
}

// It stands from the beginning, also where the footsteps are found again in the motion.
TEST_F(WalkingRig, BeginsOnAFootThatTouchesDownAFrameLater) {
    Select(1, 1);
    HostUser::DragKeys(&Control(), {FRAME});
    // All keys are cleared and made anew from the footsteps, so the motion is generated with the
    // late touchdown in it and not adapted to it.
    ClearAllKeyLists(*rig.records.record);
    GenerateFootstepAnimation(*rig.records.record);
    Select(9, 9);
    DeleteFootsteps(rig, SelectedFootsteps);
    ExpectSoundGait(*rig.records.record);
}

}  // namespace
}  // namespace kavel
