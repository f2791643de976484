// Footsteps that are taken from a motion are those that the motion was made for.
#include "kavel/engine/gait/footstep_extraction.h"

#include <gtest/gtest.h>

#include <cmath>

#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/gait/legs/held_leg_keys.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/mocap/mocap_import.h"
#include "tests/fixtures/gaits.h"

namespace kavel {
namespace {

// Makes a motion from known footsteps and keeps a copy of these, so that each test can take
// footsteps from the motion and compare.
class FootstepExtraction : public ::testing::TestWithParam<Gait> {
  protected:
    static constexpr float kHeading = 0.7f;

    FootstepExtraction() {
        SetFootsteps(rig_, GetParam(), 6);
        FootprintTrack& track = rig_.footsteps;
        for (int i = 0; i < track.count; ++i) {
            Point& p = track.positions[i];
            // Both are copied first, as p.x is overwritten before p.z is worked out. The turn
            // takes a footstep at x 100, z 0 to about 76 and -64.
            const float x = p.x, z = p.z;
            p.x = x * std::cos(kHeading) + z * std::sin(kHeading);
            p.y = 10;
            p.z = z * std::cos(kHeading) - x * std::sin(kHeading);
            track.headings[i] = kHeading;
        }
        // The matrices have to follow the moved positions and headings before the motion is made
        // from them.
        SetFootstepMatrices(track);
        GenerateFootstepAnimation(rig_);
        made_.CopyFrom(track);
        GetMocapImport().SetDefaults();
    }

    // Times may differ by so many frames of 160 ticks, places by the distance on the ground and a
    // third of it in height: 3 and 15 allow 480 ticks, 15 units and 5 units.
    void ExpectSameFootsteps(const FootprintTrack& found, int frames, float distance) {
        for (int side = 0; side < 2; ++side) {
            const StepList &steps = found.sideLists[side], &made = made_.sideLists[side];
            // Ends this helper, though not the test that calls it, before the loop could index
            // past the end of a shorter list.
            ASSERT_EQ(steps.size(), made.size());
            for (size_t i = 0; i < made.size(); ++i) {
                SCOPED_TRACE(::testing::Message() << "side " << side << ", footstep " << i);
                EXPECT_NEAR(steps[i].start, made[i].start, frames * 160);
                EXPECT_NEAR(steps[i].End(), made[i].End(), frames * 160);
                // Entries are numbered within their side, positions and headings across both
                // sides, so step leads from one to the other.
                const Point &place = found.positions[steps[i].step], &wanted = made_.positions[made[i].step];
                EXPECT_LT(std::hypot(place.x - wanted.x, place.z - wanted.z), distance);
                EXPECT_NEAR(place.y, 10, distance / 3);
                EXPECT_NEAR(ShortestAngleBetween(found.headings[steps[i].step], kHeading), 0, 0.05);
            }
        }
    }

    SkeletonRecord rig_{true, false};
    FootprintTrack made_;
};

TEST_P(FootstepExtraction, FindsFeetThatStandStill) {
    SkeletonRecord target(true, false);
    // The end is a time in ticks, and the added one counts frame 0 as well: 4800 ticks are 31
    // frames.
    ASSERT_TRUE(
        ExtractFootstepsFromMotion(target, rig_, {}, FootstepOrigin::Capture, rig_.motionEndFrame / 160 + 1));
    ExpectSameFootsteps(target.footsteps, 3, 15);
    EXPECT_EQ(target.footsteps.keyedSteps.CountSet(), target.footsteps.count)
        << "all slide as long as every frame keeps its keys";
}

TEST_P(FootstepExtraction, FindsFeetThatAreHeld) {
    rig_.freeForm = rig_.footsteps.allFreeForm = 1;
    RegenerateLegFootstepKeys(rig_);
    // The full holds are needed again: the extraction with weakened ones is only checked for its
    // count, the one after they are put back for every time and place.
    const SharedList<LimbKeyRecord> held = rig_.legs[0].keys.records;
    for (LimbKeyRecord& key : rig_.legs[0].keys.records.EditAll()) key.ikBlend *= 0.9f;
    EXPECT_TRUE(ExtractFootstepsFromMotion(rig_, rig_, {}, FootstepOrigin::Motion));
    if (GetParam() == Walking) {
        EXPECT_EQ(rig_.footsteps.count, made_.count) << "one held in part, as mixes do";
    }
    rig_.legs[0].keys.records = held;
    ASSERT_TRUE(ExtractFootstepsFromMotion(rig_, rig_, {}, FootstepOrigin::Motion));
    ExpectSameFootsteps(rig_.footsteps, 1, 5);

    StampFootstepPhasesIntoKeys(rig_, rig_.footsteps, true);
    const KeyTrack& track = *rig_.legs[0].keys.track;
    for (int i = 0; i < track.GetNumKeys(); ++i) {
        const int time = track.keys[i].time;
        if (time < rig_.footsteps.GetStartTime() || time > rig_.footsteps.GetEndTime()) continue;
        EXPECT_EQ(rig_.legs[0].keys.records[i].footstepPhase, rig_.footsteps.GetPhaseAt(0, time));
    }
    EXPECT_EQ(rig_.footsteps.activeSteps.CountSet(), rig_.footsteps.count);

    // That no key holds stand as long as they keep their place. Those of runners hardly do.
    for (LimbRecord& leg : rig_.legs)
        for (LimbKeyRecord& key : leg.keys.records.EditAll()) key.ikBlend = 0;
    // Walkers get all their footsteps back. For the other two gaits the extraction has to report
    // failure and leave none, not even those found before.
    const bool stand = GetParam() == Walking;
    EXPECT_EQ(ExtractFootstepsFromMotion(rig_, rig_, {}, FootstepOrigin::Motion), stand);
    EXPECT_EQ(rig_.footsteps.count, stand ? made_.count : 0);
}

INSTANTIATE_TEST_SUITE_P(Gaits, FootstepExtraction, ::testing::Values(Walking, Running, Jumping));

}  // namespace
}  // namespace kavel
