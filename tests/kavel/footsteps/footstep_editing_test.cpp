// Whatever the user does with footsteps that have motion, the rig goes on walking on them, and undo brings
// everything back.
#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <string>

#include "kavel/engine/gait/footstep_com_keys.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/gait/footstep_update.h"
#include "kavel/engine/gait/key_setting.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/host_points.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limb_pivots.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footstep_frames.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/part_keys.h"
#include "kavel/engine/structure/rotation_mode.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/footsteps/footprint_control.h"
#include "kavel/footsteps/footstep_commands.h"
#include "kavel/footsteps/footstep_rows.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/drag.h"
#include "platform/host/host_user.h"
#include "platform/host/script/parser.h"
#include "platform/windows/user.h"
#include "tests/fixtures/gait_checks.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"
#include "tests/fixtures/seen_motion.h"

namespace kavel {
namespace {

class WalkingRig : public RigTest {
  protected:
    WalkingRig() {
        GetFootstepCreationSettings() = FootstepCreationSettings();
        ResetFootstepTimings();
        core->Select(rig.GetNode(part::Footprints, 0));
        HostUser::ShowTask(MOTION_PANEL);
        core->SetLevel(1);
    }

    FootprintTrack& Track() { return rig.records.record->footsteps; }
    FootprintControl& Control() {
        return static_cast<FootprintControl&>(*GetNodeControl(rig, part::Footprints, 0));
    }
    void Select(int first, int last) {
        Track().ClearSelection();
        for (int i = first; i <= last; ++i) Track().Select(i, true);
    }
    void Drag(int tool, Point3 change) {
        ToolDrag drag(tool, &Control());
        drag.Step(change * 0.5f);
        drag.Step(change);
        drag.Accept();
    }

    // Hands don't leap, and feet go ahead alone.
    void ExpectToWalkStraightOn() {
        const Vec way = Track().positions[Track().count - 1] - Track().positions[0];
        const Point3 ahead = Normalize(ToHostPoint(Point(way)));
        const auto placeAt = [&](int part, int link, int t) {
            return rig.GetNode(part, link)->WorldMatrix(t).Translation();
        };
        for (int t = FRAME; t < Track().GetEndTime(); t += FRAME) {
            const auto handAt = [&](int t) { return placeAt(part::LeftArm, 3, t); };
            EXPECT_LT(Length(handAt(t + FRAME) + handAt(t - FRAME) - 2 * handAt(t)), 5) << t / FRAME;
            for (const int leg : {part::LeftLeg, part::RightLeg})
                EXPECT_GT(Dot(placeAt(leg, 2, t + FRAME) - placeAt(leg, 2, t), ahead), -2)
                    << "part " << leg << " at frame " << t / FRAME;
        }
    }

    static constexpr int FRAME = 160, MOTION_PANEL = 4;
    KavMaster& rig = MakeWalkingRig(8);
};

struct Edit {
    const char* name;
    int first, last;  // footsteps
    std::function<void()> run;
};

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

// It is posed freely between FALL and the next footstep.
class PosedRig : public WalkingRig {
  protected:
    static constexpr int FALL = 4;

    PosedRig() {
        Select(FALL + 1, Track().count - 1);
        HostUser::DragKeys(&Control(), {80 * FRAME});
        start = Track().EntryOf(FALL).End() / FRAME, end = Track().EntryOf(FALL + 1).start / FRAME;
        Control().SetFreeFormMode(1);
        HostUser::ClickTrack(&Control(), (start + end) / 2 * FRAME, SELECT_ON);
        Control().SetFreeFormMode(0);
        SetFootstepMode(false);
    }
    void SetFootstepMode(bool on) {
        run_script((Body() + ".controller.footstepMode = " + (on ? "true" : "false")).c_str());
    }
    std::string Body() {
        return "(findNode \"" + std::string(rig.GetNode(part::Horizontal, 0)->Name()) + "\")";
    }
    Point3 BodyAt(int frame) {
        return rig.GetNode(part::Horizontal, 0)->WorldMatrix(frame * FRAME).Translation();
    }
    void PutBody(int frame, Point3 place) {
        run_script(("within animate:true time:" + std::to_string(frame) + "f { kavel.setTransform " + Body() +
                    " #pos [" + std::to_string(place.x) + ", " + std::to_string(place.y) + ", " +
                    std::to_string(place.z) + "] true }")
                       .c_str());
    }

