/*
 * Reads and writes the transforms of single links of a figure, each addressed by a part and a link
 * within it, and checks that the two directions agree. The fixture poses a figure at random, lists
 * its nodes and reads one of them. The first tests write through a setter, run the forward
 * kinematics so that the nodes follow, and read back. The later ones look at sizes in the scaled
 * display, nodes that the rig lacks, mirrored sides and the ground level.
 */
#include "kavel/engine/posture/link_transforms.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/posture/chain_kinematics.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/rig/all_links.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/base/matrix3.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/footsteps.h"

namespace kavel {
namespace {

struct Node {
    int part, link;
};

// A figure in some contorted pose that its joints allow.
class LinkTransforms : public testing::Test {
  protected:
    // The generator has a fixed seed, so a failure comes back on the next run. Both members are
    // initialized before this body runs.
    LinkTransforms() { PoseAtRandom(*figure, random); }

    // Gives the limb links a width and depth of 30 and rebuilds the matrices of chains, limbs,
    // hands and digits with sizes in them. The forward kinematics come last, since they have to
    // place links whose matrices are already rebuilt.
    void ShowScaled() {
        figure->scaledDisplay = 1;
        for (ChainRecord* chain :
             {&figure->spine, &figure->neck, &figure->tail, &figure->ponytails[0], &figure->ponytails[1]})
            for (int link = 0; link < chain->entryCount / 3; ++link)
                BuildLinkMatrix(chain->links[link], true);
        for (LimbRecord* limb : {&figure->legs[0], &figure->legs[1], &figure->arms[0], &figure->arms[1]}) {
            for (LimbLinkRecord& link : limb->links) link.width = link.depth = 30;
            UpdateHandFootBaseMatrix(limb->hand, true);
            for (DigitChain& digit : limb->hand.digits)
                for (DigitLink& link : digit.links) UpdateLinkBoxMatrix(link, true);
        }
        UpdateLimbLinkBoxes(*figure);
        RunForwardKinematics(*figure, false);
    }

    std::vector<Node> Nodes() const {
        std::vector<Node> nodes;
        for (int part = 0; part < part::StandardCount; ++part) {
            // Both ends of this range of ids are left out too, so Footprints is not among the
            // nodes and is read by id where a test needs it.
            if (part >= part::Vertical && part <= part::Footprints) continue;
            for (int link = 0; link < CountAllLinks(*figure, part); ++link) nodes.push_back({part, link});
        }
        return nodes;
    }

    Matrix3 Get(Node node) const {
        Matrix3 transform;
        GetLinkTransform(*figure, node.part, node.link, transform);
        return transform;
    }

