// The section for how a key shapes the motion around it, and for where its node is.
#include "kavel/keytools/pages/key_params_section.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/pages/key_info_sections.h"
#include "kavel/keytools/pages/key_info_selection.h"
#include "kavel/keytools/pages/tcb_controls.h"
#include "kavel/keytools/resources.h"
#include "kavel/keytools/selected_part.h"
#include "kavel/plugin/keying/keyable_parts.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/layers/layer_queries.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/transforms/part_moves.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/spinner_edit.h"
#include "platform/host/panels/look.h"
#include "platform/host/panels/spinner.h"
#include "platform/host/scene/node.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

// The index in this table is the axis handed to MayPlace, MoveTo and Point3, so the order must
// stay x, y, z.
constexpr int PLACE_SPINNERS[] = {
    key_params_section::XSpinner, key_params_section::YSpinner,
    key_params_section::ZSpinner};  // x, y, z; the edit field has the next number

// Null while no part is selected or the mode is 0, so callers have to test it before use.
KeyTrack* ShownTrack(KavMaster& rig) {
    const int part = keyInfoSelection.selectedPart;
    return part < 0 || !keyInfoSelection.keyInfoMode ? nullptr : GetPartKeyTrack(*rig.records.record, part);
}

// The key at the current time that the selected links belong to; null without one.
TCBParams* CurrentValues(KavMaster& rig) {
    KeyTrack* track = ShownTrack(rig);
    const int now = GetCOREInterface()->GetTime();
    if (!track || !HasShownKey(*track, now)) return nullptr;
    // The search at or before now lands on the key at now, since HasShownKey was asked first. The
    // result points into the track, so writing through it changes the key itself.
    return &track->LinkKeyTCB(track->FindKeyAtOrBeforeTime(now), GetShownLinkTrack(*track));
}

// Which coordinates of the node can be set, by axis.
bool MayPlace(KavMaster& rig, int axis) {
    enum { LIMBS = 3, VERTICAL = 4, HORIZONTAL = 5, PROP = 7 };
    const KeyInfoSelection& shown = keyInfoSelection;
    if (!MayKeyPart(rig, shown.selectedPart, GetCOREInterface()->GetTime(), false)) return false;
    switch (shown.keyInfoMode) {
        // The vertical track takes height only, and the horizontal one below takes x and y only.
        case VERTICAL: return axis == 2;
        case HORIZONTAL: return axis != 2;
        case PROP: return true;
        case LIMBS:
            // Of a limb only the last link can be placed: with four links that is link 3, while
            // links 0 to 2 go on to the test after the switch.
            if (IsLimbPartId(shown.selectedPart) &&
                shown.selectedLink == GetLinkCount(*rig.records.record, shown.selectedPart) - 1)
                return true;
            break;
        default: break;
    }
    // Reached by the modes without a case and by limb links that were turned down; only the first
    // link of an Xtra passes.
    return IsXtraId(shown.selectedPart) && shown.selectedLink == 0;
}

// Also null when several nodes are selected, because selectedLink is then -1.
INode* ShownNode(KavMaster& rig) {
    const KeyInfoSelection& shown = keyInfoSelection;
    return shown.selectedLink < 0 || !shown.keyInfoMode ? nullptr
                                                        : rig.GetNode(shown.selectedPart, shown.selectedLink);
}

Point3 PlaceOf(INode& node) {
    // Named, so that it lasts until the return and covers the reading of the matrix.
    const WhereMotionIs motion;
    return node.WorldMatrix(GetCOREInterface()->GetTime()).Translation();
}

// Sets one coordinate of the shown node by moving its part. Asks MayPlace again, so a spinner
// message for a barred axis changes nothing.
void MoveTo(KavMaster& rig, int axis, float value) {
    INode* node = ShownNode(rig);
    if (!node || !MayPlace(rig, axis)) return;
    const KeyInfoSelection& shown = keyInfoSelection;
    Point3 way(0, 0, 0);
    // The spinner gives an absolute place but the move wants a distance. With z at 10 and the
    // spinner at 12.5, way is (0, 0, 2.5). Measuring from the present place each time keeps the
    // steps of one drag from adding up.
    way[axis] = value - PlaceOf(*node)[axis];
    // Has to outlive both the move and the keying below, so it stays in scope to the end of the
    // function.
    const ChangedLinksScope changedLinks;
    MovePartByDelta(rig, shown.selectedPart, shown.selectedLink, way.x, way.y, way.z);
    // A limb is keyed by its part and link; other parts are keyed through the selection.
    if (IsLimbPartId(shown.selectedPart))
        KeySelectedParts(rig, shown.selectedPart, shown.selectedLink);
    else
        KeySelectedParts(rig);
    NotifyAllControllersChanged(rig);
    RedrawNow();
}

