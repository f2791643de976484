// What holds for every gait, on any path.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/rig/structure_params.h"
#include "platform/host/core/scene_time.h"
#include "tests/fixtures/footsteps.h"
#include "tests/fixtures/gaits.h"
#include "tests/kavel/engine/gait/footstep_motion.h"

namespace kavel {
namespace {

// Builds the whole motion in the constructor; the tests then step through it frame by frame.
// Evaluate must run before a pose, a matrix or the clearance is read, because these describe the
// frame evaluated last, whereas Phase looks only at the footsteps and may be asked about any
// frame.
class FootstepMotion : public ::testing::TestWithParam<Motion> {
  protected:
    FootstepMotion() {
        const std::vector<Gait>& gaits = GetParam().gaits;
        // A single gait gets eight footsteps, a mixture four for each gait. All of them must be
        // laid and led along the path before the animation is generated from them.
        SetFootsteps(rig_, gaits[0], gaits.size() > 1 ? 4 : 8);
        for (size_t i = 1; i < gaits.size(); ++i) AddFootsteps(rig_, gaits[i], 4);
        Lead(rig_.footsteps, GetParam().path);
        GenerateFootstepAnimation(rig_);
        // The motion's end is in ticks, so it is divided to get a number of frames.
        frames_ = rig_.motionEndFrame / frame_;
    }

    void Evaluate(int frame) {
        EvaluatePosture(rig_, frame * frame_);
        RunForwardKinematics(rig_, true);
    }
    int Phase(int side, int frame) const { return rig_.footsteps.GetPhaseAt(side, frame * frame_); }

    // How far the foot is above a height with its lowest point: of the heel, the ball and the toes' tips.
    float Clearance(int side, float height) {
        LimbRecord& leg = rig_.legs[side];
        float lowest = 1e9f;
        // Numbers below 7 are passed on as they are; from 7 on they mean a digit, passed as pivot
        // 6 with the digit's index. With five toes the loop ends at 11, which is digit 4.
        for (int pivot = 1; pivot < 7 + leg.hand.digitCount; ++pivot) {
            const Point point = GetFootPivotPosition(leg, std::min(pivot, 6), pivot - 7,
                                                     leg.hand.digits[0].linkCount, pivot >= 7);
            lowest = std::min(lowest, point.y);
        }
        return lowest - height;
    }

