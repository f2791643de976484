/*
 * Checks how the keys of a chain of links are converted, resampled, blended and twisted. Random
 * chains from fixed seeds go through the engine's calls, and the outcome is mostly compared as
 * accumulated turns from the base up. A key holds its pose twice, as angles and as rotations, so
 * the conversion test wipes one form and rebuilds it from the other. The last test works on a
 * whole figure, whose forward kinematics run before link matrices are read.
 */
#include "kavel/engine/posture/chain_keys.h"

#include <gtest/gtest.h>

#include <cmath>

#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/posture/chain_kinematics.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/base/matrix3.h"
#include "tests/fixtures/figure.h"

namespace kavel {
namespace {

// The angles are derived last from the rotations, so both forms of the key agree before a test
// touches either.
ChainKeyRecord RandomChain(std::mt19937& random, int links) {
    ChainKeyRecord key;
    key.valueCount = 3 * links;
    for (int i = 0; i < links; ++i) key.rotations[i] = RandomTurn(random, 0.6f);
    ChainKeyQuatsToEuler(key, false, 0);
    return key;
}

// How link i stands in space.
Rotation WorldRotation(const ChainKeyRecord& key, int link) {
    // Each link's rotation is relative to the link before it, so the product grows from the base
    // and each later link goes on the left.
    Rotation world;
    for (int i = 0; i <= link; ++i) world = key.rotations[i] * world;
    return world;
}

void ExpectSameTurn(const Rotation& found, const Rotation& wanted) {
    // A quaternion and its negative are the same turn, hence the absolute value of the dot
    // product.
    EXPECT_NEAR(std::abs(Dot(found, wanted)), 1, 1e-6);
}

TEST(ChainKeys, AnglesAndRotationsGiveEachOther) {
    std::mt19937 random(1);
    // Order -1 stands for the run with the flag off; 0 to 5 set the flag and pass an explicit
    // order.
    for (int order = -1; order < 6; ++order) {
        SCOPED_TRACE(order);
        ChainKeyRecord key = RandomChain(random, 5);
        const ChainKeyRecord wanted = key;
        ChainKeyQuatsToEuler(key, order >= 0, order);
        for (Rotation& rotation : key.rotations) rotation = Rotation();
        ChainKeyEulerToQuats(key, order >= 0, order);
        for (int i = 0; i < 5; ++i) ExpectSameTurn(key.rotations[i], wanted.rotations[i]);

        // More than one turn around is kept, to the last digit.
        const float turns[3] = {7.1f, 0.2f, -6.9f};
        // 7.1 and -6.9 lie beyond a full turn of 6.28, which a rotation cannot tell from about
        // 0.82 and -0.62. The way back therefore has to use the angles still in the key to pick
        // the right turn.
        std::copy_n(turns, 3, key.eulers);
        ChainKeyEulerToQuats(key, order >= 0, order);
        ChainKeyQuatsToEuler(key, order >= 0, order);
        for (int i = 0; i < 3; ++i) EXPECT_EQ(key.eulers[i], turns[i]);
    }
}

TEST(ChainKeys, KeepTheirBendOnAnotherNumberOfLinks) {
    std::mt19937 random(2);
    for (const int oldLinks : {1, 2, 3, 4, 25})
        for (const int links : {1, 2, 4, 7, 25}) {
            SCOPED_TRACE(testing::Message() << oldLinks << " to " << links);
            const ChainKeyRecord old = RandomChain(random, oldLinks);
            ChainKeyRecord key = old;
            ResampleChainKey(key, 3 * links, 3 * oldLinks, false, 0);
            EXPECT_EQ(key.valueCount, 3 * links);
            ExpectSameTurn(WorldRotation(key, links - 1), WorldRotation(old, oldLinks - 1));
            if (links != oldLinks || oldLinks == 2) continue;
            for (int i = 0; i < links; ++i) ExpectSameTurn(key.rotations[i], old.rotations[i]);
        }
    ChainKeyRecord key = RandomChain(random, 4);
    ResampleChainKey(key, 6, 2, false, 0);  // had no whole link
    for (int i = 0; i < 2; ++i) ExpectSameTurn(key.rotations[i], Rotation());
}

TEST(ChainKeys, BlendFromTheBaseUpAndKeepTheLastLink) {
    std::mt19937 random(3);
    const ChainKeyRecord a = RandomChain(random, 4), b = RandomChain(random, 4);
    for (const float t : {0.0f, 0.25f, 0.5f, 0.75f, 1.0f}) {
        SCOPED_TRACE(t);
        ChainKeyRecord blended = b;
        BlendChainKeysProgressive(a, blended, 4, t);
        ExpectSameTurn(WorldRotation(blended, 3), WorldRotation(b, 3));
        for (int i = 0; i < 3; ++i) {
            const float height = 0.25f * float(i + 1);
            // Both halves meet at t = 0.5, where the weight equals the height. For the first link,
            // height 0.25, the weight runs 1, 0.625, 0.25, 0.125, 0 over the five values of t.
            const float weight = t <= 0.5f ? 1 - 2 * t * (1 - height) : 2 * (1 - t) * height;
            const Rotation wanted = SlerpAligned(WorldRotation(a, i), WorldRotation(b, i), weight);
            ExpectSameTurn(WorldRotation(blended, i), wanted);
        }
    }
}

// Else the hips of a walk would swing out on the other side.
TEST(SpineBends, LeaveTheShouldersOverTheHips) {
    ChainRecord spine;
    for (int links = 1; links <= 8; ++links) {
        spine.entryCount = 3 * links;
        spine.curvature = {0.03f, 0, 0.15f};
        SetDefaultChainPose(spine);
        float sideways = 0;
        for (int link = 0; link < links; ++link) sideways += spine.current.eulers[3 * link + 1];
        EXPECT_NEAR(sideways, 0, 1e-6f) << links;
    }
}

TEST(ChainTwists, TurnTheLinkAboutItsLengthAndLeaveTheOthers) {
    std::mt19937 random(4);
    const auto figure = StandingFigure();
    PoseAtRandom(*figure, random);
    const auto links = [&figure] {
        // The twist calls below get the spine alone and not the figure, so the nodes have to be
        // placed again before they are read.
        RunForwardKinematics(*figure, false);
        std::vector<Matrix3> nodes(std::size_t(GetLinkCount(*figure, part::Spine)));
        for (std::size_t i = 0; i < nodes.size(); ++i)
            GetLinkTransform(*figure, part::Spine, int(i), nodes[i]);
        return nodes;
    };
    const float twist = 0.4f;
    const Rotation q = {std::sin(twist / 2), 0, 0, std::cos(twist / 2)};
    std::vector<Matrix3> wanted = links();
    // Just this one matrix changes, so the call has to turn the next link back by as much.
    wanted[1] = Matrix3(Quat(q.x, q.y, q.z, q.w)) * wanted[1];
    RotateChainLinkAndNext(figure->spine, 1, q);
    ExpectSame(links(), wanted);

    // Spread along the chain: half a share for the first link, and one more for each that follows.
    const float share = twist / float(wanted.size());
    // These turns come on top of the first twist, which wanted already holds. With four links a
    // share would be 0.1 and the links would turn by 0.05, 0.15, 0.25 and 0.35.
    for (std::size_t i = 0; i < wanted.size(); ++i)
        wanted[i] = Matrix3(QFromAngAxis((float(i) + 0.5f) * share, Point3(1, 0, 0))) * wanted[i];
    RotateChainProgressive(figure->spine, q);
    ExpectSame(links(), wanted);
}

}  // namespace
}  // namespace kavel
