// A rig that gets footsteps, as the user adds them.
#pragma once

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/footsteps/footprint_control.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {

class Footsteps : public RigTest {
  protected:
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

}  // namespace kavel
