// One edit at many keys: the last transform once more, and the tail's angles from the dialog.
#include <cmath>
#include <memory>
#include <vector>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/pages/multiple_keys_dialog.h"
#include "kavel/plugin/master/master.h"
#include "platform/host/controllers/control.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/edit/animate.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

// Checks edits that reach several keys at once. SetMultipleKeys repeats the last drag of the
// selected node at the selected keys of its track, and ScaleTailKeys multiplies angles in the
// tail's selected keys. Each test builds a rig, selects keys by index on a key track, runs the
// edit, and then compares world matrices or key records with what was noted before.
constexpr int FRAME = 160;

class MultipleKeys : public RigTest {
  protected:
    KavMaster* rig = nullptr;
};

TEST_F(MultipleKeys, RepeatsTheLastMoveAtEverySelectedKey) {
    rig = &MakeRig({}, {0, 0, 100});
    SkeletonRecord& record = *rig->records.record;
    record.freeForm = record.footsteps.allFreeForm = 1;
    for (int frame : {0, 10, 20, 30}) KeyAllParts(record, frame * FRAME);
    // The keys were written straight into the record, so the cached posture has to be dropped by
    // hand.
    rig->evaluation.evalValid = 0;
    INode* hand = rig->GetNode(part::RightArm, 3);
    const Point3 start = PlaceOf(hand);
    core->Select(hand);
    // The drag supplies the transform to repeat. It doesn't change the key at frame 0 by itself:
    // the loop below still expects that frame at the start.
    ASSERT_TRUE(HostUser::Drag(Interface::TOOL_MOVE, {{3, 2, 7}}));
    KeyTrack& track = *GetPartKeyTrack(record, part::RightArm);
    // Indices, not frames: keys 1 and 3 are those at frames 10 and 30.
    for (int key : {1, 3}) track.SetKeySelected(key, true);
    // The result is 1 although two keys are selected, so it isn't a count of keys; with none
    // selected it is 0.
    EXPECT_EQ(rig->SetMultipleKeys(), 1);
    for (int frame : {0, 10, 20, 30}) {
        const Point3 place = hand->WorldMatrix(frame * FRAME).Translation();
        // 10 and 30 leave a remainder of 10 and must have moved; 0 and 20 leave none and must not.
        const Point3 moved = frame % 20 ? start + Point3(3, 2, 7) : start;
        for (int i = 0; i < 3; ++i) EXPECT_NEAR(place[i], moved[i], 0.05f) << frame;
    }
    ASSERT_TRUE(theHold.Undo());
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(hand->WorldMatrix(10 * FRAME).Translation()[i], start[i], 0.05f);

    const std::string step = theHold.UndoName();
    // The track is looked up again, as the reference taken before the undo may no longer be the
    // current one.
    for (int key : {1, 3}) GetPartKeyTrack(record, part::RightArm)->SetKeySelected(key, false);
    EXPECT_EQ(rig->SetMultipleKeys(), 0);
    EXPECT_EQ(theHold.UndoName(), step) << "nothing was done";
}

TEST_F(MultipleKeys, MakesAllLinksOfTheTailSwayMore) {
    rig = &MakeMovingRig({.tailLinks = 3});
    ChainKeyList& tail = rig->records.record->tail.keys;
    // A copy, because the edit changes the record in place.
    const ChainKeyRecord before = tail.records[1];
    tail.track->SetKeySelected(1, true);
    ScaleTailKeys(*rig, 2, 0);
    // Three links with three angles each. Only the first angle of each link, at 0, 3 and 6, is
    // doubled.
    for (int i = 0; i < 9; ++i)
        EXPECT_FLOAT_EQ(tail.records[1].eulers[i], (i % 3 == 0 ? 2 : 1) * before.eulers[i]) << i;
}

// What lies below a layer, and what extra tracks add to it, stays out of the layer's keys.
TEST_F(MultipleKeys, RepeatsTheLastTurnOnALayer) {
    rig = &MakeRig({}, {0, 0, 100});
    SkeletonRecord& base = *rig->records.record;
    base.freeForm = base.footsteps.allFreeForm = 1;
    INode* spine = rig->GetNode(part::Spine, 1);
    core->Select(spine);
    ASSERT_TRUE(HostUser::Drag(Interface::TOOL_ROTATE, {{0, 0, 40}}));
    KeyAllParts(base, 0);
    const std::unique_ptr<Control> extra{CreateInterpRotation()};
    rig->CreateRotSubAnims(extra.get(), false);
    // The extra track adds 0.3 radians, about 17 degrees, on top of the base keys. It must not
    // leak into the layer.
    rig->SetRotSubAnim(QFromAngAxis(0.3f, Point3(0, 1, 0)), 0, spine, false);
    rig->evaluation.evalValid = 0;
    const Matrix3 bent = spine->WorldMatrix(0);
    rig->CreateLayer(1, nullptr);
    rig->UpdateAfterLayerChange();
    EXPECT_TRUE(spine->WorldMatrix(0).Equals(bent, 0.001f)) << "a new layer adds nothing";

    // With animation on, each drag below leaves a key on the layer at its own frame.
    const AnimateScope animate(true);
    std::vector<Quat> before;
    for (int frame : {0, 10, 20}) {
        core->SetTime(frame * FRAME, 0);
        ASSERT_TRUE(HostUser::Drag(Interface::TOOL_ROTATE, {{0, 0, 10}}));
    }
    // Read only after all three drags, since a later key can still change the motion between and
    // around the earlier ones.
    for (int frame : {0, 10, 20}) before.push_back(Quat(spine->WorldMatrix(frame * FRAME)));
    // The record is fetched anew: it is now the layer's, while base still refers to the one below.
    for (int key : {0, 1}) GetPartKeyTrack(*rig->records.record, part::Spine)->SetKeySelected(key, true);
    EXPECT_EQ(rig->SetMultipleKeys(), 1);
    for (int i : {0, 1, 2}) {
        const Quat turn = Quat(spine->WorldMatrix(i * 10 * FRAME)) * Inverse(before[i]);
        const float expected = i < 2 ? 10 : 0;
        // The angle of a rotation is twice the arc cosine of w: for 10 degrees w is about 0.9962.
        // The sign is dropped because q and -q are the same turn, and the limit of 1 keeps
        // rounding from taking acos out of its domain.
        EXPECT_NEAR(2 * std::acos(std::min(std::abs(turn.w), 1.0f)) * 57.29578f, expected, 0.1f) << i;
    }
}

}  // namespace
