// Single parts of a finished figure change, and the rest stays.
#include "kavel/engine/structure/structure_changes.h"

#include <gtest/gtest.h>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/rig/xtra_order.h"

using namespace kavel;

namespace {

struct StructureChanges : testing::Test {
    // Four links of 26 make up the 104.
    SkeletonRecord rig{true, false};  // a figure unit is 1, the spine is 104 long

    // Summed afresh over the present links, so that it holds for any count.
    float SpineLength() const {
        float length = 0;
        for (int link = 0; link < rig.spine.entryCount / 3; ++link) length += rig.spine.links[link].length;
        return length;
    }
};

}  // namespace

TEST_F(StructureChanges, ArmsComeBackAsLongAsTheSpineAsks) {
    RunForwardKinematics(rig, false);
    // These are copies, since the arms are about to be taken away and rebuilt.
    const Matrix hands[2] = {rig.arms[0].hand.worldMatrix, rig.arms[1].hand.worldMatrix};
    // Arms come and go as a pair: the left one is asked for, but the right one and its fingers
    // change too.
    ChangePartStructure(rig, part::LeftArm, 0);
    EXPECT_EQ(GetLinkCount(rig, part::RightArm), 0);
    EXPECT_EQ(GetDigitCount(rig, part::RightFingers), 0);
    ChangePartStructure(rig, part::LeftArm, 1);
    EXPECT_EQ(GetLinkCount(rig, part::RightArm), 4);
    EXPECT_NEAR(rig.arms[0].linkLength[0], 60, 1e-3);
    EXPECT_NEAR(rig.arms[1].totalLength, 120, 1e-3);
    RunForwardKinematics(rig, false);
    // Each hand moves outwards with its shoulder, so the distance is the 3 units and not 0.
    for (int i = 0; i < 2; ++i)  // the shoulders have become 3 units wider
        EXPECT_NEAR(Distance(rig.arms[i].hand.worldMatrix.origin, hands[i].origin), 3, 0.1);
}

TEST_F(StructureChanges, AHorseLinkLeavesTheLegAsLongAndOnItsHip) {
    for (int id : {part::RightLeg, part::LeftLeg}) {
        const LimbRecord& leg = *GetLimbRecordOfPart(rig, id);
        ChangePartStructure(rig, id, 4);
        EXPECT_EQ(GetLinkCount(rig, id), 4);
        // 80, 80 and 40 add up to the same 200 as the two links of 100 before.
        for (int k = 0; k < 3; ++k) EXPECT_NEAR(leg.linkLength[k], k < 2 ? 80 : 40, 1e-3);
        // Rebuilding the leg must keep the distance of the hip from the middle and the side it is
        // on.
        EXPECT_NEAR(leg.baseInBody.origin.z, id == part::RightLeg ? 20 : -20, 1e-3);
        ChangePartStructure(rig, id, 3);
        EXPECT_NEAR(leg.linkLength[1], 100, 1e-3);
    }
}

TEST_F(StructureChanges, ChainsTakeAnyCountThatTheyCanHold) {
    // Counts out of range are brought to the nearest one allowed: 1 to 25 for the spine, while a
    // tail may go down to 0. All cases run on the same rig, so each also starts from what the
    // earlier ones left.
    const struct {
        int part, asked, links;
    } cases[] = {{part::Spine, 0, 1}, {part::Spine, 6, 6},      {part::Spine, 1000, 25},
                 {part::Neck, 5, 5},  {part::Neck, 0, 0},       {part::Neck, 2, 2},
                 {part::Tail, 4, 4},  {part::Tail, 99, 25},     {part::Tail, -3, 0},
                 {part::Pony1, 3, 3}, {part::Pony2, 25, 25},    {part::Pony1, 0, 0},
                 {200, 7, 7},         {part::FirstTwist, 4, 4}, {part::FirstTwist + 8, 2, 2}};
    // Makes part 200 exist. There is no second one, which is why 201 is refused at the end.
    AppendXtra(rig);
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "part " << c.part << " with " << c.asked);
        EXPECT_TRUE(ChangePartStructure(rig, c.part, c.asked));
        EXPECT_EQ(GetLinkCount(rig, c.part), c.links);
        // The spine shares out a fixed length: more links mean shorter ones. The links of neck and
        // tail keep their length instead, so those chains grow with the count.
        EXPECT_NEAR(SpineLength(), 104, 0.01);
        RunForwardKinematics(rig, false);
        EXPECT_NEAR(rig.neck.links[0].length, 15, 0.01);
        EXPECT_NEAR(rig.tail.links[0].length, 26, 0.01);
    }
    EXPECT_FALSE(ChangePartStructure(rig, 201, 3));
}

TEST_F(StructureChanges, NewXtrasDontHideEachOther) {
    const float unit = 412 / 415.0f;
    for (int i = 0; i < 3; ++i) {
        // The result is the new count, not the index of the new xtra.
        EXPECT_EQ(AppendXtra(rig), i + 1);
        EXPECT_NEAR(rig.xtras[i]->baseOffset.origin.x, -25, 1e-3);
        // Each one stands about 8.93 further up than the one before: 0, 8.93, 17.87.
        EXPECT_NEAR(rig.xtras[i]->baseOffset.origin.y, 9 * unit * i, 0.01);
    }
    const XtraRecord* last = rig.xtras[2].get();
    // The list names the old indices to keep, in their new order. Index 1 is dropped and the
    // former index 2 moves up into its place.
    ArrangeXtras(rig, {0, 2});
    EXPECT_EQ(rig.xtras[1].get(), last) << "others keep their address";
    EXPECT_EQ(GetXtraCount(rig), 2);
    SetXtraCount(rig, 100000);
    EXPECT_EQ(GetXtraCount(rig), kMaxXtras);
    // On a full rig nothing is added, and the count comes back unchanged.
    EXPECT_EQ(AppendXtra(rig), kMaxXtras);
}

TEST_F(StructureChanges, TwistSettingsOfTheHorseLinksDontMix) {
    SetTwistBias(rig, part::FirstTwist + 8, 0.25f);
    SetTwistBias(rig, part::FirstTwist + 9, 0.75f);
    SetTwistBias(rig, 110, 1);
    EXPECT_EQ(GetTwistBias(rig, part::FirstTwist + 8), 0.25f);
    // The two horse links are stored crosswise: part FirstTwist + 8 uses entry 9, and FirstTwist +
    // 9 uses entry 8. Reading and writing must cross them alike.
    EXPECT_EQ(rig.twistBias[9], 0.25f);
    EXPECT_EQ(rig.twistBias[8], 0.75f);
    // Part 8 is no twist part, so it reads as 0 instead of showing entry 8 of the array.
    EXPECT_EQ(GetTwistBias(rig, 8), 0);
}
