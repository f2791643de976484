/*
 * Checks where the pivots of feet and hands lie and that limbs can be moved and keyed so that a
 * chosen pivot stays put. The first two cases query pivots, or move them, on single poses. The
 * last two use Crouch, which keys a figure twice with its feet brought to the same places, so that
 * evaluating a time in between has to solve the legs against a moving body. They evaluate the
 * posture and run the forward kinematics before reading a pivot, since it comes from the figure's
 * current state.
 */
#include "kavel/engine/posture/limbs/limb_pivots.h"

#include <gtest/gtest.h>

#include <random>
#include <string>

#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_evaluation.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "tests/fixtures/figure.h"

namespace kavel {
namespace {

constexpr int kFrame = 160;
// Ten frames of 160 time units each lie between the two keys of Crouch.
constexpr int kStep = 10 * kFrame;

Point PivotOf(SkeletonRecord& figure, LimbRecord& limb) {
    Point pivot;
    Vec toEnd;
    GetLimbPivotWorldPosition(figure, limb, pivot, toEnd);
    return pivot;
}

void ExpectNear(const float* found, const float* wanted, float tolerance, const std::string& where) {
    EXPECT_LT(Distance(LoadVec(found), LoadVec(wanted)), tolerance)
        << where << ": " << found[0] << ", " << found[1] << ", " << found[2];
}

TEST(LimbPivots, LieOnTheSoleThePalmAndTheDigits) {
    const auto figure = StandingFigure();
    LimbRecord& foot = figure->legs[0];
    Point pivot;
    const Point ankle = GetFootPivotPosition(foot, 0, 0, 0, false);
    // Of a foot that faces along x: back edge, front edge, and across.
    for (auto [number, x, z] : {std::tuple{1, -8.0f, -9.5f},
                                {2, -8.0f, 0.0f},
                                {3, -8.0f, 9.5f},
                                {4, 29.0f, -9.5f},
                                {5, 29.0f, 0.0f},
                                {6, 29.0f, 9.5f}}) {
        // Pivots 1 to 3 lie across the back edge and 4 to 6 across the front, 8 + 29 = 37 apart.
        // The sign of z is left out, so the numbers may run across in either direction.
        pivot = GetFootPivotPosition(foot, number, 0, 0, false);
        EXPECT_NEAR(pivot.y, 0, 0.01) << "on the ground";
        EXPECT_NEAR(pivot.x - ankle.x, x, 0.01) << number;
        EXPECT_NEAR(std::abs(pivot.z - ankle.z), std::abs(z), 0.01) << number;
    }

    // A toe of three links of 5 from the front edge of the sole on. What the foot does not have is the last
    // it has.
    for (auto [digit, link, length] :
         {std::tuple{1, 0, 0.0f}, {1, 2, 10.0f}, {1, 3, 15.0f}, {1, 90, 15.0f}}) {
        // Each link adds 5, so link 3 is the tip at 29 + 15 = 44, and link 90 gives the tip as
        // well.
        pivot = GetFootPivotPosition(foot, 0, digit, link, true);
        EXPECT_NEAR(pivot.x - ankle.x, 29 + length, 0.01) << link;
    }
    Point last = GetFootPivotPosition(foot, 0, 4, 1, true);
    Point beyond = GetFootPivotPosition(foot, 0, 1000, 1, true);
    ExpectNear(beyond.Floats(), last.Floats(), 1e-4f, "a toe too many");
    foot.hand.digitCount = 0;
    pivot = GetFootPivotPosition(foot, 5, 2, 1, true);
    EXPECT_NEAR(pivot.x - ankle.x, 29, 0.01) << "without toes the sole's";

    // Asking does not disturb the nodes.
    const auto other = StandingFigure();
    // A copy, not a reference, so that a change made to the node by the query would show.
    const Matrix node = other->legs[1].hand.digits[2].links[1].node;
    pivot = GetFootPivotPosition(other->legs[1], 0, 2, 2, true);
    EXPECT_TRUE(MatrixNearlyEqual(other->legs[1].hand.digits[2].links[1].node, node));
}

TEST(LimbPivots, AreBroughtToAPlaceInTheSpaceOfTheIKObject) {
    // The fixed seed gives the same sequence of random numbers in each run.
    std::mt19937 random(5);
    for (bool withObject : {false, true})
        for (int pivot = 0; pivot < 9; ++pivot) {
            const auto figure = StandingFigure();
            PoseAtRandom(*figure, random);
            SetTurn(figure->rootMatrix, EulerToMatrix(0.3f, 0.1f, -0.2f));
            figure->rootMatrix.origin.x = 40;
            for (LimbRecord* limb :
                 {&figure->legs[0], &figure->legs[1], &figure->arms[0], &figure->arms[1]}) {
                limb->limbMatrix.exists = withObject;
                if (withObject) {
                    SetTurn(limb->limbMatrix, EulerToMatrix(-1, 0.5f, 0.4f));
                    limb->limbMatrix.origin.y = 70;
                }
                LimbKeyRecord& pose = limb->current;
                pose.pose.orientation = RandomTurn(random, 1);
                const Matrix& carrier = IsLegLimb(*limb) ? figure->comMatrix : limb->lastLinkWorld;
                // The new orientation is in the object's space, so the rotation relative to what
                // carries the limb has to be derived from it before a pivot is read. A leg is
                // carried by comMatrix, an arm by its last link.
                UpdateLimbTargetRotation(*limb, carrier, figure->rootMatrix, false);
                // 0 to 6 are tried as sole pivots, while 7 and 8 become links 1 and 2 of digit 3.
                // For the lower numbers pivotLink is 0 or negative, with digitPivot off.
                pose.digitPivot = pivot > 6;
                pose.solePivot = pivot;
                pose.pivotDigit = 3;
                pose.pivotLink = pivot - 6;

                Point target = PivotOf(*figure, *limb);
                Point towardsRoot = limb->baseWorld.origin - target;
                // Going a tenth of the way towards the root leaves a stretched limb room to get
                // there, also with the 5 added along x.
                towardsRoot *= 0.1f;
                target += towardsRoot;
                target.x += 5;
                const Point place = LimbPointToLocal(*limb, figure->rootMatrix, target);
                PlaceLimbPivotAt(*figure, *limb, place);
                ExpectNear(PivotOf(*figure, *limb).Floats(), target.Floats(), 0.02f,
                           "pivot " + std::to_string(pivot));
            }
        }
}

// Feet on the ground at two keys, between which the body moves and turns.
struct Crouch {
    // figure and places are declared further down but are initialized before this body runs, so
    // the legs can be changed here.
    explicit Crouch(bool horseLinks) {
        figure->freeForm = figure->footsteps.allFreeForm = 1;
        for (LimbRecord& leg : figure->legs) {
            if (horseLinks) {
                leg.hasExtraLink = 1;
                leg.boxLinkCount = 4;
                leg.linkLength[0] = leg.linkLength[1] = 80;
                leg.linkLength[2] = 40;
                leg.current.joint[ElbowOrKnee] = 2.6f;
                leg.current.joint[HorseAnkle] = 0.4f;
                LimbForwardKinematics(leg);
            }
            leg.current.ikSpace = 2;
            leg.current.ikBlend = 1;
            leg.current.solePivot = 5;
        }
        // Brings the figure in line with the changed legs, because Key(0) reads the places of the
        // feet from it.
        RunForwardKinematics(*figure, true);
        Key(0);
        figure->comMatrix.origin.x += 25;
        figure->comMatrix.origin.y -= 40;
        // The assignment inside the call gives the stored rotation and the matrix the same
        // quaternion, so the two agree. It turns about y by 2 * asin(0.15), about 0.3.
        SetTurn(figure->comMatrix, QuatToMatrix(figure->turnCurrent.rotation = {0, 0.15f, 0, 0.9886859f}));
        Key(kStep);
    }

