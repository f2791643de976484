// Footsteps are placed by clicks, by scripts and in rows, and give a motion that could be a person's.
#include "kavel/footsteps/footstep_creation.h"

#include <cmath>
#include <random>

#include "kavel/core/footstep_timing.h"
#include "kavel/engine/skeleton_record.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/footsteps/footstep_rows.h"
#include "platform/host/edit/command_modes.h"
#include "platform/host/views/view_exp.h"
#include "tests/fixtures/gait_checks.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

class Footsteps : public RigTest {
  protected:
    Footsteps() {
        GetFootstepCreationSettings() = FootstepCreationSettings();
        ResetFootstepTimings();
    }

    FootprintTrack& Track() { return rig.records.record->footsteps; }
    void AddRow(Gait gait, int count) {
        rig.SetFSGaitMode(gait);
        GetFootstepCreationSettings().gait = gait;
        GetMultFprintParams(gait)->numFootsteps = count;
        rig.AddMultipleFootprints(*GetMultFprintParams(gait));
    }
    // One footstep straight ahead of the last of the other foot, in host axes.
    void AddAhead(float x, float y, float heading) {
        Matrix3 place = RotateZMatrix(heading);
        place.SetTranslation(Point3(x, y, 0));
        rig.AddFootprint(place.Translation(), heading, place, 1);
    }

    KavMaster& rig = MakeRig();
};

TEST_F(Footsteps, OfEveryGaitGiveASoundMotion) {
    for (Gait gait : {Walking, Running, Jumping}) {
        SCOPED_TRACE(gait);
        Track().Clear();
        AddRow(gait, 10);
        EXPECT_EQ(Track().count, 10);
        EXPECT_TRUE(Track().HasInactiveFootsteps());
        rig.NewFootprintKeys();
        ExpectSoundGait(*rig.records.record);
    }
}

TEST_F(Footsteps, GoOnFromThoseThatHaveMotion) {
    AddRow(Walking, 6);
    rig.NewFootprintKeys();
    AddRow(Running, 6);
    rig.NewFootprintKeys();
    AddRow(Jumping, 4);
    rig.NewFootprintKeys();
    EXPECT_EQ(Track().count, 16);
    ExpectSoundGait(*rig.records.record);
}

TEST_F(Footsteps, PlacedOneByOneLeadAlongACurve) {
    AddRow(Walking, 2);
    const float radius = 400, stride = 0.7f * rig.records.record->legs[0].totalLength;
    const float halfWidth = rig.records.record->pelvisDims[6];
    for (int i = 1; i <= 12; ++i) {
        const float heading = float(i) * stride / radius;
        const float r = radius + (GetFSAddSide() == 1 ? -halfWidth : halfWidth);
        AddAhead(r * std::sin(heading), radius - r * std::cos(heading), heading);
    }
    rig.NewFootprintKeys();
    EXPECT_EQ(Track().count, 14);
    ExpectSoundGait(*rig.records.record);
}

}  // namespace
}  // namespace kavel
