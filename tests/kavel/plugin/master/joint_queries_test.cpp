// Exporters read a rig as a common skeleton.
#include <climits>
#include <cmath>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/master/node_tables.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

using Joints = RigTest;

// A joint may take its position from one node and its rotation from another. Link 1 of the left
// arm is placed by link 0 but turns with the centre. Link 3 of the legs shows that the answer can
// differ between sides: the right one turns with the centre, the left one with link 2.
TEST_F(Joints, HangFromTheirParents) {
    KavMaster& rig = MakeMovingRig({.neckLinks = 2, .legLinks = 4, .tailLinks = 2});
    const SkeletonRecord& record = *rig.records.record;
    const auto node = [&](int part, int link) { return rig.GetNode(part, link); };
    INode *centre = node(part::Horizontal, 0), *top = node(part::Spine, 3), *pelvis = node(part::Pelvis, 0);
    EXPECT_EQ(rig.GetRotParentNode(part::LeftArm, 0), top);
    EXPECT_EQ(rig.GetRotParentNode(part::LeftArm, 1), centre);
    EXPECT_EQ(rig.GetPosParentNode(part::LeftArm, 1), node(part::LeftArm, 0));
    EXPECT_EQ(rig.GetPosParentNode(part::RightLeg, 0), pelvis);
    EXPECT_EQ(rig.GetRotParentNode(part::RightLeg, 3), centre);
    EXPECT_EQ(rig.GetRotParentNode(part::LeftLeg, 3), node(part::LeftLeg, 2));
    EXPECT_EQ(rig.GetPosParentNode(part::Neck, 0), top);

    // What is told of the parent is where that node is.
    for (int t : {0, TicksPerSecond / 2}) {
        // NextPartId advances the part it is given and returns false after the last one, so the
        // search starts at -1, before part 0.
        for (int part = -1; NextPartId(record, part);) {
            if (IsBodyTrackPartId(part) || part == part::Footprints) continue;
            for (int link = 0; link < GetLinkCount(record, part); ++link) {
                SCOPED_TRACE(std::to_string(part) + "/" + std::to_string(link));
                INode* parent = rig.GetPosParentNode(part, link);
                ASSERT_TRUE(parent);
                const Point3 place = rig.GetParentNodePos(t, part, link);
                EXPECT_LT(Length(place - parent->WorldMatrix(t).Translation()), 0.01f);
                // Only the comparison of rotations is skipped for this link; its position has
                // already been checked above.
                if (part == part::RightLeg && link == 3) continue;
                Matrix3 frame = rig.GetRotParentNode(part, link)->WorldMatrix(t);
                // A quaternion holds rotation only, so scale has to leave the matrix before the
                // conversion.
                frame.NoScale();
                // A quaternion and its negative describe the same rotation, so the dot product may
                // be 1 or -1 when the two agree. It is the cosine of half the angle between them,
                // so a tolerance of 1e-4 allows about 1.6 degrees.
                EXPECT_NEAR(std::abs(rig.GetParentNodeRot(t, part, link) % Quat(frame)), 1, 1e-4f);
            }
        }
    }
}

TEST_F(Joints, AreFoundByTheirNodes) {
    KavMaster& rig = MakeRig({.tailLinks = 2});
    int part = -1, link = -1;
    EXPECT_TRUE(rig.GetIdLink(rig.GetNode(part::Tail, 1), part, link));
    EXPECT_EQ(part, part::Tail);
    EXPECT_EQ(link, 1);
    EXPECT_FALSE(rig.GetIdLink(GetDummyNode(rig, 26, 0), part, link)) << "a tip is no joint";
    // A joint of another rig is not found, even though this rig has the same part and link.
    EXPECT_FALSE(rig.GetIdLink(MakeRig().GetNode(part::Head, 0), part, link));
    EXPECT_FALSE(rig.GetIdLink(nullptr, part, link));
    // These are sizes, not highest numbers: parts run from 0 to 21 and links from 0 to 24.
    EXPECT_EQ(rig.MaxNumNodes(), 22);
    EXPECT_EQ(rig.MaxNumLinks(), 25);
    EXPECT_TRUE(rig.GetHorizontalControl() && rig.GetVerticalControl() && rig.GetTurnControl());
    EXPECT_NE(rig.GetHorizontalControl(), rig.GetTurnControl());
}

