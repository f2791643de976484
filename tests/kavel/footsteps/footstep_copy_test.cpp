// Copied footsteps float beside the rig's own until the user drops them on one of these. Their motion then
// takes the place of what came from there on.
#include "kavel/footsteps/footstep_copy.h"
#include "kavel/footsteps/footstep_activation.h"

#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/drag.h"
#include "platform/host/edit/hold.h"
#include "platform/host/host_user.h"
#include "platform/host/scene/node.h"
#include "platform/host/script/parser.h"
#include "tests/fixtures/gait_checks.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

// The rig walks over ten footsteps, and the constructor copies numbers 3 to 6. Copy i therefore
// stems from footstep 3 + i, which the tests rely on. BeginFootstepPaste lets the copies float,
// and DropOn drags them onto a footstep of the same side. The copy isn't a member of the fixture
// or of a rig: GetFootstepCopy() reaches it, so it can be pasted again or into another rig.
class CopiedFootsteps : public RigTest {
  protected:
    CopiedFootsteps() {
        core->Select(rig.GetNode(part::Footprints, 0));
        HostUser::ShowTask(MOTION_PANEL);
        core->SetLevel(1);
        // Both ends count, so this makes four copies. The first has an odd number, as have the
        // footsteps it is dropped on later.
        for (int i = 3; i <= 6; ++i) Track().Select(i, true);
        CopySelectedFootsteps(rig);
    }

    FootprintTrack& Track() { return rig.records.record->footsteps; }
    // These matrices are compared with world positions as they are, while those of Track() first
    // need GetRigFrame.
    FootprintTrack& Placement() { return GetFootstepCopy().placement->footsteps; }
    // The rig is a parameter that hides the member, so that a test can drag the copies over a
    // second rig too.
    static void Drag(KavMaster& rig, int tool, const Point3& change) {
        ToolDrag drag(tool, GetNodeControl(rig, part::Footprints, 0));
        drag.Step(change);
        drag.Accept();
    }
    void DropOn(int footstep) { DropOn(rig, footstep); }
    // Moves the floating copies so that the first of them lies exactly on the given footstep. The
    // footstep must be on the same side as that first copy.
    void DropOn(KavMaster& rig, int footstep) {
        const Matrix3& place = rig.records.record->footsteps.matrices[footstep];
        // The rig's footstep is taken into the world by the rig's frame before the place of the
        // first copy is subtracted. Without the frame the way would be wrong for a rig that was
        // moved or turned.
        Drag(rig, Interface::TOOL_MOVE,
             place.Translation() * GetRigFrame(rig) - Placement().matrices[0].Translation());
    }

    static constexpr int MOTION_PANEL = 4;
    // Initialised before the constructor's body runs, which already selects and copies on it.
    KavMaster& rig = MakeWalkingRig(8);
};

// The buffer has a time of its own that starts at 0, so its end is the time from the start of
// footstep 3 to the end of footstep 6. The copies bring their motion along and aren't inactive.
TEST_F(CopiedFootsteps, AreASmallWalkOfTheirOwn) {
    SkeletonRecord& copy = *GetFootstepCopy().buffer;
    EXPECT_EQ(copy.footsteps.count, 4);
    EXPECT_EQ(copy.footsteps.GetStartTime(), 0);
    EXPECT_EQ(copy.footsteps.GetEndTime(), Track().EntryOf(6).End() - Track().EntryOf(3).start);
    EXPECT_FALSE(copy.footsteps.HasInactiveFootsteps());
}

