// Twist links spread the turn of a limb along it, so that a mesh on them twists smoothly.
#include "kavel/engine/posture/twist_links.h"

#include <cmath>
#include <random>

#include "kavel/engine/math/values.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/twist_pose_defaults.h"
#include "kavel/keytools/twist_poses.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

class TwistLinks : public RigTest {
  protected:
    // The places and angles expected below are worked out from this count, so it can change
    // without touching them.
    static constexpr int COUNT = 3;
    KavMaster& rig =
        MakeRig({.forearmTwists = COUNT, .upperarmTwists = COUNT, .thighTwists = COUNT, .calfTwists = COUNT});
    // Members are set up in the order of their declaration: the rig has to come first, as the
    // record is reached through it.
    SkeletonRecord& record = *rig.records.record;

    Matrix3 At(int part, int link) {
        Matrix3 transform;
        GetLinkTransform(record, part, link, transform);
        return transform;
    }
    // Turns a link about an axis in the world, and what hangs from it.
    void Turn(int part, int link, const Point3& axis, float angle) {
        // Matrices act on row vectors here, so the factor on the right is applied last and turns
        // the link about an axis of the world rather than its own. The product also swings the
        // translation about the origin, but the quaternion keeps just the rotation.
        Quat rotation(At(part, link) * RotAngleAxisMatrix(axis, angle));
        const Rotation values = {rotation.x, rotation.y, rotation.z, rotation.w};
        SetLinkRotation(record, part, link, values);
        RunForwardKinematics(record, true);
    }
    // Gives the signed angle, from -pi to pi, between the second rows. The axis must have length 1
    // and be square to both rows, or sine and cosine no longer fit together. With rows (0, 1, 0)
    // and (0, 0, 1) and the axis (1, 0, 0) the cross product is (1, 0, 0) and the dot product 0,
    // which makes a quarter turn.
    static float AngleAbout(const Point3& axis, const Matrix3& from, const Matrix3& to) {
        const Point3 a = from.Row(1), b = to.Row(1);
        return std::atan2(Dot(CrossProd(a, b), axis), Dot(a, b));
    }
};

TEST_F(TwistLinks, FollowTheHandOrFootBitByBit) {
    constexpr float ANGLE = 0.8f;
    struct {
        // The twist links lie along this link of the limb; the one after it is the hand or foot
        // that gets turned.
        int twists, limb, link;
    } const CASES[] = {{part::LeftForearmTwist, part::LeftArm, 2},
                       {part::RightForearmTwist, part::RightArm, 2},
                       {part::LeftCalfTwist, part::LeftLeg, 1},
                       {part::RightCalfTwist, part::RightLeg, 1}};
    for (const auto& [twists, limb, link] : CASES) {
        SCOPED_TRACE(twists);
        // Taken before the turn, since places and angles are measured from the limb as it stood.
        const Matrix3 own = At(limb, link), end = At(limb, link + 1);
        Matrix3 before[COUNT];
        for (int i = 0; i < COUNT; ++i) before[i] = At(twists, i);
        Turn(limb, link + 1, own.Row(0), ANGLE);
        for (int i = 0; i < COUNT; ++i) {
            const Matrix3 now = At(twists, i);
            // The links begin at the joint and divide the length evenly: three of them sit at 0,
            // 1/3 and 2/3, and none at the far end.
            const Point3 place =
                own.Translation() + (end.Translation() - own.Translation()) * (float(i) / COUNT);
            EXPECT_LT(Length(now.Translation() - place), 0.01f);
            // They may roll about the length of the limb but not tilt away from it.
            EXPECT_LT(Length(now.Row(0) - own.Row(0)), 1e-3f);
            // Dividing by one more than the count leaves the last share to the hand or foot
            // itself: 0.8 gives 0.2, 0.4 and 0.6.
            EXPECT_NEAR(AngleAbout(own.Row(0), before[i], now), ANGLE * (i + 1) / (COUNT + 1), 0.02f) << i;
        }
    }
}

TEST_F(TwistLinks, HoldTheMeshBackNearTheBody) {
    constexpr float ANGLE = 0.7f;
    // Poses that are set on the right serve both sides.
    for (const int limb : {part::RightArm, part::RightLeg}) {
        const int link = TwistPoseLink(limb);
        ASSERT_TRUE(rig.CreateTwistPose(limb));
        Turn(limb, link, Point3(1, 0, 0), 0.9f);
        ASSERT_TRUE(rig.CreateTwistPose(limb));
        // Goes back to where the first pose was made, so that the right limbs, like the left ones
        // that never moved, start the checks in that pose.
        Turn(limb, link, Point3(1, 0, 0), -0.9f);
    }
    struct {
        int twists, limb;
    } const CASES[] = {{part::RightUpperArmTwist, part::RightArm},
                       {part::RightThighTwist, part::RightLeg},
                       {part::LeftUpperArmTwist, part::LeftArm},
                       {part::LeftThighTwist, part::LeftLeg}};
    for (const auto& [twists, limb] : CASES) {
        SCOPED_TRACE(twists);
        const Matrix3 rest = At(limb, TwistPoseLink(limb));
        for (int i = 0; i < COUNT; ++i)
            EXPECT_NEAR(AngleAbout(rest.Row(0), rest, At(twists, i)), 0, 0.02f) << "as the pose was set";
        // A turn about its own length leaves the direction of the limb alone, so the same pose
        // keeps applying and just the roll shows. Of 0.7 the links take 0.175, 0.35 and 0.525.
        Turn(limb, TwistPoseLink(limb), rest.Row(0), ANGLE);
        for (int i = 0; i < COUNT; ++i)
            EXPECT_NEAR(AngleAbout(rest.Row(0), rest, At(twists, i)), ANGLE * (i + 1) / (COUNT + 1), 0.03f)
                << i;
    }
}