    const int frame_ = GetTicksPerFrame();
    static constexpr Vec kOrigin = {0, 0, 0};
    SkeletonRecord rig_{kOrigin, 0, Structure(GetParam()), false, false};
    int frames_ = 0;
};

TEST_P(FootstepMotion, PlantedFeetRestOnTheirFootsteps) {
    // A thousandth of the leg, about 0.2 units for legs of 200, so that the limits scale with the
    // figure.
    const float tolerance = rig_.legs[0].totalLength / 1000;
    Point pivotBefore[2];
    int contactBefore[2] = {-1, -1};
    for (int f = 0; f <= frames_; ++f) {
        Evaluate(f);
        for (int side = 0; side < 2; ++side) {
            SCOPED_TRACE(::testing::Message() << "side " << side << " at frame " << f);
            if (Phase(side, f) == InAir) {
                // Forgets the contact, so the first frame after a landing is not compared with the
                // place where the foot stood before.
                contactBefore[side] = -1;
                continue;
            }
            LimbRecord& leg = rig_.legs[side];
            const Point& footstep =
                rig_.footsteps.positions[rig_.footsteps.GetFootstepIndexAt(side, f * frame_)];
            Point pivot;
            Vec toEnd;
            GetLimbPivotWorldPosition(rig_, leg, pivot, toEnd);
            EXPECT_NEAR(pivot.y, footstep.y, tolerance);
            // The pivot moves within the sole as the foot rolls, so it may be off the footstep's
            // position by up to the foot's front length and width together.
            EXPECT_LT(std::hypot(pivot.x - footstep.x, pivot.z - footstep.z),
                      leg.hand.size[FrontLength] + leg.hand.size[FrontWidth]);
            EXPECT_NEAR(Clearance(side, footstep.y), 0, 10 * tolerance);

            // The point that carries the weight does not slide.
            const LimbKeyRecord& pose = leg.current;
            // Ten is added for digits so that digit 2 becomes 12 and is not taken for sole pivot
            // 2.
            const int contact = pose.digitPivot ? 10 + pose.pivotDigit : pose.solePivot;
            // Only an unchanged contact is compared. When the weight passes to another point, the
            // pivot's position jumps without any sliding.
            if (contact == contactBefore[side]) {
                EXPECT_LT(Distance(pivot, pivotBefore[side]), tolerance);
            }
            contactBefore[side] = contact;
            pivotBefore[side] = pivot;
        }
    }
}

TEST_P(FootstepMotion, FeetInTheAirStayAboveTheGround) {
    for (int f = 0; f <= frames_; ++f) {
        Evaluate(f);
        for (int side = 0; side < 2; ++side) {
            if (Phase(side, f) < InAir) continue;
            int end = 0, start = 0, previous = 0, next = 0;
            rig_.footsteps.GetSurroundingSteps(side, f * frame_, &end, &start, &previous, &next);
            // Behind this foot's last footstep there is no next one of its own, so the ground is
            // taken from the footstep of the other foot at that time.
            if (f * frame_ > rig_.footsteps.sideLists[side].back().End())  // it comes beside the other foot
                next = rig_.footsteps.GetFootstepIndexAt(1 - side, f * frame_);
            const auto& positions = rig_.footsteps.positions;
            // The lower of the two counts, as the foot may be near either. Going upstairs from
            // footstep 2 at 20 to footstep 4 at 60, the ground is 20.
            const float ground = std::min(positions[previous].y, positions[next].y);
            EXPECT_GT(Clearance(side, ground), -rig_.legs[0].totalLength / 200)
                << "side " << side << " at frame " << f;
        }
    }
}

// The second difference of three successive heights is the acceleration per frame squared, which
// must be minus gravity in flight. With a gravity of 2, heights of 10, 9 and 6 give 6 - 18 + 10 =
// -2.
TEST_P(FootstepMotion, TheBodyFallsFreelyWhileBothFeetAreOffTheGround) {
    std::vector<float> height;
    int checked = 0;
    for (int f = 0; f <= frames_; ++f) {
        Evaluate(f);
        height.push_back(rig_.comMatrix.origin.y);
        const auto inFlight = [&](int frame) { return Phase(0, frame) == InAir && Phase(1, frame) == InAir; };
        // The middle one of the three frames has to be in flight; those beside it may be the
        // lift-off and the touch-down.
        if (f < 2 || f == frames_ || !inFlight(f - 1)) continue;
        EXPECT_NEAR(height[f] - 2 * height[f - 1] + height[f - 2], -rig_.gravity, 0.01) << "at frame " << f;
        ++checked;
    }
    // Makes sure that the loop compared something wherever flights are expected, and that a pure
    // walk has none.
    EXPECT_EQ(checked > 0, GetParam().gaits != std::vector{Walking});
}

TEST_P(FootstepMotion, NoJointJumpsFromOneFrameToTheNext) {
    constexpr float kFastest = 0.6f;  // radians per frame, about what a runner's knee does
    std::vector<LimbKeyRecord> before;
    Rotation turnBefore, spineBefore;
    for (int f = 0; f <= frames_; ++f) {
        Evaluate(f);
        std::vector<LimbKeyRecord> now;
        // The poses are copied, since the next Evaluate replaces the current ones.
        for (const LimbRecord* limb : {&rig_.legs[0], &rig_.legs[1], &rig_.arms[0], &rig_.arms[1]})
            now.push_back(limb->current);
        // Frame 0 has nothing before it: the rotations kept for comparison are first set at the
        // end of this pass.
        if (f > 0) {
            for (size_t i = 0; i < now.size(); ++i) {
                SCOPED_TRACE(::testing::Message() << "limb " << i << " at frame " << f);
                EXPECT_NEAR(now[i].joint[ElbowOrKnee], before[i].joint[ElbowOrKnee], kFastest);
                EXPECT_LT(TurnBetween(now[i].upperRotation, before[i].upperRotation), kFastest);
                EXPECT_LT(TurnBetween(now[i].pose.rotation, before[i].pose.rotation), kFastest);
            }
            EXPECT_LT(TurnBetween(rig_.turnCurrent.rotation, turnBefore), kFastest) << "at frame " << f;
            EXPECT_LT(TurnBetween(rig_.spine.current.rotations[0], spineBefore), kFastest)
                << "at frame " << f;
        }
        before = now;
        turnBefore = rig_.turnCurrent.rotation;
        spineBefore = rig_.spine.current.rotations[0];
    }
}

// Where no number is given, the legs have three links. The last two entries chain four gaits, so
// they also cover the passages from one gait to another.
INSTANTIATE_TEST_SUITE_P(
    Gaits, FootstepMotion,
    ::testing::Values(Motion{{Walking}, Path::Straight}, Motion{{Running}, Path::Straight},
                      Motion{{Jumping}, Path::Straight}, Motion{{Walking}, Path::Turned},
                      Motion{{Walking}, Path::UpStairs}, Motion{{Walking}, Path::DownStairs},
                      Motion{{Running}, Path::UpStairs}, Motion{{Jumping}, Path::DownStairs},
                      Motion{{Walking}, Path::Curve}, Motion{{Running}, Path::Curve},
                      Motion{{Walking}, Path::Backwards}, Motion{{Walking}, Path::Straight, 4},
                      Motion{{Running}, Path::Straight, 4},
                      Motion{{Walking, Running, Jumping, Walking}, Path::Straight},
                      Motion{{Walking, Running, Jumping, Walking}, Path::Backwards}));

}  // namespace
}  // namespace kavel
