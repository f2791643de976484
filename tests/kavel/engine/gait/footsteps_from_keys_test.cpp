// Footsteps that follow edits of the leg keys.
#include "kavel/engine/gait/footsteps_from_keys.h"
#include "kavel/engine/rig/footstep_search.h"

#include <gtest/gtest.h>

#include <vector>

#include "kavel/engine/editing/footstep_update.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/limb_key_upkeep.h"
#include "tests/fixtures/gaits.h"

namespace kavel {
namespace {

// Each test starts from a generated motion, edits keys or nothing, and has the footsteps found
// again. The copy in made_ is taken before any edit and serves as the reference for counts, times
// and places.
class FootstepsFromKeys : public ::testing::TestWithParam<Gait> {
  protected:
    static constexpr int kFrame = 160;

    FootstepsFromKeys() {
        SetFootsteps(rig_, GetParam(), 6);
        GenerateFootstepAnimation(rig_);
        made_.CopyFrom(rig_.footsteps);
    }

    // Evaluates the figure at a time in ticks and returns the body's center first, then the end of
    // each leg. The rig is left in that posture.
    std::vector<Point> Joints(int time) {
        EvaluatePosture(rig_, time);
        RunForwardKinematics(rig_, true);
        std::vector<Point> joints(3);
        joints[0] = Vec(rig_.comMatrix.origin);
        for (int side = 0; side < 2; ++side) joints[side + 1] = Vec(rig_.legs[side].hand.worldMatrix.origin);
        return joints;
    }

