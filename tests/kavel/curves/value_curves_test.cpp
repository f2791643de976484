// Function curves of a rig in the hands of a curve editor's user.
#include "kavel/curves/value_curve.h"

#include <algorithm>
#include <cstdlib>

#include "kavel/curves/curve_handler.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/rotation_mode.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/workbench/curve_display.h"
#include "kavel/workbench/key_writers.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/drag.h"
#include "platform/host/track_view/track_view.h"
#include "platform/windows/window.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

// Works on curves as a user of the curve editor does: selects a point, drags, scales or types, and
// then reads the curve and the nodes to see that the rig went where the curve says and nothing
// else moved. Show must bring a curve up to date before it is used, which ValueAt and Select do by
// themselves. Places takes matrices before and after an edit, and Apart gives the largest
// difference between them. The kind of curve, its limits and the layer handles come from the
// global curveDisplay, which the fixture resets together with the Escape key.
constexpr unsigned ONLY = SELECT_ON | SELECT_CLEAR_FIRST;
constexpr int FRAME = 160;

class ValueCurves : public RigTest {
  protected:
    ~ValueCurves() override {
        // Escape is held down to bend stretches, and one test ends with it still pressed. Released
        // here, it can't change the drags of the next test.
        User::Key(VK_ESCAPE, false);
        curveDisplay = {};
    }
    static KavSlaveControl& Track(KavMaster& rig, int part, int link = 0) {
        return *GetTrackControl(rig, part, link);
    }
    // As the curve editor does before anybody can work on it.
    static ValueBaseCurve& Show(KavSlaveControl& track) {
        float low = 0, high = 0;
        // The extents themselves aren't wanted; the call is made because it readies the curve that
        // GetCurve returns.
        track.GetFCurveExtents(PlainDimension(), low, high, 0);
        return *static_cast<ValueBaseCurve*>(track.curveHandler->GetCurve());
    }
    static float ValueAt(KavSlaveControl& track, int t, int axis) { return Show(track).GetValueAt(t)[axis]; }
    // Clicks exactly where the curve stands at that time, so the value is read first. Anything but
    // a single point hit counts as a failure.
    static bool Select(KavSlaveControl& track, int t, int axis) {
        return HostUser::ClickCurve(&track, {t, ValueAt(track, t, axis)}, ONLY) == 1;
    }
    // Where the nodes of some links are at some times.
    static std::vector<Matrix3> Places(KavMaster& rig, std::vector<std::pair<int, int>> links,
                                       std::vector<int> times) {
        // Matrices lie link by link, and by time within a link. Apart compares by index, so both
        // of its lists must come from the same links and times.
        std::vector<Matrix3> places;
        for (const auto& [part, link] : links)
            for (int t : times) places.push_back(rig.GetNode(part, link)->WorldMatrix(t));
        return places;
    }
    // Rows 0 to 2 are the axes and row 3 is the place, so a node that only turns is noticed too.
    static float Apart(const std::vector<Matrix3>& a, const std::vector<Matrix3>& b) {
        float most = 0;
        for (size_t i = 0; i < a.size(); ++i)
            for (int row = 0; row < 4; ++row) most = std::max(most, Length(a[i].Row(row) - b[i].Row(row)));
        return most;
    }
    static void Draw(KavSlaveControl& track, Interval range, const std::string& name) {
        // Pictures are for looking at, not for checking, and are written only when the environment
        // names a folder for them.
        if (const char* folder = std::getenv("PICTURES"))
            HostUser::SaveTrackPicture(&track, range, true, folder + ("/" + name) + ".png");
    }
};

