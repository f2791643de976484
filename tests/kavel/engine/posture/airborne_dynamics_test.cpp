/*
 * Checks the height of a body's centre of mass in flight and on the ground between flights.
 * SetKeys writes vertical keys with a phase for each foot and looks for the flights among them;
 * HeightAt then puts the keyed height into the record and lets the dynamics replace or keep it.
 * The weight that comes back tells which happened: 1 for the dynamics, 0 for the keys. Times are
 * in ticks, while the tests are written in frames.
 */
#include "kavel/engine/posture/airborne_dynamics.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <vector>

#include "kavel/engine/rig/airborne_period.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

constexpr float kGravity = 2.6f;  // units per frame, each frame

struct HeightKey {
    int frame;
    float height;
    FootstepPhase right;
    FootstepPhase left;
};

class AirborneDynamics : public ::testing::Test {
  protected:
    AirborneDynamics() {
        record_.gravity = kGravity;
        record_.freeForm = 0;
        // Keys can only be inserted once the record has a track.
        record_.verticalKeys.track = NewKeyTrack(1, false, 0, 0, 0);
    }

    void SetKeys(std::initializer_list<HeightKey> keys) {
        record_.verticalKeys.Clear();
        for (const HeightKey& k : keys) {
            VerticalKeyRecord key;
            key.height = key.comHeight = k.height;
            key.phase[0] = k.right;
            key.phase[1] = k.left;
            record_.verticalKeys.InsertKeyAtTime(key, k.frame * frame_);
        }
        // Holds a time in ticks despite its name. A test that wants another end of motion has to
        // set it after SetKeys, and gravity before, since the flights are found here.
        record_.motionEndFrame = record_.verticalKeys.track->GetLastKeyTime();
        flights_ = FindAirbornePeriods(record_);
    }

    // Between the keys straight lines stand for the keyed height.
    float HeightAt(int time, float* weight) {
        const KeyTrack& track = *record_.verticalKeys.track;
        const int i = track.FindKeyAtOrBeforeTime(time);
        // At the last key both indices are the same and the span becomes 1 instead of 0, so later
        // times keep the last height. The lower bound of 0 for f does the same ahead of key i.
        const int next = std::min(i + 1, track.GetNumKeys() - 1);
        const float span = float(std::max(track.keys[next].time - track.keys[i].time, 1));
        const float f = std::max((time - track.keys[i].time) / span, 0.0f);
        const auto& keys = record_.verticalKeys.records;
        record_.verticalCurrent.height = keys[i].height + f * (keys[next].height - keys[i].height);
        return EvaluateVerticalWithDynamics(record_, time, weight);
    }
    // For times where the dynamics must be in full control.
    float HeightAt(int time) {
        float weight = 0;
        const float height = HeightAt(time, &weight);
        EXPECT_EQ(weight, 1) << "at " << time;
        return height;
    }

    const int frame_ = GetTicksPerFrame();
    SkeletonRecord record_;
    std::vector<AirbornePeriod> flights_;
};

TEST_F(AirborneDynamics, FlightIsAParabolaThroughBothKeysUnderTheRigsGravity) {
    SetKeys({{0, 200, OnGround, OnGround},
             {10, 210, LiftOff, LiftOff},
             {22, 195, TouchDown, TouchDown},
             {40, 200, OnGround, OnGround}});
    ASSERT_EQ(flights_.size(), 1u);
    EXPECT_NEAR(HeightAt(10 * frame_), 210, 1e-3);
    EXPECT_NEAR(HeightAt(22 * frame_), 195, 1e-3);
    for (int f = 11; f < 22; ++f) {
        // The second difference of a parabola over one frame is its acceleration. From 210 to 195
        // in 12 frames the body leaves at 14.35 units a frame, and these differences stay at -2.6.
        const float fall = HeightAt((f - 1) * frame_) - 2 * HeightAt(f * frame_) + HeightAt((f + 1) * frame_);
        EXPECT_NEAR(fall, -kGravity, 1e-2) << "at frame " << f;
    }
    // Changes the landing height without looking for the flights again; the result must follow the
    // key as it is now.
    record_.verticalKeys.records.Edit(2).height = 180;
    EXPECT_NEAR(HeightAt(22 * frame_), 180, 1e-3) << "after an edit that tells nobody";
}

