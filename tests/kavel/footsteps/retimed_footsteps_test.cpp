// Footsteps come earlier or later, and last longer or less long: the rig is where they are in time.
#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "kavel/engine/math/scalars.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/all_key_lists.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/animate.h"
#include "platform/host/script/parser.h"
#include "tests/fixtures/seen_motion.h"
#include "tests/kavel/footsteps/walking_rig.h"

namespace kavel {
namespace {

TEST_F(WalkingRig, FollowsNewTimesAlsoBehindItsFigure) {
    const auto putTimeIn = [&] {
        MouseEdit drag("Insert Time");
        drag.Start({&Control()});
        drag.Step([&] { Control().InsertTime(33 * FRAME, 12 * FRAME); });
        drag.Accept();
    };
    putTimeIn();
    const SeenMotion expected(rig);
    theHold.Undo();
    EnterFigureMode(rig);
    putTimeIn();
    ExitFigureMode(rig, false);
    ExpectScaled(SeenMotion(rig), expected, 1, 0.1f);
}

// A hand was keyed on a layer, between the swings, and a foot slides, a little into the ground.
TEST_F(WalkingRig, MovesTheSameWhenAllOfItComesLater) {
    constexpr int LATER = 4 * FRAME;
    INode *hand = rig.GetNode(part::LeftArm, 3), *foot = rig.GetNode(part::LeftLeg, 2);
    const auto placeAt = [](INode* node, int time) { return node->WorldMatrix(time).Translation(); };
    const StepList& steps = Track().sideLists[1];
    const int swing = steps[2].start + 5 * FRAME, slide = steps[3].End() - 5 * FRAME;
    rig.SetPlantedKey(steps[3].start + 5 * FRAME, foot);
    rig.SetSlidingKey(slide, foot);
    rig.SetKavelPosition(placeAt(foot, slide) + Point3(8, 0, -0.3f), slide, foot, 1);
    rig.CreateLayer(1, "arms");
    for (int time : {0, swing, Track().GetEndTime()}) rig.SetKey(time, hand, 0, 0, 0);
    rig.SetKavelPosition(placeAt(hand, swing) + Point3(10, 10, 60), swing, hand, 1);
    rig.CollapseAtLayer(0);

    std::vector<Point3> places;
    for (int time = 0; time < Track().GetEndTime(); time += FRAME)
        for (INode* node : {hand, foot}) places.push_back(placeAt(node, time));
    Select(0, Track().count - 1);
    HostUser::DragKeys(&Control(), {FRAME, LATER});
    for (std::size_t i = 0; i < places.size(); ++i) {
        const int frame = int(i / 2) + LATER / FRAME;
        INode* node = i % 2 ? foot : hand;
        EXPECT_LT(Length(placeAt(node, frame * FRAME) - places[i]), 0.1f) << node->Name() << " at " << frame;
    }
}

// They would come a little nearer to one another with each change of the rate.
TEST_F(WalkingRig, KeepsTheTimesOfItsKeysAtAnotherFrameRate) {
    const auto timesBeforeTheEdit = [this] {
        std::vector<int> times;
        for (const Key& key : rig.records.record->horizontalKeys.track->keys)
            if (key.time < Track().EntryOf(6).start) times.push_back(key.time);
        return times;
    };
    const std::vector<int> before = timesBeforeTheEdit();
    SetFrameRate(60);
    Select(9, 9);
    HostUser::DragKeys(&Control(), {2 * FRAME});
    EXPECT_EQ(timesBeforeTheEdit(), before);
}

// The footsteps alone give another way there.
TEST_F(WalkingRig, GoesAsBeforeFarFromAnEditAtAnotherFrameRate) {
    SetFrameRate(15);
    rig.NewFootprintKeys();
    SetFrameRate(60);
    const SeenMotion before(rig, 0, 45);
    Select(9, 9);
    Drag(Interface::TOOL_MOVE, {1, 0, 0});
    ExpectScaled(SeenMotion(rig, 0, 45), before, 1, 0.1f);
}

// Its way, which the footsteps alone give, is rounded to other frames there. Taken for one that was posed
// beside it, the body would stay where it was, and leave its feet behind.
TEST_F(WalkingRig, FollowsAFootstepThatGetsAnotherTimeAtAnyFrameRate) {
    std::vector<Point3> places;
    for (const int rate : {30, 24, 25, 60}) {
        SetFrameRate(30);
        run_script(R"(jumper = (kavel.createNew 180 0 [0, 0, 0]).controller
            row = kavel.getMultipleFSParams #jump
            row.numFootsteps = 5
            jumper.footstepMode = true
            kavel.addMultipleFootprints jumper row
            kavel.newFootprintKeys jumper
            jumper.footstepMode = false)");
        SetFrameRate(rate);
        const std::string frame = std::to_string(55 * rate / 30) + "f";
        run_script(
            ("(kavel.getKey (kavel.getNode jumper #footprints).controller 4).time = " + frame).c_str());
        INode* const body = run_script("kavel.getNode jumper #horizontal")->as_node();
        for (int i = 0; i <= 11; ++i) {
            const Point3 place = body->WorldMatrix(5 * i * FRAME).Translation();
            if (rate == 30) places.push_back(place);
            EXPECT_LT(std::abs(place.x - places[i].x), 15) << 5 * i << " at " << rate;
        }
    }
    SetFrameRate(30);
}

// Swings beside it are made anew, and with them the body's way.
TEST_F(WalkingRig, KeepsAStandingFootLiftedWhenFootstepsComeMuchEarlier) {
    constexpr int EARLIER = 8 * FRAME;
    constexpr float HIGHER = 25;
    INode* const foot = rig.GetNode(part::RightLeg, 2);
    const StepEntry step = Track().sideLists[0][3];
    const auto heightAt = [&](int time) { return foot->WorldMatrix(time).Translation().z; };
    const int time = RoundToFrame(step.End()) - 6 * FRAME;
    Matrix3 lifted = foot->WorldMatrix(time);
    lifted.SetTranslation(lifted.Translation() + Point3(0, 0, HIGHER));
    {
        const AnimateScope animate(true);
        foot->SetWorldMatrix(time, lifted);
    }
    const float height = heightAt(time);
    Select(3, Track().count - 1);
    HostUser::DragKeys(&Control(), {-EARLIER});
    EXPECT_NEAR(heightAt(time - EARLIER), height, 1);
}

// Also where its key meets one of the gait: another foot leaves just as this one lands, or both keys come to
// lie in one frame.
TEST_F(WalkingRig, StaysAsLowAsItIsPosedWhenItsFootstepsGetOtherTimes) {
    constexpr int STEP = 3;
    constexpr float LOWER = 10;
    INode* const body = rig.GetNode(part::Vertical, 0);
    const auto lowest = [&] {
        float height = INFINITY;
        for (int time = 0; time <= Track().GetEndTime(); time += FRAME)
            height = std::min(height, body->WorldMatrix(time).Translation().z);
        return height;
    };
    const int landing = Track().EntryOf(STEP).start, next = Track().EntryOf(STEP + 1).start;
    const int together = Track().EntryOf(STEP - 1).End() - landing;
    const struct {
        int posed, later;
    } cases[] = {
        {landing, together}, {landing + FRAME, together}, {next, -together}, {next + 10 * FRAME, 3 * FRAME}};
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message()
                     << "posed at " << c.posed / FRAME << ", " << c.later / FRAME << " later");
        theHold.Begin();
        rig.SetKavelPosition(rig.GetKavelPosition(c.posed, body) - Point3(0, 0, LOWER), c.posed, body, 1);
        theHold.Accept("Pose");
        const float before = lowest();
        Select(STEP, STEP);
        HostUser::DragKeys(&Control(), {c.later});
        EXPECT_NEAR(lowest(), before, 0.1f * LOWER);
        theHold.Undo();
        theHold.Undo();
    }
}

