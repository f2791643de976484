/*
 * Checks which span of time a rig's motion covers and how that span acts on the scene and on the
 * keys. The range is gathered over all layers, whichever of them is current, and can then widen
 * the host's animation range. Footsteps have a range of their own that a manual one can replace.
 * The remaining tests stretch key times from one range to another and follow a rig into free form
 * and out again.
 */
#include "kavel/plugin/master/motion_range.h"
#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "kavel/plugin/transforms/rescaling.h"
#include "platform/windows/dialog.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

// Ticks in a frame: 30 of them make a second of 4800 ticks.
constexpr int FRAME = 160;
using MotionRange = RigTest;

TEST_F(MotionRange, CoversTheKeysOfAllLayers) {
    KavMaster& rig = MakeMovingRig();
    Interval range;
    rig.GetCurrentRange(range);
    EXPECT_EQ(range, Interval(0, 30 * FRAME));

    SetLayerCount(*rig.records.record, 3);  // of which one has no keys
    // The count of 3 includes the bottom layer, so this is the topmost one and the layer between
    // stays empty. Keys at frames 10 and 120 together with the bottom layer's 0 to 30 give 0 to
    // 120.
    SkeletonRecord& layer = *rig.records.record->layerAbove->layerAbove;
    for (int frame : {10, 120})
        SetPartKeyAtTime(layer, part::Spine, frame * FRAME, SetKeyAndUpdate, LinkTrackSet::All());
    for (SkeletonRecord* current : {rig.records.record, &layer}) {
        rig.records.record = current;
        rig.GetCurrentRange(range);
        EXPECT_EQ(range, Interval(0, 120 * FRAME));
    }
    ExtendAnimRangeToMotion(rig);
    EXPECT_EQ(core->GetAnimRange(), Interval(0, 120 * FRAME));
    EXPECT_FALSE(HasKeyBeforeZero(rig));
    layer.spine.keys.track->keys.Edit(0).time = -FRAME;
    // The loop above left the topmost layer current. Going down two layers makes the bottom one
    // current again, so the early key has to be found in a layer that is not.
    rig.records.record = layer.layerBelow->layerBelow;
    EXPECT_TRUE(HasKeyBeforeZero(rig));
}

TEST_F(MotionRange, OfAnEmptyMixLeavesTheHostsRange) {
    KavMaster& rig = MakeMovingRig();
    const Interval shown = core->GetAnimRange();
    EnterMixerMode(rig, true);
    ExtendAnimRangeToMotion(rig);
    EXPECT_EQ(core->GetAnimRange(), shown);
}

TEST_F(MotionRange, IsThatOfTheFootstepsUnlessSetByHand) {
    KavMaster& rig = MakeWalkingRig();
    const FootprintTrack& steps = rig.records.record->footsteps;
    EXPECT_EQ(GetFootstepRange(rig), Interval(steps.GetStartTime(), steps.GetEndTime()));
    rig.footsteps.footstepRangeOverride = 1;
    // The override flag makes this range count, even though the footsteps still exist.
    rig.footsteps.footstepRange.SetInstant(7);
    EXPECT_EQ(GetFootstepRange(rig), Interval(7, 7));
    EXPECT_FALSE(HasNoFootsteps(rig));
    rig.records.record->footsteps.Clear();
    EXPECT_TRUE(HasNoFootsteps(rig));
}

TEST_F(MotionRange, IsStretchedWithItsKeys) {
    struct Case {
        int from0, from1, to0, to1, before, after;
    };
    // Times within the range are scaled and rounded down: 50 of 0..100 becomes 100 in 0..200, and
    // 2 of 0..3 becomes 1 in 0..2. A time past the end shifts with the end, so 150 becomes 250,
    // while -10 stays. The row with 77777 has a product too large for 32 bits. A source range
    // without length sends its key to the new start, unless it lies at EarliestTime, which leaves
    // the key alone.
    for (Case c : {Case{0, 100, 0, 200, 50, 100}, Case{0, 100, 0, 200, 100, 200},
                   Case{0, 100, 0, 200, 150, 250}, Case{0, 100, 0, 200, -10, -10}, Case{0, 3, 0, 2, 1, 0},
                   Case{0, 3, 0, 2, 2, 1}, Case{10, 77777, 5, 99999, 77777, 99999},
                   Case{40, 40, 60, 90, 40, 60}, Case{EarliestTime, EarliestTime, 0, 9, 5, 5}}) {
        SCOPED_TRACE(testing::Message() << c.before << " in " << c.from0 << ".." << c.from1);
        KavMaster& rig = MakeMovingRig();
        KeyTrack& track = *rig.records.record->pelvisKeys.track;
        track.SetKeyTime(0, c.before);
        User::AnswerBox(IDNO);  // keys out of order stay
        RescaleFreeFormKeyTimes(rig, c.from0, c.from1, c.to0, c.to1);
        EXPECT_EQ(track.keys[0].time, c.after);
        // A key also keeps a time for each link, which has to move with it.
        EXPECT_EQ(track.keys[0].linkTimes[0], c.after);
        User::Reset();
    }
}

TEST_F(MotionRange, MayEndInFreeFormWithTheLastKey) {
    KavMaster& rig = MakeRig();
    EnterFreeForm(rig);
    EXPECT_TRUE(rig.records.record->freeForm && rig.records.record->footsteps.allFreeForm);
    KeyAllParts(*rig.records.record, 0);
    // Keys still exist, so this call has to leave free form on. Only after all tracks are cleared
    // does the same call end it.
    LeaveFreeFormWithoutKeys(rig);
    EXPECT_TRUE(rig.records.record->freeForm);
    for (int part = -1; NextPartId(*rig.records.record, part);) {
        if (KeyTrack* track = GetPartKeyTrack(*rig.records.record, part)) track->Clear();
    }
    LeaveFreeFormWithoutKeys(rig);
    EXPECT_FALSE(rig.records.record->freeForm || rig.records.record->footsteps.allFreeForm);
}

}  // namespace
