// Move-all mode: the whole rig at another place in the scene. Motion flow then starts its script there.
#include <algorithm>
#include <cmath>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/whole_rig_moves.h"
#include "kavel/ui/move_all_dialog.h"

namespace kavel {
namespace {

// Gives the carrier, the record and the stored frame the same matrix. The inverse is kept beside
// the frame, so the two have to be written together.
void PlaceRig(KavMaster& master, const Matrix3& world) {
    RigPlacement& placement = master.placement;
    PlaceOnCarrier(master, world);
    PlaceRecord(*master.records.record, world);
    placement.rigFrame = world;
    placement.rigFrameInverse = Inverse(world);
    std::fill(std::begin(master.ik.limbMoved), std::end(master.ik.limbMoved), true);
    UpdateMoveAllDialog(master);
}

void TellRigMoved(KavMaster& master) {
    if (Control* centre = GetNodeControl(master, part::Horizontal, 0))
        centre->NotifyDependents(Interval::AllTime(), PART_VALUE, MESSAGE_CHANGED);
}

}  // namespace

bool MovesAsAWhole(const KavMaster& rig) {
    return modeSwitches.moveAllMode || (rig.edits.justCloned && !rig.records.record->figureMode);
}

void MoveWholeRig(KavMaster& rig, const Point3& delta) {
    if (!rig.records.record) return;
    if (IsDrivenByMotionFlow(rig)) {
        // Motion flow without an active script leaves the rig where it is, and no dependents are
        // told.
        if (!rig.sources.moflow->GetActiveScript()) return;
        rig.sources.moflow->MoveScriptStart(delta);
    } else {
        Matrix3 world = GetPlacement(*rig.records.record);
        world.SetTranslation(world.Translation() + delta);
        PlaceRig(rig, world);
    }
    TellRigMoved(rig);
}

// About its centre of mass.
void RotateWholeRig(KavMaster& rig, const Quat& rotation) {
    if (!rig.records.record) return;
    if (IsDrivenByMotionFlow(rig)) {
        if (!rig.sources.moflow->GetActiveScript()) return;
        // For a turn by a about z, z is sin(a/2) and w is cos(a/2), so twice the arc tangent gives
        // a, here with its sign reversed. With z = w = 0.707 the result is about -1.571, a quarter
        // turn. Tilt in x and y is left out.
        rig.sources.moflow->TurnScriptStart(-2 * std::atan2(rotation.z, rotation.w));
    } else {
        const Point& place = rig.records.record->comHostMatrix.origin;
        const Point3 centre(place.x, place.y, place.z);
        Matrix3 world = GetPlacement(*rig.records.record);
        const Point3 former = centre * world;
        world = world * Matrix3(rotation);
        // The turn is about the world's origin and carries the centre along; this shift brings it
        // back. If the centre went from (10, 0, 0) to (0, 10, 0), the translation gets (10, -10,
        // 0) added.
        world.SetTranslation(world.Translation() + former - centre * world);
        PlaceRig(rig, world);
    }
    TellRigMoved(rig);
}

}  // namespace kavel
