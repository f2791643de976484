// What somebody does while he walks goes on when he gets new footsteps.
#include <array>
#include <cmath>

#include "kavel/engine/editing/renewal/continued_motion.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/airborne_period.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/footsteps/footprint_control.h"
#include "kavel/footsteps/footstep_commands.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/keying/part_keying.h"
#include "platform/host/controllers/control.h"
#include "platform/host/script/parser.h"
#include "platform/windows/user.h"
#include "tests/fixtures/rig_test.h"
#include "tests/kavel/footsteps/new_footsteps.h"

namespace kavel {
namespace {

// The arm is still up where the new motion begins.
TEST_F(Footsteps, TakeOverArmsWhereTheyAre) {
    AddRow(Walking, 6);
    rig.NewFootprintKeys();
    constexpr int JOIN = 60;  // where an arm has a key
    INode* hand = rig.GetNode(part::RightArm, 3);
    const auto placeAt = [&](int frame) { return hand->WorldMatrix(frame * 160).Translation(); };
    // The keys at 59 and 60 have the arm up on both sides of the join, so the new motion has to
    // begin from a raised arm.
    for (const int frame : {45, JOIN - 1, JOIN})
        rig.SetKavelPosition(placeAt(frame) + Point3(20, 0, 60), frame * 160, hand, 1);
    RebuildMotionFromFootsteps(*rig.records.record, JOIN * 160);
    // The rebuild works on the record directly, so the poses evaluated before it have to be
    // dropped or the places below could be old ones.
    rig.evaluation.evalValid = 0;
    // Looks for a leap from one frame to the next, from 5 frames before the join to 15 behind it.
    for (int frame = JOIN - 5; frame < JOIN + 15; ++frame)
        EXPECT_LT(Length(placeAt(frame + 1) - placeAt(frame)), 15) << frame;
}

// The last step is made anew when others follow it.
TEST_F(Footsteps, LeaveHandsOnWhatTheyWereKeyedToHold) {
    AddRow(Walking, 6);
    rig.NewFootprintKeys();
    INode* hand = rig.GetNode(part::RightArm, 3);
    // Copied, because the record's own value moves on with the footsteps added below, while the
    // hold has to be checked at the old end.
    const int end = rig.records.record->motionEndFrame;
    const auto place = [&] { return hand->WorldMatrix(end).Translation(); };
    const Point3 held = place() + Point3(20, 0, 60);
    rig.SetKavelPosition(held, end, hand, 1);
    rig.SetSlidingKey(end, hand);
    AddRow(Walking, 4);
    rig.NewFootprintKeys();
    EXPECT_LT(Length(place() - held), 0.1f);
}

// Somebody waves, turns the head and lifts a sword while he walks.
class WavingWalker : public Footsteps {
  protected:
    // In ticks: 16 frames are 2560.
    static constexpr int FRAME = 160, WAVE = 16 * FRAME;

