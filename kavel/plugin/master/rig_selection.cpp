/*
 * Tells which rig and what kind of nodes are selected, and directs the Delete key to the motion
 * flow or to the footsteps. The selection is read from the host afresh on each call. Both Delete
 * key functions go through ChangeDeleteUser, and the one for footsteps also notes on the rig
 * whether its control is registered.
 */
#include "kavel/plugin/master/rig_selection.h"

#include <algorithm>

#include "kavel/footsteps/footprint_control.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/controllers/body_control.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/ui/motion_panel.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

constexpr int REGISTER = 1, UNREGISTER = 2;

// A mode other than these two does nothing, so a caller can pass on a value that asks for no
// change.
void ChangeDeleteUser(EventUser* user, int mode) {
    Interface* panel = GetMotionPanel().panelInterface;
    Interface* host = panel ? panel : GetCOREInterface();
    if (mode == REGISTER) host->AddDeleteUser(user);
    if (mode == UNREGISTER) host->RemoveDeleteUser(user);
}

void SetDeleteUser(KavMaster& rig, int mode) {
    ChangeDeleteUser(&rig, mode);
}

}  // namespace

KavMaster* GetSelectedMaster() {
    Interface* host = GetCOREInterface();
    KavMaster* selected = host->SelectedCount() ? GetNodeMaster(host->SelectedNode(0)) : nullptr;
    for (int i = 1; i < host->SelectedCount(); ++i) {
        // A node without a rig gives null here, so one such node beside those of a rig makes the
        // answer null.
        if (GetNodeMaster(host->SelectedNode(i)) != selected) return nullptr;
    }
    return selected;
}

int GetSelectionKind(int* comSelected) {
    Interface* host = GetCOREInterface();
    *comSelected = 0;
    int kind = NoRigNodes;
    bool isMixed = false;
    for (int i = 0; i < host->SelectedCount(); ++i) {
        Control* control = host->SelectedNode(i)->Controller();
        if (control && control->ClassID() == BODY_CONTROL_CLASS_ID) *comSelected = 1;
        const int controller = GetControllerKind(control);
        const int node = controller == BodyPartController   ? BodyNodes
                         : controller == FootstepController ? FootstepNodes
                                                            : NoRigNodes;
        // Comparing neighbours is enough: body, body, footsteps is noticed at the third node. The
        // loop still runs on, because the centre of mass may come later.
        if (i > 0 && node != kind) isMixed = true;
        kind = node;
    }
    return isMixed ? NoRigNodes : kind;
}

void DropOwnCommandMode() {
    constexpr int OWN_MODES[] = {66299, 66301, 66307, 66308, 66310};
    Interface* host = GetCOREInterface();
    CommandMode* mode = host->CurrentMode();
    if (std::find(std::begin(OWN_MODES), std::end(OWN_MODES), mode->ID()) != std::end(OWN_MODES)) {
        host->RemoveMode(mode);
    }
}

// The Delete key, while it belongs to the motion flow.
void KavMaster::Notify() {
    sources.moflow->DeleteGraphSelection();
}

void UpdateMoFlowDeleteUser(KavMaster& rig) {
    SetDeleteUser(rig, rig.sources.moflow->UpdateDeleteKeyState());
}

void SetFootstepDeleteUser(KavMaster& rig, int mode) {
    auto* control = static_cast<FootprintControl*>(GetNodeControl(rig, part::Footprints, 0));
    const bool registered = rig.footsteps.footstepDeleteUser != 0;
    // Goes on only if the state would change. The last test is needed for other modes, which would
    // pass the one before it while the control is registered and then clear the mark.
    if (!control || registered == (mode == REGISTER) || (mode != REGISTER && mode != UNREGISTER)) return;
    ChangeDeleteUser(control, mode);
    rig.footsteps.footstepDeleteUser = mode == REGISTER;
}

}  // namespace kavel
