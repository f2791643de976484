// Whatever the user does with footsteps that have motion, the rig goes on walking on them, and undo brings
// everything back.
#include <algorithm>
#include <cmath>
#include <functional>
#include <string>

#include "kavel/engine/gait/footstep_com_keys.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/gait/key_setting.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/structure/part_keys.h"
#include "kavel/engine/structure/rotation_mode.h"
#include "kavel/footsteps/footstep_commands.h"
#include "kavel/footsteps/footstep_rows.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/animate.h"
#include "platform/host/script/parser.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/seen_motion.h"
#include "tests/kavel/footsteps/walking_rig.h"

namespace kavel {
namespace {

TEST_F(WalkingRig, FollowsEveryEditOfItsFootsteps) {
    const auto move = [&](Point3 by) { return [=, this] { Drag(Interface::TOOL_MOVE, by); }; };
    const auto turn = [&](float degrees) {
        return [=, this] { Drag(Interface::TOOL_ROTATE, {0, 0, degrees}); };
    };
    const auto shift = [&](int frames) {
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
             MouseEdit drag("Scale Time");
             drag.Start({&Control()});
             drag.Step([&] { Control().ScaleTime(Interval(3 * FRAME, 25 * FRAME), 1.39f); });
             drag.Accept();
             EXPECT_EQ(Track().GetEndTime() % FRAME, 0);
         }},
    };
    for (const Edit& edit : edits) {
        SCOPED_TRACE(edit.name);
        Select(edit.first, edit.last);
        ExpectStepUndoable(rig, edit.run);
        ExpectSoundGait(*rig.records.record, LegReach::AsFarAsItGoes);
        theHold.Undo();
    }
}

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