TEST_F(AirborneDynamics, HeightRunsOnWithoutJumpsThroughSeveralFlights) {
    // The second ground contact has a single key, the others have two.
    SetKeys({{0, 200, OnGround, OnGround},
             {12, 205, LiftOff, LiftOff},
             {20, 200, TouchDown, InAir},
             {28, 204, LiftOff, InAir},
             {36, 198, TouchDown, TouchDown},
             {44, 190, OnGround, OnGround},
             {52, 205, LiftOff, LiftOff},
             {60, 205, TouchDown, TouchDown},
             {80, 200, OnGround, OnGround}});
    ASSERT_EQ(flights_.size(), 3u);
    float before = HeightAt(1 * frame_);
    // Starts and ends a frame inside the motion. A flight of 8 frames between equal heights leaves
    // and lands at 4 * 2.6 = 10.4 units a frame, or 0.65 in a sixteenth, so a step of 1 or more
    // would be a jump.
    for (int time = 1 * frame_; time < 79 * frame_; time += frame_ / 16) {
        const float height = HeightAt(time);
        EXPECT_LT(std::abs(height - before), 1) << "at tick " << time;
        before = height;
    }
}

// Who goes on standing there would be on his knees for half of that time.
TEST_F(AirborneDynamics, ALongStandBesideAFlightTakesTheBodyNoFurtherDownThanAShortOne) {
    // Returns the lowest height in each of three stands of equal length, with flights of 12 frames
    // between them. A stand of 20 puts the keys at 0, 20, 32, 52, 64 and 84.
    const auto bendFor = [this](int stand) {
        const int landing = stand + 12, end = landing + stand;
        SetKeys({{0, 200, OnGround, OnGround},
                 {stand, 200, LiftOff, LiftOff},
                 {landing, 200, TouchDown, TouchDown},
                 {end, 200, LiftOff, LiftOff},
                 {end + 12, 200, TouchDown, TouchDown},
                 {end + 12 + stand, 200, OnGround, OnGround}});
        std::vector<float> lowest;
        for (const int start : {0, landing, end + 12}) {
            // Begins at the keyed height, so a body that only rises counts as not bending.
            lowest.push_back(200);
            for (int f = start + 1; f < start + stand; ++f)
                lowest.back() = std::min(lowest.back(), HeightAt(f * frame_));
        }
        return lowest;
    };
    const std::vector<float> brief = bendFor(20), lasting = bendFor(90);
    for (int i = 0; i < 3; ++i) {
        // The short stands must bend clearly, or the comparison would prove nothing; the long ones
        // may go at most 5 units lower.
        EXPECT_LT(brief[i], 180);
        EXPECT_GT(lasting[i], brief[i] - 5) << "before, between and behind flights: " << i;
    }
}

// At high frame rates the feet may touch the ground for a thirtieth of a second or less.
TEST_F(AirborneDynamics, ABriefContactTakesTheBodyNoFurtherDownThanItsSpeed) {
    SetKeys({{0, 200, OnGround, OnGround},
             {10, 200, LiftOff, LiftOff},
             {20, 200, TouchDown, TouchDown},
             {21, 200, LiftOff, LiftOff},
             {31, 200, TouchDown, TouchDown},
             {41, 200, OnGround, OnGround}});
    // The speed is kept per tick. A flight of 10 frames between equal heights lands at 5 * 2.6 =
    // 13 units a frame, and the contact lasts one frame.
    const float speed = flights_[0].landingSpeed * float(frame_);
    EXPECT_GT(speed, 10);
    for (int time = 20 * frame_; time <= 21 * frame_; time += frame_ / 16)
        EXPECT_NEAR(HeightAt(time), 200, speed) << "at tick " << time;
}