// Only the steps to them take longer. The ones behind them come later, as they were recorded.
TEST_F(WalkingRig, StandsAsItWasRecordedBehindARest) {
    constexpr int LATER = 30 * FRAME, STEP = 3;
    run_script(
        "com = (findNode \"Kavel01\").controller\n"
        "kavel.convertToFreeForm com keyPerFrame:true; kavel.convertToFootSteps com keyPerFrame:true");
    ForEachKeyList(*rig.records.record, [](auto& list) {
        for (Key& key : list.track->keys.EditAll()) key.posedBy = PosedBy::Recording;
    });
    const auto countKeys = [this](int step) {
        const StepEntry& stand = Track().EntryOf(step);
        const KeyTrack& keys = *rig.records.record->legs[Track().sides[step]].keys.track;
        return keys.FindKeyAfterTime(stand.End()) - keys.FindKeyAtOrAfterTime(stand.start);
    };
    std::vector<int> former;
    for (int step = STEP; step < Track().count; ++step) former.push_back(countKeys(step));
    Select(STEP, Track().count - 1);
    HostUser::DragKeys(&Control(), {LATER});
    for (int step = STEP; step < Track().count; ++step)
        EXPECT_EQ(countKeys(step), former[step - STEP]) << step;
}

// The body is still behind it then, and comes down.
TEST_F(WalkingRig, ReachesAFootstepThatComesEarlier) {
    Select(3, 3);
    HostUser::DragKeys(&Control(), {-3 * FRAME});
    ExpectSoundGait(*rig.records.record);
}

