// A new rig stands upright on the ground, symmetric, whatever its structure.
#include "kavel/engine/structure/skeleton_structure.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <memory>
#include <string>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/rig/structure_params.h"
#include "kavel/engine/structure/digit_layout.h"

using namespace kavel;

namespace {

using Place = std::array<float, 3>;

StructureParams DefaultFigure() {
    StructureParams figure;
    // Thanks to this height the expected lengths can be written as plain figure units, with no
    // factor.
    figure.height = 415;  // a figure unit is 1
    figure.fingers = figure.toes = 5;
    figure.fingerLinks = figure.toeLinks = 3;
    return figure;
}

// The place is given with z up, as the caller of the engine has it, while the finished matrices
// have y up.
std::unique_ptr<SkeletonRecord> Build(const StructureParams& structure, Place place = {0, 0, 0},
                                      float heading = 0, bool scaledDisplay = false) {
    return std::make_unique<SkeletonRecord>(LoadVec(place.data()), heading, structure, false, scaledDisplay);
}

// The tolerance holds for each coordinate by itself.
void ExpectAt(const float* point, Place place, const char* what, float tolerance = 0.06f) {
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(point[i], place[i], tolerance) << what << " " << i;
}

Place Joint(const LimbRecord& limb, int joint) {
    Place place;
    // Joints are stored in the frame of the limb's base, so they need baseWorld to become places
    // in the world.
    Store(AffineTransformPoint(limb.joints[joint], limb.baseWorld), place.data());
    return place;
}

}  // namespace

TEST(RestPose, DefaultFigureStandsOnItsFeet) {
    StructureParams structure = DefaultFigure();
    structure.tailLinks = 3;
    const auto figure = Build(structure);
    ExpectAt(figure->comMatrix.origin.Floats(), {0, 222, 0}, "centre of mass");
    for (int i = 0; i < 2; ++i) {
        // Index 0 is the right side, at positive z.
        const float side = i == 0 ? 1 : -1;
        const LimbRecord &leg = figure->legs[i], &arm = figure->arms[i];
        ExpectAt(Joint(leg, 0).data(), {0, 222, side * 20}, "hip");
        // The knee is 10 in front of the line from hip to ankle. Each half of the leg is thus 100
        // long, since 10 and 99.5 are the sides of a right triangle, and the leg stands slightly
        // bent.
        ExpectAt(Joint(leg, 1).data(), {10, 122.5f, side * 20}, "knee");
        ExpectAt(Joint(leg, 2).data(), {0, 23, side * 20}, "ankle");
        // The target must coincide with the ankle, or the leg would have somewhere else to reach
        // for than where it stands.
        ExpectAt(leg.current.ikTarget.Floats(), {0, 23, side * 20}, "target of the leg");
        ExpectAt(Joint(arm, 0).data(), {0, 343.8f, side * 32.5f}, "shoulder");
        // The elbow lies 6 back, 6 out and 59.4 down from the shoulder, which makes an upper arm
        // of 60.
        ExpectAt(Joint(arm, 1).data(), {-6, 284.4f, side * 38.5f}, "elbow");
        ExpectAt(Joint(arm, 2).data(), {0.1f, 225, side * 44.3f}, "wrist");
    }
    // The world matrix of a chain link sits at its far end. Starting from this base at 245, the
    // four links of 26 end at 271, 297, 323 and 349, and a neck of 15 then reaches 364.
    ExpectAt(figure->spine.baseWorld.origin.Floats(), {0, 245, 0}, "spine");
    for (int link = 0; link < 4; ++link)
        ExpectAt(figure->spine.links[link].world.origin.Floats(), {0, 271.0f + 26 * link, 0}, "spine link");
    ExpectAt(figure->neck.endWorld.origin.Floats(), {0, 364, 0}, "neck");
    ExpectAt(figure->tail.baseWorld.origin.Floats(), {-15, 207, 0}, "tail");
}

