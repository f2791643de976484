/*
 * Round trips through the functions that subtract, add and assign key records. Poses fills a pose
 * and a base with random values, a Diff function takes the base from the pose, and the matching
 * Add function must give the pose back from base and difference. The remaining tests pin the
 * limits of the elbow and which fields an assignment takes over and which it leaves alone. Each
 * test makes its own Poses, so its values don't depend on the tests that ran before it.
 */
#include "kavel/engine/keys/key_record_operations.h"

#include <gtest/gtest.h>

#include <array>
#include <random>
#include <span>

#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"

namespace kavel {
namespace {

// All values come from one generator with a fixed seed, so the order of the calls decides what
// each pose contains. A call added in the middle of a test changes all later values in that test.
class Poses {
  public:
    float Number() { return std::uniform_real_distribution<float>(-1, 1)(random_); }
    Rotation Turn() {
        Rotation q;
        for (float& value : std::span(q.Floats(), 4)) value = Number();
        // Dividing by the length makes this a unit quaternion. Either sign of a rotation can come
        // out, since the four numbers may all be negated.
        const float length = float(std::sqrt(Dot(q, q)));
        for (float& value : std::span(q.Floats(), 4)) value /= length;
        return q;
    }
    Point Place() { return {Number(), Number(), Number(), 1}; }

    LimbKeyRecord Limb() {
        LimbKeyRecord pose;
        for (float& value : pose.joint) value = Number();
        // Gives 0.5 to 2.5, well inside the range from 0 to pi that adding limits the elbow to.
        // Otherwise a pose could not come back from its difference.
        pose.joint[ElbowOrKnee] = 1.5f + Number();
        for (float& value : pose.clavicle) value = Number();
        pose.endPosition = Place();
        pose.ikTarget = Place();
        pose.footstepPoint = Place();
        pose.pole = Place();
        // The pole serves as a direction. The swivel test measures the distance between two poles,
        // which only tells their angle if both have length one.
        pose.pole = Unit(pose.pole);
        pose.upperRotation = Turn();
        pose.pose.rotation = Turn();
        pose.pose.orientation = Turn();
        for (DigitRecord& digit : pose.pose.digits)
            for (DigitRecord::Link& link : digit.links) {
                link.rotation = Turn();
                link.derivedRotation = Turn();
                link.angles[2] = Number();
            }
        return pose;
    }
    ChainKeyRecord Chain(int links) {
        ChainKeyRecord pose;
        // Three Euler values belong to each link, so link l starts at eulers[3 * l] and six links
        // use 18 values.
        pose.valueCount = 3 * links;
        for (int l = 0; l < links; ++l) {
            pose.rotations[l] = Turn();
            pose.eulers[3 * l] = Number();
        }
        for (float& value : std::span(pose.base.Floats(), 4)) value = Number();
        return pose;
    }

