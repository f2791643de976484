// A rig whose nodes get extra tracks.
#pragma once

#include <memory>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/sub_anims.h"
#include "kavel/plugin/master/master.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {

// Gives a test a standing rig in free form with all parts keyed at 0, so that tracks have a plain
// pose to change. The constructor clears evalValid last, so the first reading uses these keys.
// Tests hand the fixture's controllers to the rig, reach a part's tracks with TracksOf and read
// the result with Place.
class SubAnims : public RigTest {
  protected:
    SubAnims() {
        SkeletonRecord& record = *rig.records.record;
        record.freeForm = record.footsteps.allFreeForm = 1;
        KeyAllParts(record, 0);
        rig.evaluation.evalValid = 0;
    }
    KavelSubAnims& TracksOf(int part, int link = 0) { return *GetPartController(rig, part, link)->subAnims; }
    Point3 Place(int part, int link, int t = 0) {
        return rig.GetNode(part, link)->WorldMatrix(t).Translation();
    }

    KavMaster& rig = MakeRig({});
    const std::unique_ptr<Control> position{CreateInterpPosition()}, rotation{CreateInterpRotation()},
        scale{CreateInterpScale()};
};

}  // namespace kavel