namespace {

// All values of two parameters at their ends meet in some figure; the others vary along.
struct Extreme {
    const char* name;
    // A pointer to the member lets one loop set whichever parameter the table names.
    int StructureParams::*field;
    // Both bounds are values that a figure is really built with.
    int least, most;
};
constexpr Extreme kExtremes[] = {
    {"arms", &StructureParams::arms, 0, 2},
    {"fore feet", &StructureParams::foreFeet, 0, 1},
    {"knuckles", &StructureParams::knuckles, 0, 1},
    {"spine links", &StructureParams::spineLinks, 1, 25},
    {"neck links", &StructureParams::neckLinks, 1, 25},
    {"leg links", &StructureParams::legLinks, 3, 4},
    {"tail links", &StructureParams::tailLinks, 0, 25},
    {"ponytail 1", &StructureParams::pony1Links, 0, 25},
    {"ponytail 2", &StructureParams::pony2Links, 0, 25},
    {"fingers", &StructureParams::fingers, 0, 5},
    {"finger links", &StructureParams::fingerLinks, 1, 4},
    {"toes", &StructureParams::toes, 1, 5},
    {"toe links", &StructureParams::toeLinks, 1, 4},
};

// The axes must have length 1 and stand at right angles. In the comparison a == b turns into 1 for
// an axis with itself and into 0 for two different ones; b starts at a because the product is the
// same both ways round.
void ExpectRotation(const Matrix& m, const std::string& what) {
    for (int a = 0; a < 3; ++a)
        for (int b = a; b < 3; ++b)
            EXPECT_NEAR(Dot(m.Column(a), m.Column(b)), a == b, 1e-4) << what << " axes " << a << b;
}

// A chain of links of the same length, each beginning where the one before it ends.
void ExpectJoined(const ChainRecord& chain, const std::string& what) {
    ExpectRotation(chain.baseWorld, what);
    const float* end = chain.baseWorld.origin.Floats();
    // Chains count three entries for each link, one per angle, so 12 entries are 4 links.
    for (int k = 0; k < chain.entryCount / 3; ++k) {
        const ChainLinkEntry& link = chain.links[k];
        ExpectRotation(link.world, what);
        ExpectRotation(link.node, what);
        EXPECT_GT(link.length, 0) << what;
        EXPECT_NEAR(Distance(LoadVec(end), link.world.origin), link.length, 0.01) << what;
        // The matrix is four rows of four floats, and the origin is the last row, hence the 12.
        // The next link is measured from here.
        end = link.world.Floats() + 12;
    }
    // After the loop this is the end of the last link, or the base itself if the chain has no
    // links.
    ExpectAt(chain.endWorld.origin.Floats(), {end[0], end[1], end[2]}, what.c_str(), 0.001f);
}

void ExpectJoined(const LimbRecord& limb, const std::string& what) {
    // A horse leg has a third link between knee and foot, and then a fourth joint too.
    const int links = limb.hasExtraLink ? 3 : 2;
    for (int k = 0; k < links; ++k) {
        ExpectRotation(limb.links[k].node, what);
        // Both joints are in the same frame, so their distance needs no world matrix.
        EXPECT_NEAR(Distance(limb.joints[k], limb.joints[k + 1]), limb.linkLength[k], 0.01) << what;
    }
    // The last joint has the index of the link count: joint 2 is the ankle of a plain leg, joint 3
    // that of a horse leg.
    ExpectAt(limb.hand.worldMatrix.origin.Floats(), Joint(limb, links), what.c_str(), 0.01f);
    ExpectRotation(limb.hand.node, what);
    for (int d = 0; d < limb.hand.digitCount; ++d) {
        const DigitChain& digit = limb.hand.digits[d];
        // A digit that is counted must have links, whatever the structure asked for.
        EXPECT_GT(digit.linkCount, 0) << what;
        for (int k = 0; k < digit.linkCount; ++k) ExpectRotation(digit.links[k].node, what + " digit");
    }
}

void ExpectMirrored(const Matrix& right, const Matrix& left, const std::string& what) {
    // Only the places are compared, not the axes: the left one must have the same x and y and the
    // opposite z.
    ExpectAt(left.origin.Floats(), {right.origin.x, right.origin.y, -right.origin.z}, what.c_str(), 0.01f);
}

}  // namespace