TEST_F(CopiedFootsteps, FloatUntilTheyAreDropped) {
    BeginFootstepPaste(rig, false);
    // 1 means that copies are floating over this rig, 0 that none are. The rig's own track keeps
    // its ten footsteps meanwhile; only the selection passes to the copies.
    EXPECT_EQ(rig.footsteps.footstepsChanged, 1);
    EXPECT_EQ(Track().count, 10);
    EXPECT_TRUE(Placement().startSelected.Test(3));
    EXPECT_FALSE(Track().startSelected.AnySet());

    const int target = 7, sideOfCopy = Placement().sides[0];
    ASSERT_EQ(Track().sides[target], sideOfCopy);
    ExpectStepUndoable(rig, [&] { DropOn(target); });
    EXPECT_EQ(rig.footsteps.footstepsChanged, 0);
    // Footsteps 0 to 6 stay, and the four copies replace 7, 8 and 9: 7 + 4 = 11.
    EXPECT_EQ(Track().count, target + 4);
    ExpectSoundGait(*rig.records.record, LegReach::AsFarAsItGoes);
}

// The whole motion was turned to the side, and so are they. Turning them further doesn't drop them yet.
TEST_F(CopiedFootsteps, LeadWhereTheyWereTurned) {
    // Only in this mode does the script's rotation go to the whole motion. It is a quarter turn
    // about the upright axis, and the mode is left again before the copies are dragged.
    run_script("rig = (findNode \"Kavel01\").controller; rig.moveAllMode = true");
    run_script(
        "kavel.setTransform rig.rootNode #rotation (quat 0 0 0.7071 0.7071) false; rig.moveAllMode = false");
    core->Select(rig.GetNode(part::Footprints, 0));
    core->SetLevel(1);
    const int target = 5;
    // The first row of a footstep's matrix points ahead. As a direction it is only turned by the
    // rig's frame, not moved. It is read again at each call, since the drop puts another footstep
    // at this number.
    const auto ahead = [&] { return TransformVector(Track().matrices[target].Row(0), GetRigFrame(rig)); };
    const Point3 way = ahead();
    BeginFootstepPaste(rig, false);
    EXPECT_LT(Length(Placement().matrices[0].Row(0) - way), 0.01f);

    Drag(rig, Interface::TOOL_ROTATE, {0, 0, 90});
    ASSERT_EQ(rig.footsteps.footstepsChanged, 1);
    const Point3 turned = Placement().matrices[0].Row(0);
    // After a quarter turn the new direction is at right angles to the old one, so their product
    // is 0.
    EXPECT_NEAR(Dot(turned, way), 0, 0.01f);
    DropOn(target);
    ASSERT_EQ(Track().count, target + 4);
    // Footstep 5 is now the first copy, and it keeps the direction it had while it floated.
    EXPECT_LT(Length(ahead() - turned), 0.01f);
}

TEST_F(CopiedFootsteps, PushTheOthersOnInInsertForm) {
    // With ten footsteps and target 3 these are seven, numbers 3 to 9. They must be counted before
    // the paste shortens the track.
    const int target = 3, pushed = Track().count - target;
    BeginFootstepPaste(rig, true);
    DropOn(target + 2);
    // Undo brings back the floating copies as well, so they can be dropped again without another
    // BeginFootstepPaste.
    theHold.Undo();  // that was the wrong place
    DropOn(target);
    EXPECT_EQ(Track().count, target + 4);
    // The four copies now end the track, 3 + 4 = 7, and the seven that had to make way float in
    // their turn. They need a drop of their own.
    ASSERT_EQ(rig.footsteps.footstepsChanged, 1);
    ASSERT_EQ(Placement().count, pushed);
    ExpectSoundGait(*rig.records.record, LegReach::AsFarAsItGoes);

    // They go on where the pasted ones end.
    const int end = Track().count - 1;
    // The last pasted footstep is on the other side than the first floating one, so the one before
    // it is the target. Footsteps 5 and 6 give way to the seven: 5 + 7 = 12.
    ASSERT_NE(Track().sides[end], Placement().sides[0]);
    DropOn(end - 1);
    EXPECT_EQ(Track().count, end - 1 + pushed);
    EXPECT_EQ(rig.footsteps.footstepsChanged, 0);
    ExpectSoundGait(*rig.records.record, LegReach::AsFarAsItGoes);
}

