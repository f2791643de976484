// Modes for all rigs that leave their motion alone: moving whole rigs, and longer strides for longer legs.
#include "kavel/plugin/modes/editing_aids.h"
#include "kavel/figure/body_kinds.h"
#include "kavel/geometry/skel_object.h"
#include "kavel/keytools/com_track_selection.h"
#include "kavel/keytools/host_tool.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/ui/mode_buttons.h"
#include "kavel/ui/move_all_dialog.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

void ShowMoveAllModeOnRigs() {
    for (KavMaster* rig : CollectSceneRigs()) {
        ShowMoveAllMode(*rig);
        TellCentreOfMassChanged(*rig);
    }
}

}  // namespace

// Brings one rig in line with the shared switch: the node of its centre takes over the switch's
// value. A rig whose centre has no such object is left as it is.
void ShowMoveAllMode(KavMaster& rig) {
    INode* centre = rig.GetNode(part::Horizontal, 0);
    SkelObject* object = GetSkelObject(centre);
    if (!object) return;
    AssignBodyKind(rig, part::Horizontal, 0, *object);
    centre->SetMoveAll(modeSwitches.moveAllMode);
}

void EnterMoveAllMode(KavMaster& rig) {
    // The switch is set before the rigs are gone through, because ShowMoveAllMode reads it from
    // there; in the other order the nodes would take over the former value.
    modeSwitches.moveAllMode = 1;
    ShowMoveAllModeOnRigs();
    const INode* centre = rig.GetNode(part::Horizontal, 0);
    // A centre that isn't selected yet gets its track selected; for one that is selected already,
    // or is missing, the coordinates are updated instead.
    if (centre && !centre->Selected()) {
        SetCOMTrackLevel(rig, PRESENT_TRACKS);
    } else {
        UpdateLocalCoordinates(rig);
    }
    RedrawNow();
    ReopenMoveAllDialog(rig);
    UpdateModeButtons();
}

void ExitMoveAllMode(KavMaster& rig) {
    // Leaving a mode that is off stops here, so neither the rigs nor the dialog are touched.
    if (!modeSwitches.moveAllMode) return;
    modeSwitches.moveAllMode = 0;
    ShowMoveAllModeOnRigs();
    UpdateLocalCoordinates(rig);
    RedrawNow();
    CloseMoveAllDialog(true);
    UpdateModeButtons();
}

void SwitchRubberBandMode(bool isOn) {
    modeSwitches.rubberBandMode = isOn;
    UpdateModeButtons();
}

void EnterScaleStrideMode(KavMaster& rig) {
    modeSwitches.ScaleStrideMode = 1;
    UpdateModeButtons();
}

void ExitScaleStrideMode(KavMaster& rig) {
    modeSwitches.ScaleStrideMode = 0;
    UpdateModeButtons();
}

}  // namespace kavel
