/*
 * Checks the time lines that a footprint track derives from the footsteps of both feet:
 * transitions, where a foot touches down or lifts off, and finer segments, where a phase of either
 * foot begins. The tests build a track from triples of side, first frame and length in frames.
 * They compare the derived lists with tables, or with what the track answers for the same moment.
 * A frame is 160 ticks, so a footstep of three frames from 0 ends at 480. Comparing two gaits
 * needs an order of calls: SaveTransitions, Rebuild, then TransitionsUnchanged.
 */
#include <gtest/gtest.h>

#include "kavel/engine/rig/footprint_track.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "tests/fixtures/footsteps.h"

namespace kavel {
namespace {

// Works the support out from the phases, as a second opinion on the transitions. Bit 0 is side 0
// and bit 1 is side 1, so 3 means both feet. A foot whose phase is LiftOff no longer counts: in
// the walk below side 0 lifts off at 480, and the result there is 2.
int SupportAt(const FootprintTrack& track, int time) {
    int support = 0;
    for (int side = 0; side < 2; ++side)
        if (track.GetPhaseAt(side, time) < LiftOff) support |= 1 << side;
    return support;
}

TEST(GaitTransitions, TwoStepsOfAWalk) {
    const FootprintTrack track = MakeFootsteps({{0, 0, 3}, {1, 2, 3}});
    // A length reaches one frame past the next transition: from 0 to 320, plus 160, gives 480. The
    // last transition has no successor and gets 32000.
    const int transitions[4][5] = {// time, length, support, side, lift-off
                                   {0, 480, 1, 0, 0},
                                   {320, 320, 3, 1, 0},
                                   {480, 480, 2, 0, 1},
                                   {800, 32000, 0, 1, 1}};
    ASSERT_EQ(track.transitions.size(), 4u);
    for (int i = 0; i < 4; ++i) {
        const GaitTransition& t = track.transitions[i];
        EXPECT_EQ((std::vector{t.time, t.length, t.support, t.eventSide, t.liftOff}),
                  std::vector(transitions[i], transitions[i] + 5));
        EXPECT_EQ(t.flightMark, 0);
    }
    // A segment starts whenever either foot changes its phase. Side 0 lifts off at 480 with phase
    // 2 and is in the air, phase 3, from 640 on.
    const int segments[7][3] = {
        // time, phases
        {0, 0, 3}, {160, 1, 3}, {320, 1, 0}, {400, 1, 1}, {480, 2, 1}, {640, 3, 1}, {800, 3, 2}};
    ASSERT_EQ(track.segments.size(), 7u);
    for (int i = 0; i < 7; ++i) {
        const StepSegment& s = track.segments[i];
        EXPECT_EQ((std::vector{s.time, s.phase0, s.phase1}), std::vector(segments[i], segments[i] + 3));
    }
}

// The keys there follow the foot that comes down when the two are parted again.
TEST(GaitTransitions, TellOfATouchDownRatherThanALiftOffAtTheSameTime) {
    for (int side : {0, 1}) {
        // One foot stands from 0 to 480 and the other comes down at 480, so both events share
        // transition 1.
        const GaitTransition both = MakeFootsteps({{1 - side, 0, 3}, {side, 3, 3}}).transitions[1];
        EXPECT_EQ((std::vector{both.time, both.eventSide, both.liftOff}), (std::vector{480, side, 0}));
    }
}

TEST(GaitTransitions, MarkFlightsAndTheShortContactsBetweenThem) {
    // Supports 1, 3, 1, 0, 2, 0, 1, 3, 2, 0: the last lift-off is no flight.
    const FootprintTrack track = MakeFootsteps({{0, 0, 20}, {1, 5, 5}, {1, 25, 5}, {0, 35, 10}, {1, 40, 10}});
    std::vector<int> supports, marks;
    for (const GaitTransition& transition : track.transitions) {
        supports.push_back(transition.support);
        marks.push_back(transition.flightMark);
    }
    EXPECT_EQ(supports, (std::vector{1, 3, 1, 0, 2, 0, 1, 3, 2, 0}));
    // The marks begin at frame 10, where one foot is left standing before the flight from 20 to
    // 25, and end with the contact from 35 to 40 behind the second flight.
    EXPECT_EQ(marks, (std::vector{0, 0, 1, 1, 1, 1, 1, 0, 0, 0}));
}

// The time line says of every moment what the side lists say.
TEST(GaitTransitions, AgreeWithTheSideListsInAnyGait) {
    std::mt19937 random(1);
    for (int round = 0; round < 200; ++round) {
        SCOPED_TRACE(round);
        const FootprintTrack track = MakeFootsteps(RandomSteps(random, 6));
        if (track.count == 0) {
            EXPECT_TRUE(track.transitions.empty() && track.segments.empty());
            continue;
        }
        size_t next = 0;
        int support = -1;
        // Sampling goes on for a frame past the end, so that the last lift-off is met too. As next
        // moves by at most one per sample, two transitions at one time would make the check behind
        // the loop fail.
        for (int time = track.GetStartTime(); time <= track.GetEndTime() + kFrame; time += kFrame / 2) {
            if (next < track.transitions.size() && track.transitions[next].time == time)
                support = track.transitions[next++].support;
            ASSERT_EQ(support, SupportAt(track, time)) << time;
        }
        EXPECT_EQ(next, track.transitions.size());

        for (const StepSegment& segment : track.segments) {
            ASSERT_EQ(segment.phase0, track.GetPhaseAt(0, segment.time)) << segment.time;
            ASSERT_EQ(segment.phase1, track.GetPhaseAt(1, segment.time)) << segment.time;
        }

        // Where nobody touches down or lifts off a search finds the support of that moment, also long after.
        for (int time = track.GetStartTime() + 1; time < track.GetEndTime() + 300 * kFrame;
             time += 7 * kFrame) {
            // These times lie one tick behind a whole frame and so miss the events, where the
            // searches and SupportAt may differ, as the next test shows.
            int slots[2], steps[2], found, both;
            track.FindSegmentAtBoth(time, slots, steps, &both);
            ASSERT_EQ(both, SupportAt(track, time)) << time;
            for (int side = 0; side < 2; ++side) {
                if (track.sideLists[side].empty()) continue;
                int slot, step;
                // The time comes before the side here, while GetPhaseAt takes the side first. Both
                // are integers, so a mix-up would still compile.
                track.FindSegmentAt(time, side, &slot, &step, &found);
                ASSERT_EQ(found, both);
                ASSERT_EQ(slot, slots[side]);
                ASSERT_EQ(step, track.sideLists[side][slot].step);
            }
        }
    }
}

TEST(GaitTransitions, AFootThatLeavesTheGroundStillCounts) {
    const FootprintTrack track = MakeFootsteps({{0, 0, 3}, {1, 2, 3}});
    int slot, step, support, slots[2], steps[2];
    // The transition at 480 already has support 2, so whoever needs the foot that is just leaving
    // has to ask a search instead.
    track.FindSegmentAt(480, 0, &slot, &step, &support);
    EXPECT_EQ(support, 3) << "for the foot itself";
    track.FindSegmentAt(480, 1, &slot, &step, &support);
    EXPECT_EQ(support, 2) << "not for the other one";
    track.FindSegmentAtBoth(480, slots, steps, &support);
    EXPECT_EQ(support, 3);
    track.FindSegmentAtBoth(320, slots, steps, &support);
    EXPECT_EQ(support, 3) << "a touch-down counts at once";
}

TEST(GaitTransitions, OnlyAnotherOrderOfEventsChangesTheGait) {
    // Moves one footstep by whole frames and tells whether the sequence of events survived.
    // SaveTransitions may follow the move but must precede Rebuild, because until then the
    // transitions still describe the old gait.
    const auto isUnchanged = [](int step, int frames) {
        FootprintTrack track = MakeFootsteps({{0, 0, 14}, {1, 10, 16}, {0, 22, 12}, {1, 30, 8}});
        track.EntryOf(step).start += frames * kFrame;
        track.SaveTransitions();
        track.Rebuild();
        return track.TransitionsUnchanged();
    };
    // Footstep 2 now runs from 25 to 37: it still lands before the left foot lifts off at 26, and
    // still leaves before that foot does so again at 38.
    EXPECT_TRUE(isUnchanged(2, 3));
    EXPECT_FALSE(isUnchanged(2, 5)) << "now both feet are off the ground first";
    // Footstep 3 now lands at 34, just when footstep 2 lifts off, so two events become one
    // transition.
    EXPECT_FALSE(isUnchanged(3, 4));

    FootprintTrack track = MakeFootsteps({{0, 0, 14}});
    track.SaveTransitions();
    track.InsertStep(1, 1, 20 * kFrame, 5 * kFrame, Point(), 0);
    track.Rebuild();
    EXPECT_FALSE(track.TransitionsUnchanged());
}

}  // namespace
}  // namespace kavel
