// Limb keys that are set again leave the motion as it was, whether they hold the foot or not.
#include "kavel/engine/gait/legs/held_leg_keys.h"
#include "kavel/engine/rig/footstep_search.h"
#include "kavel/engine/structure/resolved_limb_keys.h"

#include <gtest/gtest.h>

#include <functional>
#include <vector>

#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/gait/footsteps_from_keys.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/core/scene_time.h"
#include "tests/fixtures/gaits.h"

namespace kavel {
namespace {

// Holds a rig with a generated walk of six footsteps. The tests rework its keys and compare the
// motion or the footsteps with what they were before.
class HeldLegKeys : public ::testing::Test {
  protected:
    HeldLegKeys() {
        SetFootsteps(rig_, Walking, 6);
        GenerateFootstepAnimation(rig_);
    }

    // Ankles and wrists at every frame.
    std::vector<Point> Ends() {
        // Each frame adds four points, legs before arms. The message in ExpectSameMotionAfter
        // relies on this when it tells limb and frame from an index: point 9 is limb 1 at frame 2.
        std::vector<Point> ends;
        for (int t = 0; t <= rig_.motionEndFrame; t += GetTicksPerFrame()) {
            // Both calls are needed before the world matrices are read: the first sets the posture
            // of this time, the second carries it through the limbs.
            EvaluatePosture(rig_, t);
            RunForwardKinematics(rig_, true);
            for (const LimbRecord* limb : {&rig_.legs[0], &rig_.legs[1], &rig_.arms[0], &rig_.arms[1]}) {
                ends.emplace_back();
                ends.back() = Vec(limb->hand.worldMatrix.origin);
            }
        }
        return ends;
    }
    // Samples the motion, runs the given step on the rig and samples again. A point may move by
    // half a percent of the leg's length. The number of frames must stay the same, as points are
    // compared by index.
    void ExpectSameMotionAfter(const std::function<void(SkeletonRecord&)>& solve) {
        const std::vector<Point> before = Ends();
        solve(rig_);
        const std::vector<Point> after = Ends();
        ASSERT_EQ(after.size(), before.size());
        for (size_t i = 0; i < after.size(); ++i)
            EXPECT_LT(Distance(after[i], before[i]), rig_.legs[0].totalLength / 200)
                << "limb " << i % 4 << " at frame " << i / 4;
    }

    SkeletonRecord rig_{true, false};
};

TEST_F(HeldLegKeys, ResolvedLegKeysGiveTheSameMotion) {
    ExpectSameMotionAfter(ResolveLegKeys);
}

TEST_F(HeldLegKeys, ResolvedArmKeysGiveTheSameMotion) {
    ExpectSameMotionAfter(ResolveArmKeys);
}

TEST_F(HeldLegKeys, FootstepKeysAreHeldWhereTheFootIs) {
    // As if the legs had been posed without being held. Their pivots have never been set.
    std::vector<Point> posed[2];
    for (int side = 0; side < 2; ++side)
        for (LimbKeyRecord& key : rig_.legs[side].keys.records.EditAll()) {
            // Wipes what ties a foot to its place but leaves endPosition, from which the
            // regeneration has to find the hold again.
            key.ikBlend = 0;
            key.ikSpace = 0;
            key.ikJoinedPivot = 0;
            key.firstPivot = key.secondPivot = Point();
            posed[side].push_back(key.endPosition);
        }
    RegenerateLegFootstepKeys(rig_);
    for (int side = 0; side < 2; ++side) {
        const LimbKeyList& keys = rig_.legs[side].keys;
        for (size_t k = 0; k < keys.records.size(); ++k) {
            const LimbKeyRecord& key = keys.records[k];
            SCOPED_TRACE(::testing::Message() << "side " << side << ", key " << k);
            // A key at the lift-off still counts as planted, since its phase comes before InAir.
            const bool planted = key.footstepPhase < InAir;
            EXPECT_EQ(key.ikBlend, planted ? 1 : 0);
            EXPECT_EQ(key.ikSpace, planted ? 2 : 0);
            if (!planted) continue;
            // The end position is relative to the base of the leg, so the legs are evaluated at
            // the key's own time before baseWorld can take it into the world. There it has to meet
            // ikTarget.
            EvaluateLegsAndComHeight(rig_, keys.track->keys[k].time, FootHold::AsKeyed);
            const Point target = rig_.legs[side].baseWorld * key.endPosition;
            EXPECT_LT(Distance(target, key.ikTarget), 0.01);
            // The poses noted above are looked up by the same index, so the regeneration has to
            // keep the number and the order of the keys.
            EXPECT_LT(Distance(key.endPosition, posed[side][k]), rig_.legs[0].totalLength / 200);
        }
    }
}

TEST_F(HeldLegKeys, FootstepsKeepTheirOrderWhenLegKeysKeepTheirs) {
    // A copy, because the update below works on the rig's own list. The supports alone are
    // compared, so times may shift a little.
    const std::vector<GaitTransition> gait = rig_.footsteps.transitions;
    UpdateAnimationAfterFootstepEdit(rig_, {}, false);
    ASSERT_EQ(rig_.footsteps.transitions.size(), gait.size());
    for (size_t i = 0; i < gait.size(); ++i)
        EXPECT_EQ(rig_.footsteps.transitions[i].support, gait[i].support);
}

TEST_F(HeldLegKeys, FootstepsMoveToWhereTheFeetAre) {
    // The generated legs already stand on their footsteps, so fitting the footsteps to the feet
    // may move them by no more than a fiftieth of the leg's length.
    std::vector<Point> before = rig_.footsteps.positions;
    UpdateFootstepsFromLegKeys(rig_);
    for (int i = 0; i < rig_.footsteps.count; ++i)
        EXPECT_LT(Distance(rig_.footsteps.positions[i], before[i]), rig_.legs[0].totalLength / 50) << i;
}

}  // namespace
}  // namespace kavel
