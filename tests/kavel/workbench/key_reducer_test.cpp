// Fewer keys, and the same motion.

#include "kavel/engine/editing/footstep_update.h"
#include "kavel/engine/gait/body/footstep_com_keys.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/motion_placement.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/workbench/workbench_interfaces.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/hold.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/rig_test.h"
#include "tests/fixtures/seen_motion.h"

namespace kavel {
namespace {

// Checks that thinning the keys of a track leaves the motion that can be seen. Each test builds a
// rig, notes places or a SeenMotion, lets Reduce work on one link of one part, and then compares
// the rig with its notes. Reduce gives back the key counts from before and after, so that a test
// can also ask for fewer keys. Times are written in frames and multiplied by frame, since keys and
// intervals count ticks. Where a record is changed directly, evalValid is set to 0 before the rig
// is looked at again.
class KeyReducer : public RigTest {
  protected:
    // Answers how many keys the part had and has.
    std::pair<int, int> Reduce(KavMaster& rig, int part, int link, bool keysEveryFrame, int first = 0,
                               int last = 200) {
        NodeTab nodes;
        INode* node = rig.GetNode(part, link);
        nodes.Append(1, &node);
        auto& filter = static_cast<IFilter&>(*GetCOREInterface(FILTER_INTERFACE));
        // Comes before the count, so the former number includes these keys. A test that then asks
        // for less than half compares with one key per frame, not with the few keys the rig came
        // with.
        if (keysEveryFrame) filter.keyPerFrame(nodes);
        Control* track = node->Controller();
        const int before = track->NumKeys();
        filter.keyReduction(nodes, 3, 3, 1, 3, Interval(first * frame, last * frame));
        return {before, track->NumKeys()};
    }
    const int frame = GetTicksPerFrame();
};

// What was undone can still be done again.
TEST_F(KeyReducer, MakesNoStepWhereThereAreNoKeys) {
    KavMaster& rig = MakeMovingRig();
    // The counter of undo steps must stand still for frames 80 to 90 and go up by exactly one for
    // the whole range.
    const unsigned steps = theHold.StepsMade();
    Reduce(rig, part::Head, 0, false, 80, 90);
    EXPECT_EQ(theHold.StepsMade(), steps);
    Reduce(rig, part::Head, 0, false);
    EXPECT_EQ(theHold.StepsMade(), steps + 1);
}

TEST_F(KeyReducer, KeepsTheMotionThatIsBetweenKeys) {
    for (const bool walks : {false, true}) {
        for (const int part : {part::Horizontal, part::Spine, part::Head, part::LeftArm, part::RightLeg}) {
            KavMaster& rig = walks ? MakeWalkingRig(6) : MakeMovingRig();
            const SeenMotion before(rig);
            const auto [former, left] = Reduce(rig, part, 0, false);
            // Equal counts are allowed here, because a track may have no key to spare. The motion
            // is what counts, within 3 units at scale 1.
            EXPECT_LE(left, former) << part;
            ExpectScaled(SeenMotion(rig), before, 1, 3);
            // The next pass makes a rig of its own, so this one has to go first.
            core->ResetScene();
        }
    }
}

// The next edit of its footsteps would take it back to where it was, or as far on again.
TEST_F(KeyReducer, LeavesAMovedWalkOnItsFootsteps) {
    KavMaster& rig = MakeWalkingRig(6);
    SkeletonRecord& record = *rig.records.record;
    Matrix way;
    way.origin = {30, 0, 10, 1};
    MoveMotion(record, way);
    rig.evaluation.evalValid = 0;
    // Noted after the move, which is √(30² + 10²) = 31.6 long. A walk that went back, or on once
    // more, would miss this place by far more than 0.1.
    const Point3 before = PlaceOf(rig.GetNode(part::Horizontal, 0));
    Reduce(rig, part::LeftArm, 0, false);
    // Stands for the later edit: it puts the body's keys onto the footsteps again, though the
    // reduction itself touched just an arm.
    ReapplyComKeysToFootsteps(record);
    rig.evaluation.evalValid = 0;
    EXPECT_LT(Length(PlaceOf(rig.GetNode(part::Horizontal, 0)) - before), 0.1f);
}

// Keys that came back know their place between footsteps: several would go to one time, and only one be left.
TEST_F(KeyReducer, LeavesKeysThatStayWhenALaterFootstepMoves) {
    // Index 7 is the last of the eight footsteps that are asked for.
    constexpr int kStep = 7;
    KavMaster& rig = MakeWalkingRig(kStep + 1);
    Reduce(rig, part::Spine, 0, true, 0, 60);
    KavSlaveControl& spine = *GetTrackControl(rig, part::Spine, 0);
    const auto keysBefore = [&](int t) {
        Tab<int> times;
        spine.KeyTimes(times, {0, t}, 0);
        return std::vector<int>(times.begin(), times.end());
    };
    const std::vector<int> before = keysBefore(60 * frame);
    // With hardly any keys left, an unchanged list would prove little, so the test stops here if
    // there are five or fewer.
    ASSERT_GT(before.size(), 5u);
    // Without this, footsteps that were selected earlier would be dragged along with number 7.
    rig.records.record->footsteps.ClearSelection();
    rig.records.record->footsteps.Select(kStep, true);
    HostUser::DragKeys(GetNodeControl(rig, part::Footprints, 0), {3 * frame});
    EXPECT_EQ(keysBefore(60 * frame), before);
}

TEST_F(KeyReducer, LeavesKeysAloneInARangeThatEndsBeforeItBegins) {
    // Reduce sets its keys per frame before it counts, so equal counts say that the backward range
    // from 20 to 10 took none of them away.
    const auto [former, left] = Reduce(MakeMovingRig(), part::Head, 0, true, 20, 10);
    EXPECT_EQ(left, former);
}

TEST_F(KeyReducer, LeavesFeetWhereTheyStand) {
    constexpr int LAST = 45;
    for (const int leg : {part::LeftLeg, part::RightLeg}) {
        KavMaster& rig = MakeRig();
        SetFootsteps(*rig.records.record, Running, 6);
        GenerateFootstepAnimation(*rig.records.record);
        rig.evaluation.evalValid = 0;
        const auto places = [&] {
            std::vector<Point3> found;
            for (int f = 0; f <= LAST; ++f)
                found.push_back(rig.GetNode(leg, 2)->WorldMatrix(f * frame).Translation());
            return found;
        };
        const std::vector<Point3> before = places();
        // Link 1 is reduced, but the places are those of link 2 further down the leg, where a
        // wrong bend shows as a foot that slides.
        const auto [former, left] = Reduce(rig, leg, 1, true);
        EXPECT_LT(left, former / 2);
        const std::vector<Point3> after = places();
        for (int f = 0; f <= LAST; ++f) EXPECT_LT(Length(after[f] - before[f]), 3) << "frame " << f;
        core->ResetScene();
    }
}

// However close other keys are to the first and the last one that hold it.
TEST_F(KeyReducer, LeavesAPlantedFootInPlaceUntilItIsLifted) {
    KavMaster& rig = MakeRig();
    INode* foot = rig.GetNode(part::LeftLeg, 2);
    const Point3 stand = foot->WorldMatrix(0).Translation();
    // The foot comes down from 15 above its stand, is on the ground at frame 8 and is 10 above it
    // at frame 30. The planted keys at 8 and 15 hold it in between.
    for (const auto& [f, way] : {std::pair(0, Point3(-20, 0, 15)), {8, {10, 0, 0}}, {30, {30, 0, 10}}})
        rig.SetKavelPosition(stand + way, f * frame, foot, 1);
    for (const int f : {8, 15}) rig.SetPlantedKey(f * frame, foot);
    const auto sole = [&](int f) {
        return rig.GetNode(part::LeftToes, 0)->WorldMatrix(f * frame).Translation();
    };
    std::vector<Point3> places;
    for (int f = 8; f <= 15; ++f) places.push_back(sole(f));
    Reduce(rig, part::LeftLeg, 2, true);
    // Asks for much more than the running feet above: half a unit instead of 3, at each frame from
    // 8 to 15. The list starts at frame 8, hence the index f - 8.
    for (int f = 8; f <= 15; ++f) EXPECT_LT(Length(sole(f) - places[f - 8]), 0.5f) << "frame " << f;
}

TEST_F(KeyReducer, LeavesTheHipsTheirSway) {
    KavMaster& rig = MakeMovingRig();
    INode* pelvis = rig.GetNode(part::Pelvis, 0);
    // Keys at frames 0, 10, 20, 30 and 40 turn by -0.2 and 0.2 radians in turn, so that each is a
    // peak which a reduction could flatten.
    for (int i = 0; i <= 4; ++i)
        rig.SetKavelRotation(QFromAngAxis(i % 2 ? 0.2f : -0.2f, Point3(1, 0, 0)), i * 10 * frame, pelvis,
                             true);
    const auto axis = [&](int f) { return pelvis->WorldMatrix(f * frame).Row(0); };
    std::vector<Point3> before;
    for (int f = 0; f <= 40; ++f) before.push_back(axis(f));
    const auto [former, left] = Reduce(rig, part::Pelvis, 0, true);
    EXPECT_LT(left, former / 2);
    // For small turns the distance between two unit axes is about their angle in radians: 0.06 is
    // some 3.4 degrees, less than a third of the sway.
    for (int f = 0; f <= 40; ++f) EXPECT_LT(Length(axis(f) - before[f]), 0.06f) << "frame " << f;
}

TEST_F(KeyReducer, LeavesAWalkAsTheNextEditOfAFootstepFindsIt) {
    constexpr int LAST = 110, ALL = -1;
    KavMaster& rig = MakeWalkingRig(10);
    INode* pelvis = rig.GetNode(part::Pelvis, 0);
    for (int i = 0; i <= 12; ++i)
        rig.SetKavelRotation(QFromAngAxis(i % 2 ? 0.14f : -0.14f, Point3(1, 0, 0)), i * 10 * frame, pelvis,
                             true);
    const auto [former, left] = Reduce(rig, part::Pelvis, 0, true);
    EXPECT_LT(left, former);
    // Taken after the reduction, unlike in the other tests. What is compared is the reduced walk
    // before and after its footsteps are worked out again, not the loss by the reduction.
    const SeenMotion before(rig, 0, LAST);
    UpdateFootstepMotion(*rig.records.record, ALL, ALL);
    rig.evaluation.evalValid = 0;
    ExpectScaled(SeenMotion(rig, 0, LAST), before, 1, 0.2f);
}

// Keys that came back lifted the body to where its legs are straight.
TEST_F(KeyReducer, LeavesWhoSitsDown) {
    KavMaster& rig = MakeRig();
    SkeletonRecord& record = *rig.records.record;
    SetFootsteps(record, Walking, 2);
    // The first step on either side lasts 100 frames, so both feet stay on the ground while the
    // body goes down and up.
    for (auto& steps : record.footsteps.sideLists) steps[0].duration = 100 * frame;
    GenerateFootstepAnimation(record);
    rig.evaluation.evalValid = 0;
    INode* body = rig.GetNode(part::Horizontal, 0);
    const Point3 stands = PlaceOf(body), sits = {stands.x - 20, stands.y, stands.z * 0.6f};
    for (const int f : {2, 4, 6, 8, 10, 12, 14, 16, 18, 20, 45, 60, 85})
        rig.SetKavelPosition(stands, f * frame, body, true);
    // These replace two of the standing keys. The body stands up to frame 20, sits at 0.6 of its
    // height from 45 to 60, and stands again at 85.
    for (const int f : {45, 60}) rig.SetKavelPosition(sits, f * frame, body, true);
    const SeenMotion before(rig, 0, 100);
    Reduce(rig, part::Horizontal, 0, false);
    ExpectScaled(SeenMotion(rig, 0, 100), before, 1, 3);
}

TEST_F(KeyReducer, KeepsMotionInEulerAngles) {
    KavMaster& rig = MakeMovingRig();
    for (const int time : {10 * frame, 20 * frame}) {  // there and back again
        const float turn = time == 10 * frame ? 0.4f : -0.2f;
        rig.SetKavelRotation(QFromAngAxis(turn, Point3(0, 1, 0)), time, rig.GetNode(part::LeftArm, 1), true);
    }
    rig.SetEulerActive(part::LeftArm, 0);
    // Noted after the change to Euler angles, so that whatever the change itself does to the
    // motion isn't put down to the reduction.
    const SeenMotion before(rig);
    const auto [former, left] = Reduce(rig, part::LeftArm, 1, true);
    EXPECT_LT(left, former / 2);
    ExpectScaled(SeenMotion(rig), before, 1, 3);
}

}  // namespace
}  // namespace kavel