// Who jumps, falls, gets up and jumps on touches the ground only briefly beside the fall.
TEST_F(AirborneDynamics, ABodyBesideAFreeFormPeriodNeitherStopsNorTakesOffAtOnce) {
    struct Step {
        int start, duration;
    };
    // Start and duration in frames, matching the keys below: each step begins at a touch-down and
    // ends at a lift-off.
    constexpr Step STEPS[] = {{0, 10}, {20, 6}, {60, 6}, {76, 14}};
    FootprintTrack& track = record_.footsteps;
    for (const Step& step : STEPS)
        track.InsertStep(track.count, 0, step.start * frame_, step.duration * frame_, Point(), 0);
    track.freeFormSteps.Set(1);
    SetKeys({{0, 200, TouchDown, InAir},
             {10, 200, LiftOff, InAir},
             {20, 200, TouchDown, InAir},
             {26, 200, LiftOff, InAir},
             {60, 200, TouchDown, InAir},
             {66, 200, LiftOff, InAir},
             {76, 200, TouchDown, InAir},
             {90, 200, LiftOff, InAir}});
    // The flights from 10 to 20 and from 66 to 76 have equal lengths and heights, so this landing
    // speed is also the second one's take-off speed.
    const float speed = flights_[0].landingSpeed * float(frame_);
    EXPECT_GT(speed, 10);
    // In the first frame after landing the body must keep sinking at over half that speed, and in
    // the last frame before take-off already rise as fast.
    EXPECT_GT(HeightAt(20 * frame_) - HeightAt(21 * frame_), speed / 2);
    EXPECT_GT(HeightAt(66 * frame_) - HeightAt(65 * frame_), speed / 2);
}

TEST_F(AirborneDynamics, KeyedHeightHoldsAwayFromFlights) {
    // Starts at 1 so that the 0 expected below must have been written.
    float weight = 1;
    // One foot stays on the ground while the other lifts off, so there is no flight, and frame 5
    // shows the plain average of 200 and 210.
    SetKeys({{0, 200, OnGround, InAir}, {10, 210, OnGround, LiftOff}, {20, 205, OnGround, OnGround}});
    EXPECT_TRUE(flights_.empty());
    EXPECT_EQ(HeightAt(5 * frame_, &weight), 205);
    EXPECT_EQ(weight, 0);
    EXPECT_EQ(HeightAt(20 * frame_, &weight), 205);
    EXPECT_EQ(weight, 1) << "at the end of the motion";

    // A flight that does not end is none.
    SetKeys({{0, 200, OnGround, OnGround}, {10, 210, LiftOff, LiftOff}, {20, 205, InAir, InAir}});
    EXPECT_TRUE(flights_.empty());

    // Nothing comes before the first lift-off or after the last landing: no blends there.
    SetKeys({{10, 210, LiftOff, LiftOff}, {20, 205, TouchDown, TouchDown}});
    // SetKeys has just set the end to the last key at 20; moving it to 40 puts frame 30 behind the
    // landing but still inside the motion.
    record_.motionEndFrame = 40 * frame_;
    EXPECT_EQ(HeightAt(5 * frame_, &weight), 210);
    EXPECT_EQ(weight, 0);
    EXPECT_EQ(HeightAt(30 * frame_, &weight), 205);
    EXPECT_EQ(weight, 0);
}

// Without gravity a flight is a straight line.
TEST_F(AirborneDynamics, FlightWithoutGravityStaysFinite) {
    // Halfway between 200 and 220 the straight line is at 210.
    record_.gravity = 0;
    SetKeys({{0, 200, LiftOff, LiftOff}, {10, 220, TouchDown, TouchDown}, {20, 200, OnGround, OnGround}});
    EXPECT_NEAR(HeightAt(5 * frame_), 210, 1e-2);
}

TEST(BlendCubic, TangentScalesCoverTheWantedDistanceOrStopAtTheRange) {
    // The ends are met exactly, whatever the tangents and their scales.
    EXPECT_EQ(BlendCubic(0, 5, 9, 1, 2, 3, 4), 5);
    EXPECT_EQ(BlendCubic(1, 5, 9, 1, 2, 3, 4), 9);

    // The solved scale goes back into the cubic, which must then lie 6 below 200 at a tenth of the
    // way. The second case mirrors it at the other end, at 0.9.
    const float start = SolveStartTangentScale(0.1f, 200, 190, 6, 0, 0, 0, 20);
    EXPECT_NEAR(200 - BlendCubic(0.1f, 200, 190, 6, 0, start, 0), 6, 0.2);
    const float end = SolveEndTangentScale(0.9f, 190, 200, 0, 6, 0, 0, 20);
    EXPECT_NEAR(200 - BlendCubic(0.9f, 190, 200, 0, 6, 0, end), 6, 0.2);

    // The last argument is the largest scale allowed: a distance of 1000 is out of reach, so the
    // search stops at 0.5.
    EXPECT_NEAR(SolveStartTangentScale(0.1f, 200, 190, 1000, 0, 0, 0, 0.5f), 0.5f, 1e-4);
}

}  // namespace
}  // namespace kavel