TEST_F(ValueCurves, AreDraggedByTheirKeysAndTheRigFollowsAlone) {
    constexpr int X = 0, Y = 1;
    KavMaster& rig = MakeWalkingRig();
    // The body would shift to keep its balance.
    for (HorizontalKeyRecord& key : rig.records.record->horizontalKeys.records.EditAll())
        key.balanceFactor = 0;
    KavSlaveControl& spine = Track(rig, part::Spine, 1);
    HostUser::ClickTrack(&spine, spine.GetKeyTime(0), ONLY);
    HostUser::DragValues(&spine, {0});  // the first edit fits new footsteps and their motion together
    // The key at t is edited; those on either side bound the stretch that may change.
    const int before = spine.GetKeyTime(1), t = spine.GetKeyTime(2), after = spine.GetKeyTime(3);
    const std::vector<std::pair<int, int>> bent = {{part::Spine, 1}, {part::Head, 0}},
                                           others = {
                                               {part::Spine, 0}, {part::LeftLeg, 2}, {part::RightLeg, 0}};
    const std::vector<int> farTimes = {0, before, after, spine.GetKeyTime(4)};
    const auto chest = Places(rig, bent, {t}), chestFar = Places(rig, bent, farTimes),
               rest = Places(rig, others, {before, t, after});
    const float value = ValueAt(spine, t, Y), kept = ValueAt(spine, t, X);

    ASSERT_TRUE(Select(spine, t, Y));
    // The last argument gives the drag up, so its steps must leave no trace in the rig or on the
    // curve.
    HostUser::DragValues(&spine, {5, 20}, false);
    EXPECT_LT(Apart(Places(rig, bent, {t}), chest), 1e-3f) << "the drag was cancelled";
    EXPECT_NEAR(ValueAt(spine, t, Y), value, 1e-3f);

    // Steps count from the start of the drag: the value rises by 20, not by 25. Only the point on
    // Y is selected, so X has to stay although both belong to one key.
    HostUser::DragValues(&spine, {5, 20});
    EXPECT_NEAR(ValueAt(spine, t, Y), value + 20, 0.01f);
    EXPECT_NEAR(ValueAt(spine, t, X), kept, 0.01f);
    EXPECT_GT(Apart(Places(rig, bent, {t}), chest), 1);
    EXPECT_LT(Apart(Places(rig, bent, farTimes), chestFar), 1e-3f) << "the keys beside it stay";
    EXPECT_LT(Apart(Places(rig, others, {before, t, after}), rest), 1e-3f);

    ASSERT_TRUE(theHold.Undo());
    EXPECT_LT(Apart(Places(rig, bent, {t}), chest), 1e-3f);
    EXPECT_NEAR(ValueAt(spine, t, Y), value, 1e-3f);
}

// The editor asks all curves that it shows to move what is selected on them.
TEST_F(ValueCurves, OfLinksWithTheSameKeysMoveAlone) {
    constexpr int Y = 1;
    KavMaster& rig = MakeMovingRig();
    KavSlaveControl& chest = Track(rig, part::Spine, 1);
    const int t = chest.GetKeyTime(1);
    std::vector<Control*> shown;
    std::vector<Point3> wanted;
    for (int link : {0, 1, 2}) {
        KavSlaveControl& track = Track(rig, part::Spine, link);
        wanted.push_back(Show(track).GetValueAt(t));
        shown.push_back(&track);
    }
    // Only the middle link is expected to rise, by the 20 that all three are asked to move.
    wanted[1][Y] += 20;
    ASSERT_TRUE(Select(chest, t, Y));
    MouseEdit drag("Move Key Values");
    drag.Start(shown);
    // The call reaches links with nothing selected as well, and these must ignore it even though
    // they share their keys with the chest.
    drag.Step([&] {
        for (Control* track : shown) track->MoveValues(PlainDimension(), 20, 0);
    });
    drag.Accept();
    for (int link : {0, 1, 2})
        EXPECT_LT(Length(Show(Track(rig, part::Spine, link)).GetValueAt(t) - wanted[link]), 0.01f) << link;

    theHold.Begin();
    // Three links are asked to move the key that they share. Were each request carried out, it
    // would end 15 frames later instead of 5.
    for (Control* track : shown)
        track->SetSelKeyValueExpr(PlainDimension(), "n+5", nullptr, CurveRequests::SET_TIME);
    theHold.Accept("Time");
    EXPECT_EQ(chest.GetKeyTime(1), t + 5 * FRAME) << "once, not for each link";
}

