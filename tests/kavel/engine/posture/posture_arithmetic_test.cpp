/*
 * Checks the difference, sum and copy of whole postures by comparing the nodes they lead to rather
 * than the stored values. A difference is taken from one figure to another and added back to the
 * first, which must give the second. Marked limbs and the placement in the scene are the two
 * special cases.
 */
#include "kavel/engine/posture/posture_arithmetic.h"

#include <gtest/gtest.h>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/chain_kinematics.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_evaluation.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/base/matrix3.h"
#include "tests/fixtures/figure.h"

namespace kavel {
namespace {

// Runs the forward kinematics on both records first, so that the nodes show their present posture;
// this is why neither is const. Link counts come from the first record, so both figures need the
// same build. Parts from Prop1 on are not compared.
void ExpectSamePosture(SkeletonRecord& a, SkeletonRecord& b) {
    RunForwardKinematics(a, false);
    RunForwardKinematics(b, false);
    for (int part = 0; part < part::Prop1; ++part)
        for (int link = 0; link < GetLinkCount(a, part); ++link) {
            Matrix3 nodeA, nodeB;
            GetLinkTransform(a, part, link, nodeA);
            GetLinkTransform(b, part, link, nodeB);
            EXPECT_TRUE(nodeA.Equals(nodeB, 0.05f)) << "part " << part << " link " << link;
        }
}

TEST(PostureArithmetic, ASumUndoesTheDifference) {
    std::mt19937 random(11);
    const auto base = StandingFigure(), other = StandingFigure(), offset = StandingFigure();
    PoseAtRandom(*base, random);
    PoseAtRandom(*other, random);
    // Moves the body as well, so that the difference has to carry a change of place and not only
    // rotations.
    other->comMatrix.origin.x += 40;
    DiffSkeletonPostures(*other, *base, *offset);
    // The offset is both the second operand and the result, so the sum must also work in place.
    AddSkeletonPostures(*base, *offset, *offset);
    ExpectSamePosture(*offset, *other);
}

TEST(PostureArithmetic, ACopyIsTheSamePosture) {
    std::mt19937 random(12);
    const auto source = StandingFigure(), copy = StandingFigure();
    PoseAtRandom(*source, random);
    CopySkeletonPosture(*copy, *source, false);
    ExpectSamePosture(*copy, *source);
}

TEST(PostureArithmetic, LimbsMarkedForRetargetingTakeNoPart) {
    std::mt19937 random(13);
    const auto base = StandingFigure(), other = StandingFigure(), offset = StandingFigure();
    PoseAtRandom(*base, random);
    PoseAtRandom(*other, random);
    // All three records get the same marks, so it doesn't matter which of them the arithmetic
    // looks at.
    for (SkeletonRecord* record : {base.get(), other.get(), offset.get()}) {
        for (LimbRecord* limb : {&record->legs[0], &record->arms[1]}) {
            limb->retargetState = 1;
            limb->keys.records.resize(1);
        }
    }
    DiffSkeletonPostures(*other, *base, *offset);
    // A marked limb gets the base's own values in the offset, not a difference. The distance has
    // to be exactly 0.
    EXPECT_EQ(Distance(offset->legs[0].current.endPosition, base->legs[0].current.endPosition), 0);
    EXPECT_TRUE(QuatNearlyEqual(offset->arms[1].current.upperRotation, base->arms[1].current.upperRotation));
    AddSkeletonPostures(*base, *offset, *offset);
    // Builds the expected posture: the body of the other figure with leg 0 and arm 1 of the base.
    for (LimbRecord* limb : {&other->legs[0], &other->arms[1]})
        limb->current = limb == &other->legs[0] ? base->legs[0].current : base->arms[1].current;
    // The current values were replaced as a whole, so the limbs and then the clavicles are brought
    // up to date before the comparison.
    for (LimbRecord* limb : {&other->legs[0], &other->arms[1]}) LimbForwardKinematics(*limb);
    UpdateClavicleMatrices(*other);
    ExpectSamePosture(*offset, *other);
}

// With its placement the posture lands where the rig stands in the scene, balance offset and all.
TEST(PostureArithmetic, ACopyCanTakeThePlacementAlong) {
    std::mt19937 random(14);
    const auto source = StandingFigure(), copy = StandingFigure();
    PoseAtRandom(*source, random);
    // Both rigs get the same balance values, so that the balance offsets computed below can be
    // compared.
    source->balanceVector = copy->balanceVector = {5, 0, 3, 0};
    source->balanceFactor = copy->balanceFactor = 1;
    source->rootMatrix = AffineRotationY(1);
    source->rootMatrix.origin.x = 40;
    CopySkeletonPosture(*copy, *source, true);

    for (SkeletonRecord* record : {source.get(), copy.get()}) {
        UpdateBalanceOffset(*record);  // as when the posture is keyed
        RunForwardKinematics(*record, false);
    }
    Matrix3 node, placed, placement;
    GetLinkTransform(*source, part::Turn, 0, node);
    GetLinkTransform(*copy, part::Turn, 0, placed);
    // The node of the source doesn't include its root matrix, so the placement is converted to the
    // node's axes and applied after it. Vectors are rows here, which puts the node on the left of
    // the product.
    Matrix4ToMatrix3SwapYZ(source->rootMatrix, placement);
    EXPECT_TRUE(placed.Equals(node * placement, 0.01f));
}

}  // namespace
}  // namespace kavel
