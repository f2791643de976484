/*
 * Checks how footsteps and keys are brought into line with each other, in both directions. Leg
 * keys that hold the foot rebuild a side's step list, while footsteps give leg and vertical keys
 * their phases and decide where the body's height is keyed. The last test covers the time ranges
 * around a run of footsteps, which depend on the neighbours of either foot and on free-form
 * periods. Tracks are filled by hand, so the expected times can be read off the tables.
 */
#include "kavel/engine/gait/footstep_keys.h"

#include <gtest/gtest.h>

#include "kavel/engine/gait/footstep_times.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/footsteps.h"

namespace kavel {
namespace {

// A key every ten ticks from 10 on: x holds the foot in place, . leaves it free, o has no IK blend.
LimbKeyList KeysLike(const std::string& pattern) {
    LimbKeyList list;
    list.track = NewKeyTrack(1, false, 1, 0, 0);
    for (char c : pattern) {
        LimbKeyRecord key;
        // Either letter is enough to free the foot, by a different field: a dot clears the space
        // but keeps the blend, an o clears the blend but keeps the space.
        key.ikSpace = c == '.' ? 0 : 2;
        key.ikBlend = c == 'o' ? 0 : 1;
        // The size is read before the insertion, so the first key falls on 10 and the third on 30.
        list.InsertKeyAtTime(key, 10 * int(list.records.size() + 1));
    }
    return list;
}

// A step runs from the first to the last key of an unbroken run of x. In "xxx.xx" the keys at 10,
// 20 and 30 give start 10 and duration 20, and those at 50 and 60 give start 50 and duration 10.
TEST(FootstepKeys, StepsLastAsLongAsKeysHoldTheFoot) {
    const struct {
        const char* keys;
        std::vector<std::pair<int, int>> steps;  // start, duration
    } cases[] = {
        {"xxx.xx", {{10, 20}, {50, 10}}},
        {"..xxoxx", {{30, 10}, {60, 10}}},
        {"x.xxx.x", {{30, 20}}},  // one key alone is no step
        {"xx.xx.xx", {{10, 10}, {40, 10}, {70, 10}}},
        {"....", {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.keys);
        // These are the steps that "xxx.xx" describes, so the first case changes nothing and must
        // return false; the others must return true.
        StepList steps = {{10, 20, 4}, {50, 10, 6}};
        const bool isSame = c.steps.size() == 2 && c.steps[0] == std::pair(10, 20);
        EXPECT_EQ(RebuildSideStepsFromLegKeys(steps, KeysLike(c.keys)), !isSame);
        std::vector<std::pair<int, int>> times;
        for (const StepEntry& entry : steps) times.push_back({entry.start, entry.duration});
        EXPECT_EQ(times, c.steps);
        if (!steps.empty()) {
            EXPECT_EQ(steps[0].step, 4) << "the footstep stays";
        }
    }
    // A list with this one entry is left alone, although the keys would describe two steps, from
    // 10 to 20 and from 40 to 50.
    StepList single = {{0, 7, 0}};
    EXPECT_FALSE(RebuildSideStepsFromLegKeys(single, KeysLike("xx.xx")));
    EXPECT_EQ(single[0].duration, 7);
}

TEST(FootstepKeys, KeysKnowWhereTheFeetAre) {
    SkeletonRecord rig;
    rig.footsteps = MakeFootsteps({{0, 0, 4}, {1, 2, 4}});
    rig.verticalKeys.track = NewKeyTrack(1, false, 1, 0, 0);
    for (LimbRecord& leg : rig.legs) leg.keys.track = NewKeyTrack(1, false, 1, 0, 0);
    for (int frame : {0, 2, 4, 9}) {
        rig.verticalKeys.InsertKeyAtTime({}, frame * kFrame);
        for (LimbRecord& leg : rig.legs) leg.keys.InsertKeyAtTime({}, frame * kFrame);
    }
    UpdateKeyFootstepPhases(rig);
    // One row for each key, one column for each side. The first foot stands from frame 0 to 4 and
    // the second from 2 to 6, so at frame 4 one lifts off while the other is on the ground, and at
    // 9 both are in the air.
    const int phases[4][2] = {{TouchDown, InAir}, {OnGround, TouchDown}, {LiftOff, OnGround}, {InAir, InAir}};
    for (int i = 0; i < 4; ++i)
        for (int side = 0; side < 2; ++side) {
            EXPECT_EQ(rig.legs[side].keys.records[i].footstepPhase, phases[i][side]);
            // A vertical key carries the phases of both sides, a leg key just that of its own leg.
            EXPECT_EQ(rig.verticalKeys.records[i].phase[side], phases[i][side]);
        }
}

TEST(FootstepKeys, TheBodysHeightIsKeyedWhereFlightsBeginAndEnd) {
    const auto figure = StandingFigure();
    KeyPosture(*figure, 40 * kFrame);
    // A walk from 0 to 34, then a jump onto the right foot at 40.
    figure->footsteps = MakeFootsteps({{0, 0, 14}, {1, 10, 14}, {0, 20, 14}, {0, 40, 5}});
    // The keys stay between the passes: the first adds them and returns true, the second finds
    // them in place and returns false. Neither pass may alter the free-form flags.
    for (int freeForm : {1, 0}) {
        figure->freeForm = figure->footsteps.allFreeForm = freeForm;
        EXPECT_EQ(SetVerticalKeysAtStepBoundaries(*figure), freeForm == 1) << "the second time all are there";
        EXPECT_EQ(figure->freeForm, freeForm);
        EXPECT_EQ(figure->footsteps.allFreeForm, freeForm);
        std::vector<int> frames;
        for (const Key& key : figure->verticalKeys.track->keys) frames.push_back(key.time / kFrame);
        // The flight lasts from 34, where the third footstep ends, to 40. The ends at 14 and 24
        // get no key because the other foot is down then; 0 and 45 bound the whole motion.
        EXPECT_EQ(frames, (std::vector{0, 34, 40, 45}));
    }
    EXPECT_NEAR(figure->verticalKeys.records[0].comHeight, 222, 0.5);
}

TEST(FootstepTimes, CoverTheNeighboursOfARange) {
    SkeletonRecord rig;
    rig.footsteps = MakeFootsteps({{0, 0, 14}, {1, 10, 14}, {0, 20, 14}, {1, 30, 14}, {0, 60, 14}});
    rig.motionEndFrame = 80 * kFrame;
    // Frames, not ticks. For footstep 2 the range goes from 14, the end of the same foot's step
    // before, to 60, the start of its next one; the span goes from 10 to 44, the start of footstep
    // 1 to the end of footstep 3. Footstep 4 has no successor, so its range ends with the motion
    // at 80. An index of -1 or 5 lies outside the five footsteps, and both cases give the times of
    // the whole track.
    const struct {
        int first, last, start, end, spanStart, spanEnd;
    } cases[] = {
        {2, 2, 14, 60, 10, 44}, {1, 3, 0, 80, 10, 74},  {0, 0, 0, 20, 0, 24},
        {4, 4, 34, 80, 30, 74}, {-1, -1, 0, 74, 0, 80}, {2, 5, 0, 74, 0, 80},
    };
    for (const auto& c : cases) {
        int start, end;
        GetFootstepRangeTimes(rig, c.first, c.last, &start, &end);
        EXPECT_EQ((std::vector{start / kFrame, end / kFrame}), (std::vector{c.start, c.end})) << c.first;
        GetFootstepSpanTimes(rig, c.first, c.last, &start, &end);
        EXPECT_EQ((std::vector{start / kFrame, end / kFrame}), (std::vector{c.spanStart, c.spanEnd}))
            << c.first;
    }
    rig.footsteps.freeFormSteps.Set(3);  // from 44 to 59
    int start, end;
    // Without the free-form period this start was 34, the end of footstep 2; now it is the
    // footstep's own start.
    GetFootstepRangeTimes(rig, 4, 4, &start, &end);
    EXPECT_EQ(start, 60 * kFrame) << "free-form keys don't belong to the footstep behind them";

    // Nor to those of the other foot.
    rig.footsteps = MakeFootsteps({{0, 0, 14}, {1, 10, 14}, {1, 60, 14}, {0, 70, 14}});
    rig.footsteps.freeFormSteps.Set(1);  // from 24 to 59
    // The same foot's step before ends at 14, but the period behind the other foot's step cuts the
    // range off at 60. In the same way footstep 0 reaches only to 24 and not to 70.
    GetFootstepRangeTimes(rig, 3, 3, &start, &end);
    EXPECT_EQ(start, 60 * kFrame);
    GetFootstepRangeTimes(rig, 0, 0, &start, &end);
    EXPECT_EQ(end, 24 * kFrame);
}

}  // namespace
}  // namespace kavel