TEST_F(ValueCurves, OfAnArmLeaveFootstepsAndLegsAlone) {
    constexpr int Z = 2;
    KavMaster& rig = MakeWalkingRig();
    KavSlaveControl& arm = Track(rig, part::LeftArm, 1);
    const std::vector<std::pair<int, int>> legs = {
        {part::LeftLeg, 1}, {part::LeftLeg, 2}, {part::RightLeg, 1}, {part::RightLeg, 2}};
    std::vector<int> times;
    // Every third frame up to frame 87, so the legs are watched over 30 times of the walk and not
    // just around the edited key.
    for (int t = 0; t < 90 * FRAME; t += 3 * FRAME) times.push_back(t);
    const auto before = Places(rig, legs, times);
    ASSERT_TRUE(Select(arm, arm.GetKeyTime(1), Z));
    HostUser::DragValues(&arm, {20});
    EXPECT_LT(Apart(Places(rig, legs, times), before), 1e-3f);
}

TEST_F(ValueCurves, OfAHeldLimbShowWhatItDoes) {
    constexpr int Z = 2;
    KavMaster& rig = MakeRig();
    // Two sliding keys hold the leg at both ends of the stretch.
    for (int t : {0, 10 * FRAME}) rig.SetSlidingKey(t, rig.GetNode(part::LeftLeg, 2));
    KavSlaveControl& thigh = Track(rig, part::LeftLeg);
    ASSERT_TRUE(Select(thigh, 10 * FRAME, Z));
    const float value = ValueAt(thigh, 10 * FRAME, Z);
    HostUser::DragValues(&thigh, {5, 20});
    // The held foot doesn't let the thigh turn by 20 degrees, so the curve must show the value
    // that the leg really keeps, not the one that was asked for.
    EXPECT_NEAR(ValueAt(thigh, 10 * FRAME, Z), value, 0.5f);
}

TEST_F(ValueCurves, OfALegLeaveFeetAloneWhoseFootstepWasMoved) {
    for (int step : {2, 3, 4}) {
        SCOPED_TRACE(step);
        KavMaster& rig = MakeWalkingRig(6);
        for (int leg : {part::LeftLeg, part::RightLeg}) SetPartRotationMode(*rig.records.record, leg, 1, 0);
        FootprintTrack& footsteps = rig.records.record->footsteps;
        footsteps.ClearSelection();
        footsteps.Select(step, true);
        HostUser::DragKeys(GetNodeControl(rig, part::Footprints, 0), {6 * FRAME});
        // With the footstep still selected, the drags below could take it along.
        rig.records.record->footsteps.ClearSelection();

        std::vector<int> times;
        for (int t = 0; t < 120 * FRAME; t += FRAME) times.push_back(t);
        const std::vector<std::pair<int, int>> feet = {{part::LeftLeg, 2}, {part::RightLeg, 2}};
        KavSlaveControl& leg = Track(rig, part::LeftLeg, 1);
        // A drag by 0 is still an edit and makes the rig fit its legs again. The second round
        // starts from the first one's result, so feet that creep a little with each edit are found
        // too.
        for (int round = 0; round < 2; ++round) {
            const auto before = Places(rig, feet, times);
            HostUser::ClickTrack(&leg, leg.GetKeyTime(2), ONLY);
            HostUser::DragValues(&leg, {0});
            EXPECT_LT(Apart(Places(rig, feet, times), before), 1) << "round " << round;
        }
    }
}

