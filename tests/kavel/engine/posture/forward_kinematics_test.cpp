/*
 * Checks the places that forward kinematics gives to the nodes of a standing figure, first as the
 * fixture delivers it and then after changes to its spine. Node matrices are turned into engine
 * axes, where the second coordinate is the height, before they are compared. A test that edits
 * lengths or rotations runs the kinematics again, since the nodes show the outcome of the last
 * run.
 */
#include "kavel/engine/posture/forward_kinematics.h"

#include <gtest/gtest.h>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/base/matrix3.h"
#include "tests/fixtures/figure.h"

namespace kavel {
namespace {

// Where a node lies, in engine axes.
Point3 NodePosition(const SkeletonRecord& figure, int part, int link) {
    Matrix3 node;
    GetLinkTransform(figure, part, link, node);
    const Point3 p = node.Translation();
    // The node's third axis is the height, and its second points against the engine's third: (0,
    // -20, 222) becomes (0, 222, 20).
    return {p.x, p.z, -p.y};
}

void ExpectNear(const Point3& actual, const Point3& expected, float tolerance) {
    EXPECT_NEAR(actual.x, expected.x, tolerance);
    EXPECT_NEAR(actual.y, expected.y, tolerance);
    EXPECT_NEAR(actual.z, expected.z, tolerance);
}

TEST(ForwardKinematics, PlacesTheNodesOfAStandingFigure) {
    constexpr float kRounded = 0.06f;
    const struct {
        // Parts on the middle line name themselves twice; their z is 0, so the mirrored check
        // below holds for them too.
        int right, left, link;
        Point3 position;
    } cases[] = {
        {part::Turn, part::Turn, 0, {0, 222, 0}},
        {part::RightLeg, part::LeftLeg, 0, {0, 222, 20}},
        {part::RightLeg, part::LeftLeg, 1, {10, 122.5f, 20}},
        {part::RightLeg, part::LeftLeg, 2, {0, 23, 20}},
        {part::Spine, part::Spine, 0, {0, 245, 0}},
        {part::Spine, part::Spine, 3, {0, 323, 0}},
        {part::Neck, part::Neck, 0, {0, 349, 0}},
        {part::Head, part::Head, 0, {0, 364, 0}},
        {part::RightArm, part::LeftArm, 1, {0, 343.8f, 32.5f}},
        {part::RightArm, part::LeftArm, 2, {-6, 284.4f, 38.5f}},
        {part::RightArm, part::LeftArm, 3, {0.1f, 225, 44.3f}},
        {part::Tail, part::Tail, 0, {-15, 207, 0}},
        {part::Tail, part::Tail, 2, {-18.3f, 155.1f, 0}},  // each link hangs a little further back
    };
    const auto figure = StandingFigure();
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "part " << c.right << " link " << c.link);
        const Point3& p = c.position;
        ExpectNear(NodePosition(*figure, c.right, c.link), p, kRounded);
        ExpectNear(NodePosition(*figure, c.left, c.link), {p.x, p.y, -p.z}, kRounded);
    }
}

TEST(ForwardKinematics, ALinkWithoutLengthPassesItsPlaceOn) {
    const auto figure = StandingFigure();
    figure->spine.links[1].length = 0;
    figure->spine.current.rotations[1] = {0, 0, 1, 0};  // would turn the rest upside down
    RunForwardKinematics(*figure, false);
    // Spine links are 26 long, so the place is 245 + 26 + 0 = 271. The empty link's half turn has
    // to be dropped too, or the links after it would head down.
    ExpectNear(NodePosition(*figure, part::Spine, 2), {0, 271, 0}, 0.1f);
    ExpectNear(NodePosition(*figure, part::Neck, 0), {0, 323, 0}, 0.1f);
}

TEST(ForwardKinematics, TheNeckTurnsWithTheSpineOrWithTheBody) {
    const auto figure = StandingFigure();
    figure->spine.current.rotations[0] = {0, 0, 0.70710678f, 0.70710678f};  // bent forward at the base
    for (const bool withBody : {false, true}) {
        figure->bodySpaceNeckRotation = withBody;
        RunForwardKinematics(*figure, false);
        ExpectNear(NodePosition(*figure, part::Neck, 0), {104, 245, 0}, 0.1f);
        // The spine's 104 now lie along x. The neck adds its 15 upward when it follows the body,
        // 245 + 15 = 260, and forward when it follows the spine, 104 + 15 = 119.
        const Point3 end = withBody ? Point3(104, 260, 0) : Point3(119, 245, 0);
        ExpectNear(NodePosition(*figure, part::Head, 0), end, 0.1f);
    }
}

}  // namespace
}  // namespace kavel
