// Footsteps are placed by clicks, by scripts and in rows, and give a motion that could be a person's.
#include <cmath>
#include <limits>
#include <random>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/creation_pages.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/footsteps/footprint_control.h"
#include "kavel/footsteps/footstep_commands.h"
#include "kavel/footsteps/footstep_rows.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/transforms/node_evaluation.h"
#include "kavel/ui/panel_refresh.h"
#include "platform/host/controllers/control.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/command_modes.h"
#include "platform/host/host_user.h"
#include "platform/host/script/parser.h"
#include "platform/host/views/view_exp.h"
#include "platform/windows/user.h"
#include "platform/windows/window.h"
#include "tests/fixtures/gait_checks.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"
#include "tests/kavel/footsteps/new_footsteps.h"

namespace kavel {
namespace {

// A row only lays down footsteps, which are inactive until NewFootprintKeys makes the motion for
// them. The track is cleared for each gait, so none begins from the footsteps of another.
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
    // Footsteps count as seen when the node's box in the world isn't empty. Each ActiveView needs
    // its ReleaseView, so the view is given back before the result is returned.
    const auto areSeen = [&] {
        ViewExp* view = core->ActiveView();
        Box3 box;
        node->Controller()->GetWorldBoundBox(0, node, view, box);
        core->ReleaseView(view);
        return !box.IsEmpty();
    };
    EXPECT_FALSE(areSeen());
    keyed.AddMultipleFootprints(*GetMultFprintParams(Walking));
    // The box must be there at once, before any keys are made, and must survive both the making of
    // keys and a refresh of the panel.
    EXPECT_TRUE(areSeen());
    keyed.NewFootprintKeys();
    RefreshPanel();
    EXPECT_TRUE(areSeen());
    ExpectSoundGait(*keyed.records.record);
}

// Footsteps that were made at another rate begin between two frames: whoever goes on from them or takes one
// away puts them on whole ones, with their keys.
TEST_F(Footsteps, TakeTheSameTimeAtEveryFrameRate) {
    for (Gait gait : {Walking, Running, Jumping}) {
        int endAt30 = 0;
        // 30 has to come first: its round sets endAt30, with which the other rates are compared.
        for (int rate : {30, 24, 25, 60, 15, 12}) {
            SCOPED_TRACE(::testing::Message() << "gait " << gait << " at " << rate);
            // The first six footsteps are made at 30 frames a second in every round. Only the four
            // after them are made at the rate under test, so most rounds mix two rates.
            SetFrameRate(30);
            Track().Clear();
            AddRow(gait, 6);
            rig.NewFootprintKeys();
            SetFrameRate(rate);
            AddRow(gait, 4);
            rig.NewFootprintKeys();
            // Appending must also move the six older footsteps to whole frames of the new rate.
            EXPECT_FALSE(Track().HasUnalignedTimes());
            ExpectSoundGait(*rig.records.record);
            if (rate == 30) endAt30 = Track().GetEndTime();
            // Each footstep is rounded to whole frames, so the ends may differ a little, but not
            // by more than four frames.
            EXPECT_NEAR(Track().GetEndTime(), endAt30, 4 * GetTicksPerFrame());

            SetFrameRate(25);
            Track().ClearSelection();
            Track().Select(9, true);
            // Read before the deletion, which doesn't remove footstep 7 but may shift it to the
            // nearest whole frame at 25. That is at most half a frame away.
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
        // A reference to the shared settings of the gait, so the cycles set below would stay for
        // later rows; init puts them back at the end.
        MultFprintParams& row = *GetMultFprintParams(gait);
        for (int rate : {24, 25, 30}) {
            // At 120 beats a minute a beat takes 15 frames at a rate of 30, but 12.5 at 25. At 126
            // it takes about 14.3 frames at 30, so there the beats fall between frames at
            // different distances.
            for (int beats : {120, 126}) {
                SCOPED_TRACE(::testing::Message() << "gait " << gait << " at " << rate << ", " << beats);
                SetFrameRate(rate);
                // Equal cycles at both ends keep the beat constant along the row.
                row.cycle1 = row.cycle2 = MINUTE / beats;
                Track().Clear();
                AddRow(gait, 24);
                // In a jump both feet land together, so one footstep of each pair is enough.
                const int step = gait == Jumping ? 2 : 1;
                for (int i = FIRST; i < Track().count; i += step) {
                    // The number of the beat on which footstep i lands. Footstep 4 comes on beat 4
                    // in a walk, on beat 3 in a run and on beat 2 in a jump, where two share a
                    // beat.
                    const int beat = (gait == Walking ? i : gait == Running ? i - 1 : i / 2) * row.cycle1;
                    // Each start may be off by the rounding to a frame and one tick. The limit is
                    // the same for the last footstep as for the first, so rounding errors must not
                    // add up along the row.
                    EXPECT_NEAR(Track().EntryOf(i).start, beat, GetTicksPerFrame() / 2 + 1) << i;
                }
                rig.NewFootprintKeys();
                ExpectSoundGait(*rig.records.record);
            }
        }
        row.init(gait);
    }
}

// Feet are flat a little earlier or later at another frame rate: also the one that stands where the gait
// changes.
TEST_F(Footsteps, StayOnTheGroundWhereAWalkBecomesARunAtAnotherFrameRate) {
    // Odd and even numbers let the change of gait fall on either foot.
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
    // The run and the walk after it leave keys and flights behind in the records that are shared.
    // The second rig only walks, and nothing of them may show in its motion.
    AddRow(Running, 6);
    rig.NewFootprintKeys();
    AddRow(Walking, 6);
    rig.NewFootprintKeys();
    KavMaster& second = MakeRig();
    // The second row also goes on from a motion that exists, not only from an empty track.
    for (int row = 0; row < 2; ++row) {
        second.SetFSGaitMode(Walking);
        second.AddMultipleFootprints(*GetMultFprintParams(Walking));
        second.NewFootprintKeys();
    }
    ExpectSoundGait(*second.records.record);
}

TEST_F(Footsteps, AreAppendedAfterCreationAtTheCurrentTimeHasEnded) {
    AddRow(Walking, 4);
    rig.SetFSCreateState(1);
    rig.SetFSCreateState(0);
    AddAhead(300, 0, 0);
    // Had creation at the current time stayed in force, the new footstep would not have to come
    // after the last one.
    EXPECT_GT(Track().EntryOf(4).start, Track().EntryOf(3).start);
}

TEST_F(Footsteps, AreCreatedForOneRigAtATime) {
    AddRow(Walking, 4);
    KavMaster& other = MakeWalkingRig();
    rig.SetFSAppendState(1);
    other.SetFSAppendState(1);
    // Switching the state on for one rig switches it off for the other, without a call for the
    // first.
    EXPECT_EQ(rig.GetFSAppendState(), 0);
    EXPECT_EQ(other.GetFSAppendState(), 1);
    other.SetFSAppendState(0);
    EXPECT_EQ(other.GetFSAppendState(), 0);
}

TEST_F(Footsteps, PlacedOneByOneLeadAlongACurve) {
    AddRow(Walking, 2);
    // With a leg of 90 the stride is 63, which on a radius of 400 turns the walker by about 0.16
    // radians, or 9 degrees, with each footstep.
    const float radius = 400, stride = 0.7f * rig.records.record->legs[0].totalLength;
    const float halfWidth = rig.records.record->pelvisDims[CentreToHip];
    for (int i = 1; i <= 12; ++i) {
        const float heading = float(i) * stride / radius;
        // The centre of the curve lies at (0, radius), to the left. Side 1 is therefore the inner
        // foot and gets the smaller radius. The side must be read before each footstep is added,
        // since adding one changes it.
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
    // The second footstep lies two and a half leg lengths ahead. The keys are made before it is
    // put off, so the drag has to find a sound motion for the longer time.
    HostUser::DragKeys(GetNodeControl(rig, part::Footprints, 0), {LATER});
    ExpectSoundGait(*rig.records.record);
}

// The user clicks in a viewport, seen from above.
class ClickedFootsteps : public Footsteps {
  protected:
    // The view is a member with an initialiser, so it is there before this body runs. From above,
    // a pixel stands for one place on the ground.
    ClickedFootsteps() {
        view->SetView(ViewExp::TOP, ViewExp::StandardView(ViewExp::TOP));
        view->Frame(nullptr);
    }
    // Gives back the view that the member's initialiser took.
    ~ClickedFootsteps() override { core->ReleaseView(view); }

    // Where a place on the ground lies in the picture.
    IPoint2 PixelOf(float x, float y) {
        Point2 pixel;
        // Without this the point would be taken through whatever transform was set last, and not
        // as a place in the world.
        view->Graphics()->SetTransform(Matrix3());
        EXPECT_TRUE(view->Graphics()->ToPixel(Point3(x, y, 0), pixel));
        // Whole pixels lose the fraction, which is why the tests allow a footstep to lie up to 2
        // units off.
        return IPoint2(int(pixel.x), int(pixel.y));
    }
    // The footstep is there as soon as the button goes down, and can still be given up until it is
    // released.
    void Press(float x, float y) {
        const IPoint2 at = PixelOf(x, y);
        User::Mouse(view->Window(), WM_LBUTTONDOWN, at.x, at.y);
    }
    void Click(float x, float y) {
        Press(x, y);
        // The release comes at another place than the press, and the footstep must stay where the
        // button went down.
        User::Mouse(view->Window(), WM_LBUTTONUP, 0, 0);
    }

    ViewExp* view = core->ActiveView();
};

TEST_F(ClickedFootsteps, FollowOneAnotherOnAlternatingSides) {
    constexpr int FRAME = 160;
    SetFSAddSide(0);
    // Creation starts at the current time: the first footstep comes at frame 10 and the others
    // every 15 frames, so the last one starts at 10 + 15 * 4 = 70.
    core->SetTime(10 * FRAME);
    rig.SetFSCreateState(1);
    EXPECT_EQ(rig.GetFSCreateState(), 1);
    for (int i = 0; i < 5; ++i) Click(float(20 * i), i % 2 ? -8 : 8);
    ASSERT_EQ(Track().count, 5);
    for (int i = 0; i < 5; ++i) {
        SCOPED_TRACE(i);
        EXPECT_EQ(Track().sides[i], (i + 1) % 2);
        EXPECT_NEAR(Track().positions[i].x, 20 * i, 2);
        // The track's z runs against the world's y, so a click at y = 8 gives z = -8.
        EXPECT_NEAR(Track().positions[i].z, i % 2 ? 8 : -8, 2);
        EXPECT_EQ(Track().EntryOf(i).start, (10 + 15 * i) * FRAME);
    }
    // Taking up another tool ends the creation.
    core->SetTool(Interface::TOOL_SELECT);
    EXPECT_EQ(rig.GetFSCreateState(), 0);

    // Each click is a step of its own; one that is given up leaves nothing.
    theHold.Undo();
    EXPECT_EQ(Track().count, 4);
    rig.SetFSAppendState(1);
    Press(200, 0);
    EXPECT_EQ(Track().count, 5);
    // The right button gives up the footstep while the left one is still down. The place for the
    // next footstep must go back to 4 as well, or it would lie behind the end of the track.
    User::Mouse(view->Window(), WM_RBUTTONDOWN, 0, 0);
    EXPECT_EQ(Track().count, 4);
    EXPECT_EQ(GetFootstepCreationSettings().insertIndex, 4);
    LeaveFootstepCreation(rig);
    EXPECT_EQ(rig.GetFSAppendState(), 0);
    EXPECT_EQ(core->CurrentMode()->ID(), Interface::TOOL_MOVE);
}

TEST_F(ClickedFootsteps, EndWithFootstepMode) {
    constexpr int MOTION_PANEL = 4;
    // The round without a panel has to come first, because the panel stays open once it is shown.
    for (bool hasPanel : {false, true}) {
        if (hasPanel) core->Select(rig.GetNode(part::Horizontal, 0)), HostUser::ShowTask(MOTION_PANEL);
        rig.EnterMode(ModeFootstep, true);
        rig.SetFSCreateState(1);
        rig.ExitMode(ModeFootstep, true);
        // Leaving footstep mode must end the creation too, so this click adds nothing.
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
    // A refused click also ends the appending, so each case below switches it on again.
    EXPECT_EQ(rig.GetFSAppendState(), 0);

    AddRow(Walking, 4);
    rig.SetFSAppendState(1);
    // In a walk, air is the time for which both feet are down. At half of ground a foot would have
    // to land as it lifts: with 20 frames on the ground and 10 shared, the swing takes 20 - 2 * 10
    // = 0 frames.
    FootstepTimingOf(Walking).air = FootstepTimingOf(Walking).ground / 2;
    Click(100, 0);
    EXPECT_EQ(Track().count, 4);

    view->SetView(ViewExp::FRONT, ViewExp::StandardView(ViewExp::FRONT));
    // The timing has to be valid again, so that only the upright view can be the reason for the
    // refusal.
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
    // Runs from no stride at all to five leg lengths, so the limits on the times must hold where
    // no leg reaches.
    for (float stride : {0.0f, 0.3f, 0.75f, 1.0f, 2.0f, 5.0f}) {
        SCOPED_TRACE(stride);
        const FootstepTiming walk = ComputeAutoTiming(Walking, leg, stride * leg, CYCLE);
        // The next foot lands one cycle after this one, and both are down until this one lifts.
        // With a cycle of 15 frames, 20 on the ground mean 5 shared ones.
        EXPECT_EQ(walk.ground - walk.air, CYCLE);
        EXPECT_GE(walk.air, 2 * FRAME);
        EXPECT_LT(2 * walk.air, walk.ground);
        // Here the flight follows the time on the ground, so both together fill the cycle: 9
        // frames down and 6 in the air make 15.
        const FootstepTiming run = ComputeAutoTiming(Running, leg, stride * leg, CYCLE);
        EXPECT_EQ(run.ground + run.air, CYCLE);
        EXPECT_GE(run.ground, 2 * FRAME);
        EXPECT_GT(run.air, 0);
        const float small = leg / 1000;
        // Only the ratio of stride to leg may count, so a tiny rig with strides in proportion gets
        // the same times.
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
        // Six footsteps have five intervals between the first and the last, so the stride grows by
        // (1.25 - 0.75) / 5 = 0.1 leg lengths each time. The height grows by 10 / 5 = 2. The first
        // stride is measured from the row that was there before.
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
    // The cycles grow from cycle1 to twice that, so the last interval must be longer than cycle1.
    row.cycle2 = 2 * row.cycle1;
    ASSERT_TRUE(ValidateMultipleFootprints(rig, row));
    rig.AddMultipleFootprints(row);
    EXPECT_GT(Track().EntryOf(5).start - Track().EntryOf(4).start, row.cycle1);
}

TEST_F(Footsteps, CanComeBeforeAllOthers) {
    AddRow(Jumping, 4);
    // Shifts all footsteps far back in time to make room for the row before them.
    for (StepList& steps : Track().sideLists)
        for (StepEntry& step : steps) step.start += 100000;
    const float first = Track().positions[0].x;
    MultFprintParams& row = *GetMultFprintParams(Jumping);
    row.numFootsteps = 4;
    row.multiInsertInTime = 1;
    rig.AddMultipleFootprints(row);
    ASSERT_EQ(Track().count, 8);
    EXPECT_EQ(Track().EntryOf(0).start, 0);
    // Jumps come in pairs. The new footsteps 2 and 3 lie one stride behind the old first one, and
    // 0 and 1 lie two strides behind.
    EXPECT_NEAR(Track().positions[3].x, first - row.actualStrideLength1, 0.01f);
    EXPECT_NEAR(Track().positions[1].x, first - 2 * row.actualStrideLength1, 0.01f);
}

TEST_F(Footsteps, LeaveEachFootAFrameInTheAir) {
    constexpr int FRAME = 160, GROUND = 5 * FRAME;
    AddRow(Jumping, 4);
    // In a jump, footsteps 0 and 2 belong to the same foot, so the trial has to fit between those
    // two.
    const int next = 2, side = Track().sides[next];
    const int lifted = Track().EntryOf(0).End(), landed = Track().EntryOf(next).start;
    ASSERT_EQ(Track().sides[0], side);
    const auto fits = [&](int start) {
        // The end is the last tick on the ground, hence the minus one.
        return Track().CanPlaceFootstep(start, start + GROUND - 1, next, side);
    };
    EXPECT_FALSE(fits(lifted));
    EXPECT_TRUE(fits(lifted + FRAME));
    // If the next one lands at frame 30, five frames on the ground may start at 24 and end at 29,
    // which leaves one frame in the air. A start at 25 leaves none.
    EXPECT_TRUE(fits(landed - GROUND - FRAME));
    EXPECT_FALSE(fits(landed - GROUND)) << "it would stand here and there";
}

// A trial leaves nothing, and tells which footstep has no time.
TEST_F(Footsteps, AreTriedOutBeforeTheyAreMade) {
    AddRow(Running, 6);
    MultFprintParams& row = *GetMultFprintParams(Running);
    row.multiInsertInTime = 1;
    row.numFootsteps = 20;
    // One frame after footstep 3 begins, where twenty more footsteps can't fit in before the ones
    // that follow.
    core->SetTime(Track().EntryOf(3).start + 160);
    const RigImage before(rig);
    // Drops earlier messages, so that the one counted below comes from the trial.
    User::log.clear();
    EXPECT_FALSE(ValidateMultipleFootprints(rig, row));
    EXPECT_EQ(User::log.size(), 1u);
    ExpectSame(before, RigImage(rig));
    // The same twenty footsteps fit when they are appended instead of inserted at the current
    // time.
    row.multiInsertInTime = 0;
    EXPECT_TRUE(ValidateMultipleFootprints(rig, row));
}

// Scripts ask for anything.
TEST_F(Footsteps, SurviveNonsense) {
    // The fixed seed gives the same calls on every run, so a failure can be repeated by its round.
    std::mt19937 random(1);
    // Picks one of the values; one that is listed twice comes up twice as often. All pass through
    // float, so what is turned into an int below has to be finite and within its range.
    const auto pick = [&](auto... values) {
        const float list[] = {float(values)...};
        return list[random() % std::size(list)];
    };
    const float nothing = std::numeric_limits<float>::quiet_NaN(), most = std::numeric_limits<float>::max();
    for (int round = 0; round < 60; ++round) {
        SCOPED_TRACE(round);
        // The track is emptied only every fourth round, so the others go on from whatever the last
        // one left.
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
        // The largest float overflows as soon as it is multiplied by more than one, and the last
        // value isn't a number at all.
        row.paramStrideLength1 = pick(0, 0.75, -2, most, nothing);
        row.paramStrideLength2 = pick(0, 0.75);
        row.autoTiming = int(random() % 2);
        row.interpTiming = int(random() % 2);
        row.alternate = int(random() % 2);
        row.multiInsertInTime = int(random() % 2);
        // The answer is ignored on purpose: a script can add a row that was refused, so
        // AddMultipleFootprints has to cope with it by itself.
        ValidateMultipleFootprints(rig, row);
        rig.AddMultipleFootprints(row);
        Matrix3 place;
        place.SetTranslation(Point3(pick(0, 50, nothing), 0, 0));
        // The place in the track may lie before its start or far behind its end.
        rig.AddFootprint(Point3(), 0, place, int(pick(-1, 0, 1, 99)));

        rig.NewFootprintKeys();
        for (const StepList& steps : Track().sideLists)
            for (const StepEntry& step : steps) EXPECT_TRUE(step.start >= 0 && step.duration > 0);
        Matrix3 pose;
        Interval valid;
        EvaluateNodeAtTime(rig, core->GetTime(), pose, valid, 1, part::Horizontal, 0);
        // One check covers both coordinates, since an infinite value or one that isn't a number
        // carries over into the sum.
        EXPECT_TRUE(std::isfinite(pose.Translation().x + pose.Translation().z));
    }
}

}  // namespace
}  // namespace kavel