    int start = 0, end = 0;  // in frames
};

// It lies there on its back.
class FallingRig : public PosedRig {
  protected:
    static constexpr float LYING = 22;

    FallingRig() {
        for (const int frame : {start + 20, end - 20}) LieDown(frame);
        SetFootstepMode(true);
    }
    void LieDown(int frame) {
        const Point3 place = BodyAt(frame);
        run_script(("within animate:true time:" + std::to_string(frame) + "f { kavel.setTransform " + Body() +
                    " #rotation (quat 0 -0.7071 0 0.7071) true }")
                       .c_str());
        PutBody(frame, {place.x, place.y, LYING});
    }
    float LowestHeight() {
        float lowest = INFINITY;
        for (int t = 0; t < rig.records.record->motionEndFrame; t += FRAME)
            lowest = std::min(lowest, BodyAt(t / FRAME).z);
        return lowest;
    }
};

// The feet that swing beside it come along at once, not only when another footstep is edited. Neither that
// nor new footsteps change how it begins.
TEST_F(FallingRig, KeepsWhatIsPosedBetweenFootsteps) {
    const int last = Track().count - 1, first = start - 10, frames = end + 10 - first;
    const SeenMotion posed(rig, first, frames);
    Select(last, last);
    HostUser::DragKeys(&Control(), {4 * FRAME});
    ExpectScaled(SeenMotion(rig, first, frames), posed, 1, 0.5f);
    Matrix3 place = Track().matrices[last];
    place.SetTranslation(place.Translation() + Point3(60, 0, 0));
    SetFSAddSide(1 - Track().sides[last]);
    ASSERT_TRUE(rig.AddFootprint(place.Translation(), 0, place, 1));
    rig.NewFootprintKeys();
    ExpectScaled(SeenMotion(rig, first, frames), posed, 1, 0.5f);
}

TEST_F(FallingRig, LiesOnTheGroundHoweverLongTheFallLasts) {
    const float lowest = LowestHeight();
    for (const int later : {-30, 70}) {
        Select(FALL + 1, Track().count - 1);
        HostUser::DragKeys(&Control(), {later * FRAME});
        EXPECT_NEAR(LowestHeight(), lowest, 1) << later;
    }
}

TEST_F(FallingRig, LiesOnTheGroundWhicheverFootLeavesTheGroundLast) {
    const auto expectLie = [&](const char* edit) {
        SCOPED_TRACE(edit);
        EXPECT_LT(LowestHeight(), LYING);
        const int standing = Track().EntryOf(FALL).start / FRAME;
        for (int frame = standing; frame < end; frame += 5)
            EXPECT_LT(BodyAt(frame).z, BodyAt(0).z + 10) << frame;
    };
    FootstepKey other;
    Control().ReadKey(FALL - 1, &other);
    other.duration = (start + 2) * FRAME - other.time;
    Control().WriteKey(FALL - 1, &other);
    EXPECT_TRUE(Track().freeFormSteps.Test(FALL - 1));
    expectLie("The other foot stands longer, by a script.");
    Select(FALL, Track().count - 1);
    for (int i = 0; i < 2; ++i) HostUser::DragKeys(&Control(), {5 * FRAME});
    EXPECT_TRUE(Track().freeFormSteps.Test(FALL));
    expectLie("All behind it comes later.");
}

// It is down before and behind that, and until its new footstep has motion it lies there as it did.
TEST_F(FallingRig, StandsUpOnAFootstepThatComesThere) {
    Select(FALL + 1, Track().count - 1);
    HostUser::DragKeys(&Control(), {70 * FRAME});
    const int middle = (start + end + 70) / 2;
    SetFootstepMode(false);
    LieDown(middle);
    SetFootstepMode(true);
    const float lying = BodyAt(middle + 5).z;
    core->SetTime(middle * FRAME);
    GetFootstepCreationSettings().createAtCurrentTime = true;
    Matrix3 place = Track().matrices[FALL + 1];
    SetFSAddSide(1 - Track().sides[FALL]);
    ASSERT_TRUE(rig.AddFootprint(place.Translation(), 0, place, 0));
    EXPECT_NEAR(BodyAt(middle + 5).z, lying, 0.1f);
    ExpectUndoable(rig, [&] { rig.NewFootprintKeys(); });
    const auto lowestFrom = [&](int first, int last) {
        float height = INFINITY;
        for (int frame = first; frame <= last; ++frame) height = std::min(height, BodyAt(frame).z);
        return height;
    };
    EXPECT_LT(lowestFrom(start, middle), LYING + 1);
    const float leg = rig.records.record->legs[0].totalLength;
    EXPECT_GT(BodyAt(middle).z, 0.9f * leg);
    EXPECT_GT(rig.GetNode(part::Head, 0)->WorldMatrix(middle * FRAME).Translation().z, 1.4f * leg);
    EXPECT_LT(lowestFrom(middle + 5, end + 70), LYING + 1);
}

TEST_F(FallingRig, LiesAsItDidWhenTheFootstepsAroundItGetNewMotion) {
    const float lowest = LowestHeight();
    const int lastOfAll = Track().count - 1;
    for (const auto& [first, last] : {std::pair{FALL, FALL + 1}, {FALL, lastOfAll}, {0, lastOfAll}}) {
        Select(first, last);
        DeactivateFootsteps(rig);
        rig.NewFootprintKeys();
        EXPECT_NEAR(LowestHeight(), lowest, 1) << "from " << first << " to " << last;
    }
}

TEST_F(FallingRig, GetsUpWhereItDidWhenItFallsElsewhere) {
    const Point3 before = BodyAt(end);
    Select(FALL, FALL);
    Drag(Interface::TOOL_MOVE, Point3(0, 30, 0));
    EXPECT_LT(Length(BodyAt(end) - before), 1);
}

// Also on another point than where it left its footstep.
TEST_F(PosedRig, StandsWhereAFootIsPlantedWhenTheBodyIsLowered) {
    const bool isRight = Track().sides[FALL] == kLeftSide;  // the foot that isn't on that footstep
    INode* const foot = rig.GetNode(isRight ? part::RightLeg : part::LeftLeg, 2);
    INode* const toes = rig.GetNode(isRight ? part::RightToes : part::LeftToes, 0);
    INode* const body = rig.GetNode(part::Vertical, 0);
    const int first = (start + 1) * FRAME, planted = (start + 30) * FRAME, lowered = planted - 3 * FRAME;
    for (const int time : {first, planted}) rig.SetPlantedKey(time, foot);
    const AnimateScope animate(true);
    rig.SetKavelPosition(rig.GetKavelPosition(lowered, body) - Point3(0, 0, 20), lowered, body, 1);
    const auto placeAt = [&](int time) { return toes->WorldMatrix(time).Translation(); };
    EXPECT_LT(Length(placeAt(planted) - placeAt(first)), 2);
}

// It stays planted at its next keys, wherever the footsteps beside the period go.
TEST_F(PosedRig, StandsWhereAFootIsPlantedWhenAFootstepIsMoved) {
    INode* const foot = rig.GetNode(Track().sides[FALL] ? part::LeftLeg : part::RightLeg, 2);
    for (const int frame : {start + 10, start + 20, start + 30}) rig.SetPlantedKey(frame * FRAME, foot);
    SetFootstepMode(true);
    Select(FALL, FALL);
    Drag(Interface::TOOL_MOVE, Point3(0, 30, 0));
    const auto placeAt = [&](int frame) { return foot->WorldMatrix(frame * FRAME).Translation(); };
    for (const int frame : {start + 20, start + 30})
        EXPECT_LT(Length(placeAt(frame) - placeAt(frame - 1)), 1) << "at frame " << frame;
}

// Also when it goes on standing on another point of its sole.
TEST_F(PosedRig, SitsWithItsFootWhereItIsPlantedWhenAFootstepIsMoved) {
    INode* const foot = rig.GetNode(Track().sides[FALL] ? part::LeftLeg : part::RightLeg, 2);
    const int planted = start + 40, next = start + 45;
    for (const int frame : {start + 1, planted, next}) rig.SetPlantedKey(frame * FRAME, foot);
    for (const int frame : {start + 11, next}) PutBody(frame, BodyAt(start) - Point3(20, 0, 30));
    SetFootstepMode(true);
    Select(FALL, FALL);
    Drag(Interface::TOOL_MOVE, Point3(0, 30, 0));
    const auto placeAt = [&](int frame) { return foot->WorldMatrix(frame * FRAME).Translation(); };
    EXPECT_LT(Length(placeAt(next) - placeAt(planted)), 3);  // the ankle turns about that point
}

// Also the foot that is still on its way from the footstep before.
TEST_F(PosedRig, HoldsItsFeetFromTheSameMomentWhenItLastsLonger) {
    const std::array feet = {rig.GetNode(part::LeftLeg, 2), rig.GetNode(part::RightLeg, 2)};
    for (INode* foot : feet) rig.SetPlantedKey((start + 1) * FRAME, foot);
    const auto placesAt = [&](int frame) {
        return std::array{feet[0]->WorldMatrix(frame * FRAME).Translation(),
                          feet[1]->WorldMatrix(frame * FRAME).Translation()};
    };
    const auto before = placesAt(start + 1);
    SetFootstepMode(true);
    Select(FALL + 1, Track().count - 1);
    HostUser::DragKeys(&Control(), {40 * FRAME});
    for (const int frame : {start, start + 1, start + 2, start + 3})
        for (int i = 0; i < 2; ++i)
            EXPECT_LT(Length(placesAt(frame)[i] - before[i]), 10)
                << "foot " << i << " at frame " << frame - start;
}

// In a fall, say, after which only one footstep follows.
TEST_F(WalkingRig, GoesOnInFreeFormBehindAFootstepThatIsAddedThere) {
    SkeletonRecord& record = *rig.records.record;
    const int last = Track().count - 1;
    Select(last, last);
    HostUser::DragKeys(&Control(), {70 * FRAME});
    const int landing = Track().EntryOf(last).start, time = landing - 35 * FRAME;
    Control().SetFreeFormMode(1);
    HostUser::ClickTrack(&Control(), time, SELECT_ON);
    Control().SetFreeFormMode(0);
    EvaluatePosture(record, landing + 2 * FRAME, 1);
    EXPECT_GT(record.comMatrix.origin.y, 0.95f * record.legs[0].totalLength)
        << "it no longer lands from a jump";
    EvaluatePosture(record, time, 1);
    OffsetComPosition(record, 0, -50, 0, time);
    SetPartKeyAtTime(record, part::Vertical, time, SetKeyAndUpdate, LinkTrackBit(0));
    const auto seen = [&] {
        INode* foot = rig.GetNode(Track().sides[Track().count - 1] ? part::LeftLeg : part::RightLeg, 2);
        const Point3 body = rig.GetNode(part::Horizontal, 0)->WorldMatrix(time).Translation();
        const Point3 stand = foot->WorldMatrix(landing + 5 * FRAME).Translation();
        return std::array{body.z, stand.x, stand.z};
    };
    const auto before = seen();

    const int liftOff = Track().EntryOf(last - 1).End();
    rig.SetPlantedKey(liftOff + 10 * FRAME,
                      rig.GetNode(Track().sides[last - 1] ? part::LeftLeg : part::RightLeg, 2));
    EXPECT_EQ(Track().EntryOf(last - 1).End(), liftOff) << "it stands on, but on no footstep";
    EXPECT_NEAR(seen()[0], before[0], 1);

    // So late that the foot has no key left on its way to the last one.
    core->SetTime(landing - 22 * FRAME);
    GetFootstepCreationSettings().createAtCurrentTime = true;
    Matrix3 place = Track().matrices[last - 1];
    place.SetTranslation(place.Translation() + Point3(0, 0, 40));
    SetFSAddSide(1 - Track().sides[last - 1]);
    ASSERT_TRUE(rig.AddFootprint(place.Translation(), 0, place, 0));
    ExpectUndoable(rig, [&] { rig.NewFootprintKeys(); });
    EXPECT_TRUE(Track().IsInFreeFormPeriod(time));
    const auto after = seen();
    for (size_t i = 0; i < before.size(); ++i) EXPECT_NEAR(after[i], before[i], 1) << i;
}

// The leg swings to it and on as it did, and not by the way that it took over the gap, and so does the other.
TEST_F(WalkingRig, WalksAsBeforeOnADeletedFootstepThatIsPutBack) {
    constexpr int STEP = 5;
    const int side = Track().sides[STEP], time = Track().EntryOf(STEP).start;
    const Matrix3 place = Track().matrices[STEP];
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

// While some footsteps have no motion yet, the others can be moved too: the rig catches up with all of them
// at once.
TEST_F(WalkingRig, CatchesUpWithMovedFootsteps) {
    SetFSAddSide(1 - Track().sides[9]);
    rig.AddMultipleFootprints(*GetMultFprintParams(Walking));
    Select(4, 4);
    Drag(Interface::TOOL_MOVE, {-5, 12, 0});
    rig.NewFootprintKeys();
    EXPECT_EQ(Track().count, 14);
    ExpectSoundGait(*rig.records.record, LegReach::AsFarAsItGoes);
}

// What is seen after an edit stays, whatever is edited next.
TEST_F(WalkingRig, IsLeftAsTheNextEditFindsIt) {
    struct PoseEdit {
        const char* name;
        Gait gait;
        int part, link, frame;
        std::function<void(KavMaster&, INode*, int time)> run;
    };
    const auto move = [](Point3 by) {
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
        KavMaster& person = MakeRig();
        SkeletonRecord& record = *person.records.record;
        SetFootsteps(record, edit.gait, 7);
        GenerateFootstepAnimation(record);
        person.evaluation.evalValid = 0;
        const AnimateScope animate(true);
        edit.run(person, person.GetNode(edit.part, edit.link), edit.frame * FRAME);
        const SeenMotion before(person, 0, 80);
        UpdateFootstepMotion(record, -1, -1);
        person.evaluation.evalValid = 0;
        ExpectScaled(SeenMotion(person, 0, 80), before, 1, 0.5f);
    }
}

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
        const int start = Track().EntryOf(deletion.first == 0 ? deletion.last + 1 : 0).start,
                  end = Track().EntryOf(deletion.last == 9 ? deletion.first - 1 : 9).End();
        const Point3 places[] = {bodyAt(start), bodyAt(end - 1)};
        Select(deletion.first, deletion.last);
        ExpectStepUndoable(rig, [&] { DeleteFootsteps(rig, SelectedFootsteps); });
        EXPECT_EQ(Track().count, 10 - (deletion.last - deletion.first + 1));
        EXPECT_EQ(GetFSAddSide(), 1 - Track().sides[Track().count - 1]);
        EXPECT_LT(Length(bodyAt(start) - places[0]), 1.5f);  // it comes down as far as the legs reach
        EXPECT_LT(Length(bodyAt(end - 1) - places[1]), 1);
        ExpectSoundGait(*rig.records.record, LegReach::AsFarAsItGoes);

        // An edit that changes nothing changes nothing.
        const SharedList<LimbKeyRecord> leg = rig.records.record->legs[0].keys.records;
        UpdateFootstepMotion(*rig.records.record, 0, Track().count - 1);
        for (size_t k = 0; k < leg.size(); ++k)
            EXPECT_NEAR(rig.records.record->legs[0].keys.records[k].joint[ElbowOrKnee],
                        leg[k].joint[ElbowOrKnee], 0.05f)
                << k;
        theHold.Undo();
    }
    DeleteFootsteps(rig, AllFootsteps);
    EXPECT_EQ(Track().count, 0);
    EXPECT_EQ(rig.records.record->freeForm, 1);
    theHold.Undo();