// The foot beside the last footstep goes nowhere, and then on as it did: it ran ahead and back.
TEST_F(CopiedFootsteps, GiveWayToTheSwingsThatComeBack) {
    // Puts the key times of both legs in one list, leg after leg, so that a single comparison
    // finds a key that was added, lost or shifted.
    const auto timesOfLegKeys = [&] {
        std::vector<int> times;
        for (const LimbRecord& leg : rig.records.record->legs)
            for (const Key& key : leg.keys.track->keys) times.push_back(key.time);
        return times;
    };
    const std::vector<int> before = timesOfLegKeys();
    // Footsteps 9 and 5 are four apart and so on the same side.
    const int last = Track().count - 1, target = last - 4;
    Track().ClearSelection();
    Track().Select(last, true);
    CopySelectedFootsteps(rig);
    BeginFootstepPaste(rig, true);
    DropOn(target);
    ASSERT_EQ(Track().count, target + 1);
    // The first drop left footsteps 0 to 4 and the single copy at 5. The five that float now
    // replace that copy, which gives ten again, with the same leg keys as at the start.
    DropOn(target);
    EXPECT_EQ(Track().count, last + 1);
    EXPECT_EQ(timesOfLegKeys(), before);
}

// They have motion that the others join; without any they stay where they are.
TEST_F(CopiedFootsteps, GiveNewOnesTheirMotionToo) {
    // The row begins with the foot that didn't make the last footstep. NewFootprintKeys isn't
    // called, so these footsteps have no motion yet.
    const auto addNew = [&] {
        SetFSAddSide(1 - Track().sides[Track().count - 1]);
        rig.AddMultipleFootprints(*GetMultFprintParams(Walking));
    };
    addNew();
    BeginFootstepPaste(rig, true);
    DropOn(7);
    // The footsteps pushed on include the new ones, and this second drop is what gives those their
    // motion.
    DropOn(Track().count - 2);
    EXPECT_FALSE(Track().HasInactiveFootsteps());
    ExpectSoundGait(*rig.records.record, LegReach::AsFarAsItGoes);

    addNew();
    CopySelectedFootsteps(rig);
    BeginFootstepPaste(rig, true);
    // Copies without motion don't begin to float; the user gets one message instead.
    EXPECT_EQ(rig.footsteps.footstepsChanged, 0);
    EXPECT_EQ(User::log.size(), 1u);
}

// Both feet stand at first. The other one then waits beside the body for its next footstep, not on it.
TEST_F(CopiedFootsteps, MayTakeThePlaceOfTheFirstTwo) {
    BeginFootstepPaste(rig, false);
    DropOn(Track().sides[0] == Placement().sides[0] ? 0 : 1);
    // Whichever of the first two was the target, both are gone and only the four copies are left.
    ASSERT_EQ(Track().count, 4);
    SkeletonRecord& record = *rig.records.record;
    EvaluatePosture(record, 0);
    // In the record y points up, so this is the height of the body. It must not sink to below a
    // leg's length to reach a foot.
    EXPECT_GT(record.comMatrix.origin.y, record.legs[0].totalLength);
}

