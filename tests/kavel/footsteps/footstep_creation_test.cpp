// Footsteps are placed by clicks, by scripts and in rows, and give a motion that could be a person's.

#include <array>
#include <cmath>
#include <limits>
#include <random>

#include "kavel/engine/editing/continued_motion.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/airborne_period.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/work_records.h"
#include "kavel/footsteps/creation_pages.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/footsteps/footprint_control.h"
#include "kavel/footsteps/footstep_commands.h"
#include "kavel/footsteps/footstep_rows.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/transforms/node_evaluation.h"
#include "kavel/ui/panel_refresh.h"
#include "platform/host/controllers/control.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/command_modes.h"
#include "platform/host/edit/drag.h"
#include "platform/host/host_user.h"
#include "platform/host/script/parser.h"
#include "platform/host/views/view_exp.h"
#include "platform/windows/user.h"
#include "platform/windows/window.h"
#include "tests/fixtures/gait_checks.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

class Footsteps : public RigTest {
  protected:
    Footsteps() {
        GetFootstepCreationSettings() = FootstepCreationSettings();
        ResetFootstepTimings();
    }

    FootprintTrack& Track() { return rig.records.record->footsteps; }
    void AddRow(Gait gait, int count) {
        rig.SetFSGaitMode(gait);
        GetFootstepCreationSettings().gait = gait;
        GetMultFprintParams(gait)->numFootsteps = count;
        rig.AddMultipleFootprints(*GetMultFprintParams(gait));
    }
    // One footstep straight ahead of the last of the other foot, in host axes.
    void AddAhead(float x, float y, float heading) {
        Matrix3 place = RotateZMatrix(heading);
        place.SetTranslation(Point3(x, y, 0));
        rig.AddFootprint(place.Translation(), heading, place, 1);
    }

    KavMaster& rig = MakeRig();
};

TEST_F(Footsteps, OfEveryGaitGiveASoundMotion) {
    for (Gait gait : {Walking, Running, Jumping}) {
        SCOPED_TRACE(gait);
        Track().Clear();
        AddRow(gait, 10);
        EXPECT_EQ(Track().count, 10);
        EXPECT_TRUE(Track().HasInactiveFootsteps());
        rig.NewFootprintKeys();
        ExpectSoundGait(*rig.records.record);
    }
}

TEST_F(Footsteps, AreSeenAsSoonAsARigInFreeFormGetsThem) {
    KavMaster& keyed = MakeMovingRig();
    INode* node = keyed.GetNode(part::Footprints, 0);
    constexpr int MOTION_PANEL = 4;
    core->Select(node);
    HostUser::ShowTask(MOTION_PANEL);
    const auto areSeen = [&] {
        ViewExp* view = core->ActiveView();
        Box3 box;
        node->Controller()->GetWorldBoundBox(0, node, view, box);
        core->ReleaseView(view);
        return !box.IsEmpty();
    };
    EXPECT_FALSE(areSeen());
    keyed.AddMultipleFootprints(*GetMultFprintParams(Walking));
    EXPECT_TRUE(areSeen());
    keyed.NewFootprintKeys();
    RefreshPanel();
    EXPECT_TRUE(areSeen());
    ExpectSoundGait(*keyed.records.record);
}

TEST_F(Footsteps, GoOnFromThoseThatHaveMotion) {
    AddRow(Walking, 6);
    rig.NewFootprintKeys();
    AddRow(Running, 6);
    rig.NewFootprintKeys();
    AddRow(Jumping, 4);
    rig.NewFootprintKeys();
    EXPECT_EQ(Track().count, 16);
    ExpectSoundGait(*rig.records.record);
    // A foot that has landed stands longer when the rig walks on, however slowly it then does.
    AddRow(Walking, 4);
    rig.NewFootprintKeys();
    auto& control = static_cast<FootprintControl&>(*GetNodeControl(rig, part::Footprints, 0));
    MouseEdit drag("Scale Time");
    drag.Start({&control});
    drag.Step([&] { control.ScaleTime(Interval(0, Track().GetEndTime()), 3); });
    drag.Accept();
    ExpectSoundGait(*rig.records.record, LegReach::AsFarAsItGoes);
}

