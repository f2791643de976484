// Shows where a rig stands in the scene, and takes another place and turn. What is set goes the way of a drag
// of the whole rig.
#include "kavel/ui/move_all_dialog.h"

#include <cmath>
#include <numbers>

#include "kavel/copypaste/resources.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/whole_rig_moves.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/floaters.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/move_all_collapse.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/resources.h"
#include "kavel/ui/spinner_edit.h"
#include "platform/host/panels/look.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

using namespace move_all_dialog;

struct Spinner {
    int id, edit, kind;
    float step;
};
// Places are floats without a practical limit; the turn is a whole number of degrees. SetUp, the
// enabling and the blanking all walk this table.
constexpr Spinner SPINNERS[] = {{XSpinner, XEdit, SPINNER_FLOAT, 0.01f},
                                {YSpinner, YEdit, SPINNER_FLOAT, 0.01f},
                                {ZSpinner, ZEdit, SPINNER_FLOAT, 0.01f},
                                {TurnSpinner, TurnEdit, SPINNER_INT, 0.1f}};
constexpr float DEGREES = 180 / std::numbers::pi_v<float>;

struct Floater {
    HWND window = nullptr;
    FloaterPlace place;
};
Floater& TheFloater() {
    static Floater floater;
    return floater;
}

// From 0 to 360.
float TurnOf(const Matrix3& world) {
    // Row 0 is where the rig's own x axis points. atan2 gives -180 to 180 degrees, so an axis
    // along (0, -1) comes out as -90 and is returned as 270.
    const Point3 ahead = world.Row(0);
    const float turn = std::atan2(ahead.y, ahead.x) * DEGREES;
    return turn < 0 ? turn + 360 : turn;
}

// Unlike CanCollapseMoveAll it doesn't ask about the mixer: a rig in mixer mode that plays no
// mixdown can still be moved here, while its Collapse button is off.
bool MayMove(KavMaster& master) {
    constexpr int OTHER_MOTION = ModeFigure | ModeMotionFlow | ModeInPlace | ModeInPlaceX | ModeInPlaceY;
    const SkeletonRecord* record = master.records.record;
    return record && !record->layerBelow && !record->talentFigMode &&
           !(master.GetActiveModes() & OTHER_MOTION);
}

void SetUp(HWND window) {
    constexpr double MOST = 1e30;
    SetDlgFont(window);
    for (const auto& [id, edit, kind, step] : SPINNERS)
        SetUpSpinner(window, id, edit, -MOST, MOST, step, kind);
    ShowText(window, CollapseButton, LoadResourceCStr(text::Collapse).Data());
}

// The fields hold absolute values but the move functions take differences, so the present
// placement is read first. With the rig at x = 10 and 12.5 in the field it moves by 2.5. The
// record must exist; UpdateMoveAllDialog disables the spinners when it doesn't.
void Place(KavMaster& master, HWND window, int spinner) {
    const Matrix3 world = GetPlacement(*master.records.record);
    const Point3 at = world.Translation();
    const float value = ReadSpinner(window, spinner);
    if (spinner == XSpinner) MoveWholeRig(master, Point3(value - at.x, 0, 0));
    if (spinner == YSpinner) MoveWholeRig(master, Point3(0, value - at.y, 0));
    if (spinner == ZSpinner) MoveWholeRig(master, Point3(0, 0, value - at.z));
    // From 30 to 90 degrees is a turn of 60, which divided by DEGREES gives about 1.047 radians.
    if (spinner == TurnSpinner)
        RotateWholeRig(master, Quat(RotateZMatrix((value - TurnOf(world)) / DEGREES)));
    TellRigChanged(master, RigChange::Motion);
    RedrawNow();
}

void OnSpinner(KavMaster& master, HWND window, unsigned message, WPARAM wParam) {
    const int spinner = LOWORD(wParam);
    EditBySpinner(message, wParam,
                  {.save = [&] { SaveUndo(master, 0); },
                   .change = [&] { Place(master, window, spinner); },
                   .undoText = spinner == TurnSpinner ? text::TurnAll : text::MoveAll,
                   .show = RedrawNow});
    UpdateMoveAllDialog(master);
}

