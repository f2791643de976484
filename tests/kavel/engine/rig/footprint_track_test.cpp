/*
 * Checks what a track of footsteps tells about a time and how it keeps its derived data in step.
 * Most tests build a small track in frames and then ask in ticks, 160 to a frame, often right at a
 * boundary. Changes to the footstep times need a call to Rebuild before free-form marks and
 * periods fit again, and the side lists need RebuildSideIndex. The rest covers bad input, a change
 * of frame rate, copying into a rig and the link between positions, headings and matrices.
 */
#include "kavel/engine/rig/footprint_track.h"

#include <gtest/gtest.h>

#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/core/scene_time.h"
#include "tests/fixtures/footsteps.h"

namespace kavel {
namespace {

// A walk of the right foot from 0 and the left one from 10, with a free-form period from 38 to 50.
FootprintTrack WalkWithAGap() {
    FootprintTrack track =
        MakeFootsteps({{0, 0, 14}, {1, 10, 16}, {0, 22, 12}, {1, 30, 8}, {0, 50, 10}, {1, 56, 10}});
    // The mark sits on the footstep that leaves the ground last before the gap, here at 30 + 8 =
    // 38.
    track.freeFormSteps.Set(3);
    track.StoreFreeFormPeriods();
    return track;
}

TEST(FootprintTrack, TellsWhatAFootDoesAtATime) {
    const FootprintTrack track = MakeFootsteps({{0, 0, 2}, {0, 3, 2}});
    // The footsteps last from 0 to 320 and from 480 to 800 ticks. Touch-down and lift-off are met
    // just at those very ticks. The index stays with the footstep that began last, so 400 still
    // gives 0, and a time before the first one gives 0 too.
    const struct {
        int time, phase, step;
    } cases[] = {{-10, InAir, 0}, {0, TouchDown, 0},   {100, OnGround, 0}, {320, LiftOff, 0},
                 {400, InAir, 0}, {480, TouchDown, 1}, {900, InAir, 1}};
    for (const auto& c : cases) {
        EXPECT_EQ(track.GetPhaseAt(0, c.time), c.phase) << c.time;
        EXPECT_EQ(track.GetFootstepIndexAt(0, c.time), c.step) << c.time;
        EXPECT_EQ(track.GetPhaseAt(1, c.time), InAir) << "a foot without footsteps";
    }
    EXPECT_EQ(track.GetFootstepIndexAt(1, 0), -1);
    EXPECT_EQ(track.GetEndTime(), 800);
}

TEST(FootprintTrack, FindsTheFootstepsAroundATime) {
    const FootprintTrack track = MakeFootsteps({{1, 0, 3}, {1, 10, 3}, {0, 12, 3}, {1, 20, 3}, {1, 30, 3}});
    // Indices are those of the whole track, so side 1 has 0, 1, 3 and 4. At frame 19 the previous
    // footstep ended at 13 and the next starts at 20. At 20 that one has become the previous.
    const struct {
        int frame, end, start, previous, next;
        // The two footsteps before the time and the two after it; at the ends of the track the
        // outermost one is repeated, as 4 is at frame 20.
        std::vector<int> quad;
    } cases[] = {{-1, 3, 0, 0, 0, {0, 0, 0, 1}},
                 {0, 3, 10, 0, 1, {0, 0, 1, 3}},
                 {19, 13, 20, 1, 3, {0, 1, 3, 4}},
                 {20, 23, 30, 3, 4, {1, 3, 4, 4}},
                 {40, 30, 30, 4, 4, {1, 3, 4, 4}}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.frame);
        int end, start, previous, next;
        track.GetSurroundingSteps(1, c.frame * kFrame, &end, &start, &previous, &next);
        EXPECT_EQ((std::vector{end / kFrame, start / kFrame, previous, next}),
                  (std::vector{c.end, c.start, c.previous, c.next}));
        std::vector<int> quad(4);
        track.GetStepQuad(1, c.frame * kFrame, &quad[0], &quad[1], &quad[2], &quad[3]);
        EXPECT_EQ(quad, c.quad);
    }
}

TEST(FootprintTrack, TheGroundIsThatOfTheFootstepInUse) {
    FootprintTrack track = MakeFootsteps({{0, 0, 10}, {1, 8, 10}, {0, 20, 5}});
    for (int i = 0; i < 3; ++i) track.positions[i].y = float(10 * (i + 1));
    // While both feet stand, the one that came down last counts, as at 8 and 12. At 19 nobody
    // stands, and the ground is already that of the coming footstep.
    const int frames[] = {-5, 0, 7, 8, 12, 19, 21, 99};
    const float heights[] = {10, 10, 10, 20, 20, 30, 30, 30};
    for (int i = 0; i < 8; ++i)
        EXPECT_EQ(track.GetGroundHeightAt(frames[i] * kFrame), heights[i]) << frames[i];
    EXPECT_EQ(FootprintTrack().GetGroundHeightAt(0), 0);
}

TEST(FootprintTrack, FreeFormPeriodsLieBetweenFootsteps) {
    FootprintTrack track = WalkWithAGap();
    EXPECT_EQ(track.freeFormStart[3], 38 * kFrame);
    // The stored end lies one frame before the footstep at 50.
    EXPECT_EQ(track.freeFormEnd[3], 49 * kFrame);
    const int start = 38 * kFrame, end = 49 * kFrame;
    // The start does not belong to the period. Its last frame, from 49 to just before 50, still
    // counts as free but is no longer found by FindFreeFormPeriodAt.
    const struct {
        int time;
        bool inPeriod, found;
    } cases[] = {{start, false, false},  {start + 1, true, true},         {end, true, true},
                 {end + 1, true, false}, {end + kFrame - 1, true, false}, {end + kFrame, false, false}};
    for (const auto& c : cases) {
        int from, to, step, next;
        EXPECT_EQ(track.IsInFreeFormPeriod(c.time), c.inPeriod) << c.time;
        ASSERT_EQ(track.FindFreeFormPeriodAt(c.time, &from, &to, &step, &next), c.found) << c.time;
        if (!c.found) continue;
        EXPECT_EQ((std::vector{from, to, step, next}), (std::vector{start, end, 3, 4}));
    }
    // Asks about the marked footstep itself, which stands from 30 to 38, and not about the gap
    // behind it.
    EXPECT_TRUE(track.IsInFreeFormStep(31 * kFrame));
    EXPECT_FALSE(track.IsInFreeFormStep(29 * kFrame));

    int from, to, next;
    for (int i : {0, 1, 2, 4, 5}) EXPECT_FALSE(track.GetFreeFormPeriod(i, &from, &to, &next)) << i;

    // Whichever foot leaves the ground last, and whenever: the period lies between the same two footsteps.
    const struct {
        int ends[2], otherStart, marked, start;
    } edits[] = {{{42, 38}, 30, 2, 42},  // the other foot stands longer
                 {{42, 46}, 38, 3, 46},  // and this one again
                 {{42, 54}, 46, 3, 54},  // both are off the ground for a moment before it
                 {{32, 38}, 30, 3, 38}};
    for (const auto& edit : edits) {
        SCOPED_TRACE(edit.start);
        // The edits build on each other, so the mark has to wander from wherever the last one left
        // it. In the first, footstep 2 lasts 42 - 22 = 20 frames and outlasts footstep 3.
        track.EntryOf(2).duration = edit.ends[0] * kFrame - track.EntryOf(2).start;
        track.EntryOf(3).start = edit.otherStart * kFrame;
        track.EntryOf(3).duration = (edit.ends[1] - edit.otherStart) * kFrame;
        // Keeps the gap 12 frames long, so its stored end is always 11 frames after its start.
        track.EntryOf(4).start = (edit.start + 12) * kFrame;
        track.EntryOf(5).start = (edit.start + 18) * kFrame;
        track.Rebuild();
        for (int i = 0; i < track.count; ++i) EXPECT_EQ(track.freeFormSteps.Test(i), i == edit.marked) << i;
        EXPECT_EQ(track.GetStoredFreeFormPeriods(),
                  std::vector{Interval(edit.start * kFrame, (edit.start + 11) * kFrame)});
    }

    // A footstep in the gap ends it.
    track.InsertStep(4, 1, 44 * kFrame, 3 * kFrame, Point(), 0);
    EXPECT_FALSE(track.freeFormSteps.AnySet());
    track.allFreeForm = 1;
    // With this flag a time before the first footstep counts as free as well.
    EXPECT_TRUE(track.IsInFreeFormPeriod(-1));
}

TEST(FootprintTrack, ChecksTimes) {
    FootprintTrack track;
    const auto isValid = [&track](StepList steps) { return track.IsSideListValid(steps); };
    EXPECT_TRUE(isValid({}));
    EXPECT_TRUE(isValid({{0, 320, 0}, {480, 320, 1}}));
    // Between two footsteps of a side there must be at least 159 ticks, one short of a frame: 320
    // to 479 passes, 478 does not.
    EXPECT_TRUE(isValid({{0, 320, 0}, {479, 320, 1}}));
    EXPECT_FALSE(isValid({{0, 320, 0}, {478, 320, 1}}));
    EXPECT_FALSE(isValid({{0, 300, 0}}));
    EXPECT_FALSE(isValid({{-160, 320, 0}}));

    track = MakeFootsteps({{0, 0, 4}, {1, 2, 4}, {0, 6, 4}});
    EXPECT_FALSE(track.HasTouchingSteps());
    EXPECT_FALSE(track.HasUnalignedTimes());
    // Two frames and a tick: the footstep now ends at 961, past the next start of its side at 960,
    // and off the frame grid.
    track.EntryOf(0).duration += 321;
    EXPECT_TRUE(track.HasTouchingSteps());
    EXPECT_TRUE(track.HasUnalignedTimes());
}

TEST(FootprintTrack, SideIndexRefusesListsThatDontNameEachFootstepOnce) {
    FootprintTrack track = MakeFootsteps({{0, 0, 4}, {1, 2, 4}, {0, 6, 4}});
    // Footstep 0 is already named by the other side, 3 is the count and so just out of range.
    for (int wrong : {-1, 0, 3, 1000000}) {
        FootprintTrack bad = track;
        bad.sideLists[1][0].step = wrong;
        EXPECT_FALSE(bad.RebuildSideIndex()) << wrong;
        // A refusal must leave the old slots as they were.
        EXPECT_EQ(bad.sideSlots, track.sideSlots);
    }
    // Now footstep 1 is named nowhere.
    track.sideLists[1].clear();
    EXPECT_FALSE(track.RebuildSideIndex());
}

TEST(FootprintTrack, HeadingsTurnTheShortWay) {
    FootprintTrack track = MakeFootsteps({{0, 0, 2}, {1, 2, 2}, {0, 4, 2}, {1, 6, 2}, {0, 8, 2}});
    // Taking off one turn after another would never end for the last two, where a turn is lost in
    // rounding.
    track.headings = {3, -3, 2 + 40 * 3.1415927f, 1e30f, INFINITY};
    track.UnwrapHeadings();
    EXPECT_FLOAT_EQ(track.headings[0], 3);
    // A full turn is added, as -3 lies 6 away from 3 but 3.2832 only 0.2832.
    EXPECT_NEAR(track.headings[1], 3.2832f, 1e-4);
    EXPECT_NEAR(track.headings[2], 2, 1e-4);
    // Also fails on NaN, so the two huge headings must have become usable numbers.
    for (int i = 0; i < 4; ++i) EXPECT_LE(std::abs(track.headings[i + 1] - track.headings[i]), 3.1416f);
}

TEST(FootprintTrack, TimesFollowTheFrameRate) {
    FootprintTrack track = MakeFootsteps({{0, 0, 4}, {1, 10, 4}});
    SetFrameRate(24);
    // At 24 frames per second a frame has 160 * 30 / 24 = 200 ticks, which makes 10 frames 2000. A
    // time base of 0 has to give the same.
    for (int timeBase : {160, 0}) {  // files may hold any number
        FootprintTrack rescaled = track;
        rescaled.timeBase = timeBase;
        rescaled.RescaleTimes();
        EXPECT_EQ(rescaled.EntryOf(1).start, 2000);
        EXPECT_EQ(rescaled.EntryOf(1).duration, 800);
        EXPECT_EQ(rescaled.timeBase, timeBase);
    }
    // The frame rate is global; left at 24 it would upset tests that count 160 ticks to a frame.
    SetFrameRate(30);
}

TEST(FootprintTrack, CopiesEverythingButTheHeight) {
    SkeletonRecord rig;
    rig.footsteps.refHeight = 7;
    FootprintTrack source = WalkWithAGap();
    source.refHeight = 8;
    source.refReach = 9;
    source.startSelected.Set(2);
    source.SaveTransitions();
    rig.footsteps.CopyFrom(source);
    EXPECT_EQ(rig.footsteps.refHeight, 7);
    EXPECT_EQ(rig.footsteps.refReach, 9);
    EXPECT_EQ(rig.footsteps.count, 6);
    EXPECT_TRUE(rig.footsteps.startSelected.Test(2));
    // The saved transitions have to come along with the current ones for this to hold.
    EXPECT_TRUE(rig.footsteps.TransitionsUnchanged());
    rig.footsteps.StoreEndTime(rig);
    // The last footstep ends at 56 + 10; the rig gets this in ticks.
    EXPECT_EQ(rig.motionEndFrame, 66 * kFrame);

    rig.footsteps.CopyFrom(FootprintTrack());
    EXPECT_EQ(rig.footsteps.count, 0);
    // A track without footsteps counts as free throughout.
    EXPECT_EQ(rig.footsteps.allFreeForm, 1);
    EXPECT_EQ(rig.footsteps.GetEndTime(), 0);
}

TEST(FootprintTrack, MatricesFollowPositionsAndKeepTheirTilt) {
    FootprintTrack track = MakeFootsteps({{0, 0, 2}, {1, 2, 2}});
    track.positions[0] = {1, 2, 3, 1};
    SetFootstepMatrices(track);
    // The height moves from y to z, and z comes back negated as y.
    EXPECT_TRUE(track.matrices[0].Equals(TranslationMatrix({1, -3, 2}), 1e-6f));

    const Matrix3 tilt = RotateXMatrix(0.3f);
    track.matrices[0] = tilt * RotateZMatrix(2);
    track.headings = {-1, 0.5f};
    // Takes the height of the first footstep, 2, off both: it comes to 0 and the second goes from
    // 0 to -2. The headings are put into the matrices too.
    track.ZeroFirstStepHeight();
    // The tilt comes first in the product, so the new heading turns the tilted foot about the
    // vertical and replaces the old heading of 2.
    EXPECT_TRUE(track.matrices[0].Equals(tilt * RotateZMatrix(-1) * TranslationMatrix({1, -3, 0}), 1e-5f));
    EXPECT_TRUE(track.matrices[1].Equals(RotateZMatrix(0.5f) * TranslationMatrix({1, 0, -2}), 1e-5f));

    // Spoils heading and position, so that the values below can come from nowhere but the matrix.
    track.headings[0] = 9;
    track.positions[0] = Point();
    UpdateFootstepHeading(track, 0);
    EXPECT_FLOAT_EQ(track.headings[0], -1);
    EXPECT_FLOAT_EQ(track.positions[0].z, 3);
}

}  // namespace
}  // namespace kavel