    WavingWalker() {
        run_script("rig = (findNode \"Kavel01\").controller");
        // The prop is switched on in figure mode and has to exist before its node is asked for
        // below. The script variable set in the line before is still known here, as it is in later
        // scripts.
        run_script("rig.figureMode = true; rig.prop1Exists = true; rig.figureMode = false");
        hand = rig.GetNode(part::RightArm, 3);
        head = rig.GetNode(part::Head, 0);
        sword = rig.GetNode(part::Prop1, 0);
        AddRow(Walking, 8);
        rig.NewFootprintKeys();
    }
    // Sets three keys 8 frames apart, the last at end. The head turns about Z by some 74 degrees,
    // twice the arcsine of 0.6. Hand and sword are placed from where the head then is, so it has
    // to be turned first.
    void Wave(int end) {
        for (const int time : {end - WAVE, end - WAVE / 2, end}) {
            rig.SetKavelRotation(Quat(0, 0, 0.6f, 0.8f), time, head, 1);
            for (INode* node : {hand, sword})
                rig.SetKavelPosition(head->WorldMatrix(time).Translation() + Point3(20, -30, 10), time, node,
                                     1);
        }
    }
    // Gives three vectors for each time: where the head looks, then hand and sword as seen from
    // the head. Being relative, they leave out how far the walk has come. Both ends count, so
    // steps of 8 frames give 9 vectors and steps of one frame 51.
    std::vector<Point3> Looks(int end, int every) {
        std::vector<Point3> all;
        for (int time = end - WAVE; time <= end; time += every) {
            const Matrix3 from = head->WorldMatrix(time);
            // The head's X axis at a length of 100, so the 3 that ExpectLooks allows are a turn of
            // less than 2 degrees.
            all.push_back(Point3(100, 0, 0) * from - from.Translation());
            for (INode* node : {hand, sword})
                all.push_back(node->WorldMatrix(time).Translation() - from.Translation());
        }
        return all;
    }
    // Deletes a footstep and adds one with the same start, side and place. All of that is copied
    // first, as it can't be read from the track once the footstep is gone. A failed ASSERT leaves
    // just this helper, and the test goes on.
    void PutBack(int step) {
        const int start = Track().EntryOf(step).start, side = Track().sides[step], count = Track().count;
        const Matrix3 place = Track().matrices[step];
        ASSERT_EQ(DeleteFootstep(rig, step), 0);
        core->SetTime(start);
        SetFSAddSide(side);
        ASSERT_TRUE(rig.AddFootprint(place.Translation(), 0, place, 0));
        rig.NewFootprintKeys();
        EXPECT_EQ(Track().count, count);
    }
    // Vectors are compared by index, so end and every have to be those that former was taken with.
    void ExpectLooks(int end, int every, const std::vector<Point3>& former) {
        const std::vector<Point3> now = Looks(end, every);
        for (size_t i = 0; i < now.size(); ++i) EXPECT_LT(Length(now[i] - former[i]), 3) << i;
    }