// Strides out of the middle become the walk's start, or its end, where it goes on as it did. The hips halted
// there within a frame, or sank ahead of the foot.
TEST_F(CopiedFootsteps, SetOffEvenlyAndGoOnToTheEnd) {
    SkeletonRecord& record = *rig.records.record;
    const int frame = GetTicksPerFrame(), last = Track().count - 1;
    // EvaluatePosture overwrites the pose in the record, so the place is returned by value before
    // the next call changes it.
    const auto hipsAt = [&](int time) {
        EvaluatePosture(record, time);
        return Level(record.comMatrix.origin - Point());
    };
    const auto aheadAtEndOf = [&](int footstep) {
        return hipsAt(Track().EntryOf(footstep).End()).x - Track().positions[footstep].x;
    };
    const auto heightAtEndOf = [&](int footstep) {
        EvaluatePosture(record, Track().EntryOf(footstep).End());
        return record.comMatrix.origin.y;
    };
    // Measured on the last copied footstep before any paste. Once pasted, that footstep ends the
    // track and must show the same lead and height.
    const double copied = aheadAtEndOf(6), height = heightAtEndOf(6);
    for (int target : {0, last}) {
        // Moves the target one footstep inwards if it is on the wrong side.
        if (Track().sides[target] != Track().sides[3]) target += target == 0 ? 1 : -1;
        BeginFootstepPaste(rig, false);
        DropOn(target);
        ASSERT_EQ(rig.footsteps.footstepsChanged, 0);
        for (int time = 2 * frame; time <= Track().GetEndTime(); time += frame) {
            // This is the change of speed between two frames. Places 0, 5 and 10 give 10 - 10 + 0
            // = 0, an even pace; a halt at 0, 5 and 5 gives 5 - 10 + 0 = -5. It needs two earlier
            // frames, so the loop starts at the third.
            const Vec faster = hipsAt(time) - hipsAt(time - frame) * 2 + hipsAt(time - 2 * frame);
            EXPECT_LT(Length(faster), 0.02 * record.legs[0].totalLength) << target << " " << time / frame;
        }
        EXPECT_NEAR(aheadAtEndOf(Track().count - 1), copied, 2) << target;
        EXPECT_NEAR(heightAtEndOf(Track().count - 1), height, 2) << target;
        // The second target needs the original ten footsteps again.
        theHold.Undo();
    }
}

TEST_F(CopiedFootsteps, LeaveOtherEditsAloneWhereTheyFoundNoTime) {
    Track().ClearSelection();
    for (int i = 0; i <= 3; ++i) Track().Select(i, true);
    CopySelectedFootsteps(rig);
    BeginFootstepPaste(rig, false);
    DropOn(4);  // while the other foot still stands
    // The drop was refused: the copies still float and the rig has its ten footsteps. The drag
    // that follows must change only the rig's own timing and not try the paste again.
    ASSERT_EQ(rig.footsteps.footstepsChanged, 1);
    ASSERT_EQ(Track().count, 10);
    Track().Select(7, true);
    HostUser::DragKeys(GetNodeControl(rig, part::Footprints, 0), {4 * GetTicksPerFrame()});
    ExpectSoundGait(*rig.records.record);
}

// A smaller rig makes smaller steps of them, and legs of another build bend as evenly.
TEST_F(CopiedFootsteps, FitTheRigThatTheyArePastedInto) {
    // Footsteps 4 and 5 become copies 1 and 2, whose distance is compared below after scaling by
    // the ratio of the leg lengths.
    const float stride = Track().positions[5].x - Track().positions[4].x;
    KavMaster& child = MakeWalkingRig(8, {.height = 90, .legLinks = 4});
    core->Select(child.GetNode(part::Footprints, 0));
    core->SetLevel(1);
    BeginFootstepPaste(child, true);
    const float ratio = child.records.record->legs[0].totalLength / rig.records.record->legs[0].totalLength;
    EXPECT_NEAR(Placement().positions[2].x - Placement().positions[1].x, stride * ratio, 0.5f);
    DropOn(child, 5);
    // The first drop leaves 5 + 4 footsteps; the ones pushed on start on the side of the last but
    // one.
    DropOn(child, child.records.record->footsteps.count - 2);
    ExpectSoundGait(*child.records.record, LegReach::AsFarAsItGoes);
}

TEST_F(CopiedFootsteps, FloatForOneRigAtATime) {
    KavMaster& other = MakeWalkingRig(4);
    BeginFootstepPaste(rig, false);
    core->Select(other.GetNode(part::Footprints, 0));
    // Selecting the footsteps of another rig ends the floating, with nothing dropped.
    EXPECT_EQ(rig.footsteps.footstepsChanged, 0);
}

TEST_F(CopiedFootsteps, GoNowhereFarFromFootsteps) {
    BeginFootstepPaste(rig, false);
    const RigImage before(rig);
    ToolDrag drag(Interface::TOOL_MOVE, GetNodeControl(rig, part::Footprints, 0));
    drag.Step({0, 5000, 0});
    drag.Accept();
    EXPECT_EQ(rig.footsteps.footstepsChanged, 1);
    ExpectSame(before, RigImage(rig));
    // Applying the changes without a target gives the copies up and leaves the track as it was.
    ApplyPendingFootstepChanges(rig);
    EXPECT_EQ(rig.footsteps.footstepsChanged, 0);
    EXPECT_EQ(Track().count, 10);
}

