/*
 * Checks operations that rewrite the leg keys of a generated walk while the feet stay in place:
 * turning the knees round and working out the joint angles anew. Walk makes the footsteps and
 * their animation, Legs samples knee and ankle at the key times of the right leg, and the tests
 * compare samples from before and after. The last test needs no rig and looks at the angle of a
 * direction alone.
 */
#include "kavel/engine/gait/legs/leg_generation.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/rig/structure_params.h"
#include "tests/fixtures/gaits.h"

namespace kavel {
namespace {

// Both points are in world space, so samples taken before and after a change can be compared
// directly.
struct Leg {
    Point knee;
    Point ankle;
};

// At every key of the right leg.
std::vector<Leg> Legs(SkeletonRecord& rig) {
    std::vector<Leg> legs;
    const LimbRecord& leg = rig.legs[0];
    for (const Key& key : leg.keys.track->keys) {
        // Evaluation changes the rig, and leg refers into it, so the joints read below belong to
        // this key's time.
        EvaluatePosture(rig, key.time);
        RunForwardKinematics(rig, true);
        legs.emplace_back();
        legs.back().knee = AffineTransformPoint(leg.joints[1], leg.baseWorld);
        legs.back().ankle = Vec(leg.hand.worldMatrix.origin);
    }
    return legs;
}

// Gives back the rig it was handed, so that the call can be passed straight on to Legs.
SkeletonRecord& Walk(SkeletonRecord& rig) {
    SetFootsteps(rig, Walking, 4);
    GenerateFootstepAnimation(rig);
    return rig;
}

TEST(LegGeneration, KneesTurnAroundWhileTheFeetStay) {
    SkeletonRecord rig(true, false);
    const std::vector<Leg> before = Legs(Walk(rig));
    // Asks for the side opposite to the first key's pole. The keys themselves stay as they are
    // until the flip.
    for (LimbRecord& leg : rig.legs) leg.second.pole.z = -leg.keys.records[0].pole.z;
    FlipLegKeysToKneeDirection(rig, DoLegKeysBendBack(rig));
    const std::vector<Leg> after = Legs(rig);
    ASSERT_EQ(after.size(), before.size());
    for (size_t i = 0; i < after.size(); ++i) {
        EXPECT_LT(Distance(after[i].ankle, before[i].ankle), 1) << "key " << i;
        EXPECT_LT(after[i].knee.x, before[i].knee.x) << "key " << i;
    }
    FlipLegKeysToKneeDirection(rig, DoLegKeysBendBack(rig));  // they bend as they should by now
    EXPECT_LT(Distance(Legs(rig)[2].knee, after[2].knee), 0.01);
}

TEST(LegGeneration, HorseLinksFollowFromWhereTheFeetAre) {
    StructureParams structure;
    structure.legLinks = 4;
    const Vec origin = {0, 0, 0};
    SkeletonRecord rig(origin, 0, structure, false, false);
    const std::vector<Leg> before = Legs(Walk(rig));
    // Spoils both angles in the keys, so that the ankles return to their places only if the call
    // below works the angles out again.
    for (LimbRecord& leg : rig.legs)
        for (LimbKeyRecord& key : leg.keys.records.EditAll())
            key.joint[ElbowOrKnee] = key.joint[HorseAnkle] = 1;
    RecomputeLegKeyKneeAngles(rig);
    const std::vector<Leg> after = Legs(rig);
    for (size_t i = 0; i < after.size(); ++i)
        EXPECT_LT(Distance(after[i].ankle, before[i].ankle), rig.legs[0].totalLength / 100) << "key " << i;
}

// Seen from the hip the leg slants outwards: the foot rolls with it, whatever its heading and lean.
TEST(LegGeneration, TheRollOfAFootIsMeasuredInItsOwnFrame) {
    // The foot is 200 below the hip and 200 aside, which makes 45 degrees or 0.7853982. With the
    // heading turned by a quarter circle the same offset lies ahead, and nothing is left for the
    // roll.
    const Vec hip = {0, 200, 0}, below = {0, 0, 0}, outside = {0, 0, 200};
    EXPECT_NEAR(GetDirectionAngleInFrame(below, hip, 0, 0), 0, 1e-5);
    EXPECT_NEAR(std::abs(GetDirectionAngleInFrame(outside, hip, 0, 0)), 0.7853982, 1e-4);
    EXPECT_NEAR(GetDirectionAngleInFrame(outside, hip, 1.5707963f, 0), 0, 1e-4) << "now it slants ahead";
}

}  // namespace
}  // namespace kavel