TEST(RestPose, EveryStructureStandsUprightWithItsLinksJoined) {
    // The 13 parameters form 78 pairs, and each pair is built with its 4 combinations of ends,
    // which makes 312 figures.
    constexpr int kCount = std::size(kExtremes);
    for (int a = 0; a < kCount; ++a) {
        for (int b = a + 1; b < kCount; ++b) {
            // Bit 0 chooses the end of the first parameter and bit 1 that of the second: with 2,
            // the first is at its least and the second at its most.
            for (int ends = 0; ends < 4; ++ends) {
                // Begun afresh for each figure, so that the parameters outside the pair keep their
                // default values.
                StructureParams structure = DefaultFigure();
                const auto set = [&](int i, bool most) {
                    structure.*kExtremes[i].field = most ? kExtremes[i].most : kExtremes[i].least;
                };
                set(a, ends & 1);
                set(b, ends & 2);
                SCOPED_TRACE(std::string(kExtremes[a].name) + " and " + kExtremes[b].name + ", case " +
                             std::to_string(ends));
                const auto figure = Build(structure);

                EXPECT_EQ(GetLinkCount(*figure, part::Spine), structure.spineLinks);
                EXPECT_EQ(GetLinkCount(*figure, part::Tail), structure.tailLinks);
                // The four are clavicle, upper arm, forearm and hand. Without arms the count is 0,
                // and the fingers asked for are dropped as well.
                EXPECT_EQ(GetLinkCount(*figure, part::RightArm), structure.arms ? 4 : 0);
                EXPECT_EQ(GetLinkCount(*figure, part::LeftLeg), structure.legLinks);
                EXPECT_EQ(GetFingerCount(*figure, 1), structure.arms ? structure.fingers : 0);

                ExpectJoined(figure->spine, "spine");
                ExpectJoined(figure->neck, "neck");
                // A tail or ponytail of 0 links doesn't exist, so there is no chain to follow.
                if (figure->tailExists) ExpectJoined(figure->tail, "tail");
                if (figure->pony1Exists) ExpectJoined(figure->ponytails[0], "ponytail");
                for (int i = 0; i < 2; ++i) {
                    const LimbRecord& leg = figure->legs[i];
                    ExpectJoined(leg, "leg");
                    // The matrix of a foot sits at the ankle. With the ground at 0, its height
                    // must therefore equal the height of the ankle above the sole, 23 in the
                    // default figure.
                    EXPECT_NEAR(leg.hand.worldMatrix.origin.y, leg.hand.size[AnkleHeight], 0.01)
                        << "sole on the ground";
                    if (figure->armCount) ExpectJoined(figure->arms[i], "arm");
                }
                for (const LimbRecord* limbs : {figure->legs, figure->arms}) {
                    // Comparing the address tells which pair of limbs this is; without arms there
                    // are no hands to compare.
                    if (limbs == figure->arms && !figure->armCount) continue;
                    ExpectMirrored(limbs[0].hand.worldMatrix, limbs[1].hand.worldMatrix, "hand or foot");
                    for (int d = 0; d < limbs[0].hand.digitCount; ++d)
                        ExpectMirrored(limbs[0].hand.digits[d].linkEnd, limbs[1].hand.digits[d].linkEnd,
                                       "digit " + std::to_string(d));
                }
                // One broken figure is enough to see the cause, and the hundreds after it would
                // mostly repeat the message.
                if (HasFailure()) return;
            }
        }
    }
}

TEST(RestPose, ARigStandsWhereItWasMadeAndFacesItsHeading) {
    StructureParams structure = DefaultFigure();
    structure.height = 83;  // a fifth
    const auto figure = Build(structure, {10, 20, 5}, 1.5707964f);
    // The place (10, 20, 5) becomes x = 10 and z = -20 with the ground at 5. The centre of mass is
    // 222 / 5 = 44.4 above that, so y is 49.4.
    ExpectAt(figure->comMatrix.origin.Floats(), {10, 5 + 222 / 5.0f, -20}, "centre of mass", 0.02f);
    ExpectAt(figure->horizontalCurrent.position.Floats(), {10, 5 + 222 / 5.0f, -20}, "posture", 0.02f);
    // A quarter turn to the left, seen from above: the host's y is -z here.
    ExpectAt(figure->comMatrix.Floats(), {0, 0, -1}, "forward", 1e-5f);
    // Facing -z, the figure has its right side towards x: the hip, 20 / 5 = 4 from the middle,
    // lies at 10 + 4 = 14.
    ExpectAt(figure->legs[0].baseWorld.origin.Floats(), {14, 5 + 222 / 5.0f, -20}, "right hip", 0.02f);
    // The sole stands at the height of the given place, not at 0.
    EXPECT_NEAR(figure->legs[1].hand.worldMatrix.origin.y - figure->legs[1].hand.size[AnkleHeight], 5, 0.01);
    EXPECT_EQ(figure->motionEndFrame, -1);
    // Rebuilt, as after its sizes were read from a file, it stays there.
    SetupLimbsAndRestPose(*figure, false);
    // Building the pose again must not add the place or the height of the legs a second time.
    ExpectAt(figure->comMatrix.origin.Floats(), {10, 5 + 222 / 5.0f, -20}, "again", 0.02f);
    // Scaled with its height: 412 units at a fifth.
    EXPECT_NEAR(figure->gravity, 2.6 * 412 / 415 / 5, 1e-4);
}

