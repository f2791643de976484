/*
 * Checks how a hand or foot gets its pose: from the body's matrix, from curling the digits, and
 * from keys over time. The first test feeds in a tilted body and looks at the world matrix and the
 * stored rotations; the others write digits or keys and read back angles and turns. TurnBetween
 * gives the difference between two rotations as a single angle.
 */
#include "kavel/engine/posture/limbs/hand_foot_pose.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/hand_foot_evaluation.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "tests/fixtures/figure.h"

namespace kavel {
namespace {

constexpr int kSecond = 4800;

float TurnBetween(const float* a, const float* b) {
    // The dot product is the cosine of half the angle. Its sign means nothing here, and rounding
    // can lift it above 1, where acos has no result.
    return float(2 * std::acos(std::min(1.0, std::abs(Dot(LoadRotation(a), LoadRotation(b))))));
}

TEST(HandFootPose, AFootKeepsItsHeadingWhileTheBodyTurns) {
    const auto figure = StandingFigure();
    LimbRecord& foot = figure->legs[0];
    foot.current.pose.angles = {0.7f, 0, 0};
    const Matrix body = EulerToMatrix(-0.4f, 0.1f, 0.2f);
    SetHandFootPoseFromMatrix(foot, body);
    const Vec down = {0, -1, 0};
    // The body is tilted, yet the foot's first axis has to point straight down; the heading of 0.7
    // shows in the second axis.
    EXPECT_LT(Distance(foot.hand.worldMatrix.x, down), 1e-5) << "level";
    EXPECT_NEAR(foot.hand.worldMatrix.y.x, std::cos(0.7), 1e-5);
    Rotation world = MatrixMultiplyQuat(body, foot.current.pose.rotation);
    EXPECT_NEAR(TurnBetween(world.Floats(), foot.current.pose.orientation.Floats()), 0, 1e-3);
}

TEST(HandFootPose, DigitsCurlAndSpread) {
    const auto figure = StandingFigure();
    LimbRecord& hand = figure->arms[0];
    for (const std::vector<float>& spread :
         {std::vector<float>{0}, {1, 0}, {1, 0.5f, -0.5f}, {1, 0.5f, 0, -0.5f}, {1, 0.5f, 0, -0.5f, -1}}) {
        hand.hand.digitCount = int(spread.size());
        ResetLimbDigits(hand);
        CurlDigits(hand, 1.5f, 0.2f);
        RunForwardKinematics(*figure, false);
        for (std::size_t d = 0; d < spread.size(); ++d) {
            const DigitRecord& finger = hand.current.pose.digits[d];
            EXPECT_NEAR(finger.links[0].angles[1], 0.2f * spread[d], 1e-6)
                << spread.size() << " digits: " << d;
            // Two joints of half a radian each between the first and the last link.
            const Point& base = hand.hand.digits[d].links[0].node.x;
            const Point& tip = hand.hand.digits[d].links[2].node.x;
            // The curl of 1.5 is 0.5 for each of three joints. The joint at the base turns both
            // links alike, so just the other two count: 2 * 0.5 = 1.
            EXPECT_NEAR(std::acos(Dot(base, tip) / Length(base) / Length(tip)), 1, 1e-3);
        }
    }
}

TEST(HandFootPose, AFootOnTheGroundDoesNotTurnBeforeItLiftsOff) {
    const auto figure = StandingFigure();
    LimbRecord& leg = figure->legs[0];
    leg.keys.track = NewKeyTrack(3, true, 0, 0, 0);
    const auto evaluateTurn = [&](std::vector<int> phases, double seconds) {
        leg.keys.Clear();
        for (int i = 0; i < 4; ++i) {
            LimbKeyRecord key;
            key.footstepPhase = phases[i];
            const EulerAngles turn = {0, i < 2 ? 0.0f : 1.0f, 0};
            // The turns are 0, 0, 1, 1 at seconds 0 to 3. A smooth curve already moves during the
            // first second on its way to key 2, and the phases 0 and 1 have to hold that back.
            key.pose.rotation = QuatRotateByEuler(key.pose.rotation, turn);
            leg.keys.InsertKey(key, i, i * kSecond);
        }
        EvaluateHandOrFootAtTime(*figure, leg.keys, int(seconds * kSecond), leg.current, false, false);
        return TurnBetween(leg.current.pose.rotation.Floats(), Rotation().Floats());
    };
    for (double t : {0.25, 0.5, 0.75}) {
        EXPECT_NEAR(evaluateTurn({0, 1, 2, 3}, t), 0, 1e-3) << t;
        EXPECT_GT(evaluateTurn({3, 3, 3, 3}, t), 0.01) << "in the air it swings out at " << t;
    }
    EXPECT_NEAR(evaluateTurn({0, 1, 2, 3}, 2), 1, 1e-3);
}

}  // namespace
}  // namespace kavel
