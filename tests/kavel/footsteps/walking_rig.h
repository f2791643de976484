// A rig that walks over eight footsteps, which are being edited.
#pragma once

#include <functional>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/host_points.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/footsteps/footprint_control.h"
#include "kavel/footsteps/footstep_commands.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "platform/host/edit/drag.h"
#include "platform/host/host_user.h"
#include "platform/windows/user.h"
#include "tests/fixtures/gait_checks.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {

struct Edit {
    const char* name;
    int first, last;  // footsteps
    std::function<void()> run;
};

// The rig is the last member but has its own initialiser, so it is built before the constructor's
// body selects its footprints, opens the motion panel and goes to level 1.
class WalkingRig : public RigTest {
  protected:
    WalkingRig() {
        core->Select(rig.GetNode(part::Footprints, 0));
        HostUser::ShowTask(MOTION_PANEL);
        core->SetLevel(1);
    }

    FootprintTrack& Track() { return rig.records.record->footsteps; }
    FootprintControl& Control() {
        // The cast is unchecked: it relies on the footprints node having a FootprintControl.
        return static_cast<FootprintControl&>(*GetNodeControl(rig, part::Footprints, 0));
    }
    // Replaces the selection; both ends are included, so Select(3, 3) takes one footstep.
    void Select(int first, int last) {
        Track().ClearSelection();
        for (int i = first; i <= last; ++i) Track().Select(i, true);
    }
    // The settings for running are changed in place, through the pointer, before the footsteps are
    // made from them.
    void RunInstead(int footsteps) {
        DeleteFootsteps(rig, AllFootsteps);
        rig.SetFSGaitMode(Running);
        GetMultFprintParams(Running)->numFootsteps = footsteps;
        rig.AddMultipleFootprints(*GetMultFprintParams(Running));
        rig.NewFootprintKeys();
    }
    // The second step gets the whole change and not the other half: for {1, 0, 0} the steps get
    // 0.5 and 1.
    void Drag(int tool, Point3 change) {
        ToolDrag drag(tool, &Control());
        drag.Step(change * 0.5f);
        drag.Step(change);
        drag.Accept();
    }

    // Hands don't leap, and feet go ahead alone.
    void ExpectToWalkStraightOn() {
        // Ahead is the direction from the first footstep to the last, so these two must lie apart.
        const Vec way = Track().positions[Track().count - 1] - Track().positions[0];
        const Point3 ahead = Normalize(ToHostPoint(Point(way)));
        const auto placeAt = [&](int part, int link, int t) {
            return rig.GetNode(part, link)->WorldMatrix(t).Translation();
        };
        for (int t = FRAME; t < Track().GetEndTime(); t += FRAME) {
            const auto handAt = [&](int t) { return placeAt(part::LeftArm, 3, t); };
            // This is the change of the hand's step from one frame to the next. Places 0, 3, 6
            // give 0, while 0, 3, 12 give 6 and fail.
            EXPECT_LT(Length(handAt(t + FRAME) + handAt(t - FRAME) - 2 * handAt(t)), 5) << t / FRAME;
            // A foot may slip back by less than 2 in a frame.
            for (const int leg : {part::LeftLeg, part::RightLeg})
                EXPECT_GT(Dot(placeAt(leg, 2, t + FRAME) - placeAt(leg, 2, t), ahead), -2)
                    << "part " << leg << " at frame " << t / FRAME;
        }
    }

    // FRAME stays the same length of time when a test sets another frame rate.
    static constexpr int FRAME = 160, MOTION_PANEL = 4;
    KavMaster& rig = MakeWalkingRig(8);
};

}  // namespace kavel
