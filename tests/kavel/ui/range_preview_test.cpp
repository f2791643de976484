// A stretch of the animation is played, and nothing of that stays.
#include "kavel/ui/range_preview.h"

#include "kavel/engine/keys/part_ids.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;
using RangePreviews = RigTest;

// Plays a preview of one rig while a node of another is selected, and checks that range,
// transition display and selection are back after End, although the host had stopped before it.
TEST_F(RangePreviews, LeaveRangeSpeedAndSelectionAsTheyWere) {
    KavMaster &rig = MakeRig(), &other = MakeRig();
    INode* kept = other.GetNode(part::Head, 0);
    core->Select(kept);
    const Interval former = core->GetAnimRange();
    RangePreview& preview = GetRangePreview();
    preview.Begin(Interval(1600, 3200), rig);
    EXPECT_TRUE(core->IsPlaying());
    EXPECT_FALSE(ShowTransitionDisplay);
    // The new range replaces the one given to Begin, but must not become the one that End
    // restores.
    preview.RestartWithRange(Interval(0, 1600));
    EXPECT_EQ(core->GetAnimRange(), Interval(0, 1600));
    core->Stop();
    EXPECT_TRUE(preview.HasStopped());
    preview.End();
    EXPECT_FALSE(preview.IsPlaying());
    EXPECT_TRUE(ShowTransitionDisplay);
    EXPECT_EQ(core->GetAnimRange(), former);
    EXPECT_EQ(core->SelectedCount(), 1);
    EXPECT_EQ(core->SelectedNode(0), kept);
}

}  // namespace