  private:
    std::mt19937 random_{5};
};

// Compares number by number, so a rotation that comes back as its negated quaternion fails
// although it turns the same way. The index of the differing component is added to the message.
void ExpectNear(const float* a, const float* b, int count) {
    for (int i = 0; i < count; ++i) EXPECT_NEAR(a[i], b[i], 1e-5) << i;
}

// Layers rest on this: what was taken away comes back when it is added to the same base.
TEST(KeyRecordOperations, ADifferenceAddedToItsBaseGivesThePoseBack) {
    Poses random;
    for (int round = 0; round < 20; ++round) {
        const LimbKeyRecord pose = random.Limb(), base = random.Limb();
        LimbKeyRecord difference, sum;
        // The pose comes first here, but the base comes first when adding. Swapping either pair
        // would give the opposite difference or apply it on the wrong side.
        DiffLimbKeyRecordRotations(pose, base, difference);
        AddLimbKeyRecordRotations(base, difference, sum);
        ExpectNear(sum.joint, pose.joint, 4);
        ExpectNear(sum.clavicle, pose.clavicle, 2);
        ExpectNear(sum.endPosition.Floats(), pose.endPosition.Floats(), 3);
        ExpectNear(sum.upperRotation.Floats(), pose.upperRotation.Floats(), 4);
        ExpectNear(sum.pose.rotation.Floats(), pose.pose.rotation.Floats(), 4);
        ExpectNear(sum.pose.orientation.Floats(), pose.pose.orientation.Floats(), 4);
        ExpectNear(sum.pose.digits[4].links[3].rotation.Floats(),
                   pose.pose.digits[4].links[3].rotation.Floats(), 4);
        EXPECT_NEAR(sum.pose.digits[4].links[2].angles[2], pose.pose.digits[4].links[2].angles[2], 1e-5);

        const ChainKeyRecord chain = random.Chain(6), chainBase = random.Chain(6);
        ChainKeyRecord inPlace = chain;
        // The output is also an input, here and in the addition below, so both functions must have
        // read what they need of a link before they overwrite it.
        DiffChainKeyRecord(inPlace, chainBase, inPlace);
        // Without this, two functions that both did nothing would pass the round trip, because
        // inPlace started as a copy of chain.
        EXPECT_FALSE(QuatNearlyEqual(inPlace.rotations[5], chain.rotations[5]));
        AddChainKeyRecord(chainBase, inPlace, inPlace);
        ExpectNear(inPlace.rotations[5].Floats(), chain.rotations[5].Floats(), 4);
        ExpectNear(inPlace.base.Floats(), chain.base.Floats(), 3);
    }
}

// What a layer straightens a bent arm by reaches an arm that is nearly straight, too.
TEST(KeyRecordOperations, ASumLeavesTheElbowBetweenFoldedAndStraight) {
    // Each row holds base, offset and expected sum: 2.9 + 1.4 = 4.3 is cut to pi, 0.5 - 1 = -0.5
    // is raised to 0, and 1.5 + 1 = 2.5 passes unchanged.
    for (const auto& [base, offset, sum] : {std::array{2.9f, 1.4f, kPi}, {0.5f, -1, 0}, {1.5f, 1, 2.5f}}) {
        LimbKeyRecord below, above, out;
        below.joint[ElbowOrKnee] = base;
        above.joint[ElbowOrKnee] = offset;
        AddLimbKeyRecordRotations(below, above, out);
        EXPECT_FLOAT_EQ(out.joint[ElbowOrKnee], sum);
    }
}

// The bend plane is found again but for the part of the pole that lies along the limb.
TEST(KeyRecordOperations, TheBendPlaneComesBackWithTheEnd) {
    Poses random;
    for (int round = 0; round < 50; ++round) {
        LimbKeyRecord pose = random.Limb();
        const LimbKeyRecord base = random.Limb();
        const Vec axis = Unit(pose.endPosition);
        // The two cross products remove the part of the pole along the limb, which can't be
        // restored. With axis (1, 0, 0) and pole (0.6, 0.8, 0), side is (0, 0, 0.8) and the new
        // pole (0, 0.8, 0), which Unit makes (0, 1, 0).
        const Vec side = Cross(axis, pose.pole);
        pose.pole = Cross(side, axis);
        pose.pole = Unit(pose.pole);

        LimbKeyRecord difference, sum;
        DiffLimbKeyRecordSwivel(pose, base, difference);
        // The swivel is added to a limb whose end is already where the pose has it. The IK pair
        // further down restores the end too, so it starts from the plain base.
        LimbKeyRecord moved = base;
        moved.endPosition = pose.endPosition;
        AddLimbKeyRecordSwivel(moved, difference, sum);
        EXPECT_LT(Distance(sum.pole, pose.pole), 2e-3) << round;

        DiffLimbKeyRecordIK(pose, base, difference);
        AddLimbKeyRecordIK(base, difference, sum);
        ExpectNear(sum.endPosition.Floats(), pose.endPosition.Floats(), 3);
        EXPECT_LT(Distance(sum.pole, pose.pole), 2e-3) << round;
        // The elbow of the base is at least 0.5, so a zero can't have been carried over from it.
        EXPECT_EQ(sum.joint[ElbowOrKnee], 0) << "the bend angle follows from the end";
    }
}

TEST(KeyRecordOperations, AssignmentTakesOnlyWhatIsInUse) {
    Poses random;
    ChainKeyRecord chain = random.Chain(10);
    const ChainKeyRecord shorter = random.Chain(2);
    chain = shorter;
    EXPECT_EQ(chain.valueCount, 6);
    ExpectNear(chain.rotations[1].Floats(), shorter.rotations[1].Floats(), 4);
    ExpectNear(chain.rotations[2].Floats(), Rotation().Floats(), 4);  // further links come to rest
    // Entry 6 is the first Euler value of link 2, the first link past the two that were assigned.
    EXPECT_EQ(chain.eulers[6], 0);

    VerticalKeyRecord vertical, other;
    vertical.spare0[1] = 1;
    other.spare0[1] = 2;
    other.reach[1] = 3;
    other.height = 4;
    vertical = other;
    EXPECT_EQ(vertical.spare0[1], 1);
    EXPECT_EQ(vertical.reach[1], 3);
    EXPECT_EQ(vertical.height, 4);
}

TEST(KeyRecordOperations, ALinkBringsItsOwnPartOfThePose) {
    Poses random;
    const LimbKeyRecord former = random.Limb();
    LimbKeyRecord source = random.Limb();
    source.footstepPhase = 2;
    // The flags tell which parts must equal the source after one link was assigned, and digit is
    // the one digit that must, or -1 for none. All other parts checked must still differ from it.
    struct Case {
        int link;
        bool isLeg, horse;
        bool clavicle, upper, joints, end;
        int digit;
    };
    // The same index means different parts: link 3 is the end of an arm, digit 0 of a plain leg
    // and the end of a leg with a horse link. Link 2 of that last leg brings none of the parts
    // checked here.
    const Case cases[] = {
        {0, false, false, true, false, false, false, -1}, {1, false, false, false, true, false, false, -1},
        {3, false, false, false, false, false, true, -1}, {6, false, false, false, false, false, false, 2},
        {0, true, false, false, true, false, false, -1},  {2, true, false, false, false, false, true, -1},
        {3, true, false, false, false, false, false, 0},  {2, true, true, false, false, false, false, -1},
        {3, true, true, false, false, false, true, -1},   {1, true, true, false, false, true, false, -1},
    };
    const auto same = [](const Rotation& a, const Rotation& b) { return QuatNearlyEqual(a, b); };
    for (const Case& test : cases) {
        LimbKeyRecord pose = former;
        AssignLimbKeyRecordLink(pose, source, test.link, test.isLeg, test.horse, false);
        const std::string name = (test.isLeg ? "leg " : "arm ") + std::to_string(test.link);
        EXPECT_EQ(pose.clavicle[0] == source.clavicle[0], test.clavicle) << name;
        EXPECT_EQ(same(pose.upperRotation, source.upperRotation), test.upper) << name;
        EXPECT_EQ(pose.joint[HorseAnkle] == source.joint[HorseAnkle], test.joints) << name;
        EXPECT_EQ(same(pose.pose.orientation, source.pose.orientation), test.end) << name;
        for (int d = 0; d < kMaxDigits; ++d)
            EXPECT_EQ(same(pose.pose.digits[d].links[0].rotation, source.pose.digits[d].links[0].rotation),
                      d == test.digit)
                << name;
        // The phase was set to 2 in the source before the loop, and it comes along whichever link
        // is assigned.
        EXPECT_EQ(pose.footstepPhase, 2);
    }

    // A limb that follows its target isn't released by one that doesn't.
    for (bool keepBlend : {true, false}) {
        LimbKeyRecord pose = former;
        pose.ikBlend = 1;
        pose.firstPivot = {7, 8, 9, 1};
        // Small but not zero: a blend this weak still counts as not following, so with keepBlend
        // the 1 and its pivot stay. The target is taken over either way.
        source.ikBlend = 0.00005f;
        AssignLimbKeyRecordLink(pose, source, 0, false, false, keepBlend);
        EXPECT_EQ(pose.ikBlend == 1, keepBlend);
        EXPECT_EQ(pose.firstPivot.x == 7, keepBlend);
        EXPECT_EQ(pose.ikTarget.x, source.ikTarget.x);
    }

    HeadKeyRecord head, otherHead;
    otherHead.neck = random.Chain(2);
    otherHead.rotation = random.Turn();
    // The neck assigned from has two links, so index 1 is still a neck link and index 2 is the
    // head itself.
    AssignHeadKeyRecordLink(head, otherHead, 1);
    EXPECT_TRUE(same(head.neck.rotations[1], otherHead.neck.rotations[1]));
    EXPECT_FALSE(same(head.rotation, otherHead.rotation));
    AssignHeadKeyRecordLink(head, otherHead, 2);
    EXPECT_TRUE(same(head.rotation, otherHead.rotation));
}

}  // namespace
}  // namespace kavel
