/*
 * Checks the tools that correct knees over time: finding and removing wobble, and bending legs
 * that are too straight while the foot is held. For wobble, SetKneeAngles lays a row of angles on
 * single frames, the search returns key times, and the removal takes those times. For extension,
 * HoldFoot pins the foot at heel or toes and KeyPosture stores the pose; after the fix the posture
 * is evaluated again to see that the pinned point has stayed.
 */
#include "kavel/engine/posture/limbs/knee_tools.h"

#include <gtest/gtest.h>

#include <utility>

#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "tests/fixtures/figure.h"

namespace kavel {
namespace {

constexpr int kFrame = 160;

// One key a frame.
void SetKneeAngles(LimbRecord& leg, const std::vector<float>& angles) {
    leg.keys = LimbKeyList();
    leg.keys.track = NewKeyTrack(3, true, 0, 0, 0);
    for (int i = 0; i < int(angles.size()); ++i) {
        LimbKeyRecord key;
        key.joint[ElbowOrKnee] = angles[i];
        // In the air, because a wobble whose key is a lift-off is left alone, as a later check
        // shows.
        key.footstepPhase = InAir;
        leg.keys.InsertKey(key, i, i * kFrame);
    }
}

std::vector<int> FramesOf(const std::vector<int>& times) {
    std::vector<int> frames;
    for (int time : times) frames.push_back(time / kFrame);
    return frames;
}

TEST(KneeWobble, IsFoundBetweenTwoBendsThatLieCloseTogether) {
    const auto figure = StandingFigure();
    LimbRecord& leg = figure->legs[0];
    const std::vector<float> twoBends = {3, 3, 3, 3, 3, 3, 2, 2.5f, 2.6f, 2.4f, 2, 2.5f, 3, 3, 3};
    struct Case {
        float threshold;
        int gapInFrames;
        std::vector<int> frames;
    };
    // The bends at frames 6 and 10 are 4 frames apart, so a gap of 4 is not enough and 5 is.
    // Threshold 0.5 equals the step from 2 to 2.5 next to the bends and finds nothing, while 0.49
    // does. The time returned is that of the key just before the second bend.
    for (const Case& c : {Case{0.1f, 5, {9}}, {0.1f, 4, {}}, {0.5f, 5, {}}, {0.49f, 5, {9}}}) {
        SetKneeAngles(leg, twoBends);
        KneeWobbleSearch search = {c.threshold, c.gapInFrames * kFrame, 0, int(twoBends.size()) - 1};
        EXPECT_EQ(FramesOf(CollectKneeWobbleTimes(leg, search)), c.frames)
            << c.threshold << ", " << c.gapInFrames;
    }
    SetKneeAngles(leg, {2});
    EXPECT_TRUE(CollectKneeWobbleTimes(leg, {0, 1000, 0, 0}).empty());
}

TEST(KneeWobble, RemovalTakesOneKeyOfEachAndNoneOfACleanStride) {
    const auto figure = StandingFigure();
    LimbRecord& leg = figure->legs[0];
    // Two wobbles, and between them a knee that bends slowly.
    SetKneeAngles(leg, {3, 3, 3, 3, 2, 2.2f, 2, 3, 3, 2.5f, 2, 2.5f, 3, 3, 2, 2.2f, 2, 3, 3});
    // The slow bend at frame 10 is 4 frames from the wobble on either side, which the gap of 4
    // does not join. The wobbles, at 4 to 6 and 14 to 16, each give their middle key.
    const std::vector<int> times = CollectKneeWobbleTimes(leg, {0, 4 * kFrame, 0, 18});
    EXPECT_EQ(FramesOf(times), (std::vector<int>{5, 15}));
    RemoveKneeWobble(*figure, leg, times);
    EXPECT_EQ(leg.keys.records.size(), 17u);
    for (int t : times) EXPECT_FALSE(leg.keys.track->HasKeyAtTime(t));

    SetKneeAngles(leg, {3, 2, 2.2f, 2, 3, 3});
    EXPECT_EQ(CollectKneeWobbleTimes(leg, {0, 4 * kFrame, 0, 5}).size(), 1u);
    leg.keys.records.Edit(2).footstepPhase = LiftOff;
    EXPECT_TRUE(CollectKneeWobbleTimes(leg, {0, 4 * kFrame, 0, 5}).empty()) << "the foot would slide";
}

// On its toes or its heel. Where that is.
Point HoldFoot(SkeletonRecord& figure, bool onToes) {
    constexpr int kHeel = 2;
    figure.freeForm = figure.footsteps.allFreeForm = 1;
    LimbKeyRecord& pose = figure.legs[0].current;
    pose.ikSpace = 2;
    pose.ikBlend = 1;
    pose.solePivot = kHeel;
    pose.digitPivot = onToes;
    pose.pivotDigit = 2;
    pose.pivotLink = 3;
    Point pivot;
    Vec toAnkle;
    LimbRecord& leg = figure.legs[0];
    // Heel or toes, digit and link have to be chosen before this call, which gets no other word of
    // the pivot than the leg itself.
    GetLimbPivotWorldPosition(figure, leg, pivot, toAnkle);
    pose.firstPivot = LimbPointToLocal(leg, figure.rootMatrix, pivot);
    pose.secondPivot = pose.firstPivot;
    // The turn relative to the body goes to world space first and from there into the space that
    // the limb is held in.
    pose.pose.orientation = MatrixMultiplyQuat(figure.comMatrix, pose.pose.rotation);
    pose.pose.orientation = LimbRotationToLocal(leg, figure.rootMatrix, pose.pose.orientation);
    return pivot;
}

TEST(KneeExtension, HeldLegsAreBentToTheLimitAboutTheirToes) {
    for (const auto& [onObject, hasHorseLink] : {std::pair(false, false), {true, false}, {false, true}}) {
        SCOPED_TRACE(testing::Message() << onObject << hasHorseLink);
        const auto figure = StandingFigure();
        LimbRecord& leg = figure->legs[0];
        LimbKeyRecord& pose = leg.current;
        if (hasHorseLink) {
            leg.hasExtraLink = 1;
            leg.linkLength[0] = leg.linkLength[1] = 80;
            leg.linkLength[2] = 40;
            pose.joint[ElbowOrKnee] = 2.95f;
            LimbForwardKinematics(leg);
            // HoldFoot works from the placed leg, so the new lengths and the new knee have to go
            // through the kinematics first.
            RunForwardKinematics(*figure, true);
        }
        leg.limbMatrix.exists = onObject;
        if (onObject) SetTurn(leg.limbMatrix, EulerToMatrix(0.4f, 2, 0.7f));
        const Point toes = HoldFoot(*figure, true);
        Vec toAnkle;
        for (int i = 0; i < 3; ++i) KeyPosture(*figure, i * 10 * kFrame);
        // The knee has to start beyond the limit of 2.7, or there would be nothing to correct.
        ASSERT_GT(pose.joint[ElbowOrKnee], 2.9f);
        // This key is as straight as the others, but a blend of 0.98 is not enough for it to count
        // as held.
        leg.keys.records.Edit(0).ikBlend = 0.98f;

        EXPECT_EQ(FramesOf(CollectKneeExtensionTimes(leg, 0, 3, 2.7f)), (std::vector{10, 20}));
        EXPECT_TRUE(CollectKneeExtensionTimes(leg, 0, 3, 3.1f).empty());
        // The end of the range is not included, so key 2 keeps its straight knee.
        FixKneeExtension(*figure, leg, 0, 2, 2.7f);
        EXPECT_GT(leg.keys.records[0].joint[ElbowOrKnee], 2.9f) << "hardly held";
        EXPECT_GT(leg.keys.records[2].joint[ElbowOrKnee], 2.9f) << "not asked for";
        EXPECT_NEAR(leg.keys.records[1].joint[ElbowOrKnee], 2.7f, hasHorseLink ? 0.01 : 1e-3);

        EvaluatePosture(*figure, 10 * kFrame);
        RunForwardKinematics(*figure, true);
        Point after;
        GetLimbPivotWorldPosition(*figure, leg, after, toAnkle);
        EXPECT_LT(Distance(after, toes), 0.05);
        EXPECT_NEAR(leg.current.joint[ElbowOrKnee], 2.7f, 0.01);
    }
}

TEST(KneeExtension, AFootThatRollsFromHeelToToesStaysInPlace) {
    const auto figure = StandingFigure();
    LimbRecord& leg = figure->legs[0];
    HoldFoot(*figure, false);
    KeyPosture(*figure, 0);
    const Point toes = HoldFoot(*figure, true);
    leg.current.ikJoinedPivot = 1;
    KeyPosture(*figure, 10 * kFrame);
    ASSERT_GT(leg.keys.records[1].joint[ElbowOrKnee], 2.7f);
    FixKneeExtension(*figure, leg, 1, 2, 2.7f);
    // Between the keys the foot rolls, hence a tolerance of 3 instead of the 0.05 asked for on a
    // key.
    for (int frame : {1, 5, 9, 10}) {
        EvaluatePosture(*figure, frame * kFrame);
        RunForwardKinematics(*figure, true);
        const Point now = GetFootPivotPosition(leg, 0, 2, 3, true);
        EXPECT_LT(Distance(now, toes), 3) << frame;
    }
}

}  // namespace
}  // namespace kavel
