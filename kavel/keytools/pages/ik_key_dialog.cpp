/*
 * Runs a modal dialog that edits the tension, continuity and bias one kind of IK key starts with.
 * The row of KINDS for the wanted kind travels as the dialog's init parameter and then stays in
 * the window's user data, so later messages reach the same three fields of ikKeyDefaults. The
 * spinners are copied back on OK or when the window is closed, while the check box writes at once
 * and so is not taken back by Cancel.
 */
#include "kavel/keytools/pages/ik_key_dialog.h"

#include "kavel/keytools/ik_key_kinds.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/page_controls.h"
#include "platform/host/base/cstr.h"
#include "platform/host/panels/look.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

struct ValueSpinner {
    int spinner, edit;
};
constexpr ValueSpinner SPINNERS[3] = {
    {key_params_section::TensionSpinner, key_params_section::TensionEdit},
    {key_params_section::ContinuitySpinner, key_params_section::ContinuityEdit},
    {key_params_section::BiasSpinner, key_params_section::BiasEdit}};  // tension, continuity, bias

// The member pointers stand in the same order as SPINNERS, so one index i picks a spinner and the
// field it edits.
struct KindDefaults {
    int kind, title;
    float IKKeyDefaults::*values[3];
};
constexpr KindDefaults KINDS[] = {
    {PlantedKey,
     text::PlantedKeys,
     {&IKKeyDefaults::PlantedTension, &IKKeyDefaults::PlantedContinuity, &IKKeyDefaults::PlantedBias}},
    {SlidingKey,
     text::SlidingKeys,
     {&IKKeyDefaults::SlidingTension, &IKKeyDefaults::SlidingContinuity, &IKKeyDefaults::SlidingBias}},
    {FreeKey,
     text::FreeKeys,
     {&IKKeyDefaults::FreeTension, &IKKeyDefaults::FreeContinuity, &IKKeyDefaults::FreeBias}}};

void OpenDialog(HWND dialog, const KindDefaults& kind) {
    PlaceWindowNearCursor(dialog);
    SetDlgFont(dialog);
    SetWindowText(dialog, LoadResourceCStr(kind.title).Data());
    for (int i = 0; i < 3; ++i) {
        SetUpSpinner(dialog, SPINNERS[i].spinner, SPINNERS[i].edit, 0, 50, 0.1f, SPINNER_POSITIVE_FLOAT);
        ShowSpinner(dialog, SPINNERS[i].spinner, ikKeyDefaults.*kind.values[i]);
    }
    CheckDlgButton(dialog, ik_key_dialog::UseDefaults, ikKeyDefaults.UseTcbIkDefaults != 0);
}

void TakeValues(HWND dialog, const KindDefaults& kind) {
    for (int i = 0; i < 3; ++i) ikKeyDefaults.*kind.values[i] = ReadSpinner(dialog, SPINNERS[i].spinner);
}

LRESULT IKKeyTcbDefaultsDlgProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetWindowLong(dialog, GWL_USERDATA, lParam);
        OpenDialog(dialog, *reinterpret_cast<const KindDefaults*>(lParam));
        return 1;
    }
    RestoreAfterCancelledDrag(dialog, message, wParam);
    // Messages that come before WM_INITDIALOG find 0 here, and the null check below turns them
    // away.
    const auto* kind = reinterpret_cast<const KindDefaults*>(GetWindowLong(dialog, GWL_USERDATA));
    if (!kind || (message != WM_COMMAND && message != WM_CLOSE)) return 0;
    // WM_CLOSE carries no control id, so 0 keeps its wParam from being read as a button.
    const int id = message == WM_CLOSE ? 0 : LOWORD(wParam);
    if (id == ik_key_dialog::UseDefaults)
        ikKeyDefaults.UseTcbIkDefaults = IsDlgButtonChecked(dialog, id) != 0;
    if (id == IDOK || message == WM_CLOSE) TakeValues(dialog, *kind);
    if (id == IDOK || id == IDCANCEL || message == WM_CLOSE) EndDialog(dialog, id == IDOK);
    return 1;
}

}  // namespace

// A kind without a row in KINDS opens nothing. The pointer handed over points into a constant
// table, so it outlives the dialog.
void ShowIKKeyDefaultsDialog(int wanted) {
    Interface* host = GetCOREInterface();
    for (const KindDefaults& kind : KINDS)
        if (kind.kind == wanted)
            host->ModalDialog(resourceLibrary, ik_key_dialog::Dialog, host->MainWindow(),
                              IKKeyTcbDefaultsDlgProc, reinterpret_cast<LPARAM>(&kind));
}

}  // namespace kavel
