/*
 * Poses one limb and checks the geometry that comes out, mostly by a round trip: a pose is solved
 * from an end position, saved as a Posture, derived again from angles, joints, matrices or turns,
 * and compared with the saved one. Each case builds its own records with StandingLeg, whose links
 * of 50 and 45, with 20 more for the horse link, give the expected numbers. End positions and
 * joints in the record are measured from the hip, while GetLimbEndPosition and the ground points
 * use world coordinates, in which the hip is 90 up.
 */
#include "kavel/engine/posture/limbs/limb_kinematics.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/two_bone_ik.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/limbs/hand_foot_pose.h"
#include "kavel/engine/posture/limbs/leg_ground.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/rig/limb_record.h"

namespace kavel {
namespace {

// A leg that stands: the hip at (0, 90, 0), the knee to the front (x), the ankle at a height of 10.
LimbRecord StandingLeg(bool horseLink = false) {
    LimbRecord leg;
    leg.hand.kind = 1;
    leg.hand.size[FrontLength] = 20;
    leg.hand.size[AnkleHeight] = 8;
    leg.hasExtraLink = horseLink;
    leg.linkLength[0] = 50;
    leg.linkLength[1] = 45;
    leg.linkLength[2] = 20;
    leg.baseWorld.origin.y = 90;
    SetDefaultLegPose(leg);
    // Measured from the hip: 90 - 80 leaves the ankle at 10, and an ankle height of 8 puts the
    // sole at 2. Without the horse link, links of 50 and 45 span 80 at a knee angle of acos((2500
    // + 2025 - 6400) / 4500), about 2.0, from which the ground tests below start.
    leg.current.endPosition = {0, -80, 0, 1};
    // The pole is perpendicular to the plane in which the knee bends, and the solve needs it to
    // choose that plane.
    leg.current.pole = {0, 0, -1, 0};
    SolveLimbIK(leg);
    return leg;
}

// What a solve changes.
struct Posture {
    explicit Posture(const LimbRecord& limb) : current(limb.current) {
        // Copies 4 joints of 3 floats in one run, which relies on the joints lying in the record
        // without gaps.
        std::copy_n(&limb.joints[0][0], 12, &joints[0][0]);
    }
    LimbKeyRecord current;
    float joints[4][3];
};

void ExpectJoint(const LimbRecord& limb, int joint, const float* expected) {
    EXPECT_LT(Distance(limb.joints[joint], LoadVec(expected)), 1e-4) << "joint " << joint;
}

// A quaternion and its negative are the same turn, so the dot product of equal unit rotations may
// be 1 or -1.
void ExpectSameTurn(const float* a, const float* b) {
    EXPECT_NEAR(std::abs(Dot(LoadRotation(a), LoadRotation(b))), 1, 1e-5);
}

TEST(LimbKinematics, AngleAndEndDetermineEachOther) {
    for (bool horseLink : {false, true}) {
        LimbRecord leg = StandingLeg(horseLink);
        // Moved about and swivelled: the joints stay a link apart, and the angles alone give them back.
        for (const Point& end :
             {Point{10, -75, 5, 0}, Point{30, -60, -20, 0}, Point{-25, -70, 10, 0}, Point{0, -82, 0, 0}}) {
            // The four ends lie 70 to 82 from the hip, within the 95 of the first two links, so
            // both kinds of leg can reach them.
            leg.current.endPosition = end;
            SolveLimbIK(leg);
            EXPECT_LT(Distance(leg.current.endPosition, end), 0.005) << horseLink;
            // The place asked for is stored as it was given, hence the exact comparison, while the
            // end reached has a tolerance.
            EXPECT_EQ(leg.rememberedTarget.x, end.x);
            const Posture solved(leg);
            for (int link = 0; link < (horseLink ? 3 : 2); ++link)
                EXPECT_NEAR(Distance(leg.joints[link], leg.joints[link + 1]), leg.linkLength[link], 1e-3);
            LimbForwardKinematics(leg);
            for (int joint = 0; joint < 4; ++joint) ExpectJoint(leg, joint, solved.joints[joint]);
            EXPECT_NEAR(leg.current.joint[HorseAnkle], solved.current.joint[HorseAnkle], 1e-5);

            // A swivel by a whole circle must bring the knee back to its place.
            SolveLimbIKSwivel(leg, kTwoPi);
            ExpectJoint(leg, 1, solved.joints[1]);
        }
    }
}

TEST(LimbKinematics, HorseLinkGivesWayWhereTheFootIsWithinReach) {
    // Wherever the horse link pointed before, the foot gets to every place that the three links can reach.
    const float length = 50 + 45 + 20;
    for (float former : {-2.5f, -0.6f, 0.3f, 1.5f, 3.0f})
        for (float distance : {4.0f, 40.0f, 80.0f, 100.0f, length - 0.01f}) {
            LimbRecord leg = StandingLeg(true);
            leg.current.joint[HorseAnkle] = former;
            // Brings the joints in line with the angle just set, so that the solve starts from a
            // consistent leg.
            LimbForwardKinematics(leg);
            // 0.6 and 0.8 make a unit direction, so the end lies exactly at this distance. Even 4
            // can be reached: 50 is less than 45 + 20, so the chain can fold back onto the hip.
            const Point end = {0.6f * distance, -0.8f * distance, 0, 1};
            leg.current.endPosition = end;
            SolveLimbIK(leg);
            EXPECT_LT(Distance(leg.current.endPosition, end), 0.01) << former << ", " << distance;
        }

    // Beyond that it stretches towards the place.
    LimbRecord leg = StandingLeg(true);
    leg.current.endPosition = {0, -200, 0, 1};
    SolveLimbIK(leg);
    // The direction is kept and the length is cut from 200 to the 115 of all links.
    const Vec stretched = {0, -length, 0};
    EXPECT_LT(Distance(leg.current.endPosition, stretched), 0.1);
}

TEST(LimbKinematics, LegPosedAgainByItsTurnsIsAsBefore) {
    // Also one that is nearly stretched, where the horse link can't go where it does by itself.
    for (float former : {-0.6f, 0.1f, 0.3f, 0.5f, 1.5f})
        for (float distance : {40.0f, 80.0f, 100.0f, 113.0f, 114.5f}) {
            LimbRecord leg = StandingLeg(true);
            leg.current.joint[HorseAnkle] = former;
            LimbForwardKinematics(leg);
            leg.current.endPosition = {0.6f * distance, -0.8f * distance, 0, 1};
            SolveLimbIK(leg);
            const Posture posed(leg);
            // The end is still in the record, so the turns just read and that end must together
            // give the same joints again.
            SolveLegIK(leg, GetLegTurns(leg));
            for (int joint : {1, 2, 3})
                EXPECT_LT(Distance(leg.joints[joint], LoadVec(posed.joints[joint])), 0.05)
                    << former << ", " << distance << ", joint " << joint;
        }
}

TEST(LimbKinematics, LegThatReachesFartherOpensAllItsJointsTogether) {
    const float length = 50 + 45 + 20;
    for (float former : {-0.6f, 0.1f, 0.3f, 0.8f}) {
        // Builds a new leg for each call, so one step can't influence the next. A w of 0 asks to
        // move the end to where it already is.
        const auto reach = [&](const Point& end) {
            LimbRecord leg = StandingLeg(true);
            leg.current.joint[HorseAnkle] = former;
            LimbForwardKinematics(leg);
            MoveLegEnd(leg, end.w ? end : leg.current.endPosition);
            EXPECT_TRUE(!end.w || Distance(leg.current.endPosition, end) < 0.01);
            return leg;
        };
        const LimbRecord before = reach({0, 0, 0, 0});  // where it is
        // Moving the end to its own place must leave the horse link alone. The distance and the
        // knee angle found here start the series.
        EXPECT_NEAR(before.current.joint[HorseAnkle], former, 0.01f);
        const double nearest = Length(before.current.endPosition);
        float knee = before.current.joint[ElbowOrKnee];
        for (int step = 0; step <= 20; ++step) {
            // Steps 0 to 20 run from the starting distance to 0.995 * 115, about 114.4. Step 0
            // repeats the starting distance, where the knee should not open, hence a lower bound
            // slightly below 0.
            const float distance = float(std::lerp(nearest, 0.995 * length, step / 20.0));
            const LimbRecord leg = reach({0.6f * distance, -0.8f * distance, 0, 1});
            const float opened = leg.current.joint[ElbowOrKnee] - knee;
            EXPECT_TRUE(opened > -0.01f && opened < 0.2f) << former << ", " << distance << ": " << opened;
            // Makes knee the angle of this step, against which the next one is measured.
            knee += opened;
        }
        EXPECT_LT(knee, kPi - 0.05f) << former;
    }

    // Also one that takes its links there by itself.
    float knee = 0;
    // The distance grows by 0.23 at a time, from 103.5 to just under 114.9, and no former turns
    // are passed.
    for (float distance = 0.9f * length; distance < 0.999f * length; distance += 0.002f * length) {
        LimbRecord leg = StandingLeg(true);
        leg.current.endPosition = {0.6f * distance, -0.8f * distance, 0, 1};
        SolveLegIK(leg, {});
        const float opened = leg.current.joint[ElbowOrKnee] - knee;
        // knee is 0 until the first leg is solved, which has no earlier one to compare with.
        if (knee > 0) {
            EXPECT_GT(opened, 0) << distance;
            EXPECT_LT(opened, 0.05f) << distance;
        }
        knee += opened;
    }
    EXPECT_LT(knee, kPi - 0.05f);
}

TEST(LimbKinematics, BendAngleSetsTheReach) {
    LimbRecord leg = StandingLeg();
    SetLimbBendAngle(leg, kHalfPi);
    // At a right angle the links are the short sides of a right triangle, so the reach is about
    // 67.3. The end stays on the line straight down from the hip.
    const float end[3] = {0, -std::hypot(50.0f, 45.0f), 0};
    ExpectJoint(leg, 2, end);
    EXPECT_NEAR(leg.current.joint[ElbowOrKnee], kHalfPi, 1e-5);

    // The joints alone tell lengths, angle and plane.
    const Posture before(leg);
    // Spoils lengths, angle and pole but not the joints, so that the right values can't be left
    // over from before.
    leg.linkLength[0] = leg.linkLength[1] = 1;
    leg.current.joint[ElbowOrKnee] = 0;
    leg.current.pole = Point();
    MeasureLimbFromJoints(leg);
    EXPECT_NEAR(leg.linkLength[0], 50, 1e-4);
    EXPECT_NEAR(leg.linkLength[1], 45, 1e-4);
    EXPECT_NEAR(leg.current.joint[ElbowOrKnee], kHalfPi, 1e-5);
    EXPECT_LT(Distance(leg.current.pole, before.current.pole), 1e-5);

    // A straight or folded limb has no plane of its own and keeps the former one.
    for (const auto& [endX, bend] : {std::pair{9.0f, kPi}, {1.0f, 0.0f}}) {
        LimbRecord limb = leg;
        // The middle joint is at 5. An end at 9 goes on in the same direction, a bend of pi; an
        // end at 1 comes back over the first link, a bend of 0.
        const Vec joints[3] = {{0, 0, 0}, {5, 0, 0}, {endX, 0, 0}};
        for (int i = 0; i < 3; ++i) limb.joints[i] = joints[i];
        ComputeLimbBendFromJoints(limb);
        EXPECT_EQ(limb.current.joint[ElbowOrKnee], bend);
        // Compared exactly, because the pole must be left untouched rather than computed again.
        EXPECT_EQ(Distance(limb.current.pole, leg.current.pole), 0);
    }
}

TEST(LimbKinematics, LinkMatricesGoThereAndBack) {
    for (int link = 0; link < 3; ++link) {
        LimbRecord leg = StandingLeg(true);
        const Posture before(leg);
        BuildLimbLinkMatrix(leg, link);
        // Links 1 and 2 get an angle of 1 after their matrix is built, so the right one has to
        // come back out of the matrix. For link 0 the knee's own angle is written instead.
        leg.current.joint[link == 2 ? 1 : 0] = link == 0 ? before.current.joint[ElbowOrKnee] : 1;
        SetLimbLinkFromMatrix(leg, leg.links[link].local, link);
        EXPECT_NEAR(leg.current.joint[ElbowOrKnee], before.current.joint[ElbowOrKnee], 1e-4) << link;
        EXPECT_NEAR(leg.current.joint[HorseAnkle], before.current.joint[HorseAnkle], 1e-4) << link;
        ExpectSameTurn(leg.current.upperRotation.Floats(), before.current.upperRotation.Floats());
        for (int joint = 0; joint < 3; ++joint) ExpectJoint(leg, joint, before.joints[joint]);
    }
}

TEST(LimbKinematics, NewLimbsStandInTheirRestPose) {
    LimbRecord leg = StandingLeg(true);
    leg.totalLength = 115;
    leg.heightOffset = 4;
    leg.links[1].width = 3;
    leg.links[1].depth = 2;
    InitLimbPose(leg, 12, -7);
    const Vec root = {12, 114, -7};
    EXPECT_LT(Distance(leg.baseInBody.origin, root), 1e-4);
    EXPECT_EQ(leg.links[1].volume, 45 * 3 * 2);
    // Nearly straight: the end lies at the distance that the angles leave.
    EXPECT_NEAR(Length(leg.joints[2]), TwoBoneReach(kPi - 0.2f, leg.linkLength), 1e-3);
    // Joint 2 is about 94.5 of 95 away, and the horse link must carry joint 3 to more than 110 of
    // the 115 possible.
    EXPECT_GT(Length(leg.joints[3]), 110);

    // Bends the knee by 1 instead of 0.2 from straight, which leaves joint 2 about 83.4 from the
    // hip.
    SetDefaultLegPose(leg);
    EXPECT_NEAR(Length(leg.joints[2]), TwoBoneReach(kPi - 1, leg.linkLength), 1e-3);
}

TEST(LimbKinematics, BlendsBetweenKeysTheShortWay) {
    LimbRecord leg = StandingLeg();
    leg.keys.records.push_back(leg.current);
    leg.keys.records.push_back(leg.current);
    LimbKeyRecord& second = leg.keys.records.Edit(1);
    second.joint[ElbowOrKnee] = leg.current.joint[ElbowOrKnee] - 0.4f;
    // Still the same turn, but mixing the two halfway component by component would cancel to zero,
    // so the blend has to match the signs first.
    second.upperRotation = -second.upperRotation;
    const float bend = leg.current.joint[ElbowOrKnee];
    const Rotation upper = leg.current.upperRotation;
    BlendLimbKeys(leg, 0, 1, 0.5f);
    EXPECT_NEAR(leg.current.joint[ElbowOrKnee], bend - 0.2f, 1e-5);
    ExpectSameTurn(leg.current.upperRotation.Floats(), upper.Floats());
}

TEST(LimbTarget, FollowsAnIKObject) {
    LimbRecord arm = StandingLeg();
    arm.hand.kind = 0;
    arm.hand.digitCount = 2;
    arm.limbSide = 1;
    Matrix frame = EulerToMatrix(0.4f, -0.3f, 0.2f);
    frame.origin.x = 5;
    const Matrix carrier = EulerToMatrix(-1, 0.6f, 0.1f);
    const Point point = {1, 2, 3, 0};
    Point out = LimbPointToLocal(arm, frame, point);
    EXPECT_LT(Distance(out, point), 1e-6) << "without an object a point stays in the world";

    for (bool withObject : {false, true}) {
        if (withObject) {
            arm.limbMatrix.exists = true;
            SetTurn(arm.limbMatrix, EulerToMatrix(0.9f, 0.1f, -0.5f));
            arm.limbMatrix.origin.y = 20;
        }

        // Seen from the rig, the object carries the point back to where it was.
        Matrix object;
        // Leads from the space of the IK object to that of the rig: limbMatrix takes a point to
        // the world and the inverse of frame takes it on. Without an object the default matrix
        // stays, under which the point must not move.
        if (withObject) object = InverseRigid(frame) * arm.limbMatrix;
        out = LimbPointToLocal(arm, frame, point);
        out = object * out;
        EXPECT_LT(Distance(out, point), 1e-4);

        // What carries the hand may turn: the hand keeps its orientation in the object.
        HandFootPose& pose = arm.current.pose;
        pose.orientation = {0.5f, -0.5f, 0.5f, 0.5f};
        // orientation is held in the object's space and rotation is relative to the carrier. This
        // derives rotation so that carrier * rotation equals object * orientation, which is
        // checked by multiplying both out.
        UpdateLimbTargetRotation(arm, carrier, frame, false);
        Rotation held = MatrixMultiplyQuat(carrier, pose.rotation);
        Rotation expected = MatrixMultiplyQuat(object, pose.orientation);
        ExpectSameTurn(held.Floats(), expected.Floats());

        Rotation digit = {0.1f, 0.2f, 0.3f, 0.9273618f};
        pose.digits[1].links[0].rotation = digit;
        ComputeDigitRotations(arm, frame);
        // With the rotation reset, the second call has to rebuild it from what the first one
        // derived.
        pose.digits[1].links[0].rotation = Rotation();
        ComputeLimbLinkRelativeRotations(arm, frame);
        ExpectSameTurn(pose.digits[1].links[0].rotation.Floats(), digit.Floats());
    }

    HandFootPose& pose = arm.current.pose;
    UpdateAnglesFromQuat(pose);
    const Rotation orientation = pose.orientation;
    pose.orientation = Rotation();
    UpdateQuatFromAngles(pose);
    ExpectSameTurn(pose.orientation.Floats(), orientation.Floats());
}

TEST(LegGround, FootTurnsAboutItsSupportPoint) {
    const Vec toes = {15, 1, 0};
    for (float bend : {1.9f, 2.1f, 2.2f, 2.3f}) {
        // The leg starts at a bend of about 2.0 and a reach of 80, so 1.9 shortens it to about
        // 77.3 and the others lengthen it, up to about 86.7 at 2.3.
        LimbRecord leg = StandingLeg();
        const Posture before(leg);
        const Matrix frame;
        UpdateLimbTargetRotation(leg, frame, frame, false);
        const Point ankle = GetLimbEndPosition(leg);
        ASSERT_TRUE(PivotLimbToDistance(leg, float(TwoBoneReach(bend, leg.linkLength)), frame, toes,
                                        before.current.endPosition, 0))
            << bend;
        const Point after = GetLimbEndPosition(leg);
        EXPECT_NEAR(leg.current.joint[ElbowOrKnee], bend, 1e-3);
        EXPECT_NEAR(Distance(after, toes), Distance(ankle, toes), 1e-3) << "the toes stay";

        // The foot turned with the ankle: the toes still lie at the same place of it.
        Vec was = toes - ankle;
        const Vec is = toes - after;
        const Matrix turn = QuatToMatrix(leg.current.pose.orientation);
        was = AffineTransformPoint(was, turn);
        EXPECT_LT(Distance(was, is), 1e-3) << bend;
    }

    // The sole is 1 above the point: the leg grows by no more than that, and shrinks by no more than twice as
    // much.
    for (auto [bend, reach] : {std::pair{2.5f, 81.0f}, {1.98f, 79.47f}, {1.5f, 78.0f}}) {
        LimbRecord leg = StandingLeg();
        const Matrix frame;
        const Posture before(leg);
        // A bend of 2.5 would reach about 90.2 and is held at 80 + 1; 1.5 would reach about 64.9
        // and is held at 80 - 2. A bend of 1.98 gives 79.47, within both limits, and is taken as
        // it is.
        ASSERT_TRUE(AdjustLegForGround(leg, bend, before.current.joint[ElbowOrKnee],
                                       before.current.endPosition, frame, toes, true, false));
        EXPECT_NEAR(Length(leg.current.endPosition), reach, 0.02) << bend;
        const Point after = GetLimbEndPosition(leg);
        EXPECT_NEAR(Distance(after, toes), std::hypot(15, 9), 1e-3) << bend;
    }

    LimbRecord leg = StandingLeg();
    const float former = leg.current.joint[ElbowOrKnee];
    const Point end = leg.current.endPosition;
    const Vec overhead = {0, 200, 0};
    const Matrix frame;
    EXPECT_FALSE(AdjustLegForGround(leg, 2.5f, former, end, frame, overhead, true, false))
        << "below the point";
    const Vec unreachable = {500, 0, 0};
    // The ankle must stay about 500.1 from the point, while the hip is about 508.0 from it, so the
    // two can't come closer than about 7.9. A reach of 1 has no solution, and the knee must keep
    // its angle.
    EXPECT_FALSE(PivotLimbToDistance(leg, 1, frame, unreachable, end, 0));
    EXPECT_EQ(leg.current.joint[ElbowOrKnee], former);
}

TEST(LegGround, WeightFadesWithTheHeightOfTheSole) {
    const LimbRecord leg = StandingLeg();  // ankle at 10, sole at 2
    for (auto [ground, weight] :
         {std::pair{2.0f, 1.0f}, {3.0f, 1.0f}, {1.0f, 0.5f}, {0.0f, 0.0f}, {-5.0f, 0.0f}}) {
        const Vec point = {0, ground, 0};
        // A sole at or below the ground counts fully, one that is 1 above it by half, and one that
        // is 2 or more above it not at all.
        EXPECT_NEAR(FootGroundWeight(leg, point), weight, 1e-4) << ground;
    }
}

}  // namespace
}  // namespace kavel
