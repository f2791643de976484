// A moving rig whose keys are edited in the track view.
#pragma once

#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/rig_key_record.h"
#include "kavel/plugin/controllers/rig_tracks.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/node_keys.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {

// Times are in ticks, 160 to a frame, so a second has 30 * 160 = 4800.
constexpr int FRAME = 160, SECOND = 30 * FRAME;

// A link of a part, with a name to show when a test fails.
struct Link {
    int part, link;
    const char* name;
};
inline const Link LINKS[] = {{part::Spine, 1, "spine"},
                             {part::LeftArm, 1, "left upper arm"},
                             {part::RightFingers, 3, "finger"},
                             {part::RightLeg, 0, "right thigh"},
                             {part::Tail, 1, "tail"},
                             {part::Head, 0, "head"},
                             {part::Turn, 0, "turn"}};

// The rig is held by pointer so that a test can put another one in its place; the helpers then
// work on that one.
class KeyedRigTest : public RigTest {
  protected:
    void SetUp() override {
        rig = &MakeMovingRig({.neckLinks = 2, .tailLinks = 3, .props = {1, 0}});
        SkeletonRecord& record = *rig->records.record;
        for (int limb : kLimbs) {
            // Takes the IK settings out of every limb key, so that the tests start from limbs
            // without them.
            for (LimbKeyRecord& key : GetLimbRecordOfPart(record, limb)->keys.records.EditAll())
                key.ikBlend = 0, key.ikSpace = 0;
        }
        // The keys were changed behind the rig's back, so poses worked out before must not be used
        // again.
        rig->evaluation.evalValid = 0;
    }
    KavSlaveControl* Track(const Link& l) { return Track(l.part, l.link); }
    KavSlaveControl* Track(int part, int link = 0) { return GetPartController(*rig, part, link); }
    // How a node is turned against the one that it hangs on.
    Quat Pose(const Link& l, int t) {
        INode* node = rig->GetNode(l.part, l.link);
        // Taking the parent's turn out of the world matrix leaves the turn of the node itself.
        return Quat(node->WorldMatrix(t)) * Inverse(Quat(node->ParentMatrix(t)));
    }
    // The same as its key holds it: an upper limb link and the head turn against the body.
    Quat KeyPose(const Link& l, int t) {
        SkeletonRecord& record = *rig->records.record;
        const KeyTrack& track = *GetPartKeyTrack(record, l.part);
        // For the other parts the pose against the parent will do.
        if (!IsLimbPartId(l.part) && l.part != part::Head) return Pose(l, t);
        // Without a key at this very time the search below would quietly find an earlier one and
        // compare the wrong pose.
        EXPECT_TRUE(track.HasKeyAtTime(t));
        const int i = track.FindKeyAtOrBeforeTime(t);
        const Rotation& q = l.part == part::Head
                                ? record.headKeys.records[i].rotation
                                : GetLimbRecordOfPart(record, l.part)->keys.records[i].upperRotation;
        return Quat(q.x, q.y, q.z, q.w);
    }
    void ExpectPose(const Quat& expected, const Quat& found) {
        // A quaternion and its negative are the same turn, so the sign of the product is dropped.
        // It is the cosine of half the angle between both, so 1e-4 allows about 1.6 degrees.
        const float same =
            expected.x * found.x + expected.y * found.y + expected.z * found.z + expected.w * found.w;
        EXPECT_NEAR(std::abs(same), 1, 1e-4f);
    }
    std::vector<int> Times(KavSlaveControl* track) {
        Tab<int> times;
        track->KeyTimes(times, Interval::AllTime(), 0);
        return {times.begin(), times.end()};
    }
    void Select(KavSlaveControl* track, int t) {
        // Drops the former selection first, and expects to hit exactly one key. A failure here
        // ends this helper, not the test that called it.
        ASSERT_EQ(HostUser::ClickTrack(track, t, SELECT_ON | SELECT_CLEAR_FIRST), 1);
    }

    KavMaster* rig = nullptr;
};

}  // namespace kavel