// Feet that come to land together, or pass each other, leave the time of a pose for a while.
TEST_F(WalkingRig, ShowsItsPosesAgainOnceFootstepsAreBackInTime) {
    INode& hand = *rig.GetNode(part::RightArm, 3);
    const std::string find = "(findNode \"" + std::string(hand.Name()) + "\")";
    run_script("(findNode \"Kavel01\").controller.footstepMode = false");
    for (const int frame : {44, 53, 62, 80})
        run_script(("within animate:true time:" + std::to_string(frame) + "f { p = " + find +
                    ".position; kavel.setTransform " + find +
                    " #pos [p[1] + 10, p[2] - 20, p[3] + 50] true }")
                       .c_str());
    run_script("(findNode \"Kavel01\").controller.footstepMode = true");
    const auto getHands = [&] {
        std::vector<Point3> places;
        for (int t = 30 * FRAME; t < 100 * FRAME; t += FRAME) {
            const Point3 body = rig.GetNode(part::Spine, 0)->WorldMatrix(t).Translation();
            places.push_back(hand.WorldMatrix(t).Translation() - body);
        }
        return places;
    };
    const std::vector<Point3> posed = getHands();
    const auto moveThereAndBack = [&](int first, int last, int frames) {
        SCOPED_TRACE(first * 100 + frames);
        for (const int way : {frames, -frames}) {
            Select(first, last);
            HostUser::DragKeys(&Control(), {way * FRAME});
        }
        const std::vector<Point3> now = getHands();
        for (std::size_t i = 0; i < posed.size(); ++i)
            EXPECT_LT(Length(now[i] - posed[i]), 5) << "frame " << 30 + i;
    };
    for (const int footstep : {2, 3, 4, 5}) {
        for (const int frames : {3, 8, -8}) moveThereAndBack(footstep, footstep, frames);
        moveThereAndBack(footstep, Track().count - 1, 15);
    }
}

// It waits for long before it lands there.
TEST_F(WalkingRig, TakesItsPosesToALandingThatComesMuchLater) {
    constexpr int STEP = 5, LATER = 30;
    const KeyTrack& arm = *rig.records.record->arms[0].keys.track;
    const int landing = Track().EntryOf(STEP).start;
    run_script("(findNode \"Kavel01\").controller.footstepMode = false");
    const std::string find = "(findNode \"" + std::string(rig.GetNode(part::RightArm, 3)->Name()) + "\")";
    for (const int frame : {landing / FRAME + 3, landing / FRAME + 6})
        run_script(("within animate:true time:" + std::to_string(frame) + "f { p = " + find +
                    ".position; kavel.setTransform " + find +
                    " #pos [p[1] + 10, p[2] - 20, p[3] + 50] true }")
                       .c_str());
    run_script("(findNode \"Kavel01\").controller.footstepMode = true");
    Select(STEP, Track().count - 1);
    HostUser::DragKeys(&Control(), {LATER * FRAME});
    EXPECT_EQ(std::ranges::count_if(arm.keys,
                                    [&](const Key& key) {
                                        return key.posedBy == PosedBy::Animator &&
                                               key.time >= landing + LATER * FRAME;
                                    }),
              2);
}