// In the air it goes where its curve says, and stays there when a footstep elsewhere is moved.
TEST_F(ValueCurves, OfASwingingLegMoveIt) {
    constexpr int Y = 1, Z = 2, HORSE_LINK = 2, FOOT = 3;
    KavMaster& rig = MakeWalkingRig(8, {.legLinks = 4});
    const LimbKeyList& keys = GetLimbRecordOfPart(*rig.records.record, part::LeftLeg)->keys;
    // Takes the first key that is in the air. Records and keys of the track run in parallel, so
    // its index in the one gives its time in the other; the walk must contain such a key.
    const auto swinging = std::ranges::find(keys.records, int(InAir), &LimbKeyRecord::footstepPhase);
    const int t = keys.track->keys[swinging - keys.records.begin()].time;
    for (const auto& [link, axis] : {std::pair(0, Y), {HORSE_LINK, Z}}) {
        SCOPED_TRACE(link);
        KavSlaveControl& track = Track(rig, part::LeftLeg, link);
        const float value = ValueAt(track, t, axis);
        const auto foot = Places(rig, {{part::LeftLeg, FOOT}}, {t});
        HostUser::ClickTrack(&track, t, ONLY);
        Show(track).ClearKeySelection();
        // The click took the key on the whole track, so the selection on the curve is cleared and
        // one axis taken instead. Axes count from 1 here: Y is 2 and Z is 3.
        track.curveHandler->SelectCurveKey(t, axis + 1);
        HostUser::DragValues(&track, {10});
        EXPECT_NEAR(ValueAt(track, t, axis), value + 10, 0.1f);
        EXPECT_GT(Apart(Places(rig, {{part::LeftLeg, FOOT}}, {t}), foot), 2);
        HostUser::ClickTrack(&track, -FRAME, ONLY);  // nothing is selected any more
    }
    // Taken anew, since the two drags above have moved the foot.
    const auto foot = Places(rig, {{part::LeftLeg, FOOT}}, {t});
    FootprintTrack& footsteps = rig.records.record->footsteps;
    const int start = footsteps.EntryOf(7).start;
    footsteps.ClearSelection();
    footsteps.Select(7, true);
    HostUser::DragKeys(GetNodeControl(rig, part::Footprints, 0), {3 * FRAME});
    EXPECT_EQ(rig.records.record->footsteps.EntryOf(7).start, start + 3 * FRAME);
    EXPECT_LT(Apart(Places(rig, {{part::LeftLeg, FOOT}}, {t}), foot), 0.5f);
}

TEST_F(ValueCurves, ScaleAndTakeTypedTimesAndValues) {
    constexpr int Z = 2;
    KavMaster& rig = MakeWalkingRig();
    KavSlaveControl& spine = Track(rig, part::Spine, 1);
    const int t = spine.GetKeyTime(2);
    const auto value = [&](int at) { return ValueAt(spine, at, Z); };
    ASSERT_TRUE(Select(spine, t, Z));
    ASSERT_TRUE(HostUser::TypeKey(&spine, "", "30"));
    EXPECT_NEAR(value(t), 30, 0.01f);
    // Scaling goes about the value 10, and the factors don't multiply: 10 + (30 - 10) * 0.5 = 20.
    // Taken together, 3 and 0.5 would have given 40.
    HostUser::ScaleValues(&spine, 10, {3, 0.5f});
    EXPECT_NEAR(value(t), 20, 0.01f);
    // In an expression n is the present value, so 20 * 2 - 1 = 39.
    ASSERT_TRUE(HostUser::TypeKey(&spine, "", "n * 2 - 1"));
    EXPECT_NEAR(value(t), 39, 0.01f);
    // An unfinished expression is refused and must leave the value untouched.
    EXPECT_FALSE(HostUser::TypeKey(&spine, "", "n *"));
    EXPECT_NEAR(value(t), 39, 0.01f);
    // For a time n counts frames, and the key takes its value of 39 along.
    ASSERT_TRUE(HostUser::TypeKey(&spine, "n + 2", ""));
    EXPECT_EQ(spine.GetKeyTime(2), t + 2 * FRAME);
    EXPECT_NEAR(value(t + 2 * FRAME), 39, 0.01f);
    ASSERT_TRUE(theHold.Undo());
    EXPECT_EQ(spine.GetKeyTime(2), t);
    EXPECT_NEAR(value(t), 39, 0.01f);
    ASSERT_TRUE(theHold.Redo());
    EXPECT_NEAR(value(t + 2 * FRAME), 39, 0.01f);
}

TEST_F(ValueCurves, AreDraggedByKeysBetweenFrames) {
    constexpr int Y = 1;
    KavSlaveControl& spine = Track(MakeWalkingRig(), part::Spine, 1);
    // The last key has no stretch after it, so its value can't be found from samples on both
    // sides.
    for (int key : {3, spine.NumKeys() - 1}) {
        const int t = spine.GetKeyTime(key);
        SetRotationKeyAtTime(t, Quat(0.3f, 0.1f, -0.2f, 0.9f), spine);  // it moves fast there
        const Point3 before = Show(spine).samples.GetSampleAtTime(t);
        // A frame has 160 ticks at 30 frames a second and so 200 at 24. A key at 480, for example,
        // then lies 80 ticks behind a frame.
        SetFrameRate(24);
        ASSERT_NE(t % GetTicksPerFrame(), 0);
        EXPECT_NEAR(ValueAt(spine, t, Y), before[Y], 0.5f);
        ASSERT_TRUE(Select(spine, t, Y));
        HostUser::DragValues(&spine, {5, 10});
        // The rate is put back before the comparison, so that both readings come from samples with
        // the same spacing.
        SetFrameRate(30);
        EXPECT_LT(Length(Show(spine).samples.GetSampleAtTime(t) - before - Point3(0, 10, 0)), 0.01f);
    }
}

