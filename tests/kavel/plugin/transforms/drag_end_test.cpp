// What the end of a drag settles: keys that were given other times, clones, marks of moved links.
#include <algorithm>
#include <cmath>

#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/chosen_com_tracks.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "platform/host/edit/animate.h"
#include "platform/host/panels/command_panel.h"
#include "platform/host/script/parser.h"
#include "platform/windows/user.h"
#include "platform/windows/window.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"
#include "tests/kavel/plugin/transforms/dragged_keys.h"

namespace {

using namespace kavel;

// Both drags are refused. The rig is compared after each one, so the second starts from an
// untouched rig as well.
TEST_F(DragEnd, TakesBackKeysThatCannotStayWhereTheyAre) {
    SkeletonRecord& record = MakeGait(Walking, 6);
    const int last = Track(part::Spine).GetNumKeys() - 1, end = record.footsteps.GetEndTime();
    const RigImage before(*rig);
    // Emptied after the gait is made, so the two entries expected below come from the two drags
    // alone.
    User::log.clear();
    for (int time : {end + 10 * FRAME, 0}) {  // behind the footsteps, and before other keys
        DragKey(part::Spine, last, time);
        ExpectSame(before, RigImage(*rig));
    }
    EXPECT_EQ(User::log.size(), 2u);
    // A drag that is taken back must not leave the part marked as having edited times.
    EXPECT_EQ(GetPartController(*rig, part::Spine, 0)->timesEdited, 0);
}

TEST_F(DragEnd, LetsTheMotionFollowKeysWithOtherTimes) {
    rig = &MakeRig({}, {0, 0, 100});
    SkeletonRecord& record = *rig->records.record;
    record.freeForm = record.footsteps.allFreeForm = 1;
    SetAnimating(1);
    INode* hand = rig->GetNode(part::RightArm, 3);
    core->Select(hand);
    Point3 places[3];
    // With animating on, each drag sets a key: the hand gets keys 0, 1 and 2 at frames 0, 10 and
    // 20, each at another place.
    for (int i = 0; i < 3; ++i) {
        core->SetTime(10 * i * FRAME, 0);
        ASSERT_TRUE(HostUser::Drag(Interface::TOOL_MOVE, {{2, 1, 5}}));
        places[i] = PlaceOf(hand);
    }
    // Key 1 goes from frame 10 to 15 and stays between its neighbours. The hand must reach the
    // second place at 15 and still the third at 20.
    DragKey(part::RightArm, 1, 15 * FRAME);
    EXPECT_LT(Length(hand->WorldMatrix(15 * FRAME).Translation() - places[1]), 0.01f);
    EXPECT_LT(Length(hand->WorldMatrix(20 * FRAME).Translation() - places[2]), 0.01f);
    DragKey(part::RightArm, 0, -5 * FRAME);
    EXPECT_EQ(Track(part::RightArm).GetFirstKeyTime(), -5 * FRAME) << "free motion may begin before 0";
}

TEST_F(DragEnd, KeepsTheFootstepsOfAWalkWhoseKeysMove) {
    SkeletonRecord& record = MakeGait(Walking, 6);
    User::log.clear();
    // The order matches the side lists of the footsteps: index 0 is right and 1 is left.
    INode* feet[] = {rig->GetNode(part::RightLeg, 2), rig->GetNode(part::LeftLeg, 2)};
    // The middle of a step is a moment when the foot is on the ground. The step is looked up at
    // each call, so after the drags the foot is measured at the middle of the step as it is by
    // then.
    const auto middle = [&](int side, int i) {
        const StepEntry& step = record.footsteps.sideLists[side][i];
        return step.start + step.duration / 2;
    };
    Point3 places[2];
    for (int side : {0, 1}) places[side] = feet[side]->WorldMatrix(middle(side, 1)).Translation();
    for (int part : {part::Spine, part::Horizontal, part::Turn, part::LeftArm}) {
        // The time is read before the drag, since the key has another one afterwards.
        const int key = Track(part).GetNumKeys() / 2, time = Track(part).keys[key].time;
        DragKey(part, key, time + FRAME);
        EXPECT_TRUE(Track(part).HasKeyAtTime(time + FRAME)) << part;
    }
    EXPECT_TRUE(User::log.empty());
    // MakeGait was asked for 6 and the record counts 8, so the number to keep is 8.
    EXPECT_EQ(record.footsteps.count, 8);
    for (int side : {0, 1})
        EXPECT_LT(Length(feet[side]->WorldMatrix(middle(side, 1)).Translation() - places[side]), 1) << side;
}

// One leg goes before the other: a runner crawled, and a walker who was in the air in between leapt.
TEST_F(DragEnd, LeavesTheBodyAsHighAsItWasWhereFeetComeBackToTheirTimes) {
    for (const auto& [gait, by] : {std::pair{Running, 5}, {Running, -5}, {Walking, -3}, {Walking, 5}}) {
        SCOPED_TRACE(testing::Message() << "gait " << gait << ", by " << by);
        const SkeletonRecord& record = MakeGait(gait, 12);
        INode* body = rig->GetNode(part::Horizontal, 0);
        // Takes one height for each frame from 0 on, so the index in the list is the frame.
        const auto heights = [&] {
            std::vector<float> all;
            for (int t = 0; t <= record.motionEndFrame; t += FRAME)
                all.push_back(body->WorldMatrix(t).Translation().z);
            return all;
        };
        const std::vector<float> before = heights();
        // Both legs get their selection before the first drag. The four drags below don't select
        // again, so it has to go along with the keys on their way out and back.
        for (const int leg : {part::LeftLeg, part::RightLeg}) {
            KavSlaveControl* keys = GetPartController(*rig, leg, 0);
            for (int i = 0; i < keys->NumKeys(); ++i)
                keys->SelectKey(i, keys->GetKeyTime(i) >= 70 * FRAME && keys->GetKeyTime(i) <= 100 * FRAME);
        }
        // Its own by hides the one of the loop, so the way back can be asked for with the opposite
        // sign. It is in frames, and FRAME turns it into time.
        const auto drag = [&](int leg, int by) {
            HostUser::DragKeys(GetPartController(*rig, leg, 0), {by * FRAME});
        };
        // The left leg goes first and the right one follows, then they come back in the opposite
        // order. Each leg moves by 0 in total, but after the first and the third drag the legs are
        // apart. What the body was given for those moments must not remain.
        drag(part::LeftLeg, by), drag(part::RightLeg, by);
        drag(part::RightLeg, -by), drag(part::LeftLeg, -by);
        const std::vector<float> after = heights();
        // The motion must have its old length again, or the loop below would compare frames that
        // are not there.
        ASSERT_EQ(after.size(), before.size());
        for (size_t i = 0; i < after.size(); ++i) EXPECT_NEAR(after[i], before[i], 3) << "at frame " << i;
        // The scene is emptied for each case, so the next gait is made without the rig of this
        // one.
        core->ResetScene();
    }
}

// Between landing and lift-off the body has keys then that lay in the way of these: it dropped for a frame.
TEST_F(DragEnd, TakesAllHeightsOfAConvertedGaitAlong) {
    constexpr float HARDEST = 4;  // that much more than before, in a frame and frame
    for (const auto& [gait, by] : {std::pair{Jumping, 2}, {Jumping, -2}, {Running, 4}, {Running, -4}}) {
        SCOPED_TRACE(testing::Message() << "gait " << gait << ", by " << by);
        const SkeletonRecord& record = MakeGait(gait, 10);
        // Going to free form and back gives a gait whose footsteps are found from its keys, and
        // whose body has keys of its own between landing and lift-off.
        rig->ConvertToFreeForm(false);
        rig->ConvertToFootSteps(false, false);
        INode* body = rig->GetNode(part::Horizontal, 0);
        const auto heightAt = [&](int time) { return body->WorldMatrix(time).Translation().z; };
        // Measures how sharply the height bends at a frame. Heights of 10, 12 and 14 give 10 + 14
        // - 2 * 12 = 0, as a steady rise is no jolt, while 10, 7 and 10 give 6. The first and last
        // frame are left out, as they lack a neighbour.
        const auto getHardest = [&] {
            float hardest = 0;
            for (int t = FRAME; t < record.motionEndFrame; t += FRAME)
                hardest =
                    std::max(hardest, std::abs(heightAt(t - FRAME) + heightAt(t + FRAME) - 2 * heightAt(t)));
            return hardest;
        };
        const float before = getHardest();
        // This is a copy, so it keeps the old start when the drag moves the footstep. Both the
        // selection and the check of the new start need the old one.
        const StepEntry step = record.footsteps.sideLists[0][2];
        KavSlaveControl* leg = GetPartController(*rig, part::RightLeg, 0);
        for (int i = 0; i < leg->NumKeys(); ++i)
            leg->SelectKey(i, leg->GetKeyTime(i) >= step.start && leg->GetKeyTime(i) <= step.End());
        // The keys at landing and lift-off are both selected, so the footstep moves as a whole and
        // keeps its duration.
        HostUser::DragKeys(leg, {by * FRAME});
        ASSERT_EQ(record.footsteps.sideLists[0][2].start, step.start + by * FRAME);
        // The limit is relative to the gait itself, as a jump or a run bends the height strongly
        // without any drag.
        EXPECT_LT(getHardest(), before + HARDEST);
        core->ResetScene();
    }
}

// Legs and body of a footstep, in any order. Heights between landing and lift-off went along with the legs,
// and once more with the body: it dropped by 17 cm for a frame.
TEST_F(DragEnd, MovesTheHeightsOfAConvertedGaitOnceWithLegsAndBody) {
    // HARDEST limits the jolt added by a drag, and SAME the difference at any frame between the
    // results of the two orders.
    constexpr float HARDEST = 4, SAME = 0.5f;
    const std::vector<int> legs = {part::LeftLeg, part::RightLeg},
                           body = {part::Vertical, part::Horizontal, part::Turn};
    for (const auto& [gait, by] : {std::pair{Jumping, 3}, {Jumping, -3}, {Running, 4}, {Running, -4}}) {
        std::vector<float> heights;
        // The same footstep is moved twice in fresh scenes, legs first and then body first. The
        // end result must not depend on that order.
        for (const auto& order : {std::pair{legs, body}, {body, legs}}) {
            SCOPED_TRACE(testing::Message()
                         << "gait " << gait << ", by " << by << ", first part " << order.first[0]);
            const SkeletonRecord& record = MakeGait(gait, 10);
            rig->ConvertToFreeForm(false);
            rig->ConvertToFootSteps(false, false);
            INode* node = rig->GetNode(part::Horizontal, 0);
            const auto look = [&] {
                std::vector<float> seen;
                for (int t = 0; t <= record.motionEndFrame; t += FRAME)
                    seen.push_back(node->WorldMatrix(t).Translation().z);
                return seen;
            };
            // The same measure of a bend as in the test above, taken from a list of heights, so it
            // can be used on the motion before, during and after the drags.
            const auto getHardest = [](const std::vector<float>& seen) {
                float hardest = 0;
                for (size_t i = 1; i + 1 < seen.size(); ++i)
                    hardest = std::max(hardest, std::abs(seen[i - 1] + seen[i + 1] - 2 * seen[i]));
                return hardest;
            };
            const float before = getHardest(look());
            // Copied before the first drag. All parts are selected by these old times, also those
            // that come after the footstep has already moved with a leg.
            const StepEntry step = record.footsteps.sideLists[0][2];
            for (const auto& parts : {order.first, order.second}) {
                for (const int part : parts) {
                    KavSlaveControl* keys = GetPartController(*rig, part, 0);
                    for (int i = 0; i < keys->NumKeys(); ++i)
                        keys->SelectKey(
                            i, keys->GetKeyTime(i) >= step.start && keys->GetKeyTime(i) <= step.End());
                    HostUser::DragKeys(keys, {by * FRAME});
                }
                // Checked after each group, so also in the state where the legs have moved and the
                // body has not, or the other way round.
                EXPECT_LT(getHardest(look()), before + HARDEST);
            }
            const std::vector<float> after = look();
            // The first order leaves its heights here as the reference, and the second is compared
            // with them.
            if (heights.empty()) heights = after;
            ASSERT_EQ(after.size(), heights.size());
            for (size_t i = 0; i < after.size(); ++i)
                EXPECT_NEAR(after[i], heights[i], SAME) << "at frame " << i;
            core->ResetScene();
        }
    }
}

// Over feet that are far apart then it comes down. The lowered key went down once more by the whole way,
// below all others: by 10 cm for a frame.
TEST_F(DragEnd, LeavesALoweredBodyOnTheWayOfItsGait) {
    constexpr float HARDEST = 6.5f;  // the pose itself bends the way harder
    const std::vector<int> legs = {part::LeftLeg, part::RightLeg},
                           body = {part::Vertical, part::Horizontal, part::Turn};
    struct Case {
        std::vector<int> parts;
        int posedAt, by;
    };
    // The lowered pose is at frame 76 or 61. Moved by -6, -5 or -4 frames, its key goes to 70, 56
    // or 57.
    for (const auto& [parts, posedAt, by] : {Case{body, 76, -6}, {legs, 61, -5}, {legs, 61, -4}}) {
        SCOPED_TRACE(testing::Message() << "first part " << parts[0] << ", by " << by);
        rig = &MakeRig();
        // A copy of the walking parameters is changed, so the shared ones stay as they are for
        // other tests. The long stride puts the feet far apart.
        MultFprintParams row = *GetMultFprintParams(Walking);
        row.numFootsteps = 7;
        row.paramStrideLength1 = row.paramStrideLength2 = 1.05f;
        rig->AddMultipleFootprints(row);
        // The keys are made from the footprints, so these have to be there first.
        rig->NewFootprintKeys();
        SkeletonRecord& record = *rig->records.record;
        record.footsteps.ClearSelection();
        // The order matters: the pose at that time is taken into the record, lowered by 5, and
        // only then keyed. The engine's second axis points up, so -5 there is down. Only the
        // vertical track gets a key.
        SnapshotAt(record, posedAt * FRAME);
        OffsetComPosition(record, 0, -5, 0, posedAt * FRAME);
        SetPartKeyAtTime(record, part::Vertical, posedAt * FRAME, SetKeyAndUpdate, LinkTrackBit(0));
        // The key was set in the record directly, past the controllers, so the evaluation has to
        // be marked invalid before the node is read.
        rig->evaluation.evalValid = 0;
        for (const int part : parts) {
            KavSlaveControl* keys = GetPartController(*rig, part, 0);
            // All keys from frame 40 on are selected, so the posed key moves together with the
            // gait around it and not through it.
            for (int i = 0; i < keys->NumKeys(); ++i) keys->SelectKey(i, keys->GetKeyTime(i) >= 40 * FRAME);
            HostUser::DragKeys(keys, {by * FRAME});
        }
        const auto heightAt = [&](int frame) {
            return rig->GetNode(part::Horizontal, 0)->WorldMatrix(frame * FRAME).Translation().z;
        };
        // These frames take in both the old and the new place of the key: for 76 and -6 they are
        // 66 to 81, with the key now at 70.
        for (int i = posedAt - 10; i < posedAt + 6; ++i)
            EXPECT_LT(std::abs(heightAt(i - 1) + heightAt(i + 1) - 2 * heightAt(i)), HARDEST) << i;
        core->ResetScene();
    }
}

// The body goes first, and its legs follow one by one. Keys that it got for the moments in between stayed,
// and it crouched to 40 cm over them.
TEST_F(DragEnd, LeavesNoHeightsOfTheMomentsBetweenTwoLegs) {
    constexpr float DEEPEST = 15, HARDEST = 12;  // more than before
    for (const int by : {6, -6}) {
        SCOPED_TRACE(testing::Message() << "by " << by);
        const SkeletonRecord& record = MakeGait(Jumping, 12);
        INode* body = rig->GetNode(part::Horizontal, 0);
        const auto heightAt = [&](int time) { return body->WorldMatrix(time).Translation().z; };
        // Finds the lowest height and the strongest bend in one pass, starting from the height at
        // 0 and no bend. The last 20 frames are not looked at.
        const auto getLowestAndHardest = [&] {
            std::pair result{heightAt(0), 0.0f};
            for (int t = FRAME; t < record.motionEndFrame - 20 * FRAME; t += FRAME) {
                const float jolt = std::abs(heightAt(t - FRAME) + heightAt(t + FRAME) - 2 * heightAt(t));
                result = {std::min(result.first, heightAt(t)), std::max(result.second, jolt)};
            }
            return result;
        };
        const auto [lowest, hardest] = getLowestAndHardest();
        // The three body tracks go first, then the left and the right leg. After the fourth drag
        // only one leg has caught up with the body, and heights keyed for that state must be gone
        // after the fifth.
        for (const int part : {part::Vertical, part::Horizontal, part::Turn, part::LeftLeg, part::RightLeg}) {
            KavSlaveControl* keys = GetPartController(*rig, part, 0);
            // The range of times is the same for each part and is applied just before its drag, so
            // a part is selected by the times that its keys have after the drags before it.
            for (int i = 0; i < keys->NumKeys(); ++i)
                keys->SelectKey(i, keys->GetKeyTime(i) >= 50 * FRAME && keys->GetKeyTime(i) <= 110 * FRAME);
            HostUser::DragKeys(keys, {by * FRAME});
        }
        const auto [lowestNow, hardestNow] = getLowestAndHardest();
        // Both limits are relative to the jump before the drags, which has deep and sharp places
        // of its own.
        EXPECT_GT(lowestNow, lowest - DEEPEST);
        EXPECT_LT(hardestNow, hardest + HARDEST);
        core->ResetScene();
    }
}

// What is keyed at the end, of all parts, goes along: it lay behind the footsteps, and was lost.
TEST_F(DragEnd, LeavesAWalkItsLastPoseWhereItEndsEarlier) {
    const SkeletonRecord& record = Walk();
    // The old end is kept, because the end asked from the footsteps changes with the drag.
    const int end = record.footsteps.GetEndTime(), by = -2 * FRAME;
    INode* hand = rig->GetNode(part::RightArm, 3);
    core->SetTime(end, 0);
    SetAnimating(1);
    core->Select(hand);
    // The hand is moved at the very end with animating on, so there is a key at that time which
    // only the arm has.
    ASSERT_TRUE(HostUser::Drag(Interface::TOOL_MOVE, {{2, 1, 25}}));
    INode* const ends[] = {hand, rig->GetNode(part::LeftLeg, 2), rig->GetNode(part::RightLeg, 2),
                           rig->GetNode(part::Horizontal, 0), rig->GetNode(part::Head, 0)};
    std::vector<Point3> places;
    // Measured after the hand was put in its place, so its new pose is part of what must be kept.
    for (INode* node : ends) places.push_back(node->WorldMatrix(end).Translation());
    // The last footstep now ends 2 frames earlier. What was at the old end must be found at the
    // new one, for the hand and head as well as for the feet and body.
    DragLegKey(end, by);
    ASSERT_EQ(record.footsteps.GetEndTime(), end + by);
    for (size_t i = 0; i < places.size(); ++i)
        EXPECT_LT(Length(ends[i]->WorldMatrix(end + by).Translation() - places[i]), 1) << ends[i]->Name();
}

TEST_F(DragEnd, LeavesTheBodyWhereItWasPutOnItsPath) {
    constexpr int KEY = 3;
    for (int part : {part::Vertical, part::Horizontal}) {
        SCOPED_TRACE(part);
        core->ResetScene();
        rig = &MakeWalkingRig(6);
        const int time = Track(part).keys[KEY].time;
        INode *body = rig->GetNode(part::Horizontal, 0), *foot = rig->GetNode(part::LeftLeg, 2);
        // The vertical track is moved only down, and the horizontal one only in the ground plane,
        // so each case asks for a way that its track can take.
        const Point3 way = part == part::Vertical ? Point3(0, 0, -4) : Point3(8, 9, 0);
        const Point3 place = body->WorldMatrix(time).Translation() + way;
        const Point3 footPlace = foot->WorldMatrix(time).Translation();

        core->Select(body);
        HostUser::ShowTask(TASK_MOTION);
        // Locks the choice to one of the body's tracks, so that the drag moves the chosen key of
        // that track. The body must be selected and the motion panel shown before this, and the
        // key level entered before a key is selected.
        comTrackSelection.lock = 1;
        comTrackSelection.trackMask = part == part::Vertical ? COMVertical : COMHorizontal;
        core->SetLevel(1, 1);
        GetPartKeyTrack(*rig->records.record, part)->SetKeySelected(KEY, true);
        ASSERT_TRUE(HostUser::Drag(Interface::TOOL_MOVE, {way}));
        // The choice of tracks is shared by the whole program, so it is cleared before the spine's
        // key is dragged and before the next test.
        comTrackSelection = {};
        HostUser::ShowTask(TASK_NONE);
        // The second look comes after a key of the spine was dragged. That edit has nothing to do
        // with the body's place, and must not put it back on the path that the walk would give it.
        for (const char* when : {"at once", "after another edit"}) {
            // It comes down to where the feet reach.
            EXPECT_LT(Length(body->WorldMatrix(time).Translation() - place), 1.5f) << when;
            // The feet have to stay where they stand while the body above them is moved.
            EXPECT_LT(Length(foot->WorldMatrix(time).Translation() - footPlace), 0.5f) << when;
            DragKey(part::Spine, 7, Track(part::Spine).keys[7].time + FRAME);
        }
    }
}

TEST_F(DragEnd, LeadsThePathThroughAMovedKeyAsThroughOneSetThere) {
    rig = &MakeRig({}, {0, 0, 100});
    INode* body = rig->GetNode(part::Horizontal, 0);
    const AnimateScope animate(true);
    rig->SetKey(0, body, 1, 1, 1);
    rig->SetEulerActive(part::Turn, 0);
    // Three keys on a line, at frames 0, 20 and 40, with x at 0, 100 and 200.
    for (int i : {0, 1, 2}) rig->SetKavelPosition({100.f * float(i), 0, 100}, i * 20 * FRAME, body, 1);
    core->Select(body);
    // The time is that of key 1, so the drag starts from the place of the key that is selected
    // below.
    core->SetTime(20 * FRAME);
    HostUser::ShowTask(TASK_MOTION);
    comTrackSelection.lock = 1;
    comTrackSelection.trackMask = COMHorizontal;
    core->SetLevel(1, 1);
    GetPartKeyTrack(*rig->records.record, part::Horizontal)->SetKeySelected(1, true);
    // Key 1 goes from x = 100 to -200, far behind its neighbours, so the path has to turn there
    // and a tangent left from the old line would show in the frames around it.
    ASSERT_TRUE(HostUser::Drag(Interface::TOOL_MOVE, {{-300, 0, 0}}));
    comTrackSelection = {};
    HostUser::ShowTask(TASK_NONE);
    const auto path = [body] {
        std::vector<float> places;
        for (int frame = 0; frame <= 40; ++frame)
            places.push_back(body->WorldMatrix(frame * FRAME).Translation().x);
        return places;
    };
    const std::vector<float> dragged = path();
    // Undo brings key 1 back to x = 100. Setting it to -200 without a drag then gives the path
    // that the dragged one is compared with.
    theHold.Undo();
    rig->SetKavelPosition({-200, 0, 100}, 20 * FRAME, body, 1);
    const std::vector<float> set = path();
    // All frames are compared and not just the keys, since the two ways could agree at the keys
    // and still differ between them.
    for (int frame = 0; frame <= 40; ++frame) EXPECT_NEAR(dragged[frame], set[frame], 5) << frame;
}

// They count once.
TEST_F(DragEnd, LeavesExtraTracksOutOfAWalk) {
    rig = &MakeWalkingRig(6);
    // Done by script: each part that can take one gets a position track, and the one at the left
    // thigh moves it by (2, 3, 4).
    run_script(("rig = (findNode \"" + std::string(rig->GetRootName()) +
                "\").controller; ball = newBox [9, 9, 9]\n"
                "kavel.createPosSubAnims rig ball.controller[1] false\n"
                "kavel.setPosSubAnim rig [2, 3, 4] (kavel.getNode rig #lleg) false")
                   .c_str());
    // The knee hangs below the moved thigh, so it shows the offset. If an edit also wrote the
    // offset into the leg's own keys, the knee would be off by about 5.4, the length of (2, 3, 4),
    // and the limit is 0.5.
    INode* knee = rig->GetNode(part::LeftLeg, 1);
    std::vector<Point3> places;
    // Every fourth frame is measured, so the place for frame 8 is found at index 8 / 4 = 2.
    for (int frame = 0; frame < 100; frame += 4)
        places.push_back(knee->WorldMatrix(frame * FRAME).Translation());
    const int last = Track(part::Spine).GetNumKeys() - 2, time = Track(part::Spine).keys[last].time;
    // The key goes one frame on and then back. Both times are counted from its first one, so 0
    // means home.
    for (int away : {FRAME, 0}) DragKey(part::Spine, last, time + away);
    // These keys are set where the parts already are, which must not change the motion.
    for (int part : {part::Spine, part::Pelvis}) rig->SetKey(33 * FRAME, rig->GetNode(part, 0), 0, 0, 0);
    Control* footsteps = GetNodeControl(*rig, part::Footprints, 0);
    // The footstep goes 2 frames on and 2 back, so the walk should end as it began. It is selected
    // again in each pass, as the selection is cleared after each drag.
    for (int away : {2 * FRAME, -2 * FRAME}) {
        rig->records.record->footsteps.Select(3, true);
        HostUser::DragKeys(footsteps, {away});
        rig->records.record->footsteps.ClearSelection();
    }
    for (int frame = 0; frame < 100; frame += 4)
        EXPECT_LT(Length(knee->WorldMatrix(frame * FRAME).Translation() - places[frame / 4]), 0.5f) << frame;
}

TEST_F(DragEnd, KeysNothingThatWasMovedWithoutADrag) {
    rig = &MakeMovingRig();
    const Point3 place = PlaceOf(rig->GetNode(part::RightArm, 3));
    // The hand is moved without a key, so the rig holds a pose that its keys don't give.
    rig->SetKavelPosition(place + Point3(3, 0, 5), 0, rig->GetNode(part::RightArm, 3), 0);
    core->Select(rig->GetNode(part::Spine, 1));
    core->SetTime(10 * FRAME, 0);
    SetAnimating(1);
    // Animating is on and a link of the spine is selected, but what is dragged is a key of the
    // head. The end of that drag must not take the open pose for one that is to be keyed.
    DragKey(part::Head, 1, 40 * FRAME);
    // The spine keeps the two keys it had.
    EXPECT_EQ(Track(part::Spine).GetNumKeys(), 2);
}

TEST_F(DragEnd, RemembersWhichLinksWereMoved) {
    rig = &MakeRig({}, {0, 0, 100});
    // Selects one link and turns it by a drag. A failed ASSERT leaves only this lambda, not the
    // test.
    const auto turn = [&](int part, int link) {
        core->Select(rig->GetNode(part, link));
        ASSERT_TRUE(HostUser::Drag(Interface::TOOL_ROTATE, {{0, 0, 5}}));
    };
    turn(part::RightLeg, 0);
    EXPECT_EQ(GetLinkState(*rig, part::RightLeg, 0), 1);
    // A mark belongs to the latest drag alone: turning link 2 clears the one of link 0 in the same
    // leg, and turning the spine below clears the leg's.
    turn(part::RightLeg, 2);
    EXPECT_EQ(GetLinkState(*rig, part::RightLeg, 0), 0);
    EXPECT_EQ(GetLinkState(*rig, part::RightLeg, 2), 1);
    turn(part::Spine, 1);
    EXPECT_EQ(GetLinkState(*rig, part::RightLeg, 2), 0);
}

// A clone can only be put in its place, together with its footsteps.
TEST_F(DragEnd, LetsACloneGo) {
    SkeletonRecord& record = MakeGait(Walking, 4);
    // The state after cloning is set by hand here, without making a clone.
    rig->edits.justCloned = 1;
    SetAnimating(1);
    INode *hand = rig->GetNode(part::LeftArm, 3), *body = rig->GetNode(part::Horizontal, 0);
    const Point3 start = PlaceOf(hand), centre = PlaceOf(body);
    hand->Move(0, Matrix3(), {0, 0, 5});
    // Moving a hand has no effect as long as the clone has not been put in its place, so the
    // comparison is exact.
    EXPECT_EQ(PlaceOf(hand), start);
    const Point step = record.footsteps.positions[2];
    core->Select(body);
    core->SetAxisLimit(Interface::AXIS_XY);
    // The ways of a drag are counted from its start and don't add up. It passes (10, 5, 0) and
    // ends at (20, 30, 0), so the x of the footstep grows by 20 and not by 30.
    ASSERT_TRUE(HostUser::Drag(Interface::TOOL_MOVE, {{10, 5, 0}, {20, 30, 0}}));
    EXPECT_NEAR(record.footsteps.positions[2].x, step.x + 20, 0.01f);
    // The engine's z runs against the scene's y, so 30 along y is -30 here.
    EXPECT_NEAR(record.footsteps.positions[2].z, step.z - 30, 0.01f);
    EXPECT_LT(Length(PlaceOf(body) - centre - Point3(20, 30, 0)), 0.5f);
    // Being put in its place ends the state of a clone, so the end of the drag has to clear the
    // mark.
    EXPECT_EQ(rig->edits.justCloned, 0);

    // Also from a node that is turned itself.
    INode* raft = AddBox("Raft", {0, 0, 0});
    raft->Attach(body, true);
    Matrix3 turned = RotateZMatrix(1);
    raft->SetWorldMatrix(0, turned);
    const Point3 carried = PlaceOf(body);
    // The first drag cleared the mark, so it is set again for the second.
    rig->edits.justCloned = 1;
    ASSERT_TRUE(HostUser::Drag(Interface::TOOL_MOVE, {{20, 30, 0}}));
    // The way is the one in the scene, although the raft above the body is turned by 1 radian.
    EXPECT_LT(Length(PlaceOf(body) - carried - Point3(20, 30, 0)), 0.5f);
}

// With Shift the host makes the copy, and the drag puts it in its place.
TEST_F(DragEnd, LeavesACopiedMotionBesideTheFirst) {
    // The ways below have x = 0, so this limit lets them through unchanged.
    core->SetAxisLimit(Interface::AXIS_YZ);
    // Both rigs are made before the first pass, a walking one and one with free motion. So a scene
    // always has another rig in it, and the rigs are counted relative to the number before.
    for (KavMaster* original : {&MakeWalkingRig(), &MakeMovingRig()}) {
        SCOPED_TRACE(original->records.record->freeForm);
        INode* body = original->GetNode(part::Horizontal, 0);
        const RigImage before(*original);
        const unsigned steps = theHold.StepsMade();
        const size_t rigs = CollectSceneRigs().size();
        // Shift is down for the whole drag and is released afterwards, so it doesn't reach later
        // input. The drag passes half the way first, which must not leave a second copy or add to
        // the final way. With accept false it is cancelled.
        const auto copyTo = [&](Point3 place, bool accept) {
            core->Select(body);
            User::Key(VK_SHIFT, true);
            EXPECT_TRUE(HostUser::Drag(Interface::TOOL_MOVE, {place / 2, place}, accept));
            User::Key(VK_SHIFT, false);
        };
        const Point3 away(0, 100, 10);
        copyTo(away, true);
        ASSERT_EQ(CollectSceneRigs().size(), rigs + 1);
        // After the drag the copy is selected and the original is not, so the copy is found
        // through the selection.
        KavMaster& copy = *GetNodeMaster(core->SelectedNode(0));
        ASSERT_NE(&copy, original);
        ExpectSame(before, RigImage(*original));
        // Compares 11 moments, each 6 frames after the last, as 960 is 6 * 160. The way from the
        // original to the copy must be the same at all of them, not only at the time of the drag.
        for (int time = 0; time <= 9600; time += 960) {
            for (int part : {part::Head, part::LeftLeg, part::RightArm}) {
                const Point3 way = copy.GetNode(part, 0)->WorldMatrix(time).Translation() -
                                   original->GetNode(part, 0)->WorldMatrix(time).Translation();
                EXPECT_LT(Length(way - away), 0.05f) << part << " at " << time;
            }
        }
        // Making the copy and moving it are one undo step, so a single Undo takes the copy out of
        // the scene.
        EXPECT_EQ(theHold.StepsMade(), steps + 1);
        ASSERT_TRUE(theHold.Undo());
        EXPECT_EQ(CollectSceneRigs().size(), rigs);

        // A cancelled drag has to remove the copy it had already made, select the original again
        // and leave its motion untouched.
        copyTo({0, 100, 0}, false);
        EXPECT_EQ(CollectSceneRigs().size(), rigs);
        EXPECT_TRUE(body->Selected());
        ExpectSame(before, RigImage(*original));
    }
}

}  // namespace