TEST_F(Joints, TellTheirBend) {
    KavMaster& rig = MakeMovingRig();
    const int t = TicksPerSecond / 2;
    const auto at = [&](int part, int link) { return rig.GetNode(part, link)->WorldMatrix(t).Translation(); };
    for (int leg : {part::LeftLeg, part::RightLeg}) {
        float knee = 0;
        rig.GetHingeVal(t, leg, knee);
        const Point3 thigh = Normalize(at(leg, 1) - at(leg, 0)), calf = Normalize(at(leg, 2) - at(leg, 1));
        // The hinge value is the angle enclosed at the knee, not the deviation from a straight
        // leg. When thigh and calf point the same way their dot product is 1, the cosine is -1 and
        // the angle is a half turn.
        EXPECT_NEAR(std::cos(knee), -Dot(thigh, calf), 0.01f);
    }
    // 7 stands for "not written", so a changed value shows that the query gave an answer.
    float value = 7, other = 7;
    rig.GetPelvisVal(t, value);
    EXPECT_EQ(value, 0);
    rig.GetClavicleVals(t, part::LeftArm, value, other);
    EXPECT_NE(other, 7);
    value = 7;
    rig.GetFingerVal(t, part::LeftToes, 1, value);
    EXPECT_NE(value, 7);
}

// The blend of a key holds until the next one.
TEST_F(Joints, TellWhetherTheyAreHeld) {
    KavMaster& rig = MakeMovingRig();
    auto& keys = rig.records.record->legs[1].keys.records;
    ASSERT_EQ(keys.size(), 2u);
    const int last = TicksPerSecond;
    struct Case {
        float first, second;
        int before, atFirst, between, atLast, after;
    };
    // Each row gives the two blends, then the expected answers in order of time. With blends 1 and
    // 0 the leg is held even before the first key, stays held between the keys, and is released
    // exactly at the second one. The third row is the reverse.
    for (const Case& c : {Case{0, 0, 0, 0, 0, 0, 0}, Case{1, 0, 1, 1, 1, 0, 0}, Case{0, 1, 0, 0, 1, 1, 1}}) {
        keys.Edit(0).ikBlend = c.first;
        keys.Edit(1).ikBlend = c.second;
        // The rig is captured by reference, so each call sees the blends that were just edited.
        const auto held = [&](int t) { return rig.GetIKActive(t, part::LeftLeg); };
        EXPECT_EQ(held(-10), c.before);
        EXPECT_EQ(held(0), c.atFirst);
        EXPECT_EQ(held(last / 2), c.between);
        EXPECT_EQ(held(last), c.atLast);
        EXPECT_EQ(held(last + 10), c.after);
    }
}

TEST_F(Joints, ThatDoNotExistHaveNoAnswer) {
    KavMaster& rig = MakeMovingRig({.arms = 0});
    // The numbers mix valid ones, gaps between the ranges of parts, and both ends of int. Queries
    // without an expectation only have to return, while GetFingerVal must leave its output as it
    // was for every pair.
    const int NUMBERS[] = {INT_MIN, -1, 0, 1, 3, 25, 100, 200, 400, INT_MAX};
    for (int part : NUMBERS) {
        rig.GetIKActive(0, part);
        for (int link : NUMBERS) {
            rig.GetRotParentNode(part, link);
            rig.GetPosParentNode(part, link);
            rig.GetParentNodePos(0, part, link);
            rig.GetParentNodeRot(0, part, link);
            float value = 7;
            rig.GetFingerVal(0, part, link, value);
            EXPECT_EQ(value, 7);
        }
    }
    // The rig was made without arms, so these part numbers are valid but have no links. The
    // rotation is then a default Quat, and the outputs of the other queries stay unwritten.
    EXPECT_EQ(rig.GetParentNodeRot(0, part::LeftFingers, 0), Quat());
    float a = 7, b = 7;
    rig.GetClavicleVals(0, part::LeftArm, a, b);
    rig.GetHingeVal(0, part::LeftArm, a);
    EXPECT_EQ(a, 7);
    EXPECT_EQ(b, 7);
}

}  // namespace
