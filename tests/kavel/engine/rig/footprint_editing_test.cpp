/*
 * Edits tracks of footsteps and checks that all data of a footstep moves together and that new
 * footsteps get the right times. A track keeps one array entry per footstep for place, heading and
 * flags, while start and duration stand in a list per side, reached through EntryOf. The random
 * test gives each footstep an id, spreads it over those arrays with MarkStep and compares them in
 * ExpectConsistent after each round. The others use small tracks whose times are written in
 * frames, and check free-form gaps, the gait, copying and splicing, selection and the first two
 * footsteps of a figure.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <set>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/rig/footprint_track.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/skeleton_structure.h"
#include "tests/fixtures/footsteps.h"

namespace kavel {
namespace {

// Everything that belongs to a footstep tells which one it is.
void MarkStep(FootprintTrack& track, int i, int id) {
    // Clears as well as sets, so that a bit left over from another footstep cannot pass for the
    // right one.
    const auto mark = [i](BitArray& bits, bool on) { on ? bits.Set(i) : bits.Clear(i); };
    track.positions[i].x = track.headings[i] = track.supportHeadings[i] = float(id);
    track.matrices[i].SetTranslation({float(id), 0, 0});
    // The four lowest bits of the id go to four flags, so neighbours with different ids mostly
    // differ: id 5 is start-selected and active, but neither end-selected nor keyed.
    mark(track.startSelected, id & 1);
    mark(track.endSelected, id & 2);
    mark(track.activeSteps, id & 4);
    mark(track.keyedSteps, id & 8);
}

void ExpectConsistent(const FootprintTrack& track, const std::vector<TestStep>& stepsById) {
    ASSERT_EQ(track.sideLists[0].size() + track.sideLists[1].size(), size_t(track.count));
    ASSERT_EQ(track.positions.size(), size_t(track.count));
    // A set, because several marked footsteps may lead to the same period, which is stored once.
    std::set<int> beforeFootsteps;  // where a free-form period ends
    for (int i = 0; i < track.count; ++i) {
        // The position tells which footstep this was when it was made; the rest has to agree with
        // it.
        const int id = int(track.positions[i].x);
        SCOPED_TRACE("footstep " + std::to_string(i) + ", made as " + std::to_string(id));
        EXPECT_EQ(track.headings[i], id);
        EXPECT_EQ(track.supportHeadings[i], id);
        EXPECT_EQ(track.matrices[i].Translation().x, id);
        EXPECT_EQ(track.startSelected.Test(i), bool(id & 1));
        EXPECT_EQ(track.endSelected.Test(i), bool(id & 2));
        EXPECT_EQ(track.activeSteps.Test(i), bool(id & 4));
        EXPECT_EQ(track.keyedSteps.Test(i), bool(id & 8));
        EXPECT_EQ(track.sides[i], stepsById[id].side);
        // Goes from the footstep to its place in the list of its side and back again.
        EXPECT_EQ(track.EntryOf(i).step, i);
        EXPECT_EQ(track.EntryOf(i).start, stepsById[id].start);
        EXPECT_EQ(track.EntryOf(i).duration, stepsById[id].duration);
        int start, end, next;
        // A mark alone is not enough: later edits may have left no gap behind the footstep.
        if (!track.freeFormSteps.Test(i) || !track.GetFreeFormPeriod(i, &start, &end, &next)) continue;
        beforeFootsteps.insert(next);
        // The end of a period is stored with the footstep just before the one that closes it,
        // whichever of them carries the mark.
        EXPECT_GT(track.freeFormEnd[next - 1], 0);
    }
    EXPECT_EQ(track.GetStoredFreeFormPeriods().size(), beforeFootsteps.size());
    for (const StepList& steps : track.sideLists)
        EXPECT_TRUE(std::is_sorted(steps.begin(), steps.end(),
                                   [](const StepEntry& a, const StepEntry& b) { return a.start < b.start; }));
}

// The seed is fixed, so a failure comes back in the same round.
TEST(FootprintEditing, KeepsEveryFootstepTogether) {
    std::mt19937 random(3);
    FootprintTrack track;
    std::vector<TestStep> stepsById;
    for (int round = 0; round < 2000; ++round) {
        SCOPED_TRACE(round);
        // Of ten numbers 0 to 5 insert, 6 to 8 delete and 9 marks and swaps. At 40 footsteps the
        // inserting ones fall through to deleting, which keeps the track small; on an empty track
        // those from 6 on change nothing.
        const int edit = int(random() % 10);
        if (edit < 6 && track.count < 40) {
            // Anywhere in time, so that steps also overlap and start together.
            const TestStep step{int(random() % 2), int(random() % 100) * kFrame,
                                int(random() % 9 + 2) * kFrame};
            // Finds the first footstep that starts later, so equal starts keep the order in which
            // they were made: with starts 0, 160, 160 and 320 a new one at 160 gets index 3.
            int i = 0;
            while (i < track.count && track.EntryOf(i).start <= step.start) ++i;
            ASSERT_TRUE(track.InsertStep(i, step.side, step.start, step.duration, Point(), 0));
            // Has to be looked at before MarkStep writes flags of its own.
            EXPECT_FALSE(track.activeSteps.Test(i) || track.startSelected.Test(i));
            // The id is the index that the step is about to get in stepsById. Nothing is ever
            // taken out of that list, so ids stay unique after deletions.
            MarkStep(track, i, int(stepsById.size()));
            stepsById.push_back(step);
        } else if (edit < 9 && track.count > 0) {
            const int i = int(random() % track.count);
            // The heading holds the id, so none may be left with this value afterwards.
            const float gone = track.headings[i];
            ASSERT_TRUE(track.DeleteStep(i));
            EXPECT_EQ(std::count(track.headings.begin(), track.headings.end(), gone), 0);
        } else if (track.count > 0) {
            track.freeFormSteps.Set(int(random() % track.count));
            track.StoreFreeFormPeriods();
            const int a = int(random() % track.count), b = int(random() % track.count);
            // The swap is tried on a copy, and the next rounds go on from the track as it was.
            // Both indices may be the same.
            FootprintTrack swapped = track;
            swapped.SwapFootsteps(a, b);
            EXPECT_EQ(swapped.positions[a].x, track.positions[b].x);
            // A swap updates the slots itself; building them anew from the lists must give the
            // same ones.
            const std::vector<int> slots = swapped.sideSlots;
            EXPECT_TRUE(swapped.RebuildSideIndex());
            EXPECT_EQ(swapped.sideSlots, slots);
            // The swap may have moved the marks, so the periods are worked out again before they
            // are compared.
            swapped.StoreFreeFormPeriods();
            ExpectConsistent(swapped, stepsById);
        }
        ExpectConsistent(track, stepsById);
        // Ends at the first bad round, as the later ones would repeat its failures.
        if (testing::Test::HasFailure()) return;
    }
    EXPECT_FALSE(track.DeleteStep(-1));
    EXPECT_FALSE(track.DeleteStep(track.count));
    // An index equal to the count would still append; one more is out of range.
    EXPECT_FALSE(track.InsertStep(track.count + 1, 0, 0, 0, Point(), 0));
}

// What the animator poses freely stays so when footsteps come and go in it; but new ones make a run.
TEST(FootprintEditing, GapsStayFree) {
    FootprintTrack track = MakeFootsteps({{0, 0, 4}, {1, 40, 4}, {0, 60, 4}});
    track.activeSteps.SetAll();
    // Makes the gap behind the first footstep free, from frame 4 to 40.
    track.freeFormSteps.Set(0);
    track.StoreFreeFormPeriods();
    const auto isFree = [&track](std::vector<int> frames) {
        std::vector<bool> free;
        for (int frame : frames) free.push_back(track.IsInFreeFormPeriod(frame * kFrame));
        return free;
    };
    track.InsertStep(1, 1, 10 * kFrame, 4 * kFrame, Point(), 0);
    track.InsertStep(2, 0, 20 * kFrame, 4 * kFrame, Point(), 0);
    // The new footsteps stand at 10 to 14 and 20 to 24. Frames 7 and 30 lie in what is left of the
    // old gap on either side, 17 between the new ones, and 50 in the later gap that never was
    // free.
    EXPECT_EQ(isFree({7, 17, 30, 50}), (std::vector{true, false, true, false}));
    track.activeSteps.SetAll();
    track.DeleteStep(2);
    // Without the footstep at 20 the gap runs from 14 to 40. Part of it was free, so now all of it
    // is.
    EXPECT_EQ(isFree({7, 17, 30, 50}), (std::vector{true, true, true, false}));
    // Index 2 is now the footstep at 40; without it the free gap takes in the one behind and
    // reaches 60.
    track.DeleteStep(2);
    EXPECT_EQ(isFree({7, 17, 50}), (std::vector{true, true, true}));
}

// Times worked out from the gait: where a new footstep of a side begins behind the given ones.
TEST(FootprintEditing, NewFootstepsContinueTheGait) {
    constexpr int kGround = 18, kDouble = 3;
    // Times are in frames. In a walk the other foot comes down 3 before this one leaves: standing
    // until 30, it gives 27. The same foot again must leave room for a step between, 30 + 18 - 2 *
    // 3 = 42. Should it still stand at the time found, as until 23 when 21 is due, that rule
    // applies to it as well: 23 + 12 = 35. Runs and jumps add the time in the air to the last end,
    // as 16 + 9 = 25, unless the new foot can join a jump that lacks its second foot.
    const struct {
        const char* what;
        std::vector<TestStep> steps;
        int side, gait, air, ground;
        bool noPairing;
        int start;
    } cases[] = {
        {"walk: before the other foot leaves", {{0, 0, 18}, {1, 12, 18}}, 0, Walking, 0, kGround, false, 27},
        {"walk: the same foot again", {{0, 0, 18}, {1, 12, 18}}, 1, Walking, 0, kGround, false, 42},
        {"walk: just after it was lifted", {{1, 0, 20}, {0, 2, 22}}, 1, Walking, 0, kGround, false, 21},
        {"walk: not while it stands itself", {{1, 0, 23}, {0, 2, 22}}, 1, Walking, 0, kGround, false, 35},
        {"walk: a foot without any", {{1, 10, 4}}, 0, Walking, 0, kGround, false, 11},
        {"run: in the air first", {{1, 10, 6}}, 1, Running, 9, 6, false, 25},
        {"run: whichever foot", {{0, 0, 6}, {1, 10, 6}}, 0, Running, 9, 6, false, 25},
        {"jump: both land together", {{0, 0, 5}}, 1, Jumping, 15, 5, false, 0},
        {"jump: or not", {{0, 0, 5}}, 1, Jumping, 15, 5, true, 20},
        {"jump: the second foot of a pair", {{0, 0, 5}, {1, 0, 5}, {1, 20, 5}}, 0, Jumping, 15, 5, false, 20},
        {"jump: after a pair", {{0, 0, 5}, {1, 0, 5}}, 0, Jumping, 15, 5, false, 20},
        {"jump: after a longer step", {{0, 0, 5}, {1, 20, 6}}, 0, Jumping, 15, 5, false, 41},
        {"nothing to continue", {}, 0, Walking, 0, kGround, false, -1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        FootprintTrack track = MakeFootsteps(c.steps);
        const int start = track.ComputeNewStepStart(track.count, c.side, c.gait, c.air * kFrame,
                                                    c.ground * kFrame, kDouble * kFrame, false, c.noPairing);
        // The -1 for an empty track is no time and must not be scaled to ticks.
        EXPECT_EQ(start, c.start < 0 ? -1 : c.start * kFrame);
        for (int i = 0; i < track.count; ++i)
            EXPECT_EQ(track.EntryOf(i).duration, c.steps[i].duration * kFrame)
                << "nothing was asked to change";
    }
}

TEST(FootprintEditing, TheOtherFootWaitsForANewFootstep) {
    // Gives back how many frames the right foot stands after a new left footstep was worked out;
    // the later steps are put behind the first two.
    const auto otherDuration = [](bool active, std::vector<TestStep> later = {}) {
        std::vector<TestStep> steps = {{0, 0, 18}, {1, 12, 18}};
        steps.insert(steps.end(), later.begin(), later.end());
        FootprintTrack track = MakeFootsteps(steps);
        if (active) track.activeSteps.SetAll();
        // The left foot hops; the right one has begun earlier and is left alone.
        track.ComputeNewStepStart(2, 1, Walking, 0, 18 * kFrame, 3 * kFrame, true, false);
        EXPECT_EQ(track.EntryOf(0).duration, 18 * kFrame);
        // The right foot comes down while it still stands.
        track.EntryOf(0).duration = 28 * kFrame;
        // The right foot would be due at 30 - 3 = 27 but stands until 28, so it comes down at 28 +
        // 18 - 2 * 3 = 40.
        EXPECT_EQ(track.ComputeNewStepStart(2, 0, Walking, 0, 18 * kFrame, 3 * kFrame, true, false),
                  40 * kFrame);
        return track.EntryOf(1).duration / kFrame;
    };
    // The new footstep starts at 40, double support adds 3 and one more frame makes 44, from which
    // the start of the waiting foot at 12 is taken off.
    constexpr int kWaits = 44 - 12;  // until a frame after the double support of the new footstep
    EXPECT_EQ(otherDuration(false), kWaits);
    EXPECT_EQ(otherDuration(true), kWaits) << "nobody walks on in the air";
    EXPECT_EQ(otherDuration(true, {{1, 80, 18}}), 18) << "its motion goes on already";
}

// Who then runs on had to leave the ground within a frame.
TEST(FootprintEditing, AFootOnWhichARecordingEndsStandsAsInTheNewGait) {
    // The last footstep is cut off after 2 frames but counts as if it had the full 6: the next
    // start is 12 + 6 + 9 = 27, and not 12 + 2 + 9 = 23.
    constexpr int kGround = 6, kAir = 9, kLanding = 12;
    for (const int gait : {Running, Jumping}) {
        FootprintTrack track = MakeFootsteps({{0, 0, 13}, {1, kLanding, 2}});
        track.activeSteps.SetAll();
        // Pairing is switched off, so that a jump gets a landing of its own and does not join the
        // last footstep.
        const auto next = [&](bool adjust) {
            return track.ComputeNewStepStart(2, 0, gait, kAir * kFrame, kGround * kFrame, 3 * kFrame, adjust,
                                             true) /
                   kFrame;
        };
        EXPECT_EQ(next(false), kLanding + kGround + kAir);
        EXPECT_EQ(track.EntryOf(1).duration, 2 * kFrame) << "nothing was asked to change";
        // The start is the same either way; adjusting also writes the longer duration into the
        // track.
        EXPECT_EQ(next(true), kLanding + kGround + kAir);
        EXPECT_EQ(track.EntryOf(1).duration, kGround * kFrame);
    }
}

TEST(FootprintEditing, AFigureBeginsOnTwoFootsteps) {
    SkeletonRecord rig;
    rig.pelvisDims[CentreToHip] = 20;
    rig.gravity = 2.5f;
    // The feet stand 10 to either side of the given point along z: 3 + 10 = 13 and 3 - 10 = -7.
    CreateInitialFootsteps(rig, 1, 2, 3, 0, 10, false);
    const FootprintTrack& track = rig.footsteps;
    ASSERT_EQ(track.count, 2);
    EXPECT_EQ(track.sides, (std::vector<signed char>{1, 0}));
    EXPECT_FLOAT_EQ(track.positions[1].z, 13);
    EXPECT_FLOAT_EQ(track.positions[0].z, -7);
    // The matrices have z up where the positions have y, so (x, y, z) becomes (x, -z, y).
    EXPECT_EQ(track.matrices[1].Translation(), Point3(1, -13, 2));
    EXPECT_EQ(track.GetEndTime(), 5 * kFrame);
    EXPECT_TRUE(track.HasInactiveFootsteps());
    EXPECT_EQ(track.refPelvisWidth, 20);
    EXPECT_EQ(track.refGravity, 2.5f);
    EXPECT_GT(track.refLegLength, 0);

    // Turned by a quarter the right foot stands along x.
    CreateInitialFootsteps(rig, 0, 0, 0, std::acos(0.f), 10, true);
    // The last argument decides which side comes first in the track.
    EXPECT_EQ(track.sides[0], 0);
    EXPECT_FLOAT_EQ(track.positions[0].x, 10);
}

TEST(FootprintEditing, CopiedFootstepsCanBeInsertedElsewhere) {
    FootprintTrack walk =
        MakeFootsteps({{0, 0, 14}, {1, 10, 14}, {0, 20, 14}, {1, 30, 14}, {0, 40, 14}, {1, 50, 14}});
    walk.activeSteps.SetAll();
    FootprintTrack copy;
    int starts[2], ends[2];
    walk.ExtractRange(copy, 2, 3, starts, ends);
    // The results are kept by side, not by footstep. A side ends one tick before its next footstep
    // outside the range.
    EXPECT_EQ((std::vector{starts[0], starts[1]}), (std::vector{20 * kFrame, 30 * kFrame}));
    EXPECT_EQ((std::vector{ends[0], ends[1]}), (std::vector{40 * kFrame - 1, 50 * kFrame - 1}));
    ASSERT_EQ(copy.count, 2);
    // The copy begins at 0 wherever it was taken from, and the distances between its footsteps
    // stay.
    EXPECT_EQ(copy.EntryOf(0).start, 0);
    EXPECT_EQ(copy.EntryOf(1).start, 10 * kFrame);
    // MakeFootsteps puts the index into x, so 3 shows that this was the fourth footstep of the
    // walk.
    EXPECT_EQ(copy.positions[1].x, 3);
    EXPECT_FALSE(copy.HasInactiveFootsteps());
    walk.ExtractRange(copy, 2, 5, starts, ends);
    // No footsteps follow this range, so both sides last until the end of the track, 50 + 14.
    EXPECT_EQ((std::vector{ends[0], ends[1]}), (std::vector{64 * kFrame, 64 * kFrame}));

    // Where they come from they give the same walk.
    FootprintTrack result;
    ASSERT_TRUE(copy.SpliceRange(walk, 2, result, starts));
    EXPECT_EQ((std::vector{starts[0], starts[1]}), (std::vector{20 * kFrame, 30 * kFrame}));
    // The transitions have to be worked out before they can be compared.
    result.Rebuild();
    walk.SaveTransitions();
    // TransitionsUnchanged compares a track with what it saved earlier; giving it the transitions
    // of the walk turns that into a comparison of the two tracks.
    result.savedTransitions = walk.transitions;
    EXPECT_TRUE(result.TransitionsUnchanged());
    EXPECT_EQ(result.GetEndTime(), walk.GetEndTime());
    EXPECT_EQ(result.positions[4].x, 4);

    // At a footstep of the other side this foot would step onto itself.
    EXPECT_FALSE(copy.SpliceRange(walk, 3, result, starts));
    // An index equal to the count is refused here, unlike when a single footstep is inserted.
    EXPECT_FALSE(copy.SpliceRange(walk, 6, result, starts));
}

TEST(FootprintEditing, InsertedFootstepsReplaceBothFeetThatLandTogether) {
    const FootprintTrack jumps = MakeFootsteps({{0, 0, 5}, {1, 0, 5}, {0, 20, 5}, {1, 20, 5}, {0, 40, 5}});
    const FootprintTrack steps = MakeFootsteps({{0, 0, 5}, {1, 3, 5}});
    FootprintTrack result;
    int starts[2];
    // Index 3 is the second foot of the pair at 20, so its partner goes too. The first pair and
    // the two new footsteps are left; the one at 40 is dropped with the rest.
    ASSERT_TRUE(steps.SpliceRange(jumps, 3, result, starts));
    ASSERT_EQ(result.count, 4);
    EXPECT_EQ((std::vector{starts[0], starts[1]}), (std::vector{20 * kFrame, 23 * kFrame}));
    EXPECT_EQ(result.EntryOf(3).start, 23 * kFrame);
    EXPECT_EQ(result.sides, (std::vector<signed char>{0, 1, 0, 1}));
}

TEST(FootprintEditing, FindsSelectedAndInactiveFootsteps) {
    FootprintTrack track = MakeFootsteps({{0, 0, 5}, {1, 0, 5}, {0, 20, 5}, {1, 22, 5}, {0, 40, 5}});
    int first, last;
    EXPECT_FALSE(track.GetSelectedRange(&first, &last));
    track.startSelected.Set(3);
    track.endSelected.Set(4);
    EXPECT_TRUE(track.GetSelectedRange(&first, &last));
    EXPECT_EQ((std::vector{first, last}), (std::vector{3, 4}));
    track.startSelected.Set(0);
    EXPECT_TRUE(track.GetSelectedRange(&first, &last));
    // The range is the first unbroken run of selected footsteps, so 3 and 4 no longer count once 0
    // is selected apart from them.
    EXPECT_EQ((std::vector{first, last}), (std::vector{0, 0}));

    track.activeSteps.SetAll();
    EXPECT_FALSE(track.GetInactiveRange(&first, &last));
    track.activeSteps.Clear(1);
    track.activeSteps.Clear(3);
    EXPECT_TRUE(track.GetInactiveRange(&first, &last));
    // Unlike the selection this reaches from the first to the last inactive footstep, although 2
    // between them is active.
    EXPECT_EQ((std::vector{first, last}), (std::vector{1, 3}));

    // From footstep to footstep in time: frame, the next start, the one before.
    const int moves[][3] = {{-1, 0, -1}, {0, 20, 0},   {10, 20, 0},  {20, 22, 0},
                            {21, 22, 0}, {22, 40, 20}, {30, 40, 22}, {44, 44, 40}};
    // Both searches leave out the given time itself: from 20 they go to 22 and to 0. Where nothing
    // is found the time stays as it was, as at 44 going forward and at -1 going back.
    for (const auto& [frame, next, previous] : moves) {
        int time = frame * kFrame;
        track.NextStartAfter(&time);
        EXPECT_EQ(time, next * kFrame) << frame;
        time = frame * kFrame;
        track.PrevStartBefore(&time);
        EXPECT_EQ(time, previous * kFrame) << frame;
    }
}

}  // namespace
}  // namespace kavel