    INode *hand, *head, *sword;
};

// The gait has keys of its own on the last frame. Between the wave's keys the way to the next one shows.
TEST_F(WavingWalker, DoesSoOnTheLastStepAlsoWhenItWalksOn) {
    const int end = rig.records.record->motionEndFrame;
    Wave(end);
    // Looks just at the three keyed times, 9 vectors in all.
    const std::vector<Point3> former = Looks(end, WAVE / 2);
    AddRow(Walking, 4);
    rig.NewFootprintKeys();
    ExpectLooks(end, WAVE / 2, former);
}

TEST_F(WavingWalker, DoesSoAlsoOnAFootstepThatIsPutBack) {
    constexpr int STEP = 4;
    // The wave ends 8 frames into the footstep and so begins 8 frames before it: half of it lies
    // where the motion is made anew. Here it is compared at every frame.
    const int end = Track().EntryOf(STEP).start + WAVE / 2;
    Wave(end);
    const std::vector<Point3> former = Looks(end, FRAME);
    PutBack(STEP);
    ExpectLooks(end, FRAME, former);
}

// With no keys in between, as one carries a tray, and one foot lifted higher than usual.
TEST_F(WavingWalker, CarriesAndBowsOnAFootstepThatIsPutBack) {
    constexpr int STEP = 4;
    SkeletonRecord& record = *rig.records.record;
    const int start = Track().EntryOf(STEP).start, end = record.motionEndFrame;
    LimbKeyList& arm = GetLimbRecordOfPart(record, part::RightArm)->keys;
    // Deletes all keys but the first and the last. Going down from the last but one keeps the
    // remaining indices right; of 5 records it takes 3, 2 and 1.
    for (int k = int(arm.records.size()) - 2; k > 0; --k) arm.DeleteKey(k);
    for (const int time : {0, end})
        rig.SetKavelPosition(head->WorldMatrix(time).Translation() + Point3(20, -30, -20), time, hand, 1);
    INode* const body = rig.GetNode(part::Horizontal, 0);
    INode* const foot = rig.GetNode(part::RightLeg, 2);
    // Bows by half a radian, about 29 degrees, at six times from 5 frames before the footstep to
    // 20 frames into it. The turn goes on top of the gait's own rotation at each time.
    for (int time = start - 5 * FRAME; time < start + 25 * FRAME; time += 5 * FRAME)
        rig.SetKavelRotation(QFromAngAxis(0.5f, Point3(0, 1, 0)) * rig.GetKavelRotation(time, body, 0), time,
                             body, 1);
    const int swing = start + 10 * FRAME;
    rig.SetKavelPosition(foot->WorldMatrix(swing).Translation() + Point3(0, 0, 20), swing, foot, 1);

    // Places in the world, not relative ones as in Looks, so the walk itself has to come back too:
    // head and hand at eight times, and the lifted foot once.
    const auto places = [&] {
        std::vector<Point3> all;
        for (int time = start - 10 * FRAME; time < start + 30 * FRAME; time += 5 * FRAME)
            for (INode* node : {head, hand}) all.push_back(node->WorldMatrix(time).Translation());
        all.push_back(foot->WorldMatrix(swing).Translation());
        return all;
    };
    const std::vector<Point3> former = places();
    PutBack(STEP);
    const std::vector<Point3> now = places();
    for (size_t i = 0; i < now.size(); ++i) EXPECT_LT(Length(now[i] - former[i]), 3) << i;
}

// She ducks and leans aside on the last one, and gets up on her way to the next.
TEST_F(Footsteps, LetTheBodyDuckAsPosedWhenMoreAreAddedOrTheyAreMadeAnew) {
    constexpr int FRAME = 160, UP = 15 * FRAME;
    AddRow(Walking, 6);
    rig.NewFootprintKeys();
    // A copy, so it still tells where the sixth footstep was when it is no longer the last.
    const StepEntry last = Track().EntryOf(Track().count - 1);
    // The middle of the footstep, rounded down to whole frames from its start: 15 frames are 2400
    // ticks, half is 1200, and that becomes 7 frames or 1120 ticks.
    const int time = last.start + last.duration / 2 / FRAME * FRAME;
    INode* const body = rig.GetNode(part::Horizontal, 0);
    const auto place = [&](int time) { return body->WorldMatrix(time).Translation(); };
    const float upright = place(time).z;
    const Point3 posed = place(time) + Point3(0, 12, -25);
    rig.SetKavelPosition(posed, time, body, 1);
    // The place along the walk isn't compared, as the body may go on at another pace. Aside and in
    // height it has to be as posed, and 15 frames later it has to be up again, within 8 of its
    // upright height.
    const auto expectDuck = [&](const char* edit) {
        EXPECT_LT(std::hypot(place(time).y - posed.y, place(time).z - posed.z), 0.5f) << edit;
        EXPECT_GT(place(time + UP).z, upright - 8) << edit;
    };
    AddRow(Walking, 4);
    rig.NewFootprintKeys();
    expectDuck("more");
    // Selects from the fourth footstep on, with the ducked one among them, so that its motion is
    // made anew and not merely continued.
    for (int i = 3; i < Track().count; ++i) Track().Select(i, true);
    DeactivateFootsteps(rig);
    rig.NewFootprintKeys();
    expectDuck("anew");
}

// Between one flight and the next he comes down, however near to that he was posed.
TEST_F(Footsteps, AreLandedOnBesideAPose) {
    constexpr int FRAME = 160;
    INode* const body = rig.GetNode(part::Vertical, 0);
    AddRow(Running, 5);
    rig.NewFootprintKeys();
    // Posed once 2 frames before the landing and once 4 frames behind it. The second round does so
    // on the last footstep of the row that the first round added.
    for (const int frames : {-2, 4}) {
        SCOPED_TRACE(frames);
        const StepEntry last = Track().EntryOf(Track().count - 1);
        const int posed = last.start + frames * FRAME;
        rig.SetKavelPosition(body->WorldMatrix(posed).Translation() - Point3(0, 0, 4), posed, body, 1);
        AddRow(Running, 4);
        rig.NewFootprintKeys();
        // Adding a comparison counts its matches. One flight has to land exactly where the
        // footstep starts and one has to lift off where it ends; none would mean that a flight
        // goes on through the footstep or has its ends moved.
        int landings = 0, liftOffs = 0;
        for (const AirbornePeriod& flight : FindAirbornePeriods(*rig.records.record)) {
            landings += flight.landingTime == last.start;
            liftOffs += flight.liftOffTime == last.End();
        }
        EXPECT_EQ(landings, 1);
        EXPECT_EQ(liftOffs, 1);
    }
}

// Who has time for something on one foot before he walks on.
class LongStand : public Footsteps {
  protected:
    // Makes a fresh scene, so that the script finds this rig by its name. The local rig hides the
    // fixture's member, which belongs to the scene before; callers have to use the one returned.
    KavMaster& MakeStandingRig() {
        core->ResetScene();
        KavMaster& rig = MakeWalkingRig(5, {.tailLinks = 3, .ponytailLinks = {2, 0}, .props = {1, 0, 0}});
        run_script(
            "steps = (kavel.getNode (findNode \"Kavel01\").controller #footprints).controller\n"
            "last = kavel.getKey steps (keyCount steps); last.duration = last.duration + 60f");
        const FootprintTrack& track = rig.records.record->footsteps;
        // Read after the script made the last footstep 60 frames longer. The pose is 30 frames
        // before its end, in the middle of the time that was added.
        stand = track.EntryOf(track.count - 1);
        posed = stand.End() - 30 * FRAME;
        return rig;
    }
    // Adds as many footsteps as the walking parameters hold, so after AddRow(Walking, 6) another
    // six. It takes the rig as an argument because the member isn't the one that MakeStandingRig
    // made.
    static void WalkOn(KavMaster& rig) {
        rig.AddMultipleFootprints(*GetMultFprintParams(Walking));
        rig.NewFootprintKeys();
    }