    // New ones go without a trace, but never all of them, nor one that has motion.
    User::log.clear();
    rig.AddMultipleFootprints(*GetMultFprintParams(Walking));
    DeleteFootsteps(rig, SelectedFootsteps);
    Select(9, 10);
    DeleteFootsteps(rig, SelectedFootsteps);
    EXPECT_EQ(User::log.size(), 2u);
    EXPECT_EQ(Track().count, 14);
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
    const Point3 middle = (Track().matrices[7].Translation() + Track().matrices[8].Translation()) / 2;
    EXPECT_NEAR(bodyAt(end).x, middle.x, 5);
    EXPECT_NEAR(bodyAt(end).y, middle.y, 5);
}

// It can't leap over all of them.
TEST_F(WalkingRig, GoesOnAsPosedWhereManyFootstepsGo) {
    const auto places = [&] {
        std::vector<Point3> places;
        for (int t = 0; t <= Track().GetEndTime(); t += FRAME)
            for (auto [part, link] :
                 {std::pair(part::Horizontal, 0), {part::LeftLeg, 2}, {part::RightLeg, 2}})
                places.push_back(rig.GetNode(part, link)->WorldMatrix(t).Translation());
        return places;
    };
    const std::vector<Point3> before = places();
    Select(3, 6);
    ExpectStepUndoable(rig, [&] { DeleteFootsteps(rig, SelectedFootsteps); });
    EXPECT_EQ(Track().count, 6);
    const std::vector<Point3> after = places();
    for (size_t i = 0; i < before.size(); ++i)
        EXPECT_LT(Length(after[i] - before[i]), 5) << "frame " << i / 3 << ", node " << i % 3;
}

// No time is left for the steps on those that are gone.
TEST_F(WalkingRig, WalksOnWhereFootstepsMoveIntoAGap) {
    const Point3 gap = ToHostPoint(Track().positions[3]) - ToHostPoint(Track().positions[5]);
    ASSERT_EQ(Track().EntryOf(5).start - Track().EntryOf(3).start, 30 * FRAME);
    Select(3, 4);
    DeleteFootsteps(rig, SelectedFootsteps);
    Select(3, 7);
    run_script(
        "kavel.moveKeys (kavel.getNode (findNode \"Kavel01\").controller #footprints).controller -30f "
        "#selection");
    Drag(Interface::TOOL_MOVE, gap);
    ExpectSoundGait(*rig.records.record);
    ExpectToWalkStraightOn();
}

// They come one by one, and far from the others until then.
TEST_F(WalkingRig, StaysUprightWhereGapsAreClosed) {
    run_script(R"(
        function addRow count gait stride rise {
            rig.footstepMode = true
            row = kavel.getMultipleFSParams gait
            row.numFootsteps = count
            row.paramStrideLength1 = stride
            row.paramStrideLength2 = stride
            row.actualStrideHeight1 = rise
            row.actualStrideHeight2 = rise
            kavel.addMultipleFootprints rig row
        }
        function closeGap first count {
            kavel.newFootprintKeys rig
            steps = (kavel.getNode rig #footprints).controller
            from = kavel.getKey steps (first + count)
            to = kavel.getKey steps first
            time = to.time - from.time
            way = [to.transform[4][1] - from.transform[4][1], 0, to.transform[4][3] - from.transform[4][3]]
            for i in range 1 count { delete (kavel.getKey steps first) }
            for i in range 1 (keyCount steps) { (kavel.getKey steps i).selected = i >= first }
            kavel.moveKeys steps time #selection
            for i in range first (keyCount steps) {
                step = kavel.getKey steps i
                m = step.transform
                step.transform = matrix3 m[1] m[2] m[3] [m[4][1] + way[1], m[4][2], m[4][3] + way[3]]
            }
            rig.footstepMode = false
        })");
    const struct {
        const char* name;
        const char* edit;
        float lowest;  // of the body over the lower footsteps, in its height at the start
    } gaps[] = {
        {"between walking and running", "addRow 9 #walk 0.77 0; addRow 6 #run 1.2 0; closeGap 4 4", 0.8f},
        {"between jumps", "addRow 12 #jump 1.0 0; closeGap 6 6", 0.8f},
        {"before stairs", "addRow 6 #walk 0.75 0; addRow 4 #walk 0.5 18; closeGap 5 2", 0.85f},
        {"on stairs", "addRow 5 #walk 0.5 (0 - 18); addRow 6 #walk 0.6 0; closeGap 4 2", 0.85f},
    };
    for (const auto& gap : gaps) {
        SCOPED_TRACE(gap.name);
        run_script("rig = (kavel.createNew 180 0 [0, 0, 0]).controller");
        run_script(gap.edit);
        INode* const body = run_script("kavel.getNode rig #horizontal")->as_node();
        SkeletonRecord& record = *GetNodeMaster(body)->records.record;
        const auto bodyAt = [&](int t) { return body->WorldMatrix(t).Translation(); };
        for (int t = 0; t <= record.footsteps.GetEndTime(); t += FRAME) {
            const float ground = GetLowerFootstepHeightAt(record.footsteps, t, GetLegLength(record));
            EXPECT_GT(bodyAt(t).z - ground, gap.lowest * bodyAt(0).z) << "frame " << t / FRAME;
            EXPECT_GT(bodyAt(t).x, -5) << "frame " << t / FRAME;
        }
    }
}

TEST_F(WalkingRig, GetsMotionForNewFootstepsAfterOthersMovedIntoAGap) {
    Select(3, 4);
    DeleteFootsteps(rig, SelectedFootsteps);
    const int last = Track().count - 1;
    rig.AddMultipleFootprints(*GetMultFprintParams(Walking));
    Select(3, last);
    run_script(
        "kavel.moveKeys (kavel.getNode (findNode \"Kavel01\").controller #footprints).controller -30f "
        "#selection");
    rig.NewFootprintKeys();
    const Point3 body = rig.GetNode(part::Horizontal, 0)->WorldMatrix(Track().GetEndTime()).Translation();
    const Point3 footstep = ToHostPoint(Track().positions[Track().count - 1]);
    EXPECT_LT(std::hypot(body.x - footstep.x, body.y - footstep.y), 30);
}

// The feet would go on as far as they did on the way to those that are gone.
TEST_F(WalkingRig, WalksOnWhereLaterFootstepsTakeThePlaceOfOthers) {
    const int count = Track().count;
    ASSERT_EQ(Track().EntryOf(3).start, 45 * FRAME);
    Select(3, 5);
    DeleteFootsteps(rig, SelectedFootsteps);
    run_script(
        "com = (findNode \"Kavel01\").controller; com.footstepMode = true\n"
        "last = kavel.getKey (kavel.getNode com #footprints).controller 3\n"
        "kavel.fsAddSide = if last.side == #right { 1 } else { 0 }\n"
        "row = kavel.getMultipleFSParams #walk; row.numFootsteps = 3; row.multiInsertInTime = true\n"
        "within time:49f { kavel.addMultipleFootprints com row }; row.multiInsertInTime = false\n"
        "kavel.newFootprintKeys com; com.footstepMode = false");
    ASSERT_EQ(Track().count, count);
    ExpectToWalkStraightOn();
}

// It carries a box that has a motion of its own. New footsteps bring new swings of its arms, but only there.
TEST_F(WalkingRig, CarriesWhatItHoldsWhereFootstepsStay) {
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
    const auto expectHeld = [&](const char* edit, int until) {
        for (int t = 0; t <= until; t += FRAME)
            ASSERT_LT(Length(hand->WorldMatrix(t).Translation() - box->WorldMatrix(t).Translation()), 0.5f)
                << edit << ", at frame " << t / FRAME;
    };
    expectHeld("none", Track().GetEndTime());
    Select(8, 9);
    DeleteFootsteps(rig, SelectedFootsteps);
    expectHeld("the last ones go", Track().GetEndTime());
    theHold.Undo();
    rig.AddMultipleFootprints(*GetMultFprintParams(Walking));
    rig.NewFootprintKeys();
    expectHeld("others follow", Track().EntryOf(8).End() - FRAME);
}

// Its spine is as the last key has it up to the end.
TEST_F(WalkingRig, StepsWhereItDidAllTheWayWhenOneKeyBendsIt) {
    run_script(
        "spine = kavel.getNode (findNode \"Kavel01\").controller #spine\n"
        "kavel.selectKeys spine.controller 1f 300f; kavel.deleteKeys spine.controller #selection");
    const int end = Track().GetEndTime();
    INode* const foot = rig.GetNode(part::LeftLeg, 2);
    std::vector<Point3> before;
    for (int t = 0; t <= end; t += FRAME) before.push_back(foot->WorldMatrix(t).Translation());
    INode* const spine = rig.GetNode(part::Spine, 0);
    const Quat bend = QFromAngAxis(0.5f, Point3(0, 1, 0));
    rig.SetKavelRotation(Quat(spine->WorldMatrix(0)) * bend, 0, spine, true);
    for (int t = 0; t <= end; t += FRAME)
        EXPECT_LT(Length(foot->WorldMatrix(t).Translation() - before[t / FRAME]), 3) << "frame " << t / FRAME;
}

TEST_F(WalkingRig, KeepsAFootAboveTheGroundThatLostAllItsFootsteps) {
    Select(3, 9);
    DeleteFootsteps(rig, SelectedFootsteps);
    const int side = Track().sideLists[0].size() == 1 ? 0 : 1, only = Track().sideLists[side][0].step;
    Select(only, only);
    DeleteFootsteps(rig, SelectedFootsteps);
    ASSERT_TRUE(Track().sideLists[side].empty());
    ExpectSoundGait(*rig.records.record, LegReach::AsFarAsItGoes);
}

TEST_F(WalkingRig, StaysOnASlopeWhenFootstepsGo) {
    constexpr float SLOPE = 0.2f, HUNDREDTH = 1.8f;  // of the height
    FootprintTrack& track = Track();
    for (int i = 0; i < track.count; ++i) {
        track.matrices[i] = RotateYMatrix(-std::atan(SLOPE));
        track.positions[i].y = SLOPE * track.positions[i].x;
        track.matrices[i].SetTranslation(ToHostPoint(track.positions[i]));
    }
    SkeletonRecord& record = *rig.records.record;
    GenerateFootstepAnimation(record);
    const auto expectFeetAbove = [&] {
        for (int t = track.GetStartTime(); t <= track.GetEndTime(); t += FRAME) {
            EvaluatePosture(record, t, 1);
            RunForwardKinematics(record, true);
            for (LimbRecord& leg : record.legs)
                for (int corner = 1; corner <= 6; ++corner) {
                    const Point point = GetFootPivotPosition(leg, corner, 0, 0, false);
                    EXPECT_GT(point.y - SLOPE * point.x, -HUNDREDTH) << "at frame " << t / FRAME;
                }
        }
    };
    expectFeetAbove();
    const Matrix3 before = track.matrices[5];
    Select(0, 1);
    DeleteFootsteps(rig, SelectedFootsteps);
    EXPECT_TRUE(track.matrices[3].Equals(before, 1e-3f));
    expectFeetAbove();
}

// Before the leg's first key nothing holds the foot, though it is posed as in that key.
TEST_F(WalkingRig, KeepsAFootThatTouchesDownLateWhenOthersGo) {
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
    ClearAllKeyLists(*rig.records.record);
    GenerateFootstepAnimation(*rig.records.record);
    Select(9, 9);
    DeleteFootsteps(rig, SelectedFootsteps);
    ExpectSoundGait(*rig.records.record);
}

}  // namespace
}  // namespace kavel