// Where footsteps end the feet lie flat, also if one stands ahead of the other: they roll on over the toes.
TEST_F(Footsteps, GoOnFromUnevenOnes) {
    for (const float ahead : {-12.0f, 12.0f}) {
        SCOPED_TRACE(ahead);
        Track().Clear();
        AddRow(Jumping, 6);
        Track().positions[5].x += ahead;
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
    jump.paramStrideLength1 = jump.paramStrideLength2 = 1.8f;
    AddRow(Jumping, 4);
    AddRow(Walking, 3);
    rig.NewFootprintKeys();
    SkeletonRecord& record = *rig.records.record;
    const auto kneesAt = [&](int time) {
        EvaluatePosture(record, time, 1);
        return std::array{record.legs[0].current.joint[ElbowOrKnee],
                          record.legs[1].current.joint[ElbowOrKnee]};
    };
    const int landing = Track().EntryOf(6).start;
    for (int t = landing; t < Track().GetEndTime(); t += FRAME)
        for (int side : {0, 1})
            EXPECT_NEAR(kneesAt(t + FRAME)[side], kneesAt(t)[side], FASTEST) << "at frame " << t / FRAME;
}

// Footsteps that were made at another rate begin between two frames: whoever goes on from them or takes one
// away puts them on whole ones, with their keys.
TEST_F(Footsteps, TakeTheSameTimeAtEveryFrameRate) {
    for (Gait gait : {Walking, Running, Jumping}) {
        int endAt30 = 0;
        for (int rate : {30, 24, 25, 60, 15, 12}) {
            SCOPED_TRACE(::testing::Message() << "gait " << gait << " at " << rate);
            SetFrameRate(30);
            Track().Clear();
            AddRow(gait, 6);
            rig.NewFootprintKeys();
            SetFrameRate(rate);
            AddRow(gait, 4);
            rig.NewFootprintKeys();
            EXPECT_FALSE(Track().HasUnalignedTimes());
            ExpectSoundGait(*rig.records.record);
            if (rate == 30) endAt30 = Track().GetEndTime();
            EXPECT_NEAR(Track().GetEndTime(), endAt30, 4 * GetTicksPerFrame());

            SetFrameRate(25);
            Track().ClearSelection();
            Track().Select(9, true);
            const int start = Track().EntryOf(7).start;
            DeleteFootsteps(rig, SelectedFootsteps);
            EXPECT_EQ(Track().count, 9);
            EXPECT_NEAR(Track().EntryOf(7).start, start, GetTicksPerFrame() / 2);
            for (const GaitFault& fault : FindGaitFaults(*rig.records.record))
                EXPECT_LT(fault.size, 3) << fault.what << " at frame " << fault.frame;  // stretched legs
        }
    }
}

// Dancers step to music, whose beat lies between two frames as often as not.
TEST_F(Footsteps, KeepTheBeatAtEveryFrameRate) {
    constexpr int MINUTE = 60 * TicksPerSecond, FIRST = 2;  // those before stand there at once
    for (Gait gait : {Walking, Running, Jumping}) {
        MultFprintParams& row = *GetMultFprintParams(gait);
        for (int rate : {24, 25, 30}) {
            for (int beats : {120, 126}) {
                SCOPED_TRACE(::testing::Message() << "gait " << gait << " at " << rate << ", " << beats);
                SetFrameRate(rate);
                row.cycle1 = row.cycle2 = MINUTE / beats;
                Track().Clear();
                AddRow(gait, 24);
                const int step = gait == Jumping ? 2 : 1;
                for (int i = FIRST; i < Track().count; i += step) {
                    const int beat = (gait == Walking ? i : gait == Running ? i - 1 : i / 2) * row.cycle1;
                    EXPECT_NEAR(Track().EntryOf(i).start, beat, GetTicksPerFrame() / 2 + 1) << i;
                }
                rig.NewFootprintKeys();
                ExpectSoundGait(*rig.records.record);
            }
        }
        row.init(gait);
    }
}

// Feet are flat a little earlier or later at another frame rate: also the one that stands where the gait changes.
TEST_F(Footsteps, StayOnTheGroundWhereAWalkBecomesARunAtAnotherFrameRate) {
    for (int steps : {4, 5, 6, 7}) {
        SCOPED_TRACE(steps);
        SetFrameRate(24);
        Track().Clear();
        AddRow(Walking, steps);
        rig.NewFootprintKeys();
        SetFrameRate(60);
        AddRow(Running, 4);
        rig.NewFootprintKeys();
        ExpectSoundGait(*rig.records.record);
    }
}

// Work records are used again, in which the last motion may have had more keys and flights.
TEST_F(Footsteps, ForgetTheFlightsOfOtherMotions) {
    AddRow(Running, 6);
    rig.NewFootprintKeys();
    AddRow(Walking, 6);
    rig.NewFootprintKeys();
    KavMaster& second = MakeRig();
    for (int row = 0; row < 2; ++row) {
        second.SetFSGaitMode(Walking);
        second.AddMultipleFootprints(*GetMultFprintParams(Walking));
        second.NewFootprintKeys();
    }
    ExpectSoundGait(*second.records.record);
}

// The arm is still up where the new motion begins.
TEST_F(Footsteps, TakeOverArmsWhereTheyAre) {
    AddRow(Walking, 6);
    rig.NewFootprintKeys();
    constexpr int JOIN = 60;  // where an arm has a key
    INode* hand = rig.GetNode(part::RightArm, 3);
    const auto placeAt = [&](int frame) { return hand->WorldMatrix(frame * 160).Translation(); };
    for (const int frame : {45, JOIN - 1, JOIN})
        rig.SetKavelPosition(placeAt(frame) + Point3(20, 0, 60), frame * 160, hand, 1);
    SkeletonRecord& record = *rig.records.record;
    SkeletonRecord& scratch = GetWorkRecord(WorkRecord::FootstepKeys);
    CopyStructureAndPosture(scratch, record, true);
    RebuildMotionFromFootsteps(record, scratch, JOIN * 160);
    rig.evaluation.evalValid = 0;
    for (int frame = JOIN - 5; frame < JOIN + 15; ++frame)
        EXPECT_LT(Length(placeAt(frame + 1) - placeAt(frame)), 15) << frame;
}

// The last step is made anew when others follow it.
TEST_F(Footsteps, LeaveHandsOnWhatTheyWereKeyedToHold) {
    AddRow(Walking, 6);
    rig.NewFootprintKeys();
    INode* hand = rig.GetNode(part::RightArm, 3);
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
    static constexpr int FRAME = 160, WAVE = 16 * FRAME;

    WavingWalker() {
        run_script("rig = (findNode \"Kavel01\").controller");
        run_script("rig.figureMode = true; rig.prop1Exists = true; rig.figureMode = false");
        hand = rig.GetNode(part::RightArm, 3);
        head = rig.GetNode(part::Head, 0);
        sword = rig.GetNode(part::Prop1, 0);
        AddRow(Walking, 8);
        rig.NewFootprintKeys();
    }
    void Wave(int end) {
        for (const int time : {end - WAVE, end - WAVE / 2, end}) {
            rig.SetKavelRotation(Quat(0, 0, 0.6f, 0.8f), time, head, 1);
            for (INode* node : {hand, sword})
                rig.SetKavelPosition(head->WorldMatrix(time).Translation() + Point3(20, -30, 10), time, node,
                                     1);
        }
    }
    std::vector<Point3> Looks(int end, int every) {
        std::vector<Point3> all;
        for (int time = end - WAVE; time <= end; time += every) {
            const Matrix3 from = head->WorldMatrix(time);
            all.push_back(Point3(100, 0, 0) * from - from.Translation());
            for (INode* node : {hand, sword})
                all.push_back(node->WorldMatrix(time).Translation() - from.Translation());
        }
        return all;
    }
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
    const std::vector<Point3> former = Looks(end, WAVE / 2);
    AddRow(Walking, 4);
    rig.NewFootprintKeys();
    ExpectLooks(end, WAVE / 2, former);
}

TEST_F(WavingWalker, DoesSoAlsoOnAFootstepThatIsPutBack) {
    constexpr int STEP = 4;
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
    for (int k = int(arm.records.size()) - 2; k > 0; --k) arm.DeleteKey(k);
    for (const int time : {0, end})
        rig.SetKavelPosition(head->WorldMatrix(time).Translation() + Point3(20, -30, -20), time, hand, 1);
    INode* const body = rig.GetNode(part::Horizontal, 0);
    INode* const foot = rig.GetNode(part::RightLeg, 2);
    for (int time = start - 5 * FRAME; time < start + 25 * FRAME; time += 5 * FRAME)
        rig.SetKavelRotation(QFromAngAxis(0.5f, Point3(0, 1, 0)) * rig.GetKavelRotation(time, body, 0), time,
                             body, 1);
    const int swing = start + 10 * FRAME;
    rig.SetKavelPosition(foot->WorldMatrix(swing).Translation() + Point3(0, 0, 20), swing, foot, 1);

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
    const StepEntry last = Track().EntryOf(Track().count - 1);
    const int time = last.start + last.duration / 2 / FRAME * FRAME;
    INode* const body = rig.GetNode(part::Horizontal, 0);
    const auto place = [&](int time) { return body->WorldMatrix(time).Translation(); };
    const float upright = place(time).z;
    const Point3 posed = place(time) + Point3(0, 12, -25);
    rig.SetKavelPosition(posed, time, body, 1);
    const auto expectDuck = [&](const char* edit) {
        EXPECT_LT(std::hypot(place(time).y - posed.y, place(time).z - posed.z), 0.5f) << edit;
        EXPECT_GT(place(time + UP).z, upright - 8) << edit;
    };
    AddRow(Walking, 4);
    rig.NewFootprintKeys();
    expectDuck("more");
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
    for (const int frames : {-2, 4}) {
        SCOPED_TRACE(frames);
        const StepEntry last = Track().EntryOf(Track().count - 1);
        const int posed = last.start + frames * FRAME;
        rig.SetKavelPosition(body->WorldMatrix(posed).Translation() - Point3(0, 0, 4), posed, body, 1);
        AddRow(Running, 4);
        rig.NewFootprintKeys();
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
    KavMaster& MakeStandingRig() {
        core->ResetScene();
        KavMaster& rig = MakeWalkingRig(5, {.tailLinks = 3, .ponytailLinks = {2, 0}, .props = {1, 0, 0}});
        run_script(
            "steps = (kavel.getNode (findNode \"Kavel01\").controller #footprints).controller\n"
            "last = kavel.getKey steps (keyCount steps); last.duration = last.duration + 60f");
        const FootprintTrack& track = rig.records.record->footsteps;
        stand = track.EntryOf(track.count - 1);
        posed = stand.End() - 30 * FRAME;
        return rig;
    }
    static void WalkOn(KavMaster& rig) {
        rig.AddMultipleFootprints(*GetMultFprintParams(Walking));
        rig.NewFootprintKeys();
    }

    static constexpr int FRAME = 160;
    StepEntry stand;
    int posed = 0;
};

// Until then neither the body nor the other foot is on its way to the next footstep, whether the pose was
// keyed on footsteps or before there were any, or comes from a file.
TEST_F(LongStand, IsTimeToBowLeanPointOrKick) {
    const struct {
        int part, link;
        Point3 way;
        float freeFoot;  // how far it may go before the body does
        bool inFreeFormToo = true;
    } poses[] = {{part::Horizontal, 0, {0, 0, -15}, 4, false},  // there it gets into the ground
                 {part::Horizontal, 0, {15, 0, 0}, 18},
                 {part::LeftArm, 3, {20, 0, 40}, 18},
                 {part::LeftLeg, 2, {40, 0, 35}, 4}};
    for (const auto& [part, link, way, freeFoot, inFreeFormToo] : poses)
        for (const std::string origin : {"on footsteps", "in free form", "in a file"}) {
            const bool isFree = origin == "in free form";
            if (isFree && !inFreeFormToo) continue;
            SCOPED_TRACE(testing::Message() << part << " " << way.x << " " << origin);
            KavMaster& rig = MakeStandingRig();
            if (isFree) rig.ConvertToFreeForm(false);
            INode* const node = rig.GetNode(part, link);
            rig.SetKavelPosition(node->WorldMatrix(posed).Translation() + way, posed, node, 1);
            if (isFree) rig.ConvertToFootSteps(false, true);
            if (origin == "in a file")
                for (const std::string command : {"save", "load"})
                    run_script(("kavel." + command + "KavFile (findNode \"Kavel01\").controller \"" +
                                testing::TempDir() + "long_stand.kav\"")
                                   .c_str());
            const auto places = [&](int part, int link) {
                std::vector<Point3> all;
                for (int time = stand.start + 20 * FRAME; time <= posed; time += FRAME)
                    all.push_back(rig.GetNode(part, link)->WorldMatrix(time).Translation());
                return all;
            };
            const auto farthest = [](const std::vector<Point3>& a, const std::vector<Point3>& b) {
                float way = 0;
                for (size_t i = 0; i < a.size(); ++i) way = std::max(way, Length(a[i] - b[i]));
                return way;
            };
            const std::vector<Point3> body = places(part::Horizontal, 0), foot = places(part::RightLeg, 2),
                                      inAir = places(part::LeftLeg, 2);
            WalkOn(rig);
            EXPECT_LT(farthest(places(part::Horizontal, 0), body), 4);
            EXPECT_LT(farthest(places(part::RightLeg, 2), foot), 4);
            EXPECT_LT(farthest(places(part::LeftLeg, 2), inAir), freeFoot);
        }
}

// The new walk has the foot stand on until the other one leaves.
TEST_F(LongStand, LetsAFootKickThatStoodBefore) {
    AddRow(Walking, 2);
    rig.NewFootprintKeys();
    run_script(
        "steps = (kavel.getNode (findNode \"Kavel01\").controller #footprints).controller\n"
        "(kavel.getKey steps 1).duration = 90f\n"
        "(kavel.getKey steps 2).duration = 20f");
    INode* const foot = rig.GetNode(part::RightLeg, 2);
    const int kicks = 35 * FRAME, isDown = 60 * FRAME;
    const auto place = [&](int time) { return foot->WorldMatrix(time).Translation(); };
    const Point3 stood = place(0);
    rig.SetKavelPosition(stood, 20 * FRAME, foot, 1);
    rig.SetKavelPosition(stood + Point3(40, 0, 45), kicks, foot, 1);
    rig.SetKavelPosition(stood, isDown, foot, 1);
    AddRow(Walking, 4);
    rig.NewFootprintKeys();
    EXPECT_LT(Length(place(kicks) - stood - Point3(40, 0, 45)), 2);  // it goes along with the body
    EXPECT_LT(Length(place(isDown) - stood), 1);
}

TEST_F(LongStand, LeavesEveryPartAsPosed) {
    for (const int part : {part::LeftArm, part::RightArm, part::LeftFingers, part::LeftLeg, part::RightLeg,
                           part::LeftToes, part::RightToes, part::Spine, part::Tail, part::Head, part::Neck,
                           part::Pelvis, part::Pony1, part::Prop1}) {
        SCOPED_TRACE(part);
        KavMaster& rig = MakeStandingRig();
        INode* const node = rig.GetNode(part, 0);
        const auto turn = [&] { return rig.GetKavelRotation(posed, node, 0); };
        rig.SetKavelRotation(Quat(0.1f, 0.2f, 0.25f, 0.94f) * turn(), posed, node, 1);
        const Quat former = turn();
        WalkOn(rig);
        const Quat now = turn();
        EXPECT_GT(std::abs(now.x * former.x + now.y * former.y + now.z * former.z + now.w * former.w),
                  0.995f);
    }
}

// Who poses parts late keys them before and behind that as they are.
TEST_F(LongStand, HoldsPartsAsKeyedWhereItsFootstepsAreMoved) {
    constexpr std::array kParts = {part::Spine, part::Head, part::LeftArm, part::RightArm};
    for (const bool onTracks : {false, true}) {
        KavMaster& rig = MakeStandingRig();
        WalkOn(rig);
        const auto turns = [&] {
            std::vector<Quat> all;
            for (const int part : kParts)
                for (const int time : {posed - 10 * FRAME, posed + 10 * FRAME})
                    all.push_back(rig.GetKavelRotation(time, rig.GetNode(part, 0), 0));
            return all;
        };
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
        const std::vector<Quat> former = turns();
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

// Whenever that is, also a frame before or behind a key of the new walk.
TEST_F(LongStand, LeavesATappingFootTheTimeToComeDown) {
    for (int later = 10; later < 60; later += 2) {
        KavMaster& rig = MakeStandingRig();
        const int tap = stand.start + later * FRAME;
        INode* const foot = rig.GetNode(part::RightLeg, 2);
        const auto place = [&](int time) { return foot->WorldMatrix(time).Translation(); };
        rig.SetKavelPosition(place(tap) + Point3(0, 0, 30), tap, foot, 1);
        WalkOn(rig);
        for (int time = tap - 4 * FRAME; time < tap + 4 * FRAME; time += FRAME)
            EXPECT_LT(Length(place(time + FRAME) - place(time)), 20) << later;
    }
}

// The body had gone on to the deleted ones, ahead of its feet. Nobody posed it there.
TEST_F(Footsteps, BehindDeletedOnesAreReachedUpright) {
    constexpr int FRAME = 160, DELETED = 2;
    constexpr float BENT = 0.72f;  // in leg lengths: runs and jumps bend the knees so far
    const float leg = rig.records.record->legs[0].totalLength;
    for (const Gait first : {Walking, Running})
        for (const Gait next : {Walking, Running, Jumping}) {
            Track().Clear();
            AddRow(first, 7);
            rig.NewFootprintKeys();
            for (int i = 0; i < DELETED; ++i) ASSERT_EQ(DeleteFootstep(rig, Track().count - 1), 0);
            AddRow(next, 3);
            rig.NewFootprintKeys();
            for (int time = 0; time <= rig.records.record->motionEndFrame; time += FRAME)
                EXPECT_GT(rig.GetNode(part::Horizontal, 0)->WorldMatrix(time).Translation().z / leg, BENT)
                    << first << " then " << next << " at frame " << time / FRAME;
        }
}

// It leaps ahead of its feet, and lands on them.
TEST_F(Footsteps, BehindALeapLeaveTheBodyOverTheFeetThatItLandsOn) {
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
    ASSERT_EQ(Track().count, 4);
    AddRow(Walking, 2);
    rig.NewFootprintKeys();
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
    const FootprintTrack track = Track();
    for (const int step : {SECOND, FIRST}) ASSERT_EQ(DeleteFootstep(rig, step), 0);
    for (const int step : {FIRST, SECOND}) {
        const Matrix3& place = track.matrices[step];
        core->SetTime(track.EntryOf(step).start);
        SetFSAddSide(track.sides[step]);
        ASSERT_TRUE(rig.AddFootprint(place.Translation(), 0, place, 0));
    }
    rig.NewFootprintKeys();
    const std::vector<Point3> now = places();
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
    for (LimbRecord& arm : rig.records.record->arms)
        for (LimbKeyRecord& key : arm.keys.records.EditAll()) key.joint[ElbowOrKnee] -= 0.3f;
    const int start = Track().EntryOf(STEP).start;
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
    std::vector<float> ahead;  // of the left hand, the right one
    for (int time = start; time < start + LATER; time += FRAME)
        ahead.push_back(rig.GetNode(part::RightArm, 3)->WorldMatrix(time).Translation().x -
                        rig.GetNode(part::LeftArm, 3)->WorldMatrix(time).Translation().x);
    const auto [least, most] = std::ranges::minmax(ahead);
    EXPECT_LT(least, -10);
    EXPECT_GT(most, 10);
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
        if (count == 8) {
            ASSERT_EQ(DeleteFootstep(rig, 7), 0);
        }
        run_script(
            "com.footstepMode = true; steps = (kavel.getNode com #footprints).controller\n"
            "last = kavel.getKey steps 7; one = kavel.getKey steps 6\n"
            "one.duration = last.time + last.duration - one.time; com.footstepMode = false");
        const int end = Track().GetEndTime();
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
    row.actualStrideHeight1 = row.actualStrideHeight2 = 0.2f * rig.records.record->legs[0].totalLength;
    AddRow(Walking, 8);
    rig.NewFootprintKeys();
    ASSERT_TRUE(rig.SetEulerActive(part::Turn, 0));
    AddRow(Walking, 4);
    rig.NewFootprintKeys();
    EXPECT_EQ(rig.records.record->turnKeys.eulerMode, 1);
    const auto heightAt = [&](int t) {
        return rig.GetNode(part::Turn, 0)->WorldMatrix(t).Translation().z /
               rig.records.record->legs[0].totalLength;
    };
    for (int t = FRAME; t < Track().GetEndTime(); t += FRAME) {
        EXPECT_LT(std::abs(heightAt(t + FRAME) - 2 * heightAt(t) + heightAt(t - FRAME)), 0.03f) << t / FRAME;
        if (t > Track().EntryOf(3).start && t < Track().EntryOf(10).start) {
            EXPECT_GT(heightAt(t + FRAME) - heightAt(t), -0.004f) << t / FRAME;
        }
    }
}

// On a slope and backwards up stairs, too: the knee behind would straighten for a frame and bend again.
TEST_F(Footsteps, ThatLeadUpNeverLetTheBodySink) {
    constexpr int RATE = 24, FRAME = 200;
    constexpr float LEVEL = 0.006f;  // in leg lengths
    SetFrameRate(RATE);
    const float leg = rig.records.record->legs[0].totalLength, rise = 0.2f * leg;
    for (const float stride : {0.75f, -0.5f}) {
        SCOPED_TRACE(stride);
        Track().Clear();
        MultFprintParams& row = *GetMultFprintParams(Walking);
        row.paramStrideLength1 = row.paramStrideLength2 = stride;
        row.actualStrideHeight1 = row.actualStrideHeight2 = rise;
        AddRow(Walking, 8);
        for (int i = 0; stride > 0 && i < Track().count; ++i)
            TiltFootstep(Track(), i, Unit(Vec{-rise, stride * leg, 0}));
        rig.NewFootprintKeys();
        const auto heightAt = [&](int time) {
            return rig.GetNode(part::Horizontal, 0)->WorldMatrix(time).Translation().z / leg;
        };
        for (int t = Track().EntryOf(3).start; t < Track().EntryOf(6).start; t += FRAME)
            EXPECT_GT(heightAt(t + FRAME) - heightAt(t), -LEVEL) << "at frame " << t / FRAME;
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
    for (int t = Track().EntryOf(3).start; t < Track().EntryOf(8).start; t += FRAME) {
        Point3 change = bodyAt(t + 2 * FRAME) - bodyAt(t) * 2 + bodyAt(t - 2 * FRAME);
        change.z = 0;
        EXPECT_LT(Length(change), 2) << t / FRAME;
    }
}

TEST_F(Footsteps, AreAppendedAfterCreationAtTheCurrentTimeHasEnded) {
    AddRow(Walking, 4);
    rig.SetFSCreateState(1);
    rig.SetFSCreateState(0);
    AddAhead(300, 0, 0);
    EXPECT_GT(Track().EntryOf(4).start, Track().EntryOf(3).start);
}

TEST_F(Footsteps, AreCreatedForOneRigAtATime) {
    AddRow(Walking, 4);
    KavMaster& other = MakeWalkingRig();
    rig.SetFSAppendState(1);
    other.SetFSAppendState(1);
    EXPECT_EQ(rig.GetFSAppendState(), 0);
    EXPECT_EQ(other.GetFSAppendState(), 1);
    other.SetFSAppendState(0);
    EXPECT_EQ(other.GetFSAppendState(), 0);
}

TEST_F(Footsteps, PlacedOneByOneLeadAlongACurve) {
    AddRow(Walking, 2);
    const float radius = 400, stride = 0.7f * rig.records.record->legs[0].totalLength;
    const float halfWidth = rig.records.record->pelvisDims[CentreToHip];
    for (int i = 1; i <= 12; ++i) {
        const float heading = float(i) * stride / radius;
        const float r = radius + (GetFSAddSide() == 1 ? -halfWidth : halfWidth);
        AddAhead(r * std::sin(heading), radius - r * std::cos(heading), heading);
    }
    rig.NewFootprintKeys();
    EXPECT_EQ(Track().count, 14);
    ExpectSoundGait(*rig.records.record);
}

// Nobody reaches the second one while he stands on the first.
TEST_F(Footsteps, OutOfReachAreReachedOnceThereIsTime) {
    constexpr int LATER = 30 * 160;
    AddAhead(0, 0, 0);
    AddAhead(2.5f * rig.records.record->legs[0].totalLength, 0, 0);
    rig.NewFootprintKeys();
    Track().Select(1, true);
    HostUser::DragKeys(GetNodeControl(rig, part::Footprints, 0), {LATER});
    ExpectSoundGait(*rig.records.record);
}

// The user clicks in a viewport, seen from above.
class ClickedFootsteps : public Footsteps {
  protected:
    ClickedFootsteps() {
        view->SetView(ViewExp::TOP, ViewExp::StandardView(ViewExp::TOP));
        view->Frame(nullptr);
    }
    ~ClickedFootsteps() override { core->ReleaseView(view); }

    // Where a place on the ground lies in the picture.
    IPoint2 PixelOf(float x, float y) {
        Point2 pixel;
        view->Graphics()->SetTransform(Matrix3());
        EXPECT_TRUE(view->Graphics()->ToPixel(Point3(x, y, 0), pixel));
        return IPoint2(int(pixel.x), int(pixel.y));
    }
    void Press(float x, float y) {
        const IPoint2 at = PixelOf(x, y);
        User::Mouse(view->Window(), WM_LBUTTONDOWN, at.x, at.y);
    }
    void Click(float x, float y) {
        Press(x, y);
        User::Mouse(view->Window(), WM_LBUTTONUP, 0, 0);
    }

    ViewExp* view = core->ActiveView();
};

TEST_F(ClickedFootsteps, FollowOneAnotherOnAlternatingSides) {
    constexpr int FRAME = 160;
    SetFSAddSide(0);
    core->SetTime(10 * FRAME);
    rig.SetFSCreateState(1);
    EXPECT_EQ(rig.GetFSCreateState(), 1);
    for (int i = 0; i < 5; ++i) Click(float(20 * i), i % 2 ? -8 : 8);
    ASSERT_EQ(Track().count, 5);
    for (int i = 0; i < 5; ++i) {
        SCOPED_TRACE(i);
        EXPECT_EQ(Track().sides[i], (i + 1) % 2);
        EXPECT_NEAR(Track().positions[i].x, 20 * i, 2);
        EXPECT_NEAR(Track().positions[i].z, i % 2 ? 8 : -8, 2);
        EXPECT_EQ(Track().EntryOf(i).start, (10 + 15 * i) * FRAME);
    }
    core->SetTool(Interface::TOOL_SELECT);
    EXPECT_EQ(rig.GetFSCreateState(), 0);

    // Each click is a step of its own; one that is given up leaves nothing.
    theHold.Undo();
    EXPECT_EQ(Track().count, 4);
    rig.SetFSAppendState(1);
    Press(200, 0);
    EXPECT_EQ(Track().count, 5);
    User::Mouse(view->Window(), WM_RBUTTONDOWN, 0, 0);
    EXPECT_EQ(Track().count, 4);
    EXPECT_EQ(GetFootstepCreationSettings().insertIndex, 4);
    LeaveFootstepCreation(rig);
    EXPECT_EQ(rig.GetFSAppendState(), 0);
    EXPECT_EQ(core->CurrentMode()->ID(), Interface::TOOL_MOVE);
}

TEST_F(ClickedFootsteps, EndWithFootstepMode) {
    constexpr int MOTION_PANEL = 4;
    for (bool hasPanel : {false, true}) {
        if (hasPanel) core->Select(rig.GetNode(part::Horizontal, 0)), HostUser::ShowTask(MOTION_PANEL);
        rig.EnterMode(ModeFootstep, true);
        rig.SetFSCreateState(1);
        rig.ExitMode(ModeFootstep, true);
        Click(0, 8);
        EXPECT_EQ(Track().count, 0) << hasPanel;
        Track().Clear();
        core->SetTool(Interface::TOOL_SELECT);
    }
}

TEST_F(ClickedFootsteps, AreRefusedWhereTheyCantBe) {
    rig.SetFSAppendState(1);
    Click(0, 0);  // behind nothing
    EXPECT_EQ(Track().count, 0);
    EXPECT_EQ(rig.GetFSAppendState(), 0);

    AddRow(Walking, 4);
    rig.SetFSAppendState(1);
    FootstepTimingOf(Walking).air = FootstepTimingOf(Walking).ground / 2;
    Click(100, 0);
    EXPECT_EQ(Track().count, 4);

    view->SetView(ViewExp::FRONT, ViewExp::StandardView(ViewExp::FRONT));
    ResetFootstepTimings();
    rig.SetFSAppendState(1);
    Click(100, 0);  // on an upright grid
    EXPECT_EQ(Track().count, 4);
}

// Timing that follows from a stride lets a person walk: two feet down for a short time, one foot for the
// rest.
TEST_F(Footsteps, TakeTheirTimingFromTheirStrides) {
    constexpr int FRAME = 160, CYCLE = 15 * FRAME;
    const float leg = 90;
    for (float stride : {0.0f, 0.3f, 0.75f, 1.0f, 2.0f, 5.0f}) {
        SCOPED_TRACE(stride);
        const FootstepTiming walk = ComputeAutoTiming(Walking, leg, stride * leg, CYCLE);
        EXPECT_EQ(walk.ground - walk.air, CYCLE);
        EXPECT_GE(walk.air, 2 * FRAME);
        EXPECT_LT(2 * walk.air, walk.ground);
        const FootstepTiming run = ComputeAutoTiming(Running, leg, stride * leg, CYCLE);
        EXPECT_EQ(run.ground + run.air, CYCLE);
        EXPECT_GE(run.ground, 2 * FRAME);
        EXPECT_GT(run.air, 0);
        const float small = leg / 1000;
        EXPECT_EQ(ComputeAutoTiming(Running, small, stride * small, CYCLE).ground, run.ground);
    }
}

TEST_F(Footsteps, OfARowChangeEvenlyFromFirstToLast) {
    AddRow(Walking, 2);
    MultFprintParams& row = *GetMultFprintParams(Walking);
    row.numFootsteps = 6;
    row.interpTiming = 1;
    row.paramStrideLength2 = 1.25f;
    row.actualStrideHeight2 = 10;
    rig.AddMultipleFootprints(row);
    ASSERT_EQ(Track().count, 8);
    const float leg = rig.records.record->legs[0].totalLength;
    for (int i = 0; i < 6; ++i) {
        SCOPED_TRACE(i);
        EXPECT_NEAR(Track().positions[i + 2].x - Track().positions[i + 1].x, (0.75f + 0.1f * float(i)) * leg,
                    0.01f);
        EXPECT_NEAR(Track().positions[i + 2].y - Track().positions[i + 1].y, 2 * i, 0.01f);
    }
}

// A script can't choose the last one's times: they were none, and the row was refused.
TEST_F(Footsteps, OfTheFirstRowChangeTheirTimesAsItsCyclesSay) {
    MultFprintParams& row = *GetMultFprintParams(Walking);
    row.numFootsteps = 6;
    row.autoTiming = 0;
    row.interpTiming = 1;
    row.cycle2 = 2 * row.cycle1;
    ASSERT_TRUE(ValidateMultipleFootprints(rig, row));
    rig.AddMultipleFootprints(row);
    EXPECT_GT(Track().EntryOf(5).start - Track().EntryOf(4).start, row.cycle1);
}

TEST_F(Footsteps, CanComeBeforeAllOthers) {
    AddRow(Jumping, 4);
    for (StepList& steps : Track().sideLists)
        for (StepEntry& step : steps) step.start += 100000;
    const float first = Track().positions[0].x;
    MultFprintParams& row = *GetMultFprintParams(Jumping);
    row.numFootsteps = 4;
    row.multiInsertInTime = 1;
    rig.AddMultipleFootprints(row);
    ASSERT_EQ(Track().count, 8);
    EXPECT_EQ(Track().EntryOf(0).start, 0);
    EXPECT_NEAR(Track().positions[3].x, first - row.actualStrideLength1, 0.01f);
    EXPECT_NEAR(Track().positions[1].x, first - 2 * row.actualStrideLength1, 0.01f);
}

TEST_F(Footsteps, LeaveEachFootAFrameInTheAir) {
    constexpr int FRAME = 160, GROUND = 5 * FRAME;
    AddRow(Jumping, 4);
    const int next = 2, side = Track().sides[next];
    const int lifted = Track().EntryOf(0).End(), landed = Track().EntryOf(next).start;
    ASSERT_EQ(Track().sides[0], side);
    const auto fits = [&](int start) {
        return Track().CanPlaceFootstep(start, start + GROUND - 1, next, side);
    };
    EXPECT_FALSE(fits(lifted));
    EXPECT_TRUE(fits(lifted + FRAME));
    EXPECT_TRUE(fits(landed - GROUND - FRAME));
    EXPECT_FALSE(fits(landed - GROUND)) << "it would stand here and there";
}

// The first of those that had motion is reached from another place.
TEST_F(Footsteps, LeadIntoARun) {
    core->SetTime(100 * 160);
    AddRow(Running, 6);
    rig.NewFootprintKeys();
    core->SetTime(10 * 160);
    SetFSAddSide(1 - Track().sides[0]);
    GetMultFprintParams(Running)->multiInsertInTime = 1;
    AddRow(Running, 5);
    rig.NewFootprintKeys();
    EXPECT_EQ(Track().count, 11);
    ExpectSoundGait(*rig.records.record, LegReach::AsFarAsItGoes);
}

// A trial leaves nothing, and tells which footstep has no time.
TEST_F(Footsteps, AreTriedOutBeforeTheyAreMade) {
    AddRow(Running, 6);
    MultFprintParams& row = *GetMultFprintParams(Running);
    row.multiInsertInTime = 1;
    row.numFootsteps = 20;
    core->SetTime(Track().EntryOf(3).start + 160);
    const RigImage before(rig);
    User::log.clear();
    EXPECT_FALSE(ValidateMultipleFootprints(rig, row));
    EXPECT_EQ(User::log.size(), 1u);
    ExpectSame(before, RigImage(rig));
    row.multiInsertInTime = 0;
    EXPECT_TRUE(ValidateMultipleFootprints(rig, row));
}

// Scripts ask for anything.
TEST_F(Footsteps, SurviveNonsense) {
    std::mt19937 random(1);
    const auto pick = [&](auto... values) {
        const float list[] = {float(values)...};
        return list[random() % std::size(list)];
    };
    const float nothing = std::numeric_limits<float>::quiet_NaN(), most = std::numeric_limits<float>::max();
    for (int round = 0; round < 60; ++round) {
        SCOPED_TRACE(round);
        if (round % 4 == 0) Track().Clear();
        GetFootstepCreationSettings().gait = int(pick(0, 1, 1, 2, 2, 3, 3, 7));
        SetFSAddSide(int(pick(0, 1, 1, 5)));
        rig.SetFSGroundDuration(int(pick(-1000, 0, 1, 960, 2880, 1e6)));
        rig.SetFSAirDuration(int(pick(-5000, 0, 1, 480, 1e6)));
        core->SetTime(int(pick(-1600, 0, 3200, 32000)));
        MultFprintParams row;
        row.numFootsteps = int(pick(-3, 0, 1, 2, 5, 9));
        row.cycle1 = int(pick(-100, 0, 1, 2400, 2e9));
        row.cycle2 = int(pick(0, 2400));
        row.paramStrideLength1 = pick(0, 0.75, -2, most, nothing);
        row.paramStrideLength2 = pick(0, 0.75);
        row.autoTiming = int(random() % 2);
        row.interpTiming = int(random() % 2);
        row.alternate = int(random() % 2);
        row.multiInsertInTime = int(random() % 2);
        ValidateMultipleFootprints(rig, row);
        rig.AddMultipleFootprints(row);
        Matrix3 place;
        place.SetTranslation(Point3(pick(0, 50, nothing), 0, 0));
        rig.AddFootprint(Point3(), 0, place, int(pick(-1, 0, 1, 99)));

        rig.NewFootprintKeys();
        for (const StepList& steps : Track().sideLists)
            for (const StepEntry& step : steps) EXPECT_TRUE(step.start >= 0 && step.duration > 0);
        Matrix3 pose;
        Interval valid;
        EvaluateNodeAtTime(rig, core->GetTime(), pose, valid, 1, part::Horizontal, 0);
        EXPECT_TRUE(std::isfinite(pose.Translation().x + pose.Translation().z));
    }
}

}  // namespace
}  // namespace kavel