TEST(RestPose, ScaledDisplayPutsTheSizesIntoTheNodes) {
    const auto plain = Build(DefaultFigure()), scaled = Build(DefaultFigure(), {0, 0, 0}, 0, true);
    // The length of the first axis shows the scale of a node: 1 when it only rotates, or the
    // length of the link when sizes are put in, as 100 for the thigh and 26 for the spine.
    const auto length = [](const Matrix& node) { return Length(node.x); };
    EXPECT_NEAR(length(plain->legs[0].links[0].node), 1, 1e-4);
    EXPECT_NEAR(length(scaled->legs[0].links[0].node), 100, 0.01);
    EXPECT_NEAR(length(scaled->spine.links[0].node), 26, 0.1);
    EXPECT_NEAR(length(plain->legs[0].hand.node), 1, 1e-4);
}

TEST(DigitLayout, FingersLieAcrossTheHandWithAThumbBesideThem) {
    SkeletonRecord record(false, false);
    HandFootRecord& hand = record.arms[0].hand;
    hand.size[FrontWidth] = 10;
    // Digits are spread along y, and x runs towards the front of the hand.
    const auto across = [&](int d) { return hand.digits[d].base.origin.y; };

    LayoutDigits(record, hand, 5, 3);
    // Five digits share the width of 10, so they begin at -5, -3, -1, 1 and 3. The first is the
    // thumb.
    for (int d = 0; d < 5; ++d) EXPECT_NEAR(across(d), -5 + 2 * d, 1e-5);
    // The thumb begins further back, at 0.7 of the length where the other fingers start.
    EXPECT_NEAR(hand.digits[0].base.origin.x, 0.7f * hand.size[FrontLength], 1e-5);
    EXPECT_NEAR(hand.digits[2].links[0].length, 10 / 20.0f * 7, 1e-5) << "the middle one is the longest";

    record.knuckles = 1;
    LayoutDigits(record, hand, 5, 3);
    // With knuckles the spacing is 1.875 and the row is centred: -3.75, -1.875, 0, 1.875 and 3.75.
    // No digit is set back as a thumb.
    for (int d = 0; d < 5; ++d) EXPECT_NEAR(across(d), -3.75f + 1.875f * d, 1e-5);
    EXPECT_EQ(hand.digits[0].base.origin.x, hand.size[FrontLength]);
    EXPECT_NEAR(hand.digits[1].links[0].length, 15, 1e-5);

    record.knuckles = 0;
    // The same hand is laid out again, so whatever the five digits left behind must not show.
    // Behind the thumb, fingers 1 and 3 flank the longest one and match in length.
    LayoutDigits(record, hand, 4, 3);
    for (int k = 0; k < 3; ++k) EXPECT_EQ(hand.digits[1].links[k].length, hand.digits[3].links[k].length);
    LayoutDigits(record, hand, 1, 3);
    // A single finger sits in the middle of the width and at the front.
    EXPECT_EQ(across(0), 0);
    EXPECT_EQ(hand.digits[0].base.origin.x, hand.size[FrontLength]) << "a single finger is no thumb";
}

TEST(DigitLayout, FingersSuitTheirOwnHandWhicheverIsLaidOutFirst) {
    SkeletonRecord record(false, false);
    // The left hand comes first each time. The counts go from none up to five and down to two, so
    // lengths taken over from the other hand or from an earlier layout would show.
    for (const int fingers : {0, 5, 2})
        for (const int side : {1, 0}) LayoutDigits(record, record.arms[side].hand, fingers, 3);
    for (int d = 0; d < 2; ++d)
        EXPECT_EQ(record.arms[1].hand.digits[d].links[0].length,
                  record.arms[0].hand.digits[d].links[0].length);
}