    static constexpr int FRAME = 160;
    StepEntry stand;
    int posed = 0;
};

// The gait has no key in the middle of it, which the body would leap to from a pose beside it.
TEST_F(LongStand, IsTimeToCrouch) {
    AddRow(Walking, 6);
    rig.NewFootprintKeys();
    // Script keys count from 1, so 5 and 6 are the last two of the six footsteps. Taking the start
    // from 160f as the duration lets both end at frame 160, with both feet down until then.
    run_script(
        "steps = (kavel.getNode (findNode \"Kavel01\").controller #footprints).controller\n"
        "for i in range 5 6 { step = kavel.getKey steps i; step.duration = 160f - step.time }");
    INode* const body = rig.GetNode(part::Vertical, 0);
    const auto place = [&](int frame) { return body->WorldMatrix(frame * FRAME).Translation(); };
    constexpr int POSED = 125;
    rig.SetKavelPosition(place(POSED) - Point3(0, 0, 45), POSED * FRAME, body, 1);
    // To go down by 45 at less than 4 a frame takes at least 12 frames, so a leap beside the pose
    // fails here.
    for (int frame = 85; frame < 150; ++frame)
        EXPECT_LT(std::abs(place(frame + 1).z - place(frame).z), 4) << frame;
}

// Keys before and behind a pose hold the body as high as it is, also when it walks off later.
TEST_F(LongStand, HoldsTheBodyAsKeyed) {
    AddRow(Walking, 6);
    rig.NewFootprintKeys();
    run_script(
        "steps = (kavel.getNode (findNode \"Kavel01\").controller #footprints).controller\n"
        "for i in range 5 6 { step = kavel.getKey steps i; step.duration = 200f - step.time }");
    WalkOn(rig);
    INode* const body = rig.GetNode(part::Vertical, 0);
    const auto height = [&](int frame) { return body->WorldMatrix(frame * FRAME).Translation().z; };
    // SetPartKeyNow keys at the current time, so that is set first. Both keys are made while the
    // body still stands; the pose between them comes after.
    for (const int held : {110, 170}) {
        core->SetTime(held * FRAME);
        SetPartKeyNow(rig, {part::Vertical, 0});
    }
    constexpr int POSED = 140;
    const float stands = height(POSED);
    rig.SetKavelPosition(body->WorldMatrix(POSED * FRAME).Translation() - Point3(0, 0, 45), POSED * FRAME,
                         body, 1);
    // Moves the footsteps that WalkOn added, from the seventh on, 20 frames later. The stand gets
    // longer, but the three keys of the body have to keep their frames and heights.
    run_script(
        "for i in range 7 (keyCount steps) { (kavel.getKey steps i).selected = true }\n"
        "kavel.moveKeys steps 20f #selection");
    for (const int held : {110, 170}) EXPECT_NEAR(height(held), stands, 1) << held;
    EXPECT_NEAR(height(POSED), stands - 45, 1);
}

// On one leg. The other foot is lifted twice, and stays up once the gait's key between the two poses was
// cleared.
TEST_F(LongStand, LiftsAFootAsOftenAsItDid) {
    AddRow(Walking, 8);
    rig.NewFootprintKeys();
    // The function moves footsteps 5 to 8 by the time given, together with the selected edge of
    // footstep 4, so the stand on that one gets longer or shorter. It leaves footstep mode off, so
    // the foot can be posed right after it.
    run_script(
        "rig = (findNode \"Kavel01\").controller\n"
        "steps = (kavel.getNode rig #footprints).controller\n"
        "function standFor time {\n"
        "    rig.footstepMode = true\n"
        "    for i in range 1 8 { (kavel.getKey steps i).selected = i > 4 }\n"
        "    (kavel.getKey steps 4).edgeSel = 2\n"
        "    kavel.moveKeys steps time #selection\n"
        "    rig.footstepMode = false }\n"
        "standFor 40f");
    constexpr float UP = 50;
    constexpr int FIRST = 64, LAST = 86, LONGER = 15;
    INode* const foot = rig.GetNode(part::LeftLeg, 2);
    const auto place = [&](int frame) { return foot->WorldMatrix(frame * FRAME).Translation(); };
    for (const int frame : {FIRST, LAST})
        rig.SetKavelPosition({place(frame).x, place(frame).y, UP}, frame * FRAME, foot, 1);
    run_script("standFor 15f");
    // With 15 frames more, the middle between the poses is frame 82, from 165 / 2. The gait's key
    // there still brings the foot down, at least 20 below the poses.
    EXPECT_LT(place((FIRST + LAST + LONGER) / 2).z, UP - 20);
    // The stand is first made shorter again, so the poses are back at 64 and 86 and the selection
    // from 65 to 85 holds what lies between them but not the poses. Then the same 15 frames are
    // added again.
    run_script(
        "standFor -15f\n"
        "leg = (kavel.getNode rig #lleg link:3).controller\n"
        "kavel.selectKeys leg 65f 85f\n"
        "kavel.deleteKeys leg #selection\n"
        "standFor 15f");
    // From frame 71 to 93, about where the poses are in the longer stand. With no key between them
    // the foot may not sink by more than 5.
    for (int frame = FIRST + LONGER / 2; frame <= LAST + LONGER / 2; ++frame)
        EXPECT_GT(place(frame).z, UP - 5) << frame;
}

// Also where the other foot leaves a moment after the one that came last would have.
TEST_F(LongStand, IsLeftAtAPace) {
    AddRow(Walking, 6);
    rig.NewFootprintKeys();
    // Sets durations, not ends: the sixth footstep ends later than the fifth by the distance
    // between their starts less 19 frames.
    run_script(
        "steps = (kavel.getNode (findNode \"Kavel01\").controller #footprints).controller; "
        "step = kavel.getKey steps 5; step.duration = 70f; step = kavel.getKey steps 6; step.duration = 51f");
    INode* const body = rig.GetNode(part::Vertical, 0);
    const auto place = [&](int frame) { return body->WorldMatrix(frame * FRAME).Translation(); };
    constexpr int POSED = 113;
    rig.SetKavelPosition(place(POSED) - Point3(0, 0, 15), POSED * FRAME, body, 1);
    WalkOn(rig);
    // From the pose on, through the moment when the first foot leaves, no frame may take the body
    // 12 or further.
    for (int frame = POSED; frame < 150; ++frame)
        EXPECT_LT(Length(place(frame + 1) - place(frame)), 12) << frame;
}

TEST_F(LongStand, LeavesEveryPartAsPosed) {
    for (const int part : {part::LeftArm, part::RightArm, part::LeftFingers, part::LeftLeg, part::RightLeg,
                           part::LeftToes, part::RightToes, part::Spine, part::Tail, part::Head, part::Neck,
                           part::Pelvis, part::Pony1, part::Prop1}) {
        SCOPED_TRACE(part);
        // A new rig for each part, so no pose is left over from the part before.
        KavMaster& rig = MakeStandingRig();
        INode* const node = rig.GetNode(part, 0);
        const auto turn = [&] { return rig.GetKavelRotation(posed, node, 0); };
        rig.SetKavelRotation(Quat(0.1f, 0.2f, 0.25f, 0.94f) * turn(), posed, node, 1);
        // Read back from the rig and not taken from what was asked for, so a part that can't turn
        // all the way is compared with what it really did.
        const Quat former = turn();
        WalkOn(rig);
        const Quat now = turn();
        // The product is the cosine of half the angle between the two turns, so 0.994 allows
        // between 12 and 13 degrees. Its sign is dropped because a quaternion and its negative are
        // the same turn.
        EXPECT_GT(std::abs(now.x * former.x + now.y * former.y + now.z * former.z + now.w * former.w),
                  0.994f);
    }
}

// Who poses parts late keys them before and behind that as they are.
TEST_F(LongStand, HoldsPartsAsKeyedWhereItsFootstepsAreMoved) {
    constexpr std::array kParts = {part::Spine, part::Head, part::LeftArm, part::RightArm};
    for (const bool onTracks : {false, true}) {
        KavMaster& rig = MakeStandingRig();
        WalkOn(rig);
        // Goes by part first and by time second, so i / 2 is the part and i % 2 tells before from
        // behind, which the message at the end relies on.
        const auto turns = [&] {
            std::vector<Quat> all;
            for (const int part : kParts)
                for (const int time : {posed - 10 * FRAME, posed + 10 * FRAME})
                    all.push_back(rig.GetKavelRotation(time, rig.GetNode(part, 0), 0));
            return all;
        };
        // Keys each part as it is, 10 frames before and behind the pose, either through its
        // controller or at the current time. The pose between them is set afterwards and has to
        // leave these keys alone.
        for (const int time : {posed - 10 * FRAME, posed + 10 * FRAME}) {
            core->SetTime(time);
            for (const int part : kParts)
                if (onTracks)
                    GetNodeControl(rig, part, 0)->AddNewKey(time, 0);
                else
                    SetPartKeyNow(rig, {part, 0});
        }
        for (const int part : kParts) {
            INode* const node = rig.GetNode(part, 0);
            rig.SetKavelRotation(Quat(0.1f, 0.2f, 0.25f, 0.94f) * rig.GetKavelRotation(posed, node, 0), posed,
                                 node, 1);
        }
        // Taken after posing, so that the comparison shows just what moving the footsteps does.
        const std::vector<Quat> former = turns();
        // Moves all footsteps by the same 90 along X; row 4 of the script's matrix is the
        // position. The walk keeps its shape, so the parts have no reason to turn.
        run_script(R"(
            steps = (kavel.getNode (findNode "Kavel01").controller #footprints).controller
            for i in range 1 (keyCount steps) {
                step = kavel.getKey steps i
                m = step.transform
                step.transform = matrix3 m[1] m[2] m[3] [m[4][1] + 90, m[4][2], m[4][3]]
            })");
        const std::vector<Quat> now = turns();
        for (std::size_t i = 0; i < now.size(); ++i) {
            const Quat &a = now[i], &b = former[i];
            EXPECT_GT(std::abs(a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w), 0.995f)
                << "part " << kParts[i / 2] << (i % 2 ? " behind" : " before") << (onTracks ? ", track" : "");
        }
    }
}

}  // namespace
}  // namespace kavel
