// The section for how the selected hands and feet are held. What its controls show is in ik_key_controls.cpp.
#include <memory>

#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/followed_node_picks.h"
#include "kavel/keytools/ik_keys.h"
#include "kavel/keytools/pages/ik_key_controls.h"
#include "kavel/keytools/pages/key_info_sections.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/keying/selected_links.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/ui/held_control.h"
#include "kavel/ui/pivot_floater.h"
#include "kavel/ui/pivot_selection.h"
#include "kavel/ui/spinner_edit.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/look.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

// Off only where all have it on.
int NextJoinPivot(KavMaster& rig) {
    // The limbs' current records belong to the time the rig was last posed for, so it is posed for
    // now before they are read.
    PoseRigNow(rig);
    const std::vector<int> limbs = GetSelectedLimbs(rig);
    // One limb without a joined pivot is enough to switch it on for all: states 1 and 0 give 1,
    // while 1 and 1 give 0. With no limbs the loop finds nothing and the result is 1.
    for (int limb : limbs)
        if (!GetLimbRecordOfPart(*rig.records.record, limb)->current.ikJoinedPivot) return 1;
    return limbs.empty();
}

// The button's checked state decides between starting and ending, so no flag of its own is kept
// here. StartNodePick takes over the new mode.
void SwitchPick(KavMaster& rig, HWND section) {
    IsFollowButtonChecked(section) ? StartNodePick(std::make_unique<AttachCMode>(rig)) : EndNodePick();
}

void SwitchPivotSelection(KavMaster& rig, HWND section) {
    const HeldControl<ICustButton> button(section, ik_key_section::PivotButton);
    const bool isOn = button && button->Checked();
    if (isOn && StartPivotSelection(rig)) return;
    // The start failed although the button is down, so the button is released before the selection
    // is ended.
    if (isOn) ShowPivotButton(false);
    EndPivotSelection();
}

void Command(KavMaster& rig, HWND section, int id) {
    switch (id) {
        case ik_key_section::BodySpace:
        case ik_key_section::ObjectSpace:
            // The control's id goes along with the new value, so one function serves the two
            // spaces and the joined pivot. The update afterwards makes the buttons show what the
            // limbs now have.
            SetIKSpaceOrJoinOnSelection(rig, id, id == ik_key_section::BodySpace ? 0 : kObjectSpace);
            return UpdateIKKeyRollout(rig);
        case ik_key_section::JoinPivot:
            SetIKSpaceOrJoinOnSelection(rig, id, NextJoinPivot(rig));
            return UpdateIKKeyRollout(rig);
        case ik_key_section::Follow: return SwitchPick(rig, section);
        case ik_key_section::PivotButton: return SwitchPivotSelection(rig, section);
        case ik_key_section::FloaterButton:
            return PivotFloater::IsOpen() ? PivotFloater::Close(true) : PivotFloater::OpenFor(rig);
        default: return;
    }
}

}  // namespace

LRESULT IKKeyRolloutProc(HWND section, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetDlgFont(section);
        InitIKKeyRollout(section);
        return 1;
    }
    KavMaster* rig = GetKeySectionMaster(section, message, wParam, lParam);
    // Done before the check for a rig, so the shared handle is cleared even if the section closes
    // when no rig can be found.
    if (message == WM_DESTROY) keyInfoSections.ikKeys = nullptr;
    if (!rig) return 0;
    const int id = LOWORD(wParam);
    if (message == WM_COMMAND) Command(*rig, section, id);
    // The callbacks copy the rig's pointer and the id, so they don't depend on this call's
    // variables.
    if (IsSpinnerMessage(message))
        EditWithKeySpinner(
            *rig, message, wParam, [=] { OnIKSpinnerChanged(*rig, id); },
            [=] { OnIKSpinnerReleased(*rig, id); });
    return 0;
}

}  // namespace kavel