    std::mt19937 random{7};
    std::unique_ptr<SkeletonRecord> figure = StandingFigure();
};

// The triple product of the axes is 1 for a rigid frame, -1 for a mirrored one, and the product of
// the sizes for a scaled one.
float Volume(const Matrix3& m) {
    return Dot(CrossProd(m.Row(0), m.Row(1)), m.Row(2));
}

TEST_F(LinkTransforms, AreRigidAndGiveBackThePosture) {
    std::vector<Matrix3> before;
    for (const Node node : Nodes()) before.push_back(Get(node));
    // Without this, a figure with no nodes would pass, as the loops below would have nothing to
    // check.
    ASSERT_GT(before.size(), 70u);
    for (const Node changed : Nodes()) {
        const Matrix3 transform = Get(changed);
        EXPECT_NEAR(Volume(transform), 1, 1e-4) << "part " << changed.part << " link " << changed.link;
        // Setting a node to what it already has must move nothing. The figure is not reset between
        // the rounds, so small errors would add up and have to stay within the tolerance over all
        // nodes.
        SetLinkTransform(*figure, changed.part, changed.link, transform);
        RunForwardKinematics(*figure, false);
        for (size_t i = 0; i < before.size(); ++i)
            ASSERT_TRUE(Get(Nodes()[i]).Equals(before[i], 0.02f))
                << "part " << Nodes()[i].part << " link " << Nodes()[i].link << " moved when part "
                << changed.part << " link " << changed.link << " was set";
    }
}

TEST_F(LinkTransforms, TakeANewRotation) {
    for (const Node node : Nodes()) {
        // A toe bends about one axis only, a lower leg or arm too; a clavicle does not roll.
        const bool isFree =
            !(IsLimbPartId(node.part) && node.link < 3) && !(IsToesPartId(node.part) && node.link % 3 != 0);
        // Of a limb only links from 3 up go on from here, and of the toes only links 0, 3, 6 and
        // so on, the first of each toe.
        if (!isFree) continue;
        const Rotation turn = RandomTurn(random, 1);
        SetLinkRotation(*figure, node.part, node.link, turn);
        RunForwardKinematics(*figure, false);
        // The turn is expected as the node's whole rotation, not as one relative to its parent.
        // Nodes set in earlier rounds keep their turns, so a parent may already be turned when its
        // child is set. The place is cleared because only the rotation was asked for.
        Matrix3 expected(Quat(turn.x, turn.y, turn.z, turn.w)), actual = Get(node);
        actual.SetTranslation({0, 0, 0});
        EXPECT_TRUE(actual.Equals(expected, 0.001f)) << "part " << node.part << " link " << node.link;
    }
}

TEST_F(LinkTransforms, AnEndTargetMovesOneLimbOnly) {
    for (const int part : kLimbs) {
        // The last link of a limb is its end, the hand or foot that the target is for.
        const int end = GetLinkCount(*figure, part) - 1;
        // Read before the target is set, so that the end of the opposite limb can be compared with
        // where it was.
        const Matrix3 other = Get({GetOppositePartId(part), end});
        const Point3 target = Get({part, end}).Translation() + Point3(5, -8, 3);
        const Vec point = {target.x, target.y, target.z};
        SetLimbEndTarget(*figure, part, point);
        RunForwardKinematics(*figure, false);
        EXPECT_LT(Length(Get({part, end}).Translation() - target), 0.01f) << "part " << part;
        EXPECT_TRUE(Get({GetOppositePartId(part), end}).Equals(other, 1e-4f));
    }
}

// The axes of each node carry the size of its link, wherever that has one; nothing else changes.
TEST_F(LinkTransforms, CarrySizesInScaledDisplay) {
    std::vector<Matrix3> before;
    for (const Node node : Nodes()) before.push_back(Get(node));
    ShowScaled();
    // The flag is global and makes the transforms come without sizes, so they must equal those
    // from before scaling. The checks in the loop are EXPECT and not ASSERT: a failing ASSERT
    // would return early and leave the flag on for later tests.
    removeNonUniformScale = true;
    for (size_t i = 0; i < before.size(); ++i)
        EXPECT_TRUE(Get(Nodes()[i]).Equals(before[i], 0.02f))
            << "part " << Nodes()[i].part << " link " << Nodes()[i].link;
    removeNonUniformScale = false;

    // Rows 0, 1 and 2 are the axes along the length, width and depth. The link is a generic
    // parameter because chains, limbs and digits have link types of their own.
    const auto expectSizes = [this](Node node, const auto& link) {
        const Matrix3 transform = Get(node);
        EXPECT_NEAR(Length(transform.Row(0)), link.length, 1e-3);
        EXPECT_NEAR(Length(transform.Row(1)), link.width, 1e-3);
        EXPECT_NEAR(Length(transform.Row(2)), link.depth, 1e-3);
    };
    expectSizes({part::Spine, 1}, figure->spine.links[1]);
    expectSizes({part::LeftLeg, 1}, figure->legs[1].links[1]);
    // Fingers are counted through with three links to a digit: link 4 is 1 * 3 + 1, so digit 1,
    // link 1.
    expectSizes({part::RightFingers, 4}, figure->arms[0].hand.digits[1].links[1]);

    // The way back takes the sizes out again.
    for (const Node changed : Nodes()) SetLinkTransform(*figure, changed.part, changed.link, Get(changed));
    RunForwardKinematics(*figure, false);
    removeNonUniformScale = true;
    for (size_t i = 0; i < before.size(); ++i) EXPECT_TRUE(Get(Nodes()[i]).Equals(before[i], 0.02f));
    removeNonUniformScale = false;
}

// Ends of fingers and toes are mirrored on one side, and have no size.
TEST_F(LinkTransforms, OfEndsStayWithoutScale) {
    // A mirrored frame has a negative determinant, which could be mistaken for a scale of -1.
    // Taking scale out must therefore leave these frames as they are.
    for (int end = part::FirstDummy; end < part::FirstDummy + kDummyParts; ++end) {
        const Matrix3 before = Get({end, 0});
        removeNonUniformScale = true;
        EXPECT_TRUE(Get({end, 0}).Equals(before, 1e-4f)) << "end " << end - part::FirstDummy;
        removeNonUniformScale = false;
    }
}

TEST_F(LinkTransforms, AreTheIdentityForNodesThatTheRigLacks) {
    // Covers links past the last one, negative links, parts that this figure doesn't have, and ids
    // outside the range. Finger link 15 would be the first link of a sixth digit.
    const Node missing[] = {
        {part::Spine, 25},
        {part::Spine, -1},
        {part::LeftArm, 4},
        {part::RightLeg, 3},
        {part::LeftFingers, 15},
        {part::RightToes, -1},
        {part::FirstDummy, 5},
        {part::FirstDummy + 3, -1},
        {XtraIndexToId(0), 0},
        {XtraIndexToBaseId(0), 0},
        {-1, 0},
        {1000, 0},
    };
    for (const Node node : missing) {
        // The write comes first and has to be ignored: if it were stored somewhere, the read would
        // give this rotation and not the identity.
        SetLinkTransform(*figure, node.part, node.link, RotateXMatrix(1));
        EXPECT_TRUE(Get(node).IsIdentity()) << "part " << node.part << " link " << node.link;
    }
}

// What hangs from a limb on one side is the mirror image of what hangs in the same way on the other.
TEST_F(LinkTransforms, FramesOfLimbsMirrorEachOther) {
    // Replaces the random pose of the fixture, whose two sides differ, by one that is the same on
    // both.
    figure = StandingFigure();
    for (const int part : {part::LeftArm, part::LeftLeg, part::LeftToes, part::LeftFingers})
        for (int link = 0; link < GetLinkCount(*figure, part); ++link) {
            Matrix left = GetLinkEngineMatrix(*figure, part, link);
            Matrix right = GetLinkEngineMatrix(*figure, GetOppositePartId(part), link);
            for (int i : {0, 12}) {  // the link's direction and its place
                SCOPED_TRACE(testing::Message() << "part " << part << " link " << link);
                EXPECT_NEAR(left[i], right[i], 1e-3);
                EXPECT_NEAR(left[i + 1], right[i + 1], 1e-3);
                // In engine matrices z runs across the body, so it alone changes sign: a left link
                // at (1, 90, 10) has its counterpart at (1, 90, -10).
                EXPECT_NEAR(left[i + 2], -right[i + 2], 1e-3);
            }
        }
}

TEST_F(LinkTransforms, TheGroundLiesUnderTheLowerSole) {
    // The soles are at 5 - 4 = 1 and 3 - 1 = 2. Leg 0 has the higher ankle but the lower sole, so
    // looking at the ankles alone would choose the wrong leg.
    const float ankles[2] = {5, 3}, soles[2] = {4, 1};
    for (int i = 0; i < 2; ++i) {
        LimbRecord& leg = figure->legs[i];
        leg.baseWorld = Matrix();
        // The base has no rotation here, so its origin plus the ankle joint's offset gives exactly
        // the ankle height wanted.
        leg.baseWorld.origin.y = ankles[i] - leg.joints[2].y;
        leg.hand.size[AnkleHeight] = soles[i];
    }
    ComputeGroundLevel(*figure, 0);
    Matrix3 footsteps = Get({part::Footprints, 0}), com = Get({part::Turn, 0});
    // Row 3 holds the place. Height is y in the engine and z here, so the level of 1 shows up in
    // the third column, while the other two follow the Turn node.
    EXPECT_NEAR(footsteps.m[3][2], 1, 1e-4);
    EXPECT_EQ(footsteps.m[3][0], com.m[3][0]);
    EXPECT_EQ(footsteps.m[3][1], com.m[3][1]);

    figure->footsteps = MakeFootsteps({{0, 0, 10}});
    figure->footsteps.positions[0].y = 7;
    // The layer gets no footsteps of its own. The height of 7 can only reach it through
    // layerBelow.
    SkeletonRecord layer(true, false);
    layer.layerBelow = figure.get();
    ComputeGroundLevel(layer, 0);
    EXPECT_EQ(layer.comScaleMatrix.origin.z, 7) << "the footsteps of the base carry all layers";
}

}  // namespace
}  // namespace kavel