TEST(TwistPoses, AreBlendedByDistance) {
    // A copy, because the table is cut down and changed below while the defaults are shared.
    TwistPoseTable table = GetTwistPoseDefaults().builtIn[0];
    const TwistPose& pose = table.poses[2];
    // At the axis of a pose the distance to it is 0, and its direction has to come out unmixed.
    const BlendedTwistPose same = BlendTwistPoses(table, Point3(pose.axis.x, pose.axis.y, pose.axis.z));
    EXPECT_FLOAT_EQ(same.side.x, pose.direction.x);

    // All equally far: they count the same.
    table.poses.resize(2);
    // Copied before the biases are set, so that the poses differ in nothing else and the blend is
    // their plain mean, (0.2 + 0.6) / 2.
    table.poses[1] = table.poses[0];
    table.poses[0].bias = 0.2f;
    table.poses[1].bias = 0.6f;
    const BlendedTwistPose equal = BlendTwistPoses(table, Point3(0, 1, 0));
    EXPECT_FLOAT_EQ(equal.bias, 0.4f);
    EXPECT_TRUE(std::isfinite(equal.side.x));
    // The vectors (0, 0, 2) and (0, 0, 1) are parallel and leave no angle to measure; the answer
    // has to be 0 and not NaN.
    EXPECT_EQ(SignedAngleAboutAxis(Point3(0, 0, 2), Point3(1, 0, 0), Point3(0, 0, 1)), 0);
}

TEST_F(TwistLinks, PosesAreEditedAndUndone) {
    const int arm = part::LeftArm;
    ExpectUndoable(rig, [&] { EXPECT_TRUE(rig.CreateTwistPose(arm)); });
    ExpectUndoable(rig, [&] { rig.SetDefaultTwistPoses(arm); });
    EXPECT_EQ(rig.NumTwistPoses(part::RightLeg), 6) << "of all limbs";
    // The six poses have the indices 0 to 5, so the new one is found at 6, while its name counts
    // from one.
    EXPECT_TRUE(rig.CreateTwistPose(arm));
    EXPECT_STREQ(rig.GetTwistPoseName(arm, 6), "Pose07") << "names count on, whatever their case";
    EXPECT_TRUE(rig.SetTwistPoseName(arm, 6, "Pose42x"));
    EXPECT_FALSE(rig.SetTwistPoseName(arm, 6, std::string(256, 'x').c_str()));
    ExpectUndoable(rig, [&] { EXPECT_TRUE(rig.DeleteTwistPose(arm, 6)); });
    EXPECT_EQ(GetCurrentTwistPoseIndex(rig, arm), 5);

    // What isn't there is left alone.
    for (const int part : {int(part::Spine), arm}) {
        // The spine stands for a part without twist poses, the arm for one that has them but not
        // at these indices.
        EXPECT_FALSE(rig.SetTwistPose(part, 17));
        EXPECT_FALSE(rig.DeleteTwistPose(part, -1));
        EXPECT_EQ(rig.GetTwistPoseName(part, 17), nullptr);
        rig.ApplyTwistPose(part, 17, 1);
    }
    EXPECT_EQ(GetTwistPoseDefaults().lastUsed[0].poses.size(), 6u) << "the next rig begins with them";
}

TEST_F(TwistLinks, PosesAreTakenAtTheTimeOfTheHost) {
    KavMaster& moving = MakeMovingRig();
    INode* arm = moving.GetNode(part::RightArm, 1);
    core->SetTime(TicksPerSecond);
    // Leaves the rig evaluated for time 0, though the host stands at one second. A pose made from
    // what the record happens to hold would be that of the wrong time.
    arm->WorldMatrix(0);  // was looked at last
    ASSERT_TRUE(moving.CreateTwistPose(part::RightArm));
    // Brings the record to the time of the host, to compare the new pose with.
    arm->WorldMatrix(TicksPerSecond);
    // Hides the record of the fixture, which belongs to the other rig.
    const SkeletonRecord& record = *moving.records.record;
    const Vec& axis = record.twistPoses[0].poses.back().axis;
    EXPECT_LT(Length(GetLimbDirections(record, part::RightArm).axis - Point3(axis.x, axis.y, axis.z)), 1e-3f);
}

}  // namespace