// Each goes on as it was before: a jump stays a jump, and a foot that now comes down sooner still swings.
TEST_F(CopiedFootsteps, LieWhereTheyWereDroppedInEveryGait) {
    // Footsteps first to last are copied, both included, and dropped on target, which must be on
    // the side of first.
    struct Paste {
        Gait gait;
        int first, last, target;
    };
    for (const Paste& paste : {Paste{Walking, 3, 5, 7}, Paste{Running, 0, 3, 6}, Paste{Jumping, 4, 7, 6}}) {
        SCOPED_TRACE(paste.gait);
        SkeletonRecord& record = *rig.records.record;
        const auto expectSound = [&record] {
            constexpr float kSeen = 1.1f;
            for (const GaitFault& fault : FindGaitFaults(record, LegReach::AsFarAsItGoes))
                EXPECT_LT(fault.size, kSeen) << fault.what << " at frame " << fault.frame;
        };
        // The same rig is used for every gait, so the keys of the last round must go before new
        // ones are generated.
        ClearAllKeyLists(record);
        SetFootsteps(record, paste.gait, 8);
        GenerateFootstepAnimation(record);
        // Kept by value, because the paste rewrites the track's positions.
        const Point place = Track().positions[paste.target];
        // A moment early in the motion, whose height must be the same before and after the paste.
        const int early = 12 * GetTicksPerFrame();
        EvaluatePosture(record, early);
        const float height = record.comMatrix.origin.y;

        Track().ClearSelection();
        for (int i = paste.first; i <= paste.last; ++i) Track().Select(i, true);
        CopySelectedFootsteps(rig);
        BeginFootstepPaste(rig, false);
        DropOn(paste.target);
        ASSERT_EQ(Track().count, paste.target + paste.last - paste.first + 1);
        EXPECT_LT(Distance(Track().positions[paste.target], place), 0.01f);
        expectSound();
        EvaluatePosture(record, early);
        EXPECT_NEAR(record.comMatrix.origin.y, height, 0.1f);
        const VerticalKeyList& heights = record.verticalKeys;
        // Each vertical key stores the phase of both feet, in a list parallel to the track's keys.
        // After a paste these must agree with the new footsteps.
        for (size_t k = 0; k < heights.records.size(); ++k)
            for (int side = 0; side < 2; ++side)
                EXPECT_EQ(heights.records[k].phase[side],
                          Track().GetPhaseAt(side, heights.track->keys[k].time));

        // They can be moved in time like all others.
        Track().ClearSelection();
        Track().Select(Track().count - 1, true);
        HostUser::DragKeys(GetNodeControl(rig, part::Footprints, 0), {GetTicksPerFrame()});
        expectSound();
    }
}

// Beside the rig's footsteps they are near enough to one of them, but nobody has put them there.
TEST_F(CopiedFootsteps, StayWhenADragIsAbortedOrGoesNowhere) {
    BeginFootstepPaste(rig, false);
    const RigImage before(rig);
    for (const bool aborted : {true, false}) {
        SCOPED_TRACE(aborted ? "aborted" : "pressed and released");
        ToolDrag drag(Interface::TOOL_MOVE, GetNodeControl(rig, part::Footprints, 0));
        // Only the aborted drag moves the copies. The other one is accepted without a step, and
        // that alone must not count as a drop.
        if (aborted) drag.Step(Track().matrices[7].Translation() - Placement().matrices[0].Translation());
        aborted ? drag.Abort() : drag.Accept();
        EXPECT_EQ(rig.footsteps.footstepsChanged, 1);
        // No footstep may stay marked as the target, or a later change could still paste there.
        EXPECT_EQ(GetFootstepCopy().pasteTarget, -1);
        ExpectSame(before, RigImage(rig));
    }
}

}  // namespace
}  // namespace kavel