// It comes over that foot as soon as ever: far behind it, it would sink.
TEST_F(WalkingRig, StandsUprightOnItsLastFootstepHoweverLongThatLasts) {
    const int last = Track().count - 1;
    const auto lowest = [&] {
        float height = INFINITY;
        for (int t = Track().EntryOf(last - 1).start; t <= Track().GetEndTime(); t += FRAME)
            height = std::min(height, rig.GetNode(part::Horizontal, 0)->WorldMatrix(t).Translation().z);
        return height;
    };
    const float before = lowest();
    for (const int frames : {20, 60, -80}) {
        Select(last, last);
        Track().startSelected.Clear(last);
        HostUser::DragKeys(&Control(), {frames * FRAME});
        EXPECT_GT(lowest(), 0.98f * before) << frames;
    }
}

// A key of the foot that comes a frame behind its landing would leave a footstep that is too short: an edit
// of any other one would be refused for it.
TEST_F(WalkingRig, StandsLongEnoughForTheNextEditWhereverKeysOfItsFeetGo) {
    Value* const shortest = run_script(R"(
        rig = (kavel.createNew 180 0 [0, 0, 0]).controller
        rig.footstepMode = true
        row = kavel.getMultipleFSParams #jump
        row.numFootsteps = 6
        kavel.addMultipleFootprints rig row
        kavel.newFootprintKeys rig
        rig.footstepMode = false
        liftOff = kavel.getKey (kavel.getNode rig #lleg).controller 6
        liftOff.time = liftOff.time - 4f
        steps = (kavel.getNode rig #footprints).controller
        shortest = 9f
        for i in range 1 6 { if (kavel.getKey steps i).duration < shortest { shortest = (kavel.getKey steps i).duration } }
        shortest)");
    EXPECT_EQ(shortest->as_time(), 2 * FRAME);
}

// A footstep comes so late that both feet are in the air for a frame: the hips stopped there, or went back.
TEST_F(WalkingRig, WalksOnWhereItLeavesTheGroundForAFrame) {
    SkeletonRecord& record = *rig.records.record;
    for (const int step : {2, 3, 4}) {
        Select(step, step);
        HostUser::DragKeys(&Control(),
                           {Track().EntryOf(step - 1).End() + FRAME - Track().EntryOf(step).start});
        Vec former, formerWay;
        for (int time = 0; time <= Track().GetEndTime(); time += FRAME) {
            EvaluatePosture(record, time);
            const Vec place = Level(record.comMatrix.origin - Point()), way = place - former;
            if (time >= 2 * FRAME) {
                EXPECT_LT(Length(way - formerWay), 0.035 * GetLegLength(record))
                    << step << " " << time / FRAME;
            }
            former = place;
            formerWay = way;
        }
        theHold.Undo();
    }
}

// Nothing stays of a drag that the rig can't follow, and the user hears why.
TEST_F(WalkingRig, RefusesImpossibleTimes) {
    const struct {
        const char* name;
        int footstep, frames;
        const char* told;
    } drags[] = {{"before time zero", 0, -5, "before time 0"},
                 {"onto the same foot's last one", 6, -25, "overlap"}};
    for (const auto& drag : drags) {
        SCOPED_TRACE(drag.name);
        Select(drag.footstep, drag.footstep);
        const RigImage before(rig);
        User::log.clear();
        HostUser::DragKeys(&Control(), {drag.frames * FRAME});
        ExpectSame(before, RigImage(rig));
        ASSERT_EQ(User::log.size(), 1u);
        EXPECT_NE(User::log[0].text.find(drag.told), std::string::npos) << User::log[0].text;
    }
}

}  // namespace
}  // namespace kavel