TEST_F(ValueCurves, TakeTypedAnglesBetweenFramesWhereTheyJump) {
    // FRAME / 3 is 53 in whole ticks, so the key stands at 1653, between the frames at 1600 and
    // 1760.
    constexpr int Z = 2, KEY = 10 * FRAME + FRAME / 3;
    KavSlaveControl& head = Track(MakeMovingRig(), part::Head);
    for (const bool isLimited : {true, false}) {
        // The rotation passes the half turn near the key, where a curve limited to 180 degrees
        // jumps from one end of its range to the other. Both ways of showing it must take a typed
        // angle there.
        curveDisplay.Limit180 = isLimited;
        for (const auto& [t, degrees] : {std::pair(0, 120.0f), {KEY, 180.9f}, {20 * FRAME, 240.0f}})
            SetRotationKeyAtTime(t, QFromAngAxis(degrees * kRadiansPerDegree, Point3(0, 0, 1)), head);
        // The cosine is the same for 180.9 and -179.1 degrees, so the check holds on either side
        // of the jump.
        EXPECT_NEAR(std::cos(ValueAt(head, KEY, Z) * kRadiansPerDegree), -1, 0.01f);
        ASSERT_TRUE(Select(head, KEY, Z));
        ASSERT_TRUE(HostUser::TypeKey(&head, "", "90"));
        EXPECT_NEAR(std::sin(ValueAt(head, KEY, Z) * kRadiansPerDegree), 1, 0.01f) << isLimited;
    }
}

TEST_F(ValueCurves, OfPlacesMoveTheNodeWhenTheDragEnds) {
    constexpr int X = 0, Z = 2;
    curveDisplay.curveKind = CURVES_POSITION;
    KavMaster& rig = MakeMovingRig();
    KavSlaveControl& hand = Track(rig, part::LeftArm, 3);
    INode* node = rig.GetNode(part::LeftArm, 3);
    const int t = hand.GetKeyTime(1);
    const Point3 place = node->WorldMatrix(t).Translation();
    EXPECT_NEAR(ValueAt(hand, t, Z), place.z, 1e-3f);
    ASSERT_TRUE(Select(hand, t, Z));
    HostUser::DragValues(&hand, {3, 10});
    // The node moves by the last step alone, 10 and not 13, and keeps its x and y.
    EXPECT_LT(Length(node->WorldMatrix(t).Translation() - place - Point3(0, 0, 10)), 0.05f);
    EXPECT_NEAR(ValueAt(hand, t, Z), place.z + 10, 0.05f);
    ASSERT_TRUE(theHold.Undo());
    EXPECT_LT(Length(node->WorldMatrix(t).Translation() - place), 1e-3f);
    EXPECT_NEAR(ValueAt(hand, t, Z), place.z, 1e-3f);

    // The key goes to another time with the place that is typed.
    const int keys = hand.NumKeys(), later = t + 2 * FRAME;
    ASSERT_TRUE(Select(hand, t, Z));
    // Time and value change in one request, and the number of keys shows that the key was moved
    // rather than copied. Its new height builds on the place that it had at the old time.
    EXPECT_EQ(hand.SetSelKeyValueExpr(PlainDimension(), "n + 2", "n + 10", 0),
              CurveRequests::EXPRESSION_DONE);
    EXPECT_EQ(hand.NumKeys(), keys);
    EXPECT_NEAR(node->WorldMatrix(later).Translation().z, place.z + 10, 0.05f);

    // An elbow comes as near as its upper arm lets it.
    KavSlaveControl& forearm = Track(MakeWalkingRig(6), part::LeftArm, 2);
    const int swinging = forearm.GetKeyTime(4);
    const float before = ValueAt(forearm, swinging, X);
    ASSERT_TRUE(Select(forearm, swinging, X));
    HostUser::DragValues(&forearm, {1, 3});
    EXPECT_NEAR(ValueAt(forearm, swinging, X), before + 3, 0.5f);
}

