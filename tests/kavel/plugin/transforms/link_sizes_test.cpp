// Links of another size: the joints behind them move, what hangs from them follows, and so do the objects.
#include <random>

#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/link_sizes.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/figure_pose.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/transforms/link_resizing.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

// Scales links of rigs in figure mode and checks that joints, dependent parts and the sizes of the
// host's objects follow. Sizes come from the engine's record and places from its nodes, so a test
// compares the two sides. ScaleLink alone only changes sizes; RunForwardKinematics has to follow
// before new places are read.
class LinkSizes : public RigTest {
  protected:
    // The figure pose is restored after the mode is set, so the record holds that pose when a test
    // begins.
    KavMaster& MakeFigure(const RigStructure& structure) {
        KavMaster& rig = MakeRig(structure);
        rig.records.record->figureMode = 1;
        RestoreFigurePose(*rig.records.record);
        return rig;
    }
    Point3 SizeOf(KavMaster& rig, int part, int link = 0) {
        Point3 size;
        EXPECT_TRUE(GetLinkSize(*rig.records.record, part, link, &size.x, &size.y, &size.z)) << part;
        return size;
    }
};

// Allows a thousandth of the expected value, but never less than 0.001: 0.05 at 50, and 0.001 at
// 0.2. The second argument is the expected one.
void ExpectNear(const Point3& a, const Point3& b) {
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(a[i], b[i], 0.001f * std::max(1.0f, std::abs(b[i])));
}

TEST_F(LinkSizes, MoveWhatComesBehindTheLink) {
    KavMaster& rig = MakeFigure({.height = 180});
    SkeletonRecord& record = *rig.records.record;
    const Point3 hip = PlaceOf(rig.GetNode(part::LeftLeg, 0)), knee = PlaceOf(rig.GetNode(part::LeftLeg, 1));
    const Point3 size = SizeOf(rig, part::LeftLeg);
    // Factors for x, y and z. A link runs along its x, so only the 2 moves the knee, to twice its
    // way from the hip. The hip itself lies before the link and stays.
    ScaleLink(rig, part::LeftLeg, 0, 0, 2, 3, 1);
    RunForwardKinematics(record, true);
    ExpectNear(SizeOf(rig, part::LeftLeg), Point3(2 * size.x, 3 * size.y, size.z));
    ExpectNear(PlaceOf(rig.GetNode(part::LeftLeg, 0)), hip);
    ExpectNear(PlaceOf(rig.GetNode(part::LeftLeg, 1)) - hip, (knee - hip) * 2);
    ExpectNear(rig.GetNode(part::LeftLeg, 0)->ObjectScale().s, SizeOf(rig, part::LeftLeg));
    EXPECT_EQ(rig.figure.figureResized, 1);
    EXPECT_EQ(rig.figure.figureRestructured, 0);
    // A higher foot changes how the figure stands as a whole, which a longer thigh didn't: that
    // one only set figureResized.
    ScaleLink(rig, part::RightLeg, 2, 0, 1, 1, 1.5f);
    EXPECT_EQ(rig.figure.figureRestructured, 1);

    ScaleLink(rig, part::Pelvis, 0, 0, 1, 1, 2);  // the centre's object is a part of it
    ExpectNear(rig.GetNode(part::Horizontal, 0)->ObjectScale().s, SizeOf(rig, part::Horizontal));

    // The arms hang from the top of the spine.
    const Point& shoulder = record.arms[0].baseOffset;
    const Point3 before(shoulder.x, shoulder.y, shoulder.z);
    ScaleLink(rig, part::Spine, 3, 0, 1, 1, 2);
    ExpectNear(Point3(shoulder.x, shoulder.y, shoulder.z), before * 2);
}

TEST_F(LinkSizes, ReachTwistLinksAndTips) {
    KavMaster& rig = MakeFigure({.legLinks = 4, .tailLinks = 3, .upperarmTwists = 3, .horseTwists = 2});
    const SkeletonRecord& record = *rig.records.record;
    const Point3 arm = SizeOf(rig, part::LeftArm, 1);
    // Three twist links share the length of the upper arm, a third each, at its full width and
    // depth.
    ExpectNear(SizeOf(rig, part::LeftUpperArmTwist, 1), Point3(arm.x / 3, arm.y, arm.z));
    ExpectNear(rig.GetNode(part::LeftUpperArmTwist, 1)->ObjectScale().s,
               SizeOf(rig, part::LeftUpperArmTwist));

    constexpr int TAIL_TIP = 26;
    const Point3 tail = SizeOf(rig, part::Tail, 2);
    // Derived from the last link of the tail: one of (20, 8, 12) gives a tip of (2, 2, 3).
    ExpectNear(SizeOf(rig, TAIL_TIP), Point3(tail.y / 4, tail.x / 10, tail.z / 4));
    ExpectNear(GetDummyNode(rig, TAIL_TIP, 0)->ObjectScale().s, SizeOf(rig, TAIL_TIP));

    EXPECT_EQ(TwistPartOfLink(record, part::RightLeg, 2), part::RightHorseTwist);
    // The search starts at the thigh and goes on to link 2, as this rig has no twists before it.
    EXPECT_EQ(FirstTwistPartFromLink(record, part::RightLeg, 0), part::RightHorseTwist);
    EXPECT_EQ(TwistPartOfLink(*MakeFigure({}).records.record, part::RightLeg, 2), -1);
}

// Sizes that are set undo every scaling, whatever hung from the links.
TEST_F(LinkSizes, ComeBackFromTheStoredOnes) {
    KavMaster& rig = MakeFigure({.tailLinks = 3, .ponytailLinks = {2, 1}, .props = {1, 0}});
    SkeletonRecord& record = *rig.records.record;
    RunForwardKinematics(record, true);
    const std::vector<Matrix3> before = Snapshot(record);
    // A fixed seed, so that a failure comes back with the same factors.
    std::mt19937 random(3);
    std::uniform_real_distribution<float> factor(0.5f, 2);
    for (int id = -1; NextPartId(record, id);) {
        if (id == part::Footprints || IsBodyTrackPartId(id)) continue;
        // The links of all digits are numbered through: five fingers of three links would be 0 to
        // 14.
        const int digits = IsDigitPartId(id) ? GetDigitCount(record, id) : 1;
        for (int link = 0; link < GetLinkCount(record, id) * digits; ++link)
            ScaleLink(rig, id, link, 0, factor(random), factor(random), factor(random));
    }
    // The scaled pose is worked out once before the stored sizes return, so whatever hangs from
    // the links has really been moved and must find its way back.
    RunForwardKinematics(record, true);
    UpdatePostMatrices(rig, record);
    RunForwardKinematics(record, true);
    ExpectSame(Snapshot(record), before);
}

}  // namespace
