// A baked rig moves as before, by keys alone.
#include "kavel/keytools/motion_baking.h"

#include <vector>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/windows/user.h"
#include "platform/windows/window.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

// Checks that baking a rig's motion to keys leaves its joints where they were. JointsAt poses a
// record at one time and collects one place per part; ExpectSameMotion does so for two records and
// compares them pair by pair. The tests bake into a fresh record or into the source itself, count
// the keys that result, and set the free-form flags on the fresh record before they pose it.
class MotionBaking : public RigTest {
  protected:
    static constexpr int kFrame = 160;

    // Posing writes into the record, so it can't be const. The posture has to be evaluated before
    // forward kinematics runs, and both before a link transform is read.
    static std::vector<Point3> JointsAt(SkeletonRecord& record, int time) {
        EvaluatePosture(record, time);
        RunForwardKinematics(record, true);
        std::vector<Point3> joints;
        for (int part = -1; NextPartId(record, part);) {
            if (!PartExists(record, part) || part == part::Footprints) continue;
            Matrix3 node;
            // Only the last link counts, so a part with three links gives the place of link 2.
            GetLinkTransform(record, part, GetLinkCount(record, part) - 1, node);
            joints.push_back(node.Translation());
        }
        return joints;
    }

    static void ExpectSameMotion(SkeletonRecord& record, SkeletonRecord& baked, int start, int end) {
        // Every fourth frame is enough: from 0 to 20 frames that is 0, 640, 1280 and so on up to
        // 3200, six times in all.
        for (int time = start; time <= end; time += 4 * kFrame) {
            const std::vector<Point3> wanted = JointsAt(record, time), joints = JointsAt(baked, time);
            // The loop below indexes both lists by the same i, so a difference in size must end
            // the check here.
            ASSERT_EQ(joints.size(), wanted.size());
            for (size_t i = 0; i < joints.size(); ++i)
                EXPECT_LT(Length(joints[i] - wanted[i]), 0.05) << "joint " << i << " at " << time;
        }
    }
};

TEST_F(MotionBaking, KeysEveryFrameOfTheFootstepsWhateverTheRange) {
    KavMaster& master = MakeWalkingRig();
    SkeletonRecord& rig = *master.records.record;
    SkeletonRecord baked(true, false);
    // The range is empty, 0 to 0, yet the keys must span all the footsteps.
    ASSERT_TRUE(BakeMotionSourceToKeys(rig, master, baked, 0, 0, {}));
    const int start = rig.footsteps.GetStartTime(), end = rig.footsteps.GetEndTime();
    // Both ends get a key, hence the 1: footsteps from 0 to 1600 need at least 11.
    EXPECT_GE(baked.legs[0].keys.track->GetNumKeys(), (end - start) / kFrame + 1);
    baked.freeForm = baked.footsteps.allFreeForm = 1;
    ExpectSameMotion(rig, baked, start, end);
}

TEST_F(MotionBaking, KeysTheRangeOfAFreeMotionAlsoInPlace) {
    KavMaster& master = MakeMovingRig({.tailLinks = 2, .ponytailLinks = {2, 0}, .props = {1, 0}});
    SkeletonRecord& rig = *master.records.record;
    SkeletonRecord baked(true, false);
    ASSERT_TRUE(BakeMotionSourceToKeys(rig, master, baked, 0, 20 * kFrame, {}));
    EXPECT_EQ(baked.tail.keys.track->GetNumKeys(), 21);
    EXPECT_EQ(baked.props[0].keys.track->GetNumKeys(), 21);
    baked.freeForm = 1;
    ExpectSameMotion(rig, baked, 0, 20 * kFrame);

    BakeOptions segment;
    segment.from = BakeSource::ShownSegment;
    // Source and target are the same record, so the old motion is gone afterwards. Frames 8 to 20
    // land on 0 to 12.
    ASSERT_TRUE(BakeMotionSourceToKeys(rig, master, rig, 8 * kFrame, 20 * kFrame, segment));
    EXPECT_EQ(rig.spine.keys.track->GetFirstKeyTime(), 0);
    EXPECT_EQ(rig.spine.keys.track->GetLastKeyTime(), 12 * kFrame);
    // The earlier bake, already compared with the original, serves as the reference: its frame 8
    // is now frame 0 of the rig.
    const std::vector<Point3> first = JointsAt(rig, 0), before = JointsAt(baked, 8 * kFrame);
    for (size_t i = 0; i < first.size(); ++i) EXPECT_LT(Length(first[i] - before[i]), 0.05) << i;
}

TEST_F(MotionBaking, TheUserCanStopIt) {
    KavMaster& master = MakeMovingRig();
    SkeletonRecord& rig = *master.records.record;
    const int keys = rig.spine.keys.track->GetNumKeys();
    BakeProgress progress;
    BakeOptions options;
    options.progress = &progress;
    // Escape is down before the bake starts and stays down, so the bake must give up and leave the
    // key count as it was.
    User::Key(VK_ESCAPE, true);
    EXPECT_FALSE(BakeMotionSourceToKeys(rig, master, rig, 0, 20 * kFrame, options));
    EXPECT_EQ(rig.spine.keys.track->GetNumKeys(), keys);
    // With the key released, the same options and the same progress object must allow a full bake.
    User::Key(VK_ESCAPE, false);
    EXPECT_TRUE(BakeMotionSourceToKeys(rig, master, rig, 0, 20 * kFrame, options));
    EXPECT_EQ(rig.spine.keys.track->GetNumKeys(), 21);
}

}  // namespace
}  // namespace kavel