TEST_F(ValueCurves, OfTheBodysTracksMoveTheBody) {
    curveDisplay.curveKind = CURVES_POSITION;
    KavMaster& rig = MakeWalkingRig();
    SetPartRotationMode(*rig.records.record, part::Turn, 1, 0);
    INode* body = rig.GetNode(part::Horizontal, 0);
    struct Case {
        int part, key, axis;
    };
    // The height moves the body along z and the horizontal track along y, here at different keys.
    for (const auto& [part, key, axis] : {Case{part::Vertical, 5, 2}, Case{part::Horizontal, 2, 1}}) {
        SCOPED_TRACE(part);
        KavSlaveControl& track = Track(rig, part);
        const int t = track.GetKeyTime(key);
        const Point3 place = body->WorldMatrix(t).Translation();
        ASSERT_TRUE(Select(track, t, axis));
        HostUser::DragValues(&track, {-1, -4});
        EXPECT_NEAR(body->WorldMatrix(t).Translation()[axis], place[axis] - 4, 0.01f);
        // Takes the first case back, so that the second works on the motion as it was made.
        theHold.Undo();
        EXPECT_LT(Length(body->WorldMatrix(t).Translation() - place), 0.01f);
    }
}

TEST_F(ValueCurves, BendAlongTheHandlesOfTheirKeys) {
    constexpr int Z = 2;
    constexpr float DEGREES = 57.29583f;
    KavMaster& rig = MakeWalkingRig();
    SetPartRotationMode(*rig.records.record, part::LeftLeg, 1, 0);
    KavSlaveControl& thigh = Track(rig, part::LeftLeg);
    const int key = 5, t = thigh.GetKeyTime(key), next = thigh.GetKeyTime(key + 1), middle = (t + next) / 2;
    ASSERT_TRUE(Select(thigh, t, Z));
    const float* handle =
        GetPartKeyTrack(*rig.records.record, part::LeftLeg)->GetKeyTangent(key, 0, Z, false, false);
    // A handle is stored as an offset from its key, in ticks and radians, while the curve shows
    // degrees. The tip is therefore the key's time plus handle[0] and its value plus handle[1] *
    // 57.29583.
    const CurvePoint tip = {t + int(handle[0]), ValueAt(thigh, t, Z) + handle[1] * DEGREES};
    const float here = ValueAt(thigh, t, Z), there = ValueAt(thigh, next, Z),
                between = ValueAt(thigh, middle, Z);

    // These are points on the curve's plane, not offsets as in DragValues, so the tip ends 10
    // degrees above where it was. The keys on both sides stay, and only the stretch between them
    // bends.
    ASSERT_TRUE(HostUser::DragTangent(&thigh, tip, {{tip.t, tip.value + 5}, {tip.t, tip.value + 10}}));
    EXPECT_NEAR(ValueAt(thigh, t, Z), here, 0.01f);
    EXPECT_NEAR(ValueAt(thigh, next, Z), there, 0.01f);
    EXPECT_GT(ValueAt(thigh, middle, Z), between + 1);
    ASSERT_TRUE(theHold.Undo());
    EXPECT_NEAR(ValueAt(thigh, middle, Z), between, 0.01f);
    EXPECT_FALSE(HostUser::DragTangent(&thigh, {t, here + 60}, {{t, here}})) << "nothing is there";
}