void InitKeyParamsSection(HWND section) {
    keyInfoSections.keyParams = section;
    SetUpTCBSpinners(section);
    constexpr double FARTHEST = 1e30;
    // The range is so wide that it sets no practical limit; which axes may change is decided by
    // MayPlace.
    for (int spinner : PLACE_SPINNERS)
        SetUpSpinner(section, spinner, spinner + 1, -FARTHEST, FARTHEST, 0.1f, SPINNER_LENGTH);
}

void UpdateKeyPositionSpinners(KavMaster& rig) {
    const HWND section = keyInfoSections.keyParams;
    if (!IsKeyInfoPageOpen() || !section || !rig.records.record) return;
    INode* node = ShownNode(rig);
    // A place that cannot be set is still shown, only disabled. Without a single shown node all
    // three fields are blank and disabled.
    for (int axis = 0; axis < 3; ++axis) {
        const int spinner = PLACE_SPINNERS[axis];
        node ? ShowSpinner(section, spinner, PlaceOf(*node)[axis]) : ShowNoValue(section, spinner);
        EnableControl(section, spinner, node && MayPlace(rig, axis));
    }
}

void ApplyKeyParamsSpinner(KavMaster& rig, WPARAM wParam, HWND section) {
    const int id = LOWORD(wParam);
    // Place spinners end here, as they move the node. Any other number is looked up among the TCB
    // spinners, which need a key at the current time.
    for (int axis = 0; axis < 3; ++axis)
        if (PLACE_SPINNERS[axis] == id) return MoveTo(rig, axis, ReadSpinner(section, id));
    TCBParams* values = CurrentValues(rig);
    if (!values) return;
    // The table holds pointers to members, so the value goes straight into the key, and the graph
    // below is then drawn from the changed key.
    for (const auto& [spinner, edit, value] : TCB_SPINNERS)
        if (spinner == id) values->*value = ReadSpinner(section, id);
    ShowTCBGraph(section, values);
}

// Closes an edit by any spinner of this section, whether it moved the node or changed a TCB value.
void FinishKeyParamsEdit(KavMaster& rig, WPARAM) {
    ForgetPose(rig);
    KeySelectedParts(rig);
    TellRigChanged(rig, RigChange::Motion);
    RedrawNow();
}

}  // namespace

void UpdateKeyParamsSection(KavMaster& rig) {
    const HWND section = keyInfoSections.keyParams;
    if (!IsKeyInfoPageOpen() || !section || !rig.records.record) return;
    const TCBParams* values = CurrentValues(rig);
    // Values of a key that may not be edited are still shown, but their spinners are disabled.
    // Without a key they are blank, and the graph gets null.
    const bool mayEdit = values && MayEditKeyValues(rig);
    for (const auto& [spinner, edit, value] : TCB_SPINNERS) {
        values ? ShowSpinner(section, spinner, values->*value) : ShowNoValue(section, spinner);
        EnableControl(section, spinner, mayEdit);
    }
    ShowTCBGraph(section, values);
    UpdateKeyPositionSpinners(rig);
}

LRESULT KeyParamsSectionProc(HWND section, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetDlgFont(section);
        InitKeyParamsSection(section);
        return 1;
    }
    KavMaster* rig = GetKeySectionMaster(section, message, wParam, lParam);
    // Cleared so that later updates, which test this handle first, do not touch a window that is
    // gone.
    if (message == WM_DESTROY) keyInfoSections.keyParams = nullptr;
    if (!rig || !IsSpinnerMessage(message)) return 0;
    // The callbacks copy the rig pointer, the message parameter and the window, so they do not
    // depend on this call's locals.
    EditWithKeySpinner(
        *rig, message, wParam, [=] { ApplyKeyParamsSpinner(*rig, wParam, section); },
        [=] { FinishKeyParamsEdit(*rig, wParam); });
    return 0;
}

}  // namespace kavel