    SkeletonRecord rig_{true, false};
    FootprintTrack made_;
};

TEST_P(FootstepsFromKeys, TheSameFootstepsAreFoundAgainAndTheMotionStays) {
    std::vector<std::vector<Point>> before;
    // Must be sampled before the update, which may change the rig's keys and footsteps.
    for (int time = 0; time < made_.GetEndTime(); time += kFrame) before.push_back(Joints(time));
    UpdateAnimationAfterFootstepEdit(rig_, {}, true);
    const FootprintTrack& track = rig_.footsteps;
    // Stops the test on a mismatch, because the loops below use the old lists' indices on the new
    // ones.
    ASSERT_EQ(track.count, made_.count);
    EXPECT_FALSE(rig_.freeForm);
    for (LimbRecord& leg : rig_.legs) {
        // Keeps the kinds as the update left them; deriving them once more from the keys must give
        // the same result.
        const SharedList<Key> found = leg.keys.track->keys;
        UpdateLimbKeyTypes(leg.keys);
        for (size_t k = 0; k < found.size(); ++k)
            EXPECT_EQ(found[k].ikKind, leg.keys.track->keys[k].ikKind)
                << "how key " << k << " holds the foot";
    }
    for (int side = 0; side < 2; ++side)
        for (size_t i = 0; i < made_.sideLists[side].size(); ++i) {
            const StepEntry &step = track.sideLists[side][i], &made = made_.sideLists[side][i];
            // Start and end may each be off by one frame, 160 ticks.
            EXPECT_NEAR(step.start, made.start, kFrame);
            EXPECT_NEAR(step.End(), made.End(), kFrame);
            EXPECT_LT(Distance(track.positions[step.step], made_.positions[made.step]), 5);
        }
    for (size_t f = 0; f < before.size(); ++f) {
        const std::vector<Point> after = Joints(int(f) * kFrame);
        for (size_t i = 0; i < after.size(); ++i)
            EXPECT_LT(Distance(after[i], before[f][i]), 4) << "joint " << i << " at frame " << f;
    }
}

TEST_P(FootstepsFromKeys, TheBodyStaysWhenAFootstepMovesByNothingAfterItsFirstKeyWasLetGo) {
    LimbKeyList& keys = rig_.legs[0].keys;
    // The second footstep of the first leg, so there is one before it that must remain.
    const int touchDown = made_.sideLists[0][1].start;
    LimbKeyRecord& key = keys.records.Edit(keys.track->FindKeyAtOrBeforeTime(touchDown));
    // All three fields are changed together, so that the key neither holds the foot nor still
    // claims a phase on the ground.
    key.ikBlend = 0;
    key.ikSpace = 0;
    key.footstepPhase = InAir;
    UpdateAnimationAfterFootstepEdit(rig_, {}, false);
    // Proves that the step now begins at a later key. Otherwise the comparison below would run on
    // an unedited motion.
    ASSERT_GT(rig_.footsteps.sideLists[0][1].start, touchDown);
    // Sampled after the step was shortened, so the second update is measured against that motion
    // and not against the generated one. Only the body's center is compared.
    std::vector<Point> before;
    for (int time = 0; time < made_.GetEndTime(); time += kFrame) before.push_back(Joints(time)[0]);
    UpdateFootstepMotion(rig_);
    for (size_t f = 0; f < before.size(); ++f)
        EXPECT_LT(Distance(Joints(int(f) * kFrame)[0], before[f]), 0.5f) << "at frame " << f;
}

// The foot then stands a little later; the one before stays where it was.
TEST(SwingKeyBehindTheTouchDown, LeavesAllFootstepsInPlace) {
    constexpr int kFrame = 160;
    SkeletonRecord rig(true, false);
    SetFootsteps(rig, Walking, 6);
    GenerateFootstepAnimation(rig);
    const std::vector<Point> places = rig.footsteps.positions;
    LimbKeyList& keys = rig.legs[0].keys;
    const StepEntry& step = rig.footsteps.sideLists[0][1];
    // Looking one tick before the touch-down skips the key on the touch-down itself and finds the
    // last swing key. The time is copied into an int because the step is a reference into the list
    // that the update changes.
    const int touchDown = step.start, key = keys.track->FindKeyAtOrBeforeTime(touchDown - 1);
    ASSERT_EQ(keys.records[key].footstepPhase, InAir);
    // Two frames, 320 ticks, behind the touch-down. The key thereby passes its neighbour, so the
    // keys have to be put in order before anything searches them by time.
    keys.track->SetKeyTime(key, touchDown + 2 * kFrame);
    keys.PutKeysInOrder();

    UpdateAnimationAfterFootstepEdit(rig, {}, false);
    EXPECT_GT(rig.footsteps.sideLists[0][1].start, touchDown);
    UpdateAllFootstepMotion(rig);
    for (int i = 0; i < rig.footsteps.count; ++i)
        EXPECT_LT(Distance(rig.footsteps.positions[i], places[i]), 5) << "footstep " << i;
}

// The motion then ends as it does when it is saved and read again.
TEST_P(FootstepsFromKeys, AWalkEndsWithItsLastFootstep) {
    // Both legs lose their last hold; if one kept it, that footstep could still end the motion at
    // the old time.
    for (LimbRecord& leg : rig_.legs) {
        LimbKeyRecord& last = leg.keys.records.Edit(leg.keys.records.size() - 1);
        last.ikBlend = 0;
        last.footstepPhase = InAir;
    }
    UpdateAnimationAfterFootstepEdit(rig_, {}, false);
    EXPECT_LT(rig_.footsteps.GetEndTime(), made_.GetEndTime());
    EXPECT_EQ(rig_.motionEndFrame, rig_.footsteps.GetEndTime());
}

TEST_P(FootstepsFromKeys, FootstepsWhoseKeysWentAreGone) {
    for (int side = 0; side < 2; ++side) {
        LimbKeyList& keys = rig_.legs[side].keys;
        // Keys are deleted from the back until the last one is at or before the first footstep's
        // end, so the key at the lift-off stays and the step keeps its duration.
        const int end = made_.sideLists[side].front().End();
        while (keys.track->keys.back().time > end) keys.DeleteKey(int(keys.records.size()) - 1);
    }
    UpdateAnimationAfterFootstepEdit(rig_, {}, true);
    EXPECT_EQ(rig_.footsteps.count, 2) << "the first of each foot";
}

// A dive or a fall between footsteps stays one when some of them are found anew.
TEST(FreeFormPeriod, StaysWhereItWas) {
    SkeletonRecord rig(true, false);
    SetFootsteps(rig, Running, 6);
    GenerateFootstepAnimation(rig);
    FootprintTrack& track = rig.footsteps;
    track.freeFormSteps.Set(3);
    track.StoreFreeFormPeriods();
    // The middle of the gap between a footstep's end and the start of the next, well away from
    // both edges, so a small shift of the found times does not matter.
    const auto middleBehind = [&](int step) {
        return (track.EntryOf(step).End() + track.EntryOf(step + 1).start) / 2;
    };
    // One time in the gap marked as free-form and one in the ordinary flight before it. The update
    // must neither lose the period nor spread it to its neighbour.
    const int free = middleBehind(3), flight = middleBehind(2);
    ASSERT_TRUE(track.IsInFreeFormPeriod(free));
    UpdateAnimationAfterFootstepEdit(rig, {}, true);
    EXPECT_TRUE(track.IsInFreeFormPeriod(free));
    EXPECT_FALSE(track.IsInFreeFormPeriod(flight));
}

INSTANTIATE_TEST_SUITE_P(Gaits, FootstepsFromKeys, ::testing::Values(Walking, Running, Jumping));

}  // namespace
}  // namespace kavel