TEST_F(ValueCurves, BendAStretchByItsMiddleHandle) {
    constexpr int Y = 1;
    KavMaster& rig = MakeWalkingRig();
    KavSlaveControl& spine = Track(rig, part::Spine, 1);
    // Set before the curve is shown, because the handles that are read next belong to this way of
    // editing.
    curveDisplay.layerEdit = true;
    ValueBaseCurve& curve = Show(spine);
    // A copy, so that later checks can tell where the handles were before they were dragged.
    const LayerRangeState handles = curve.range.handles;
    const int keys = spine.NumKeys();
    EXPECT_EQ(handles.startTime, spine.GetKeyTime(0));
    EXPECT_EQ(handles.endTime, spine.GetKeyTime(keys - 1));
    const int t = handles.middleTime, quarter = (handles.startTime + t) / 2;
    const float start = ValueAt(spine, handles.startTime, Y), middle = ValueAt(spine, t, Y);
    const float atQuarter = ValueAt(spine, quarter, Y);
    ASSERT_TRUE(Select(spine, t, Y));

    // Without Escape a drag of the middle handle must change nothing; with Escape held it bends
    // the stretch.
    HostUser::DragValues(&spine, {30});
    EXPECT_NEAR(ValueAt(spine, t, Y), middle, 0.01f);
    User::Key(VK_ESCAPE, true);
    HostUser::DragValues(&spine, {10, 30});
    User::Key(VK_ESCAPE, false);
    EXPECT_NEAR(ValueAt(spine, t, Y), middle + 30, 0.1f);
    EXPECT_NEAR(ValueAt(spine, handles.startTime, Y), start, 0.1f);
    // The change fades from 30 at the middle handle to nothing at the first one, so halfway
    // between them it must lie somewhere between 5 and 30.
    EXPECT_GT(ValueAt(spine, quarter, Y), atQuarter + 5);
    EXPECT_LT(ValueAt(spine, quarter, Y), atQuarter + 30);

    ASSERT_TRUE(Select(spine, handles.startTime, Y));
    HostUser::DragKeys(&spine, {4 * FRAME, 10 * FRAME});
    EXPECT_EQ(curve.range.handles.startTime, handles.startTime + 10 * FRAME);
    EXPECT_EQ(spine.GetKeyTime(0), handles.startTime) << "the key stays";
    // Only this second drag is undone below, so the handle has to return to its place after the
    // first, 10 frames from the start.
    HostUser::DragKeys(&spine, {1000 * FRAME});
    EXPECT_EQ(curve.range.handles.startTime, t) << "the middle handle stops it";
    theHold.Undo();
    EXPECT_EQ(curve.range.handles.startTime, handles.startTime + 10 * FRAME);
    Draw(spine, {handles.startTime, handles.endTime}, "bent");
}

TEST_F(ValueCurves, BendAStretchOfANewLayerFromItsOwnValues) {
    constexpr int Z = 2, MIDDLE = 15 * FRAME, END = 30 * FRAME;
    KavMaster& rig = MakeMovingRig();
    KavSlaveControl& forearm = Track(rig, part::LeftArm, 2);
    curveDisplay.layerEdit = true;
    const auto bend = [&](float by) {
        // Keys at both ends and in the middle give the stretch its handles. They are added on each
        // call, as a layer made in between needs keys of its own.
        for (int t : {0, MIDDLE, END}) forearm.AddNewKey(t, ADD_INTERPOLATED);
        ASSERT_TRUE(Select(forearm, MIDDLE, Z));
        User::Key(VK_ESCAPE, true);
        HostUser::DragValues(&forearm, {by});
        User::Key(VK_ESCAPE, false);
    };
    bend(10);
    rig.CreateLayer(1, "Up");
    bend(5);
    // The value is the layer's own offset. Had the bend started from the motion below, the 10 of
    // the first call would be part of it.
    EXPECT_NEAR(ValueAt(forearm, MIDDLE, Z), 5, 0.1f);
}

TEST_F(ValueCurves, BendAStretchWhoseMiddleHasNoKey) {
    constexpr int Z = 2;
    KavSlaveControl& height = Track(MakeMovingRig(), part::Vertical);
    curveDisplay.curveKind = CURVES_POSITION;
    curveDisplay.layerEdit = true;
    const int t = Show(height).range.handles.middleTime;
    height.DeleteKeyAtTime(t);
    // Keys four frames to either side replace the one at the middle handle, so the bend has to
    // reach its value at t through keys that stand elsewhere.
    for (int beside : {-4 * FRAME, 4 * FRAME}) height.AddNewKey(t + beside, ADD_INTERPOLATED);
    const float before = ValueAt(height, t, Z);
    ASSERT_TRUE(Select(height, t, Z));
    // Stays down to the end of the test; the fixture's destructor releases it.
    User::Key(VK_ESCAPE, true);
    HostUser::DragValues(&height, {10});
    EXPECT_NEAR(ValueAt(height, t, Z), before + 10, 0.1f);
}

}  // namespace
}  // namespace kavel
