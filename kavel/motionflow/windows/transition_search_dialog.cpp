/*
 * Runs a modal dialog that edits a TransitionSearchSettings in place. The address of the settings
 * travels as the dialog parameter, is kept with the window on WM_INITDIALOG and is used again when
 * OK is pressed. Until then nothing is written through it, so closing or cancelling leaves the
 * caller's values as they were.
 */
#include "kavel/motionflow/windows/transition_search_dialog.h"

#include "kavel/motionflow/resources.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/held_control.h"
#include "kavel/ui/page_controls.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

using namespace transition_search_dialog;

// Ties a spinner and its edit box to the setting they show, so that filling and reading the dialog
// are loops over one table.
struct Field {
    int spinner, edit;
    int TransitionSearchSettings::*value;
};
// EnableRanges picks entries 1 and 2 by index, so the preferred length has to stay first.
constexpr Field kFields[] = {
    {WantedLengthSpinner, WantedLengthEdit, &TransitionSearchSettings::preferredLength},
    {FramesBeforeSpinner, FramesBeforeEdit, &TransitionSearchSettings::rangeBefore},
    {FramesBehindSpinner, FramesBehindEdit, &TransitionSearchSettings::rangeAfter}};

// Ranges mean nothing while whole clips are searched.
void EnableRanges(HWND dialog) {
    const bool on = IsDlgButtonChecked(dialog, Ranges) != 0;
    for (int i : {1, 2}) EnableControl(dialog, kFields[i].spinner, on);
}

void ShowSettings(HWND dialog, const TransitionSearchSettings& settings) {
    PlaceWindowNearCursor(dialog);
    for (const Field& field : kFields) {
        const HeldControl<ISpinnerControl> spinner(dialog, field.spinner);
        if (!spinner) continue;
        spinner->AttachEdit(GetDlgItem(dialog, field.edit), SPINNER_INT);
        spinner->SetRange(0, 99999999);
        spinner->ShowValue(settings.*field.value);
    }
    // CheckRadioButton clears the buttons whose ids lie between the two given ones, so this pair
    // must remain the ends of one group. EnableRanges reads the button and therefore comes after.
    CheckRadioButton(dialog, WholeClip, Ranges, settings.searchEntireClip ? WholeClip : Ranges);
    EnableRanges(dialog);
}

void TakeSettings(HWND dialog, TransitionSearchSettings& settings) {
    for (const Field& field : kFields) settings.*field.value = int(ReadSpinner(dialog, field.spinner));
    settings.searchEntireClip = IsDlgButtonChecked(dialog, WholeClip) != 0;
}

LRESULT TransitionOptimizeDlgProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetWindowLong(dialog, GWL_USERDATA, lParam);
        ShowSettings(dialog, *reinterpret_cast<TransitionSearchSettings*>(lParam));
        return 1;
    }
    if (message == WM_CLOSE) return EndDialog(dialog, 0);
    if (message != WM_COMMAND) return 0;
    if (LOWORD(wParam) == IDOK) {
        TakeSettings(dialog,
                     *reinterpret_cast<TransitionSearchSettings*>(GetWindowLong(dialog, GWL_USERDATA)));
        EndDialog(dialog, 1);
    }
    if (LOWORD(wParam) == IDCANCEL) EndDialog(dialog, 0);
    // A click on either radio button gets here, so the range spinners follow the choice. After OK
    // or Cancel the controls still exist, because EndDialog only takes effect once the procedure
    // returns.
    EnableRanges(dialog);
    return 1;
}

}  // namespace

bool AskTransitionSearch(TransitionSearchSettings& settings) {
    // Only the 1 from OK counts as an answer: 0 means cancelled, and -1 is what DialogBoxParam
    // gives when the dialog can't be made.
    return DialogBoxParam(resourceLibrary, transition_search_dialog::Dialog, GetCOREInterface()->MainWindow(),
                          TransitionOptimizeDlgProc, reinterpret_cast<LPARAM>(&settings)) == 1;
}

}  // namespace kavel
