/*
 * Runs the panel page that sets how the body moves between footsteps, its gravity, and which keys
 * are locked against adaptation. The dialog procedure opens the page, finds the rig for later
 * messages and passes them to the command or spinner handler. Choices go straight into the rig or
 * its skeleton record, and nothing is kept in the page itself. UpdateDynamicsRollout goes the
 * other way, reading the rig again to fill and enable the controls.
 */
#include "kavel/keytools/pages/dynamics_page.h"

#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/spinner_edit.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

using namespace dynamics_page;

// The position in this table is the lock's number in the rig and the value is its check box.
// Reordering the entries would make a box switch a different lock.
constexpr int LOCKS[AdaptLockCount] = {HorizontalKeys, VerticalKeys,    TurnKeys, LeftLeg,
                                       RightLeg,       FreeFormPeriods, Times};

void OpenPage(HWND page) {
    // The lower bound of 0.01 keeps the gravity entered here above zero.
    SetUpSpinner(page, GravitySpinner, GravityEdit, 0.01, 1e30, 1, SPINNER_POSITIVE_LENGTH);
}

// The type is 0 for falling bodies and 1 for heights taken from keys. A record must exist, as it
// is used without a test.
void SetType(KavMaster& rig, int type) {
    SkeletonRecord& record = *rig.records.record;
    record.dynamicsType = type;
    // Without horizontal keys there is no keyed balance to respect, so the stored and the current
    // factor both return to 0. With even one key, both are left alone.
    if (record.horizontalKeys.records.empty())
        record.balanceFactor = record.horizontalCurrent.balanceFactor = 0;
}

// The motion is made anew only once, at the end of a drag.
void OnGravity(KavMaster& rig, unsigned message, WPARAM wParam) {
    // Given as the finishing step only, so gravity isn't set while the spinner moves. The edit
    // object lives until the lambda returns and so spans the change.
    const auto take = [&] {
        const RigEdit step(rig, text::Gravity);
        rig.SetGravAccel(ReadSpinner(PageDynamics, GravitySpinner));
    };
    EditBySpinner(message, wParam, {.finish = take, .show = [&] { UpdateDynamicsRollout(rig); }});
}

void Command(KavMaster& rig, HWND page, int id) {
    // The comparison doubles as the value: HeightsFromKeys passes 1 and BodiesFall passes 0.
    if (id == BodiesFall || id == HeightsFromKeys) SetType(rig, id == HeightsFromKeys);
    // Lock boxes hold their own state, so the new setting is read from the box that was clicked,
    // not flipped in the rig.
    for (int lock = 0; lock < AdaptLockCount; ++lock)
        if (LOCKS[lock] == id) rig.SetAdaptLock(lock, int(IsDlgButtonChecked(page, id)));
}

}  // namespace

void UpdateDynamicsRollout(KavMaster& rig) {
    if (!IsInPanel(rig) || !rig.records.record || !GetMotionPanel().pages[PageDynamics].window) return;
    const SkeletonRecord& record = *rig.records.record;
    // In figure mode, or with a layer below this one, the controls still show their values but
    // can't be used.
    const bool isEnabled = !record.figureMode && !record.layerBelow;
    ShowCheck(PageDynamics, BodiesFall, record.dynamicsType == 0);
    // Any type other than 0 shows as heights from keys, so exactly one of the two choices is
    // checked.
    ShowCheck(PageDynamics, HeightsFromKeys, record.dynamicsType != 0);
    ShowSpinner(PageDynamics, GravitySpinner, rig.GetGravAccel());
    for (int control : {BodiesFall, HeightsFromKeys, GravitySpinner})
        EnableControl(PageDynamics, control, isEnabled);
    for (int lock = 0; lock < AdaptLockCount; ++lock) {
        ShowCheck(PageDynamics, LOCKS[lock], rig.GetAdaptLock(lock) != 0);
        EnableControl(PageDynamics, LOCKS[lock], isEnabled);
    }
}

LRESULT DynamicsRolloutDlgProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        KavMaster& rig = OpenMotionPage(PageDynamics, page);
        OpenPage(page);
        UpdateDynamicsRollout(rig);
        return 1;
    }
    KavMaster* rig = GetMasterForMessage(PageDynamics, page, message, wParam, lParam);
    if (!rig) return 0;
    switch (message) {
        case WM_COMMAND: Command(*rig, page, LOWORD(wParam)); break;
        default:
            if (IsSpinnerMessage(message) && LOWORD(wParam) == GravitySpinner)
                OnGravity(*rig, message, wParam);
            break;
    }
    return 0;
}

}  // namespace kavel
