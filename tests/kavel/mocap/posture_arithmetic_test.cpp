/*
 * Tests the difference, sum and copy of postures on random poses from fixed seeds, judging the
 * results by where forward kinematics puts the links.
 */
#include "kavel/mocap/posture_arithmetic.h"

#include <gtest/gtest.h>

#include "kavel/core/part_ids.h"
#include "kavel/engine/forward_kinematics.h"
#include "kavel/engine/link_transforms.h"
#include "kavel/engine/part_accessors.h"
#include "kavel/engine/skeleton_record.h"
#include "platform/host/base/matrix3.h"
#include "tests/fixtures/figure.h"

namespace kavel {
namespace {

// Changes both records by running the kinematics on them. Parts from Prop1 on are not compared,
// and the link counts are those of a.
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
    other->comMatrix[12] += 40;
    DiffSkeletonPostures(*other, *base, *offset);
    // offset is both an operand and the result, so this also needs the sum to work in place.
    AddSkeletonPostures(*base, *offset, *offset);
    ExpectSamePosture(*offset, *other);
}

TEST(PostureArithmetic, ACopyIsTheSamePosture) {
    std::mt19937 random(12);
    const auto source = StandingFigure(), copy = StandingFigure();
    PoseAtRandom(*source, random);
    // The copy starts from a standing figure, so a link left out would show where the random pose
    // moved it.
    CopySkeletonPosture(*copy, *source, false);
    ExpectSamePosture(*copy, *source);
}

}  // namespace
}  // namespace kavel