    // The key at 0 notes where the feet stand and a later one brings them back there, so 0 has to
    // be keyed first.
    void Key(int time) {
        for (int i = 0; i < 2; ++i) {
            LimbRecord& leg = figure->legs[i];
            LimbKeyRecord& pose = leg.current;
            if (time == 0) {
                pose.pose.orientation = MatrixMultiplyQuat(figure->comMatrix, pose.pose.rotation);
                pose.firstPivot = pose.secondPivot = places[i] = PivotOf(*figure, leg);
            } else {
                // The body has moved since the first key. The base of the leg is brought up to
                // date, then the foot's rotation is derived from its kept orientation, and the
                // pivot is placed last because it depends on both.
                UpdateLegWorldBase(*figure, leg);
                UpdateLimbTargetRotation(leg, figure->comMatrix, figure->rootMatrix, false);
                PlaceLimbPivotAt(*figure, leg, places[i]);
                pose.ikJoinedPivot = 1;
            }
        }
        KeyPosture(*figure, time);
    }

    std::unique_ptr<SkeletonRecord> figure = StandingFigure();
    Point places[2];
};

TEST(LimbPivots, FeetStayInPlaceWhileTheBodyMoves) {
    for (bool horseLinks : {false, true}) {
        Crouch crouch(horseLinks);
        SkeletonRecord& figure = *crouch.figure;
        // Half frames also test times between whole frames, and the last time lies one frame past
        // the second key.
        for (int time = 0; time <= kStep + kFrame; time += kFrame / 2) {
            EvaluatePosture(figure, time);
            RunForwardKinematics(figure, true);
            for (int i = 0; i < 2; ++i) {
                const std::string where = (horseLinks ? "horse leg " : "leg ") + std::to_string(i) + " at " +
                                          std::to_string(time / kFrame);
                ExpectNear(PivotOf(figure, figure.legs[i]).Floats(), crouch.places[i].Floats(), 0.05f, where);
                // A y of -1 in a unit x axis means that this axis points straight down.
                EXPECT_NEAR(figure.legs[i].hand.worldMatrix.x.y, -1, 1e-3) << "stands level: " << where;
            }
        }
    }
}

TEST(LimbPivots, AKeyThatJoinsItsFormerPivotLeavesTheFootInPlace) {
    Crouch crouch(false);
    SkeletonRecord& figure = *crouch.figure;
    LimbRecord& leg = figure.legs[0];
    // From here the two keys hold the foot by different points: the first by pivot 5, the second
    // by pivot 2.
    leg.keys.records.Edit(1).solePivot = leg.current.solePivot = 2;  // from the toes to the heel
    EvaluatePosture(figure, 0);
    const Point ankle = {leg.hand.worldMatrix.origin.x, leg.hand.worldMatrix.origin.y,
                         leg.hand.worldMatrix.origin.z, 1};
    EvaluatePosture(figure, kStep);
    leg.keys.records.Edit(1).ikJoinedPivot = 1;
    // The joined key must take its pivot from where the foot stood at the first key, so the ankle
    // stays and the new pivot is found under the heel, 29 + 8 = 37 from the old one.
    ComputeLimbPivotAtTime(figure, leg, kStep);
    RunForwardKinematics(figure, true);
    ExpectNear(leg.hand.worldMatrix.origin.Floats(), ankle.Floats(), 0.05f, "ankle");
    ExpectNear(leg.current.firstPivot.Floats(), PivotOf(figure, leg).Floats(), 0.05f, "heel");
    EXPECT_NEAR(Distance(leg.current.firstPivot, crouch.places[0]), 37, 0.05) << "a sole's length away";
}

}  // namespace
}  // namespace kavel