TEST_F(WalkingRig, SwingsItsArmsRightRoundAfterEveryEdit) {
    LimbKeyList& arm = rig.records.record->arms[0].keys;
    ASSERT_TRUE(SetPartRotationMode(*rig.records.record, part::RightArm, 1, 0));
    const std::size_t turned = arm.records.size() / 2;
    for (std::size_t k = turned; k < arm.records.size(); ++k) arm.records.Edit(k).upperEuler[2] += kTwoPi;
    const float before = arm.records[turned - 1].upperEuler[2], after = arm.records[turned].upperEuler[2];
    const Edit edits[] = {
        {"the gait changes", 3, 3, [&] { HostUser::DragKeys(&Control(), {-3 * FRAME}); }},
        {"new footsteps", 0, 0,
         [&] {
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
        EXPECT_NEAR(arm.records.back().upperEuler[2], after, 1);
    }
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

// At the next key it would turn back, and slide.
TEST_F(WalkingRig, LeavesAFootTurnedThatIsTurnedWhereItStands) {
    const StepEntry step = Track().sideLists[1][1];
    INode* const foot = rig.GetNode(part::LeftLeg, 2);
    const int time = step.start + 8 * FRAME, later = time + 3 * FRAME;
    const Matrix3 before = foot->WorldMatrix(time);
    Matrix3 turned = before * RotateZMatrix(0.4f);
    turned.SetTranslation(before.Translation());
    const AnimateScope animate(true);
    foot->SetWorldMatrix(time, turned);
    const Matrix3 after = foot->WorldMatrix(later);
    EXPECT_LT(Length(after.Translation() - before.Translation()), 1);
    EXPECT_LT(Length(after.Row(1) - turned.Row(1)), 0.05f);
}

// Until it leaves its footstep, as any other does. With one toe it came down meanwhile.
TEST_F(WalkingRig, KeepsItsFirstFootLiftedHoweverManyToesThatHas) {
    constexpr float HIGHER = 20;
    for (const int toes : {1, 2}) {
        KavMaster& walker = MakeWalkingRig(4, {.toes = toes, .toeLinks = 1});
        const int side = walker.records.record->footsteps.sides[0];
        INode* const foot = walker.GetNode(side ? part::LeftLeg : part::RightLeg, 2);
        const auto heightAt = [&](int frame) { return foot->WorldMatrix(frame * FRAME).Translation().z; };
        const float height = heightAt(10);
        walker.SetKavelPosition(foot->WorldMatrix(0).Translation() + Point3(0, 0, HIGHER), 0, foot, 1);
        EXPECT_NEAR(heightAt(10), height + HIGHER, 1) << toes << " toes";
    }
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

TEST_F(WalkingRig, GoesThroughItsKeysAsTheseWereSetToWhenItsFootstepsAreMovedFar) {
    constexpr float TENSION = 40, BALANCE = 0.5f;
    HorizontalKeyList& path = rig.records.record->horizontalKeys;
    for (Key& key : path.track->keys.EditAll()) key.tcb.tension = TENSION;
    for (HorizontalKeyRecord& key : path.records.EditAll()) key.balanceFactor = BALANCE;
    for (int i = 5; i < Track().count; ++i) {
        Select(i, i);
        Drag(Interface::TOOL_MOVE, {0, 150, 0});
    }
    for (const Key& key : path.track->keys) EXPECT_EQ(key.tcb.tension, TENSION) << key.time / FRAME;
    for (const HorizontalKeyRecord& key : path.records) EXPECT_EQ(key.balanceFactor, BALANCE);
}

// The body comes down a little where a hip is lower, and not further with each key.
TEST_F(WalkingRig, KeepsItsHeightWhenSwayingHipsAreKeyedAgain) {
    const AnimateScope animate(true);
    INode* const hips = rig.GetNode(part::Pelvis, 0);
    for (int i = 0; i < 12; ++i)
        hips->SetWorldMatrix(i * 10 * FRAME,
                             RotateXMatrix(i % 2 ? 0.14f : -0.14f) * hips->WorldMatrix(i * 10 * FRAME));
    const SeenMotion before(rig, 0, 110);
    for (int i = 0; i < 12; ++i) rig.SetKey(i * 10 * FRAME, hips, 0, 0, 0);
    ExpectScaled(SeenMotion(rig, 0, 110), before, 1, 0.3f);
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

// The body is still behind it then, and comes down.
TEST_F(WalkingRig, ReachesAFootstepThatComesEarlier) {
    Select(3, 3);
    HostUser::DragKeys(&Control(), {-3 * FRAME});
    ExpectSoundGait(*rig.records.record);
}

// While only one foot is turned, the body faces aside.
TEST_F(WalkingRig, LandsOnFootstepsThatAreTurnedRoundOneAfterTheOther) {
    rig.SetFSGaitMode(Jumping);
    rig.AddMultipleFootprints(*GetMultFprintParams(Jumping));
    rig.NewFootprintKeys();
    for (const int footstep : {Track().count - 2, Track().count - 1}) {
        Select(footstep, footstep);
        Drag(Interface::TOOL_ROTATE, {0, 0, 180});
    }
    ExpectSoundGait(*rig.records.record);
}

// As recorded bodies go, and those that were keyed.
TEST_F(WalkingRig, GoesOnBesideItsPathWhenTheGaitChanges) {
    constexpr float BESIDE = 12;
    SkeletonRecord& record = *rig.records.record;
    for (HorizontalKeyRecord& key : record.horizontalKeys.records.EditAll()) key.position.z += BESIDE;
    RefitComKeysToFootsteps(record);
    const auto placesOfKeys = [&record] {
        std::vector<float> places;
        for (const HorizontalKeyRecord& key : record.horizontalKeys.records) places.push_back(key.position.z);
        return places;
    };
    const std::vector<float> before = placesOfKeys();
    const auto [least, most] = std::ranges::minmax(before);
    for (const int earlier : {3, 5}) {
        SCOPED_TRACE(earlier);
        Select(3, 3);
        HostUser::DragKeys(&Control(), {-earlier * FRAME});
        const std::vector<float> after = placesOfKeys();
        EXPECT_GT(std::ranges::min(after), least - 3);
        EXPECT_LT(std::ranges::max(after), most + 3);
        theHold.Undo();
    }
}

// The body comes down to where its legs reach a footstep far away, but only for as long as that is there,
// whatever is edited meanwhile.
TEST_F(WalkingRig, MovesAsBeforeOnceAFootstepIsBack) {
    const SeenMotion before(rig, 30, 110);
    const auto showFootsteps = [this] {
        core->Select(rig.GetNode(part::Footprints, 0));
        core->SetLevel(1);
    };
    const auto scaleFigure = [&](float ratio) {
        EnterFigureMode(rig);
        rig.SetHeight(ratio * rig.GetHeight(), 1);
        ExitFigureMode(rig, false);
        showFootsteps();
    };
    const auto setLegLinks = [&](int links) {
        EnterFigureMode(rig);
        rig.SetNumLinks(part::RightLeg, links);
        ExitFigureMode(rig, false);
        showFootsteps();
    };
    const std::function<void()> edits[] = {
        [] {},
        [&] { scaleFigure(1.1f), scaleFigure(1 / 1.1f); },
        [&] { setLegLinks(4), setLegLinks(3); },
        [&] {
            const std::string file = testing::TempDir() + "far.kav";
            ASSERT_TRUE(rig.SaveKavFile(file.c_str(), false, false, nullptr, nullptr));
            ASSERT_TRUE(rig.LoadStpFile(file.c_str(), true, false, false, false, false, false, false, false,
                                        false, false, nullptr, nullptr));
            showFootsteps();
        },
        [&] {
            SkeletonRecord& record = *rig.records.record;
            EvaluatePosture(record, 80 * FRAME, 1);
            SetPartKeyAtTime(record, part::Pelvis, 80 * FRAME, SetKeyAndUpdate, LinkTrackSet::All());
        },
    };
    constexpr float TOLERANCE = 5;  // a foot may swing a little otherwise
    for (const auto& edit : edits) {
        SCOPED_TRACE(&edit - edits);
        for (const int footstep : {5, 6}) {
            Select(footstep, footstep);
            Drag(Interface::TOOL_MOVE, {60, 0, 10});
            edit();
            Select(footstep, footstep);
            Drag(Interface::TOOL_MOVE, {-60, 0, -10});
        }
        ExpectScaled(SeenMotion(rig, 30, 110), before, 1, TOLERANCE);
    }
}

// Feet that come to land together, or pass each other, leave the time of a pose for a while.
TEST_F(WalkingRig, ShowsItsPosesAgainOnceFootstepsAreBackInTime) {
    INode& hand = *rig.GetNode(part::RightArm, 3);
    const std::string find = "(findNode \"" + std::string(hand.Name()) + "\")";
    run_script("(findNode \"Kavel01\").controller.footstepMode = false");
    for (const int frame : {44, 53, 62, 80})
        run_script(("within animate:true time:" + std::to_string(frame) + "f { p = " + find +
                    ".position; kavel.setTransform " + find + " #pos [p[1] + 10, p[2] - 20, p[3] + 50] true }")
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

// Without a moment on both feet, stairs are climbed in leaps.
TEST_F(WalkingRig, ClimbsStairsAsBeforeOnceAFootstepLastsAsLongAgain) {
    const float leg = rig.records.record->legs[0].totalLength;
    for (int i = 2; i < Track().count; ++i) {
        Select(i, Track().count - 1);
        Drag(Interface::TOOL_MOVE, {0, 0, 0.2f * leg});
    }
    const SeenMotion before(rig, 30, 110);
    Track().ClearSelection();
    Track().endSelected.Set(4);
    for (const int later : {-4, 4}) HostUser::DragKeys(&Control(), {later * FRAME});
    ExpectScaled(SeenMotion(rig, 30, 110), before, 1, 0.03f * leg);
}

TEST_F(WalkingRig, LeavesFootstepsWhereTheyAreThatItsLegsDontReach) {
    Select(5, 5);
    Drag(Interface::TOOL_MOVE, {150, 0, 0});
    const std::vector<Point> before = Track().positions;
    EnterFigureMode(rig);
    rig.SetNumLinks(part::RightLeg, 4);
    ExitFigureMode(rig, false);
    for (int i = 0; i < Track().count; ++i) EXPECT_LT(Distance(Track().positions[i], before[i]), 1) << i;
}

// Nothing is left to be fitted for the next edit, be it of a footstep or of a leg's key far away.
TEST_F(WalkingRig, StaysAsItIsWhenItIsFittedAgain) {
    auto* leg = GetNodeControl(rig, part::LeftLeg, 2);
    for (const Point3& way : {Point3(25, 0, 0), Point3(-13, 5, 0), Point3(48, -5, 0)}) {
        SCOPED_TRACE(way.x);
        Select(3, 3);
        Drag(Interface::TOOL_MOVE, way);
        const SeenMotion before(rig, 0, 90);
        Drag(Interface::TOOL_MOVE, {0.001f, 0, 0});
        ExpectScaled(SeenMotion(rig, 0, 90), before, 1, 0.3f);
        Track().ClearSelection();
        HostUser::ClickTrack(leg, leg->GetKeyTime(leg->NumKeys() - 3), SELECT_ON | SELECT_CLEAR_FIRST);
        for (int frames : {1, -1}) HostUser::DragKeys(leg, {frames * FRAME});
        EXPECT_TRUE(User::log.empty());  // nothing was refused
        ExpectScaled(SeenMotion(rig, 0, 90), before, 1, 0.3f);
    }
}

// Long strides take the body down, evenly and only for as long as they are long.
TEST_F(WalkingRig, SinksIntoLungesAndStandsUpAgain) {
    const SkeletonRecord& record = *rig.records.record;
    const float standing = record.legs[0].totalLength + record.legs[0].hand.size[AnkleHeight];
    const auto lowest = [&](float fastest) {
        float low = standing, former = standing;
        for (int time = 0; time <= Track().GetEndTime(); time += FRAME) {
            EvaluatePosture(*rig.records.record, time, 1);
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
    for (int edits = 0; edits < 3; ++edits) theHold.Undo();

    const int before = Track().count - 1;
    MultFprintParams row = *GetMultFprintParams(Walking);
    row.paramStrideLength1 = row.paramStrideLength2 = 1.9f * row.paramStrideLength1;
    SetFSAddSide(1 - Track().sides[before]);
    rig.AddMultipleFootprints(row);
    rig.NewFootprintKeys();
    EXPECT_LT(lowest(0.07f), 0.75f);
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
        theHold.Undo();
    }
}

TEST_F(WalkingRig, StandsStillWhereItEndsOnBothFeet) {
    SkeletonRecord& record = *rig.records.record;
    const int last = Track().count - 1, before = last - 1, touchDown = Track().EntryOf(last).start;
    const auto prolong = [&](int step, int time) {
        Select(step, step);
        Track().startSelected.Clear(step);
        HostUser::DragKeys(&Control(), {time});
    };
    prolong(last, 100 * FRAME);
    prolong(before, Track().EntryOf(last).End() - Track().EntryOf(before).End());
    const LimbRecord& leg = record.legs[Track().sides[before]];
    const auto heelHeight = [&](int time) {
        EvaluatePosture(record, time, 1);
        return leg.hand.worldMatrix.origin.y / leg.totalLength;
    };
    const int settled = touchDown + 10 * FRAME, end = Track().GetEndTime();
    for (int time = settled; time < end; time += 5 * FRAME)
        EXPECT_NEAR(heelHeight(time), heelHeight(settled), 0.02f) << "at frame " << time / FRAME;
}

// The body goes back over the other foot.
TEST_F(WalkingRig, FlingsNoLegBackThatLeavesJustBeforeTheEnd) {
    constexpr float kJerk = 20;
    SkeletonRecord& record = *rig.records.record;
    ClearAllKeyLists(record);
    SetFootsteps(record, Running, 7);
    GenerateFootstepAnimation(record);
    const int last = Track().count - 1;
    const int leg = Track().sides[last] == 0 ? part::RightLeg : part::LeftLeg;
    const auto footAt = [&](int t) { return rig.GetNode(leg, 2)->WorldMatrix(t).Translation(); };
    for (const int frames : {18, 20, 40}) {
        Select(last - 1, last - 1);
        Track().startSelected.Clear(last - 1);
        HostUser::DragKeys(&Control(), {frames * FRAME});
        ASSERT_GT(Track().EntryOf(last - 1).End(), Track().EntryOf(last).End());
        for (int t = Track().EntryOf(last).End(); t < Track().GetEndTime() + FRAME; t += FRAME)
            EXPECT_LT(Length(footAt(t + FRAME) + footAt(t - FRAME) - 2 * footAt(t)), kJerk)
                << frames << " longer, at frame " << t / FRAME;
        theHold.Undo();
    }
}

// The user may drag it frame by frame until the last foot leaves first, and back again.
TEST_F(WalkingRig, EndsTheSameHoweverManyDragsMakeAFootstepLonger) {
    constexpr int FRAMES = 20, MOVED = 12;  // the other foot stayed behind by 60
    const int step = Track().count - 2;
    const auto prolong = [&](int frames, int drags) {
        for (int i = 0; i < drags; ++i) {
            Select(step, step);
            Track().startSelected.Clear(step);
            HostUser::DragKeys(&Control(), {frames * FRAME});
        }
    };
    const int start = Track().EntryOf(step).start / FRAME, frames = Track().GetEndTime() / FRAME - start;
    const SeenMotion before(rig, start, frames);
    prolong(FRAMES, 1);
    ASSERT_GT(Track().EntryOf(step).End(), Track().EntryOf(step + 1).End());
    const SeenMotion atOnce(rig, start, frames + FRAMES);
    theHold.Undo();
    prolong(1, FRAMES);
    ExpectScaled(SeenMotion(rig, start, frames + FRAMES), atOnce, 1, MOVED);
    prolong(-1, FRAMES);
    ExpectScaled(SeenMotion(rig, start, frames), before, 1, MOVED);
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
        ExpectUndoable(rig, edit.run);
        ExpectSoundGait(*rig.records.record, LegReach::AsFarAsItGoes);
        theHold.Undo();
    }
    Select(3, 5);
    rig.BendFootprints(0.5f);
    EXPECT_NEAR(Track().headings[9] - Track().headings[2], 1.5f, 1e-4f);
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

TEST_F(WalkingRig, GetsMotionForNewFootstepsBetweenOthers) {
    // Two strides in the time and place that the last ones leave.
    const float stride = Track().positions[5].x - Track().positions[4].x;
    Select(6, 9);
    HostUser::DragKeys(&Control(), {30 * FRAME});
    Drag(Interface::TOOL_MOVE, {2 * stride, 0, 0});
    core->SetTime(Track().EntryOf(5).End() - 3 * FRAME);
    MultFprintParams& row = *GetMultFprintParams(Walking);
    row.numFootsteps = 2;
    row.multiInsertInTime = 1;
    SetFSAddSide(1 - Track().sides[5]);
    EXPECT_TRUE(ValidateMultipleFootprints(rig, row));
    rig.AddMultipleFootprints(row);
    EXPECT_EQ(Track().count, 12);
    EXPECT_FALSE(Track().activeSteps.Test(6));
    row.multiInsertInTime = 0;  // others come behind the last one
    rig.AddMultipleFootprints(row);
    ExpectUndoable(rig, [&] { rig.NewFootprintKeys(); });
    ExpectSoundGait(*rig.records.record, LegReach::AsFarAsItGoes);

    // Once all have theirs, what was posed on them stays.
    ClearPartAnimation(*rig.records.record, part::RightArm, 0);
    const RigImage posed(rig);
    rig.NewFootprintKeys();
    ExpectSame(posed, RigImage(rig));
}

class LeapingRig : public WalkingRig {
  protected:
    static constexpr int LAST = 4;  // before the leap

    void ExpectSoundOnNewFootstep(int framesLater) {
        core->SetTime(Track().EntryOf(LAST).End() + framesLater * FRAME);
        GetFootstepCreationSettings().createAtCurrentTime = true;
        SetFSAddSide(Track().sides[LAST]);
        Matrix3 place = Track().matrices[LAST];
        place.SetTranslation(place.Translation() + Point3(30, 0, 0));
        ASSERT_TRUE(rig.AddFootprint(place.Translation(), 0, place, 0));
        rig.NewFootprintKeys();
        ExpectSoundGait(*rig.records.record, LegReach::AsFarAsItGoes);
    }
};

// No key lies between the two that the foot stands on.
TEST_F(LeapingRig, StepsOntoANewFootstepWithinAFrame) {
    Select(LAST + 1, 9);
    HostUser::DragKeys(&Control(), {40 * FRAME});
    ExpectSoundOnNewFootstep(1);
}

TEST_F(LeapingRig, StandsOnANewFootstepWhereItFlewHighest) {
    Select(LAST + 1, LAST + 1);
    DeleteFootsteps(rig, SelectedFootsteps);
    Select(LAST + 1, 8);
    HostUser::DragKeys(&Control(), {30 * FRAME});
    ExpectSoundOnNewFootstep(10);
}

// Recorded jumps have keys in the air. A foot that lands between two of them parts the flight.
TEST_F(WalkingRig, RisesNoHigherThanItHasTimeTo) {
    SkeletonRecord& record = *rig.records.record;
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