LRESULT MoveAllDialogProc(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    Floater& floater = TheFloater();
    if (message == WM_INITDIALOG) {
        // Has to be set before UpdateMoveAllDialog, which returns at once while the floater has no
        // window.
        floater.window = window;
        SetWindowMaster(window, lParam);
        SetUp(window);
        UpdateMoveAllDialog(*GetWindowMaster(window));
        floater.place.Open(window);
        return 1;
    }
    KavMaster* master = GetWindowMaster(window);
    // Messages can arrive before WM_INITDIALOG has stored a rig, and after CloseMoveAllDialog has
    // taken it away.
    if (!master) return 0;
    switch (message) {
        case WM_COMMAND:
            if (LOWORD(wParam) != CollapseButton) return 0;
            // It also returns 1 when the keys already hold the whole placement, so the prompt
            // appears then too.
            if (master->CollapseMoveAllMode(1))
                ShowPromptString(text::PlacementWentIntoKeys, GetCOREInterface(), true);
            return 1;
        case WM_CLOSE: DestroyWindow(window); return 1;
        case WM_DESTROY:
            floater.place.Close(window);
            // False, since the window is already going: true would send it another WM_CLOSE.
            CloseMoveAllDialog(false);
            return 0;
        default:
            if (!IsSpinnerMessage(message)) return 0;
            OnSpinner(*master, window, message, wParam);
            return 1;
    }
}

}  // namespace

bool IsMoveAllDialogOpen() {
    return TheFloater().window != nullptr;
}

// With post set it sends WM_CLOSE, which leads through DestroyWindow and WM_DESTROY back here with
// false; that inner call forgets the window. SendMessage waits for this, so the floater is empty
// when the outer call returns.
void CloseMoveAllDialog(bool post) {
    Floater& floater = TheFloater();
    if (!floater.window) return;
    if (post) {
        SendMessage(floater.window, WM_CLOSE, 0, 0);
        return;
    }
    SetWindowMaster(floater.window, 0);
    floater.window = nullptr;
}

void ReopenMoveAllDialog(KavMaster& master) {
    if (!modeSwitches.moveAllMode || IsMoveAllDialogOpen()) return;
    CreateDialogParam(resourceLibrary, move_all_dialog::Dialog, GetCOREInterface()->MainWindow(),
                      MoveAllDialogProc, reinterpret_cast<LPARAM>(&master));
}

void UpdateMoveAllDialog(KavMaster& master) {
    const HWND window = TheFloater().window;
    if (!window) return;
    // The window is not tied to the rig it was opened for: later spinner messages act on the rig
    // shown last.
    SetWindowMaster(window, reinterpret_cast<LPARAM>(&master));
    const char* name = master.GetRootName();
    SetWindowText(window, LoadResourceText(text::MoveAllOf, name ? name : "").c_str());
    const bool mayMove = MayMove(master);
    for (const Spinner& spinner : SPINNERS) EnableControl(window, spinner.id, mayMove);
    EnableControl(window, CollapseButton, CanCollapseMoveAll(master));
    // Returning here also keeps GetPlacement from a null record, since MayMove is false without
    // one.
    if (!mayMove) {
        for (const Spinner& spinner : SPINNERS) ShowNoValue(window, spinner.id);
        return;
    }
    const Matrix3 world = GetPlacement(*master.records.record);
    const Point3 at = world.Translation();
    ShowSpinner(window, XSpinner, at.x);
    ShowSpinner(window, YSpinner, at.y + 0.0f);  // no "-0"
    ShowSpinner(window, ZSpinner, at.z);
    // 359.7 rounds to 360, which the remainder shows as 0.
    ShowSpinner(window, TurnSpinner, std::lround(TurnOf(world)) % 360);
}

}  // namespace kavel
