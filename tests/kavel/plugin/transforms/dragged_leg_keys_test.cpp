// Keys of legs are dragged in time: feet land and leave then, on the footsteps that they had.
#include <algorithm>
#include <cmath>

#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "platform/host/edit/animate.h"
#include "platform/host/script/parser.h"
#include "platform/windows/user.h"
#include "tests/kavel/plugin/transforms/dragged_keys.h"

namespace {

using namespace kavel;

// Nothing else moves, where it stood or when something else is edited.
// Also where the feet then no longer stand together, or the keys of the swing before are run over.
TEST_F(DragEnd, LetsAFootLandAtAnotherTimeInItsPlace) {
    struct Case {
        Gait gait;
        int shift;
    };
    for (const auto& [gait, shift] :
         {Case{Walking, 5}, {Walking, 2}, {Running, 3}, {Running, -4}, {Running, -6}}) {
        SCOPED_TRACE(testing::Message() << "gait " << gait << ", by " << shift);
        SkeletonRecord& record = MakeGait(gait, 6);
        const FootprintTrack& footsteps = record.footsteps;
        const std::vector<Matrix3> places(footsteps.matrices.begin(),
                                          footsteps.matrices.begin() + footsteps.count);
        const StepEntry landed = footsteps.sideLists[0][1];
        KavSlaveControl* leg = GetPartController(*rig, part::RightLeg, 0);
        for (int i = 0; i < leg->NumKeys(); ++i) {
            const int time = leg->GetKeyTime(i);
            leg->SelectKey(i, time >= landed.start && time <= landed.End());
        }
        HostUser::DragKeys(leg, {shift * FRAME});
        ASSERT_EQ(footsteps.count, int(places.size()));
        EXPECT_EQ(footsteps.sideLists[0][1].start, landed.start + shift * FRAME);
        EXPECT_LT(Length(footsteps.matrices[landed.step].Translation() - places[landed.step].Translation()),
                  2);
        core->ResetScene();
    }
}

// The leg wouldn't reach its footstep, or not until it is lifted: the body came down to its knees.
TEST_F(DragEnd, StepsNearerByWhereALegDoesntReach) {
    constexpr float LOWEST = 0.75f;  // of the height before, which may have been one in flight
    for (const bool lands : {true, false}) {
        SCOPED_TRACE(lands ? "lands earlier" : "is lifted later");
        SkeletonRecord& record = MakeGait(Running, 6);
        INode* body = rig->GetNode(part::Horizontal, 0);
        const auto heightAt = [&](int time) { return body->WorldMatrix(time).Translation().z; };
        const FootprintTrack before = record.footsteps;
        std::vector<float> heights;
        for (int t = 0; t <= before.GetEndTime(); t += FRAME) heights.push_back(heightAt(t));
        const StepEntry step = lands ? before.sideLists[0].back() : before.sideLists[0][1];
        const int time = lands ? step.start : step.End(), by = (lands ? -8 : 10) * FRAME;
        DragLegKey(time, by);
        const FootprintTrack& after = record.footsteps;
        ASSERT_EQ(after.count, before.count);
        const StepEntry& moved = after.EntryOf(step.step);
        EXPECT_EQ(lands ? moved.start : moved.End(), time + by);
        for (size_t i = 0; i < heights.size(); ++i)
            EXPECT_GT(heightAt(int(i) * FRAME), LOWEST * heights[i]) << "at frame " << i;
        for (const StepEntry& other : after.sideLists[1])
            EXPECT_LT(Distance(after.positions[other.step], before.positions[other.step]), 0.1);
        core->ResetScene();
    }
}

// Keys of the swing lie there, and make room: the landing counted as a foot in the air.
TEST_F(DragEnd, LetsALandingOrLiftOffPassTheKeysOfItsSwing) {
    constexpr float FASTEST = 45;  // in a frame: the foot goes 1.3 m in three
    struct Case {
        const char* name;
        bool lands;
        int by;
    };
    for (const auto& [name, lands, by] : {Case{"lands earlier", true, -6}, {"is lifted later", false, 7}}) {
        SCOPED_TRACE(name);
        const SkeletonRecord& record = Walk();
        const StepList& steps = record.footsteps.sideLists[0];
        const int time = lands ? steps[1].start : steps[0].End();
        DragLegKey(time, by * FRAME);
        ASSERT_EQ(record.footsteps.count, 6);
        EXPECT_EQ(lands ? steps[1].start : steps[0].End(), time + by * FRAME);
        INode* foot = rig->GetNode(part::RightLeg, 2);
        for (int t = 0; t < record.motionEndFrame; t += FRAME)
            EXPECT_LT(Length(foot->WorldMatrix(t + FRAME).Translation() - foot->WorldMatrix(t).Translation()),
                      FASTEST)
                << t / FRAME;
        core->ResetScene();
    }
}

// Its heel and toes stand where they did, also when a key that turns it comes between the others.
TEST_F(DragEnd, LeavesAFootOnTheGroundWhereKeysOfItsFootstepPassEachOther) {
    constexpr float SUNK = -2;
    for (const int phase : {TouchDown, LiftOff}) {
        SCOPED_TRACE(phase);
        const SkeletonRecord& record = Walk();
        const StepEntry step = record.footsteps.sideLists[0][1];
        DragLegKey(phase == TouchDown ? step.start : step.End(), (phase == TouchDown ? 10 : -15) * FRAME);
        INode* toe = rig->GetNode(part::RightToes, 0);
        for (int t = step.start; t <= step.End(); t += FRAME)
            EXPECT_GT(toe->WorldMatrix(t).Translation().z, SUNK) << t / FRAME;
        core->ResetScene();
    }
}

TEST_F(DragEnd, LeavesFootstepsInOrderWhereKeysPassThoseOfOthers) {
    const SkeletonRecord& record = Walk();
    const FootprintTrack& footsteps = record.footsteps;
    const StepEntry step = footsteps.sideLists[0][1];
    const int count = footsteps.count;
    KavSlaveControl* leg = GetPartController(*rig, part::RightLeg, 0);
    for (int i = 0; i < leg->NumKeys(); ++i)
        leg->SelectKey(i, step.start < leg->GetKeyTime(i) && leg->GetKeyTime(i) < step.End());
    leg->DeleteKeys(KEYS_SELECTED);
    int other = step.start;
    footsteps.NextStartAfter(&other);
    DragLegKey(step.start, other + FRAME - step.start);
    ASSERT_EQ(footsteps.count, count);
    for (int i = 1; i < footsteps.count; ++i)
        EXPECT_LE(footsteps.EntryOf(i - 1).start, footsteps.EntryOf(i).start) << i;
}

// It was put back onto its footstep, whatever key moved.
TEST_F(DragEnd, LeavesAFootWhereItWasPosedBesideItsFootstep) {
    for (const int moved : {part::RightLeg, part::LeftLeg, part::Vertical}) {
        SCOPED_TRACE(testing::Message() << "part " << moved);
        const StepEntry step = MakeGait(Walking, 8).footsteps.sideLists[0][1];
        const int time = step.start + step.duration / 2;
        INode* foot = rig->GetNode(part::RightLeg, 2);
        const Point3 stood = foot->WorldMatrix(time).Translation();
        core->SetTime(time, 0);
        SetAnimating(1);
        core->Select(foot);
        ASSERT_TRUE(HostUser::Drag(Interface::TOOL_MOVE, {{0, -30, 10}}));
        const Point3 posed = foot->WorldMatrix(time).Translation();
        ASSERT_GT(Length(posed - stood), 28);
        const int key = Track(moved).FindKeyAtOrBeforeTime(step.End() + 20 * FRAME),
                  to = Track(moved).keys[key].time + FRAME;
        DragKey(moved, key, to);
        ASSERT_TRUE(Track(moved).HasKeyAtTime(to));
        EXPECT_LT(Length(foot->WorldMatrix(time).Translation() - posed), 0.5f);
        core->ResetScene();
    }
}

}  // namespace
