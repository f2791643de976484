// New footsteps go on from those that have motion, or come between them: so does the rig.
#include <array>
#include <cmath>
#include <string>
#include <vector>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/footsteps/footprint_control.h"
#include "kavel/footsteps/footstep_commands.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "platform/host/controllers/control.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/drag.h"
#include "platform/host/script/parser.h"
#include "platform/windows/user.h"
#include "tests/fixtures/gait_checks.h"
#include "tests/fixtures/rig_test.h"
#include "tests/kavel/footsteps/new_footsteps.h"

namespace kavel {
namespace {

using NewFootsteps = PluginTest;

// Takes the distance along x between the hands in each frame, from the first time up to but not
// including the second. Its least value must lie below -10 and its greatest above 10, so each hand
// has to be clearly ahead at some time: arms that hang still or swing together fail. The rig has
// to go along x, and the range needs at least one frame, as minmax must have an element.
void ExpectArmsToSwing(KavMaster& rig, int from, int to) {
    const auto placeOf = [&rig](int arm, int time) {
        return rig.GetNode(arm, 3)->WorldMatrix(time).Translation().x;
    };
    std::vector<float> ahead;  // of the left hand, the right one
    for (int time = from; time < to; time += GetTicksPerFrame())
        ahead.push_back(placeOf(part::RightArm, time) - placeOf(part::LeftArm, time));
    const auto [least, most] = std::ranges::minmax(ahead);
    EXPECT_LT(least, -10);
    EXPECT_GT(most, 10);
}

TEST_F(Footsteps, GoOnFromThoseThatHaveMotion) {
    AddRow(Walking, 6);
    rig.NewFootprintKeys();
    // The end has to be read before the run is added, so that the arms are checked over the new
    // footsteps alone.
    const int end = Track().GetEndTime();
    AddRow(Running, 6);
    rig.NewFootprintKeys();
    ExpectArmsToSwing(rig, end, Track().GetEndTime());
    AddRow(Jumping, 4);
    rig.NewFootprintKeys();
    // Six, six and four: none is lost or laid twice.
    EXPECT_EQ(Track().count, 16);
    ExpectSoundGait(*rig.records.record);
    // A foot that has landed stands longer when the rig walks on, however slowly it then does.
    AddRow(Walking, 4);
    rig.NewFootprintKeys();
    auto& control = static_cast<FootprintControl&>(*GetNodeControl(rig, part::Footprints, 0));
    MouseEdit drag("Scale Time");
    drag.Start({&control});
    // All the footsteps so far are made three times as long, in one drag. Legs may then reach
    // farther than the check above allows.
    drag.Step([&] { control.ScaleTime(Interval(0, Track().GetEndTime()), 3); });
    drag.Accept();
    ExpectSoundGait(*rig.records.record, LegReach::AsFarAsItGoes);
}

// Whatever becomes of the figure meanwhile: hips sank by a quarter where new footsteps follow.
TEST_F(NewFootsteps, HaveNoPartInTheMotionUntilTheyHaveKeys) {
    // The path goes into a script variable, which takeToFigure reads when it is called later.
    run_script(("file = \"" + testing::TempDir() + "steps.kav\"").c_str());
    // add lays footsteps and leaves them without keys, makeKeys gives them theirs, so a change can
    // be made in between. Both turn footstep mode off again. lowerOnLayer lowers the body by 10 at
    // frame 20, between keys at 0 and 40. takeToFigure empties the scene, so a rig that a script
    // held before is gone afterwards.
    run_script(R"(
function add rig gait count {
    rig.footstepMode = true
    row = kavel.getMultipleFSParams gait
    row.numFootsteps = count
    kavel.addMultipleFootprints rig row
    rig.footstepMode = false
}
function makeKeys rig {
    rig.footstepMode = true
    kavel.newFootprintKeys rig
    rig.footstepMode = false
}
function lowerOnLayer rig {
    kavel.createLayer rig 1 "low"
    body = kavel.getNode rig #vertical
    for frame in #[0f, 20f, 40f] { within animate:true time:frame { kavel.setKey body true true true } }
    within animate:true time:20f {
        place = kavel.getTransform body #pos
        kavel.setTransform body #pos [place[1], place[2], place[3] - 10] true
    }
}
function takeToFigure rig height {
    kavel.saveKavFile rig file
    resetScene()
    kavel.loadKavFile (kavel.createNew height 0 [0, 0, 0]).controller file
})");
    using Motion = std::vector<Point3>;
    // Looks the rig up anew, since a change may have replaced it. Frames 0 to 120 in steps of 5
    // are 25 times: four nodes at each give places 0 to 99 of the result, and link 2 of both legs
    // gives 100 to 149.
    const auto getMotion = [] {
        KavMaster& rig = *CollectSceneRigs().at(0);
        Motion motion;
        for (int time = 0; time <= 120 * 160; time += 5 * 160)
            for (const int part : {part::Horizontal, part::RightLeg, part::LeftLeg, part::Head})
                motion.push_back(rig.GetNode(part, 0)->WorldMatrix(time).Translation());
        // A failing place can be read back from its number: 103 is 3 into this part, and with two
        // legs to a time that is the left leg at frame 5.
        for (int time = 0; time <= 120 * 160; time += 5 * 160)
            for (const int leg : {part::RightLeg, part::LeftLeg})
                motion.push_back(rig.GetNode(leg, 2)->WorldMatrix(time).Translation());
        return motion;
    };
    // Plays one story in two orders. Five footsteps get keys, a change is made, and four more are
    // laid either before or after it and get their keys last. Returned are the motion after the
    // change and the motion after the last keys.
    const auto play = [&getMotion](const std::string& gait, const std::string& change, bool isAddedBefore) {
        // The rig is found by its name, for after takeToFigure the variable no longer stands for
        // the one in the scene.
        const std::string more = "add (findNode \"Kavel01\").controller #walk 4\n";
        run_script(("resetScene(); rig = (kavel.createNew 180 0 [0, 0, 0]).controller; add rig " + gait +
                    " 5; makeKeys rig\n" + (isAddedBefore ? more : "") + change)
                       .c_str());
        // Where the four are laid already they have no keys yet, so they must not show in this
        // motion.
        const Motion former = getMotion();
        const SkeletonRecord& record = *CollectSceneRigs().at(0)->records.record;
        // The motion has to end with the track in both orders, also while its last four footsteps
        // have no keys.
        EXPECT_EQ(record.motionEndFrame, record.footsteps.GetEndTime()) << gait << ", " << change;
        if (!isAddedBefore) run_script(more.c_str());
        run_script("makeKeys (findNode \"Kavel01\").controller");
        return std::array{former, getMotion()};
    };
    struct Change {
        std::string script;
        bool editsFootsteps = false;  // which the body follows once all have keys
    };
    // Leaves footstep mode on, so the script that is put behind it has to turn it off.
    const std::string steps = "rig.footstepMode = true; steps = (kavel.getNode rig #footprints).controller; ";
    const Change changes[] = {
        {"rig.figureMode = true; rig.height = 110; rig.figureMode = false"},
        {"rig.figureMode = true; rig.legLinks = 4; rig.figureMode = false"},
        {"takeToFigure rig 60"},
        {"takeToFigure rig 180"},
        {"kavel.mirrorInPlace rig"},
        {"lowerOnLayer rig; kavel.collapseAtLayer rig 0"},  // the new ones were gone
        {steps + "for i in range 1 (keyCount steps) { (kavel.getKey steps i).selected = i < 3 }; "
                 "kavel.bendFootprints rig 15; rig.footstepMode = false",
         true},
    };
    for (const std::string gait : {"#walk", "#run"})
        for (const auto& [change, editsFootsteps] : changes) {
            // The order in which the four come after the change is the measure, because there the
            // change cannot have touched them.
            const auto expected = play(gait, change, false), found = play(gait, change, true);
            // As an index hasKeys picks the motion, 0 before the last keys and 1 after them. The
            // comparison with editsFootsteps drops just one case: false >= true fails, so a change
            // to the footsteps themselves is compared only once all have keys.
            for (const bool hasKeys : {false, true})
                for (size_t i = 0; i < expected[hasKeys].size() && hasKeys >= editsFootsteps; ++i)
                    ASSERT_LT(Length(found[hasKeys][i] - expected[hasKeys][i]), 0.5f)
                        << gait << ", " << change << (hasKeys ? ", with keys" : "") << ", place " << i;
        }
}

// Where footsteps end the feet lie flat, also if one stands ahead of the other: they roll on over the toes.
TEST_F(Footsteps, GoOnFromUnevenOnes) {
    // Both signs, so the last footstep of the jump lies once behind and once ahead of where its
    // row put it.
    for (const float ahead : {-12.0f, 12.0f}) {
        SCOPED_TRACE(ahead);
        Track().Clear();
        AddRow(Jumping, 6);
        Track().positions[5].x += ahead;
        // The matrices have to follow the moved position before keys are made from the track.
        RebuildFootstepMatrices(Track());
        rig.NewFootprintKeys();
        AddRow(Jumping, 4);
        rig.NewFootprintKeys();
        ExpectSoundGait(*rig.records.record);
    }
}

// Who walks on after a jump lifts a foot that the body isn't ahead of yet: it leaves the ground over its
// toes, too.
TEST_F(Footsteps, BehindAJumpAreReachedWithABentKnee) {
    constexpr int FRAME = 160;
    constexpr float FASTEST = 0.5f;  // radians in a frame
    AddRow(Walking, 3);
    MultFprintParams& jump = *GetMultFprintParams(Jumping);
    // The row is laid with these lengths, so they are set before it. Footsteps 0 to 2 are then
    // walked, 3 to 6 jumped and 7 to 9 walked.
    jump.paramStrideLength1 = jump.paramStrideLength2 = 1.8f;
    AddRow(Jumping, 4);
    AddRow(Walking, 3);
    rig.NewFootprintKeys();
    SkeletonRecord& record = *rig.records.record;
    // EvaluatePosture leaves its result in the record, where the next call overwrites it. The two
    // angles are copied out, which lets postures of different times be compared.
    const auto kneesAt = [&](int time) {
        EvaluatePosture(record, time);
        return std::array{record.legs[0].current.joint[ElbowOrKnee],
                          record.legs[1].current.joint[ElbowOrKnee]};
    };
    // Footstep 6 is the last of the jump.
    const int landing = Track().EntryOf(6).start;
    // Compares each frame with the next. A knee that snaps straight or folds up at once shows
    // here, even if either posture looks well by itself.
    for (int t = landing; t < Track().GetEndTime(); t += FRAME)
        for (int side : {0, 1})
            EXPECT_NEAR(kneesAt(t + FRAME)[side], kneesAt(t)[side], FASTEST) << "at frame " << t / FRAME;
}

// The body had gone on to the deleted ones, ahead of its feet. Nobody posed it there.
TEST_F(Footsteps, BehindDeletedOnesAreReachedUpright) {
    constexpr int FRAME = 160, DELETED = 2;
    constexpr float BENT = 0.72f;  // in leg lengths: runs and jumps bend the knees so far
    // Heights are divided by the leg, so the limit does not depend on the size of the rig.
    const float leg = rig.records.record->legs[0].totalLength;
    for (const Gait first : {Walking, Running})
        for (const Gait next : {Walking, Running, Jumping}) {
            Track().Clear();
            AddRow(first, 7);
            rig.NewFootprintKeys();
            // The count is read anew each time, so footstep 6 goes first and then 5, and five are
            // left.
            for (int i = 0; i < DELETED; ++i) ASSERT_EQ(DeleteFootstep(rig, Track().count - 1), 0);
            AddRow(next, 3);
            rig.NewFootprintKeys();
            // Begins at the first frame rather than at the gap, as the new keys must not pull the
            // body down earlier either.
            for (int time = 0; time <= rig.records.record->motionEndFrame; time += FRAME)
                EXPECT_GT(rig.GetNode(part::Horizontal, 0)->WorldMatrix(time).Translation().z / leg, BENT)
                    << first << " then " << next << " at frame " << time / FRAME;
        }
}

// It leaps ahead of its feet, and lands on them.
TEST_F(Footsteps, BehindALeapLeaveTheBodyOverTheFeetThatItLandsOn) {
    // pose takes body and feet as places along x and z. The feet lie 8 to either side: 24 - 16 * 1
    // and 24 - 16 * 2. Below a height of 10 a foot gets a sliding key, otherwise a free one, so
    // 9.4 stands and 40 is in the air. At frame 40 the body is at 50 while the feet still stand at
    // 0; at frame 70 both are at 60.
    run_script(R"(
com = (findNode "Kavel01").controller
feet = #[kavel.getNode com #lleg link:3, kavel.getNode com #rleg link:3]
function pose frame body foot {
    within animate:true time:frame {
        kavel.setTransform com.rootNode #pos [body[1], 0, body[2]] true
        for i in range 1 2 {
            kavel.setTransform feet[i] #pos [foot[1], 24 - 16 * i, foot[2]] true
            if foot[2] < 10 { kavel.setSlidingKey feet[i] } else { kavel.setFreeKey feet[i] }
        }
    }
}
pose 0f [0, 90] [0, 9.4]
pose 40f [50, 70] [0, 9.4]
pose 55f [60, 70] [30, 40]
pose 70f [60, 90] [60, 9.4]
pose 90f [60, 90] [60, 9.4]
kavel.convertToFootSteps com)");
    // Two feet that stand twice. With any other count footstep 2 need not be one that it lands on.
    ASSERT_EQ(Track().count, 4);
    AddRow(Walking, 2);
    rig.NewFootprintKeys();
    // Reads places at the start of footstep 2, where the leap ends.
    const auto place = [this](int part, int link) {
        return rig.GetNode(part, link)->WorldMatrix(Track().EntryOf(2).start).Translation();
    };
    EXPECT_LT(std::abs(place(part::Horizontal, 0).x - place(part::LeftLeg, 2).x), 5);
}

// Two are deleted, and the body flies on over the gap. From the ones beside it to the new ones it only runs.
TEST_F(Footsteps, ArePutBackIntoARunThatGoesOnAsItDid) {
    constexpr int FRAME = 160, FIRST = 5, SECOND = 6;
    AddRow(Running, 12);
    rig.NewFootprintKeys();
    const auto places = [this] {
        std::vector<Point3> all;
        for (int time = 0; time <= rig.records.record->motionEndFrame; time += FRAME)
            all.push_back(rig.GetNode(part::Horizontal, 0)->WorldMatrix(time).Translation());
        return all;
    };
    const std::vector<Point3> former = places();
    // A copy and not a reference: it keeps the matrices, sides and times of the two after they
    // have gone from the rig.
    const FootprintTrack track = Track();
    // The later one goes first. If 5 were deleted before it, the old 6 would be 5 by then and the
    // one behind it would go instead.
    for (const int step : {SECOND, FIRST}) ASSERT_EQ(DeleteFootstep(rig, step), 0);
    for (const int step : {FIRST, SECOND}) {
        const Matrix3& place = track.matrices[step];
        // AddFootprint is told neither the side nor the former start, so the current time and the
        // side to add are set first.
        core->SetTime(track.EntryOf(step).start);
        SetFSAddSide(track.sides[step]);
        ASSERT_TRUE(rig.AddFootprint(place.Translation(), 0, place, 0));
    }
    rig.NewFootprintKeys();
    const std::vector<Point3> now = places();
    // Place i has to be the same frame in both, so the motion must be as long as it was.
    ASSERT_EQ(now.size(), former.size());
    for (size_t i = 0; i < now.size(); ++i) EXPECT_LT(Length(now[i] - former[i]), 2) << i;
}

// Its arms have a key in every frame, and none in the time that is made for two more footsteps.
TEST_F(Footsteps, LetTheArmsOfARecordedWalkSwing) {
    constexpr int FRAME = 160, STEP = 5, LATER = 30 * FRAME;
    AddRow(Walking, 10);
    rig.NewFootprintKeys();
    run_script(
        "com = (findNode \"Kavel01\").controller\n"
        "kavel.convertToFreeForm com keyPerFrame:true; kavel.convertToFootSteps com keyPerFrame:true");
    // The elbows are changed alike in all keys, so these arms are no longer just what a walk would
    // be given.
    for (LimbRecord& arm : rig.records.record->arms)
        for (LimbKeyRecord& key : arm.keys.records.EditAll()) key.joint[ElbowOrKnee] -= 0.3f;
    // Read before the script moves this footstep 30 frames on. From here until LATER after it lies
    // the time that is made, and there the arms are watched.
    const int start = Track().EntryOf(STEP).start;
    // Scripts count footsteps from 1, so their 6 is STEP. The last five go 130 farther along x and
    // 30 frames later, and two are laid into the gap at frame 75. The side of these depends on
    // footstep 5, so that left and right go on in turn.
    run_script(
        "com.footstepMode = true; steps = (kavel.getNode com #footprints).controller\n"
        "for i in range 6 10 {\n"
        "    step = kavel.getKey steps i; step.selected = true; m = step.transform\n"
        "    step.transform = matrix3 m[1] m[2] m[3] [m[4][1] + 130, m[4][2], m[4][3]]\n"
        "}\n"
        "kavel.moveKeys steps 30f #selection\n"
        "kavel.fsAddSide = if (kavel.getKey steps 5).side == #right { 1 } else { 0 }\n"
        "row = kavel.getMultipleFSParams #walk; row.numFootsteps = 2; row.multiInsertInTime = true\n"
        "within time:75f { kavel.addMultipleFootprints com row }\n"
        "row.multiInsertInTime = false; kavel.newFootprintKeys com; com.footstepMode = false");
    ASSERT_EQ(Track().count, 12);
    ExpectArmsToSwing(rig, start, start + LATER);
}

// The other foot is in the air all the while, and comes down for the walk.
TEST_F(Footsteps, LeaveARecordedHopperHisHops) {
    constexpr int FRAME = 160;
    AddRow(Jumping, 14);
    rig.NewFootprintKeys();
    // Runs from the end down, so a deletion shifts only footsteps that have been looked at. The
    // first two are kept.
    for (int i = Track().count - 1; i > 1; --i)
        if (Track().sides[i] == 1) {
            ASSERT_EQ(DeleteFootstep(rig, i), 0);
        }
    run_script(
        "com = (findNode \"Kavel01\").controller\n"
        "kavel.convertToFreeForm com keyPerFrame:true; kavel.convertToFootSteps com keyPerFrame:true");
    // The last hop is left out of the comparison, since from there the body may already turn to
    // the walk.
    const int lastHop = Track().EntryOf(Track().count - 2).End();
    const auto heightAt = [this](int t) {
        return rig.GetNode(part::Horizontal, 0)->WorldMatrix(t).Translation().z;
    };
    std::vector<float> heights;
    // Filled from time 0 frame by frame, which makes t / FRAME the index below. The heights must
    // be taken before the walk is added.
    for (int t = 0; t < lastHop; t += FRAME) heights.push_back(heightAt(t));
    AddRow(Walking, 4);
    rig.NewFootprintKeys();
    for (int t = 0; t < lastHop; t += FRAME) EXPECT_NEAR(heightAt(t), heights[t / FRAME], 1) << t / FRAME;
}

// With a long stride between them, also where he ran or stood a footstep farther on before. He need not sit
// down for that.
TEST_F(Footsteps, LetARunnerStopOnBothFeet) {
    constexpr int FRAME = 160;
    run_script("com = (findNode \"Kavel01\").controller; steps = (kavel.getNode com #footprints).controller");
    run_script(
        "function standOn number { com.footstepMode = true\n"
        "    last = kavel.getKey steps (number + 1); one = kavel.getKey steps number\n"
        "    one.duration = last.time + last.duration - one.time; com.footstepMode = false }");
    for (const auto& [count, stoodBefore] : {std::pair(7, false), {8, false}, {8, true}}) {
        SCOPED_TRACE(testing::Message() << count << stoodBefore);
        Track().Clear();
        AddRow(Running, count);
        rig.NewFootprintKeys();
        // Here one footstep more is run and then deleted. The track has seven in each case, but
        // this body was given keys for an eighth.
        if (count == 8) {
            ASSERT_EQ(DeleteFootstep(rig, 7), 0);
        }
        // Footstep 6 is made to last until 7 ends. If they start at frames 100 and 110 and 7 lasts
        // 12, its duration becomes 110 + 12 - 100 = 22, and both feet are down at the end.
        run_script(
            "com.footstepMode = true; steps = (kavel.getNode com #footprints).controller\n"
            "last = kavel.getKey steps 7; one = kavel.getKey steps 6\n"
            "one.duration = last.time + last.duration - one.time; com.footstepMode = false");
        const int end = Track().GetEndTime();
        // The script's footstep 6 is entry 5 here. Unless it ends with the track, he does not stop
        // on both feet and the heights below prove nothing.
        ASSERT_EQ(Track().EntryOf(5).End(), end);
        const auto heightAt = [&](int t) {
            return rig.GetNode(part::Horizontal, 0)->WorldMatrix(t).Translation().z;
        };
        for (int t = Track().EntryOf(5).start; t <= end; t += FRAME)
            EXPECT_GT(heightAt(t), 0.55f * heightAt(0)) << "frame " << t / FRAME;
    }
}

// It climbs stairs with them evenly, never down, also where its former keys meet the new ones.
TEST_F(Footsteps, LeaveTheBodyItsEulerAngles) {
    constexpr int FRAME = 160;
    MultFprintParams& row = *GetMultFprintParams(Walking);
    // Each step rises by a fifth of the leg. This is set before the rows are laid, so that they
    // become stairs.
    row.actualStrideHeight1 = row.actualStrideHeight2 = 0.2f * rig.records.record->legs[0].totalLength;
    AddRow(Walking, 8);
    rig.NewFootprintKeys();
    // Turned on between the two rows: the first keys were made without it, and making the next
    // ones must not turn it off.
    ASSERT_TRUE(rig.SetEulerActive(part::Turn, 0));
    AddRow(Walking, 4);
    rig.NewFootprintKeys();
    EXPECT_EQ(rig.records.record->turnKeys.eulerMode, 1);
    const auto heightAt = [&](int t) {
        return rig.GetNode(part::Turn, 0)->WorldMatrix(t).Translation().z /
               rig.records.record->legs[0].totalLength;
    };
    // Starts one frame in, as each value needs a neighbour on both sides.
    for (int t = FRAME; t < Track().GetEndTime(); t += FRAME) {
        // How much the climb changes from one frame to the next, in leg lengths. An even one gives
        // 0, as 1.00, 1.02, 1.04 does; 1.00, 1.05, 1.04 gives -0.06 and fails. A jolt upwards
        // counts as much as one downwards.
        EXPECT_LT(std::abs(heightAt(t + FRAME) - 2 * heightAt(t) + heightAt(t - FRAME)), 0.03f) << t / FRAME;
    }
}

// Its way between two keys is another one then.
TEST_F(Footsteps, AreReachedByTheLegsOfABodyInEulerAngles) {
    ASSERT_TRUE(rig.SetEulerActive(part::Turn, 0));
    AddRow(Walking, 6);
    rig.NewFootprintKeys();
    for (const Key& key : rig.records.record->legs[1].keys.track->keys) {
        INode* shin = rig.GetNode(part::LeftLeg, 1);
        const Point3 knee = shin->WorldMatrix(key.time).Translation();
        // One tick behind a key the knee must be almost where it is on the key. If the legs were
        // fitted to another way of the body than the one it takes between keys, the knee would
        // jump here.
        EXPECT_LT(Length(shin->WorldMatrix(key.time + 1).Translation() - knee), 0.3f) << key.time / 160;
    }

    // The body is as high over them as after an edit that changes nothing.
    const int lifted = Track().EntryOf(Track().count - 2).End();
    const float height = rig.GetNode(part::Turn, 0)->WorldMatrix(lifted).Translation().z;
    rig.SetKey(lifted, rig.GetNode(part::Spine, 0), 0, 0, 0);
    EXPECT_NEAR(rig.GetNode(part::Turn, 0)->WorldMatrix(lifted).Translation().z, height, 0.1f);
}

// At none of its keys it heads for where it went before.
TEST_F(Footsteps, ThatAreBentLeadABodyInEulerAnglesEvenly) {
    constexpr int FRAME = 160;
    ASSERT_TRUE(rig.SetEulerActive(part::Turn, 0));
    AddRow(Walking, 10);
    rig.NewFootprintKeys();
    rig.BendFootprints(0.2f);
    const auto bodyAt = [&](int t) { return rig.GetNode(part::Horizontal, 0)->WorldMatrix(t).Translation(); };
    // The first and last footsteps are left out, since a body that sets off or stops changes its
    // speed there anyway.
    for (int t = Track().EntryOf(3).start; t < Track().EntryOf(8).start; t += FRAME) {
        // Sets twice the present place against those two frames before and after. A straight and
        // steady way gives 0, and a turn towards the old way gives a large value. Height is
        // dropped below, as a walk goes up and down by itself.
        Point3 change = bodyAt(t + 2 * FRAME) - bodyAt(t) * 2 + bodyAt(t - 2 * FRAME);
        change.z = 0;
        EXPECT_LT(Length(change), 2) << t / FRAME;
    }
}

// The first of those that had motion is reached from another place.
TEST_F(Footsteps, LeadIntoARun) {
    // The later run comes first and gets its keys, so the next row has to be fitted in before it.
    core->SetTime(100 * 160);
    AddRow(Running, 6);
    rig.NewFootprintKeys();
    core->SetTime(10 * 160);
    // Five footsteps in turn end with the side that they begin with. If the old run starts with 0,
    // the new ones are 1, 0, 1, 0, 1, and no foot steps twice in a row.
    SetFSAddSide(1 - Track().sides[0]);
    // The row goes in at the current time, frame 10, instead of behind the last footstep.
    GetMultFprintParams(Running)->multiInsertInTime = 1;
    AddRow(Running, 5);
    rig.NewFootprintKeys();
    EXPECT_EQ(Track().count, 11);
    ExpectSoundGait(*rig.records.record, LegReach::AsFarAsItGoes);
}

}  // namespace
}  // namespace kavel
